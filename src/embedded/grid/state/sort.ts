import { compareStructural } from "mobx";
import type { SortInfo } from "./swapGrid.ts";

export type SortDirection = "asc" | "desc";

/** By which column the rows are put in order. */
export interface Sort {
  readonly colId: string;
  readonly direction: SortDirection;
  /** By the members' codes, not by what is shown. */
  readonly isHostCode: boolean;
  /** A user has chosen it, not the dashboard. */
  readonly isUserSet: boolean;
}

export function readSort(info: SortInfo | undefined): Sort | undefined {
  const { field: colId, direction: given, memberSortTypes, isUserSet } = info ?? {};
  const direction = given?.toLowerCase();
  if (!colId || (direction !== "asc" && direction !== "desc")) return undefined;
  const isHostCode = memberSortTypes?.[colId] === "hostCode";
  return { colId, direction, isHostCode, isUserSet: isUserSet === true };
}

/** Nothing for an order by several columns, which only the server can tell. */
export function readSoleSort(info: SortInfo | undefined): Sort | undefined {
  return (info?.sorts?.length ?? 0) > 1 ? undefined : readSort(info);
}

/** Whether rows stand in the same order, whoever has chosen it and whatever others there are. */
export function isSameOrder(info: SortInfo | undefined, other: SortInfo | undefined): boolean {
  return compareStructural(listOrder(info), listOrder(other));
}

function listOrder(info: SortInfo | undefined): readonly unknown[] {
  const { sorts = [] } = info ?? {};
  if (sorts.length > 1) return sorts.map(({ dataIndex, direction }) => [dataIndex, direction]);
  const { colId, direction, isHostCode } = readSort(info) ?? {};
  return [colId, direction, isHostCode];
}

/** As a server tells that it has put the rows in this order, and in no other besides. */
export function writeSort(
  { colId, direction, isHostCode, isUserSet }: Sort,
  before: SortInfo | undefined,
): SortInfo {
  const type = isHostCode ? "hostCode" : "value";
  const memberSortTypes = { ...before?.memberSortTypes, [colId]: type };
  const field = { field: colId, direction: direction.toUpperCase() };
  return { ...before, ...field, memberSortTypes, isUserSet, sorts: [] };
}
