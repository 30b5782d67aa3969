import { describe, expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { createSampleHost } from "../../widgets/createSampleHost.ts";
import type { TappedMember } from "../../widgets/TappedMember.ts";
import { Widget } from "../../widgets/Widget.ts";
import { ChartContent } from "../ChartContent.ts";
import { toPointRecord } from "../chartMembers.ts";

const texts = await loadTexts("english");
const selectedFirstBy = { keyId: 1, dimId: 4, name: "Region" };
const crossBy = { keyId: 2, name: "Department" };

function open(chart: object, properties: object = {}) {
  const host = createSampleHost(texts);
  const context = { selectedFirstBy, crossBy };
  const widget = new Widget({ id: 7, type: "crossTab", context, chart, properties });
  const content = new ChartContent(widget, host);
  content.resize(400, 300);
  const taps: TappedMember[] = [];
  host.events.on("membertap", (_, member) => taps.push(member));
  const tap = (index: number, series = 0) =>
    content.handleTap({ kind: "point", series, index, x: 0, y: 0 }, { x: 0, y: 0 });
  const legend = () => content.legend.map(({ name, isHidden }) => (isHidden ? `-${name}` : name));
  const toggle = (name: string) => {
    const entry = content.legend.find((one) => one.name === name);
    if (entry) content.toggleSeriesVisibility(entry.series, entry.point);
  };
  return { widget, content, taps, tap, legend, toggle };
}

const names = ["North", "Garden", "Bath", "South", "Garden"];
const cells = [
  { id: "N", hostCode: "N", value: 5, x: 0 },
  { id: "N/G", hostCode: "珈", parent: "N", value: 3, x: 1, description: "3 €" },
  { id: "N/B", hostCode: "B", parent: "N", value: 2, x: 2 },
  { id: "S", hostCode: "S", value: 4, x: 3 },
  { id: "S/G", hostCode: "珈", parent: "S", value: 4, x: 4 },
].map((cell) => ({ ...cell, name: names[cell.x] }));
const treeMap = { xAxis: [{ names }], series: [{ type: "treemap", data: cells }] };

const columns = {
  xAxis: [
    {
      categories: ["North", "South"],
      categoryEncodedHostCodes: ["Tg==", "Uw=="],
      categoryOffSets: [20, 21],
    },
  ],
  series: ["Garden", "Bath"].map((name) => ({
    type: "column",
    name,
    hostCode: name[0],
    data: ["N", "S"].map((hostCode) => ({ y: 1, hostCode })),
  })),
};

describe("a tap on a cross tab", () => {
  const outer = { keyDim: selectedFirstBy, encodedHostCode: "Tg==", memberDescription: "North" };

  test("reports one step for an outer cell, and two for an inner one", () => {
    const { tap, taps } = open(treeMap, { chartSeriesType: "treemap" });
    tap(0);
    tap(1);
    expect(taps[0]).toMatchObject({
      name: "North",
      hostCode: "N",
      keyId: 1,
      drillActions: [outer],
    });
    expect(taps[1]).toEqual({
      name: "Garden",
      hostCode: "珈",
      keyId: 2,
      dataFields: [{ fieldName: "", fieldValue: "3 €" }],
      drillActions: [
        outer,
        {
          keyDim: crossBy,
          // Host codes may contain any character. This is "珈" in base64.
          encodedHostCode: "54+I",
          memberDescription: "Garden",
          isCrossBy: true,
        },
      ],
    });
  });

  test("reports the members of the column and the segment, or only that of the tapped name", () => {
    const { content, tap, taps } = open(columns, { chartSeriesType: "column" });
    tap(0, 1);
    content.handleTap({ kind: "member", index: 1, x: 0, y: 0 }, { x: 0, y: 0 });
    const inner = { keyDim: crossBy, encodedHostCode: "Qg==", isCrossBy: true };
    expect(taps).toMatchObject([
      { name: "North", hostCode: "N", drillActions: [outer, inner] },
      {
        name: "South",
        hostCode: "S",
        drillActions: [{ encodedHostCode: "Uw==", memberDescription: "South", index: 21 }],
      },
    ]);
  });
});

test("a search opens the member of the first group-by, not another one with the same code", () => {
  const data = cells.map((cell) => ({ ...cell, ...(cell.parent && { hostCode: "S" }) }));
  const { content, taps } = open(
    { ...treeMap, series: [{ type: "treemap", data }] },
    { chartSeriesType: "treemap" },
  );
  expect(content.tapMember("S", { x: 0, y: 0 })).toBe(true);
  expect(taps.map(({ name }) => name)).toEqual(["South"]);
});

describe("the legend of a cross tab", () => {
  test("lists each member once, and hides an outer cell together with its last inner cell", () => {
    const { legend, toggle } = open(treeMap, { chartSeriesType: "stripes" });
    expect(legend()).toEqual(["North", "South", "Garden", "Bath"]);
    toggle("Garden");
    expect(legend()).toEqual(["North", "-South", "-Garden", "Bath"]);
    toggle("Bath");
    expect(legend()).toEqual(["-North", "-South", "-Garden", "-Bath"]);
    toggle("North");
    expect(legend()).toEqual(["North", "-South", "Garden", "Bath"]);
    toggle("Garden");
    toggle("Garden");
    expect(legend()).toEqual(["North", "South", "Garden", "Bath"]);
  });

  test("only shows the colour of a member if all of its cells have it", () => {
    const { content } = open(treeMap, { chartSeriesType: "treemap" });
    const colors = Object.fromEntries(content.legend.map(({ name, color }) => [name, color]));
    // Cells have the colour of the region around them. Only Garden is in two regions, so its entry is grey.
    expect(colors.Bath).toBe(colors.North);
    expect([colors.North, colors.South]).not.toContain(colors.Garden);
  });

  test("lists the series of columns, or the members of the first group-by if the server requires it", () => {
    const form = { chartSeriesType: "column" };
    expect(open(columns, form).legend()).toEqual(["Garden", "Bath"]);
    const series = columns.series.map((one) => ({ ...one, isFirstByLegend: true }));
    const byPoint = open({ ...columns, series }, form);
    byPoint.toggle("South");
    expect(byPoint.legend()).toEqual(["North", "-South"]);
    expect([...byPoint.content.hiddenPoints.values()]).toEqual([new Set([1]), new Set([1])]);
    const xAxis = columns.xAxis.map((axis) => ({ ...axis, categories: ["North", "North"] }));
    const namesakes = open({ ...columns, series, xAxis }, form);
    expect(namesakes.legend()).toEqual(["North", "North"]);
    namesakes.toggle("North");
    expect(namesakes.legend()).toEqual(["-North", "North"]);
    const [first, ...others] = series;
    const hidden = open({ ...columns, series: [{ ...first, visible: false }, ...others] }, form);
    hidden.toggle("South");
    expect([...hidden.content.hiddenPoints.values()]).toEqual([new Set([0, 1]), new Set([1])]);
  });

  test("is replaced by the colour scale, and both can be hidden", () => {
    const chart = { ...treeMap, colorAxis: { stops: ["red", "white", "green"] } };
    const { content } = open(chart, { chartSeriesType: "treemap" });
    expect(content.legend).toEqual([]);
    expect(content.chartOptions.legend?.enabled).toBe(true);
    const widgetInfo = { hideLegend: true };
    for (const { content } of [open(chart, widgetInfo), open({ ...chart, widgetInfo })])
      expect(content.chartOptions.legend?.enabled).toBe(false);
    expect(open({ ...treeMap, widgetInfo }).content.legend).toEqual([]);
  });
});

test("the colour of a cell with a negative value depends on the value, not on the cell's size", () => {
  const data = cells.map((cell, index) =>
    index === 1 ? { ...cell, className: "negativeDataPoint" } : cell,
  );
  const colorAxis = { stops: ["white", "blue"] };
  const chart = { ...treeMap, colorAxis, series: [{ type: "treemap", data }] };
  const { content } = open(chart, { chartSeriesType: "treemap" });
  const colored = content.chartOptions.series?.[0]?.data?.map(
    (cell) => toPointRecord(cell).colorValue,
  );
  expect(colored).toEqual([undefined, -3, 2, undefined, 4]);
});

test("each answer can change the chart type of a cross tab", () => {
  const { widget, content } = open(treeMap, { chartSeriesType: "stripes" });
  expect(content.chartOptions.series?.[0]?.layoutAlgorithm).toBe("stripes");
  widget.properties = { chartSeriesType: "column" };
  widget.chart = columns;
  expect(content.chartOptions).toMatchObject({
    xAxis: [{ scrollbar: { enabled: true } }],
    plotOptions: { series: { legendType: "series" } },
  });
  widget.properties = { chartSeriesType: "treemap" };
  widget.chart = treeMap;
  expect(content.chartOptions.series?.[0]?.layoutAlgorithm).toBe("squarified");
  expect(content.chartOptions.plotOptions?.series?.legendType).toBe("point");
});
