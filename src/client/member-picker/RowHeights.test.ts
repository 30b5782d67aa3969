import { expect, test } from "vitest";
import { RowHeights } from "./RowHeights.ts";

test("the position of a row includes the extra height of all rows above it", () => {
  const heights = new RowHeights(50);
  expect([heights.offsetOfRow(50_000), heights.rowAtOffset(2_499_999)]).toEqual([
    2_500_000, 49_999,
  ]);
  expect([heights.setHeight(2, 100), heights.setHeight(4, 70), heights.setHeight(5, 50)]).toEqual([
    50, 20, 0,
  ]);
  expect([2, 3, 4, 5].map((row) => heights.offsetOfRow(row))).toEqual([100, 200, 250, 320]);
  expect([0, 99, 100, 199, 200, 319, 320].map((top) => heights.rowAtOffset(top))).toEqual([
    0, 1, 2, 2, 3, 4, 5,
  ]);
  expect(heights.setHeight(2, 50)).toBe(-50);
  expect(heights.offsetOfRow(3)).toBe(150);
});
