import { expect, test } from "vitest";
import { buildLayoutStructure, readLayoutPlan, type StoredLayout } from "./layoutTypes.ts";

const slot = (...widgetIds: number[]) => ({ widgetIds });
const group = (...contains: (object | null)[]) => ({ contains });
const squares = group(group(slot(1), slot(2)), group(slot(3), slot(4)));
const columns = group(slot(1), slot(2), slot(3));

test.each<[string, StoredLayout, number[][]]>([
  [
    "each leaf of a structure with two levels is a slot",
    { layoutType: "l2x2", layoutStructure: squares },
    [[1], [2], [3], [4]],
  ],
  [
    "capital letters and spaces in the layout type are ignored",
    { layoutType: " L3X1V ", layoutStructure: columns },
    [[1], [2], [3]],
  ],
  [
    "slots that the stored structure doesn't contain are empty",
    { layoutType: "l3x3", layoutStructure: squares },
    [[1], [2], [], [3], [4], [], [], [], []],
  ],
  [
    "a structure with one level repeats its slots in a layout with two levels",
    { layoutType: "l3x3", layoutStructure: columns },
    [[1], [1], [1], [2], [2], [2], [3], [3], [3]],
  ],
  [
    "a group without widgets gets those of the next group",
    { layoutType: "l2x1", layoutStructure: group({}, slot(5)) },
    [[], [5], [5]],
  ],
  [
    "gaps in the structure become empty slots",
    { layoutType: "l2x1", layoutStructure: group(null, group(slot(7))) },
    [[], [], [7]],
  ],
  [
    "an unknown layout type becomes a single slot with all widgets",
    { layoutType: "l9", layoutStructure: squares },
    [[1, 2, 3, 4]],
  ],
  [
    "a layout type with the name of an object's property is unknown",
    { layoutType: "constructor" },
    [[]],
  ],
  [
    "without a structure, all slots are empty",
    { layoutType: "l2x1h", layoutStructure: null },
    [[], []],
  ],
])("%s", (_, stored, slots) => {
  expect(readLayoutPlan(stored).slots).toEqual(slots);
});

test.each([
  ["l1", 1],
  ["l2x1", 3],
  ["l2x1v", 2],
  ["l2x1h", 2],
  ["l2x2", 4],
  ["l3x2a", 5],
  ["l3x2b", 6],
  ["l3x3", 9],
  ["l3x1", 4],
  ["l3x2", 5],
  ["l4x1", 5],
  ["l3x1v", 3],
  ["l4x1v", 4],
])("the layout %s shows all of its %i slots", (layoutType, count) => {
  const { rows, slots } = readLayoutPlan({ layoutType });
  expect(slots).toHaveLength(count);
  expect(new Set(rows.join(""))).toHaveLength(count);
  expect(new Set(rows.map((row) => row.length)).size, "rows of one length").toBe(1);
});

/**
 * Writes a structure as a short text, such as "v[h[1 2] h[3]]". Letters stand for the orientation of groups,
 * and numbers for the widgets of slots.
 */
function abridge(node: ReturnType<typeof buildLayoutStructure>): string {
  const inner = node.contains?.map((each) => (each ? abridge(each) : ""));
  return inner ? `${node.orientation?.[0]}[${inner.join(" ")}]` : String(node.widgetIds);
}

test.each([
  ["l1", "h[1]"],
  ["l2x1", "v[h[1 2] h[3]]"],
  ["l2x1v", "v[1 2]"],
  ["l2x1h", "h[1 2]"],
  ["l2x2", "v[h[1 2] h[3 4]]"],
  ["l3x2a", "h[v[1 2] v[3 4] v[5]]"],
  ["l3x2b", "v[h[1 2 3] h[4 5 6]]"],
  ["l3x3", "h[v[1 2 3] v[4 5 6] v[7 8 9]]"],
  ["l3x1", "v[h[1 2 3] h[4]]"],
  ["l3x2", "h[h[1 2 3] h[4 5]]"],
  ["l4x1", "v[h[1 2 3 4] h[5]]"],
  ["l3x1v", "v[1 2 3]"],
  ["l4x1v", "v[1 2 3 4]"],
])(
  "the layout %s is written in the format of all clients, and can be read again",
  (layoutType, expected) => {
    const plan = readLayoutPlan({ layoutType });
    const slots = plan.slots.map((_, index) => [index + 1]);
    const layoutStructure = buildLayoutStructure(plan, slots);
    expect(abridge(layoutStructure)).toBe(expected);
    expect(readLayoutPlan({ layoutType, layoutStructure }).slots).toEqual(slots);
  },
);
