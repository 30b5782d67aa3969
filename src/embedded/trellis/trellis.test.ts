import { afterEach, expect, test, vi } from "vitest";
import type { JsonObject } from "../../shared/core/json.ts";
import type { ChartView } from "../host/hostPage.ts";
import { CellChart } from "./CellChart.ts";
import { createGridTemplate } from "./createGridTemplate.ts";
import { readTrellisSettings } from "./readTrellisSettings.ts";
import { TaskQueue } from "./TaskQueue.ts";
import { createTrellisCells } from "./trellisCells.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const chart = (name: string) => ({
  name,
  // The height of a separate chart, which the server may send.
  chart: { height: 400 },
  yAxis: [{ title: { text: "Sales" } }, { title: { text: "Units" } }],
  xAxis: [{ scrollbar: { enabled: true } }],
});

const config = {
  enableSharedLegend: true,
  allYAxisLabelsSame: true,
  trellisSetup: { rows: 2, columns: 3 },
  trellisStyling: { showBorder: true, spacing: 4 },
};

const trellisChart = {
  trellisChartConfig: config,
  trellisAxisManagement: { hasLeftAxis: true, leftYAxisLabel: "Sales", leftYAxisIndex: 0 },
  trellisMatrix: [
    [null, chart("b"), chart("c")],
    [chart("d"), {}, chart("f")],
  ],
  trellisMetadataMatrix: [[{}, { title: " B " }, { title: 2026 }]],
};

const layOut = (data: JsonObject, properties: JsonObject = {}) => {
  const settings = readTrellisSettings(data, properties);
  return {
    ...createTrellisCells(data, settings, "trendchart"),
    ...createGridTemplate(settings),
    settings,
  };
};

test("empty cells stay empty, and each row shows its axis labels and its title once", () => {
  const before = structuredClone(trellisChart);
  const { cells, labels, columns, rows } = layOut(trellisChart);
  expect(columns).toBe("min-content repeat(3, 1fr)");
  expect(rows).toBe("repeat(2, minmax(calc(50% - 16px), calc(50% - 16px))) min-content");
  expect(
    cells.map(({ gridRow, gridCol, title, chartConfig: { name, yAxis } }) => [
      name,
      gridRow,
      gridCol,
      title,
      (yAxis as { labels?: { enabled: boolean } }[])[0]?.labels?.enabled,
    ]),
  ).toEqual([
    ["b", 1, 3, "B", true],
    ["c", 1, 4, "2026", false],
    ["d", 2, 2, "", true],
    ["f", 2, 4, "", false],
  ]);
  expect(labels).toEqual(
    [1, 2].map((gridRow) => ({ gridRow, gridCol: 1, side: "left", text: "Sales" })),
  );
  expect(trellisChart).toEqual(before);
});

test.each([
  ["inverted charts", { isChartInverted: true }, {}],
  ["hidden value axes", { hideYAxis: true }, {}],
  ["too many value axes", {}, { hasTooManyYAxis: true }],
])("value axes are not shared, and keep their titles: %s", (_, properties, management) => {
  const trellisAxisManagement = { ...trellisChart.trellisAxisManagement, ...management };
  const { cells, labels, columns } = layOut({ ...trellisChart, trellisAxisManagement }, properties);
  expect(columns).toBe("repeat(3, 1fr)");
  expect(labels).toEqual([]);
  expect(cells[0]?.chartConfig.yAxis).toMatchObject([{ title: { text: "Sales" } }, {}]);
});

test.each([
  ["no axis", undefined],
  ["a single axis", { title: { text: "Sales" } }],
])("value axes are not changed if the server doesn't send a list: %s", (_, yAxis) => {
  const { cells } = layOut({ trellisMatrix: [[{ name: "a", yAxis }]] });
  expect(cells[0]?.chartConfig.yAxis).toEqual(yAxis);
});

test("if each chart has its own legend, there is more space between the charts", () => {
  expect(layOut(trellisChart).settings.spacing).toBe(4);
  const trellisChartConfig = { ...config, enableSharedLegend: false };
  const { settings } = layOut(trellisChart, { trellisChartConfig });
  expect(settings).toMatchObject({ spacing: 7, hasOwnLegends: true, hasSharedLegend: false });
});

test("a chart is created again for its first new data and for another height, and otherwise redrawn", () => {
  vi.useFakeTimers();
  const log: string[] = [];
  let height = 100;
  const createChartView = (_: string, { chartData }: { chartData: object }): ChartView => ({
    chartData,
    chartConfig: chartData,
    drawChart: (data) => {
      const { name, chart: frame } = data as ReturnType<typeof chart>;
      log.push(`draw ${name} ${frame.height}`);
    },
    updateLayout: () => log.push("fit"),
    destroy: () => log.push("destroy"),
  });
  vi.stubGlobal("WebViewer", { createChartView });
  const settings = { type: "trendchart", element: {} as Element, widgetRecord: {} as never };
  const cell = new CellChart({ ...settings, measureHeight: () => height }, new TaskQueue());
  const after = (change: () => void) => {
    log.length = 0;
    change();
    vi.runAllTimers();
    return [...log];
  };
  expect(after(() => cell.showData(chart("a")))).toEqual(["draw a 100"]);
  expect(after(() => cell.showData(chart("b")))).toEqual(["destroy", "draw b 100"]);
  expect(after(() => cell.showData(chart("c")))).toEqual(["draw c 100"]);
  expect(after(() => cell.scheduleDraw())).toEqual(["fit"]);
  height = 0;
  expect(after(() => cell.showData(chart("d")))).toEqual([]);
  height = 80;
  expect(after(() => cell.scheduleDraw())).toEqual(["destroy", "draw d 80"]);
  const leave = () => {
    cell.showData(chart("e"));
    cell.destroy();
  };
  expect(after(leave)).toEqual(["destroy"]);
});
