import { expect, test } from "vitest";
import {
  createSwitches,
  hasChangedSwitches,
  type MenuItem,
  readMenuItem,
  type Switches,
  serializeGridSetup,
  toggleSwitch,
} from "./switches.ts";

const master = { name: "last", dataIndex: "m", dataIndex2: "m2", groupingId: "1" };
const diff = { name: "diff", dataIndex: "d", groupingId: "1" };
const percent = { name: "percentchange", dataIndex: "p", groupingId: "1" };
const mix = { name: "mix", dataIndex: "x", compositeDataFieldDataSubType: "money" };
const GROUP: readonly MenuItem[] = [master, diff, percent];

const on = (item: MenuItem): MenuItem => ({ ...item, state: true });
const adds = (addDiff: boolean, addPercentChange: boolean) => ({
  addedColumnType: "measureLast",
  dataIndex: "m",
  compositeDataFieldDataSubType: "",
  dataIndex2: "m2",
  addDiff,
  addPercentChange,
});
const removes = (removedColumnDataIndex: string) => ({ removedColumnDataIndex });

function turn(items: readonly MenuItem[], names: readonly string[]) {
  return names.reduce((switches, name) => {
    const item = items.find((each) => each.name === name);
    if (!item) throw new Error(`There is no ${name}.`);
    return toggleSwitch(switches, item);
  }, createSwitches(items));
}

test.each<[string, readonly MenuItem[], string[], object[], string[]]>([
  [
    "switching on a measure also adds its differences",
    GROUP,
    ["last"],
    [adds(true, true)],
    ["last", "diff", "percentchange"],
  ],
  [
    "switching off a measure also removes its differences",
    GROUP.map(on),
    ["last"],
    [removes("d"), removes("p")],
    [],
  ],
  [
    "switching on a difference also shows its measure as on",
    GROUP,
    ["diff"],
    [adds(true, false)],
    ["last", "diff"],
  ],
  [
    "switching a difference on and off again removes its column",
    GROUP,
    ["diff", "diff"],
    [removes("d")],
    [],
  ],
  [
    "switching on both differences adds them in one change",
    GROUP,
    ["diff", "percentchange"],
    [adds(true, true)],
    ["last", "diff", "percentchange"],
  ],
  [
    "switching on a percentage adds no difference that isn't in the menu",
    [master, percent],
    ["percentchange"],
    [adds(false, true)],
    ["last", "percentchange"],
  ],
  [
    "switching off the only difference also switches off its measure",
    [master, diff],
    ["last", "diff"],
    [removes("d")],
    [],
  ],
  [
    "switching off a difference and then its measure removes both differences",
    GROUP.map(on),
    ["diff", "last"],
    [removes("d"), removes("p")],
    [],
  ],
  [
    "a difference without a measure in its group sends nothing",
    [diff, percent],
    ["diff"],
    [],
    ["diff"],
  ],
  [
    "switching off a difference without a column sends nothing",
    [on(master), on({ ...diff, dataIndex: "" })],
    ["last"],
    [],
    [],
  ],
  [
    "switching on an item without a group adds its column",
    [mix],
    ["mix"],
    [{ addedColumnType: "mix", dataIndex: "x", compositeDataFieldDataSubType: "money" }],
    ["mix"],
  ],
  [
    "switching off an item without a group removes its column",
    [on(mix)],
    ["mix"],
    [removes("x")],
    [],
  ],
  [
    "an item can name another column to remove",
    [on({ ...mix, removedColumnDataIndex: "y" })],
    ["mix"],
    [removes("y")],
    [],
  ],
  ["switching an item on and off again sends nothing", [mix], ["mix", "mix"], [], []],
  [
    "an unknown item adds its column without a type",
    [{ name: "new", dataIndex: "n" }],
    ["new"],
    [{ dataIndex: "n", compositeDataFieldDataSubType: "" }],
    ["new"],
  ],
])("%s", (_, items, turned, changes, shown) => {
  const switches = turn(items, turned);
  expect(JSON.parse(serializeGridSetup(switches))).toEqual({
    addedOrRemovedMeasures: changes,
    measureExpansion: null,
  });
  expect(hasChangedSwitches(switches)).toBe(changes.length > 0);
  expect(items.filter((item) => switches.activeItems.has(item)).map(({ name }) => name)).toEqual(
    shown,
  );
});

test("an expansion is sent with the measures, and a second tap reverts it", () => {
  const items = [{ name: "expand", dataIndex: "m" }];
  expect(serializeGridSetup(turn(items, ["expand"]))).toBe(
    '{"addedOrRemovedMeasures":[],"measureExpansion":{"dataIndex":"m","expanded":true}}',
  );
  expect(hasChangedSwitches(turn(items, ["expand", "expand"]))).toBe(false);
});

test("a column whose id is a number can be switched", () => {
  const item = readMenuItem({ name: "last", dataIndex: 2025, state: true });
  expect(JSON.parse(serializeGridSetup(turn(item ? [item] : [], ["last"])))).toMatchObject({
    addedOrRemovedMeasures: [removes("2025")],
  });
});

test("two items with the same text are switched separately", () => {
  const [first, second] = [mix, { ...mix, dataIndex: "z" }];
  const switches = toggleSwitch(toggleSwitch(createSwitches([first, second]), first), second);
  expect([...switches.changes.keys()]).toEqual([first, second]);
});

/** Returns the difference columns that the server shows after these changes. */
function applyChanges(shown: readonly string[], changes: Switches["changes"]): string[] {
  const columns = new Set(shown);
  for (const change of changes.values()) {
    if ("removedColumnDataIndex" in change) columns.delete(change.removedColumnDataIndex);
    else if (change.addDiff) columns.add("d");
    if ("addPercentChange" in change && change.addPercentChange) columns.add("p");
  }
  return [...columns].sort();
}

/** All sequences of up to five taps on the three switches of a group. */
const SEQUENCES = Array.from({ length: 3 ** 5 }, (_, code) =>
  Array.from({ length: 5 }, (_, place) => GROUP[Math.floor(code / 3 ** place) % 3]?.name ?? ""),
).flatMap((names) => names.map((_, end) => names.slice(0, end + 1)));

test.each([[[]], [["d"]], [["p"]], [["d", "p"]]])(
  "if the columns %j are visible, the server always adds and removes what the switches show",
  (shown: string[]) => {
    const items = [
      { ...master, state: shown.length > 0 },
      { ...diff, state: shown.includes("d") },
      { ...percent, state: shown.includes("p") },
    ];
    for (const names of SEQUENCES) {
      const switches = turn(items, names);
      const activeItems = items.slice(1).filter((item) => switches.activeItems.has(item));
      const columns = activeItems.map(({ dataIndex }) => dataIndex);
      expect(applyChanges(shown, switches.changes), names.join()).toEqual(columns);
    }
  },
);
