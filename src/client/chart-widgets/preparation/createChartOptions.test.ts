import { describe, expect, test } from "vitest";
import type { WidgetProperties } from "../../widgets/WidgetProperties.ts";
import { readWidgetChart } from "../readWidgetChart.ts";
import type { WidgetChart, WidgetSeries } from "../WidgetChart.ts";
import { findChartKind } from "./chartKinds.ts";
import { createChartOptions } from "./createChartOptions.ts";

const colors = ["#111111", "#222222"];

function prepare(type: string, chart: WidgetChart, properties: WidgetProperties = {}): WidgetChart {
  const kind = findChartKind(type);
  if (!kind) throw new Error(`There is no chart for ${type}.`);
  return createChartOptions(chart, {
    kind,
    properties,
    widgetInfo: { isChartInverted: chart.chart?.inverted },
    canSelectByDrag: true,
    width: 400,
    height: 200,
    colors,
  });
}

test("values of the server override those of the chart's kind, and these override inherited ones", () => {
  const { series, xAxis, yAxis, chart } = prepare("Trend", {
    chart: { spacing: [1, 2, 3, 4] },
    xAxis: [{ type: "datetime" }],
    yAxis: [{ lineWidth: 2 }],
    series: [{ data: [1] }, { type: "column", data: [2] }],
  });
  expect(series?.map(({ type }) => type)).toEqual(["area", "column"]);
  expect(series?.[0]?.marker).toEqual({ enabled: false });
  expect(yAxis?.[0]).toMatchObject({ lineWidth: 2, scaleAtZero: true, gridLineWidth: 0 });
  expect(xAxis?.[0]?.type).toBe("datetime");
  expect(chart).toMatchObject({ spacing: [1, 2, 3, 4], zoomType: "x" });
  expect(findChartKind("grid")).toBeUndefined();
});

describe("columns on an axis with fixed ends", () => {
  const dataLabels = { enabled: true };
  const axis = { min: -50, max: 100, autoMin: false, autoMax: false };
  const chart = (data: readonly WidgetSeries[], inverted = false) =>
    ({ chart: { inverted }, xAxis: [{}], yAxis: [axis], series: data }) satisfies WidgetChart;
  const valuesOf = ({ series }: WidgetChart) =>
    series?.[0]?.data?.map((point) =>
      typeof point === "object" && point && "y" in point ? point.y : point,
    );

  test("are cut off at the end of the axis, so that their labels stay inside", () => {
    const serverChart = chart([
      { yAxis: 0, dataLabels, data: [{ y: 130, description: "130" }, 20, { y: -80 }] },
    ]);
    const prepared = prepare("comparative", serverChart);
    expect(valuesOf(prepared)).toEqual([100, 20, -50]);
    expect(prepared.series?.[0]?.data?.[0]).toMatchObject({ description: "130", originalY: 130 });
    expect(prepared.chart?.marginTop).toBe(12);
    expect(serverChart.series?.[0]?.data?.[0]).toEqual({ y: 130, description: "130" });
    const plain = prepare("comparative", chart([{ yAxis: 0, dataLabels, data: [130] }]));
    expect(plain.series?.[0]?.data?.[0]).toMatchObject({ uncappedY: 130 });
  });

  test("get their original values back on a longer axis", () => {
    const data = [{ y: 100, originalY: 130 }];
    const wide = { ...chart([{ yAxis: 0, dataLabels, data }]), yAxis: [{ ...axis, max: 200 }] };
    expect(valuesOf(prepare("comparative", wide))).toEqual([130]);
  });

  test.each([
    ["if they are horizontal", chart([{ yAxis: 0, dataLabels, data: [130] }], true)],
    ["without labels", chart([{ yAxis: 0, data: [130] }])],
    ["without the index of their axis", chart([{ dataLabels, data: [130] }])],
    [
      "if they are stacked in percent",
      chart([{ yAxis: 0, dataLabels, stacking: "percent", data: [130] }]),
    ],
    [
      "if all series are stacked in percent",
      {
        ...chart([{ yAxis: 0, dataLabels, data: [130] }]),
        plotOptions: { series: { stacking: "percent" } },
      },
    ],
  ])("keep their values %s", (_, given) => {
    expect(valuesOf(prepare("comparative", given))).toEqual([130]);
  });
});

test("value axes may omit zero if two of them have fixed ranges, but not if only one has", () => {
  const fixed = { autoMax: false, max: 10 };
  const atZero = (yAxis: WidgetChart["yAxis"]) =>
    prepare("comparative", { yAxis: yAxis ?? [], series: [{}] }).yAxis?.map(
      ({ scaleAtZero }) => scaleAtZero,
    );
  expect(atZero([fixed, fixed])).toEqual([false, false]);
  expect(atZero([fixed, {}])).toEqual([true, true]);
});

test.each([
  ["trend", { dynamicAxisScaling: true, chartSeriesType: "line" }, {}, false],
  ["trend", { dynamicAxisScaling: true, chartSeriesType: "area" }, {}, true],
  [
    "trend",
    { dynamicAxisScaling: true, chartSeriesType: "line" },
    { canUseDynamicScaling: false },
    true,
  ],
  [
    "shareTrend",
    { dynamicAxisScaling: true, chartSeriesType: "line", showPercent: true },
    {},
    true,
  ],
])("the axis of a %s with %o and %o includes zero: %s", (type, properties, chart, expected) => {
  const prepared = prepare(type, { yAxis: [{}], series: [{}], ...chart }, properties);
  expect(prepared.yAxis?.[0]?.scaleAtZero).toBe(expected);
});

test("markers are drawn as an invisible line with markers", () => {
  const series = [{ type: "marker", markerType: "TriangleDown" }];
  expect(prepare("comparative", { series }).series?.[0]).toMatchObject({
    type: "line",
    lineWidth: 0,
    marker: { enabled: true, symbol: "triangledown", radius: 4 },
  });
});

test("the bars of an exception chart are ordered by colour, in upper or lower case", () => {
  const series = ["#66CC66", "#ef2f41", "#A3E0A3", "#f5828d"].map((color) => ({ color }));
  expect(prepare("dimensionException", { series }).series?.map(({ index }) => index)).toEqual([
    1, 0, 3, 2,
  ]);
});

test("an area is translucent if the designer has chosen its colour", () => {
  const series = [
    { color: "#123456" },
    { color: "#5179d6" },
    { color: "#123456", useHighlightColors: true },
  ];
  const fills = prepare("trend", { series }).series?.map(({ fillColor }) => fillColor);
  expect(fills).toEqual(["rgba(18,52,86,0.3)", undefined, undefined]);
});

test("the last of several measures is drawn behind the others, unless it is a line", () => {
  const { series } = prepare("mmtrend", { series: [{}, {}] });
  expect(series?.[1]).toMatchObject({ zIndex: 0, fillColor: "rgba(34,34,34,0.3)" });
  const { series: mixed } = prepare("mmtrend", { series: [{ type: "column" }, { type: "line" }] });
  expect(mixed?.[1]?.zIndex).toBeUndefined();
});

test("the last step of a waterfall is the sum, and the axis of shares ends at 100", () => {
  expect(prepare("waterfall", { series: [{ data: [1, 2] }] }).series?.[0]?.data).toEqual([
    1,
    { y: 2, isSum: true },
  ]);
  const shares = prepare("sharetrend", { yAxis: [{}], series: [{ stacking: "percent" }] });
  expect(shares.yAxis?.[0]?.ceiling).toBe(100);
});

test("accepts a single item instead of a list, and ignores null", () => {
  const chart = readWidgetChart({
    xAxis: { type: "datetime", plotLines: null, plotBands: [null, { from: 1, to: 2 }] },
    yAxis: null,
    plotOptions: { series: null },
    legend: null,
    series: [null, "a", { name: "b" }],
  });
  expect(chart).toEqual({
    xAxis: [{ type: "datetime", plotBands: [{ from: 1, to: 2 }] }],
    plotOptions: {},
    series: [{ name: "b" }],
  });
});
