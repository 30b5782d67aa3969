import { formatPeriod } from "../../company/calendar.ts";
import { findDimensionId } from "../../company/company.ts";
import type { Dimension } from "../../company/dimensions.ts";
import { formatValue, type MeasureId } from "../../company/measures.ts";
import { type Filter, valueIn } from "../../company/query.ts";
import { listParts, readUnit } from "../dates/units.ts";
import type { DataWidget } from "../definition.ts";
import { type Fields, toFields } from "../json.ts";
import { listMembers, lookAt, type MemberRow, type WidgetView } from "../view.ts";
import { makeGrid } from "./grid.ts";

/** Members of a widget that are shown in a separate grid. */
interface Selected {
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
export function spawnGrid(view: WidgetView, wanted: Fields, pageSize: string | undefined): object {
  const isBox = wanted.isScatterSelectAction === true;
  const selected = isBox ? selectInBox(view, wanted) : selectCounted(view, wanted);
  if (!selected || selected.members.length === 0) return { message: "No Data Available" };
  const { title, dimension, members, filters, range, condition } = selected;
  const hostCodes = members.map(({ member }) => member.hostCode);
  const { id, measures } = view.widget;
  const more: readonly MeasureId[] = ["sales", "plan", "marginRate"];
  const widget: DataWidget = {
    id,
    title,
    type: "comparative",
    mode: "grid",
    dates: range,
    measures: [measures[0], ...new Set([...measures, ...more])].filter(isFirst) as [MeasureId],
    by: [findDimensionId(view.company, dimension) ?? "store"],
  };
  const all = [...filters, { dimension, hostCodes }];
  const surroundings = { ...view, filters: all, linked: [], dates: undefined };
  const parameter = pageSize ? { gridPageSize: Number(pageSize) } : {};
  const { columns, ...grid } = makeGrid(lookAt(widget, parameter, surroundings));
  return {
    id,
    title,
    type: "comparative",
    isLoaded: true,
    properties: { mode: "grid" },
    swapGrid: { ...grid, columns: { ...columns, headerMap: withoutSort(columns.headerMap) } },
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
function withoutSort(headers: Record<string, object>): Record<string, object> {
  return Object.fromEntries(
    Object.entries(headers).map(([id, header]) => [id, { ...header, sortable: false }]),
  );
}

function selectInBox(view: WidgetView, wanted: Fields): Selected | undefined {
  const { by, filters, measures, range, widget } = view;
  const [across, up = across] = measures;
  if (!by) return undefined;
  const [xMin, xMax, yMin, yMax] = [wanted.xMin, wanted.xMax, wanted.yMin, wanted.yMax].map(Number);
  const isIn = (value: number, min = 0, max = 0) => value >= min && value <= max;
  const members = listMembers(view, by, [range]).filter(
    ({ row }) => isIn(valueIn(row, across), xMin, xMax) && isIn(valueIn(row, up), yMin, yMax),
  );
  const stretch = ({ name, unit }: typeof across, min = 0, max = 0) =>
    `${name}: ${formatValue(min, unit)} to ${formatValue(max, unit)}`;
  const condition = `${stretch(across, xMin, xMax)}\n${stretch(up, yMin, yMax)}`;
  return { title: widget.title, dimension: by, members, filters, range, condition };
}

/** Returns the members that an exception widget has counted, below one of its members or in one period. */
function selectCounted(view: WidgetView, wanted: Fields): Selected | undefined {
  const { by, company, measures, widget } = view;
  if (!widget.target) return undefined;
  const { atLeast, counted } = widget.target;
  const [measure] = measures;
  const unit = readUnit(view);
  const range =
    listParts(view, unit).find((part) => formatPeriod(part, unit) === wanted.row) ?? view.range;
  const { hostCode, column, memberDescription } = toFields(wanted);
  // The grid has columns with numbers and with percentages, and one that includes both passed and failed
  // members.
  const [kind = ""] = /(passed|failed)$/.exec(String(column)) ?? [];
  const own = by && typeof hostCode === "string" ? [{ dimension: by, hostCodes: [hostCode] }] : [];
  const filters = [...view.filters, ...own];
  const dimension = company.dimensions[counted];
  const members = listMembers(view, dimension, [range], filters).filter(({ row }) => {
    const value = valueIn(row, measure);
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
