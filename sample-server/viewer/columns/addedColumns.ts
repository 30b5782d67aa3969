import { formatRange, shiftOneYearBack, splitRange } from "../../company/calendar.ts";
import { formatValue } from "../../company/measures.ts";
import { calculateMeasure, type FigureRow, type Period } from "../../company/query.ts";
import {
  type Column,
  type Columns,
  makePeriodColumn,
  makeSingleColumnGroup,
} from "../../widgets/grids/columns.ts";
import { queryTotal, type WidgetView } from "../../widgets/WidgetView.ts";
import type { AddedColumn, ColumnSettings } from "./ColumnSettings.ts";
import { pick } from "./timeFrames.ts";

interface Sources {
  readonly view: WidgetView;
  readonly added: AddedColumn;
  readonly source: Column;
  /** The dates of the source. In a cross tab, it also contains a filter for the member of the column. */
  readonly own: Period;
  /** The periods whose figures the source can read. */
  readonly periods: readonly Period[];
  /** The column with which the source is compared, if it is in the grid. */
  readonly other: Column | undefined;
  /** Requests the figures of another period, and returns their index in the row. */
  readonly place: (period: Period) => number;
  /** Returns the figures of all members together. */
  readonly whole: () => FigureRow;
}

type Add = (sources: Sources) => Pick<Column, "text" | "read"> & Partial<Column>;

const KINDS: Readonly<Record<string, Add>> = {
  measureThis: (sources) => readDates(moveTo(sources.view.range, sources.own), sources),
  measureLast: (sources) => readDates(findBefore(sources.view, sources.own), sources),
  average: readAverage,
  delta: readDelta,
  mix: readMix,
};

export function canAdd(kind: string): boolean {
  return Object.hasOwn(KINDS, kind);
}

/** Equal columns have the same id, so that no column is added twice. */
export function idOfAdded({ kind, dataIndex, other, mix }: AddedColumn): string {
  return [kind, dataIndex, other, mix].filter(Boolean).join("_");
}

/** Whether the figures of a column can be shown as shares of their sum. */
export function canMix(column: Column): boolean {
  const { measure, findColor } = column;
  return (measure.unit === "money" || measure.unit === "number") && !findColor && !isMix(column);
}

/** Whether the column shows shares in percent. The unit of its measure may be another. */
export function isMix({ dataIndex }: Column): boolean {
  return dataIndex.startsWith("mix_");
}

/** Puts each added column after the one from which it is calculated. That one may also be an added column. */
export function addColumns(columns: Columns, view: WidgetView, settings: ColumnSettings): Columns {
  return (settings.added ?? []).reduce((known, added) => addColumn(known, view, added), columns);
}

function addColumn({ periods, groups }: Columns, view: WidgetView, added: AddedColumn): Columns {
  const all = groups.flatMap((group) => group.columns);
  const source = all.find(({ dataIndex }) => dataIndex === added.dataIndex);
  const add = KINDS[added.kind];
  if (!source || !add) return { periods, groups };
  const further: Period[] = [];
  const place = (period: Period) => periods.length + further.push(period) - 1;
  let sum: FigureRow | undefined;
  const whole = () => {
    sum ??= queryTotal(view, [...periods, ...further]).row;
    return sum;
  };
  const other = all.find(({ dataIndex }) => dataIndex === added.other);
  const own = periods[source.period ?? 0] ?? view.range;
  const { write: _, findColor: _rate, ...plain } = source;
  const column: Column = {
    ...plain,
    ...add({ view, added, source, own, periods, other, place, whole }),
    dataIndex: idOfAdded(added),
  };
  const changed = groups.flatMap((group) => {
    const position = group.columns.indexOf(source);
    if (position < 0) return [group];
    if (group.text === undefined) return [group, makeSingleColumnGroup(column)];
    return [{ ...group, columns: group.columns.toSpliced(position + 1, 0, column) }];
  });
  return { periods: [...periods, ...further], groups: changed };
}

/** Returns the period with other dates, but the same filters. */
function moveTo({ first, last }: Period, period: Period): Period {
  return { ...period, first, last };
}

/**
 * For the widget's own dates, returns those with which it compares them. For other dates, returns those a
 * year before.
 */
function findBefore({ range, rangeBefore }: WidgetView, period: Period): Period {
  const isWhole = period.first === range.first && period.last === range.last;
  return isWhole ? moveTo(rangeBefore, period) : shiftOneYearBack(period);
}

/** The name without dates. In a grid by period, that is the measure, and in a cross tab, the member. */
function nameSource({ view, source }: Sources): string {
  return view.unit ? source.measure.name : source.text;
}

function readDates(period: Period, sources: Sources) {
  const { source, place } = sources;
  const text = `${nameSource(sources)}, ${formatRange(period)}`;
  return { ...makePeriodColumn(source.measure, place(period), ""), text };
}

/** The average of the months on show. The first and the last may be incomplete. */
function readAverage({ source: { measure, text, period = 0 }, own, place }: Sources) {
  const months = splitRange(own, "month").map(place);
  const read = (row: FigureRow) => {
    const values = months
      .map((month) => calculateMeasure(row, measure, month))
      .filter(Number.isFinite);
    return values.reduce((sum, value) => sum + value, 0) / values.length;
  };
  return { ...makePeriodColumn(measure, period, ""), text: `${text}, Monthly Average`, read };
}

/** Subtracts another column, or what the same column shows for the earlier dates. */
function readDelta({ view, source, periods, other, place }: Sources) {
  const before = other ? [] : periods.map((period) => place(findBefore(view, period)));
  const readOther = (row: FigureRow) => (other ? other.read(row) : source.read(pick(row, before)));
  return {
    text: `${source.text} vs. ${other?.text ?? "Last Year"}`,
    read: (row: FigureRow) => source.read(row) - readOther(row),
  };
}

/** In percent of the sum of the column, of the row, or of all members and dates. */
function readMix({ view, added, source, own, place, whole }: Sources) {
  const inAll = place(moveTo(own, view.range));
  const readBase = (row: FigureRow) => {
    if (added.mix === "mixRows") return calculateMeasure(row, source.measure, inAll);
    if (added.mix === "mixTotals") return calculateMeasure(whole(), source.measure, inAll);
    return source.read(whole());
  };
  return {
    text: `${source.text}, ${MIXES[added.mix ?? ""] ?? "Mix"}`,
    read: (row: FigureRow) => (100 * source.read(row)) / readBase(row),
    format: (value: number, decimals: number) => formatValue(value, "percent", decimals),
    decimals: 1,
  };
}

const MIXES: Readonly<Record<string, string>> = {
  mixColumns: "% of Column",
  mixRows: "% of Row",
  mixTotals: "% of Total",
};
