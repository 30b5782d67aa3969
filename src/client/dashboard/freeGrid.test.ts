import { expect, test } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { GridLayout } from "../layouts/grid/GridLayout.ts";
import type { Dashboard } from "./Dashboard.ts";
import {
  chart,
  dashboard,
  freeGrid,
  otherDashboard,
  startDashboards,
  waitForAnswers,
  widgetOf,
} from "./dashboardFixture.ts";

function gridOf({ layout }: Dashboard): GridLayout {
  if (layout instanceof GridLayout) return layout;
  throw new Error("The dashboard has no free grid.");
}
const idsOf = (widgets: readonly { id: number }[]) => widgets.map(({ id }) => id);
const answer = (...ids: number[]) => ({ sid: "s1", widgets: ids.map((id) => chart(id)) });

test("the widgets of a tab are loaded together when the tab is first opened", async () => {
  const { open, prepare, updates } = await startDashboards();
  const sales = await open(freeGrid());
  const grid = gridOf(sales);
  expect(idsOf(grid.visibleWidgets)).toEqual([1, 3]);
  prepare("update", answer(4, 5));
  grid.selectTab(widgetOf(sales, 2), 1);
  await waitForAnswers();
  grid.selectTab(widgetOf(sales, 2), 0);
  grid.selectTab(widgetOf(sales, 2), 1);
  await waitForAnswers();
  expect(updates().map(({ widgetIds }) => widgetIds)).toEqual(["[4,5]"]);
  expect(idsOf(grid.visibleWidgets)).toEqual([1, 4, 5]);
});

test("if the server can't calculate one widget of a tab, the others are still loaded", async () => {
  const { open, prepare, updates } = await startDashboards();
  const sales = await open(freeGrid());
  const refusal = { errorMessage: "No such cube" };
  prepare("update", refusal, answer(4), refusal);
  gridOf(sales).selectTab(widgetOf(sales, 2), 1);
  await waitForAnswers();
  expect(updates()).toHaveLength(3);
  expect(widgetOf(sales, 4).isLoaded).toBe(true);
  expect(sales.loadStateOf(widgetOf(sales, 5))).toEqual({ failure: "No such cube" });
});

test("a widget in a tab can fill the page, and still does so when the user returns", async () => {
  const { app, device, open, prepare } = await startDashboards();
  const sales = await open(freeGrid());
  prepare("update", answer(5));
  sales.layout.maximizeWidget(widgetOf(sales, 5));
  await waitForAnswers();
  expect(idsOf(sales.layout.pageFillingWidgets)).toEqual([2, 5]);
  expect(idsOf(sales.layout.visibleWidgets)).toEqual([5]);
  await open(otherDashboard());

  prepare("update", freeGrid(), answer(5));
  device.page.back();
  await waitForAnswers();
  const { current = sales } = app.dashboards;
  expect(current).not.toBe(sales);
  expect(idsOf(current.layout.pageFillingWidgets)).toEqual([2, 5]);
  prepare("update", answer(1, 4));
  current.layout.restoreNormalSize();
  await waitForAnswers();
  expect(idsOf(current.layout.visibleWidgets)).toEqual([1, 4, 5]);
});

test("a widget that is hidden on phones is only loaded and shown on wider pages", async () => {
  const { open, prepare, updates } = await startDashboards();
  const hidden = { isLoaded: false, properties: { hideForPhone: true } };
  const sales = await open(freeGrid({ widgets: [chart(1), chart(6, hidden)] }));
  gridOf(sales).updateWidth(390);
  expect(idsOf(sales.layout.widgets)).toEqual([1]);
  expect(updates()).toEqual([]);
  prepare("update", answer(6));
  gridOf(sales).updateWidth(1024);
  await waitForAnswers();
  expect(idsOf(sales.layout.visibleWidgets)).toEqual([1, 6]);
  expect(updates()).toHaveLength(1);
});

test.each([
  ["its only widget, even if that is hidden on phones", {}, [1, 3]],
  ["nothing if the tab widget is hidden on phones", { hideForPhone: true }, [1]],
])("on a phone, a tab shows %s", async (_, more, visible) => {
  const { open, prepare, updates } = await startDashboards({ isPhone: true });
  const tabWidget = chart(2, {
    type: "tabWidget",
    properties: { singleWidget: true, ...more },
    tabs: [{ widgets: [{ widgetId: 3, title: "Stock" }] }],
  });
  const inTab = chart(3, { isLoaded: false, properties: { hideForPhone: true } });
  prepare("update", answer(3));
  const sales = await open(freeGrid({ widgets: [chart(1), tabWidget, inTab] }));
  await waitForAnswers();
  expect(idsOf(sales.layout.visibleWidgets)).toEqual(visible);
  expect(updates()).toHaveLength(visible.length - 1);
});

test("the same widgets can be arranged in another layout without loading them again", async () => {
  const { open, updates } = await startDashboards();
  const sales = await open(freeGrid({ widgets: [1, 2, 3, 4].map((id) => chart(id)) }));
  const before = sales.layout;
  const { widgets, ...description } = dashboard({ name: "Slots" });
  sales.changeLayout(description);
  expect(sales.title).toBe("Slots");
  expect(idsOf(sales.layout.visibleWidgets)).toEqual([1, 4]);
  expect(before.widgets).toContain(sales.layout.visibleWidgets[0]);
  sales.layout.maximizeWidget(widgetOf(sales, 4));
  expect(sales.widgetStates).toContainEqual(expect.objectContaining({ id: 4, isMaximized: true }));
  expect(updates()).toEqual([]);
});

test.each([
  ["no position", { properties: { mode: "chart" } }],
  ["no properties", { properties: null }],
  ["another type and no position", { type: "trend", properties: { mode: "chart" } }],
])("a widget keeps its position if an answer contains %s", async (_, more) => {
  const { open, prepare } = await startDashboards();
  const sales = await open(freeGrid());
  const placeNow = () => gridOf(sales).placementOf(widgetOf(sales, 5)).positions;
  const before = placeNow();
  expect(before).toHaveLength(2);
  prepare("update", { sid: "s1", widgets: [chart(5, more)] });
  await sales.update(undefined);
  expect(widgetOf(sales, 5).isLoaded).toBe(true);
  expect(placeNow()).toEqual(before);
});

test("the back button first restores an enlarged widget, and then leaves the dashboard", async () => {
  const { app, device, open, prepare } = await startDashboards();
  const sales = await open(freeGrid());
  prepare("update", answer(1, 3));
  sales.layout.maximizeWidget(widgetOf(sales, 1));
  device.page.back();
  await waitForAnswers();
  expect([app.dashboards.current, idsOf(sales.layout.pageFillingWidgets)]).toEqual([sales, []]);
  device.page.back();
  await waitForAnswers();
  expect(app.dashboards.current).toBeUndefined();
});

test("in a free grid, older servers are asked for widgets that they have not sent", async () => {
  const { open, prepare, updates } = await startDashboards({ dataSet: DATA_SET.older });
  prepare("update", answer(4, 5));
  const sales = await open(freeGrid());
  gridOf(sales).selectTab(widgetOf(sales, 2), 1);
  await waitForAnswers();
  expect(updates().map(({ widgetIds }) => widgetIds)).toEqual(["[4,5]"]);
  expect(widgetOf(sales, 5).isLoaded).toBe(true);
});

test("on a phone, the widget in a link fills the page, and the others appear when it is restored", async () => {
  const { app, prepare } = await startDashboards({ isPhone: true });
  prepare("update", freeGrid(), answer(5));
  const link = encodeURIComponent(JSON.stringify({ id: freeGrid().id, showWidget: 5 }));
  await app.dashboards.showDashboard(link);
  const { layout } = app.dashboards.current as Dashboard;
  expect(idsOf(layout.visibleWidgets)).toEqual([5]);
  layout.restoreNormalSize();
  expect(idsOf(layout.visibleWidgets)).toEqual([1, 4, 5]);
});
