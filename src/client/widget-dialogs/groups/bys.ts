import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import {
  readAmount,
  readFlag,
  readList,
  readObject,
  readText,
} from "../../../shared/core/readers.ts";
import {
  collectionOf,
  type KeyDimension,
  keyDimensionReaders,
} from "../../widgets/keyDimension.ts";

/** One thing that a widget is grouped by, or could be. */
export interface By extends KeyDimension {
  /** As the server wrote it: what the user leaves alone goes back in this form. */
  readonly sent?: JsonObject;
  /** Its place in the server's list. -1 for one that was added or moved. */
  readonly index?: number;
  /** From 1 on. 0 for one that stands outside the order, such as what was drilled into. */
  readonly drillOrder?: number;
  /** The place that the user wants it to have; `CROSS_BY` takes it out of the order. */
  readonly newOrder?: number;
  /** The second breakdown of a cross tab, which has no place in the order. */
  readonly isCrossBy?: boolean;
  readonly isFiltered?: boolean;
  readonly isTemporary?: boolean;
  /** Of something that is only available: the widget has it already. */
  readonly isChecked?: boolean;
  /** What a line item is an item of. */
  readonly cubeDescription?: string;
}

export const CROSS_BY = -1;

/** What a widget is grouped by as long as the server has told nothing of it. */
export const UNKNOWN_BYS: readonly By[] = [];

const SENT_FIELDS = ["keyId", "dimId", "index", "drillOrder", "newOrder", "isExpanded"] as const;

export const readBys = readList((given) => {
  const by = readBy(given);
  return by && { ...by, sent: toObject(given) };
});

const readBy = readObject<Omit<By, "sent">>({
  ...keyDimensionReaders,
  index: readAmount,
  drillOrder: readAmount,
  newOrder: readAmount,
  isCrossBy: readFlag,
  isFiltered: readFlag,
  isTemporary: readFlag,
  isChecked: readFlag,
  cubeDescription: readText,
});

export function isSameBy(one: By, other: By): boolean {
  const isSame = one.keyId === other.keyId && one.dimId === other.dimId;
  return isSame && one.collectionId === other.collectionId;
}

/** The form in which the server takes a list back. */
export function generateGroupBysParam(bys: readonly By[]): readonly JsonObject[] {
  return bys.map((by) => {
    const fields = SENT_FIELDS.map((name) => [name, by[name] ?? by.sent?.[name]]);
    return { ...Object.fromEntries(fields), ...collectionOf(by) };
  });
}

/** Where a by stands, or is to stand. */
export function placeOf({ drillOrder = 0, isCrossBy, newOrder }: By): number {
  return newOrder ?? (isCrossBy ? CROSS_BY : drillOrder);
}

export function crossByOf(bys: readonly By[]): By | undefined {
  return bys.find((by) => placeOf(by) === CROSS_BY);
}

/** Filters need what they are about, and what is there for the moment goes by itself. */
export function canRemove({ isFiltered, isTemporary }: By): boolean {
  return !isFiltered && !isTemporary;
}

/** In the order in which drilling down leads through them, with those outside the order first. */
export function inOrder(bys: readonly By[]): readonly By[] {
  const rows = bys
    .filter((by) => placeOf(by) !== CROSS_BY)
    .toSorted((one, other) => placeOf(one) - placeOf(other));
  const ordered = rows.filter(({ newOrder }) => newOrder === undefined);
  const outside = ordered.filter((by) => placeOf(by) === 0).length;
  for (const by of rows.filter(({ newOrder }) => newOrder !== undefined)) {
    ordered.splice(outside + placeOf(by) - 1, 0, by);
  }
  return ordered;
}

export function highestOrder(bys: readonly By[]): number {
  return Math.max(0, ...bys.map(({ drillOrder = 0 }) => drillOrder));
}

/** What the user wants moved. A by that was moved has no place yet in the server's list. */
export function move(bys: readonly By[], moved: By | undefined, newOrder: number): readonly By[] {
  return bys.map((by) => (by === moved ? { ...by, newOrder, index: -1 } : by));
}

/** The by becomes the second breakdown, and the former one takes its place in the order. */
export function makeCrossBy(bys: readonly By[], chosen: By): readonly By[] {
  const newOrder = placeOf(chosen) === 1 ? 1 : 2;
  const former = bys.find(({ isCrossBy }) => isCrossBy);
  return move(bys, former, newOrder).map((by) =>
    by === chosen ? { ...by, newOrder: CROSS_BY } : by,
  );
}
