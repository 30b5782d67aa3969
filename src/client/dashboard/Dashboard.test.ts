import { expect, test } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import { listLeaves } from "../data-grid/gridData.ts";
import { decodePath } from "../data-grid/rows/paths.ts";
import { GridContent } from "../grid-widgets/GridContent.ts";
import { clearAllSteps, focusMembersStep } from "../interaction/drill/steps.ts";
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

test("a widget is fetched when it is seen for the first time, and only then", async () => {
  const { open, prepare, updates } = await startDashboards();
  const sales = await open();
  prepare("update", { sid: "s1", widgets: [chart(2, { chart: { series: [1] } })] });
  slotsOf(sales).setPosition(slotOf(sales), 1);
  expect(sales.loadStateOf(widgetOf(sales, 2))).toBe("loading");
  await waitForAnswers();
  slotsOf(sales).setPosition(slotOf(sales), 0);
  slotsOf(sales).setPosition(slotOf(sales), 1);
  await waitForAnswers();
  expect(updates().map(({ widgetId }) => widgetId)).toEqual(["2"]);
  expect(widgetOf(sales, 2)).toMatchObject({ isLoaded: true, chart: { series: [1] } });
  expect(sales.loadStateOf(widgetOf(sales, 2))).toBeUndefined();
});

/** The user pages through slow widgets. Four are loading, and the visible one waits. */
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
  for (const place of ids.keys()) slotsOf(sales).setPosition(slotOf(sales), place);
  await waitForAnswers();
  const asked = () => updates().map(({ widgetId }) => widgetId);
  expect(asked()).toEqual(["2", "3", "4", "5"]);
  expect(sales.loadStateOf(widgetOf(sales, 8))).toBe("loading");
  return { ...started, asked, bring, sales };
}

test("who goes through slow widgets leaves the line free, and waits for none that is out of view", async () => {
  const { asked, bring, sales } = await goThroughSlowWidgets();
  bring(8);
  await expect.poll(() => widgetOf(sales, 8).isLoaded).toBe(true);
  await waitForAnswers();
  expect(asked()).toEqual(["2", "3", "4", "5", "8"]);
});

test("a widget that another answer has brought is not asked for when its turn comes", async () => {
  const { asked, bring, sales } = await goThroughSlowWidgets();
  bring(8);
  await sales.refresh({ widgetId: 1 });
  await expect.poll(() => widgetOf(sales, 5).isLoaded).toBe(true);
  await waitForAnswers();
  expect(asked()).toEqual(["2", "3", "4", "5", "1"]);
});

test("a widget whose turn comes after the session was left is not asked for", async () => {
  const { app, asked } = await goThroughSlowWidgets();
  app.session.lock();
  await waitForAnswers();
  expect(asked()).toEqual(["2", "3", "4", "5"]);
});

test.each([
  ["its chart is out of date", { chartDirty: true }, ["4"]],
  ["its chart is unloaded, which it sends", { isLoaded: false, chart: {} }, []],
])("a dashboard opens with a widget of which the server says that %s", async (_, said, asked) => {
  const { open, updates } = await startDashboards();
  await open(dashboard({ widgets: [chart(1), chart(4, said)] }));
  await waitForAnswers();
  expect(updates().map(({ widgetId }) => widgetId)).toEqual(asked);
});

test("a widget whose data did not arrive says so, and is fetched again on demand", async () => {
  const { app, open, prepare, server } = await startDashboards();
  const sales = await open();
  const widget = widgetOf(sales, 2);
  server.fail("dashboard/update", { status: 0 });
  slotsOf(sales).setPosition(slotOf(sales), 1);
  await waitForAnswers();
  expect(sales.loadStateOf(widget)).toEqual({ failure: app.texts.SERVER_UNABLE_TO_RESPOND });
  expect(app.messages.box).toBeUndefined();
  prepare("update", { sid: "s1", widgets: [chart(2)] });
  await sales.load(widget);
  expect(sales.loadStateOf(widget)).toBeUndefined();
  expect(widget.isLoaded).toBe(true);
});

test("who asks again for one of several widgets that have failed gets them all", async () => {
  const { open, prepare, server } = await startDashboards();
  server.fail("dashboard/update", { times: 3 });
  const sales = await open(dashboard({ widgets: [chart(1, unloaded), chart(4, unloaded)] }));
  const failed = () => sales.widgets.filter((widget) => sales.loadStateOf(widget)).length;
  await waitForAnswers();
  expect(failed()).toBe(2);
  prepare("update", { sid: "s1", widgets: [chart(1)] }, { sid: "s1", widgets: [chart(4)] });
  await sales.load(widgetOf(sales, 1));
  await waitForAnswers();
  expect(failed()).toBe(0);
});

test("a widget that the server never calls loaded is not asked for without end", async () => {
  const { open, prepare, updates } = await startDashboards();
  const sales = await open();
  const answer = { sid: "s1", widgets: [chart(2, unloaded)] };
  prepare("update", answer, answer, answer);
  slotsOf(sales).setPosition(slotOf(sales), 1);
  await waitForAnswers();
  expect(updates()).toHaveLength(1);
});

test.each([
  ["unloaded", { isLoaded: false }],
  ["out of date", { isLoaded: null, chartDirty: true }],
])(
  "a server that calls all widgets %s but the one it sends is not asked without end",
  async (_, news) => {
    const { open, prepare, updates } = await startDashboards();
    const sales = await open();
    const [first, second] = [1, 2].map((id) => ({ id, type: "comparative", ...news }));
    const answers = [chart(2), chart(1)].map((sent) => ({
      sid: "s1",
      widgets: [sent, sent.id === 1 ? second : first],
    }));
    prepare("update", ...answers, ...answers);
    await sales.load(widgetOf(sales, 2));
    await sales.load(widgetOf(sales, 1));
    await waitForAnswers();
    expect(updates()).toHaveLength(2);
    expect([1, 2].map((id) => widgetOf(sales, id).isLoaded)).toEqual([true, true]);
  },
);

test("a widget of which a server has but the name for other filters is not asked for without end", async () => {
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

test("data that went out of date on its way is fetched again", async () => {
  const { open, prepare, server, updates } = await startDashboards();
  const sales = await open();
  prepare("update", { sid: "s1", widgets: [chart(2, { title: "Before the filter" })] });
  server.delay("dashboard/update", 1000, 1);
  slotsOf(sales).setPosition(slotOf(sales), 1);
  await waitForAnswers();
  prepare("update", { sid: "s1", widgets: [chart(4), chart(2, unloaded)] });
  await sales.update(widgetOf(sales, 4));
  prepare("update", { sid: "s1", widgets: [chart(2, { title: "After the filter" })] });
  await expect.poll(() => widgetOf(sales, 2).title).toBe("After the filter");
  expect(updates()).toHaveLength(3);
});

test("after a lost session what is seen is fetched again", async () => {
  const { app, open, prepare, server } = await startDashboards();
  const sales = await open();
  server.expireSessions();
  server.fail("dashboard/update", { status: 403 });
  prepare("update", { sid: "s1", widgets: [chart(1)] }, { sid: "s1", widgets: [chart(2)] });
  slotsOf(sales).setPosition(slotOf(sales), 1);
  await expect.poll(() => widgetOf(sales, 2).isLoaded).toBe(true);
  expect(app.dashboards.current).toBe(sales);
  expect(app.messages.box).toBeUndefined();
});

test("a late answer of a dashboard that was left changes nothing in the next one", async () => {
  const { open, prepare, server } = await startDashboards();
  const sales = await open();
  prepare("update", { sid: "late", widgets: [chart(2, { title: "Late" })] });
  server.delay("dashboard/update", LATE_MS);
  slotsOf(sales).setPosition(slotOf(sales), 1);
  const stock = await open(otherDashboard());
  await new Promise((resolve) => setTimeout(resolve, LATE_MS));
  expect(widgetOf(stock, 2).title).toBe("Widget 2");
  expect(stock.sid).toBe("s2");
});

test("whatever the user does, all of the answer arrives", async () => {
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
])("a refused step is taken back, and no other, at a %s server", async (_, dataSet) => {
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
  // The answer to the second step also contained the refused one, so the widget is loaded again.
  expect(updates().map(stepsOf)).toEqual([["R-1"], ["R-1", "R-2"], ["R-2"], ["R-2"]]);
});

test("who goes back while a change is under way stays with the dashboard", async () => {
  const { app, device, open, prepare, server } = await startDashboards();
  const sales = await open();
  prepare("update", { sid: "s1", widgets: [chart(1)] });
  server.delay("dashboard/update", 20);
  const asked = sales.update(widgetOf(sales, 1), { downLevel: { hostCode: "S-01" } });
  device.page.back();
  expect(await asked).toBe(true);
  expect(app.dashboards.current).toBe(sales);
  device.page.back();
  expect(app.dashboards.current).toBeUndefined();
});

test("who gives up waiting for a change has the dashboard as it was, and can go on", async () => {
  const { app, open, prepare, server } = await startDashboards();
  const sales = await open();
  const widget = widgetOf(sales, 1);
  server.delay("dashboard/update", 60_000);
  const asked = sales.update(widget, { downLevel: { hostCode: "S-01" } });
  expect(app.mask.isBlocking).toBe(true);
  app.mask.cancel?.();
  expect(await asked).toBe(false);
  expect([app.mask.isBlocking, app.messages.box]).toEqual([false, undefined]);
  expect(sales.parameters.toList().flatMap(({ downLevels = [] }) => downLevels)).toEqual([]);
  server.delay("dashboard/update", 0);
  prepare("update", { sid: "s1", widgets: [chart(1, { title: "Below" })] });
  expect(await sales.update(widget, { downLevel: { hostCode: "S-02" } })).toBe(true);
  expect(widget.title).toBe("Below");
});

test("a change whose answer is lost while the client sleeps costs no second tap", async () => {
  const { app, dashboard: sales, device, server } = await openSample("Sales Overview");
  server.fail("dashboard/update", { status: 0 });
  const change = sales.update(widgetOf(sales, 1), { parameters: { mode: "grid" } });
  device.lifecycle.fireEvent("pause");
  device.lifecycle.fireEvent("resume");
  expect(await change).toBe(true);
  expect(app.messages.box).toBeUndefined();
});

test.each([0, 504])(
  "a change that is done again after its answer was lost reaches the widgets beside it (status %i)",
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

test("a widget that failed stays so until it is seen again or asked for", async () => {
  const { open, prepare, server, updates } = await startDashboards();
  const sales = await open(
    dashboard({ widgets: [chart(1), chart(2), chart(3), chart(4, unloaded)] }),
  );
  server.fail("dashboard/update", { status: 500 });
  await sales.load(widgetOf(sales, 4));
  await waitForAnswers();
  const before = updates().length;
  prepare("update", { sid: "s1", widgets: [chart(1)] });
  await sales.update(widgetOf(sales, 1));
  slotsOf(sales).setPosition(slotOf(sales), 1);
  await waitForAnswers();
  expect(updates()).toHaveLength(before + 1);
  sales.layout.fillPage(widgetOf(sales, 2));
  prepare("update", { sid: "s1", widgets: [chart(4)] });
  sales.layout.restore();
  await waitForAnswers();
  expect(widgetOf(sales, 4).isLoaded).toBe(true);
});

test.each([
  { errorMessage: "Too many members" },
  { sid: "s1", errorMessage: "Too many members", widgets: [] },
])("an answer with a complaint alone shows it once and keeps the steps: %j", async (answer) => {
  const { app, open, prepare } = await startDashboards();
  const sales = await open();
  const widget = widgetOf(sales, 4);
  sales.parameters.applyDownlevel(4, { hostCode: "R-1" });
  prepare("update", answer);
  expect(await sales.update(widget, { downLevel: { hostCode: "R-2" } })).toBe(false);
  expect(app.messages.box?.message).toBe("Too many members");
  expect(sales.parameters.getWidgetParameter(4, "downLevels")).toHaveLength(1);
  expect(sales.sid).toBe("s1");
});

test("what the server has kept under one handle counts no more under the next", async () => {
  const { open, prepare } = await startDashboards();
  const sales = await open();
  const change = { fields: { subAction: "applyGridSetup" }, isKept: true };
  prepare("update", { sid: "s1", widgets: [chart(4)] }, { sid: "s2", widgets: [chart(4)] });
  await sales.update(widgetOf(sales, 4), change);
  expect(sales.trail.map(({ fields }) => fields.action)).toEqual(["open", "update"]);
  await sales.update(widgetOf(sales, 4));
  expect(sales.trail.map(({ fields }) => fields.action)).toEqual(["open"]);
});

test("a widget of another kind is replaced alone, in its place", async () => {
  const { open, prepare } = await startDashboards();
  const sales = await open();
  const [first, second, third] = slotOf(sales).widgets;
  prepare("update", { sid: "s1", widgets: [chart(2, { type: "trend", title: "Over time" })] });
  slotsOf(sales).setPosition(slotOf(sales), 1);
  await waitForAnswers();
  const { active, widgets } = slotOf(sales);
  expect(active).toMatchObject({ id: 2, type: "trend", title: "Over time" });
  expect(active).not.toBe(second);
  expect([widgets[0], widgets[2]]).toEqual([first, third]);
  expect(sales.widgets).toContain(active);
});

test("an older question's answer does not undo what a newer one brought", async () => {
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
  slotsOf(sales).setPosition(slotOf(sales), 1);
  await waitForAnswers();
  const widgets = [chart(2, { title: "After the drill" })];
  prepare("update", { sid: "s2", filterList: ofRegion("South"), widgets });
  await sales.update(widget);
  sales.parameters.applyDownlevel(2, { hostCode: "R-1" });
  await expect.poll(() => sales.hasPendingUpdates()).toBe(false);
  expect(widgetOf(sales, 3).isLoaded, "figures of the North").toBe(false);
  expect([widget.title, sales.filterSummary, sales.sid]).toEqual([
    "After the drill",
    "Region: South",
    "s2",
  ]);
  expect(sales.parameters.getWidgetParameter(2, "downLevels")).toHaveLength(1);
});

test("another handle of the dashboard means that the server has forgotten the steps", async () => {
  const { open, prepare } = await startDashboards();
  const sales = await open();
  sales.parameters.updateWidgetParameter(4, "gridPageSize", 100);
  prepare("update", { sid: "new", widgets: [chart(2)] });
  await sales.load(widgetOf(sales, 2));
  expect([sales.sid, sales.parameters.toList()]).toEqual(["new", []]);
});

test("a widget fills the page, and the others are brought up to date when it goes back", async () => {
  const { app, open, prepare, updates } = await startDashboards();
  const sales = await open();
  sales.layout.fillPage(widgetOf(sales, 4));
  expect(visibleIds(sales)).toEqual([4]);
  expect(updates()).toEqual([]);
  expect(app.routes.state).toMatchObject({
    widgetState: expect.arrayContaining([expect.objectContaining({ id: 4, isMaximized: true })]),
  });
  prepare("update", { sid: "s1", widgets: [chart(1, { title: "Fresh" })] });
  sales.layout.restore();
  await waitForAnswers();
  expect(updates()).toMatchObject([{ isSingleLayout: "false", widgetIds: "[1]" }]);
  expect(widgetOf(sales, 1).title).toBe("Fresh");
});

test("a widget that goes back takes no figures from the others that still hold, also without a line", async () => {
  const { open, server, updates } = await startDashboards();
  const sales = await open();
  const beside = widgetOf(sales, 1);
  for (const isOld of [false, true]) {
    sales.layout.fillPage(widgetOf(sales, 4));
    if (isOld) sales.markOutdated(beside);
    server.fail("dashboard/update", { status: 0 });
    sales.layout.restore();
    const isOver = () => [sales.isOutdated(beside), sales.loadStateOf(beside) !== undefined];
    expect(isOver()).toEqual([isOld, isOld]);
    await waitForAnswers();
    expect(sales.isOutdated(beside)).toBe(isOld);
  }
  expect(updates()).toHaveLength(2);
});

test("on a phone one widget fills the page, and others take its place", async () => {
  const { open, prepare, server, updates } = await startDashboards({ isPhone: true });
  const sales = await open();
  expect(server.requestsFor("dashboard/open")[0]?.fields.requestSingleLayout).toBe("true");
  expect(visibleIds(sales)).toEqual([1]);
  prepare("update", { sid: "s1", widgets: [chart(3)] });
  sales.layout.fillPage(widgetOf(sales, 3));
  await waitForAnswers();
  expect(visibleIds(sales)).toEqual([3]);
  expect(updates().map(({ widgetId }) => widgetId)).toEqual(["3"]);
});

test("on a phone the widget that fills the page is the one that is fetched", async () => {
  const { open, prepare, updates } = await startDashboards({ isPhone: true });
  prepare("update", { sid: "s1", widgets: [chart(1)] });
  const widgets = [1, 2, 3, 4].map((id) => chart(id, unloaded));
  const sales = await open(dashboard({ widgets }));
  await waitForAnswers();
  expect(visibleIds(sales)).toEqual([1]);
  expect(updates().map(({ widgetId }) => widgetId)).toEqual(["1"]);
});

test.each([undefined, { contains: [{ widgetIds: [3, 99] }] }])(
  "without its free grid, a dashboard has all its widgets in one slot, whatever %o lists",
  async (layoutStructure) => {
    const { open } = await startDashboards();
    const layout = { layoutType: "dl", ...(layoutStructure && { layoutStructure }) };
    const explored = await open(freeGrid({ isExploreView: true, layout }));
    // The tab widget itself is left out, but the widgets in its tabs are there.
    expect(explored.layout.widgets.map(({ id }) => id)).toEqual([1, 3, 4, 5]);
  },
);

test("the server tells which widgets were in front, as far as they have data", async () => {
  const { open } = await startDashboards();
  const mobileWidgets = [2, 3].map((id) => ({ id, isActive: true }));
  const widgets = [chart(1), chart(2, unloaded), chart(3), chart(4)];
  expect(visibleIds(await open(dashboard({ mobileWidgets, widgets })))).toEqual([3, 4]);
});

test("links lead to other dashboards, and their list stays as the user left it", async () => {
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

test("on a phone all widgets come when the one that fills the page goes back", async () => {
  const { dashboard: sales, server } = await openSample("Sales Overview", {
    dataSet: DATA_SET.strict,
    isPhone: true,
  });
  expect(sales.widgets.filter(({ isLoaded }) => isLoaded)).toHaveLength(1);
  sales.layout.restore();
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
  ["leaves out", []],
  ["has no data for", [chart(1, unloaded)]],
])("figures that an answer %s after a change are marked as old", async (_, widgets) => {
  const { app, open, prepare } = await startDashboards();
  const sales = await open(dashboard({ widgets: [chart(1, { chart: {} }), chart(4)] }));
  const widget = widgetOf(sales, 1);
  prepare("update", { sid: "s1", widgets });
  sales.markOutdated(widget);
  await sales.load(widget);
  expect(sales.loadStateOf(widget)).toEqual({ failure: app.texts.NO_DATA_AVAILABLE });

  prepare("update", { sid: "s1", widgets: [chart(1)] });
  await sales.load(widget);
  expect(sales.loadStateOf(widget)).toBeUndefined();
});

test.each<WidgetUpdate>([
  { downLevel: { hostCode: "N1" } },
  { parameters: { viewerMeasures: [{ id: 1, isVisible: true }] } },
  { fields: { subAction: "applyGridSetup" }, isKept: true },
])("a widget that the answer to its own change leaves out is asked for: %j", async (change) => {
  const { open, prepare, updates } = await startDashboards();
  const sales = await open(dashboard({ widgets: [chart(1, { chart: {} }), chart(4)] }));
  const widget = widgetOf(sales, 1);
  prepare("update", { sid: "s1", widgets: [chart(4)] });
  prepare("update", { sid: "s1", widgets: [chart(1, { title: "Inside" })] });
  await sales.update(widget, change);
  await waitForAnswers();
  expect(updates().map(({ widgetId }) => widgetId)).toEqual(["1", "1"]);
  expect(widget.title).toBe("Inside");
});

test.each<[string, JsonObject, JsonObject, WidgetUpdate]>([
  ["a step in a button", { type: "button" }, {}, { downLevel: {} }],
  ["a step in a widget", {}, { linkedSourceWidgets: [4] }, { downLevel: {} }],
  [
    "the way back in a widget",
    {},
    { linkedSourceWidgets: [4] },
    { parameters: { downLevels: clearAllSteps({}) } },
  ],
])("%s leaves no old figures out of view", async (_, source, follower, update) => {
  const { open, prepare, updates } = await startDashboards();
  const hidden = chart(2, { chart: {}, ...follower });
  const sales = await open(dashboard({ widgets: [chart(1), hidden, chart(4, source)] }));
  prepare("update", { sid: "s1", widgets: [chart(1), chart(4, source)] });
  await sales.update(widgetOf(sales, 4), { ...update, fields: { widgetId: undefined } });
  await waitForAnswers();
  expect(updates()).toHaveLength(1);
  slotsOf(sales).setPosition(slotOf(sales), 1);
  await waitForAnswers();
  expect(updates().map(({ widgetId }) => widgetId)).toEqual([undefined, "2"]);
});

const BY_STORE = { keyId: 1, dimId: 3 };
const FOCUS: DownLevel = { focusPath: [{ hostCode: "S-1", keyDim: BY_STORE }] };

test.each<[string, DownLevel[], DownLevel, string[]]>([
  ["other measures in a widget leave those that follow it", [], { measures: [] }, ["4"]],
  ["other measures leave them also with a member in focus", [FOCUS], { measures: [] }, ["4"]],
  ["other groups leave them, too", [], { groupBys: [] }, ["4"]],
  ["so they do at older servers", [], { ...BY_STORE, isViewBy: true }, ["4"]],
  ["other groups may end what they follow", [FOCUS], { groupBys: [] }, ["4", "1"]],
  [
    "members that a search has chosen are also theirs",
    [],
    focusMembersStep(BY_STORE, ["S-1"]),
    ["4", "1"],
  ],
])("%s", async (_, before, downLevel, asked) => {
  const { open, prepare, updates } = await startDashboards();
  const follower = chart(1, { chart: {}, linkedSourceWidgets: [4] });
  const sales = await open(dashboard({ widgets: [follower, chart(4)] }));
  for (const step of before) sales.parameters.applyDownlevel(4, step);
  prepare("update", { sid: "s1", widgets: [chart(4)] });
  await sales.update(widgetOf(sales, 4), { downLevel });
  await waitForAnswers();
  expect(updates().map(({ widgetId }) => widgetId)).toEqual(asked);
});

test("what an answer leaves out is asked for by itself, once", async () => {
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

test("where several widgets have come, the first of the answer fills a phone", async () => {
  const { open } = await startDashboards({ isPhone: true });
  const widgets = [chart(4), chart(2), chart(1)];
  expect(visibleIds(await open(dashboard({ widgets })))).toEqual([4]);
});

test("what a later choice in the panel is about, no part of a map filters any more", async () => {
  const { open, prepare } = await startDashboards();
  const item = { type: "filterWidget", group: "workspace", keyId: 1, dimId: 2 };
  const other = { ...item, keyId: 3 };
  const sales = await open(dashboard({ filterList: [item, other] }));
  for (const filterItem of [item, other]) {
    sales.parameters.applyDownlevel(4, { action: "applyselections", filterItem });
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

test("a filter that was removed in a widget's path holds again once it is added anew", async () => {
  const { open, prepare } = await startDashboards();
  const item = { type: "filterWidget", group: "workspace", keyId: 1, dimId: 2 };
  const sales = await open(dashboard({ filterList: [] }));
  sales.parameters.applyDownlevel(4, { action: "removefilteritem", filterItem: item });
  prepare("update", { sid: "s1", widgets: [chart(4)] });
  const added = new Filter({ ...item, type: "tempCollection", members: [{ value: "S-1" }] });
  await sales.update(undefined, { filters: [added] });
  expect(sales.parameters.getWidgetParameter(4, "downLevels")).toEqual([]);
});

test("rows beside a complaint about their order don't replace those on show", async () => {
  const { app, dashboard: sales, server } = await openSample("Sales Overview");
  const widget = widgetOf(sales, 6);
  const { swapGrid } = widget;
  const widgets = [{ id: 6, type: widget.type, swapGrid: { records: [] } }];
  const body = { sid: sales.sid, errorMessage: "Too many rows to sort", widgets };
  server.fail("dashboard/update", { status: 200, body });
  const grid = sales.contentOf(widget, GridContent);
  const column = listLeaves(grid.gridData.columns).at(-1);
  if (column) await grid.onColumnSort(column, "DESC");
  expect(app.messages.box?.message).toBe("Too many rows to sort");
  expect(swapGrid).toBeDefined();
  expect(widget.swapGrid).toBe(swapGrid);
});

test("a row that is opened in a grid from before a filter brings the whole grid anew", async () => {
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
