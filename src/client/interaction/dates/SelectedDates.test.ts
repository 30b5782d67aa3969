import { expect, onTestFinished, test, vi } from "vitest";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
import { toPointRecord } from "../../chart-widgets/chartMembers.ts";
import { openSample, waitForAnswers, widgetOf } from "../../dashboard/dashboardFixture.ts";
import { WidgetCard } from "../widget/WidgetCard.ts";
import { readComparisonTable } from "./readComparisonTable.ts";

const AT = { x: 0, y: 0 };
const TREND = 2;
const SHARES = 8;

/** Opens a dashboard with two charts of twelve months. */
async function openCharts() {
  const { app, server, dashboard } = await openSample("Sales Overview");
  await dashboard.reloadFailedWidget(widgetOf(dashboard, SHARES));
  const chartOf = (id: number) => dashboard.contentOf(widgetOf(dashboard, id), ChartContent);
  const pointsOf = (id: number) =>
    (chartOf(id).chartOptions.series?.[0]?.data ?? []).map(toPointRecord);
  const mark = (id: number, first: number, last: number) => {
    const points = pointsOf(id);
    chartOf(id).selectDatesOrArea({ min: points[first]?.x ?? 0, max: points[last]?.x ?? 0 });
  };
  const lastUpdate = () => server.requestsFor("dashboard/update").at(-1)?.fields ?? {};
  const { selectedDates } = dashboard.interaction;
  return { app, server, dashboard, dates: selectedDates, chartOf, pointsOf, mark, lastUpdate };
}

test("dates selected on two charts are compared on a page, and are still selected afterwards", async () => {
  const { dashboard, dates, lastUpdate, mark, pointsOf } = await openCharts();
  const { interaction, layout } = dashboard;
  mark(TREND, 0, 1);
  mark(TREND, 4, 6);
  mark(SHARES, 2, 2);
  expect(interaction.selection).toMatchObject({ countText: "Selected (3)" });
  expect(dashboard.disabledActions).toEqual({
    drilling: true,
    search: true,
    dateChange: true,
    gridView: true,
  });

  await dates.requestComparison();
  expect(JSON.parse(String(lastUpdate().widgetIds)).toSorted()).toEqual([TREND, SHARES]);
  expect(interaction.visiblePage).toBe("selectedDateRanges");
  expect(dates.comparedWidgets.map(({ id }) => id).toSorted()).toEqual([TREND, SHARES]);
  const { fields, headers, rows } = readComparisonTable(widgetOf(dashboard, TREND).rangeGrid ?? {});
  expect(headers.map((line) => line.map(({ text }) => text))).toEqual([
    ["1 Jan 2026 -\n28 Feb 2026", "1 May 2026 -\n31 Jul 2026"],
    ["59 days", "92 days"],
  ]);
  const figures = fields.map((field) => String(rows[0]?.record[field]).replaceAll(",", ""));
  const sales = pointsOf(TREND).map(({ y }) => y ?? 0);
  const add = (from: number, to: number) => sales.slice(from, to).reduce((sum, y) => sum + y, 0);
  expect(Number(figures[0]) / add(0, 2)).toBeCloseTo(1, 5);
  expect(Number(figures[1]) / add(4, 7)).toBeCloseTo(1, 5);

  dates.closeComparison();
  layout.maximizeWidget(widgetOf(dashboard, TREND));
  layout.restoreNormalSize();
  expect([interaction.visiblePage, interaction.selection?.count]).toEqual(["dashboardView", 3]);
  interaction.selection?.clear();
  expect([interaction.selection, dates.comparedWidgets, dashboard.disabledActions]).toEqual([
    undefined,
    [],
    {},
  ]);
  await dashboard.update(widgetOf(dashboard, TREND));
  expect(dates.comparedWidgets).toEqual([]);
});

test("after a failed comparison, the dates are still selected, and one without figures shows a message", async () => {
  const { app, dashboard, dates, mark, server } = await openCharts();
  mark(TREND, 0, 1);
  server.fail("dashboard/update", { status: 500, body: { errorMessage: "Busy" } });
  await dates.requestComparison();
  expect([dashboard.interaction.visiblePage, dates.count]).toEqual(["dashboardView", 1]);
  app.messages.closeBox();

  const rangeGrid = { message: "No dates", records: [] };
  const body = { widgets: [{ id: TREND, rangeGrid }] };
  server.fail("dashboard/update", { status: 200, body });
  await dates.requestComparison();
  expect(dates.comparedWidgets).toEqual([widgetOf(dashboard, TREND)]);
});

test("removing the last selected dates also removes the comparison", async () => {
  const { app, chartOf, dashboard, dates, mark } = await openCharts();
  mark(TREND, 0, 1);
  await dates.requestComparison();
  dates.closeComparison();
  const [band] = chartOf(TREND).drawingInput?.options.xAxis?.[0]?.plotBands ?? [];
  const id = band?.id ?? dashboard.dateRanges.all[0]?.id ?? "";
  chartOf(TREND).handleTap({ kind: "band", band: { from: 0, to: 0, id } }, AT);
  await waitForAnswers();
  app.messages.closeBox("yes");
  await waitForAnswers();
  expect([dashboard.interaction.selection, dates.comparedWidgets]).toEqual([undefined, []]);
  expect(dashboard.parameters.getWidgetParameter(TREND, "selectedDateRanges")).toBeNull();
});

test("the back button closes the comparison, then clears the selection, then leaves the dashboard", async () => {
  const { app, dates, dashboard, mark } = await openCharts();
  const { interaction } = dashboard;
  const address = app.routes.route;
  mark(TREND, 0, 1);
  await dates.requestComparison();
  const goBack = async () => {
    app.device.page.back();
    await waitForAnswers();
    return [app.routes.route === address, interaction.visiblePage, interaction.selection?.count];
  };
  expect(await goBack()).toEqual([true, "dashboardView", 1]);
  interaction.openWidgetCard(widgetOf(dashboard, TREND), AT);
  expect(await goBack()).toEqual([true, "dashboardView", 1]);
  expect(interaction.findOpenCard(WidgetCard)).toBeUndefined();
  expect(await goBack()).toEqual([true, "dashboardView", undefined]);
  expect(app.dashboards.current).toBe(dashboard);
  await goBack();
  expect(app.dashboards.current).toBeUndefined();
});

test("the comparison doesn't open if the user clears the selection while it is loading", async () => {
  const { dashboard, dates, mark } = await openCharts();
  mark(TREND, 0, 1);
  const pendingRequest = dates.requestComparison();
  dashboard.interaction.selection?.clear();
  await pendingRequest;
  expect([dashboard.interaction.visiblePage, dates.comparedWidgets]).toEqual(["dashboardView", []]);
  expect(dashboard.parameters.getWidgetParameter(TREND, "selectedDateRanges")).toBeNull();
});

test("opening another address closes the comparison and the dashboard", async () => {
  const { app, dates, mark } = await openCharts();
  mark(TREND, 0, 1);
  await dates.requestComparison();
  app.device.page.push(null, "#settings");
  app.device.page.moved.fireEvent("moved");
  await waitForAnswers();
  expect([app.pages.shown, app.dashboards.current]).toEqual(["settingsTab", undefined]);
});

test("after returning to the dashboard, the user can open the last comparison again", async () => {
  const { app, dates, mark } = await openCharts();
  mark(TREND, 0, 1);
  mark(SHARES, 0, 1);
  await dates.requestComparison();
  app.routes.go("home");
  await waitForAnswers();
  app.pages.goBack();
  await waitForAnswers();
  const { interaction } = app.dashboards.current ?? {};
  expect([interaction?.visiblePage, interaction?.selection]).toEqual(["dashboardView", undefined]);
  expect(interaction?.selectedDates.comparedWidgets.map(({ id }) => id)).toEqual([TREND]);
  interaction?.selectedDates.openComparison();
  await waitForAnswers();
  expect(interaction?.selectedDates.comparedWidgets.map(({ id }) => id).toSorted()).toEqual([
    TREND,
    SHARES,
  ]);
});

test("the comparison shows figures beside their own names, and in the order of the headers", () => {
  const headerMap = { a: { text: "Ghent" }, b: { text: "Lille" }, c: { text: "Metz" } };
  const headerTrees = Object.keys(headerMap).map((id) => ({ id }));
  // The grids of widgets show these headers only with `renderHeaders`. The comparison always does.
  const rows = { headerTrees, headerMap };
  const table = readComparisonTable({
    columns: [],
    rows,
    records: [{ rowId: "c" }, { rowId: "a" }],
  });
  expect(table.rows.map(({ header, record }) => [header, record.rowId])).toEqual([
    ["Ghent", "a"],
    ["Lille", "b"],
    ["Metz", "c"],
  ]);
});

const header = (children: unknown) => ({
  columns: {
    headerTrees: [{ id: "a", children }, { id: "b" }],
    headerMap: { a: { text: "1 May-3 May" }, b: { text: "2026-05-01" }, c: { text: "Sales" } },
  },
  records: [{}],
});

test.each([
  ["above one column is split into two lines", [{ id: "c" }], "1 May-\n3 May"],
  ["above two columns stays on one line", [{ id: "c" }, { id: "c" }], "1 May-3 May"],
  ["without columns below it stays on one line", undefined, "1 May-3 May"],
])("a date range %s", (_, children, expected) => {
  const [line = []] = readComparisonTable(header(children)).headers;
  expect(line.map(({ text }) => text)).toEqual([expected, "2026-05-01"]);
});

test("on the next day, all compared widgets get new figures, even if they are hidden in the dashboard", async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-31T12:00:00") });
  onTestFinished(() => void vi.useRealTimers());
  const { app, dashboard, dates, mark } = await openCharts();
  for (const id of [TREND, SHARES]) mark(id, 0, 1);
  await dates.requestComparison();
  vi.setSystemTime(Date.now() + 24 * 3_600_000);
  app.device.lifecycle.fireEvent("pause");
  app.device.lifecycle.fireEvent("resume");
  await expect.poll(() => dashboard.hasFiguresOfEarlierDay).toBe(false);
  await waitForAnswers();
  expect(dates.comparedWidgets.map((widget) => [widget.id, dashboard.isOutdated(widget)])).toEqual([
    [TREND, false],
    [SHARES, false],
  ]);
});
