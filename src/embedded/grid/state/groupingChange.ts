import { readNumber } from "../../../shared/core/readers.ts";
import { isSameId } from "../../host/HostApi.ts";
import type { GroupingLevel } from "./serverGrid.ts";

/** How the grouping of a widget has changed: whether, and from which level on. */
export interface GroupingChange {
  readonly firstChangedLevel: number | undefined;
  readonly lastExpandableLevel: number;
  readonly hasGroupingChanged: boolean;
}

const ID_FIELDS = ["keyId", "dimId", "collectionId", "byType", "cubeId"] as const;

export function compareGroupings(
  before: readonly GroupingLevel[] = [],
  now: readonly GroupingLevel[] = before,
): GroupingChange {
  const start = findChangeStart(before, now);
  const last = findLastExpandable(now);
  return {
    firstChangedLevel: start,
    lastExpandableLevel: last,
    hasGroupingChanged: last !== findLastExpandable(before) || Number.isInteger(start),
  };
}

/**
 * Whether the change makes it necessary to collapse all rows. This is the case if expanding them no longer
 * leads to the level that has changed.
 */
export function mustCollapseRows(change: GroupingChange): boolean {
  const { hasGroupingChanged, firstChangedLevel = 0, lastExpandableLevel } = change;
  return hasGroupingChanged && firstChangedLevel - 1 > lastExpandableLevel;
}

/**
 * Whether the first level of the grid now shows another dimension, for example because the user has drilled
 * into a member.
 */
export function hasFirstLevelChanged(
  before: readonly GroupingLevel[] = [],
  now: readonly GroupingLevel[] = before,
): boolean {
  const findFirst = (entries: readonly GroupingLevel[]) =>
    entries.find(({ drillOrder }) => drillOrder === 1);
  return !isSameGroupBy(findFirst(before), findFirst(now));
}

function isSameGroupBy(one: GroupingLevel = {}, other: GroupingLevel = {}): boolean {
  return ID_FIELDS.every((field) => isSameId(one[field], other[field]));
}

function findChangeStart(
  before: readonly GroupingLevel[],
  now: readonly GroupingLevel[],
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
function findLastExpandable(entries: readonly GroupingLevel[]): number {
  const found = entries.findLastIndex(({ dimId }) => readNumber(dimId) !== undefined);
  return entries[(found < 0 ? 1 : found) - 1]?.drillOrder ?? 0;
}
