import { expect, test } from "vitest";
import type { ValueAxisOptions } from "../../../shared/charts/options.ts";
import type { PlacedValueAxis } from "../../../shared/charts/plot/axes/placeAxes.ts";
import { type DrawnPlot, drawPlot } from "../../../shared/charts/plot/drawPlot.ts";
import type { WidgetChart } from "../WidgetChart.ts";
import { chartKinds } from "./chartKinds.ts";
import { createChartOptions } from "./createChartOptions.ts";

const CHARTS = 1500;
/**
 * An axis may be this many times as long as its values need, because labels at the ends of columns also take
 * room.
 */
const MOST_EMPTY = 4;
const SEED = 20_260_131;

/** Returns the same random numbers from 0 to 1 in each run. */
function makeRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

const random = makeRandom(SEED);

function oneOf<Choice>(...choices: readonly Choice[]): Choice {
  return choices[Math.floor(random() * choices.length)] as Choice;
}

function between(from: number, to: number): number {
  return from + random() * (to - from);
}

function randomValues(count: number): number[] {
  const size = 10 ** between(-9, 14);
  const [low, high] = oneOf<readonly [number, number]>(
    [0, 1],
    [-1, 0],
    [-1, 1],
    [-1, 0.1],
    [0.99, 1],
  );
  const round = oneOf(
    (value: number) => value,
    Math.round,
    (value: number) => Number(value.toPrecision(3)),
  );
  // In some charts, a few values are far larger than all others.
  const most = oneOf(1, 1, 1e-3);
  return Array.from({ length: count }, () =>
    random() < 0.1 ? 0 : round(size * between(low, high) * (random() < 0.1 ? 1 : most)),
  );
}

function randomAxis(values: readonly number[]): ValueAxisOptions {
  const reach = Math.max(...values.map(Math.abs)) || 1;
  const end = () => Number((reach * between(-1.5, 1.5)).toPrecision(oneOf(1, 2, 6)));
  const interval = Number((reach * 10 ** between(-3, 0.5)).toPrecision(1));
  return {
    ...(random() < 0.15 && { autoMin: false, min: oneOf(0, end()) }),
    ...(random() < 0.15 && { autoMax: false, max: oneOf(0, end()) }),
    ...(random() < 0.15 && { autoTickInterval: false, tickInterval: interval }),
  };
}

function randomChart(): WidgetChart {
  const members = Math.ceil(between(0, oneOf(9, 40)));
  const data = Array.from({ length: oneOf(1, 2) }, () => randomValues(members));
  const nameLength = between(1, 15);
  const dataLabels = { enabled: random() < 0.3 };
  return {
    chart: { inverted: random() < 0.2 },
    xAxis: [{ categories: Array.from({ length: members }, (_, at) => `${at}`.padEnd(nameLength)) }],
    yAxis: data.map(randomAxis),
    series: data.map((values, yAxis) => ({
      type: oneOf("column", "line", "area"),
      data: values,
      yAxis,
      dataLabels,
    })),
  };
}

function draw(chart: WidgetChart): DrawnPlot {
  const [width, height] = [between(200, 1000), between(150, 900)];
  const options = createChartOptions(chart, {
    kind: oneOf(chartKinds.comparative, chartKinds.trend),
    properties: { dynamicAxisScaling: random() < 0.3, chartSeriesType: "line" },
    widgetInfo: { isChartInverted: chart.chart?.inverted },
    canSelectByDrag: false,
    width,
    height,
    colors: [],
  });
  return drawPlot({ options, width, height, measure: (text) => text.length * 6 });
}

const isFixed = ({ options }: PlacedValueAxis) =>
  options.autoMin === false || options.autoMax === false;

/** Returns the visible values beyond an end of the axis that is not fixed. */
function lostValues({ layout: { series, valueAxes, mainAxis } }: DrawnPlot): number[] {
  const { min: first = 0, max: last = Number.POSITIVE_INFINITY } = mainAxis.visibleMembers ?? {};
  return series.flatMap(({ ys, yAxis }) => {
    const { min, max, options } = valueAxes[yAxis] as PlacedValueAxis;
    const slack = (max - min) * 1e-9;
    return ys
      .slice(Math.ceil(first), last + 1)
      .filter(
        (y) =>
          (y < min - slack && options.autoMin !== false) ||
          (y > max + slack && options.autoMax !== false),
      );
  });
}

/** Returns the axes that are far too long for the visible members, as if hidden members counted. */
function emptyAxes({ layout: { series, valueAxes, mainAxis } }: DrawnPlot) {
  const { visibleMembers } = mainAxis;
  if (!visibleMembers || valueAxes.length > 1) return [];
  return valueAxes
    .filter((axis) => {
      const inSight = series.flatMap(({ ys }) =>
        ys.slice(visibleMembers.min, visibleMembers.max + 1),
      );
      const isChosen = isFixed(axis) || axis.options.autoTickInterval === false;
      const reach = Math.max(0, ...inSight) - Math.min(0, ...inSight);
      return !isChosen && axis.ticks.length > 1 && axis.max - axis.min > reach * MOST_EMPTY;
    })
    .map(({ ticks }) => ticks);
}

function isRound(step: number): boolean {
  const tenths = step / 10 ** (Math.floor(Math.log10(step) + 1e-9) - 1);
  return [10, 15, 20, 25, 30, 40, 50, 60, 80].some((round) => Math.abs(tenths / round - 1) < 1e-6);
}

/** Whether the ticks are round numbers at equal distances. Fixed ends need not be round. */
function hasRoundTicks({ ticks, options }: PlacedValueAxis): boolean {
  const inner = ticks.slice(
    options.autoMin === false ? 1 : 0,
    options.autoMax === false ? -1 : undefined,
  );
  const [first = 0, second] = inner;
  if (second === undefined) return true;
  const step = second - first;
  const isChosen = options.autoTickInterval === false;
  const isEven = inner.every(
    (at, index) => Math.abs(at - first - index * step) <= Math.abs(step) * 1e-4,
  );
  return isEven && (isChosen || isRound(step));
}

function zeroOf({ min, max }: PlacedValueAxis): number {
  return -min / (max - min);
}

/** Whether a fixed end leaves other axes enough room on its side of zero. */
function leavesRoom({ ticks, options }: PlacedValueAxis): boolean {
  const { autoMin, autoMax, min, max } = options;
  if ((autoMin === false) === (autoMax === false)) return false;
  const room = autoMin === false ? -(min ?? 0) : (max ?? 0);
  return room > Math.max(...ticks.map(Math.abs)) / 2;
}

/** Whether zero is at the same height on both axes. Returns true if fixed ends or intervals prevent this. */
function isZeroShared({ layout: { valueAxes, series } }: DrawnPlot): boolean {
  const custom = valueAxes.filter(({ options }) => options.autoTickInterval === false);
  const standing = valueAxes.filter((_, index) =>
    series.some(({ yAxis, type }) => yAxis === index && type.hasColumns),
  );
  const [first, second] = standing;
  const fixed = valueAxes.filter(isFixed);
  if (!first || !second || custom.length + fixed.length > 1) return true;
  if (!fixed.every(leavesRoom)) return true;
  return Math.abs(zeroOf(first) - zeroOf(second)) < 1e-6;
}

test("random charts show all values, with round ticks and a shared zero line", () => {
  const faults: unknown[] = [];
  for (let index = 0; index < CHARTS; index++) {
    const chart = randomChart();
    const plot = draw(chart);
    const axes = plot.layout.valueAxes.filter(({ visible }) => visible);
    const found = {
      lost: lostValues(plot),
      empty: emptyAxes(plot),
      uneven: axes.filter((axis) => !hasRoundTicks(axis)).map(({ ticks }) => ticks),
      alike: axes
        .filter(({ tickLabels }) => new Set(tickLabels).size < tickLabels.length)
        .map(({ tickLabels }) => tickLabels),
      isZeroShared: isZeroShared(plot),
      isDrawn: !/NaN|Infinity/.test(JSON.stringify(plot.shapes)),
    };
    const isFine = {
      lost: [],
      empty: [],
      uneven: [],
      alike: [],
      isZeroShared: true,
      isDrawn: true,
    };
    if (JSON.stringify(found) !== JSON.stringify(isFine))
      faults.push({ found, yAxis: chart.yAxis, series: chart.series });
  }
  expect(faults.slice(0, 3), `${faults.length} charts`).toEqual([]);
});
