import { formatRange, splitRange } from "../../company/calendar.ts";
import { formatValue } from "../../company/measures.ts";
import { type Period, type Row, valueIn } from "../../company/query.ts";
import { type Column, type Columns, readPeriod, standAlone } from "../../widgets/grids/columns.ts";
import { askForAll, type WidgetView } from "../../widgets/view.ts";
import type { AddedColumn, ColumnSettings } from "./ColumnSettings.ts";

interface Sources {
  readonly view: WidgetView;
  readonly added: AddedColumn;
  readonly source: Column;
  /** With which the source is compared, if that is in the grid. */
  readonly other: Column | undefined;
  /** Has a further time asked for, and tells where its figures are to be found. */
  readonly place: (period: Period) => number;
  /** The figures of all members together. */
  readonly whole: () => Row;
}

type Add = (sources: Sources) => Pick<Column, "text" | "read"> & Partial<Column>;

const KINDS: Readonly<Record<string, Add>> = {
  measureThis: (sources) => readDates(sources.view.range, sources),
  measureLast: (sources) => readDates(sources.view.rangeBefore, sources),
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
export function canMix({ measure: { unit }, rate }: Column): boolean {
  return (unit === "money" || unit === "number") && !rate;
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
  const { write: _, rate: _rate, ...plain } = source;
  const column: Column = {
    ...plain,
    ...add({ view, added, source, other, place, whole }),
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

function readDates(period: Period, { source: { measure }, place }: Sources) {
  const text = `${measure.name}, ${formatRange(period)}`;
  return { ...readPeriod(measure, place(period), ""), text };
}

/** Of the months on show, of which the first and the last may be shorter. */
function readAverage({ view, source: { measure }, place }: Sources) {
  const months = splitRange(view.range, "month").map((month) =>
    place({ ...month, ...(view.range.filters && { filters: view.range.filters }) }),
  );
  const read = (row: Row) => {
    const values = months.map((month) => valueIn(row, measure, month)).filter(Number.isFinite);
    return values.reduce((sum, value) => sum + value, 0) / values.length;
  };
  return { ...readPeriod(measure, 0, ""), text: `${measure.name}, Monthly Average`, read };
}

/** Against another column, or against the same days a year before. */
function readDelta({ view, source, other, place }: Sources) {
  const before = other ? 0 : place(view.rangeBefore);
  const readOther = (row: Row) => (other ? other.read(row) : valueIn(row, source.measure, before));
  return {
    text: `${source.text} vs. ${other?.text ?? "Last Year"}`,
    read: (row: Row) => source.read(row) - readOther(row),
  };
}

/** In percent of the column's sum, of the row's, or of that of all members and dates. */
function readMix({ view, added, source, place, whole }: Sources) {
  const inAll = place(view.range);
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
