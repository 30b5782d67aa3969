import { expect, test } from "vitest";
import { assertValidLayout } from "./assertValidLayout.ts";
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
  [
    "if cells may overlap, they stay where they are",
    overlapping,
    "a 0,5 2x2; b 1,6 2x2",
    "a 0,5 2x2; b 1,6 2x2",
  ],
  ["cells move up to close gaps", vertical, "a 0,5 2x2; b 4,3 1x1", "a 0,0 2x2; b 4,0 1x1"],
  [
    "cells move up until they reach others",
    vertical,
    "a 0,9 2x2; b 1,1 2x3",
    "a 0,3 2x2; b 1,0 2x3",
  ],
  ["cells move left to close gaps", horizontal, "a 6,0 2x1; b 9,0 2x1", "a 0,0 2x1; b 2,0 2x1"],
  [
    "cells that don't fit in a row move to the next",
    horizontal,
    "a 0,0 7x1; b 0,0 6x1",
    "a 0,0 7x1; b 6,1 6x1",
  ],
  ["overlapping cells are separated", vertical, "a 0,0 2x2; b 0,0 2x1", "a 0,0 2x2; b 0,2 2x1"],
  ["without a direction, gaps stay open", loose, "a 0,4 2x2; b 0,5 2x1", "a 0,4 2x2; b 0,6 2x1"],
  [
    "static cells stay, and others move below",
    vertical,
    "a 0,0 2x2; b 0,1 2x2!",
    "a 0,3 2x2; b 0,1 2x2!",
  ],
])("compactLayout: %s", (_, rules, before, after) => {
  expect(write(compactLayout(read(before), rules))).toBe(after);
});

test.each<[string, GridRules, string, { x?: number; y?: number }, string]>([
  [
    "onto another cell, and both stay there",
    overlapping,
    "a 0,0 2x2; b 4,0 2x2",
    { x: 4 },
    "a 4,0 2x2; b 4,0 2x2",
  ],
  [
    "although collisions are forbidden, as cells may overlap",
    { ...overlapping, preventCollision: true },
    "a 0,0 2x2; b 4,0 2x2",
    { x: 3, y: 1 },
    "a 3,1 2x2; b 4,0 2x2",
  ],
  [
    "down, and the next cell takes its position",
    vertical,
    "a 0,0 2x2; b 0,2 2x2",
    { y: 2 },
    "a 0,2 2x2; b 0,0 2x2",
  ],
  [
    "down, and a cell without room above moves further down",
    vertical,
    "a 4,0 2x1; b 0,0 2x2; c 0,2 2x1",
    { x: 0, y: 2 },
    "a 0,2 2x1; b 0,0 2x2; c 0,3 2x1",
  ],
  [
    "to the right, and the next cell takes its position",
    horizontal,
    "a 0,0 2x1; b 2,0 2x1",
    { x: 2 },
    "a 2,0 2x1; b 0,0 2x1",
  ],
  ["back if it would collide", strict, "a 0,0 2x2; b 4,0 2x2", { x: 3 }, "a 0,0 2x2; b 4,0 2x2"],
  [
    "towards a static cell, and stops above it",
    vertical,
    "a 4,0 1x1; b 0,3 2x2!",
    { x: 0, y: 3 },
    "a 0,2 1x1; b 0,3 2x2!",
  ],
  ["nowhere if it is static", overlapping, "a 0,0 2x2!", { x: 4 }, "a 0,0 2x2!"],
])("moveLayoutItem: a cell moves %s", (_, rules, before, target, after) => {
  const layout = read(before);
  expect(write(moveLayoutItem(layout, "a", target, rules))).toBe(after);
  expect(write(layout)).toBe(before);
});

test("a static cell can be moved if it is draggable", () => {
  const layout = read("a 0,0 2x2!").map((item) => ({ ...item, isDraggable: true }));
  expect(write(moveLayoutItem(layout, "a", { x: 4 }, vertical))).toBe("a 4,0 2x2!");
});

test.each<[string, GridRules, string, string]>([
  ["a cell beyond the last column moves back", vertical, "a 10,0 4x1", "a 8,0 4x1"],
  ["a cell wider than the grid gets its width", overlapping, "a 3,1 15x1", "a 0,1 12x1"],
  [
    "a static cell moves down if it would overlap",
    vertical,
    "a 0,0 2x2; b 0,1 2x2!",
    "a 0,0 2x2; b 0,2 2x2!",
  ],
  [
    "a static cell stays if cells may overlap",
    overlapping,
    "a 0,0 2x2; b 0,1 2x2!",
    "a 0,0 2x2; b 0,1 2x2!",
  ],
])("fitLayoutToColumns: %s", (_, rules, before, after) => {
  expect(write(fitLayoutToColumns(read(before), rules))).toBe(after);
});

test.each<[string, GridRules, string]>([
  ["onto others if cells may overlap", overlapping, "a 0,0 5x3; b 3,0 2x2; c 0,2 2x1"],
  ["and pushes others aside", vertical, "a 0,0 5x3; b 3,0 2x2; c 0,2 2x1"],
  ["up to the nearest one if collisions are forbidden", strict, "a 0,0 3x2; b 3,0 2x2; c 0,2 2x1"],
])("resizeLayoutItem: a cell grows %s", (_, rules, after) => {
  const before = read("a 0,0 2x1; b 3,0 2x2; c 0,2 2x1");
  expect(write(resizeLayoutItem(before, "a", { w: 5, h: 3 }, rules))).toBe(after);
});

test("a cell without a layout item is placed below the previous ones", () => {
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
])("getBreakpointFromWidth: at a width of %d, the breakpoint is %s", (width, name) => {
  expect(getBreakpointFromWidth(breakpoints, width)).toBe(name);
});

test("a breakpoint without a number of columns causes an error", () => {
  expect(getColsFromBreakpoint("small", { small: 4 })).toBe(4);
  expect(() => getColsFromBreakpoint("large", { small: 4, large: 0 })).toThrow(
    "ResponsiveDashboardGridLayout: `cols` entry for breakpoint large is missing!",
  );
});

test.each([
  ["its own layout", { small: "a 5,5 2x2", middle: "a 1,0 1x1" }, "a 5,5 2x2"],
  ["the layout of the next wider one", { middle: "a 3,0 2x1", large: "a 1,0 1x1" }, "a 2,0 2x1"],
  ["an empty layout if there is no other", {}, ""],
])("a breakpoint gets %s", (_, texts: Record<string, string>, expected) => {
  const layouts = Object.fromEntries(
    Object.entries(texts).map(([name, text]) => [name, read(text)]),
  );
  const rules = { ...overlapping, cols: 4 };
  const layout = findOrGenerateResponsiveLayout(layouts, breakpoints, "small", "large", rules);
  expect(write(layout)).toBe(expected);
});

test("the widest breakpoint gets the layout of the previous breakpoint", () => {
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
])("assertValidLayout: %j causes an error", (layout, message) => {
  expect(() => assertValidLayout(layout as GridItems)).toThrow(message);
});
