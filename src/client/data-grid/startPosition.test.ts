import { expect, test } from "vitest";
import type { DataGridLayout } from "./layout.ts";
import { SavedScrollPositions } from "./SavedScrollPositions.ts";
import { ROW_HEIGHT } from "./sizes.ts";
import { findScrollPosition } from "./startPosition.ts";

const WIDTH = 100;

/**
 * Returns a layout with one column for each letter. The rows are separated by spaces, and "a1" is below "a".
 */
function layoutOf(names: string, members = ""): DataGridLayout {
  const columns = [...names].map((dataIndex, index) => ({
    dataIndex,
    left: index * WIDTH,
    width: WIDTH,
  }));
  const lead = { leadWidth: 250, stuckWidth: 200 };
  const rows = members.split(" ").map((hostcode) => ({ hostcode, groupBy: hostcode.length }));
  return { main: { columns }, rows: { main: rows }, ...lead } as unknown as DataGridLayout;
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
  const { columns } = layoutOf("abcd").main;
  const start = findScrollPosition({ layout: layoutOf(names) }, undefined, {
    columns,
    scrollLeft: 120,
  });
  expect(start.scrollLeft).toBe(scrollLeft);
});

test("the column that the server leads to stands beside what stays at the edge", () => {
  const start = (focusColumn: string) =>
    findScrollPosition({ layout: layoutOf("abcd"), focusColumn }, undefined).scrollLeft;
  expect([start("a"), start("c")]).toEqual([0, 250]);
});

test.each([
  ["as they were", "a a1 a2 b b1 c d", 3.5],
  ["with more after them", "a a1 a2 b b1 c d e f", 3.5],
  ["without those that stood open", "a b c d", 1.5],
  ["with others open", "a b b1 c d", 1.5],
  ["in another order", "b a c d", 0],
])("a grid goes on at the same member when its rows come back %s", (_, members, row) => {
  const places = new SavedScrollPositions();
  const scrollTop = 3.5 * ROW_HEIGHT;
  places.save(layoutOf("a", "a a1 a2 b b1 c d"), { scrollLeft: 0, scrollTop });
  const layout = layoutOf("a", members);
  expect(findScrollPosition({ layout }, places.find(layout)).scrollTop).toBe(row * ROW_HEIGHT);
});
