import { type DateRange, formatRange } from "../../company/calendar.ts";
import type { Dimension } from "../../company/dimensions.ts";
import { DECIMALS, formatValue, MEASURES, type Measure } from "../../company/measures.ts";
import { calculateMeasure, type FigureRow, type Filter } from "../../company/query.ts";
import { getSetupName } from "../dates/DateSetup.ts";
import { addFilterNames, getEarlierDateLabel } from "../dates/dateLabels.ts";
import type { MemberRow, WidgetView } from "../WidgetView.ts";
import { type ColumnPart, splitByMembers, splitByPeriods } from "./columnParts.ts";
import { isExceptionWidget, makeExceptionColumns } from "./exceptionColumns.ts";
import { addColumnMenus, isColumnShown } from "./gridSetup.ts";

/** One column of figures. In a swapped grid it becomes a row. */
export interface Column {
  readonly dataIndex: string;
  readonly text: string;
  readonly measure: Measure;
  /** The index of the period that the column shows. By default, the first. */
  readonly period?: number;
  /** Returns NaN if there is no figure. */
  readonly read: (row: FigureRow) => number;
  readonly format: (value: number, decimals: number) => string;
  readonly decimals: number;
  /** Returns the text of a cell, if it is not the formatted figure. */
  readonly write?: (row: FigureRow) => string;
  /** Returns whether a value is good (green) or bad (red). Missing if the column isn't rated. */
  readonly findColor?: (value: number) => "green" | "red" | undefined;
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
const COMPARISON_GROUPS = ["last", "diff", "change"];

export function makeColumns(view: WidgetView): Columns {
  const columns = listColumns(view);
  return view.widget.grid?.arrange?.(columns, view) ?? columns;
}

function listColumns(view: WidgetView): Columns {
  const { crossBy, widget, measures, range, rangeBefore, setups, unit } = view;
  if (isExceptionWidget(widget)) return makeExceptionColumns(view);
  if (widget.type === "crosstab" && crossBy)
    return makePartColumns(view, splitByMembers(view, crossBy));
  if (unit) return makePartColumns(view, splitByPeriods(view, unit));
  const furtherSetups = setups.slice(1);
  if (!widget.isCompared && furtherSetups.length === 0) {
    const columns = measures.map((measure) => makePeriodColumn(measure, 0, "this"));
    return { periods: [range], groups: columns.map((column) => makeSingleColumnGroup(column)) };
  }
  const groups: ColumnGroup[] = [
    {
      id: "this",
      text: addFilterNames(setups[0]?.name || formatRange(range), range),
      columns: measures.flatMap((measure) => [
        makePeriodColumn(measure, 0, "this"),
        ...makeExpandedColumns(view, measure),
      ]),
    },
    {
      id: "last",
      text: addFilterNames(formatRange(rangeBefore), rangeBefore),
      columns: measures.map((measure) => makePeriodColumn(measure, 1, "last")),
    },
    { id: "diff", text: "Difference", columns: measures.map(makeDifferenceColumn) },
    { id: "change", text: "Change", columns: measures.map(makeChangeColumn) },
    ...furtherSetups.map((setup, index) => ({
      id: `dates${index + 2}`,
      text: addFilterNames(getSetupName(setup), setup.range),
      setup: index + 1,
      columns: measures.map((measure) => makePeriodColumn(measure, index + 2, `dates${index + 2}`)),
    })),
  ];
  const shown = groups
    .map((group) => ({
      ...group,
      columns: group.columns.filter(({ dataIndex }) => isColumnShown(widget, dataIndex)),
    }))
    .filter(({ id }) => widget.isCompared || !COMPARISON_GROUPS.includes(id))
    .filter(({ columns }) => columns.length > 0);
  return {
    periods: [range, rangeBefore, ...furtherSetups.map((setup) => setup.range)],
    groups: widget.grid?.hasMenus ? addColumnMenus(view, shown) : shown,
  };
}

/** If the user has expanded the measure, returns columns with the figures from which it is calculated. */
function makeExpandedColumns({ widget }: WidgetView, { id, baseFigures }: Measure): Column[] {
  if (!widget.grid?.expanded?.includes(`this_${id}`)) return [];
  return baseFigures.map((count) => makePeriodColumn(MEASURES[count], 0, `part_${id}`));
}

/** Creates a group of columns for each part. A single column needs no group. */
function makePartColumns(view: WidgetView, parts: readonly ColumnPart[]): Columns {
  const earlierPeriods = parts.flatMap((part) => part.before ?? []);
  const groups = parts.map(({ id, text, ...part }, index): ColumnGroup => {
    const columns = view.measures.flatMap((measure): Column[] => {
      const now = makePeriodColumn(measure, index, id);
      if (!part.before) return [now];
      const earlier = makePeriodColumn(
        measure,
        parts.length + earlierPeriods.indexOf(part.before),
        `last_${id}`,
      );
      return [now, { ...earlier, text: `${measure.name}, ${getEarlierDateLabel(view)}` }];
    });
    const [only] = columns;
    return columns.length === 1 && only
      ? makeSingleColumnGroup({ ...only, text })
      : { id, text, columns };
  });
  return { periods: [...parts.map(({ period }) => period), ...earlierPeriods], groups };
}

export function makeSingleColumnGroup(column: Column): ColumnGroup {
  return { id: column.dataIndex, columns: [column] };
}

/** Returns a column that shows the measure in one of the periods. */
export function makePeriodColumn(measure: Measure, period: number, id: string): Column {
  return {
    dataIndex: `${id}_${measure.id}`,
    text: measure.name,
    measure,
    period,
    read: (row) => calculateMeasure(row, measure, period),
    format: (value, decimals) => formatValue(value, measure.unit, decimals),
    decimals: DECIMALS[measure.unit],
  };
}

function makeDifferenceColumn(measure: Measure): Column {
  return {
    dataIndex: `diff_${measure.id}`,
    text: measure.name,
    measure,
    read: (row) => calculateMeasure(row, measure) - calculateMeasure(row, measure, 1),
    format: (value, decimals) => formatValue(value, measure.unit, decimals),
    decimals: DECIMALS[measure.unit],
  };
}

/**
 * Shows the change in percent of the earlier figure. If the measure is in percent itself, shows the
 * difference in points.
 */
function makeChangeColumn(measure: Measure): Column {
  const isRatio = measure.unit === "percent";
  return {
    dataIndex: `change_${measure.id}`,
    text: measure.name,
    measure,
    read: (row) =>
      calculateChange(calculateMeasure(row, measure), calculateMeasure(row, measure, 1), isRatio),
    format: (value, decimals) => formatChange(value, isRatio ? "" : "%", decimals),
    decimals: CHANGE_DECIMALS,
    findColor: (value) => findChangeColor(value, measure),
  };
}

export function calculateChange(now: number, before: number, isRatio = false): number {
  return isRatio ? now - before : (100 * (now - before)) / Math.abs(before);
}

export const CHANGE_DECIMALS = 1;

export function formatChange(value: number, unit: string, decimals = CHANGE_DECIMALS): string {
  if (!Number.isFinite(value)) return "";
  const text = value.toFixed(decimals).replace(/^-(?=[0.]+$)/, "");
  return `${Number(text) > 0 ? "+" : ""}${text}${unit}`;
}

/** Small changes are neither good nor bad. */
export function findChangeColor(value: number, measure: Measure): "green" | "red" | undefined {
  if (!(Math.abs(value) > 2)) return undefined;
  return value > 0 === (measure.isLowerBetter ?? false) ? "red" : "green";
}
