import { describe, expect, test } from "vitest";
import type { ValueAxisOptions } from "../../options.ts";
import { axisOf, lineOf } from "./axisFixture.ts";
import { dataLabelPadding } from "./labelPadding.ts";
import { createArrayFromRange } from "./spread.ts";

function spread(min: number, max: number, count: number, options: ValueAxisOptions = {}) {
  return createArrayFromRange({ min, max }, axisOf({ min, max }, options), {
    count,
    several: false,
  });
}

describe("ticks of a single value axis", () => {
  const atZero = { scaleAtZero: true };
  const every25 = { autoTickInterval: false, tickInterval: 25 };
  test.each([
    [0, 100, 6, {}, [0, 20, 40, 60, 80, 100]],
    [12, 88, 5, atZero, [0, 22, 44, 66, 88]],
    [-13, 58, 6, atZero, [-13, 0, 15, 29, 43, 57, 58]],
    [-7, 60, 6, every25, [-25, 0, 25, 50, 60]],
    [7, 60, 6, every25, [7, 32, 57, 60]],
    [0, 0, 6, atZero, [0]],
    [5, 5, 6, {}, [5]],
  ])("from %d to %d with %d ticks and %o", (min, max, count, options, expected) => {
    expect(spread(min, max, count, options).positions).toEqual(expected);
  });

  test("a chosen interval starts at a positive minimum", () => {
    expect(spread(7, 60, 6, every25).startOnTick).toBe(true);
  });

  test("fractions, rounded as finely as the data are", () => {
    const axis = axisOf(
      { min: 0.2, max: 0.8 },
      { allowDecimals: true },
      { data: { min: 0.25, max: 0.75 } },
    );
    const ticks = createArrayFromRange(axis.extremes, axis, { count: 4, several: false });
    expect(ticks.positions).toEqual([0.2, 0.4, 0.6, 0.8]);
  });

  test.each([0, -5, Number.NaN, 1e-9])("an interval of %d ends", (tickInterval) => {
    const options = { autoTickInterval: false, tickInterval, allowDecimals: true };
    expect(spread(0, 100, 6, options).positions.length).toBeLessThanOrEqual(201);
  });

  test("plot lines and bands widen the range, the line at zero does not", () => {
    const withLines = {
      plotLines: [{ value: 0, originLine: true }, { value: 150 }],
      plotBands: [{ from: 20, to: 40 }],
    };
    expect(spread(50, 100, 5, withLines).positions).toEqual([20, 53, 86, 120, 150]);
  });
});

describe("ticks counted from a shared zero line", () => {
  test.each([
    [2, 4, -10, 35, [-10, -5, 0, 0, 9, 18, 27, 35]],
    [6, 0, -50, -3, [-50, -48, -40, -32, -24, -16, -8, 0]],
    [0, 6, 3, 50, [0, 8, 16, 24, 32, 40, 48, 50]],
    [3, 3, -4, 50, [-4, -3, -2, -1, 0, 0, 17, 34, 50]],
  ])("%d below and %d above, from %d to %d", (below, above, min, max, expected) => {
    const axis = axisOf({ min, max }, { scaleAtZero: true });
    const spreadOptions = { count: 6, several: true, zeroCounts: { below, above } };
    expect(createArrayFromRange({ min, max }, axis, spreadOptions).positions).toEqual(expected);
  });
});

describe("room for lines and labels", () => {
  const settings = { several: false, precision: 2 };

  test("a line at the top raises the maximum", () => {
    const axis = axisOf(
      { min: 0, max: 105 },
      {},
      { data: { min: 0, max: 100 }, series: [lineOf(5, 100)] },
    );
    expect(dataLabelPadding(axis.extremes, axis, settings)).toMatchObject({
      max: 110,
      maxPadding: 2 / 300 + 0.007,
      endOnTick: true,
      dontPopEnd: true,
    });
  });

  test("a thick line along the bottom lowers the minimum and gets padding", () => {
    const series = [lineOf(20, 80, { lineWidth: 10 })];
    const axis = axisOf({ min: 20, max: 100 }, {}, { series });
    expect(dataLabelPadding(axis.extremes, axis, settings)).toMatchObject({
      min: 19,
      minPadding: 10 / 300,
      startOnTick: false,
      dontPopStart: true,
    });
  });

  test("a thin line only lowers it", () => {
    const axis = axisOf({ min: 20, max: 100 }, {}, { series: [lineOf(20, 80)] });
    const padded = dataLabelPadding(axis.extremes, axis, settings);
    expect(padded.min).toBe(19);
    expect(padded).not.toHaveProperty("minPadding");
  });

  test("labels above the highest column raise the maximum, those of stacks do not", () => {
    const column = lineOf(10, 90, { isLine: false, labelAtMax: 30 });
    const range = { min: 0, max: 100 };
    const data = { min: 10, max: 90 };
    const free = axisOf(range, { scaleAtZero: true }, { data, series: [column] });
    expect(dataLabelPadding(range, free, settings).max).toBe(100);
    const tall = axisOf(
      range,
      { scaleAtZero: true },
      { data, series: [{ ...column, labelAtMax: 45 }] },
    );
    expect(dataLabelPadding(range, tall, settings).max).toBe(110);
    const stacked = axisOf(range, {}, { data, series: [{ ...column, isStacked: true }] });
    expect(dataLabelPadding(range, stacked, settings)).toEqual(range);
  });
});
