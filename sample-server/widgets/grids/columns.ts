import { type DateRange, formatRange } from "../../company/calendar.ts";
import type { Dimension } from "../../company/dimensions.ts";
import { DECIMALS, formatValue, MEASURES, type Measure } from "../../company/measures.ts";
import { type Filter, type Row, valueIn } from "../../company/query.ts";
import { nameSetup } from "../dates/DateSetup.ts";
import { nameBefore, nameFiltered } from "../dates/nameDates.ts";
import type { MemberRow, WidgetView } from "../view.ts";
import { countExceptions, countsExceptions } from "./exceptionColumns.ts";
import { addMenus, isShown } from "./gridSetup.ts";
import { type Part, splitByMembers, splitByPeriods } from "./parts.ts";

/** One column of figures. In a swapped grid it becomes a row. */
export interface Column {
  readonly dataIndex: string;
  readonly text: string;
  readonly measure: Measure;
  /** The index of the period that the column shows. By default, the first. */
  readonly period?: number;
  /** Returns NaN if there is no figure. */
  readonly read: (row: Row) => number;
  readonly format: (value: number, decimals: number) => string;
  readonly decimals: number;
  /** Returns the text of a cell, if it is not the formatted figure. */
  readonly write?: (row: Row) => string;
  /** Returns whether a value is good (green) or bad (red). Missing if the column isn't rated. */
  readonly rate?: (value: number) => "green" | "red" | undefined;
  readonly menu?: readonly object[];
  /** Further fields of the column's header. */
  readonly header?: object;
}

export interface ColumnGroup {
  readonly id: string;
  /** Missing if the group has a single column and no header of its own. */
  readonly text?: string;
  /** The index of the date setup that the group shows. By default, the first. */
  readonly setup?: number;
  readonly menu?: readonly object[];
  readonly header?: object;
  readonly columns: readonly Column[];
}

export interface Columns {
  /** The periods that must be requested, so that the columns can read their figures. */
  readonly periods: readonly DateRange[];
  readonly groups: readonly ColumnGroup[];
  /**
   * Returns the rows for the columns, if these are not sums of the company's figures, but for example counts
   * of members.
   */
  readonly listRows?: (by: Dimension | undefined, filters: readonly Filter[]) => MemberRow[];
}

/** Groups that only exist if dates are compared. */
const COMPARED = ["last", "diff", "change"];

export function makeColumns(view: WidgetView): Columns {
  const columns = listColumns(view);
  return view.widget.grid?.arrange?.(columns, view) ?? columns;
}

function listColumns(view: WidgetView): Columns {
  const { crossBy, widget, measures, range, rangeBefore, setups, unit } = view;
  if (countsExceptions(widget)) return countExceptions(view);
  if (widget.type === "crosstab" && crossBy)
    return describeParts(view, splitByMembers(view, crossBy));
  if (unit) return describeParts(view, splitByPeriods(view, unit));
  const further = setups.slice(1);
  if (!widget.isCompared && further.length === 0) {
    const columns = measures.map((measure) => readPeriod(measure, 0, "this"));
    return { periods: [range], groups: columns.map((column) => standAlone(column)) };
  }
  const groups: ColumnGroup[] = [
    {
      id: "this",
      text: nameFiltered(setups[0]?.name || formatRange(range), range),
      columns: measures.flatMap((measure) => [
        readPeriod(measure, 0, "this"),
        ...readParts(view, measure),
      ]),
    },
    {
      id: "last",
      text: nameFiltered(formatRange(rangeBefore), rangeBefore),
      columns: measures.map((measure) => readPeriod(measure, 1, "last")),
    },
    { id: "diff", text: "Difference", columns: measures.map(readDifference) },
    { id: "change", text: "Change", columns: measures.map(readChange) },
    ...further.map((setup, index) => ({
      id: `dates${index + 2}`,
      text: nameFiltered(nameSetup(setup), setup.range),
      setup: index + 1,
      columns: measures.map((measure) => readPeriod(measure, index + 2, `dates${index + 2}`)),
    })),
  ];
  const shown = groups
    .map((group) => ({
      ...group,
      columns: group.columns.filter(({ dataIndex }) => isShown(widget, dataIndex)),
    }))
    .filter(({ id }) => widget.isCompared || !COMPARED.includes(id))
    .filter(({ columns }) => columns.length > 0);
  return {
    periods: [range, rangeBefore, ...further.map((setup) => setup.range)],
    groups: widget.grid?.hasMenus ? addMenus(view, shown) : shown,
  };
}

/** If the user has expanded the measure, returns columns with the figures from which it is calculated. */
function readParts({ widget }: WidgetView, { id, counts }: Measure): Column[] {
  if (!widget.grid?.expanded?.includes(`this_${id}`)) return [];
  return counts.map((count) => readPeriod(MEASURES[count], 0, `part_${id}`));
}

/** Creates a group of columns for each part. A single column needs no group. */
function describeParts(view: WidgetView, parts: readonly Part[]): Columns {
  const before = parts.flatMap((part) => part.before ?? []);
  const groups = parts.map(({ id, text, ...part }, index): ColumnGroup => {
    const columns = view.measures.flatMap((measure): Column[] => {
      const now = readPeriod(measure, index, id);
      if (!part.before) return [now];
      const earlier = readPeriod(measure, parts.length + before.indexOf(part.before), `last_${id}`);
      return [now, { ...earlier, text: `${measure.name}, ${nameBefore(view)}` }];
    });
    const [only] = columns;
    return columns.length === 1 && only ? standAlone({ ...only, text }) : { id, text, columns };
  });
  return { periods: [...parts.map(({ period }) => period), ...before], groups };
}

export function standAlone(column: Column): ColumnGroup {
  return { id: column.dataIndex, columns: [column] };
}

/** Returns a column that shows the measure in one of the periods. */
export function readPeriod(measure: Measure, period: number, id: string): Column {
  return {
    dataIndex: `${id}_${measure.id}`,
    text: measure.name,
    measure,
    period,
    read: (row) => valueIn(row, measure, period),
    format: (value, decimals) => formatValue(value, measure.unit, decimals),
    decimals: DECIMALS[measure.unit],
  };
}

function readDifference(measure: Measure): Column {
  return {
    dataIndex: `diff_${measure.id}`,
    text: measure.name,
    measure,
    read: (row) => valueIn(row, measure) - valueIn(row, measure, 1),
    format: (value, decimals) => formatValue(value, measure.unit, decimals),
    decimals: DECIMALS[measure.unit],
  };
}

/**
 * Shows the change in percent of the earlier figure. If the measure is in percent itself, shows the
 * difference in points.
 */
function readChange(measure: Measure): Column {
  const isRatio = measure.unit === "percent";
  return {
    dataIndex: `change_${measure.id}`,
    text: measure.name,
    measure,
    read: (row) => change(valueIn(row, measure), valueIn(row, measure, 1), isRatio),
    format: (value, decimals) => formatChange(value, isRatio ? "" : "%", decimals),
    decimals: CHANGE_DECIMALS,
    rate: (value) => rateChange(value, measure),
  };
}

export function change(now: number, before: number, isRatio = false): number {
  return isRatio ? now - before : (100 * (now - before)) / Math.abs(before);
}

export const CHANGE_DECIMALS = 1;

export function formatChange(value: number, unit: string, decimals = CHANGE_DECIMALS): string {
  if (!Number.isFinite(value)) return "";
  const text = value.toFixed(decimals).replace(/^-(?=[0.]+$)/, "");
  return `${Number(text) > 0 ? "+" : ""}${text}${unit}`;
}

/** Small changes are neither good nor bad. */
export function rateChange(value: number, measure: Measure): "green" | "red" | undefined {
  if (!(Math.abs(value) > 2)) return undefined;
  return value > 0 === (measure.isBurden ?? false) ? "red" : "green";
}
