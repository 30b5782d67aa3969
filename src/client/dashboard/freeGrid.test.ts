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

test("the widgets of a tab are fetched together when it is first shown", async () => {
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

test("a widget that the server can't work out does not keep the others of its tab", async () => {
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

test("a widget in a tab fills the page, and going back finds it so", async () => {
  const { app, device, open, prepare } = await startDashboards();
  const sales = await open(freeGrid());
  prepare("update", answer(5));
  sales.layout.fillPage(widgetOf(sales, 5));
  await waitForAnswers();
  expect(idsOf(sales.layout.filling)).toEqual([2, 5]);
  expect(idsOf(sales.layout.visibleWidgets)).toEqual([5]);
  await open(otherDashboard());

  prepare("update", freeGrid(), answer(5));
  device.page.back();
  await waitForAnswers();
  const { current = sales } = app.dashboards;
  expect(current).not.toBe(sales);
  expect(idsOf(current.layout.filling)).toEqual([2, 5]);
  prepare("update", answer(1, 4));
  current.layout.restore();
  await waitForAnswers();
  expect(idsOf(current.layout.visibleWidgets)).toEqual([1, 4, 5]);
});

test("what is of no use on a phone shows on wider pages only, and is fetched there", async () => {
  const { open, prepare, updates } = await startDashboards();
  const hidden = { isLoaded: false, properties: { hideForPhone: true } };
  const sales = await open(freeGrid({ widgets: [chart(1), chart(6, hidden)] }));
  gridOf(sales).resize(390);
  expect(idsOf(sales.layout.widgets)).toEqual([1]);
  expect(updates()).toEqual([]);
  prepare("update", answer(6));
  gridOf(sales).resize(1024);
  await waitForAnswers();
  expect(idsOf(sales.layout.visibleWidgets)).toEqual([1, 6]);
  expect(updates()).toHaveLength(1);
});

test.each([
  ["its only widget", {}, [1, 3]],
  ["nothing where the whole tab widget is left out", { hideForPhone: true }, [1]],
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

test("another description lays out the same widgets anew", async () => {
  const { open, updates } = await startDashboards();
  const sales = await open(freeGrid({ widgets: [1, 2, 3, 4].map((id) => chart(id)) }));
  const before = sales.layout;
  const { widgets, ...description } = dashboard({ name: "Slots" });
  sales.changeLayout(description);
  expect(sales.title).toBe("Slots");
  expect(idsOf(sales.layout.visibleWidgets)).toEqual([1, 4]);
  expect(before.widgets).toContain(sales.layout.visibleWidgets[0]);
  sales.layout.fillPage(widgetOf(sales, 4));
  expect(sales.widgetStates).toContainEqual(expect.objectContaining({ id: 4, isMaximized: true }));
  expect(updates()).toEqual([]);
});

test.each([
  ["no place", { properties: { mode: "chart" } }],
  ["no properties", { properties: null }],
  ["another type without a place", { type: "trend", properties: { mode: "chart" } }],
])("a widget stays where it stands when an answer brings %s", async (_, more) => {
  const { open, prepare } = await startDashboards();
  const sales = await open(freeGrid());
  const placeNow = () => gridOf(sales).placementOf(widgetOf(sales, 5)).cells;
  const before = placeNow();
  expect(before).toHaveLength(2);
  prepare("update", { sid: "s1", widgets: [chart(5, more)] });
  await sales.update(undefined);
  expect(widgetOf(sales, 5).isLoaded).toBe(true);
  expect(placeNow()).toEqual(before);
});

test("back makes a widget small again that was made to fill the page, then leaves", async () => {
  const { app, device, open, prepare } = await startDashboards();
  const sales = await open(freeGrid());
  prepare("update", answer(1, 3));
  sales.layout.fillPage(widgetOf(sales, 1));
  device.page.back();
  await waitForAnswers();
  expect([app.dashboards.current, idsOf(sales.layout.filling)]).toEqual([sales, []]);
  device.page.back();
  await waitForAnswers();
  expect(app.dashboards.current).toBeUndefined();
});

test("a server of the older kind is asked for what it has left out", async () => {
  const { open, prepare, updates } = await startDashboards({ dataSet: DATA_SET.older });
  prepare("update", answer(4, 5));
  const sales = await open(freeGrid());
  gridOf(sales).selectTab(widgetOf(sales, 2), 1);
  await waitForAnswers();
  expect(updates().map(({ widgetIds }) => widgetIds)).toEqual(["[4,5]"]);
  expect(widgetOf(sales, 5).isLoaded).toBe(true);
});

test("on a phone, the widget that a link names has the page to itself, and back leads to the others", async () => {
  const { app, prepare } = await startDashboards({ isPhone: true });
  prepare("update", freeGrid(), answer(5));
  const link = encodeURIComponent(JSON.stringify({ id: freeGrid().id, showWidget: 5 }));
  await app.dashboards.showDashboard(link);
  const { layout } = app.dashboards.current as Dashboard;
  expect(idsOf(layout.visibleWidgets)).toEqual([5]);
  layout.restore();
  expect(idsOf(layout.visibleWidgets)).toEqual([1, 4, 5]);
});
