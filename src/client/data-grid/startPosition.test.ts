import { expect, test } from "vitest";
import type { DataGridLayout } from "./layout.ts";
import { findStart, placeIn } from "./startPosition.ts";

const WIDTH = 100;

/** Columns of equal width, named by one letter each. */
function layoutOf(names: string): DataGridLayout {
  const columns = [...names].map((dataIndex, index) => ({
    dataIndex,
    left: index * WIDTH,
    width: WIDTH,
  }));
  const lead = { leadWidth: 250, stuckWidth: 200 };
  return { main: { columns }, rows: { main: [] }, ...lead } as unknown as DataGridLayout;
}

test.each([
  ["the same columns", "abcd", 120],
  ["another one before those in view", "axbcd", 220],
  ["another one behind them", "abxcd", 120],
  ["one less before them", "bcd", 20],
  ["the column at the edge gone", "acd", 20],
  ["another order", "dcba", 0],
  ["none of the columns", "xyz", 0],
])("a grid scrolled sideways stays at its column: %s", (_, names, scrollLeft) => {
  const answer = { layout: layoutOf(names), focusRow: undefined, focusColumn: undefined };
  const before = placeIn(layoutOf("abcd"), { scrollLeft: 120, scrollTop: 0 });
  expect(findStart(answer, before).scrollLeft).toBe(scrollLeft);
});

test("the column that the server leads to stands beside what stays at the edge", () => {
  const start = (focusColumn: string) =>
    findStart({ layout: layoutOf("abcd"), focusRow: undefined, focusColumn }, undefined).scrollLeft;
  expect([start("a"), start("c")]).toEqual([0, 250]);
});
