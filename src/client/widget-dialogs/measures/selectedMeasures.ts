import { readTextOrNumber } from "../../../shared/core/readers.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { MeasureEntry } from "./measureEntries.ts";

/**
 * Measures that share their dates. All measures without such a group are together in one that has no name.
 */
export interface MeasureGroup {
  readonly name: string | undefined;
  readonly dateSetupId: string | undefined;
  readonly rows: readonly MeasureEntry[];
}

const EXCEPTION_ORDER = ["totals", "passed", "percentPassed", "failed", "percentFailed"];
const MEASURE_TYPES = ["measure", "lineItemInvoiceNumber"];
const OTHER_TYPES = ["description", "dimension", "customField"];

export function isExceptionWidget({ kind }: Widget): boolean {
  return kind === "dimensionexception";
}

/**
 * Returns what the dialog shows, in groups. For an exception widget, these are the numbers of passed and
 * failed members, and only in advanced mode the measures.
 */
export function groupSelectedMeasures(
  entries: readonly MeasureEntry[],
  widget: Widget,
  isAdvanced: boolean,
): readonly MeasureGroup[] {
  const showsExceptions = isExceptionWidget(widget) && !widget.showsKeyMembers && !isAdvanced;
  const rows = showsExceptions
    ? removeDuplicates(entries.filter(({ type }) => type === "exception")).toSorted(
        compareExceptionTypes,
      )
    : listMeasureRows(entries);
  return groupRows(rows, entries);
}

/**
 * Returns the entries that the dialog shows. The server repeats a measure for each period, and sends further
 * entries below it. These are left out.
 */
function listMeasureRows(entries: readonly MeasureEntry[]): readonly MeasureEntry[] {
  const isMeasure = ({ type }: MeasureEntry) => MEASURE_TYPES.includes(String(type));
  const measures = new Set(
    removeDuplicates(
      entries.filter((entry) => isMeasure(entry) && (entry.parentId ?? null) === null),
    ),
  );
  return entries.filter((entry) => measures.has(entry) || OTHER_TYPES.includes(String(entry.type)));
}

function removeDuplicates(entries: readonly MeasureEntry[]): readonly MeasureEntry[] {
  const firsts = new Map<string, MeasureEntry>();
  for (const entry of entries) {
    const key = `${entry.exceptionType || entry.measureId}|${entry.groupId}`;
    if (!firsts.has(key)) firsts.set(key, entry);
  }
  return [...firsts.values()];
}

function compareExceptionTypes(one: MeasureEntry, other: MeasureEntry): number {
  const positionOf = ({ exceptionType }: MeasureEntry) =>
    EXCEPTION_ORDER.indexOf(String(exceptionType));
  return positionOf(one) - positionOf(other);
}

/** Returns the rows in their groups, sorted by the ids of the groups. */
function groupRows(
  rows: readonly MeasureEntry[],
  entries: readonly MeasureEntry[],
): readonly MeasureGroup[] {
  const named = entries.filter(({ type, description }) => type === "group" && description);
  const groups = new Map<MeasureEntry | undefined, MeasureEntry[]>();
  for (const row of rows.toSorted(compareGroups)) {
    const group = named.find(({ seriesId }) => String(seriesId) === String(row.groupId));
    groups.set(group, [...(groups.get(group) ?? []), row]);
  }
  return [...groups].map(([group, groupedRows]) => ({
    name: group && String(group.description),
    dateSetupId: readTextOrNumber(group?.dateSetupId) || undefined,
    rows: groupedRows,
  }));
}

function compareGroups(one: MeasureEntry, other: MeasureEntry): number {
  return Number(one.groupId ?? 0) - Number(other.groupId ?? 0);
}
