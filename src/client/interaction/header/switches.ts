import {
  readBoolean,
  readObject,
  readText,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";

/** An item in the menu of a header, as the server sends it. All items except "sort" become switches. */
export interface MenuItem {
  readonly name: string;
  readonly displayName?: string;
  /** The column that the item adds is already visible. */
  readonly state?: boolean;
  readonly dataIndex?: string;
  readonly dataIndex2?: string;
  /** Items with the same id form a group: a measure, and its differences from another measure. */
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
  /** This field and the next two are only sent for the measure of a group. */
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
  /** What the server must add or remove for each changed switch, in the order of the user's taps. */
  readonly changes: ReadonlyMap<MenuItem, Addition | Removal>;
  readonly expansion: Expansion | undefined;
}

interface Draft extends Switches {
  readonly on: Set<MenuItem>;
  readonly changes: Map<MenuItem, Addition | Removal>;
  expansion: Expansion | undefined;
}

/** The types of the added columns, by the name of the menu item. */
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

/** Whether the item adds the difference between two measures, as a number or in percent. */
export function isDifference({ name }: MenuItem): boolean {
  return name === "diff" || name === "percentchange";
}

/** Also switches all differences of the measure. */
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

/** Also changes the measure of the difference, because the server only adds both together. */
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
  // The measure's change could still add a difference that has no switch in this menu.
  if (!isCompared) draft.changes.delete(master);
  recordChange(draft, item, isOn);
}

/**
 * Stores the change of a switch, or drops it if the user has switched back. Omit `addition` if the column is
 * added together with its measure.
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
