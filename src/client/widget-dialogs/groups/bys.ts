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
export interface By extends KeyDimension {
  /** The group as the server has sent it. Fields that the user has not changed are sent back from here. */
  readonly sent?: JsonObject;
  /** The position in the server's list. -1 if the user has added or moved the group. */
  readonly index?: number;
  /**
   * The place in the order of drilling down, starting at 1. 0 if the group is outside this order, for example
   * because the user has drilled into it.
   */
  readonly drillOrder?: number;
  /** The place that the user has chosen. `CROSS_BY` for the second breakdown of a cross tab. */
  readonly newOrder?: number;
  /** This is the second breakdown of a cross tab, which has no place in the order. */
  readonly isCrossBy?: boolean;
  readonly isFiltered?: boolean;
  readonly isTemporary?: boolean;
  /** Only in the list of available groups: the widget already has this one. */
  readonly isChecked?: boolean;
  /** The name of the cube to which a line item belongs. */
  readonly cubeDescription?: string;
}

export const CROSS_BY = -1;

/** The groups of a widget until the server has sent them. */
export const UNKNOWN_BYS: readonly By[] = [];

const SENT_FIELDS = ["keyId", "dimId", "index", "drillOrder", "newOrder", "isExpanded"] as const;

export const readBys = readList((given) => {
  const by = readBy(given);
  return by && { ...by, sent: toObject(given) };
});

const readBy = readObject<Omit<By, "sent">>({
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

export function isSameBy(one: By, other: By): boolean {
  const isSame = one.keyId === other.keyId && one.dimId === other.dimId;
  return isSame && one.collectionId === other.collectionId;
}

/** Returns the groups in the format for requests. */
export function generateGroupBysParam(bys: readonly By[]): readonly JsonObject[] {
  return bys.map((by) => {
    const fields = SENT_FIELDS.map((name) => [name, by[name] ?? by.sent?.[name]]);
    return { ...Object.fromEntries(fields), ...collectionIdField(by) };
  });
}

/** Returns the place that the user has chosen, or otherwise the current one. */
export function drillPositionOf({ drillOrder = 0, isCrossBy, newOrder }: By): number {
  return newOrder ?? (isCrossBy ? CROSS_BY : drillOrder);
}

export function crossByOf(bys: readonly By[]): By | undefined {
  return bys.find((by) => drillPositionOf(by) === CROSS_BY);
}

/**
 * Whether the user can remove a group. A filter may need it, and temporary groups disappear automatically.
 */
export function canRemove({ isFiltered, isTemporary }: By): boolean {
  return !isFiltered && !isTemporary;
}

/** Sorts the groups in the order of drilling down. Those outside this order come first. */
export function sortByDrillOrder(bys: readonly By[]): readonly By[] {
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

export function highestOrder(bys: readonly By[]): number {
  return Math.max(0, ...bys.map(({ drillOrder = 0 }) => drillOrder));
}

/** Moves a group to another place in the order. It then has no position in the server's list. */
export function moveGroup(
  bys: readonly By[],
  moved: By | undefined,
  newOrder: number,
): readonly By[] {
  return bys.map((by) => (by === moved ? { ...by, newOrder, index: -1 } : by));
}

/** Makes a group the second breakdown of a cross tab. The previous one returns to the order. */
export function makeCrossBy(bys: readonly By[], chosen: By): readonly By[] {
  const newOrder = drillPositionOf(chosen) === 1 ? 1 : 2;
  const former = bys.find(({ isCrossBy }) => isCrossBy);
  return moveGroup(bys, former, newOrder).map((by) =>
    by === chosen ? { ...by, newOrder: CROSS_BY } : by,
  );
}
