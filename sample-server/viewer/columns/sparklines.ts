import { formatPeriod, splitRange, type TimeUnit } from "../../company/calendar.ts";
import { type Company, findDimension } from "../../company/company.ts";
import type { Dimension } from "../../company/dimensions.ts";
import {
  calculateMeasure,
  type FigureRow,
  type Period,
  queryFigures,
} from "../../company/query.ts";
import type { Column, ColumnGroup, Columns } from "../../widgets/grids/columns.ts";
import { type Fields, toFields, toList } from "../../widgets/json.ts";
import type { WidgetView } from "../../widgets/WidgetView.ts";
import { type ViewerRoutes, withDashboardInPath } from "../routing.ts";
import type { ColumnSettings } from "./ColumnSettings.ts";
import { findColumn, GONE } from "./findColumn.ts";

/** The analysis type of trends whose points are members. Those of all others are dates. */
const MEMBERS = 1;
const UNITS: Readonly<Record<number, TimeUnit>> = { 1: "day", 2: "week", 3: "month" };
/**
 * The resolution for the company's own periods, which are in numbered tables. Here, only the table with
 * quarters exists.
 */
const PERIODS = 4;
const QUARTERS = 1;
const MOST_DAYS = 31;
const MOST_WEEKS = 26;

const START = "trend_";

export const sparklines: ViewerRoutes = {
  "POST api/dashboards/:sid/widgets/:widgetId/columns/:dataIndex/sparkline": withDashboardInPath(
    (dashboard, { path, body }) => {
      const { widgetId = "", dataIndex = "" } = path;
      const id = Number(widgetId);
      if (!findColumn(dashboard, id, dataIndex)) return { errorMessage: GONE };
      const errorMessage = findMistake(body);
      if (errorMessage) return { errorMessage };
      // The request may name the trend column, but options belong to the column that the trend shows.
      const source = dataIndex.replace(START, "");
      const sparklines = { ...dashboard.changesOf(id).columns?.sparklines, [source]: body };
      return dashboard.change(id, { columns: { sparklines } });
    },
  ),
};

function findMistake(options: Fields): string | undefined {
  const { analysisType, resolution, periodTableId, strokeWidth, valueAxisDomain } = options;
  if (!(Number(strokeWidth) > 0)) return "A line needs a width above 0.";
  const [low, high, ...others] = toList(valueAxisDomain).map(Number);
  if (!(Number(low) < Number(high)) || others.length > 0) {
    return "An axis goes from one number to a larger one.";
  }
  const hasTable = analysisType !== MEMBERS && resolution === PERIODS;
  if (hasTable && periodTableId !== QUARTERS) return `There is no period table ${periodTableId}.`;
  return undefined;
}

/** Adds a trend column for each column that has options for it. */
export function addSparklines(
  { periods, groups }: Columns,
  view: WidgetView,
  { sparklines = {} }: ColumnSettings,
): Columns {
  if (!canHaveTrends(view)) return { periods, groups };
  const added: Period[] = [];
  const trends = Object.entries(sparklines).flatMap(([dataIndex, options]): ColumnGroup[] => {
    const holds = ({ columns }: ColumnGroup) => columns.some((one) => one.dataIndex === dataIndex);
    const group = groups.find(holds);
    const column = group?.columns.find((one) => one.dataIndex === dataIndex);
    if (!group || !column) return [];
    const own = periods[column.period ?? 0] ?? view.range;
    const points = listPoints(view, column, own, options);
    const first = periods.length + added.length;
    added.push(...points.map(({ period }) => period));
    const write = (row: FigureRow) => writeTrend(points, row, column, first);
    const header = { hasSparkChart: true, sparkLineOptions: options, sortable: false, align: "" };
    const trend = { ...column, dataIndex: START + dataIndex, text: "Trend", write, header };
    return [
      {
        id: `${START}of_${dataIndex}`,
        // For the widget's first dates, the name of the measure is enough.
        text: [column.text, group.id !== "this" && group.text].filter(Boolean).join(", "),
        header: { headerType: "measureField" },
        columns: [trend],
      },
    ];
  });
  const marked = groups.map((group) => ({
    ...group,
    columns: group.columns.map((column) => ({
      ...column,
      header: { ...column.header, sparkLineOptions: sparklines[column.dataIndex] },
    })),
  }));
  return { periods: [...periods, ...added], groups: [...marked, ...trends] };
}

/** Grids by period already show a trend, and the columns of swapped grids are not measures. */
function canHaveTrends({ unit, widget }: WidgetView): boolean {
  return unit === undefined && !widget.grid?.isSwapped;
}

/** Returns the menu items about trends. */
export function listTrendItems(view: WidgetView): string[] {
  return canHaveTrends(view) ? ["timeSeriesSpark"] : [];
}

export function isTrend({ id }: ColumnGroup): boolean {
  return id.startsWith(START);
}

interface Point {
  readonly name: string;
  readonly period: Period;
}

/** Divides the dates of the column into points. In a cross tab, these only count the member of the column. */
function listPoints(
  view: WidgetView,
  column: Column,
  range: Period,
  options: Fields,
): readonly Point[] {
  if (options.analysisType === MEMBERS) return listMemberPoints(view, column, range, options);
  const unit = options.resolution === PERIODS ? "quarter" : UNITS[Number(options.resolution)];
  const periodUnit = unit ?? chooseUnit(range);
  return splitRange(range, periodUnit).map((period) => ({
    name: formatPeriod(period, periodUnit),
    period,
  }));
}

function chooseUnit({ first, last }: Period): TimeUnit {
  const days = last - first + 1;
  if (days <= MOST_DAYS) return "day";
  return days <= MOST_WEEKS * 7 ? "week" : "month";
}

/** Returns the members with the largest figures. Each is a period with a filter for this member. */
function listMemberPoints(
  view: WidgetView,
  { measure }: Column,
  range: Period,
  options: Fields,
): Point[] {
  const { company, filters } = view;
  const dimension = chooseDimension(view, company, options);
  const rows = queryFigures(company, {
    measures: [measure],
    by: [dimension],
    periods: [range],
    filters,
  });
  return dimension.members
    .map((member, position) => ({ member, row: rows[position] }))
    .flatMap(({ member, row }) => (row ? [{ member, value: calculateMeasure(row, measure) }] : []))
    .sort((one, other) => other.value - one.value)
    .slice(0, Number(options.pageSize) || undefined)
    .map(({ member: { name, hostCode } }) => {
      const own = [...(range.filters ?? []), { dimension, hostCodes: [hostCode] }];
      return { name, period: { ...range, filters: own } };
    });
}

/** By default, uses a dimension whose key differs from those of the rows and columns. */
function chooseDimension(
  { by, crossBy }: WidgetView,
  company: Company,
  { groupBy }: Fields,
): Dimension {
  const { keyId, dimId } = toFields(groupBy);
  const { department, region, segment } = company.dimensions;
  const isNew = ({ key }: Dimension) => key !== by?.key && key !== crossBy?.key;
  return findDimension(company, keyId, dimId) ?? [department, region].find(isNew) ?? segment;
}

/**
 * Returns the name and value of each point as JSON. Values are in percent of the largest one in the row, so
 * that the trends of small members are visible, too.
 */
function writeTrend(
  points: readonly Point[],
  row: FigureRow,
  { measure }: Column,
  first: number,
): string {
  const values = points.map((_, index) => calculateMeasure(row, measure, first + index));
  const known = values.filter(Number.isFinite);
  const largest = Math.max(...known.map(Math.abs), Number.MIN_VALUE);
  const write = (value: number) =>
    Number.isFinite(value) ? Math.round((1000 * value) / largest) / 10 : null;
  return JSON.stringify(
    points.map(({ name }, index) => [name, write(values[index] ?? Number.NaN)]),
  );
}
