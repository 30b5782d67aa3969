import { readAmount } from "../../../shared/core/readers.ts";
import { isSameId } from "../../host/HostApi.ts";
import type { SelectedBy } from "./swapGrid.ts";

/** From which of its levels on a widget is grouped by something else. */
export interface DrillOrderChange {
  readonly drillOrderChangeStart: number | undefined;
  readonly lastExpandableDrillOrder: number | undefined;
  readonly drillOrderChanged: boolean;
}

export const UNCHANGED: DrillOrderChange = {
  drillOrderChangeStart: undefined,
  lastExpandableDrillOrder: undefined,
  drillOrderChanged: false,
};

const IDENTITY = ["keyId", "dimId", "collectionId", "byType", "cubeId"] as const;

export function compareDrillOrders(
  before: readonly SelectedBy[] = [],
  now: readonly SelectedBy[] | undefined,
): DrillOrderChange {
  if (!now) return UNCHANGED;
  const start = findChangeStart(before, now);
  const last = findLastExpandable(now);
  return {
    drillOrderChangeStart: start,
    lastExpandableDrillOrder: last,
    drillOrderChanged: last !== findLastExpandable(before) || Number.isInteger(start),
  };
}

/** What stood open is of another grouping now, all through. */
export function isRegrouped(change: DrillOrderChange): boolean {
  const { drillOrderChanged, drillOrderChangeStart = 0, lastExpandableDrillOrder = 0 } = change;
  return drillOrderChanged && drillOrderChangeStart - 1 > lastExpandableDrillOrder;
}

function findChangeStart(
  before: readonly SelectedBy[],
  now: readonly SelectedBy[],
): number | undefined {
  for (const [position, entry] of before.entries()) {
    const other = now[position];
    if (!other) return position + 1;
    if (!IDENTITY.every((field) => isSameId(entry[field], other[field]))) return entry.drillOrder;
  }
  return undefined;
}

/** Only members of a dimension have others below them, so the level above the last one counts. */
function findLastExpandable(entries: readonly SelectedBy[]): number {
  const found = entries.findLastIndex(({ dimId }) => readAmount(dimId) !== undefined);
  return entries[(found < 0 ? 1 : found) - 1]?.drillOrder ?? 0;
}
