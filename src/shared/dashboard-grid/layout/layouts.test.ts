import { expect, test } from "vitest";
import { checkLayoutItems } from "./checkLayoutItems.ts";
import { compactLayout } from "./compactLayout.ts";
import type { GridItems, GridRules } from "./layoutItems.ts";
import { moveLayoutItem } from "./moveLayoutItem.ts";
import { resizeLayoutItem } from "./resizeLayoutItem.ts";
import {
  findOrGenerateResponsiveLayout,
  getBreakpointFromWidth,
  getColsFromBreakpoint,
} from "./responsive.ts";
import { fitLayoutToColumns, syncLayoutWithCells } from "./syncLayoutWithCells.ts";

const overlapping: GridRules = {
  cols: 12,
  overlappingWidgets: true,
  compactType: "vertical",
  preventCollision: false,
};
const vertical = { ...overlapping, overlappingWidgets: false };
const horizontal: GridRules = { ...vertical, compactType: "horizontal" };
const loose: GridRules = { ...vertical, compactType: null };
const strict = { ...vertical, preventCollision: true };

/** "a 0,1 2x3" is a cell in column 0 and row 1, two columns wide and three rows high. "!" makes it static. */
function read(text: string): GridItems {
  return text.split("; ").map((part) => {
    const [, i = "", x, y, w, h, mark] = /(\w+) (-?\d+),(\d+) (\d+)x(\d+)(!?)/.exec(part) ?? [];
    return { i, x: Number(x), y: Number(y), w: Number(w), h: Number(h), static: mark === "!" };
  });
}

function write(layout: GridItems): string {
  return layout
    .map(({ i, x, y, w, h, static: isStatic }) => `${i} ${x},${y} ${w}x${h}${isStatic ? "!" : ""}`)
    .join("; ");
}

test.each<[string, GridRules, string, string]>([
  ["what overlaps keeps its place", overlapping, "a 0,5 2x2; b 1,6 2x2", "a 0,5 2x2; b 1,6 2x2"],
  ["cells float up", vertical, "a 0,5 2x2; b 4,3 1x1", "a 0,0 2x2; b 4,0 1x1"],
  ["cells float up as far as others", vertical, "a 0,9 2x2; b 1,1 2x3", "a 0,3 2x2; b 1,0 2x3"],
  ["cells float to the left", horizontal, "a 6,0 2x1; b 9,0 2x1", "a 0,0 2x1; b 2,0 2x1"],
  ["a full row goes on in the next", horizontal, "a 0,0 7x1; b 0,0 6x1", "a 0,0 7x1; b 6,1 6x1"],
  ["cells over each other are parted", vertical, "a 0,0 2x2; b 0,0 2x1", "a 0,0 2x2; b 0,2 2x1"],
  ["without a direction gaps stay", loose, "a 0,4 2x2; b 0,5 2x1", "a 0,4 2x2; b 0,6 2x1"],
  ["fixed cells stay, others go below", vertical, "a 0,0 2x2; b 0,1 2x2!", "a 0,3 2x2; b 0,1 2x2!"],
])("compactLayout: %s", (_, rules, before, after) => {
  expect(write(compactLayout(read(before), rules))).toBe(after);
});

test.each<[string, GridRules, string, { x?: number; y?: number }, string]>([
  [
    "onto another, both stay",
    overlapping,
    "a 0,0 2x2; b 4,0 2x2",
    { x: 4 },
    "a 4,0 2x2; b 4,0 2x2",
  ],
  [
    "whatever else is ruled",
    { ...overlapping, preventCollision: true },
    "a 0,0 2x2; b 4,0 2x2",
    { x: 3, y: 1 },
    "a 3,1 2x2; b 4,0 2x2",
  ],
  [
    "down, and the next takes its place",
    vertical,
    "a 0,0 2x2; b 0,2 2x2",
    { y: 2 },
    "a 0,2 2x2; b 0,0 2x2",
  ],
  [
    "down, and what finds no room above goes on",
    vertical,
    "a 4,0 2x1; b 0,0 2x2; c 0,2 2x1",
    { x: 0, y: 2 },
    "a 0,2 2x1; b 0,0 2x2; c 0,3 2x1",
  ],
  [
    "to the right, and the next takes its place",
    horizontal,
    "a 0,0 2x1; b 2,0 2x1",
    { x: 2 },
    "a 2,0 2x1; b 0,0 2x1",
  ],
  ["onto another, and back", strict, "a 0,0 2x2; b 4,0 2x2", { x: 3 }, "a 0,0 2x2; b 4,0 2x2"],
  [
    "onto a fixed cell, and stops before it",
    vertical,
    "a 4,0 1x1; b 0,3 2x2!",
    { x: 0, y: 3 },
    "a 0,2 1x1; b 0,3 2x2!",
  ],
  ["not, as it is fixed", overlapping, "a 0,0 2x2!", { x: 4 }, "a 0,0 2x2!"],
])("moveLayoutItem: it goes %s", (_, rules, before, target, after) => {
  const given = read(before);
  expect(write(moveLayoutItem(given, "a", target, rules))).toBe(after);
  expect(write(given)).toBe(before);
});

test("a fixed cell that may be dragged moves", () => {
  const layout = read("a 0,0 2x2!").map((item) => ({ ...item, isDraggable: true }));
  expect(write(moveLayoutItem(layout, "a", { x: 4 }, vertical))).toBe("a 4,0 2x2!");
});

test.each<[string, GridRules, string, string]>([
  ["what reaches past the last column moves back", vertical, "a 10,0 4x1", "a 8,0 4x1"],
  ["what is wider than the grid fills it", overlapping, "a 3,1 15x1", "a 0,1 12x1"],
  ["a fixed cell makes way", vertical, "a 0,0 2x2; b 0,1 2x2!", "a 0,0 2x2; b 0,2 2x2!"],
  [
    "a fixed cell may lie over others",
    overlapping,
    "a 0,0 2x2; b 0,1 2x2!",
    "a 0,0 2x2; b 0,1 2x2!",
  ],
])("fitLayoutToColumns: %s", (_, rules, before, after) => {
  expect(write(fitLayoutToColumns(read(before), rules))).toBe(after);
});

test.each<[string, GridRules, string]>([
  ["over others", overlapping, "a 0,0 5x3; b 3,0 2x2; c 0,2 2x1"],
  ["over others that then go aside", vertical, "a 0,0 5x3; b 3,0 2x2; c 0,2 2x1"],
  ["up to the nearest", strict, "a 0,0 3x2; b 3,0 2x2; c 0,2 2x1"],
])("resizeLayoutItem: a cell grows %s", (_, rules, after) => {
  const before = read("a 0,0 2x1; b 3,0 2x2; c 0,2 2x1");
  expect(write(resizeLayoutItem(before, "a", { w: 5, h: 3 }, rules))).toBe(after);
});

test("a cell without a place gets one below those before it", () => {
  const layout = read("a 3,0 2x2; gone 0,0 9x9");
  expect(write(syncLayoutWithCells(layout, ["new", "a", "last"], overlapping))).toBe(
    "new 0,0 1x1; a 3,0 2x2; last 0,2 1x1",
  );
});

const breakpoints = { large: 1200, small: 0, middle: 600 };

test.each([
  [-1, "small"],
  [0, "small"],
  [600, "small"],
  [601, "middle"],
  [1200.5, "large"],
])("getBreakpointFromWidth: %d gives %s", (width, name) => {
  expect(getBreakpointFromWidth(breakpoints, width)).toBe(name);
});

test("a breakpoint needs columns", () => {
  expect(getColsFromBreakpoint("small", { small: 4 })).toBe(4);
  expect(() => getColsFromBreakpoint("large", { small: 4, large: 0 })).toThrow(
    "ResponsiveDashboardGridLayout: `cols` entry for breakpoint large is missing!",
  );
});

test.each([
  ["its own", { small: "a 5,5 2x2", middle: "a 1,0 1x1" }, "a 5,5 2x2"],
  ["that of the next wider one", { middle: "a 3,0 2x1", large: "a 1,0 1x1" }, "a 2,0 2x1"],
  ["none", {}, ""],
])("a breakpoint has %s", (_, texts: Record<string, string>, expected) => {
  const layouts = Object.fromEntries(
    Object.entries(texts).map(([name, text]) => [name, read(text)]),
  );
  const rules = { ...overlapping, cols: 4 };
  const layout = findOrGenerateResponsiveLayout(layouts, breakpoints, "small", "large", rules);
  expect(write(layout)).toBe(expected);
});

test("the widest breakpoint has the layout that was last in force", () => {
  const layouts = { small: read("a 0,3 2x2") };
  const rules = { ...vertical, cols: 4 };
  const layout = findOrGenerateResponsiveLayout(layouts, breakpoints, "large", "small", rules);
  expect(write(layout)).toBe("a 0,0 2x2");
});

test.each<[unknown, string]>([
  [null, "Layout must be an array!"],
  [[{ x: 0, y: 0, w: 1 }], "DashboardGridLayout: Layout[0].h must be a number!"],
  [[{ x: 0, y: 0, w: 1, h: 1, i: 5 }], "DashboardGridLayout: Layout[0].i must be a string!"],
  [
    [{ x: 0, y: 0, w: 1, h: 1, i: "a", static: 1 }],
    "DashboardGridLayout: Layout[0].static must be a boolean!",
  ],
])("checkLayoutItems: %j is refused", (layout, message) => {
  expect(() => checkLayoutItems(layout as GridItems)).toThrow(message);
});
