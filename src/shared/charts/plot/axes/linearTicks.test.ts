import { describe, expect, test } from "vitest";
import { getLinearTickPositions, linearTicks, roundStep, trimTicks } from "./linearTicks.ts";

const fixedEnds = { autoMin: false, autoMax: false };

describe("linear ticks", () => {
  test.each([
    [20, 3, 97, {}, [0, 20, 40, 60, 80, 100]],
    [20, 3, 97, { autoMax: false }, [0, 20, 40, 60, 80, 97]],
    [20, 3, 97, { autoMin: false }, [3, 23, 43, 63, 83, 100]],
    [
      125,
      0,
      1234,
      { ...fixedEnds, autoTickInterval: false, tickInterval: 125 },
      [0, 130, 260, 390, 520, 650, 780, 910, 1000, 1100, 1200, 1234],
    ],
    [5, 7, 7, {}, [7]],
  ])("every %d from %d to %d with %o", (interval, min, max, options, expected) => {
    expect(getLinearTickPositions(interval, { min, max }, options).positions).toEqual(expected);
  });

  test("small intervals end although rounding leads back", () => {
    const { positions } = getLinearTickPositions(0.01, { min: 1, max: 1.3 }, {});
    expect(positions).toHaveLength(31);
    expect(positions).toEqual([...positions].sort((a, b) => a - b));
    expect([positions[0], positions[9], positions[30]]).toEqual([1, 1.09, 1.3]);
  });

  test("an interval too small for the axis leaves its ends", () => {
    expect(linearTicks(1, { min: 0, max: 1000 }, 100, {}).positions).toEqual([0, 1000]);
    expect(linearTicks(1, { min: 0, max: 150 }, 100, {}).positions).toEqual([0, 150]);
    expect(linearTicks(0, { min: 0, max: 4 }, 100, {}).positions.length).toBeGreaterThan(1);
  });

  test.each([
    [17, 20],
    [20, 20],
    [21, 25],
    [0.03, 0.05],
    [0, 1],
  ])("%d is rounded to %d", (step, expected) => {
    expect(roundStep(step)).toBe(expected);
  });
});

describe("trimming", () => {
  const range = { min: 10, max: 90 };
  const ticks = [0, 40, 80, 120];
  const loose = { startOnTick: false, endOnTick: false };

  test("the axis follows its ticks, or loses those beyond its ends", () => {
    expect(trimTicks(ticks, range, { startOnTick: true, endOnTick: true })).toEqual({
      min: 0,
      max: 120,
      positions: ticks,
    });
    expect(trimTicks(ticks, range, loose)).toEqual({ ...range, positions: [40, 80] });
  });

  test("keeps ticks at an end for which that was settled, either way", () => {
    expect(trimTicks(ticks, range, { ...loose, dontPopStart: false }).positions).toEqual([
      0, 40, 80,
    ]);
  });

  test("never leaves an axis without ticks", () => {
    expect(trimTicks([0, 100], range, loose).positions).toEqual([50]);
  });
});
