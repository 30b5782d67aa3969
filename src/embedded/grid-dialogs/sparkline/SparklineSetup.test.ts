import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { openGrid } from "../../host/viewerFixture.ts";
import { SparklineSetup } from "./SparklineSetup.ts";
import { ANALYSIS_TYPE, RESOLUTION } from "./sparklineOptions.ts";

afterEach(() => vi.unstubAllGlobals());

const TREND = "trend_this_1";

async function openSetup(dataIndex = "this_1") {
  const grid = await openGrid("Sales Overview", "Best-Selling Products", DATA_SET.strict);
  const target = { widgetId: grid.widgetId, dashboardSid: grid.sid, dataIndex };
  const optionsOf = (column: string) =>
    grid.widget.swapGrid.columns.headerMap[column]?.sparkLineOptions;
  const open = (column = dataIndex) => new SparklineSetup(target, optionsOf(column));
  const readTrend = (): [string, number][] => JSON.parse(grid.read(TREND)[0] ?? "null");
  return { grid, open, dialog: open(), readTrend };
}

test("saving adds a column with the trend of a measure, and the dialog opens with its options again", async () => {
  const { grid, open, dialog, readTrend } = await openSetup();
  dialog.changeOptions({ sparklineSeriesType: "area", strokeColor: "#336699" });
  expect(await dialog.save()).toBe(true);
  const points = readTrend();
  expect(points.map(([name]) => name)).toHaveLength(12);
  expect(points[0]?.[0]).toBe("Jan 2026");
  expect(Math.max(...points.map(([, value]) => value))).toBe(100);
  expect(grid.widget.swapGrid.columns.headerMap[TREND]).toMatchObject({
    hasSparkChart: true,
    sparkLineOptions: { sparklineSeriesType: "area", strokeColor: "#336699" },
  });

  for (const column of ["this_1", TREND]) expect(open(column).options).toEqual(dialog.options);
  const weekly = open();
  weekly.changeOptions({ resolution: RESOLUTION.weekly });
  await weekly.save();
  expect(readTrend().length).toBeGreaterThan(50);
  const byMember = open();
  byMember.changeOptions({ analysisType: ANALYSIS_TYPE.groupBy, pageSize: 3 });
  await byMember.save();
  const members = readTrend();
  expect(members).toHaveLength(3);
  expect(members.map(([name]) => name)).toContain("Benelux");
});

test("a line width with a decimal comma is saved with a decimal point", async () => {
  const { grid, dialog } = await openSetup();
  dialog.changeOptions({ strokeWidth: "1,5" });
  await dialog.save();
  const { sparkLineOptions } = grid.widget.swapGrid.columns.headerMap[TREND] ?? {};
  expect(sparkLineOptions).toMatchObject({ strokeWidth: "1.5" });
});

test("missing options have the defaults for the type of the trend", () => {
  const target = { widgetId: 1, dashboardSid: "", dataIndex: "a" };
  const setup = new SparklineSetup(target, { labelOptions: { color: "#112233" }, strokeWidth: 2 });
  expect(setup.options).toMatchObject({
    resolution: 0,
    periodTableId: 0,
    strokeWidth: "2",
    valueAxisDomain: [0, 100],
    labelOptions: { enabled: false, color: "#112233", placement: "top" },
  });
  setup.changeLabelOptions({ color: "#445566" });
  setup.changeOptions({ analysisType: ANALYSIS_TYPE.groupBy });
  expect(setup.isTimeSeries).toBe(false);
  // The options for periods are kept, in case the user switches back.
  expect(setup.options).toMatchObject({ resolution: 0, labelOptions: { placement: "top" } });
  const { options } = new SparklineSetup(target, { analysisType: ANALYSIS_TYPE.groupBy });
  expect(options).toMatchObject({ groupBy: {}, pageSize: 10 });
  expect(options.resolution).toBeUndefined();
});

test("options that the dialog doesn't show are saved unchanged", async () => {
  const { grid } = await openSetup();
  const labelOptions = { enabled: true, color: "#112233", labelFormatter: "{value}", offset: [1] };
  const options = { dashStyle: "dot", valueAxisDomain: [null, 50], labelOptions };
  const target = { widgetId: grid.widgetId, dashboardSid: grid.sid, dataIndex: "this_1" };
  const setup = new SparklineSetup(target, options);
  setup.changeLabelOptions({ color: "#445566" });
  grid.server.fail("viewer/api/dashboards/*/widgets/*/columns/*/sparkline", { status: 404 });
  expect(await setup.save()).toBe(false);
  expect(setup.exchange).toMatchObject({ message: "Not offered", isLoading: false });
  expect(grid.server.requests.at(-1)?.json).toMatchObject({
    ...options,
    labelOptions: { ...labelOptions, color: "#445566" },
  });
});

test.each([
  ["5, 50", [5, 50], true],
  ["5,", [5, 0], true],
  ["０，５０", [0, 50], true],
  ["", [0], true],
  ["5,x", [5, Number.NaN], false],
  // The comma is meant to separate thousands. But if it separated the ends of the range, the axis would end
  // at 1.
  ["0,1,000", [0, 1, 0], false],
  // An empty end means that the figures determine this end of the axis. It stays empty.
  [",60", [null, 60], true, [null, 50]],
])(
  "%j is read as the range of the axis, or reported as invalid",
  async (text, domain, isValid, valueAxisDomain?: unknown) => {
    const target = { widgetId: 1, dashboardSid: "", dataIndex: "a" };
    const setup = new SparklineSetup(target, { valueAxisDomain });
    setup.setAxisRange(text);
    expect(setup).toMatchObject({ axisRangeText: text, isAxisRangeValid: isValid });
    expect(setup.options.valueAxisDomain).toEqual(domain);
    if (!isValid) expect(await setup.save()).toBe(false);
  },
);

test.each([
  ["173", 173],
  ["", 0],
  ["a17", 17],
  ["１２", 12],
])("%j is read as the id of a period table", (text, periodTableId) => {
  const target = { widgetId: 1, dashboardSid: "", dataIndex: "a" };
  const setup = new SparklineSetup(target, { periodTableId: 17 });
  setup.setPeriodTableId(text);
  expect(setup.options.periodTableId).toBe(periodTableId);
});

test("if the server refuses the options, the user sees the reason, and can correct them", async () => {
  const { dialog, grid } = await openSetup();
  dialog.changeOptions({ resolution: RESOLUTION.period, periodTableId: 7 });
  expect(await dialog.save()).toBe(false);
  expect(dialog.exchange.message).toBe("There is no period table 7.");
  dialog.changeOptions({ periodTableId: 1 });
  expect(await dialog.save()).toBe(true);
  expect(JSON.parse(grid.read(TREND)[0] ?? "")).toHaveLength(4);
});
