import {
  readBoolean,
  readObject,
  readText,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";

/** An item in the menu of a header, as the server sends it. All items except "sort" are shown as switches. */
export interface MenuItem {
  readonly name: string;
  readonly displayName?: string;
  /** Whether the grid already shows the column that this item adds. */
  readonly state?: boolean;
  readonly dataIndex?: string;
  readonly dataIndex2?: string;
  /** Items with the same id form a group: a measure, and the differences between it and another measure. */
  readonly groupingId?: string;
  /** The column that disappears when the user switches this item off. By default, this is `dataIndex`. */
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

interface ColumnAddition {
  readonly addedColumnType?: string | undefined;
  readonly dataIndex: string;
  readonly compositeDataFieldDataSubType: string;
  /** This field and the next two are only sent for a measure that is added together with its differences. */
  readonly dataIndex2?: string;
  readonly addDiff?: boolean;
  readonly addPercentChange?: boolean;
}

interface ColumnRemoval {
  readonly removedColumnDataIndex: string;
}

interface MeasureExpansion {
  readonly dataIndex: string;
  readonly expanded: boolean;
}

/** The switches in the card of a header, and the changes that the user has made with them. */
export interface Switches {
  readonly items: readonly MenuItem[];
  readonly activeItems: ReadonlySet<MenuItem>;
  /**
   * For each changed switch: the column that the server must add or remove. In the order of the user's taps.
   */
  readonly changes: ReadonlyMap<MenuItem, ColumnAddition | ColumnRemoval>;
  readonly expansion: MeasureExpansion | undefined;
}

interface SwitchesDraft extends Switches {
  readonly activeItems: Set<MenuItem>;
  readonly changes: Map<MenuItem, ColumnAddition | ColumnRemoval>;
  expansion: MeasureExpansion | undefined;
}

/** The server's names for the columns that can be added, by the name of the menu item. */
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
  const activeItems = new Set(items.filter(({ state }) => state));
  return { items, activeItems, changes: new Map(), expansion: undefined };
}

export function hasChangedSwitches({ changes, expansion }: Switches): boolean {
  return changes.size > 0 || expansion !== undefined;
}

export function serializeGridSetup({ changes, expansion }: Switches): string {
  return JSON.stringify({
    addedOrRemovedMeasures: [...changes.values()],
    measureExpansion: expansion ?? null,
  });
}

export function toggleSwitch(switches: Switches, item: MenuItem): Switches {
  const draft = {
    ...switches,
    activeItems: new Set(switches.activeItems),
    changes: new Map(switches.changes),
  };
  const isOn = !draft.activeItems.has(item);
  const group = draft.items.filter(({ groupingId }) => groupingId === item.groupingId);
  const measureItem = group.find((each) => !addsDifference(each));
  if (item.groupingId === undefined) recordChange(draft, item, isOn, createAddition(item));
  else if (measureItem === item) toggleMeasure(draft, measureItem, group, isOn);
  else if (measureItem && addsDifference(item))
    toggleDifference(draft, measureItem, group, item, isOn);
  else if (measureItem) recordChange(draft, item, isOn, createAddition(item));
  setActive(draft, item, isOn);
  return draft;
}

/** Whether the item adds a column with the difference between two measures, as a number or in percent. */
export function addsDifference({ name }: MenuItem): boolean {
  return name === "diff" || name === "percentchange";
}

/** Switches the column of a measure on or off, together with the columns for its differences. */
function toggleMeasure(
  draft: SwitchesDraft,
  measureItem: MenuItem,
  group: readonly MenuItem[],
  isOn: boolean,
): void {
  if (isOn) recordChange(draft, measureItem, true, createMeasureAddition(measureItem, true, true));
  else draft.changes.delete(measureItem);
  for (const item of group) {
    // If the user has already switched off this difference, keep that change, because it removes the column.
    const isAlreadyRemoved = !isOn && !draft.activeItems.has(item) && draft.changes.has(item);
    if (item === measureItem || isAlreadyRemoved) continue;
    setActive(draft, item, isOn);
    recordChange(draft, item, isOn);
  }
}

/**
 * Switches the column for a difference on or off. Also changes the column of its measure, because the server
 * only adds both together.
 */
function toggleDifference(
  draft: SwitchesDraft,
  measureItem: MenuItem,
  group: readonly MenuItem[],
  item: MenuItem,
  isOn: boolean,
): void {
  const pendingAddition = draft.changes.get(measureItem);
  if (pendingAddition && "addDiff" in pendingAddition) {
    const flag = item.name === "diff" ? "addDiff" : "addPercentChange";
    const newAddition = { ...pendingAddition, [flag]: isOn };
    if (newAddition.addDiff || newAddition.addPercentChange)
      draft.changes.set(measureItem, newAddition);
    else draft.changes.delete(measureItem);
  } else if (isOn) {
    const isDiff = item.name === "diff";
    recordChange(draft, measureItem, true, createMeasureAddition(measureItem, isDiff, !isDiff));
  }
  setActive(draft, item, isOn);
  const hasActiveDifference = group.some(
    (each) => addsDifference(each) && draft.activeItems.has(each),
  );
  setActive(draft, measureItem, hasActiveDifference);
  // If no difference is active any more, drop the change of the measure. Otherwise, it could still add a
  // difference that has no switch in this menu.
  if (!hasActiveDifference) draft.changes.delete(measureItem);
  recordChange(draft, item, isOn);
}

/**
 * Stores the change of a switch, or drops it if the user has switched back. `addition` is undefined if the
 * column is added together with its measure.
 */
function recordChange(
  draft: SwitchesDraft,
  item: MenuItem,
  isOn: boolean,
  addition?: ColumnAddition,
): void {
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

function createAddition(item: MenuItem): ColumnAddition {
  const { name, dataIndex = "", compositeDataFieldDataSubType = "" } = item;
  return { addedColumnType: COLUMN_TYPES[name], dataIndex, compositeDataFieldDataSubType };
}

function createMeasureAddition(
  item: MenuItem,
  addDiff: boolean,
  addPercentChange: boolean,
): ColumnAddition {
  const { dataIndex2 = "" } = item;
  return { ...createAddition(item), dataIndex2, addDiff, addPercentChange };
}

function setActive({ activeItems }: SwitchesDraft, item: MenuItem, isOn: boolean): void {
  if (isOn) activeItems.add(item);
  else activeItems.delete(item);
}
