import type { FigureRow } from "../company/query.ts";
import type { DataWidget } from "./definition.ts";
import type { Column } from "./grids/columns.ts";
import { readOlderSort } from "./grids/olderGrid.ts";
import { type Fields, toFields } from "./json.ts";
import type { MemberRow, WidgetView } from "./WidgetView.ts";

export interface Sort {
  /** Data index of a column, or "member" for the names. */
  readonly field: string;
  readonly isAscending: boolean;
  readonly column: Column | undefined;
  /** Sorts by the members' codes instead of their names. */
  readonly isByCode?: boolean;
  /** Further sort orders, for members that are equal in this one. */
  readonly furtherSorts?: readonly Sort[];
}

/** Returns the sort order that the user has selected. By default, the largest figures are first. */
export function readSort(view: WidgetView, columns: readonly Column[]): Sort {
  const { parameter, measures, hasOlderGrids } = view;
  // The first measure is the main one, even if its column has been moved.
  const mainColumn = columns.find(({ measure }) => measure === measures[0]) ?? columns[0];
  if (hasOlderGrids) return findSort(readOlderSort(parameter.sort), columns, mainColumn);
  if (!Array.isArray(parameter.sort)) return findSort(parameter.sort, columns, mainColumn);
  const ids = new Set(["member", ...columns.map(({ dataIndex }) => dataIndex)]);
  const [first, ...furtherSorts] = parameter.sort
    .filter((sort) => ids.has(String(toFields(sort).item2)))
    .map((sort) => findSort(sort, columns, mainColumn));
  return first ? { ...first, furtherSorts } : findSort(undefined, columns, mainColumn);
}

function findSort(
  sentSort: unknown,
  columns: readonly Column[],
  mainColumn: Column | undefined,
): Sort {
  const { item1, item2, isHostCode: isByCode = false } = toFields(sentSort);
  const isAscending = item1 === "ASCENDING";
  if (item2 === "member") {
    return { field: "member", isAscending, column: undefined, isByCode: isByCode === true };
  }
  const sortedColumn = columns.find(({ dataIndex }) => dataIndex === item2);
  const total = columns.find(({ dataIndex }) => dataIndex.startsWith("total"));
  const column = sortedColumn ?? total ?? mainColumn;
  return { field: column?.dataIndex ?? "", isAscending: isAscending && !!sortedColumn, column };
}

export function describeSort({ field, isAscending, isByCode }: Sort) {
  const direction = isAscending ? "ASC" : "DESC";
  return { field, direction, ...(isByCode && { memberSortTypes: { [field]: "hostCode" } }) };
}

export function sortMembers(rows: readonly MemberRow[], sort: Sort): MemberRow[] {
  const { furtherSorts = [] } = sort;
  if (furtherSorts.length === 0) return sortBy(rows, sort, readExactly);
  // Sorting keeps the order of equal members, so sort by the most important field last. Compare the rounded
  // figures, because exact ones are hardly ever equal.
  return [sort, ...furtherSorts].reduceRight(
    (sorted, one) => sortBy(sorted, one, readAsShown),
    [...rows],
  );
}

const readExactly = ({ read }: Column, row: FigureRow) => read(row);
const readAsShown = ({ read, decimals }: Column, row: FigureRow) =>
  Number(read(row).toFixed(decimals));

/** Members without a value come last in both directions. */
function sortBy(
  rows: readonly MemberRow[],
  sort: Sort,
  readValue: (column: Column, row: FigureRow) => number,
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

/** To show more rows, clients request a longer page. */
export function readPageSize({ grid }: DataWidget, { gridPageSize }: Fields): number {
  return typeof gridPageSize === "number" ? gridPageSize : (grid?.pageSize ?? PAGE_SIZE);
}
