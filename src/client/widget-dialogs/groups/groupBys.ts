import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import {
  readBoolean,
  readList,
  readNumber,
  readObject,
  readText,
} from "../../../shared/core/readers.ts";
import {
  collectionIdField,
  type KeyDimension,
  keyDimensionReaders,
} from "../../widgets/keyDimension.ts";

/** A key and dimension by which a widget is grouped, or can be grouped. */
export interface GroupBy extends KeyDimension {
  /**
   * The group-by as the server has sent it. When the client sends the group-by back, fields that the user has
   * not changed come from here.
   */
  readonly sent?: JsonObject;
  /** The position in the server's list of group-bys. -1 if the user has added or moved this one. */
  readonly index?: number;
  /**
   * The position in the order in which the user drills down, starting at 1. 0 if the group-by isn't part of
   * this order, for example because the user has already drilled into it.
   */
  readonly drillOrder?: number;
  /**
   * The new position that the user has chosen in the drill order. `CROSS_BY` if the user has made this
   * group-by the cross-by.
   */
  readonly newOrder?: number;
  /** Whether this is the cross-by of a cross tab, which isn't part of the drill order. */
  readonly isCrossBy?: boolean;
  readonly isFiltered?: boolean;
  readonly isTemporary?: boolean;
  /** Whether the widget already has this group-by. Only set in the list of available ones. */
  readonly isChecked?: boolean;
  /** The name of the cube to which a line item belongs. */
  readonly cubeDescription?: string;
}

export const CROSS_BY = -1;

/** Used if the server has not sent the group-bys of a widget yet. */
export const UNKNOWN_GROUP_BYS: readonly GroupBy[] = [];

const SENT_FIELDS = ["keyId", "dimId", "index", "drillOrder", "newOrder", "isExpanded"] as const;

export const readGroupBys = readList((data) => {
  const by = readGroupBy(data);
  return by && { ...by, sent: toObject(data) };
});

const readGroupBy = readObject<Omit<GroupBy, "sent">>({
  ...keyDimensionReaders,
  index: readNumber,
  drillOrder: readNumber,
  newOrder: readNumber,
  isCrossBy: readBoolean,
  isFiltered: readBoolean,
  isTemporary: readBoolean,
  isChecked: readBoolean,
  cubeDescription: readText,
});

export function isSameGroupBy(one: GroupBy, other: GroupBy): boolean {
  const isSame = one.keyId === other.keyId && one.dimId === other.dimId;
  return isSame && one.collectionId === other.collectionId;
}

export function generateGroupBysParam(bys: readonly GroupBy[]): readonly JsonObject[] {
  return bys.map((by) => {
    const fields = SENT_FIELDS.map((name) => [name, by[name] ?? by.sent?.[name]]);
    return { ...Object.fromEntries(fields), ...collectionIdField(by) };
  });
}

/**
 * Returns the position that the user has chosen, or otherwise the one that the server has sent. `CROSS_BY`
 * for the cross-by.
 */
export function effectiveDrillPositionOf({ drillOrder = 0, isCrossBy, newOrder }: GroupBy): number {
  return newOrder ?? (isCrossBy ? CROSS_BY : drillOrder);
}

export function findCrossBy(bys: readonly GroupBy[]): GroupBy | undefined {
  return bys.find((by) => effectiveDrillPositionOf(by) === CROSS_BY);
}

/**
 * False if a filter uses the group-by. Also false for a temporary one, because it disappears automatically.
 */
export function canRemoveGroupBy({ isFiltered, isTemporary }: GroupBy): boolean {
  return !isFiltered && !isTemporary;
}

/** Sorts the group-bys of the rows. Those that aren't part of the drill order come first. */
export function sortByDrillOrder(bys: readonly GroupBy[]): readonly GroupBy[] {
  const rows = bys
    .filter((by) => effectiveDrillPositionOf(by) !== CROSS_BY)
    .toSorted((one, other) => effectiveDrillPositionOf(one) - effectiveDrillPositionOf(other));
  const ordered = rows.filter(({ newOrder }) => newOrder === undefined);
  const outside = ordered.filter((by) => effectiveDrillPositionOf(by) === 0).length;
  for (const by of rows.filter(({ newOrder }) => newOrder !== undefined)) {
    ordered.splice(outside + effectiveDrillPositionOf(by) - 1, 0, by);
  }
  return ordered;
}

export function highestDrillOrder(bys: readonly GroupBy[]): number {
  return Math.max(0, ...bys.map(({ drillOrder = 0 }) => drillOrder));
}

/**
 * Moves a group-by to another position in the drill order. Its `index` becomes -1, because its position in
 * the server's list is no longer valid.
 */
export function moveGroupBy(
  bys: readonly GroupBy[],
  moved: GroupBy | undefined,
  newOrder: number,
): readonly GroupBy[] {
  return bys.map((by) => (by === moved ? { ...by, newOrder, index: -1 } : by));
}

/** Makes a group-by the cross-by of a cross tab. The previous cross-by returns to the drill order. */
export function makeCrossBy(bys: readonly GroupBy[], newCrossBy: GroupBy): readonly GroupBy[] {
  const newOrder = effectiveDrillPositionOf(newCrossBy) === 1 ? 1 : 2;
  const oldCrossBy = bys.find(({ isCrossBy }) => isCrossBy);
  return moveGroupBy(bys, oldCrossBy, newOrder).map((by) =>
    by === newCrossBy ? { ...by, newOrder: CROSS_BY } : by,
  );
}
