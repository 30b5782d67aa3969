import { describe, expect, test } from "vitest";
import {
  correctFloat,
  getPrecision,
  nextRoundValue,
  numberofDecimals,
  numberofIntegers,
  prevRoundValue,
} from "./numbers.ts";

describe("rounding", () => {
  test.each([
    [0.30000000000000004, undefined, 0.3],
    [1.2999999999999998, undefined, 1.3],
    [0.000001, undefined, 0],
    [2.5, undefined, 2.5],
    [10.09, undefined, 10],
    [0.19, undefined, 0.2],
    [-0.30000000000000004, undefined, -0.30000000000000004],
    [125, 2, 130],
    [0.00001, 2, 0],
    [0.000011, 2, 0.000011],
  ])("correctFloat(%d, %s) is %d", (value, precision, expected) => {
    expect(correctFloat(value, precision)).toBe(expected);
  });

  test.each([
    [47, 2, 46],
    [47.3, 2, 47],
    [0.5, 2, 0.49],
    [1234, 4, 1134],
    [-47, 2, -48],
  ])("prevRoundValue(%d, %d) is %d", (value, precision, expected) => {
    expect(prevRoundValue(value, precision)).toBe(expected);
  });

  test.each([
    [47.3, 2, 48],
    [47, 2, 47],
    [0.1234, 2, 0.13],
    [-47.3, 2, -47],
  ])("nextRoundValue(%d, %d) is %d", (value, precision, expected) => {
    expect(nextRoundValue(value, precision)).toBe(expected);
  });
});

describe("digits", () => {
  test.each([
    [0, 1],
    [9.99, 1],
    [10, 2],
    [-250.5, 3],
    [5e9, 10],
  ])("%d has %d before the point", (value, expected) => {
    expect(numberofIntegers(value)).toBe(expected);
  });

  test.each([
    [0.125, 3],
    [2, 0],
    [0.30000000000000004, 17],
    [Number.POSITIVE_INFINITY, 0],
    [5e-324, 20],
  ])("%d has %d behind it", (value, expected) => {
    expect(numberofDecimals(value)).toBe(expected);
  });

  const quarters = { autoTickInterval: false, tickInterval: 0.25 };
  test.each([
    [1100, 1000, undefined, false, {}, 2],
    [0.75, 0.25, undefined, false, {}, 3],
    [6, 0.5, undefined, false, {}, 2],
    [0.75, 0.25, 2, false, {}, 3],
    [12.5, -3.25, undefined, true, {}, 3],
    [100, 0, undefined, false, quarters, 3],
  ])(
    "ticks up to %d from %d (series precision %s, fixed %s, %o) take %d",
    (max, min, series, fixed, axis, expected) => {
      expect(getPrecision(max, min, series, fixed, axis)).toBe(expected);
    },
  );
});
