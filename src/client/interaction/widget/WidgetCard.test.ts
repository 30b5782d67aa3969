import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { SampleServer } from "../../../../sample-server/SampleServer.ts";
import { startClient } from "../../../../tests/startClient.ts";
import type { PanelPage } from "../../../shared/ui/panel/Panel.ts";
import { routeTo } from "../../app/links/Links.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { DashboardReference } from "../../dashboard/DashboardReference.ts";
import {
  chart,
  dashboard as sample,
  startDashboards,
  waitForAnswers,
  widgetOf,
} from "../../dashboard/dashboardFixture.ts";
import { FilterPanel } from "../../filters/FilterPanel.ts";
import { GroupByDialog } from "../../widget-dialogs/groups/GroupByDialog.ts";
import { DateForm } from "./DateForm.ts";
import { WidgetCard } from "./WidgetCard.ts";

const OVERVIEW = { path: "/Published/Sales+Overview" };
const ANCHOR = { x: 0, y: 0 };
/** The id of a chart with a column for each region. The user can change the columns to bars. */
const REGIONS = 1;

async function openOverview(reference: DashboardReference = OVERVIEW, options = {}) {
  const started = await startClient(options);
  const { app, server } = started;
  app.routes.go(routeTo(reference));
  await waitForAnswers();
  const { current } = app.dashboards;
  if (!current) throw new Error("The dashboard did not open.");
  server.forgetRequests();
  return { ...started, dashboard: current, updates: () => updatesOf(server) };
}

const updatesOf = (server: SampleServer) =>
  server.requestsFor("dashboard/update").map(({ fields }) => fields);

function openCard(dashboard: Dashboard, id = REGIONS) {
  const { events, interaction } = dashboard;
  events.fireEvent("widgettap", widgetOf(dashboard, id), ANCHOR);
  const card = interaction.findOpenCard(WidgetCard);
  if (!card) throw new Error("No card opened.");
  return card;
}

const stepsOf = (fields: { readonly widgets?: string } | undefined, id = REGIONS) => {
  const entries: readonly { id: number; [name: string]: unknown }[] = JSON.parse(
    decodeURIComponent(fields?.widgets ?? "[]"),
  );
  return entries.find((entry) => entry.id === id);
};

function choose(card: ReturnType<typeof openCard>, value: string): void {
  const option = card.chartTypePicker?.options.find((each) => each.value === value);
  if (!option) throw new Error(`There is no chart type ${value}.`);
  card.chartTypePicker?.openList();
  card.chartTypePicker?.selectOption(option);
}

test("only one card is open at a time, and it closes with its dashboard", async () => {
  const { app, dashboard } = await openOverview();
  const first = openCard(dashboard);
  const second = openCard(dashboard, 2);
  expect([first.panel.isOpen, second.panel.isOpen]).toEqual([false, true]);
  app.dashboards.closeCurrent();
  expect(dashboard.interaction.findOpenCard(WidgetCard)).toBeUndefined();
});

test("a selected chart type is sent once, and later requests repeat it", async () => {
  const { dashboard, updates } = await openOverview();
  const card = openCard(dashboard);
  choose(card, "column");
  expect(card.panel.isChanged).toBe(false);
  choose(card, "bar");
  expect(card.panel.isChanged).toBe(true);
  await card.panel.dismiss();
  expect(card.panel.isOpen).toBe(false);
  await waitForAnswers();
  const [sent, ...others] = updates();
  expect(others).toEqual([]);
  expect(sent).toMatchObject({ widgetId: "1", subAction: "batchUpdate" });
  expect(JSON.parse(sent?.batchDashboardActionParams ?? "")).toEqual([
    { subAction: "updateProperties", properties: '{"showChartType":"bar"}' },
  ]);

  await dashboard.update(card.widget);
  expect(stepsOf(updates()[1])).toMatchObject({
    downLevels: [{ widgetProperties: '{"showChartType":"bar"}' }],
  });
  expect(openCard(dashboard).chartTypePicker?.selection?.value).toBe("bar");
});

test("a selected chart type is still sent after the server has opened the dashboard again", async () => {
  const { dashboard, server } = await openOverview();
  const card = openCard(dashboard);
  choose(card, "bar");
  const properties = { mode: "chart", showChartType: "bar" };
  const body = { sid: "anew", widgets: [{ id: REGIONS, type: card.widget.type, properties }] };
  server.fail("dashboard/update", { status: 200, body });
  await card.panel.applyAndClose();
  await waitForAnswers();
  expect(dashboard.parameters.getWidgetParameter(REGIONS, "downLevels")).toMatchObject([
    { widgetProperties: '{"showChartType":"bar"}' },
  ]);
});

test.each([
  ["is applied, too", false],
  ["shows a message if the server refuses it", true],
])(
  "if a chart type changes the type of the widget, a change on the next page %s",
  async (_, isRefused) => {
    const { app, dashboard, server, updates } = await openOverview();
    const card = openCard(dashboard);
    choose(card, "bar");
    card.openGroupByEditor();
    const { currentPage } = card.panel;
    if (!(currentPage instanceof GroupByDialog)) throw new Error("The groups did not open.");
    const store = currentPage.listedGroupBys.find(({ displayText }) => displayText === "Store");
    const properties = { mode: "chart", showChartType: "bar" };
    const widgets = [{ id: REGIONS, type: "trend", chart: {}, properties }];
    server.fail("dashboard/update", { status: 200, body: { sid: dashboard.sid, widgets } });
    // This answer doesn't contain the widget, so the client has to request its figures.
    server.fail("dashboard/update", {
      status: isRefused ? 500 : 200,
      body: { sid: dashboard.sid },
    });
    if (store) await currentPage.makeFirstBy(store);
    expect(stepsOf(updates()[1])?.downLevels).toMatchObject([
      { widgetProperties: '{"showChartType":"bar"}' },
      { groupBys: expect.anything() },
    ]);
    expect([card.panel.isOpen, app.messages.box !== undefined]).toEqual([false, isRefused]);
    await waitForAnswers();
    expect(updates()).toHaveLength(isRefused ? 2 : 3);
  },
);

test("a refused chart type isn't sent again", async () => {
  const { app, dashboard, server, updates } = await openOverview();
  const card = openCard(dashboard);
  choose(card, "bar");
  server.fail("dashboard/update", { status: 500 });
  await card.panel.applyAndClose();
  await waitForAnswers();
  expect(app.messages.box).toBeDefined();
  expect(card.widget.properties?.showChartType).toBe("column");
  await dashboard.update(card.widget);
  expect(stepsOf(updates()[1])?.downLevels).toBeUndefined();
});

test("switching between chart and grid requests only what is missing or outdated", async () => {
  const { dashboard, updates } = await openOverview();
  const { widget } = openCard(dashboard);
  const turn = async (mode: "grid" | "chart") => {
    await openCard(dashboard).runMenuItem(mode);
    expect(widget.properties?.mode).toBe(mode);
  };
  await turn("grid");
  expect(updates()).toMatchObject([
    { widgetId: "1", fullWidgetRefresh: "true", includeFilters: "false" },
  ]);
  expect(stepsOf(updates()[0])).toMatchObject({ mode: "grid" });
  await turn("chart");
  await turn("grid");
  expect(updates()).toHaveLength(1);
  await dashboard.update(widget);
  await turn("chart");
  expect(updates()).toHaveLength(3);
});

test("if the server doesn't send whether data is outdated, each switch requests it again", async () => {
  const { dashboard, updates } = await openOverview(OVERVIEW, { dataSet: DATA_SET.strict });
  for (const mode of ["grid", "chart", "grid"] as const) {
    await openCard(dashboard).runMenuItem(mode);
    expect(widgetOf(dashboard, REGIONS).properties?.mode).toBe(mode);
  }
  expect(updates()).toHaveLength(3);
});

test("switching back to a chart on the next day shows the new dates", async () => {
  const server = new SampleServer();
  server.setToday("2026-12-07");
  const { dashboard } = await openOverview(OVERVIEW, { server });
  server.setToday("2026-12-08");
  await openCard(dashboard).runMenuItem("grid");
  await openCard(dashboard).runMenuItem("chart");
  const opened = await openOverview(OVERVIEW, { server });
  const [turned, present] = [dashboard, opened.dashboard].map((each) => widgetOf(each, REGIONS));
  expect(turned?.tooltipData).toEqual(present?.tooltipData);
  expect(turned?.chart?.series).toEqual(present?.chart?.series);
});

test("if the server has sent only the headers of a grid, switching to the grid requests its rows", async () => {
  const { open, updates } = await startDashboards();
  const figures = { chart: {}, swapGrid: { rows: {} }, gridDirty: false };
  await openCard(await open(sample({ widgets: [chart(REGIONS, figures)] }))).runMenuItem("grid");
  expect(updates()).toHaveLength(1);
});

test("a late answer to an earlier request doesn't switch a grid back to its chart", async () => {
  const { dashboard, server, updates } = await openOverview();
  const { widget } = openCard(dashboard);
  await openCard(dashboard).runMenuItem("grid");
  await openCard(dashboard).runMenuItem("chart");
  server.delay("dashboard/update", 100, 1);
  const refresh = dashboard.update(widget);
  await expect.poll(() => updates().length).toBe(2);
  await openCard(dashboard).runMenuItem("grid");
  await refresh;
  expect(widget.properties?.mode).toBe("grid");
});

test("if the server refuses the grid, the widget still shows the chart", async () => {
  const { dashboard, server, updates } = await openOverview();
  const card = openCard(dashboard);
  server.fail("dashboard/update", { status: 500 });
  await card.runMenuItem("grid");
  expect(card.widget.properties?.mode).toBe("chart");
  await dashboard.update(card.widget);
  expect(stepsOf(updates()[1])?.mode).toBeUndefined();
  expect(JSON.parse(updates()[1]?.widgetStates ?? "")[0].mode).toBe("chart");
});

test("a changed chart type is also applied when the user taps a menu item", async () => {
  const { dashboard } = await openOverview();
  const card = openCard(dashboard);
  choose(card, "bar");
  await card.runMenuItem("grid");
  expect(card.widget.properties).toMatchObject({ mode: "grid", showChartType: "bar" });
});

const dateFormOf = (page: PanelPage): DateForm => {
  if (page instanceof DateForm) return page;
  throw new Error("This is not the page for dates.");
};

test("new dates are sent to an older server as days, and change the figures", async () => {
  const { dashboard, server, updates } = await openOverview(undefined, { dataSet: DATA_SET.older });
  const card = openCard(dashboard);
  const dates = card.settings.find(({ name }) => name === "startDate");
  if (!dates) throw new Error("The card shows no dates.");
  card.createEditorOpener(dates)?.();
  const form = dateFormOf(card.panel.currentPage);
  expect(form.dates).toMatchObject({ date1: "2026-01-01", date2: "2026-12-20" });
  // The later day comes first.
  form.setDate("date1", "2026-04-12");
  form.setDate("date2", "2026-03-02");
  const figures = JSON.stringify(card.widget.chart?.series);

  server.fail("dashboard/update", { status: 500 });
  await card.panel.applyAndClose();
  expect([card.panel.isOpen, form.dates.date1]).toEqual([true, "2026-04-12"]);
  await card.panel.applyAndClose();
  expect(card.panel.isOpen).toBe(false);
  expect(stepsOf(updates()[1])).toEqual({
    id: REGIONS,
    thisDateRange: { item1: "2026-03-02T00:00:00", item2: "2026-04-12T00:00:00" },
  });
  expect(JSON.stringify(card.widget.chart?.series)).not.toBe(figures);
  const [line] = openCard(dashboard).settings.filter(({ name }) => name === "startDate");
  expect(line?.value).toBe("2 Mar 2026 - 12 Apr 2026 (42 days)");
});

test("servers with date setups have no page for two date ranges", async () => {
  const { dashboard } = await openOverview();
  const card = openCard(dashboard);
  const changeable = card.settings
    .filter((line) => card.createEditorOpener(line))
    .map(({ name }) => name);
  expect(changeable).toEqual(["groupByBtn", "measuresField", "filtersBtn"]);
});

test.each([
  ["a builder", { isBuilder: true }, {}, true],
  ["an advanced viewer", { isAdvancedViewer: true }, {}, true],
  [
    "an advanced viewer with limits",
    { isAdvancedViewer: true },
    { enableAdvancedViewerLimits: true },
    false,
  ],
  ["any other user", {}, {}, false],
])(
  "checks whether %s can change the filters of a widget",
  async (_, rights, preferences, isAllowed) => {
    const { open } = await startDashboards();
    const tooltipData = { title: "Sales", filters: [] };
    const filters = [{ type: "filterWidget", group: "widget", keyId: 1, name: "Store" }];
    const widgets = [chart(1, { properties: { showFiltersIcon: true }, tooltipData, filters })];
    const current = await open(sample({ widgets, preferences, ...rights }));
    const card = openCard(current);
    const line = card.settings.find(({ name }) => name === "filtersBtn");
    const edit = line && card.createEditorOpener(line);
    edit?.();
    await waitForAnswers();
    expect(
      current.interaction.findOpenCard(FilterPanel)?.editors.map(({ title }) => title),
    ).toEqual(isAllowed ? ["Store"] : undefined);
  },
);

test("an alert is shown on its own widget, and its criteria are loaded only once", async () => {
  const server = new SampleServer();
  const [alert] = server.widgetAlerts;
  const { app, dashboard } = await openOverview(alert, { server });
  const id = Number(alert?.showWidget);
  server.fail("api/rules/formulas", { status: 500 });
  openCard(dashboard, id);
  await waitForAnswers();
  expect(app.messages.box?.message).toBe(app.texts.UNEXPECTED_UNKNOWN_ERROR);
  app.messages.closeBox();
  server.expireSessions();
  openCard(dashboard, id);
  await expect.poll(() => openCard(dashboard, id).alert?.criteria).toBe("Plan reached < 90.0%");
  expect(app.messages.box).toBeUndefined();
  expect(server.requestsFor("api/rules/formulas")).toHaveLength(3);
  expect(openCard(dashboard).alert).toBeUndefined();
});

const modesOf = ({ widgets }: Dashboard) =>
  widgets.map(({ id, properties }) => [id, properties?.mode]);

test("exploring a widget keeps its state, and the back button restores the dashboard", async () => {
  const { app, dashboard, device, server } = await openOverview();
  const card = openCard(dashboard);
  await card.runMenuItem("grid");
  const sort = { item1: "ASCENDING", item2: "member", item3: "dataIndex" };
  await dashboard.update(card.widget, { parameters: { sort } });
  const modes = modesOf(dashboard);
  await openCard(dashboard).runMenuItem("explore");
  await waitForAnswers();
  const explored = app.dashboards.current as Dashboard;
  expect(explored.description.currentMode).toBe("explore");
  const [spawned] = server.requestsFor("dashboard/spawn");
  expect(spawned?.fields).toMatchObject({ widgetId: "1", workspaceFilters: expect.any(String) });
  expect(stepsOf(spawned?.fields)).toMatchObject({ sort, mode: "grid" });
  const exploredCard = openCard(explored);
  expect(exploredCard.menu.items.map(({ id }) => id)).not.toContain("explore");

  device.page.back();
  expect([app.dashboards.current, exploredCard.panel.isOpen]).toEqual([explored, false]);
  device.page.back();
  await waitForAnswers();
  const { current } = app.dashboards;
  expect(current?.description.id).toBe(dashboard.description.id);
  expect(modesOf(current as Dashboard)).toEqual(modes);
});

test("a widget that is drawn by its own script can switch to its grid", async () => {
  const customVisualizationOptions = { showGrid: false, color: "red" };
  const script = { customVisualizationModeEnabled: true, customVisualizationTPL: "draw()" };
  const properties = { mode: "chart", ...script, customVisualizationOptions };
  const { open, prepare, updates } = await startDashboards();
  const dashboard = await open(sample({ widgets: [chart(1, { properties })] }));
  const changed = { ...customVisualizationOptions, showGrid: true };
  const answer = { ...properties, customVisualizationOptions: changed };
  prepare("update", { sid: "s1", widgets: [chart(1, { properties: answer })] });
  await openCard(dashboard).runMenuItem("customviewgrid");
  const [action] = JSON.parse(updates()[0]?.batchDashboardActionParams ?? "[]");
  expect(JSON.parse(action.properties)).toEqual({ customVisualizationOptions: changed });
  expect(openCard(dashboard).menu.items.map(({ id }) => id)).toContain("customview");
});
