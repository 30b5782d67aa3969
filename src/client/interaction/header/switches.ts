import { readFlag, readObject, readText, readWord } from "../../../shared/core/readers.ts";

/** An entry of a header's menu, as the server sends it. All but the sort can be switched. */
export interface MenuItem {
  readonly name: string;
  readonly displayName?: string;
  /** What it adds is shown already. */
  readonly state?: boolean;
  readonly dataIndex?: string;
  readonly dataIndex2?: string;
  /** Items with the same one belong together: a measure, and how it differs from another. */
  readonly groupingId?: string;
  /** The column that goes when it is not the one of `dataIndex`. */
  readonly removedColumnDataIndex?: string;
  readonly compositeDataFieldDataSubType?: string;
}

export const readMenuItem = readObject<MenuItem>(
  {
    name: readText,
    displayName: readWord,
    state: readFlag,
    dataIndex: readWord,
    dataIndex2: readWord,
    groupingId: readWord,
    removedColumnDataIndex: readWord,
    compositeDataFieldDataSubType: readWord,
  },
  "name",
);

interface Addition {
  readonly addedColumnType?: string | undefined;
  readonly dataIndex: string;
  readonly compositeDataFieldDataSubType: string;
  /** The others are there for the first of a group only. */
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

/** The switches of a menu, and what turning them so far asks of the server. */
export interface Switches {
  readonly items: readonly MenuItem[];
  readonly on: ReadonlySet<MenuItem>;
  /** In the order in which they were first asked for. */
  readonly changes: ReadonlyMap<MenuItem, Addition | Removal>;
  readonly expansion: Expansion | undefined;
}

interface Draft extends Switches {
  readonly on: Set<MenuItem>;
  readonly changes: Map<MenuItem, Addition | Removal>;
  expansion: Expansion | undefined;
}

/** The server's names for what an item adds. */
const COLUMN_TYPES: { readonly [name: string]: string } = {
  this: "measureThis",
  last: "measureLast",
  mix: "mix",
  average: "average",
  diff: "diff",
  delta: "delta",
  percentchange: "change",
};

export function startSwitches(items: readonly MenuItem[]): Switches {
  const on = new Set(items.filter(({ state }) => state));
  return { items, on, changes: new Map(), expansion: undefined };
}

export function hasChanges({ changes, expansion }: Switches): boolean {
  return changes.size > 0 || expansion !== undefined;
}

/** The text in which the server is told of all changes. */
export function writeGridSetup({ changes, expansion }: Switches): string {
  return JSON.stringify({
    addedOrRemovedMeasures: [...changes.values()],
    measureExpansion: expansion ?? null,
  });
}

export function turnSwitch(switches: Switches, item: MenuItem): Switches {
  const draft = { ...switches, on: new Set(switches.on), changes: new Map(switches.changes) };
  const isOn = !draft.on.has(item);
  const group = draft.items.filter(({ groupingId }) => groupingId === item.groupingId);
  const master = group.find((each) => !isDifference(each));
  if (item.groupingId === undefined) note(draft, item, isOn, describeAddition(item));
  else if (master === item) turnMaster(draft, master, group, isOn);
  else if (master && isDifference(item)) turnDifference(draft, master, group, item, isOn);
  else if (master) note(draft, item, isOn, describeAddition(item));
  setOn(draft, item, isOn);
  return draft;
}

/** Differences belong to another item of their group, their master. */
export function isDifference({ name }: MenuItem): boolean {
  return name === "diff" || name === "percentchange";
}

/** It brings and takes all differences with it. */
function turnMaster(
  draft: Draft,
  master: MenuItem,
  group: readonly MenuItem[],
  isOn: boolean,
): void {
  if (isOn) note(draft, master, true, describeMaster(master, true, true));
  else draft.changes.delete(master);
  for (const item of group) {
    // What was switched off by itself stays asked for.
    const isLeaving = !isOn && !draft.on.has(item) && draft.changes.has(item);
    if (item === master || isLeaving) continue;
    setOn(draft, item, isOn);
    note(draft, item, isOn);
  }
}

/** The server adds a difference only together with its master. */
function turnDifference(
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
    note(draft, master, true, describeMaster(master, isDiff, !isDiff));
  }
  setOn(draft, item, isOn);
  const isCompared = group.some((each) => isDifference(each) && draft.on.has(each));
  setOn(draft, master, isCompared);
  // It may still ask for a difference that has no switch here.
  if (!isCompared) draft.changes.delete(master);
  note(draft, item, isOn);
}

/** Turning a switch back takes back what it asked for. Some can't add anything by themselves. */
function note(draft: Draft, item: MenuItem, isOn: boolean, addition?: Addition): void {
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
