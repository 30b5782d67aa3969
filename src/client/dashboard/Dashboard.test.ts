import { expect, test } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import { listLeafHeaders } from "../data-grid/gridData.ts";
import { decodePath } from "../data-grid/rows/memberPaths.ts";
import { GridContent } from "../grid-widgets/GridContent.ts";
import { createFocusMembersStep, createResetSteps } from "../interaction/drill/steps.ts";
import type { Slot } from "../layouts/slots/SlotLayout.ts";
import { Filter } from "../widgets/Filter.ts";
import type { WidgetUpdate } from "../widgets/WidgetHost.ts";
import type { DownLevel } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import {
  chart,
  dashboard,
  freeGrid,
  openSample,
  otherDashboard,
  slotsOf,
  startDashboards,
  unloaded,
  waitForAnswers,
  widgetOf,
} from "./dashboardFixture.ts";

const slotOf = (of: Dashboard, index = 0): Slot => {
  const slot = slotsOf(of).slots[index];
  if (!slot) throw new Error(`There is no slot ${index}.`);
  return slot;
};
const visibleIds = ({ layout }: Dashboard) => layout.visibleWidgets.map(({ id }) => id);

const LATE_MS = 200;

test("a widget is loaded when it becomes visible for the first time, and not again later", async () => {
  const { open, prepare, updates } = await startDashboards();
  const sales = await open();
  prepare("update", { sid: "s1", widgets: [chart(2, { chart: { series: [1] } })] });
  slotsOf(sales).showWidgetInSlot(slotOf(sales), 1);
  expect(sales.loadStateOf(widgetOf(sales, 2))).toBe("loading");
  await waitForAnswers();
  slotsOf(sales).showWidgetInSlot(slotOf(sales), 0);
  slotsOf(sales).showWidgetInSlot(slotOf(sales), 1);
  await waitForAnswers();
  expect(updates().map(({ widgetId }) => widgetId)).toEqual(["2"]);
  expect(widgetOf(sales, 2)).toMatchObject({ isLoaded: true, chart: { series: [1] } });
  expect(sales.loadStateOf(widgetOf(sales, 2))).toBeUndefined();
});

/**
 * Simulates a user who pages through slow widgets. Four of them are loading, and the visible one is waiting.
 */
async function goThroughSlowWidgets() {
  const ids = [1, 2, 3, 4, 5, 6, 7, 8];
  const { open, prepare, server, updates, ...started } = await startDashboards();
  const layoutStructure = { contains: [{ widgetIds: ids }] };
  const widgets = ids.map((id) => chart(id, id > 1 ? unloaded : {}));
  const sales = await open(dashboard({ widgets, layout: { layoutType: "l1", layoutStructure } }));
  const bring = (id: number) =>
    prepare("update", { sid: "s1", widgets: [chart(id, { chart: {} })] });
  for (const id of [2, 3, 4, 5]) bring(id);
  server.delay("dashboard/update", LATE_MS, 4);
  for (const place of ids.keys()) slotsOf(sales).showWidgetInSlot(slotOf(sales), place);
  await waitForAnswers();
  const asked = () => updates().map(({ widgetId }) => widgetId);
  expect(asked()).toEqual(["2", "3", "4", "5"]);
  expect(sales.loadStateOf(widgetOf(sales, 8))).toBe("loading");
  return { ...started, asked, bring, sales };
}

test("a user who pages through slow widgets only waits for the visible one", async () => {
  const { asked, bring, sales } = await goThroughSlowWidgets();
  bring(8);
  await expect.poll(() => widgetOf(sales, 8).isLoaded).toBe(true);
  await waitForAnswers();
  expect(asked()).toEqual(["2", "3", "4", "5", "8"]);
});

test("a waiting widget is not requested if another answer has already contained it", async () => {
  const { asked, bring, sales } = await goThroughSlowWidgets();
  bring(8);
  await sales.refresh({ widgetId: 1 });
  await expect.poll(() => widgetOf(sales, 5).isLoaded).toBe(true);
  await waitForAnswers();
  expect(asked()).toEqual(["2", "3", "4", "5", "1"]);
});

test("waiting widgets are not requested after the session was locked", async () => {
  const { app, asked } = await goThroughSlowWidgets();
  app.session.lockForOtherUsers();
  await waitForAnswers();
  expect(asked()).toEqual(["2", "3", "4", "5"]);
});

test.each([
  ["requested if its chart is outdated", { chartDirty: true }, ["4"]],
  [
    "not requested if it has a chart, even if the server calls it unloaded",
    { isLoaded: false, chart: {} },
    [],
  ],
])("a widget of an opened dashboard is %s", async (_, said, requestedIds) => {
  const { open, updates } = await startDashboards();
  await open(dashboard({ widgets: [chart(1), chart(4, said)] }));
  await waitForAnswers();
  expect(updates().map(({ widgetId }) => widgetId)).toEqual(requestedIds);
});

test("a widget that has failed to load shows an error, and can be loaded again", async () => {
  const { app, open, prepare, server } = await startDashboards();
  const sales = await open();
  const widget = widgetOf(sales, 2);
  server.fail("dashboard/update", { status: 0 });
  slotsOf(sales).showWidgetInSlot(slotOf(sales), 1);
  await waitForAnswers();
  expect(sales.loadStateOf(widget)).toEqual({ failure: app.texts.SERVER_UNABLE_TO_RESPOND });
  expect(app.messages.box).toBeUndefined();
  prepare("update", { sid: "s1", widgets: [chart(2)] });
  await sales.reloadFailedWidget(widget);
  expect(sales.loadStateOf(widget)).toBeUndefined();
  expect(widget.isLoaded).toBe(true);
});

test("if one failed widget loads after a retry, the others are loaded as well", async () => {
  const { open, prepare, server } = await startDashboards();
  server.fail("dashboard/update", { times: 3 });
  const sales = await open(dashboard({ widgets: [chart(1, unloaded), chart(4, unloaded)] }));
  const failed = () => sales.widgets.filter((widget) => sales.loadStateOf(widget)).length;
  await waitForAnswers();
  expect(failed()).toBe(2);
  prepare("update", { sid: "s1", widgets: [chart(1)] }, { sid: "s1", widgets: [chart(4)] });
  await sales.reloadFailedWidget(widgetOf(sales, 1));
  await waitForAnswers();
  expect(failed()).toBe(0);
});

test("a widget that the server never calls loaded is only requested once", async () => {
  const { open, prepare, updates } = await startDashboards();
  const sales = await open();
  const answer = { sid: "s1", widgets: [chart(2, unloaded)] };
  prepare("update", answer, answer, answer);
  slotsOf(sales).showWidgetInSlot(slotOf(sales), 1);
  await waitForAnswers();
  expect(updates()).toHaveLength(1);
});

test.each([
  ["unloaded", { isLoaded: false }],
  ["outdated", { isLoaded: null, chartDirty: true }],
])(
  "if each answer calls all other widgets %s, these are not requested again and again",
  async (_, answerFields) => {
    const { open, prepare, updates } = await startDashboards();
    const sales = await open();
    const [first, second] = [1, 2].map((id) => ({ id, type: "comparative", ...answerFields }));
    const answers = [chart(2), chart(1)].map((sent) => ({
      sid: "s1",
      widgets: [sent, sent.id === 1 ? second : first],
    }));
    prepare("update", ...answers, ...answers);
    await sales.reloadFailedWidget(widgetOf(sales, 2));
    await sales.reloadFailedWidget(widgetOf(sales, 1));
    await waitForAnswers();
    expect(updates()).toHaveLength(2);
    expect([1, 2].map((id) => widgetOf(sales, id).isLoaded)).toEqual([true, true]);
  },
);

test("a widget for which the server only sends its name shows that there is no data", async () => {
  const { app, open, prepare, updates } = await startDashboards();
  const sales = await open(dashboard({ widgets: [chart(1, { chart: {} })] }));
  const answer = { sid: "s1", widgets: [chart(1, { isLoaded: undefined })] };
  prepare("update", ...Array(5).fill(answer));
  await sales.update(undefined, { filters: [] });
  await waitForAnswers();
  expect(updates()).toHaveLength(2);
  const failure = app.texts.NO_DATA_AVAILABLE;
  expect(sales.loadStateOf(widgetOf(sales, 1))).toEqual({ failure });
});

test("a widget whose figures become outdated while they load is loaded again", async () => {
  const { open, prepare, server, updates } = await startDashboards();
  const sales = await open();
  prepare("update", { sid: "s1", widgets: [chart(2, { title: "Before the filter" })] });
  server.delay("dashboard/update", 1000, 1);
  slotsOf(sales).showWidgetInSlot(slotOf(sales), 1);
  await waitForAnswers();
  prepare("update", { sid: "s1", widgets: [chart(4), chart(2, unloaded)] });
  await sales.update(widgetOf(sales, 4));
  prepare("update", { sid: "s1", widgets: [chart(2, { title: "After the filter" })] });
  await expect.poll(() => widgetOf(sales, 2).title).toBe("After the filter");
  expect(updates()).toHaveLength(3);
});

test("after a lost session, the visible widget is loaded without a message", async () => {
  const { app, open, prepare, server } = await startDashboards();
  const sales = await open();
  server.expireSessions();
  server.fail("dashboard/update", { status: 403 });
  prepare("update", { sid: "s1", widgets: [chart(1)] }, { sid: "s1", widgets: [chart(2)] });
  slotsOf(sales).showWidgetInSlot(slotOf(sales), 1);
  await expect.poll(() => widgetOf(sales, 2).isLoaded).toBe(true);
  expect(app.dashboards.current).toBe(sales);
  expect(app.messages.box).toBeUndefined();
});

test("a late answer about a closed dashboard doesn't change the next one", async () => {
  const { open, prepare, server } = await startDashboards();
  const sales = await open();
  prepare("update", { sid: "late", widgets: [chart(2, { title: "Late" })] });
  server.delay("dashboard/update", LATE_MS);
  slotsOf(sales).showWidgetInSlot(slotOf(sales), 1);
  const stock = await open(otherDashboard());
  await new Promise((resolve) => setTimeout(resolve, LATE_MS));
  expect(widgetOf(stock, 2).title).toBe("Widget 2");
  expect(stock.sid).toBe("s2");
});

test("an answer to a change is applied to all widgets, the filters, the handle and the messages", async () => {
  const { app, open, prepare } = await startDashboards();
  const sales = await open();
  prepare("update", {
    sid: "s2",
    errorMessage: "Only the first 100 rows",
    filterList: [{ type: "filterWidget", displayText: "Region: North", members: [{ name: "N" }] }],
    widgets: [chart(4, { type: "trend" }), chart(1, { title: "Sorted too" })],
  });
  const sort = { item1: "ASCENDING", item2: "sales" };
  expect(await sales.update(widgetOf(sales, 4), { parameters: { sort } })).toBe(true);
  expect(sales.sid).toBe("s2");
  expect(widgetOf(sales, 4).type).toBe("trend");
  expect(widgetOf(sales, 1).title).toBe("Sorted too");
  expect(sales.filterSummary).toBe("Region: North");
  expect(app.messages.box?.message).toBe("Only the first 100 rows");
});

test.each([
  ["newer", DATA_SET.standard],
  ["older", DATA_SET.older],
])("only the refused step is reverted, at a %s server", async (_, dataSet) => {
  const { open, prepare, server, updates } = await startDashboards({ dataSet });
  const sales = await open();
  const widget = widgetOf(sales, 4);
  const stepsOf = (fields: { widgets?: string } | undefined) =>
    JSON.parse(decodeURIComponent(fields?.widgets ?? "[]"))[0]?.downLevels?.map(
      ({ hostCode }: { hostCode: string }) => hostCode,
    );
  server.fail("dashboard/update", { status: 500 });
  prepare("update", { sid: "s1", widgets: [chart(4)] }, { sid: "s1", widgets: [chart(4)] });
  const refused = sales.update(widget, { downLevel: { hostCode: "R-1" } });
  const accepted = sales.update(widget, { downLevel: { hostCode: "R-2" } });
  expect(await Promise.all([refused, accepted])).toEqual([false, true]);
  await sales.update(widget);
  // The request with the second step also contained the refused one. So the widget is loaded again.
  expect(updates().map(stepsOf)).toEqual([["R-1"], ["R-1", "R-2"], ["R-2"], ["R-2"]]);
});

test("the back button doesn't leave the dashboard while a change is being sent", async () => {
  const { app, device, open, prepare, server } = await startDashboards();
  const sales = await open();
  prepare("update", { sid: "s1", widgets: [chart(1)] });
  server.delay("dashboard/update", 20);
  const pendingUpdate = sales.update(widgetOf(sales, 1), { downLevel: { hostCode: "S-01" } });
  device.page.back();
  expect(await pendingUpdate).toBe(true);
  expect(app.dashboards.current).toBe(sales);
  device.page.back();
  expect(app.dashboards.current).toBeUndefined();
});

test("if the user cancels a change, the dashboard is as before and can be changed again", async () => {
  const { app, open, prepare, server } = await startDashboards();
  const sales = await open();
  const widget = widgetOf(sales, 1);
  server.delay("dashboard/update", 60_000);
  const pendingUpdate = sales.update(widget, { downLevel: { hostCode: "S-01" } });
  expect(app.mask.isBlocking).toBe(true);
  app.mask.cancel?.();
  expect(await pendingUpdate).toBe(false);
  expect([app.mask.isBlocking, app.messages.box]).toEqual([false, undefined]);
  expect(sales.parameters.toList().flatMap(({ downLevels = [] }) => downLevels)).toEqual([]);
  server.delay("dashboard/update", 0);
  prepare("update", { sid: "s1", widgets: [chart(1, { title: "Below" })] });
  expect(await sales.update(widget, { downLevel: { hostCode: "S-02" } })).toBe(true);
  expect(widget.title).toBe("Below");
});

test("a change whose answer is lost while the client is in the background is repeated", async () => {
  const { app, dashboard: sales, device, server } = await openSample("Sales Overview");
  server.fail("dashboard/update", { status: 0 });
  const change = sales.update(widgetOf(sales, 1), { parameters: { mode: "grid" } });
  device.lifecycle.fireEvent("pause");
  device.lifecycle.fireEvent("resume");
  expect(await change).toBe(true);
  expect(app.messages.box).toBeUndefined();
});

test.each([0, 504])(
  "if a lost change is repeated, the widgets that follow it are updated, too (status %i)",
  async (status) => {
    const { open, prepare, server } = await startDashboards();
    const sales = await open();
    const drill = () => sales.update(widgetOf(sales, 1), { downLevel: { hostCode: "S-1" } });
    server.fail("dashboard/update", { status });
    expect(await drill()).toBe(false);
    // The server describes the other widget only once, and that answer was lost.
    prepare("update", { sid: "s1", widgets: [chart(1)] });
    prepare("update", { sid: "s1", widgets: [chart(4, { title: "Followed" })] });
    await drill();
    await waitForAnswers();
    expect(widgetOf(sales, 4).title).toBe("Followed");
  },
);

test("a widget that has failed is loaded again when it comes back into view, but not with each change", async () => {
  const { open, prepare, server, updates } = await startDashboards();
  const sales = await open(
    dashboard({ widgets: [chart(1), chart(2), chart(3), chart(4, unloaded)] }),
  );
  server.fail("dashboard/update", { status: 500 });
  await sales.reloadFailedWidget(widgetOf(sales, 4));
  await waitForAnswers();
  const before = updates().length;
  prepare("update", { sid: "s1", widgets: [chart(1)] });
  await sales.update(widgetOf(sales, 1));
  slotsOf(sales).showWidgetInSlot(slotOf(sales), 1);
  await waitForAnswers();
  expect(updates()).toHaveLength(before + 1);
  sales.layout.maximizeWidget(widgetOf(sales, 2));
  prepare("update", { sid: "s1", widgets: [chart(4)] });
  sales.layout.restoreNormalSize();
  await waitForAnswers();
  expect(widgetOf(sales, 4).isLoaded).toBe(true);
});

test.each([
  { errorMessage: "Too many members" },
  { sid: "s1", errorMessage: "Too many members", widgets: [] },
])(
  "after an answer with only an error message, the user sees it and the step is reverted: %j",
  async (answer) => {
    const { app, open, prepare } = await startDashboards();
    const sales = await open();
    const widget = widgetOf(sales, 4);
    sales.parameters.addDrillStep(4, { hostCode: "R-1" });
    prepare("update", answer);
    expect(await sales.update(widget, { downLevel: { hostCode: "R-2" } })).toBe(false);
    expect(app.messages.box?.message).toBe("Too many members");
    expect(sales.parameters.getWidgetParameter(4, "downLevels")).toHaveLength(1);
    expect(sales.sid).toBe("s1");
  },
);

test("changes that the server has stored under the old handle are forgotten with a new one", async () => {
  const { open, prepare } = await startDashboards();
  const sales = await open();
  const change = { fields: { subAction: "applyGridSetup" }, isStoredByServer: true };
  prepare("update", { sid: "s1", widgets: [chart(4)] }, { sid: "s2", widgets: [chart(4)] });
  await sales.update(widgetOf(sales, 4), change);
  expect(sales.trail.map(({ fields }) => fields.action)).toEqual(["open", "update"]);
  await sales.update(widgetOf(sales, 4));
  expect(sales.trail.map(({ fields }) => fields.action)).toEqual(["open"]);
});

test("a widget that changes its type is replaced in its slot, and the others stay", async () => {
  const { open, prepare } = await startDashboards();
  const sales = await open();
  const [first, second, third] = slotOf(sales).widgets;
  prepare("update", { sid: "s1", widgets: [chart(2, { type: "trend", title: "Over time" })] });
  slotsOf(sales).showWidgetInSlot(slotOf(sales), 1);
  await waitForAnswers();
  const { visibleWidget, widgets } = slotOf(sales);
  expect(visibleWidget).toMatchObject({ id: 2, type: "trend", title: "Over time" });
  expect(visibleWidget).not.toBe(second);
  expect([widgets[0], widgets[2]]).toEqual([first, third]);
  expect(sales.widgets).toContain(visibleWidget);
});

test("a late answer to an earlier request doesn't override newer filters and figures", async () => {
  const { open, prepare, server } = await startDashboards();
  const about = { type: "filterWidget", keyId: 1, dimId: 1 };
  const ofRegion = (name: string) => [
    { ...about, displayText: `Region: ${name}`, members: [{ name, value: name }] },
  ];
  const sales = await open(dashboard({ filterList: ofRegion("North") }));
  const widget = widgetOf(sales, 2);
  const late = { sid: "s1", filterList: ofRegion("North"), widgets: [chart(2), chart(3)] };
  prepare("update", late);
  server.delay("dashboard/update", LATE_MS, 1);
  slotsOf(sales).showWidgetInSlot(slotOf(sales), 1);
  await waitForAnswers();
  const widgets = [chart(2, { title: "After the drill" })];
  prepare("update", { sid: "s2", filterList: ofRegion("South"), widgets });
  await sales.update(widget);
  sales.parameters.addDrillStep(2, { hostCode: "R-1" });
  await expect.poll(() => sales.hasPendingUpdates()).toBe(false);
  expect(widgetOf(sales, 3).isLoaded, "figures of the North").toBe(false);
  expect([widget.title, sales.filterSummary, sales.sid]).toEqual([
    "After the drill",
    "Region: South",
    "s2",
  ]);
  expect(sales.parameters.getWidgetParameter(2, "downLevels")).toHaveLength(1);
});

test("with a new handle in an answer, the client forgets the user's steps, as the server has", async () => {
  const { open, prepare } = await startDashboards();
  const sales = await open();
  sales.parameters.updateWidgetParameter(4, "gridPageSize", 100);
  prepare("update", { sid: "new", widgets: [chart(2)] });
  await sales.reloadFailedWidget(widgetOf(sales, 2));
  expect([sales.sid, sales.parameters.toList()]).toEqual(["new", []]);
});

test("a widget can fill the page, and the others are updated when it is restored", async () => {
  const { app, open, prepare, updates } = await startDashboards();
  const sales = await open();
  sales.layout.maximizeWidget(widgetOf(sales, 4));
  expect(visibleIds(sales)).toEqual([4]);
  expect(updates()).toEqual([]);
  expect(app.routes.state).toMatchObject({
    widgetState: expect.arrayContaining([expect.objectContaining({ id: 4, isMaximized: true })]),
  });
  prepare("update", { sid: "s1", widgets: [chart(1, { title: "Fresh" })] });
  sales.layout.restoreNormalSize();
  await waitForAnswers();
  expect(updates()).toMatchObject([{ isSingleLayout: "false", widgetIds: "[1]" }]);
  expect(widgetOf(sales, 1).title).toBe("Fresh");
});

test("the figures beside an enlarged widget stay valid when it is restored, also without a connection", async () => {
  const { open, server, updates } = await startDashboards();
  const sales = await open();
  const beside = widgetOf(sales, 1);
  for (const isOld of [false, true]) {
    sales.layout.maximizeWidget(widgetOf(sales, 4));
    if (isOld) sales.markOutdated(beside);
    server.fail("dashboard/update", { status: 0 });
    sales.layout.restoreNormalSize();
    const isOver = () => [sales.isOutdated(beside), sales.loadStateOf(beside) !== undefined];
    expect(isOver()).toEqual([isOld, isOld]);
    await waitForAnswers();
    expect(sales.isOutdated(beside)).toBe(isOld);
  }
  expect(updates()).toHaveLength(2);
});

test("on a phone, one widget fills the page, and the user can switch to others", async () => {
  const { open, prepare, server, updates } = await startDashboards({ isPhone: true });
  const sales = await open();
  expect(server.requestsFor("dashboard/open")[0]?.fields.requestSingleLayout).toBe("true");
  expect(visibleIds(sales)).toEqual([1]);
  prepare("update", { sid: "s1", widgets: [chart(3)] });
  sales.layout.maximizeWidget(widgetOf(sales, 3));
  await waitForAnswers();
  expect(visibleIds(sales)).toEqual([3]);
  expect(updates().map(({ widgetId }) => widgetId)).toEqual(["3"]);
});

test("on a phone, only the widget that fills the page is loaded", async () => {
  const { open, prepare, updates } = await startDashboards({ isPhone: true });
  prepare("update", { sid: "s1", widgets: [chart(1)] });
  const widgets = [1, 2, 3, 4].map((id) => chart(id, unloaded));
  const sales = await open(dashboard({ widgets }));
  await waitForAnswers();
  expect(visibleIds(sales)).toEqual([1]);
  expect(updates().map(({ widgetId }) => widgetId)).toEqual(["1"]);
});

test.each([undefined, { contains: [{ widgetIds: [3, 99] }] }])(
  "an explored copy of a free grid has all its widgets in one slot (layout: %o)",
  async (layoutStructure) => {
    const { open } = await startDashboards();
    const layout = { layoutType: "dl", ...(layoutStructure && { layoutStructure }) };
    const explored = await open(freeGrid({ isExploreView: true, layout }));
    // The tab widget itself is left out, but the widgets in its tabs are there.
    expect(explored.layout.widgets.map(({ id }) => id)).toEqual([1, 3, 4, 5]);
  },
);

test("each slot shows the widget that the server calls active, if it is loaded", async () => {
  const { open } = await startDashboards();
  const mobileWidgets = [2, 3].map((id) => ({ id, isActive: true }));
  const widgets = [chart(1), chart(2, unloaded), chart(3), chart(4)];
  expect(visibleIds(await open(dashboard({ mobileWidgets, widgets })))).toEqual([3, 4]);
});

test("links open other dashboards, and their list is still open when the user returns", async () => {
  const { app, device, open, prepare } = await startDashboards();
  const sales = await open();
  sales.toggleLinks(widgetOf(sales, 1));
  expect(app.routes.state).toMatchObject({
    widgetState: expect.arrayContaining([
      expect.objectContaining({ id: 1, isContentExpanded: true }),
    ]),
  });
  const stock = otherDashboard();
  prepare("open", stock);
  sales.openLink({ dashboardId: stock.id ?? "" });
  await waitForAnswers();
  expect(app.dashboards.current?.title).toBe("Stock");
  expect(sales.closed.aborted).toBe(true);

  prepare("update", dashboard());
  device.page.back();
  await waitForAnswers();
  const { current = sales } = app.dashboards;
  expect(current).not.toBe(sales);
  expect(widgetOf(current, 1).properties?.widgetContent?.isPinned).toBe(true);
});

test("on a phone, the other widgets are loaded when the enlarged one is restored", async () => {
  const { dashboard: sales, server } = await openSample("Sales Overview", {
    dataSet: DATA_SET.strict,
    isPhone: true,
  });
  expect(sales.widgets.filter(({ isLoaded }) => isLoaded)).toHaveLength(1);
  sales.layout.restoreNormalSize();
  await waitForAnswers();
  expect(server.requestsFor("dashboard/update").map(({ fields }) => fields)).toMatchObject([
    { isSingleLayout: "false", requestSingleLayout: "false", widgetIds: "[2,3,4,5,6]" },
  ]);
  const seen = sales.layout.visibleWidgets;
  expect(seen.map(({ chart, swapGrid }) => Boolean(chart ?? swapGrid))).toEqual(
    Array(6).fill(true),
  );
  expect(server.refusals).toEqual([]);
});

test.each([
  ["doesn't contain", []],
  ["has no data for", [chart(1, unloaded)]],
])(
  "the user sees that there is no data if the answer to a change %s the widget",
  async (_, widgets) => {
    const { app, open, prepare } = await startDashboards();
    const sales = await open(dashboard({ widgets: [chart(1, { chart: {} }), chart(4)] }));
    const widget = widgetOf(sales, 1);
    prepare("update", { sid: "s1", widgets });
    sales.markOutdated(widget);
    await sales.reloadFailedWidget(widget);
    expect(sales.loadStateOf(widget)).toEqual({ failure: app.texts.NO_DATA_AVAILABLE });

    prepare("update", { sid: "s1", widgets: [chart(1)] });
    await sales.reloadFailedWidget(widget);
    expect(sales.loadStateOf(widget)).toBeUndefined();
  },
);

test.each<WidgetUpdate>([
  { downLevel: { hostCode: "N1" } },
  { parameters: { viewerMeasures: [{ id: 1, isVisible: true }] } },
  { fields: { subAction: "applyGridSetup" }, isStoredByServer: true },
])(
  "if the answer to a change doesn't contain the changed widget, it is requested: %j",
  async (change) => {
    const { open, prepare, updates } = await startDashboards();
    const sales = await open(dashboard({ widgets: [chart(1, { chart: {} }), chart(4)] }));
    const widget = widgetOf(sales, 1);
    prepare("update", { sid: "s1", widgets: [chart(4)] });
    prepare("update", { sid: "s1", widgets: [chart(1, { title: "Inside" })] });
    await sales.update(widget, change);
    await waitForAnswers();
    expect(updates().map(({ widgetId }) => widgetId)).toEqual(["1", "1"]);
    expect(widget.title).toBe("Inside");
  },
);

test("a step still appears in a widget that gets another type before the answer arrives", async () => {
  const { open, prepare } = await startDashboards();
  const sales = await open(dashboard({ widgets: [chart(1, { chart: {} }), chart(4)] }));
  const trend = (title: string) => chart(1, { type: "trend", title, chart: {} });
  prepare("update", { sid: "s1", widgets: [trend("Over time")] });
  prepare("update", { sid: "s1", widgets: [chart(4)] });
  prepare("update", { sid: "s1", widgets: [trend("Inside")] });
  void sales.refresh({ widgetId: 1 });
  await sales.update(widgetOf(sales, 1), { downLevel: { hostCode: "N1" } });
  await waitForAnswers();
  expect(widgetOf(sales, 1).title).toBe("Inside");
});

test.each<[string, JsonObject, JsonObject, WidgetUpdate]>([
  ["a tap on a button", { type: "button" }, {}, { downLevel: {} }],
  ["a step in a widget that others follow", {}, { linkedSourceWidgets: [4] }, { downLevel: {} }],
  [
    "the removal of all steps in such a widget",
    {},
    { linkedSourceWidgets: [4] },
    { parameters: { downLevels: createResetSteps({}) } },
  ],
])(
  "after %s, hidden widgets are loaded again when they become visible",
  async (_, source, follower, update) => {
    const { open, prepare, updates } = await startDashboards();
    const hidden = chart(2, { chart: {}, ...follower });
    const sales = await open(dashboard({ widgets: [chart(1), hidden, chart(4, source)] }));
    prepare("update", { sid: "s1", widgets: [chart(1), chart(4, source)] });
    await sales.update(widgetOf(sales, 4), { ...update, affectsOtherWidgets: true });
    await waitForAnswers();
    expect(updates()).toHaveLength(1);
    slotsOf(sales).showWidgetInSlot(slotOf(sales), 1);
    await waitForAnswers();
    expect(updates().map(({ widgetId }) => widgetId)).toEqual([undefined, "2"]);
  },
);

const BY_STORE = { keyId: 1, dimId: 3 };
const FOCUS: DownLevel = { focusPath: [{ hostCode: "S-1", keyDim: BY_STORE }] };

test.each<[string, DownLevel[], DownLevel, string[]]>([
  ["other measures in a widget don't affect those that follow it", [], { measures: [] }, ["4"]],
  [
    "other measures don't affect them even if a member is focused",
    [FOCUS],
    { measures: [] },
    ["4"],
  ],
  ["another grouping doesn't affect them", [], { groupBys: [] }, ["4"]],
  [
    "another grouping doesn't affect them at older servers",
    [],
    { ...BY_STORE, isViewBy: true },
    ["4"],
  ],
  ["another grouping affects them if a member was focused", [FOCUS], { groupBys: [] }, ["4", "1"]],
  [
    "members that the user has searched affect them",
    [],
    createFocusMembersStep(BY_STORE, ["S-1"]),
    ["4", "1"],
  ],
])("%s", async (_, before, downLevel, requestedIds) => {
  const { open, prepare, updates } = await startDashboards();
  const follower = chart(1, { chart: {}, linkedSourceWidgets: [4] });
  const sales = await open(dashboard({ widgets: [follower, chart(4)] }));
  for (const step of before) sales.parameters.addDrillStep(4, step);
  prepare("update", { sid: "s1", widgets: [chart(4)] });
  await sales.update(widgetOf(sales, 4), { downLevel });
  await waitForAnswers();
  expect(updates().map(({ widgetId }) => widgetId)).toEqual(requestedIds);
});

test("widgets that are missing in an answer are requested separately, each one once", async () => {
  const { open, prepare, updates } = await startDashboards({ isPhone: true });
  const widgets = [chart(1), ...[2, 3, 4].map((id) => chart(id, unloaded))];
  const sales = await open(freeGrid({ widgets }));
  const [first, second] = [chart(2, { title: "Second" }), chart(3, { title: "Third" })];
  prepare("update", { sid: "s1", widgets: [first] }, { sid: "s1", widgets: [second] });
  prepare("update", { sid: "s1", widgets: [first] });
  sales.loadVisibleWidgets();
  await waitForAnswers();
  expect(updates().map(({ widgetId, widgetIds }) => widgetId ?? widgetIds)).toEqual([
    "[2,3,4]",
    "3",
    "4",
  ]);
  expect(sales.widgets.map(({ title }) => title)).toEqual([
    "Widget 1",
    "Second",
    "Third",
    "Widget 4",
  ]);
  expect(sales.widgets.map((widget) => sales.loadStateOf(widget)).some(Boolean)).toBe(false);
});

test("on a phone, the first loaded widget in the answer fills the page", async () => {
  const { open } = await startDashboards({ isPhone: true });
  const widgets = [chart(4), chart(2), chart(1)];
  expect(visibleIds(await open(dashboard({ widgets })))).toEqual([4]);
});

test("a filter that is set in the panel replaces the same filter from a map", async () => {
  const { open, prepare } = await startDashboards();
  const item = { type: "filterWidget", group: "workspace", keyId: 1, dimId: 2 };
  const other = { ...item, keyId: 3 };
  const sales = await open(dashboard({ filterList: [item, other] }));
  for (const filterItem of [item, other]) {
    sales.parameters.addDrillStep(4, { action: "applyselections", filterItem });
  }
  const [chosen, ...others] = sales.filters;
  if (!chosen) throw new Error("There are no filters.");
  const filters = [chosen.withMembers([{ value: "S-1" }]), ...others];
  prepare("update", { errorMessage: "Not now" }, { sid: "s1", widgets: [chart(4)] });
  const left = () => sales.parameters.getWidgetParameter(4, "downLevels");
  await sales.update(undefined, { filters });
  expect(left()).toHaveLength(2);
  await sales.update(undefined, { filters });
  expect(left()).toMatchObject([{ filterItem: other }]);
});

test("a filter that was removed in a widget's path applies when it is added again", async () => {
  const { open, prepare } = await startDashboards();
  const item = { type: "filterWidget", group: "workspace", keyId: 1, dimId: 2 };
  const sales = await open(dashboard({ filterList: [] }));
  sales.parameters.addDrillStep(4, { action: "removefilteritem", filterItem: item });
  prepare("update", { sid: "s1", widgets: [chart(4)] });
  const added = new Filter({ ...item, type: "tempCollection", members: [{ value: "S-1" }] });
  await sales.update(undefined, { filters: [added] });
  expect(sales.parameters.getWidgetParameter(4, "downLevels")).toEqual([]);
});

test("rows in an answer with an error message don't replace the visible ones", async () => {
  const { app, dashboard: sales, server } = await openSample("Sales Overview");
  const widget = widgetOf(sales, 6);
  const { swapGrid } = widget;
  const widgets = [{ id: 6, type: widget.type, swapGrid: { records: [] } }];
  const body = { sid: sales.sid, errorMessage: "Too many rows to sort", widgets };
  server.fail("dashboard/update", { status: 200, body });
  const grid = sales.contentOf(widget, GridContent);
  const column = listLeafHeaders(grid.gridData.columns).at(-1);
  if (column) await grid.requestSort(column, "DESC");
  expect(app.messages.box?.message).toBe("Too many rows to sort");
  expect(swapGrid).toBeDefined();
  expect(widget.swapGrid).toBe(swapGrid);
});

test("if a row is expanded in an outdated grid, the whole grid is loaded again", async () => {
  const { dashboard: grids, server } = await openSample("Grids");
  const grid = grids.widgets.find(({ title }) => title.startsWith("Departments"));
  const [region, ...others] = grids.filters;
  if (!grid || !region) throw new Error("There is no such grid, or no filter.");
  const content = grids.contentOf(grid, GridContent);
  const rows = () => content.gridData.records;
  const before = rows();
  // The answer contains only another widget. Then the request for all others fails, and so does the request
  // for each of them.
  const widgets = [{ id: grids.widgets[0]?.id, isLoaded: true }];
  server.fail("dashboard/update", { status: 200, body: { sid: grids.sid, widgets } });
  server.fail("dashboard/update", { times: grids.layout.visibleWidgets.length });
  const chosen = region.withMembers([{ value: "R-1" }]);
  await grids.update(undefined, { filters: [chosen, ...others] });
  await expect.poll(() => grids.loadStateOf(grid)).toHaveProperty("failure");
  expect(rows()).toBe(before);

  await content.expandRows([decodePath(content.rows.main[0]?.path) ?? []]);
  await expect.poll(() => grid.isLoaded).toBe(true);
  const opened = rows();
  expect(opened.length).toBeGreaterThan(before.length);
  await grids.refresh({ widgetId: grid.id });
  expect(rows()).toEqual(opened);
});
