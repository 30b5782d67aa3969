import { describe, expect, test } from "vitest";
import { defaultColors } from "../../shared/charts/colors.ts";
import { composeChart } from "../../shared/charts/composeChart.ts";
import { readSeries } from "../../shared/charts/plot/readSeries.ts";
import type { MapOf } from "../../shared/core/readers.ts";
import { loadTexts } from "../../shared/text/texts.ts";
import { readLoginResponse } from "../connection/session/LoginResponse.ts";
import { createSampleHost } from "../widgets/createSampleHost.ts";
import type { MemberReference } from "../widgets/TappedMember.ts";
import { Widget } from "../widgets/Widget.ts";
import type { WidgetHost } from "../widgets/WidgetHost.ts";
import { ChartContent } from "./ChartContent.ts";

const texts = await loadTexts("english");

function open(widget: object, features = {}, more: Partial<WidgetHost> = {}) {
  const host = createSampleHost(texts, features, more);
  const content = new ChartContent(new Widget({ id: 7, ...widget }), host);
  content.resize(400, 300);
  const taps: MemberReference[] = [];
  host.events.on("membertap", (_, member) => taps.push(member));
  const tap = (series: number, index: number) =>
    content.handleTap({ kind: "point", series, index, x: 0, y: 0 }, { x: 0, y: 0 });
  return { host, content, taps, tap };
}

describe("a tap on a point", () => {
  const context = { selectedFirstBy: { keyId: 3, dimId: 1 } };

  test("reports its member, its value, and the steps that drill into it", () => {
    const { taps, tap } = open({
      type: "comparative",
      context,
      chart: {
        xAxis: [
          {
            categories: ["North", "South"],
            categoryMemberPaths: [[], [{ hostCode: "S", description: "South" }]],
          },
        ],
        series: [{ name: "Sales", column: "this_sales", data: [1, { y: 2, description: "2 €" }] }],
      },
    });
    tap(0, 1);
    expect(taps).toEqual([
      {
        name: "South",
        hostCode: "S",
        keyId: 3,
        dimId: 1,
        dataFields: [
          {
            fieldName: "Sales",
            fieldValue: "2 €",
            columnId: "this_sales",
            dateString: "",
            isSelectable: false,
          },
        ],
        drillActions: [{ keyId: 3, dimId: 1, hostCode: "S", memberDescription: "South" }],
      },
    ]);
  });

  test.each([
    ["comparative", "en", 0.1 + 0.2, "0.3 €"],
    ["comparative", "de", 12.345, "12,345 €"],
    ["comparative", "de", { y: 20_000, uncappedY: 1_234_567.5 }, "1.234.567,5 €"],
    ["crosstab", "en", { value: 30, className: "negativeDataPoint" }, "-30 €"],
  ])("formats a value like its label if the server sends no text: %s, %s, %o", (...row) => {
    const [type, locale, point, fieldValue] = row;
    const yAxis = [{ labels: { format: "{value} €" } }];
    const chart = { xAxis: [{}], yAxis, series: [{ data: [point] }] };
    const { taps, tap } = open({ type, chart }, {}, { locale });
    tap(0, 0);
    expect(taps[0]).toMatchObject({ dataFields: [{ fieldValue }] });
  });

  test.each([
    ["{value}%", "40"],
    ["{value} €", "40 €"],
  ])(
    "reports the value of a share without the percent sign of the axis: %s",
    (format, fieldValue) => {
      const yAxis = [{ labels: { format } }];
      const chart = { yAxis, series: [{ stacking: "percent", data: [40] }] };
      const { taps, tap } = open({ type: "comparative", chart });
      tap(0, 0);
      expect(taps[0]).toMatchObject({ dataFields: [{ fieldValue }] });
    },
  );

  test("reports all segments of the bar in an exception chart", () => {
    const series = ["Passed", "Failed"].map((name, index) => ({
      name,
      data: [{ y: index, hostCode: "N" }],
    }));
    const { taps, tap } = open({ type: "dimensionException", chart: { xAxis: [{}], series } });
    tap(1, 0);
    expect(taps[0]).toMatchObject({
      hostCode: "N",
      dataFields: [
        { fieldName: "Passed", isSelectable: true },
        { fieldName: "Failed", isSelectable: true },
      ],
    });
  });

  test("reports all members to which the point belongs, if the server sends them", () => {
    const memberTooltipInfo = [
      { keyDimName: "Region", memberText: "North" },
      { keyDimName: "Store", memberText: "<Bremen>", hostCode: "B1" },
    ];
    const { taps, tap } = open({
      type: "comparative",
      chart: {
        series: [
          { name: "Sales", data: [{ y: 2, memberTooltipInfo, isHostCodePersistent: false }] },
        ],
      },
    });
    tap(0, 0);
    expect(taps[0]).toMatchObject({
      name: "",
      dataFields: [
        { fieldName: "Region", fieldValue: "North" },
        { fieldName: "Store", fieldValue: "<Bremen>" },
        { fieldName: "Internal ID", fieldValue: "B1" },
        { fieldName: "Sales", fieldValue: "2" },
      ],
    });
  });

  test("reports the date in a chart over time", () => {
    const point = { x: 5, y: 2, dateString: "May", dateStringDataIndex: "5" };
    const chart = { series: [{ name: "Furniture", hostCode: "F", data: [point] }] };
    for (const type of ["shareTrend", "comparativeTimeSeries"]) {
      const { tap, taps } = open({ type, chart });
      tap(0, 0);
      expect(taps[0]).toMatchObject({
        name: "Furniture",
        hostCode: "F",
        dataFields: [{ fieldName: "May", fieldValue: "2" }],
      });
    }
    const tooltipDataMap = {
      5: [{ key: "Passed", value: "4 of 5", seriesId: "passed", canSpawn: true }],
    };
    const exceptions = open({ type: "exceptionTimeSeries", chart: { ...chart, tooltipDataMap } });
    exceptions.tap(0, 0);
    expect(exceptions.taps[0]).toMatchObject({
      name: "May",
      dataFields: [
        {
          fieldName: "Passed",
          fieldValue: "4 of 5",
          rowId: "5",
          columnId: "passed",
          isSelectable: true,
        },
      ],
    });
  });

  test("does nothing on the total, unless a member has that name", () => {
    const data = [1, { y: 2, hostCode: "T" }, { y: 3 }];
    const xAxis = [{ categories: ["North", "Total", "Total"] }];
    const { taps, tap } = open({ type: "comparative", chart: { xAxis, series: [{ data }] } });
    for (const index of data.keys()) tap(0, index);
    expect(taps.map(({ name, hostCode }) => [name, hostCode])).toEqual([
      ["North", undefined],
      ["Total", "T"],
    ]);
  });

  test("does nothing in a waterfall chart", () => {
    const { taps, tap } = open({ type: "waterfall", chart: { series: [{ data: [1] }] } });
    tap(0, 0);
    expect(taps).toEqual([]);
  });
});

describe("a tap on a name on the axis", () => {
  const stores = {
    categories: ["North", "Others"],
    categoryMemberPaths: [[{ hostCode: "N" }], []],
  };
  const chart = { xAxis: [stores], series: [{ name: "Sales", hostCode: "X", data: [1, 2] }] };

  test("reports the member, unless the name stands for several", () => {
    const { content, taps } = open({ type: "comparative", chart });
    for (const index of [0, 1])
      content.handleTap({ kind: "member", index, x: 0, y: 0 }, { x: 0, y: 0 });
    expect(taps).toMatchObject([
      { name: "North", hostCode: "N", dataFields: [], drillActions: [{ hostCode: "N" }] },
    ]);
  });
});

describe("a drag over dates", () => {
  const days = Array.from({ length: 12 }, (_, x) => ({ x, y: x, dateString: `day ${x}` }));
  // Servers may sort points by value instead of date.
  const data = days.toReversed();
  const chart = { xAxis: [{ type: "datetime" }], series: [{ hostCode: "A", data }, { data }] };
  const bandsOf = (content: ChartContent) =>
    content.drawingInput?.options.xAxis?.[0]?.plotBands ?? [];

  test("marks the dates, and a tap on the mark offers to remove it", async () => {
    const { host, content } = open({ type: "trend", chart });
    let reports = 0;
    host.events.on("dateselection", () => reports++);
    content.selectDatesOrArea({ min: 3.4, max: 9.2 });
    expect(host.dateRanges.forWidget(7)).toMatchObject([{ xMinDate: "day 4", xMaxDate: "day 9" }]);
    expect(bandsOf(content)).toMatchObject([{ from: 3.4, to: 9.2, isTappable: true }]);
    const hostCodes = () => host.parameters.getWidgetParameter(7, "selectedMembersForDateRange");
    expect(hostCodes()).toEqual([{ hostCode: "A" }]);

    const [band] = bandsOf(content);
    if (!band) throw new Error("Nothing was marked.");
    content.handleTap({ kind: "band", band }, { x: 0, y: 0 });
    expect(host.messages.box).toMatchObject({
      title: "day 4-day 9",
      message: "Remove selected plot band?",
    });
    host.messages.closeBox("yes");
    await Promise.resolve();
    await Promise.resolve();
    await Promise.resolve();
    expect([bandsOf(content), hostCodes(), reports]).toEqual([[], null, 2]);
  });

  test.each([
    ["between two points", "trend", {}, { min: 3.2, max: 3.8 }, {}],
    ["without the permission", "trend", { rangeSelectionAllowed: false }, { min: 1, max: 9 }, {}],
    ["in a chart of members", "comparative", {}, { min: 1, max: 9 }, {}],
    ["offline", "trend", {}, { min: 1, max: 9 }, { isOffline: true }],
    [
      "while something else is selected in the dashboard",
      "trend",
      {},
      { min: 1, max: 9 },
      { disabledActions: { chartSelection: true } },
    ],
  ] as const)("marks nothing %s", (_, type, features, range, more) => {
    const { host, content } = open({ type, chart }, features, more);
    // If dates can't be selected, a drag must not draw a band.
    if (type !== "trend" || range.min === 1) expect(content.chartOptions.chart?.zoomType).toBe("");
    content.selectDatesOrArea(range);
    expect(host.dateRanges.all).toEqual([]);
  });
});

describe("the legend", () => {
  const chart = {
    legend: { reversed: true },
    series: [{ name: "A" }, { name: "B", color: "#abcdef" }],
  };

  test("hides a series until the widget gets other data", () => {
    const { content } = open({ type: "trend", chart });
    content.toggleSeriesVisibility(1);
    expect(content.legend).toMatchObject([
      { name: "B", color: "#abcdef", isHidden: true },
      { name: "A", color: "#5179D6", isHidden: false },
    ]);
    content.widget.chart = { ...chart };
    expect(content.hiddenPoints.size).toBe(0);
  });

  test("shows a series that the server has hidden at the first tap", () => {
    const { content } = open({
      type: "trend",
      chart: { series: [{ name: "A", visible: false, data: [1, 2] }] },
    });
    expect(content.legend).toMatchObject([{ isHidden: true }]);
    content.toggleSeriesVisibility(0);
    expect(content.legend).toMatchObject([{ isHidden: false }]);
    const { drawingInput } = content;
    if (!drawingInput) throw new Error("There is nothing to draw.");
    expect(readSeries(drawingInput.options, drawingInput.hidden)).toMatchObject([
      { visible: true },
    ]);
  });

  test("has an entry for each point if the chart requires it", () => {
    const data = [1, { y: 2, name: "Second", color: "#abcdef" }];
    const points = {
      plotOptions: { series: { legendType: "point" } },
      xAxis: [{ categories: ["First", "Other"] }],
      series: [{ data }],
    };
    const { content } = open({ type: "comparative", chart: points });
    content.toggleSeriesVisibility(0, 1);
    expect(content.legend).toMatchObject([
      { name: "First", color: "#5179D6", isHidden: false },
      { name: "Second", color: "#abcdef", isHidden: true },
    ]);
    content.toggleSeriesVisibility(0, 1);
    expect(content.legend.map(({ isHidden }) => isHidden)).toEqual([false, false]);
  });

  test("shows the darkest colour of a gradient", () => {
    const radialGradient = { cx: 0.5, cy: 0.5, r: 1 };
    const stops = [
      [0, "#ffffff"],
      [1, "#123456"],
    ];
    const series = [{ color: { radialGradient, stops } }];
    const { content } = open({ type: "trend", chart: { series } });
    expect(content.legend[0]?.color).toBe("#123456");
  });

  test("shows both colours of a series with highlight colours", () => {
    const coloredRanges = { red: { customColor: "#800000" } };
    const { content } = open({
      type: "trend",
      chart: { series: [{ useHighlightColors: true, coloredRanges }] },
    });
    expect(content.legend[0]?.highlightColors).toEqual({ red: "#800000", green: "#07BC19" });
  });

  test.each([
    ["waterfall", {}],
    ["trend", { hideLegend: true }],
  ])("is missing in a %s with %o", (type, properties) => {
    expect(open({ type, properties, chart }).content.legend).toEqual([]);
  });
});

test.each([
  ["a pie without values", "mix", { type: "pie", data: [0, null] }, true],
  ["a pie with one value", "mix", { type: "pie", data: [0, { y: 2 }] }, false],
  ["columns of zero", "comparative", { data: [0] }, false],
  ["columns without values", "comparative", { data: [null, { y: null }] }, true],
  ["a gauge without a point", "gauge", { data: [] }, true],
  ["a gauge without a value", "gauge", { data: [{ y: null, dataLabelString: "" }] }, true],
  ["a gauge with the value 0", "gauge", { data: [0] }, false],
  ["a tree map", "crosstab", { type: "treemap", data: [{ value: 3 }] }, false],
])("finds out whether there is data: %s", (_, type, series, isEmpty) => {
  const { content } = open({ type, title: "Sales", chart: { series: [series] } });
  expect(content.isEmpty).toBe(isEmpty);
  expect(content.accessibleName === "Sales: No Data Available").toBe(isEmpty);
  // A hidden series still counts as data.
  content.toggleSeriesVisibility(0);
  expect(content.isEmpty).toBe(isEmpty);
});

type Size = ChartContent["size"];
interface Look {
  readonly type?: string;
  readonly room?: Size;
  readonly chart?: object;
  readonly isGrouped?: boolean;
  /** How many members have a value. By default, all. */
  readonly valueCount?: number;
}

const SCREEN = { width: 1330, height: 750 };
const WIDE = { width: 1900, height: 700 };
const AXES: MapOf<object> = { scattergram: {}, trend: { type: "datetime" } };
const isLabelled = { dataLabels: { enabled: true } };

test.each([
  ["six regions in a cell", 6, 1, { room: { width: 330, height: 220 } }, false],
  ["six regions on a phone", 6, 1, { room: { width: 350, height: 600 } }, false],
  ["six regions on a whole screen", 6, 1, {}, true],
  ["25 stores on a whole screen", 25, 1, {}, true],
  ["25 stores that just fit", 25, 1, { room: { width: 990, height: 490 } }, false],
  ["one value on a small tablet", 1, 1, { type: "gauge", room: { width: 990, height: 490 } }, true],
  ["ten stores with ten stacked segments", 10, 10, { stacking: "normal" }, true],
  ["20 stores with ten stacked segments", 20, 10, { stacking: "normal" }, true],
  ["ten stores with ten bars each", 10, 10, { chart: { inverted: true } }, true],
  ["25 stores on a wide screen", 25, 2, { type: "dimensionException", room: WIDE }, true],
  ["ten stores in groups", 10, 1, { isGrouped: true }, true],
  ["six regions with figures of two years", 6, 2, isLabelled, true],
  ["20 stores with their figures", 20, 1, isLabelled, false],
  ["25 stores, of which five have figures", 25, 1, { ...isLabelled, valueCount: 5 }, false],
  ["two years of months with their figures", 24, 1, { ...isLabelled, type: "trend" }, false],
  ["60 points with their names", 60, 1, { ...isLabelled, type: "scattergram" }, false],
  ["14 stacks with their figures", 14, 3, { ...isLabelled, stacking: "normal" }, false],
] as const)(
  "only enlarges a chart if all names and figures stay visible: %s",
  (_, count, parts, look, grows) => {
    const { type = "comparative", room = SCREEN, ...more } = { ...look } as Look;
    const { chart, isGrouped, valueCount, ...series } = more;
    const categories = Array.from({ length: count }, (_, index) => `Rotterdam North ${index}`);
    const groupedCategories = isGrouped
      ? { categories: [{ name: "Benelux", categories }] }
      : undefined;
    const point = { y: 7, description: "€16.58M" };
    const data = categories.slice(0, valueCount).map(() => point);
    const { content } = open({
      type,
      chart: {
        chart,
        xAxis: [AXES[type] ?? { categories, groupedCategories }],
        yAxis: [{}],
        series: Array.from({ length: parts }, () => ({ ...series, data })),
      },
    });
    content.resize(room.width, room.height);
    expect(content.enlargementFactor > 1.1).toBe(grows);
    const measure = (text: string) => text.length * 6;
    const input = { options: {}, ...content.drawingInput, measure };
    const countIn = (size: Size) => {
      const { shapes } = composeChart({ ...input, ...size });
      return JSON.stringify(shapes).match(/"text":"(Rott|€)/g)?.length;
    };
    expect(countIn(content.size)).toBe(countIn(room));
  },
);

test("the colours come from the palette that the widget names, or from the first one", () => {
  const chartColorPalettes = ["a", 2].map((paletteId) => ({
    paletteId,
    colors: [`#${paletteId}`],
  }));
  const answer = readLoginResponse({ instanceId: "i", chartColorPalettes });
  const host = { ...createSampleHost(texts), colorPalettes: answer?.chartColorPalettes ?? [] };
  const colorsOf = (selectedChartPalette: string | number) => {
    const properties = { selectedChartPalette };
    const widget = new Widget({ id: 1, type: "trend", chart: {}, properties });
    return new ChartContent(widget, host).chartOptions.colors;
  };
  expect([2, "2", "A"].map(colorsOf)).toEqual([["#2"], ["#2"], ["#a"]]);
});

test("without palettes, the colours come from the server's style settings, or are the default ones", () => {
  const colorsWith = (seriesColors: readonly string[]) =>
    open({ type: "trend", chart: {} }, {}, { seriesColors }).content.chartOptions.colors;
  expect(colorsWith(["#123456"])).toEqual(["#123456"]);
  expect(colorsWith([])).toBe(defaultColors);
});

test("accepts null instead of lists, and years as names", () => {
  const { content } = open({
    type: "comparative",
    chart: {
      widgetInfo: { paging: null },
      xAxis: [{ categories: [2025, 2026], dateTimeLabelFormats: null }],
      yAxis: null,
      series: [{ name: "Sales", data: [1, 2] }, { name: "Plan", type: null, data: null }, null],
    },
  });
  const { options } = content.drawingInput ?? {};
  expect(options?.xAxis?.[0]?.categories).toEqual(["2025", "2026"]);
  const measure = (text: string) => text.length * 5;
  expect(() =>
    composeChart({ options: options ?? {}, width: 80, height: 300, measure }),
  ).not.toThrow();
  expect(content.legend.map(({ name }) => name)).toEqual(["Sales", "Plan"]);
});
