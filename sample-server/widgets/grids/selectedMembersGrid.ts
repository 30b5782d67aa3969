import { formatPeriod } from "../../company/calendar.ts";
import { findDimensionId } from "../../company/company.ts";
import type { Dimension } from "../../company/dimensions.ts";
import { formatValue, type MeasureId } from "../../company/measures.ts";
import { calculateMeasure, type Filter } from "../../company/query.ts";
import { getTimeUnit, listShownPeriods } from "../dates/timeUnits.ts";
import type { DataWidget } from "../definition.ts";
import { type Fields, toFields } from "../json.ts";
import {
  listMembersWithFigures,
  type MemberRow,
  makeWidgetView,
  type WidgetView,
} from "../WidgetView.ts";
import { makeGrid } from "./grid.ts";

/** Members of a widget that are shown in a separate grid. */
interface SelectedMembers {
  readonly title: string;
  readonly dimension: Dimension;
  readonly members: readonly MemberRow[];
  readonly filters: readonly Filter[];
  readonly range: WidgetView["range"];
  /** The condition that all members meet, as text. */
  readonly condition: string;
}

/**
 * Returns a grid with the members that an exception widget has counted, or that are in a box of a
 * scattergram.
 */
export function makeSelectedMembersGrid(
  view: WidgetView,
  selection: Fields,
  pageSize: string | undefined,
): object {
  const isBox = selection.isScatterSelectAction === true;
  const selected = isBox ? selectInBox(view, selection) : selectCounted(view, selection);
  if (!selected || selected.members.length === 0) return { message: "No Data Available" };
  const { title, dimension, members, filters, range, condition } = selected;
  const hostCodes = members.map(({ member }) => member.hostCode);
  const { id, measures } = view.widget;
  const furtherMeasures: readonly MeasureId[] = ["sales", "plan", "marginRate"];
  const widget: DataWidget = {
    id,
    title,
    type: "comparative",
    mode: "grid",
    dates: range,
    measures: [measures[0], ...new Set([...measures, ...furtherMeasures])].filter(isFirst) as [
      MeasureId,
    ],
    by: [findDimensionId(view.company, dimension) ?? "store"],
  };
  const all = [...filters, { dimension, hostCodes }];
  const context = { ...view, filters: all, linkedFilters: [], dates: undefined };
  const parameter = pageSize ? { gridPageSize: Number(pageSize) } : {};
  const { columns, ...grid } = makeGrid(makeWidgetView(widget, parameter, context));
  return {
    id,
    title,
    type: "comparative",
    isLoaded: true,
    properties: { mode: "grid" },
    swapGrid: { ...grid, columns: { ...columns, headerMap: disableSorting(columns.headerMap) } },
    // Clients describe the members of a box by filters, and the members behind a figure by a condition.
    tooltipData: { exceptionCondition: isBox ? "" : condition },
    filters: isBox
      ? condition.split("\n").map((displayText) => ({ group: "widget", displayText }))
      : [],
  };
}

function isFirst(measure: MeasureId, index: number, all: readonly MeasureId[]): boolean {
  return all.indexOf(measure) === index;
}

/** The columns can't be sorted, because the sort order of such a grid isn't stored. */
function disableSorting(headers: Record<string, object>): Record<string, object> {
  return Object.fromEntries(
    Object.entries(headers).map(([id, header]) => [id, { ...header, sortable: false }]),
  );
}

function selectInBox(view: WidgetView, selection: Fields): SelectedMembers | undefined {
  const { by, filters, measures, range, widget } = view;
  const [across, up = across] = measures;
  if (!by) return undefined;
  const [xMin, xMax, yMin, yMax] = [
    selection.xMin,
    selection.xMax,
    selection.yMin,
    selection.yMax,
  ].map(Number);
  const isIn = (value: number, min = 0, max = 0) => value >= min && value <= max;
  const members = listMembersWithFigures(view, by, [range]).filter(
    ({ row }) =>
      isIn(calculateMeasure(row, across), xMin, xMax) &&
      isIn(calculateMeasure(row, up), yMin, yMax),
  );
  const describeRange = ({ name, unit }: typeof across, min = 0, max = 0) =>
    `${name}: ${formatValue(min, unit)} to ${formatValue(max, unit)}`;
  const condition = `${describeRange(across, xMin, xMax)}\n${describeRange(up, yMin, yMax)}`;
  return { title: widget.title, dimension: by, members, filters, range, condition };
}

/** Returns the members that an exception widget has counted, below one of its members or in one period. */
function selectCounted(view: WidgetView, selection: Fields): SelectedMembers | undefined {
  const { by, company, measures, widget } = view;
  if (!widget.target) return undefined;
  const { atLeast, counted } = widget.target;
  const [measure] = measures;
  const unit = getTimeUnit(view);
  const range =
    listShownPeriods(view, unit).find((part) => formatPeriod(part, unit) === selection.row) ??
    view.range;
  const { hostCode, column, memberDescription } = toFields(selection);
  // The grid has columns with numbers and with percentages, and one that includes both passed and failed
  // members.
  const [kind = ""] = /(passed|failed)$/.exec(String(column)) ?? [];
  const memberFilters =
    by && typeof hostCode === "string" ? [{ dimension: by, hostCodes: [hostCode] }] : [];
  const filters = [...view.filters, ...memberFilters];
  const dimension = company.dimensions[counted];
  const members = listMembersWithFigures(view, dimension, [range], filters).filter(({ row }) => {
    const value = calculateMeasure(row, measure);
    const isPassed = value >= atLeast;
    return Number.isFinite(value) && (kind === "" || isPassed === (kind === "passed"));
  });
  const limit = formatValue(atLeast, measure.unit);
  const conditions: Fields = {
    passed: `${measure.name}: at least ${limit}`,
    failed: `${measure.name}: below ${limit}`,
  };
  return {
    title: [memberDescription, widget.title].filter(Boolean).join(": "),
    dimension,
    members,
    filters,
    range,
    condition: String(conditions[kind] ?? ""),
  };
}
