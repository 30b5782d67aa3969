import {
  readBoolean,
  readObject,
  readText,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";

/** An item in the menu of a header, as the server sends it. All except "sort" become switches. */
export interface MenuItem {
  readonly name: string;
  readonly displayName?: string;
  /** The column that the item adds is already visible. */
  readonly state?: boolean;
  readonly dataIndex?: string;
  readonly dataIndex2?: string;
  /** Items with the same id belong together: a measure, and its differences from another one. */
  readonly groupingId?: string;
  /** The column to remove, if it isn't `dataIndex`. */
  readonly removedColumnDataIndex?: string;
  readonly compositeDataFieldDataSubType?: string;
}

export const readMenuItem = readObject<MenuItem>(
  {
    name: readText,
    displayName: readTextOrNumber,
    state: readBoolean,
    dataIndex: readTextOrNumber,
    dataIndex2: readTextOrNumber,
    groupingId: readTextOrNumber,
    removedColumnDataIndex: readTextOrNumber,
    compositeDataFieldDataSubType: readTextOrNumber,
  },
  "name",
);

interface Addition {
  readonly addedColumnType?: string | undefined;
  readonly dataIndex: string;
  readonly compositeDataFieldDataSubType: string;
  /** This field and those below are only sent for the master of a group. */
  readonly dataIndex2?: string;
  readonly addDiff?: boolean;
  readonly addPercentChange?: boolean;
}

interface Removal {
  readonly removedColumnDataIndex: string;
}

interface Expansion {
  readonly dataIndex: string;
  readonly expanded: boolean;
}

/** The switches of a header's menu, and the changes that the user has made with them. */
export interface Switches {
  readonly items: readonly MenuItem[];
  readonly on: ReadonlySet<MenuItem>;
  /** The changes, in the order in which the user has made them. */
  readonly changes: ReadonlyMap<MenuItem, Addition | Removal>;
  readonly expansion: Expansion | undefined;
}

interface Draft extends Switches {
  readonly on: Set<MenuItem>;
  readonly changes: Map<MenuItem, Addition | Removal>;
  expansion: Expansion | undefined;
}

/** The server's name for the type of column that an item adds. */
const COLUMN_TYPES: { readonly [name: string]: string } = {
  this: "measureThis",
  last: "measureLast",
  mix: "mix",
  average: "average",
  diff: "diff",
  delta: "delta",
  percentchange: "change",
};

export function createSwitches(items: readonly MenuItem[]): Switches {
  const on = new Set(items.filter(({ state }) => state));
  return { items, on, changes: new Map(), expansion: undefined };
}

export function hasChanges({ changes, expansion }: Switches): boolean {
  return changes.size > 0 || expansion !== undefined;
}

/** Returns all changes as a text for the server. */
export function writeGridSetup({ changes, expansion }: Switches): string {
  return JSON.stringify({
    addedOrRemovedMeasures: [...changes.values()],
    measureExpansion: expansion ?? null,
  });
}

export function toggleSwitch(switches: Switches, item: MenuItem): Switches {
  const draft = { ...switches, on: new Set(switches.on), changes: new Map(switches.changes) };
  const isOn = !draft.on.has(item);
  const group = draft.items.filter(({ groupingId }) => groupingId === item.groupingId);
  const master = group.find((each) => !isDifference(each));
  if (item.groupingId === undefined) recordChange(draft, item, isOn, describeAddition(item));
  else if (master === item) toggleMaster(draft, master, group, isOn);
  else if (master && isDifference(item)) toggleDifference(draft, master, group, item, isOn);
  else if (master) recordChange(draft, item, isOn, describeAddition(item));
  setOn(draft, item, isOn);
  return draft;
}

/**
 * Whether the item adds a difference. Differences belong to another item of their group, which is called the
 * master.
 */
export function isDifference({ name }: MenuItem): boolean {
  return name === "diff" || name === "percentchange";
}

/** The master also switches all differences of its group. */
function toggleMaster(
  draft: Draft,
  master: MenuItem,
  group: readonly MenuItem[],
  isOn: boolean,
): void {
  if (isOn) recordChange(draft, master, true, describeMaster(master, true, true));
  else draft.changes.delete(master);
  for (const item of group) {
    // The user has already switched off this difference. Keep that change, which removes its column.
    const isLeaving = !isOn && !draft.on.has(item) && draft.changes.has(item);
    if (item === master || isLeaving) continue;
    setOn(draft, item, isOn);
    recordChange(draft, item, isOn);
  }
}

/** The server only adds a difference together with its master. */
function toggleDifference(
  draft: Draft,
  master: MenuItem,
  group: readonly MenuItem[],
  item: MenuItem,
  isOn: boolean,
): void {
  const waiting = draft.changes.get(master);
  if (waiting && "addDiff" in waiting) {
    const flag = item.name === "diff" ? "addDiff" : "addPercentChange";
    const changed = { ...waiting, [flag]: isOn };
    if (changed.addDiff || changed.addPercentChange) draft.changes.set(master, changed);
    else draft.changes.delete(master);
  } else if (isOn) {
    const isDiff = item.name === "diff";
    recordChange(draft, master, true, describeMaster(master, isDiff, !isDiff));
  }
  setOn(draft, item, isOn);
  const isCompared = group.some((each) => isDifference(each) && draft.on.has(each));
  setOn(draft, master, isCompared);
  // The change of the master could still add a difference that has no switch here.
  if (!isCompared) draft.changes.delete(master);
  recordChange(draft, item, isOn);
}

/**
 * Adds the change that a switch causes, or removes it if the user has switched back. Without `addition`, the
 * item can't add a column on its own.
 */
function recordChange(draft: Draft, item: MenuItem, isOn: boolean, addition?: Addition): void {
  const { dataIndex = "", removedColumnDataIndex } = item;
  if (item.name === "expand") {
    draft.expansion = draft.expansion ? undefined : { dataIndex, expanded: isOn };
    return;
  }
  if (draft.changes.delete(item) || dataIndex === "") return;
  const removal = { removedColumnDataIndex: removedColumnDataIndex || dataIndex };
  const change = isOn ? addition : removal;
  if (change) draft.changes.set(item, change);
}

function describeAddition(item: MenuItem): Addition {
  const { name, dataIndex = "", compositeDataFieldDataSubType = "" } = item;
  return { addedColumnType: COLUMN_TYPES[name], dataIndex, compositeDataFieldDataSubType };
}

function describeMaster(item: MenuItem, addDiff: boolean, addPercentChange: boolean): Addition {
  const { dataIndex2 = "" } = item;
  return { ...describeAddition(item), dataIndex2, addDiff, addPercentChange };
}

function setOn({ on }: Draft, item: MenuItem, isOn: boolean): void {
  if (isOn) on.add(item);
  else on.delete(item);
}
