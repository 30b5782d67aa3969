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
  /** The place among the periods of the one that it is about; without it, the first. */
  readonly period?: number;
  /** Not a number where there is nothing to show. */
  readonly read: (row: Row) => number;
  readonly format: (value: number, decimals: number) => string;
  /** How many places after the point are shown. */
  readonly decimals: number;
  /** What stands in its cells where that is not the figure itself. */
  readonly write?: (row: Row) => string;
  /** Whether a value is good or bad news; missing where neither is. */
  readonly rate?: (value: number) => "green" | "red" | undefined;
  readonly menu?: readonly object[];
  /** What else its header tells. */
  readonly header?: object;
}

export interface ColumnGroup {
  readonly id: string;
  /** Missing for columns that stand alone. */
  readonly text?: string;
  /** Which of the widget's dates it is about; without it, the first. */
  readonly setup?: number;
  readonly menu?: readonly object[];
  readonly header?: object;
  readonly columns: readonly Column[];
}

export interface Columns {
  /** What has to be asked for, so that the columns can read their values. */
  readonly periods: readonly DateRange[];
  readonly groups: readonly ColumnGroup[];
  /** Gives the rows that the columns read, where these are no sums of the company's figures. */
  readonly listRows?: (by: Dimension | undefined, filters: readonly Filter[]) => MemberRow[];
}

/** Groups that need something to compare with. */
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

/** What a measure is worked out from, if the user wants to see that. */
function readParts({ widget }: WidgetView, { id, counts }: Measure): Column[] {
  if (!widget.grid?.expanded?.includes(`this_${id}`)) return [];
  return counts.map((count) => readPeriod(MEASURES[count], 0, `part_${id}`));
}

/** A group of columns for each part. A single column needs no group. */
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

/** A measure as it was in one of the periods. */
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

/** In percent of the value before; ratios, which are percentages already, in points. */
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

/** Small changes are no news. */
export function rateChange(value: number, measure: Measure): "green" | "red" | undefined {
  if (!(Math.abs(value) > 2)) return undefined;
  return value > 0 === (measure.isBurden ?? false) ? "red" : "green";
}
