import { compareStructural } from "mobx";
import type { SortInfo } from "./serverGrid.ts";

export type SortDirection = "asc" | "desc";

export interface Sort {
  readonly colId: string;
  readonly direction: SortDirection;
  /** Whether the rows are sorted by the members' host codes, and not by the displayed text. */
  readonly isHostCode: boolean;
  /** Whether the user has chosen this order. Otherwise, it is that of the dashboard. */
  readonly isUserSet: boolean;
}

export function readMainSort(info: SortInfo | undefined): Sort | undefined {
  const { field: colId, direction: directionText, memberSortTypes, isUserSet } = info ?? {};
  const direction = directionText?.toLowerCase();
  if (!colId || (direction !== "asc" && direction !== "desc")) return undefined;
  const isHostCode = memberSortTypes?.[colId] === "hostCode";
  return { colId, direction, isHostCode, isUserSet: isUserSet === true };
}

/**
 * Returns how the rows are sorted. Undefined if they are sorted by several columns, because a `Sort`
 * describes only one.
 */
export function readSingleSort(info: SortInfo | undefined): Sort | undefined {
  return (info?.sorts?.length ?? 0) > 1 ? undefined : readMainSort(info);
}

/**
 * Whether both put the rows into the same order. It doesn't matter whether the user or the dashboard has
 * chosen it.
 */
export function isSameSortOrder(info: SortInfo | undefined, other: SortInfo | undefined): boolean {
  return compareStructural(listOrder(info), listOrder(other));
}

function listOrder(info: SortInfo | undefined): readonly unknown[] {
  const { sorts = [] } = info ?? {};
  if (sorts.length > 1) return sorts.map(({ dataIndex, direction }) => [dataIndex, direction]);
  const { colId, direction, isHostCode } = readMainSort(info) ?? {};
  return [colId, direction, isHostCode];
}

/** Returns the `sortInfo` that a server would send if the rows were sorted by this column only. */
export function toSortInfo(
  { colId, direction, isHostCode, isUserSet }: Sort,
  before: SortInfo | undefined,
): SortInfo {
  const type = isHostCode ? "hostCode" : "value";
  const memberSortTypes = { ...before?.memberSortTypes, [colId]: type };
  const field = { field: colId, direction: direction.toUpperCase() };
  return { ...before, ...field, memberSortTypes, isUserSet, sorts: [] };
}
