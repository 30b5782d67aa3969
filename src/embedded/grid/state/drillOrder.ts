import { readNumber } from "../../../shared/core/readers.ts";
import { isSameId } from "../../host/HostApi.ts";
import type { SelectedBy } from "./serverGrid.ts";

/** How the grouping of a widget has changed: whether, and from which level on. */
export interface DrillOrderChange {
  readonly drillOrderChangeStart: number | undefined;
  readonly lastExpandableDrillOrder: number | undefined;
  readonly drillOrderChanged: boolean;
}

export const UNCHANGED_DRILL_ORDER: DrillOrderChange = {
  drillOrderChangeStart: undefined,
  lastExpandableDrillOrder: undefined,
  drillOrderChanged: false,
};

const ID_FIELDS = ["keyId", "dimId", "collectionId", "byType", "cubeId"] as const;

export function compareDrillOrders(
  before: readonly SelectedBy[] = [],
  now: readonly SelectedBy[] | undefined,
): DrillOrderChange {
  if (!now) return UNCHANGED_DRILL_ORDER;
  const start = findChangeStart(before, now);
  const last = findLastExpandable(now);
  return {
    drillOrderChangeStart: start,
    lastExpandableDrillOrder: last,
    drillOrderChanged: last !== findLastExpandable(before) || Number.isInteger(start),
  };
}

/**
 * Whether the change makes it necessary to collapse all rows. This is the case if expanding them no longer
 * leads to the level that has changed.
 */
export function mustCollapseRows(change: DrillOrderChange): boolean {
  const { drillOrderChanged, drillOrderChangeStart = 0, lastExpandableDrillOrder = 0 } = change;
  return drillOrderChanged && drillOrderChangeStart - 1 > lastExpandableDrillOrder;
}

/**
 * Whether the first level of the grid now shows another dimension, for example because the user has drilled
 * into a member.
 */
export function hasFirstLevelChanged(
  before: readonly SelectedBy[] = [],
  now: readonly SelectedBy[] = before,
): boolean {
  const findFirst = (entries: readonly SelectedBy[]) =>
    entries.find(({ drillOrder }) => drillOrder === 1);
  return !isSameGroupBy(findFirst(before), findFirst(now));
}

function isSameGroupBy(one: SelectedBy = {}, other: SelectedBy = {}): boolean {
  return ID_FIELDS.every((field) => isSameId(one[field], other[field]));
}

function findChangeStart(
  before: readonly SelectedBy[],
  now: readonly SelectedBy[],
): number | undefined {
  for (const [position, entry] of before.entries()) {
    const other = now[position];
    if (!other) return position + 1;
    if (!isSameGroupBy(entry, other)) return entry.drillOrder;
  }
  return undefined;
}

/**
 * Returns the last level whose rows can be expanded. This is the level above the last one that has a
 * dimension.
 */
function findLastExpandable(entries: readonly SelectedBy[]): number {
  const found = entries.findLastIndex(({ dimId }) => readNumber(dimId) !== undefined);
  return entries[(found < 0 ? 1 : found) - 1]?.drillOrder ?? 0;
}
