import { expect, test } from "vitest";
import {
  createSwitches,
  hasChanges,
  type MenuItem,
  readMenuItem,
  type Switches,
  toggleSwitch,
  writeGridSetup,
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
  ["a master on", GROUP, ["last"], [adds(true, true)], ["last", "diff", "percentchange"]],
  ["a master off", GROUP.map(on), ["last"], [removes("d"), removes("p")], []],
  ["a difference on", GROUP, ["diff"], [adds(true, false)], ["last", "diff"]],
  ["a difference on and off", GROUP, ["diff", "diff"], [removes("d")], []],
  [
    "both differences on",
    GROUP,
    ["diff", "percentchange"],
    [adds(true, true)],
    ["last", "diff", "percentchange"],
  ],
  [
    "a change without a difference beside it",
    [master, percent],
    ["percentchange"],
    [adds(false, true)],
    ["last", "percentchange"],
  ],
  [
    "a master on, then its only difference off",
    [master, diff],
    ["last", "diff"],
    [removes("d")],
    [],
  ],
  [
    "differences off one by one, then the master",
    GROUP.map(on),
    ["diff", "last"],
    [removes("d"), removes("p")],
    [],
  ],
  ["a difference without a master", [diff, percent], ["diff"], [], ["diff"]],
  ["a child without a column", [on(master), on({ ...diff, dataIndex: "" })], ["last"], [], []],
  [
    "a measure on",
    [mix],
    ["mix"],
    [{ addedColumnType: "mix", dataIndex: "x", compositeDataFieldDataSubType: "money" }],
    ["mix"],
  ],
  ["a measure off", [on(mix)], ["mix"], [removes("x")], []],
  [
    "a measure off that names its column",
    [on({ ...mix, removedColumnDataIndex: "y" })],
    ["mix"],
    [removes("y")],
    [],
  ],
  ["a measure on and off", [mix], ["mix", "mix"], [], []],
  [
    "an item that nobody knows",
    [{ name: "new", dataIndex: "n" }],
    ["new"],
    [{ dataIndex: "n", compositeDataFieldDataSubType: "" }],
    ["new"],
  ],
])("%s", (_, items, turned, changes, shown) => {
  const switches = turn(items, turned);
  expect(JSON.parse(writeGridSetup(switches))).toEqual({
    addedOrRemovedMeasures: changes,
    measureExpansion: null,
  });
  expect(hasChanges(switches)).toBe(changes.length > 0);
  expect(items.filter((item) => switches.on.has(item)).map(({ name }) => name)).toEqual(shown);
});

test("an expansion is sent beside the measures, and taken back by a second turn", () => {
  const items = [{ name: "expand", dataIndex: "m" }];
  expect(writeGridSetup(turn(items, ["expand"]))).toBe(
    '{"addedOrRemovedMeasures":[],"measureExpansion":{"dataIndex":"m","expanded":true}}',
  );
  expect(hasChanges(turn(items, ["expand", "expand"]))).toBe(false);
});

test("a column that is named by a number can be switched", () => {
  const item = readMenuItem({ name: "last", dataIndex: 2025, state: true });
  expect(JSON.parse(writeGridSetup(turn(item ? [item] : [], ["last"])))).toMatchObject({
    addedOrRemovedMeasures: [removes("2025")],
  });
});

test("two items with the same text are changed each by itself", () => {
  const [first, second] = [mix, { ...mix, dataIndex: "z" }];
  const switches = toggleSwitch(toggleSwitch(createSwitches([first, second]), first), second);
  expect([...switches.changes.keys()]).toEqual([first, second]);
});

/** Returns the columns for differences that a server shows after these changes. */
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
  "with %j shown, the server is always asked for what the switches show",
  (shown: string[]) => {
    const items = [
      { ...master, state: shown.length > 0 },
      { ...diff, state: shown.includes("d") },
      { ...percent, state: shown.includes("p") },
    ];
    for (const names of SEQUENCES) {
      const switches = turn(items, names);
      const wanted = items.slice(1).filter((item) => switches.on.has(item));
      const columns = wanted.map(({ dataIndex }) => dataIndex);
      expect(applyChanges(shown, switches.changes), names.join()).toEqual(columns);
    }
  },
);
