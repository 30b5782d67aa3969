import { describe, expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { createSampleHost } from "../../widgets/createSampleHost.ts";
import type { TappedMember } from "../../widgets/TappedMember.ts";
import { Widget } from "../../widgets/Widget.ts";
import { ChartContent } from "../ChartContent.ts";
import { readPointDescription } from "./readPointDescription.ts";

const texts = await loadTexts("english");

function open(chart: object, features: Record<string, boolean> = {}, properties: object = {}) {
  const host = createSampleHost(texts, features);
  const widget = new Widget({ id: 7, type: "scattergram", chart, properties });
  const content = new ChartContent(widget, host);
  content.resize(400, 300);
  return { host, content };
}

const points = {
  chart: { type: "scatter" },
  xAxis: [{}],
  yAxis: [{}],
  series: [{ data: [[1, 2]] }],
};

test.each([
  [{}, 45],
  [{ hideXAxis: true }, 25],
  [{ hideXAxis: true, hideYAxis: true }, 5],
])("with %o, there are %i px below the plot", (properties, marginBottom) => {
  expect(open(points, {}, properties).content.chartOptions.chart).toMatchObject({ marginBottom });
  const chart = { ...points, widgetInfo: properties };
  expect(open(chart).content.chartOptions.chart).toMatchObject({ marginBottom });
});

describe("a box around the points of a scattergram", () => {
  const box = { min: 1, max: 2, across: { min: 3, max: 4 } };

  test.each([
    [true, true, "xy", [{ xMin: 1, xMax: 2, yMin: 3, yMax: 4 }]],
    [true, false, "", []],
    [false, true, "", []],
  ])("is only reported if the server has both features: %s, %s", (...given) => {
    const [rangeSelectionAllowed, allowScattergramRubberband, zoomType, expected] = given;
    const features = { rangeSelectionAllowed, allowScattergramRubberband };
    const { host, content } = open(points, features);
    const areas: object[] = [];
    host.events.on("areaselection", (_, area) => areas.push(area));
    content.selectDatesOrArea(box);
    expect(areas).toEqual(expected);
    expect(content.chartOptions.chart?.zoomType).toBe(zoomType);
  });
});

test.each([
  ["no text", undefined, []],
  ["a host code", "S-1", [["Internal ID", "S-1"]]],
  [
    "all lines",
    "S:1<br />Bremen<br />Store<br />Sales: 1:2<br />Margin: 3%",
    [
      ["Internal ID", "S:1"],
      ["Description", "Bremen"],
      ["Sales", "1:2"],
      ["Margin", "3%"],
    ],
  ],
  [
    "only figures",
    "Sales: 1<br>Margin: 3%",
    [
      ["Sales", "1"],
      ["Margin", "3%"],
    ],
  ],
])("reads the description of a point with %s", (_, description, expected) => {
  const fields = readPointDescription(description, texts, "S:1");
  expect(fields.map(({ fieldName, fieldValue }) => [fieldName, fieldValue])).toEqual(expected);
});

test("a tap on a point reports its member and its figures", () => {
  const point = { x: 1, y: 2, name: "Bremen", hostCode: "S-1", description: "S-1" };
  const { host, content } = open({ ...points, series: [{ data: [point] }] });
  const taps: TappedMember[] = [];
  host.events.on("membertap", (_, member) => taps.push(member));
  content.handleTap({ kind: "point", series: 0, index: 0, x: 0, y: 0 }, { x: 0, y: 0 });
  expect(taps).toMatchObject([
    { name: "Bremen", hostCode: "S-1", dataFields: [{ fieldValue: "S-1" }], drillActions: [] },
  ]);
});

test.each([
  ["a list", [3, 4]],
  ["an object", { x: 3, y: 4, name: "Bremen", hostCode: "S-1", description: "S-1" }],
])("two lines cross at a point while its panel is open (sent as %s)", (_, point) => {
  const { host, content } = open({ ...points, series: [{ data: [[1, 2], point] }] });
  const linesOf = () => {
    const { xAxis, yAxis } = content.drawingInput?.options ?? {};
    return [xAxis, yAxis].map((axes) => axes?.[0]?.plotLines?.at(-1)?.value);
  };
  host.events.on("membertap", (_widget, member) => {
    content.memberWithOpenPanel = member;
  });
  content.handleTap({ kind: "point", series: 0, index: 1, x: 0, y: 0 }, { x: 0, y: 0 });
  expect(linesOf()).toEqual([3, 4]);
  content.memberWithOpenPanel = undefined;
  expect(linesOf()).not.toContain(4);
});
