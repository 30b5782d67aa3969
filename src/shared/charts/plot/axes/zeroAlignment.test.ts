import { describe, expect, test } from "vitest";
import { axisOf } from "./axisFixture.ts";
import {
  alignedRange,
  alignedTicks,
  chooseSplit,
  countsOf,
  sharedSplit,
  splitOf,
  tickCount,
} from "./zeroAlignment.ts";

const EVEN = { min: 0.5, max: 0.5 };
const POSITIVE = { min: 0, max: 1 };
const NEGATIVE = { min: 1, max: 0 };
const MIXED = { min: -0.4, max: 0.6 };

test.each([
  [300, 6],
  [250, 5],
  [100, 3],
  [50, 3],
])("an axis of %d px has %d ticks", (length, expected) => {
  expect(tickCount(length, 72)).toBe(expected);
});

test("a missing or useless pixel interval counts as the usual one", () => {
  expect([tickCount(300), tickCount(300, 0), tickCount(300, Number.NaN)]).toEqual([6, 6, 6]);
});

describe("how a range divides around zero", () => {
  test.each([
    [-4, 6, MIXED],
    [2, 10, POSITIVE],
    [0, 10, POSITIVE],
    [100, 110, POSITIVE],
    [-10, -2, NEGATIVE],
    [-10, 0, NEGATIVE],
    [-5, -5, NEGATIVE],
  ])("from %d to %d", (min, max, expected) => {
    expect(splitOf({ min, max })).toEqual(expected);
  });

  test.each([
    ["positive and negative", [POSITIVE, NEGATIVE], EVEN],
    ["negative and positive", [NEGATIVE, POSITIVE], EVEN],
    ["mixed and positive", [MIXED, POSITIVE], MIXED],
    ["positive and mixed", [POSITIVE, MIXED], MIXED],
    ["negative and mixed", [NEGATIVE, MIXED], NEGATIVE],
    ["mixed and negative", [MIXED, NEGATIVE], MIXED],
    ["a constant", [splitOf({ min: 5, max: 5 })], EVEN],
    ["no axis", [], EVEN],
  ])("%s axes share one division", (_, splits, expected) => {
    expect(chooseSplit(splits)).toEqual(expected);
  });

  test.each([
    [MIXED, 6, 2, 4],
    [MIXED, 3, 1, 2],
    [MIXED, 9, 4, 5],
    [EVEN, 6, 3, 3],
    [EVEN, 9, 3, 3],
    [EVEN, 3, 1, 1],
    [POSITIVE, 6, 0, 6],
    [NEGATIVE, 6, 6, 0],
  ])("%o with %d ticks has %d below and %d above", (split, count, below, above) => {
    expect(countsOf(split, count)).toEqual({ below, above });
  });
});

describe("two axes", () => {
  const scaleAtZero = true;

  test("have zero at nearly one height", () => {
    const left = axisOf({ min: -4, max: 6 }, { scaleAtZero });
    const right = axisOf({ min: 0, max: 10 }, { scaleAtZero }, { data: { min: 2, max: 10 } });
    const axes = [left, right];
    const split = sharedSplit(axes);
    expect(alignedTicks(left, axes, split).positions).toEqual([-4, -2, 0, 0, 2, 4, 6]);
    expect(alignedTicks(right, axes, split).positions).toEqual([-7, -4, 0, 0, 3, 6, 9, 10]);
  });

  test("follow the one whose range somebody fixed", () => {
    const free = axisOf({ min: 0, max: 50 }, { scaleAtZero });
    const fixed = axisOf(
      { min: -50, max: 100 },
      { autoMin: false, autoMax: false, min: -50, max: 100 },
    );
    expect(sharedSplit([free, fixed])).toEqual({ min: -50 / 150, max: 100 / 150 });
    expect(alignedRange(free, [free, fixed])).toEqual({ min: -25, max: 50 });
    expect(alignedRange(fixed, [free, fixed])).toEqual({ min: -50, max: 100 });
  });

  test("with values on different sides of zero get it in their middle", () => {
    const above = axisOf({ min: 5, max: 50 }, { scaleAtZero });
    const below = axisOf({ min: -8, max: -2 }, { scaleAtZero });
    expect(alignedRange(above, [above, below])).toEqual({ min: -50, max: 50 });
    expect(alignedRange(below, [above, below])).toEqual({ min: -8, max: 8 });
  });
});
