import { formatRange, splitRange, yearBefore } from "../../company/calendar.ts";
import { formatValue } from "../../company/measures.ts";
import { type Period, type Row, valueIn } from "../../company/query.ts";
import { type Column, type Columns, readPeriod, standAlone } from "../../widgets/grids/columns.ts";
import { askForAll, type WidgetView } from "../../widgets/view.ts";
import type { AddedColumn, ColumnSettings } from "./ColumnSettings.ts";
import { pick } from "./timeFrames.ts";

interface Sources {
  readonly view: WidgetView;
  readonly added: AddedColumn;
  readonly source: Column;
  /** The time that the source is about, of that member alone whose column it is. */
  readonly own: Period;
  /** All that the source may read. */
  readonly periods: readonly Period[];
  /** With which the source is compared, if that is in the grid. */
  readonly other: Column | undefined;
  /** Has a further time asked for, and tells where its figures are to be found. */
  readonly place: (period: Period) => number;
  /** The figures of all members together. */
  readonly whole: () => Row;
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

/** A column can be added once. */
export function idOfAdded({ kind, dataIndex, other, mix }: AddedColumn): string {
  return [kind, dataIndex, other, mix].filter(Boolean).join("_");
}

/** Whether parts of it make a whole. */
export function canMix(column: Column): boolean {
  const { measure, rate } = column;
  return (measure.unit === "money" || measure.unit === "number") && !rate && !isMix(column);
}

/** It shows percentages, whatever its measure does. */
export function isMix({ dataIndex }: Column): boolean {
  return dataIndex.startsWith("mix_");
}

/** Each stands behind the one from which it is worked out, which may itself have been added. */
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
  let sum: Row | undefined;
  const whole = () => {
    sum ??= askForAll(view, [...periods, ...further]).row;
    return sum;
  };
  const other = all.find(({ dataIndex }) => dataIndex === added.other);
  const own = periods[source.period ?? 0] ?? view.range;
  const { write: _, rate: _rate, ...plain } = source;
  const column: Column = {
    ...plain,
    ...add({ view, added, source, own, periods, other, place, whole }),
    dataIndex: idOfAdded(added),
  };
  const changed = groups.flatMap((group) => {
    const position = group.columns.indexOf(source);
    if (position < 0) return [group];
    if (group.text === undefined) return [group, standAlone(column)];
    return [{ ...group, columns: group.columns.toSpliced(position + 1, 0, column) }];
  });
  return { periods: [...periods, ...further], groups: changed };
}

/** The same of other dates. */
function moveTo({ first, last }: Period, period: Period): Period {
  return { ...period, first, last };
}

/** Of the dates that the widget itself compares, it says with which; of others, a year before. */
function findBefore({ range, rangeBefore }: WidgetView, period: Period): Period {
  const isWhole = period.first === range.first && period.last === range.last;
  return isWhole ? moveTo(rangeBefore, period) : yearBefore(period);
}

/** In a cross tab, the name of a column is that of its member. */
function nameSource({ view, source }: Sources): string {
  return view.unit ? source.measure.name : source.text;
}

function readDates(period: Period, sources: Sources) {
  const { source, place } = sources;
  const text = `${nameSource(sources)}, ${formatRange(period)}`;
  return { ...readPeriod(source.measure, place(period), ""), text };
}

/** Of the months on show, of which the first and the last may be shorter. */
function readAverage({ source: { measure, text, period = 0 }, own, place }: Sources) {
  const months = splitRange(own, "month").map(place);
  const read = (row: Row) => {
    const values = months.map((month) => valueIn(row, measure, month)).filter(Number.isFinite);
    return values.reduce((sum, value) => sum + value, 0) / values.length;
  };
  return { ...readPeriod(measure, period, ""), text: `${text}, Monthly Average`, read };
}

/** Against another column, or against what it would have shown before. */
function readDelta({ view, source, periods, other, place }: Sources) {
  const before = other ? [] : periods.map((period) => place(findBefore(view, period)));
  const readOther = (row: Row) => (other ? other.read(row) : source.read(pick(row, before)));
  return {
    text: `${source.text} vs. ${other?.text ?? "Last Year"}`,
    read: (row: Row) => source.read(row) - readOther(row),
  };
}

/** In percent of the column's sum, of the row's, or of that of all members and dates. */
function readMix({ view, added, source, own, place, whole }: Sources) {
  const inAll = place(moveTo(own, view.range));
  const readBase = (row: Row) => {
    if (added.mix === "mixRows") return valueIn(row, source.measure, inAll);
    if (added.mix === "mixTotals") return valueIn(whole(), source.measure, inAll);
    return source.read(whole());
  };
  return {
    text: `${source.text}, ${MIXES[added.mix ?? ""] ?? "Mix"}`,
    read: (row: Row) => (100 * source.read(row)) / readBase(row),
    format: (value: number, decimals: number) => formatValue(value, "percent", decimals),
    decimals: 1,
  };
}

const MIXES: Readonly<Record<string, string>> = {
  mixColumns: "% of Column",
  mixRows: "% of Row",
  mixTotals: "% of Total",
};
