import { expect, test } from "vitest";
import type { DataGridLayout } from "./layout.ts";
import { SavedScrollPositions } from "./SavedScrollPositions.ts";
import { ROW_HEIGHT } from "./sizes.ts";
import { findStartPosition } from "./startPosition.ts";

const WIDTH = 100;

/**
 * Returns a layout with a column for each letter of `names`, and a row for each word of `members`. "a1" is a
 * row below "a".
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
  ["stays in place if the columns are the same", "abcd", 120],
  ["moves with its column if another one is added before it", "axbcd", 220],
  ["stays in place if a column is added after the visible ones", "abxcd", 120],
  ["moves with its column if one before it is removed", "bcd", 20],
  ["keeps the next column in place if the one at the edge is removed", "acd", 20],
  ["returns to the start if the order of the columns has changed", "dcba", 0],
  ["returns to the start if all columns are new", "xyz", 0],
])("a grid that was scrolled sideways %s", (_, names, scrollLeft) => {
  const { columns } = layoutOf("abcd").main;
  const start = findStartPosition({ layout: layoutOf(names) }, undefined, {
    columns,
    scrollLeft: 120,
  });
  expect(start.scrollLeft).toBe(scrollLeft);
});

test("a focused column is scrolled to the edge of the names", () => {
  const start = (focusedColumn: string) =>
    findStartPosition({ layout: layoutOf("abcd"), focusedColumn }, undefined).scrollLeft;
  expect([start("a"), start("c")]).toEqual([0, 250]);
});

test.each([
  ["scrolls to the member at which the user left it", "a a1 a2 b b1 c d", 3.5],
  ["scrolls to the same member if rows were added at the end", "a a1 a2 b b1 c d e f", 3.5],
  ["scrolls to the same member if all rows were collapsed", "a b c d", 1.5],
  ["scrolls to the same member if other rows are expanded", "a b b1 c d", 1.5],
  ["starts at the top if the order of the rows has changed", "b a c d", 0],
])("a list that is shown again %s", (_, members, row) => {
  const places = new SavedScrollPositions();
  const scrollTop = 3.5 * ROW_HEIGHT;
  places.save(layoutOf("a", "a a1 a2 b b1 c d"), { scrollLeft: 0, scrollTop });
  const layout = layoutOf("a", members);
  expect(findStartPosition({ layout }, places.find(layout)).scrollTop).toBe(row * ROW_HEIGHT);
});
