import type { Row } from "../company/query.ts";
import type { DataWidget } from "./definition.ts";
import type { Column } from "./grids/columns.ts";
import { readSeries } from "./grids/olderGrid.ts";
import { type Fields, toFields } from "./json.ts";
import type { MemberRow, WidgetView } from "./view.ts";

export interface Sort {
  /** Data index of a column, or "member" for the names. */
  readonly field: string;
  readonly isAscending: boolean;
  readonly column: Column | undefined;
  /** By the codes of the members in place of their names. */
  readonly isByCode?: boolean;
  /** What decides, one after the other, among members that are alike. */
  readonly others?: readonly Sort[];
}

/** As the user has asked for it, by one field or by several, else the largest figures first. */
export function readSort(view: WidgetView, columns: readonly Column[]): Sort {
  const { parameter, measures, hasOlderGrids } = view;
  // Wherever its column stands, the first measure is what the widget is about.
  const main = columns.find(({ measure }) => measure === measures[0]) ?? columns[0];
  if (hasOlderGrids) return findSort(readSeries(parameter.sort), columns, main);
  if (!Array.isArray(parameter.sort)) return findSort(parameter.sort, columns, main);
  const ids = new Set(["member", ...columns.map(({ dataIndex }) => dataIndex)]);
  const [first, ...others] = parameter.sort
    .filter((sort) => ids.has(String(toFields(sort).item2)))
    .map((sort) => findSort(sort, columns, main));
  return first ? { ...first, others } : findSort(undefined, columns, main);
}

function findSort(given: unknown, columns: readonly Column[], main: Column | undefined): Sort {
  const { item1, item2, isHostCode: isByCode = false } = toFields(given);
  const isAscending = item1 === "ASCENDING";
  if (item2 === "member") {
    return { field: "member", isAscending, column: undefined, isByCode: isByCode === true };
  }
  const wanted = columns.find(({ dataIndex }) => dataIndex === item2);
  const total = columns.find(({ dataIndex }) => dataIndex.startsWith("total"));
  const column = wanted ?? total ?? main;
  return { field: column?.dataIndex ?? "", isAscending: isAscending && !!wanted, column };
}

export function describeSort({ field, isAscending, isByCode }: Sort) {
  const direction = isAscending ? "ASC" : "DESC";
  return { field, direction, ...(isByCode && { memberSortTypes: { [field]: "hostCode" } }) };
}

export function sortMembers(rows: readonly MemberRow[], sort: Sort): MemberRow[] {
  const { others = [] } = sort;
  if (others.length === 0) return sortBy(rows, sort, readExactly);
  // Sorting leaves what is alike in its order, so the most important field comes last. Alike is
  // what looks so: exact figures hardly ever are.
  return [sort, ...others].reduceRight(
    (sorted, one) => sortBy(sorted, one, readAsShown),
    [...rows],
  );
}

const readExactly = ({ read }: Column, row: Row) => read(row);
const readAsShown = ({ read, decimals }: Column, row: Row) => Number(read(row).toFixed(decimals));

/** Members without a value come last in both directions. */
function sortBy(
  rows: readonly MemberRow[],
  sort: Sort,
  readValue: (column: Column, row: Row) => number,
): MemberRow[] {
  const { column } = sort;
  const sign = sort.isAscending ? 1 : -1;
  if (!column) {
    const { compare } = new Intl.Collator("en");
    const read = ({ member }: MemberRow) => (sort.isByCode ? member.hostCode : member.name);
    return rows.toSorted((one, other) => sign * compare(read(one), read(other)));
  }
  const last = sign * Number.POSITIVE_INFINITY;
  return rows
    .map((item) => ({ item, value: readValue(column, item.row) }))
    .map(({ item, value }) => ({ item, value: Number.isFinite(value) ? value : last }))
    .sort((one, other) => (one.value === other.value ? 0 : sign * (one.value - other.value)))
    .map(({ item }) => item);
}

const PAGE_SIZE = 50;

/** A client asks for a longer page to see more rows. */
export function readPageSize({ grid }: DataWidget, { gridPageSize }: Fields): number {
  return typeof gridPageSize === "number" ? gridPageSize : (grid?.pageSize ?? PAGE_SIZE);
}
