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
  /** The group-by as the server has sent it. Fields that the user has not changed are sent back from here. */
  readonly sent?: JsonObject;
  /** The position in the server's list. -1 if the user has added or moved the group-by. */
  readonly index?: number;
  /**
   * The position in the drill order, starting at 1. 0 if the group-by is outside this order, for example
   * because the user has drilled into it.
   */
  readonly drillOrder?: number;
  /**
   * The position in the drill order that the user has selected. `CROSS_BY` for the second group-by of a cross
   * tab.
   */
  readonly newOrder?: number;
  /** This is the second group-by of a cross tab, which has no position in the drill order. */
  readonly isCrossBy?: boolean;
  readonly isFiltered?: boolean;
  readonly isTemporary?: boolean;
  /** Only in the list of available group-bys: the widget already has this one. */
  readonly isChecked?: boolean;
  /** The name of the cube to which a line item belongs. */
  readonly cubeDescription?: string;
}

export const CROSS_BY = -1;

/** Used until the server has sent the group-bys of a widget. */
export const UNKNOWN_GROUP_BYS: readonly GroupBy[] = [];

const SENT_FIELDS = ["keyId", "dimId", "index", "drillOrder", "newOrder", "isExpanded"] as const;

export const readGroupBys = readList((given) => {
  const by = readGroupBy(given);
  return by && { ...by, sent: toObject(given) };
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

/** Returns the position that the user has selected, or otherwise the current one. */
export function drillPositionOf({ drillOrder = 0, isCrossBy, newOrder }: GroupBy): number {
  return newOrder ?? (isCrossBy ? CROSS_BY : drillOrder);
}

export function findCrossBy(bys: readonly GroupBy[]): GroupBy | undefined {
  return bys.find((by) => drillPositionOf(by) === CROSS_BY);
}

/** A filter may need the group-by, and a temporary one disappears automatically. */
export function canRemove({ isFiltered, isTemporary }: GroupBy): boolean {
  return !isFiltered && !isTemporary;
}

/** Group-bys outside the drill order come first. */
export function sortByDrillOrder(bys: readonly GroupBy[]): readonly GroupBy[] {
  const rows = bys
    .filter((by) => drillPositionOf(by) !== CROSS_BY)
    .toSorted((one, other) => drillPositionOf(one) - drillPositionOf(other));
  const ordered = rows.filter(({ newOrder }) => newOrder === undefined);
  const outside = ordered.filter((by) => drillPositionOf(by) === 0).length;
  for (const by of rows.filter(({ newOrder }) => newOrder !== undefined)) {
    ordered.splice(outside + drillPositionOf(by) - 1, 0, by);
  }
  return ordered;
}

export function highestDrillOrder(bys: readonly GroupBy[]): number {
  return Math.max(0, ...bys.map(({ drillOrder = 0 }) => drillOrder));
}

/** Moves a group-by to another position in the drill order. It then has no position in the server's list. */
export function moveGroupBy(
  bys: readonly GroupBy[],
  moved: GroupBy | undefined,
  newOrder: number,
): readonly GroupBy[] {
  return bys.map((by) => (by === moved ? { ...by, newOrder, index: -1 } : by));
}

/** Makes a group-by the second one of a cross tab. The previous one returns to the drill order. */
export function makeCrossBy(bys: readonly GroupBy[], newCrossBy: GroupBy): readonly GroupBy[] {
  const newOrder = drillPositionOf(newCrossBy) === 1 ? 1 : 2;
  const oldCrossBy = bys.find(({ isCrossBy }) => isCrossBy);
  return moveGroupBy(bys, oldCrossBy, newOrder).map((by) =>
    by === newCrossBy ? { ...by, newOrder: CROSS_BY } : by,
  );
}
