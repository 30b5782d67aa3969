import { expect, onTestFinished, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { openClient } from "../../../tests/startClient.ts";
import { english } from "../../shared/text/english.ts";
import type { App } from "../app/App.ts";
import { changeFolderTree } from "../catalogue/changes/changeFolderTree.ts";
import type { Answer } from "../connection/Connection.ts";
import { FilterPanel } from "../filters/FilterPanel.ts";
import { ButtonWidget } from "../widgets/button/ButtonWidget.ts";
import type { DownLevel } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import {
  chart,
  freeGrid,
  openSample,
  startDashboards,
  unloaded,
  waitForAnswers,
  widgetOf,
} from "./dashboardFixture.ts";
import { toStoredLayout } from "./sharing/toStoredLayout.ts";
import { openShared } from "./walks/eventsFixture.ts";

const REGION = { keyId: 1, dimensionId: 1, hostCode: "R-2" };

test.each([
  { dataSet: DATA_SET.standard, isExplored: false },
  { dataSet: DATA_SET.standard, isExplored: true },
  { dataSet: DATA_SET.strict, isExplored: false },
  { dataSet: DATA_SET.strict, isExplored: true },
])(
  "a dashboard is shared with the user's steps, even after a restart of the server (%o)",
  async ({ dataSet, isExplored }) => {
    const { app, dashboard: source, server } = await openSample("Sales Overview", { dataSet });
    await source.update(widgetOf(source, 1), {
      downLevel: { keyId: 1, dimensionId: 1, hostCode: "R-2" },
    });
    if (isExplored) {
      await app.dashboards.exploreWidget(widgetOf(source, 1));
      await expect.poll(() => app.dashboards.current).not.toBe(source);
    }
    const { response } = app.session;
    const { viewerPath } = widgetOf(source, 1);
    server.restart();
    await app.entrance.guard.checkSession();
    await expect.poll(() => app.session.response).not.toBe(response);

    const { current } = app.dashboards;
    if (!current) throw new Error("No dashboard is open.");
    const layout = JSON.stringify(toStoredLayout(current));
    const answer = await current.saveOrShare<{ readonly message: string }>({
      action: "share",
      layout,
    });
    if (!answer.ok) throw new Error(answer.message);
    app.routes.go(`dashboards/${answer.data?.message}`);
    await expect.poll(() => app.dashboards.current).not.toBe(current);
    expect(app.dashboards.current?.widgets[0]?.viewerPath).toEqual(viewerPath);
  },
);

test.each([false, true])(
  "a tap after a lost session works without a message (saved before: %s)",
  async (isSaved) => {
    const { app, server } = await openSample("Sales Overview", { dataSet: DATA_SET.strict });
    const current = () => app.dashboards.current as Dashboard;
    const take = (downLevel: DownLevel) => current().update(widgetOf(current(), 1), { downLevel });
    const path = () => widgetOf(current(), 1).viewerPath;
    await take({ keyId: 1, dimensionId: 1, hostCode: "R-2" });
    if (isSaved) await saveAs(app, "Mine");
    const before = path();
    server.restart();
    await take({ isUplevel: true });
    expect(before?.viewerPathItems).toHaveLength(2);
    expect(path()?.viewerPathItems).toHaveLength(1);
    expect(app.messages.box).toBeUndefined();
    expect(server.refusals).toEqual([]);
  },
);

test("a saved dashboard can be saved under a new name although the session is lost meanwhile", async () => {
  const { app, server } = await openSample("Sales Overview", { dataSet: DATA_SET.strict });
  const { catalogue, dashboards, messages } = app;
  await saveOver(app);
  if (dashboards.current) catalogue.openSaveAsPanel(dashboards.current);
  await expect.poll(() => catalogue.saveAs?.serverPicker.isLoading).toBe(false);
  catalogue.saveAs?.setNewDashboardName("Mine, too");
  server.restart();
  await app.entrance.guard.checkSession();
  await waitForAnswers();
  expect(catalogue.saveAs?.panel.isOpen).toBe(true);
  await catalogue.saveAs?.saveAtServer();
  expect([dashboards.current?.title, messages.box]).toEqual(["Mine, too", undefined]);
});

test.each([DATA_SET.standard, DATA_SET.strict])(
  "an explored dashboard with an unfinished comment can be saved after a lost session (%i)",
  async (dataSet) => {
    const { app, explored, server } = await exploreMember(dataSet);
    explored.interaction.knowledge.dashboardInformation
      .findOrCreateDraft("comment")
      .setText("Half a");
    server.restart();
    await app.entrance.guard.checkSession();
    await saveAs(app, "Mine");
    expect([app.dashboards.current, explored.title]).toEqual([explored, "Mine"]);
    expect(server.refusals).toEqual([]);
  },
);

test.each([
  { dataSet: DATA_SET.standard, isSaved: false },
  { dataSet: DATA_SET.standard, isSaved: true },
  { dataSet: DATA_SET.strict, isSaved: false },
  { dataSet: DATA_SET.strict, isSaved: true },
])(
  "an explored dashboard keeps its member and comment if the server is busy after a restart (%o)",
  async ({ dataSet, isSaved }) => {
    const { app, current, explored, server } = await exploreMember(dataSet);
    if (isSaved) await saveAs(app, "Mine");
    explored.interaction.knowledge.dashboardInformation
      .findOrCreateDraft("comment")
      .setText("Half a");
    const { title } = explored;
    server.restart();
    // At first, the server is too busy to create the explored dashboard again.
    server.fail("dashboard/spawn", { status: 503 });
    await app.entrance.guard.checkSession();
    await waitForAnswers();
    const change = { parameters: { sort: undefined } };
    expect(await current().update(widgetOf(current(), 1), change)).toBe(true);
    expect(current()).toMatchObject({ title, widgets: IN_BENELUX });
    const { dashboardInformation } = current().interaction.knowledge;
    expect(dashboardInformation.findOrCreateDraft("comment").text).toBe("Half a");
  },
);

/** The explored dashboard has only this widget. */
const IN_BENELUX = [{ viewerPath: { viewerPathItems: [{ memberName: "Benelux" }, {}] } }];

/** Drills into a member of a widget, and then explores this widget. */
async function exploreMember(dataSet: number) {
  const { app, dashboard: source, server } = await openSample("Sales Overview", { dataSet });
  await source.update(widgetOf(source, 1), { downLevel: REGION });
  await app.dashboards.exploreWidget(widgetOf(source, 1));
  const current = () => app.dashboards.current as Dashboard;
  await expect.poll(current).not.toBe(source);
  return { app, current, explored: current(), server };
}

async function saveAs({ catalogue, dashboards }: App, name: string): Promise<void> {
  if (dashboards.current) catalogue.openSaveAsPanel(dashboards.current);
  const { saveAs } = catalogue;
  await expect.poll(() => saveAs?.serverPicker.isLoading).toBe(false);
  await saveAs?.serverPicker.open("/Private/");
  saveAs?.setNewDashboardName(name);
  await saveAs?.saveAtServer();
  expect(dashboards.current?.isSavedAsCopy).toBe(true);
}

/** Saves the dashboard in place of the original or, with a name, of another dashboard. */
async function saveOver({ catalogue, dashboards }: App, name?: string): Promise<void> {
  if (dashboards.current) catalogue.openSaveAsPanel(dashboards.current);
  const { saveAs } = catalogue;
  await expect.poll(() => saveAs?.serverPicker.isLoading).toBe(false);
  if (name) saveAs?.setNewDashboardName(name);
  await saveAs?.saveAtServer({ carryOverNotes: false });
  expect(dashboards.current).toMatchObject({ isSavedAsCopy: name !== undefined, saved: {} });
}

test("after a lost session, a dashboard that was saved twice has each step only once", async () => {
  const { app, dashboard, server } = await openSample("Sales Overview", {
    dataSet: DATA_SET.strict,
  });
  const path = () => widgetOf(app.dashboards.current ?? dashboard, 1).viewerPath?.viewerPathItems;
  await dashboard.update(widgetOf(dashboard, 1), { downLevel: REGION });
  const before = path();
  await saveOver(app);
  await saveAs(app, "Mine");
  const { sid } = dashboard;
  server.forgetRequests();
  server.restart();
  await app.entrance.guard.checkSession();
  await waitForAnswers();
  const { current = dashboard } = app.dashboards;
  await current.update(widgetOf(current, 1), { parameters: { sort: undefined } });
  expect(path()).toEqual(before);
  // A server that has forgotten the handle may return the original instead of the saved dashboard. So only
  // one request may contain the old handle.
  const updates = server.requestsFor("dashboard/update");
  expect(updates.filter(({ fields }) => fields.sid === sid)).toHaveLength(1);
  // The saved dashboard contains the step.
  expect(current.parameters.getWidgetParameter(1, "downLevels") ?? []).toEqual([]);
});

test.each([false, true])(
  "after a restart, a saved dashboard has each step only once (left meanwhile: %s)",
  async (isLeft) => {
    const { app, dashboard, device, server } = await openSample("Linked Widgets");
    const current = () => app.dashboards.current as Dashboard;
    const figures = () => [2, 3].map((id) => widgetOf(current(), id).chart?.series);
    // If this step were applied twice, it would remove the focus again.
    await dashboard.update(widgetOf(dashboard, 1), { downLevel: { focusPath: [REGION] } });
    await waitForAnswers();
    const before = figures();
    await saveOver(app);
    if (isLeft) app.routes.go("home");
    await waitForAnswers();
    server.restart();
    await app.entrance.guard.checkSession();
    if (isLeft) device.page.back();
    await expect.poll(current).toBeDefined();
    await waitForAnswers();
    await current().update(undefined);
    await waitForAnswers();
    expect(figures()).toEqual(before);
  },
);

const gridOf = (dashboard: Dashboard | undefined) => dashboard && widgetOf(dashboard, 6).swapGrid;

/** Adds a column to the grid, which only the server stores. Returns the grid with the new column. */
async function addColumn(dashboard: Dashboard) {
  const addedOrRemovedMeasures = [{ dataIndex: "diff_1", addedColumnType: "diff" }];
  const gridSetup = JSON.stringify({ addedOrRemovedMeasures, measureExpansion: null });
  const fields = { subAction: "applyGridSetup", gridSetup };
  await dashboard.update(widgetOf(dashboard, 6), { fields, isStoredByServer: true });
  return gridOf(dashboard);
}

test.each([false, true])(
  "an added column is saved after the server has forgotten the handle (saved before: %s)",
  async (isSaved) => {
    const { app, dashboard, server } = await openSample("Sales Overview");
    const withColumn = await addColumn(dashboard);
    if (isSaved) await saveAs(app, "Mine before");
    server.restart();
    await app.entrance.guard.checkSession();
    await saveAs(app, "Mine");
    app.routes.go("home");
    await expect.poll(() => app.dashboards.current).toBeUndefined();
    await app.dashboards.showDashboard("&dashboard=Mine", { addsHistoryEntry: true });
    expect(gridOf(app.dashboards.current)).toEqual(withColumn);
  },
);

test.each<[string, (app: App) => unknown]>([
  ["was never saved", () => undefined],
  ["was saved before", saveOver],
  ["was saved as a copy before", (app) => saveAs(app, "Mine")],
])(
  "an added column remains after restarts and a reload, in a dashboard that %s",
  async (_, save) => {
    const { app, dashboard, device, server } = await openSample("Sales Overview");
    await save(app);
    const withColumn = await addColumn(dashboard);
    server.restart();
    await app.entrance.guard.checkSession();
    await waitForAnswers();
    expect(gridOf(app.dashboards.current)).toEqual(withColumn);
    server.restart();
    // Right after the restart, the proxy still reports that the server is unavailable.
    server.fail("dashboard/open", { status: 503 });
    const { client } = await openClient({ device, server });
    await expect.poll(() => gridOf(client.app?.dashboards.current)).toEqual(withColumn);
  },
);

test.each<[string, (app: App) => unknown]>([
  ["in place of the original", saveOver],
  ["as a copy", (app) => saveAs(app, "Mine")],
])(
  "a shared dashboard that was saved %s is the same after a restart and a reload",
  async (_, save) => {
    const visit = await openSample("Sales Overview");
    const pathOf = ({ dashboards: { current } }: App) =>
      current && widgetOf(current, 1).viewerPath?.viewerPathItems;
    await visit.dashboard.update(widgetOf(visit.dashboard, 1), { downLevel: REGION });
    const path = pathOf(visit.app);
    await openShared(visit);
    await save(visit.app);
    visit.server.restart();
    const { client } = await openClient(visit);
    await expect.poll(() => client.app && pathOf(client.app)).toEqual(path);
  },
);

const isOk = async (pendingAnswer: Promise<Answer<unknown>>) => (await pendingAnswer).ok;

test.each<[string, (dashboard: Dashboard, app: App) => Promise<boolean>]>([
  [
    "drill into a member",
    (dashboard) => dashboard.update(widgetOf(dashboard, 1), { downLevel: REGION }),
  ],
  ["open a dialog", (dashboard) => isOk(dashboard.requestData({ widgetId: 1 }))],
  [
    "share the dashboard",
    (dashboard) => {
      const layout = JSON.stringify(toStoredLayout(dashboard));
      return isOk(dashboard.saveOrShare({ action: "share", layout }));
    },
  ],
  [
    "explore a widget",
    async (dashboard, { dashboards }) => {
      await dashboards.exploreWidget(widgetOf(dashboard, 1));
      await waitForAnswers();
      return dashboards.current?.isExplored === true;
    },
  ],
  [
    "make the dashboard their home page",
    async ({ description: { path = "" } }, app) =>
      (await changeFolderTree(app, { treeAction: "sethome", path })) !== undefined,
  ],
])(
  "after a restart of the server, users can %s with one tap as soon as they return",
  async (_, tap) => {
    const options = { dataSet: DATA_SET.strict };
    const { app, dashboard, device, server } = await openSample("Sales Overview", options);
    device.lifecycle.fireEvent("pause");
    server.restart();
    device.lifecycle.fireEvent("resume");
    expect(await tap(dashboard, app)).toBe(true);
    expect(app.messages.box).toBeUndefined();
  },
);

test("sharing and saving work with one tap if the server has closed the dashboard", async () => {
  const options = { dataSet: DATA_SET.strict };
  const { app, dashboard, server } = await openSample("Sales Overview", options);
  await dashboard.update(widgetOf(dashboard, 1), { downLevel: REGION });
  const { viewerPath } = widgetOf(dashboard, 1);
  server.forgetOpenDashboards();
  const layout = JSON.stringify(toStoredLayout(dashboard));
  expect(await isOk(dashboard.saveOrShare({ action: "share", layout }))).toBe(true);
  server.forgetOpenDashboards();
  await saveAs(app, "Mine");
  await app.dashboards.showDashboard("&dashboard=Mine", { addsHistoryEntry: true });
  const { current } = app.dashboards;
  expect(current && widgetOf(current, 1).viewerPath).toEqual(viewerPath);
  expect(app.messages.box).toBeUndefined();
});

test.each<[string, (dashboard: Dashboard) => Promise<boolean>]>([
  ["drill into a member", (sales) => sales.update(widgetOf(sales, 1), { downLevel: REGION })],
  ["open a dialog", (sales) => isOk(sales.requestData({ widgetId: 1, subAction: "getMeasures" }))],
  ["load another widget", (sales) => isOk(sales.refresh({ widgetId: 2 }, { mask: false }))],
])(
  "users can %s with one tap if the server has closed the dashboard while they were reading",
  async (_, act) => {
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    const { app, dashboard, server } = await openSample("Sales Overview", {
      dataSet: DATA_SET.strict,
    });
    vi.setSystemTime(Date.now() + 5 * 60_000);
    server.forgetOpenDashboards();
    expect(await act(dashboard)).toBe(true);
    expect([app.dashboards.current, app.messages.box]).toEqual([dashboard, undefined]);
  },
);

test("an explored widget keeps its new type if the server has closed the dashboard while the user was reading", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { explored, server } = await exploreMember(DATA_SET.standard);
  const [widget] = explored.widgets;
  const fields = { subAction: "switchAnalysisType", newWidgetType: "trend" };
  await explored.update(widget, { fields, isStoredByServer: true });
  expect(explored.widgets[0]?.kind).toBe("trend");
  vi.setSystemTime(Date.now() + 30 * 60_000);
  server.forgetOpenDashboards();
  await explored.update(explored.widgets[0], { downLevel: { isUplevel: true } });
  expect(explored.widgets[0]?.kind).toBe("trend");
});

/** The server refuses to update the dashboard unless the user has drilled into the region. */
function refuseUpdatesWithoutRegion(device: App["device"]): void {
  const { fetch } = device;
  vi.spyOn(device, "fetch").mockImplementation(async (request) => {
    const requestBody = await request.clone().text();
    const isRefused =
      requestBody.includes("action=update") && !requestBody.includes(REGION.hostCode);
    return isRefused ? new Response("{}", { status: 500 }) : fetch(request);
  });
}

test("the user can change a dashboard whose current state the server refuses", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { dashboard, device } = await openSample("Sales Overview", { dataSet: DATA_SET.strict });
  vi.setSystemTime(Date.now() + 5 * 60_000);
  refuseUpdatesWithoutRegion(device);
  expect(await dashboard.update(widgetOf(dashboard, 1))).toBe(false);
  expect(await dashboard.update(widgetOf(dashboard, 1), { downLevel: REGION })).toBe(true);
});

test("after a long pause, one tap changes an explored dashboard whose current state the server refuses", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { app, dashboard } = await openSample("Sales Overview", { dataSet: DATA_SET.strict });
  await app.dashboards.exploreWidget(widgetOf(dashboard, 1));
  await expect.poll(() => app.dashboards.current?.isExplored).toBe(true);
  vi.setSystemTime(Date.now() + 30 * 60_000);
  refuseUpdatesWithoutRegion(app.device);
  const explored = app.dashboards.current as Dashboard;
  expect(await explored.update(widgetOf(explored, 1), { downLevel: REGION })).toBe(true);
});

test.each([DATA_SET.standard, DATA_SET.strict])(
  "the user sees why the server refuses a request, and the dashboard stays open (%i)",
  async (dataSet) => {
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    const { app, explored, server } = await exploreMember(dataSet);
    await saveAs(app, "Mine");
    vi.setSystemTime(Date.now() + 5 * 60_000);
    server.fail("dashboard/update", { status: 200, body: { errorMessage: "No right." } });
    expect(await explored.update(widgetOf(explored, 1), { downLevel: REGION })).toBe(false);
    expect(app.messages.box?.message).toBe("No right.");
    server.fail("dashboard/share", { status: 500, body: { errorMessage: "No right." } });
    const layout = JSON.stringify(toStoredLayout(explored));
    expect(await isOk(explored.saveOrShare({ action: "share", layout }))).toBe(false);
    server.fail("dashboard/share", { status: 500, body: { errorMessage: "No right." } });
    // The server is too busy to say whether it knows the handle.
    server.fail("dashboard/update", { status: 503 });
    expect(await isOk(explored.saveOrShare({ action: "share", layout }))).toBe(false);
    expect(app.dashboards.current).toBe(explored);
  },
);

test("if a refusal with the status 200 shows that the handle is invalid, the next tap can save the dashboard", async () => {
  const { app, server } = await openSample("Sales Overview");
  server.forgetOpenDashboards();
  await expect(saveAs(app, "Mine")).rejects.toThrow();
  expect(app.messages.box?.message).toBe("Please open the dashboard again before you save it.");
  await saveAs(app, "Mine");
});

test("while the client checks whether the handle is valid, the page is blocked and the user can cancel", async () => {
  const { app, dashboard, server } = await openSample("Sales Overview");
  server.fail("dashboard/share", { status: 500, body: { errorMessage: "Not allowed." } });
  server.delay("dashboard/update", 1000, 1);
  const layout = JSON.stringify(toStoredLayout(dashboard));
  const shared = dashboard.saveOrShare({ action: "share", layout });
  server.forgetRequests();
  await expect.poll(() => server.requestsFor("dashboard/update")).toHaveLength(1);
  expect(app.mask.isBlocking).toBe(true);
  app.mask.cancel?.();
  expect(await shared).toMatchObject({ ok: false, message: "Not allowed." });
  expect(app.mask.isBlocking).toBe(false);
});

test("an explored dashboard that can't be saved can still be changed, even if its original is deleted", async () => {
  const { app, explored, server } = await exploreMember(DATA_SET.strict);
  const refuse = (match: string, errorMessage: string) =>
    server.fail(match, { status: 200, body: { errorMessage }, times: 9 });
  refuse("dashboard/save", "No right to save here.");
  refuse("dashboard/spawn", "This dashboard is gone.");
  await expect(saveAs(app, "Mine")).rejects.toThrow();
  expect(app.messages.box?.message).toBe("No right to save here.");
  expect(await explored.update(widgetOf(explored, 1), { parameters: { sort: undefined } })).toBe(
    true,
  );
});

test("a lost request that checks the handle doesn't cost the user a tap", async () => {
  const options = { dataSet: DATA_SET.strict };
  const { app, dashboard, server } = await openSample("Sales Overview", options);
  server.restart();
  server.fail("dashboard/update", { status: 0 });
  await app.entrance.guard.checkSession();
  await waitForAnswers();
  expect(await dashboard.update(widgetOf(dashboard, 1), { downLevel: REGION })).toBe(true);
});

test("while a new handle is requested, the page is blocked", async () => {
  const { app, dashboard, device, server } = await openSample("Sales Overview");
  device.lifecycle.fireEvent("pause");
  server.restart();
  device.lifecycle.fireEvent("resume");
  const change = dashboard.update(widgetOf(dashboard, 1), { downLevel: REGION });
  expect(app.mask.isBlocking).toBe(true);
  expect([await change, app.mask.isBlocking]).toEqual([true, false]);
});

test("a user who leaves while the session is renewed can use the next page at once", async () => {
  const { app, explored, server } = await exploreMember(DATA_SET.standard);
  await saveAs(app, "Mine");
  server.delay("authentication/login", 300, 1);
  server.forgetRequests();
  server.restart();
  const change = explored.update(widgetOf(explored, 1), { downLevel: { isUplevel: true } });
  await expect.poll(() => server.requestsFor("authentication/login")).toHaveLength(1);
  app.routes.go("home");
  expect(app.mask.isBlocking).toBe(false);
  await change;
  await waitForAnswers();
  expect([app.routes.route, app.pages.shown]).toEqual(["home", "homeTab"]);
});

test("a dashboard that is tapped while a saved one is restored opens", async () => {
  const { app, server } = await openSample("Sales Overview");
  await saveOver(app);
  server.delay("dashboard/open", 300);
  server.restart();
  await app.dashboards.showDashboard("&dashboard=Returns Desk", { addsHistoryEntry: true });
  expect(app.dashboards.current?.title).toBe("Returns Desk");
});

test("a saved dashboard that can't be restored at first is restored by a later request", async () => {
  const { app, dashboard, server } = await openSample("Sales Overview");
  await saveOver(app);
  const { sid } = dashboard;
  server.restart();
  server.fail("dashboard/update", { status: 500, times: 2 });
  await app.entrance.guard.checkSession();
  await waitForAnswers();
  await dashboard.reloadFailedWidget(widgetOf(dashboard, 1));
  expect(dashboard.sid).not.toBe(sid);
  expect([app.dashboards.current, app.messages.box]).toEqual([dashboard, undefined]);
});

test.each(["restart", "expireSessions"] as const)(
  "the first tap after a night also updates the widgets that follow the changed one (%s)",
  async (end) => {
    const { dashboard, device, server } = await openSample("Linked Widgets");
    const figures = () => [2, 3].map((id) => widgetOf(dashboard, id).chart?.series);
    const before = figures();
    device.lifecycle.fireEvent("pause");
    server[end]();
    device.lifecycle.fireEvent("resume");
    await dashboard.update(widgetOf(dashboard, 1), { downLevel: { focusPath: [REGION] } });
    await expect.poll(() => figures().filter((each, at) => each === before[at])).toEqual([]);
  },
);

test.each([DATA_SET.standard, DATA_SET.strict])(
  "after a night, an open dashboard shows new figures when the server is reachable (data set %i)",
  async (dataSet) => {
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    const { app, dashboard, device, server } = await openSample("Linked Widgets", { dataSet });
    const figures = () => [2, 3].map((id) => widgetOf(dashboard, id).chart?.series);
    const before = figures();
    const comeBack = async () => {
      device.lifecycle.fireEvent("pause");
      device.lifecycle.fireEvent("resume");
      await app.entrance.guard.checkSession();
      await waitForAnswers();
    };
    await comeBack();
    expect(figures().map((each, at) => each === before[at])).toEqual([true, true]);

    vi.setSystemTime(Date.now() + 24 * 3_600_000);
    server.disconnect();
    await comeBack();
    expect(figures().map((each, at) => each === before[at])).toEqual([true, true]);
    server.reconnect();
    await app.entrance.guard.reconnect();
    await expect.poll(() => figures().filter((each, at) => each === before[at])).toEqual([]);
  },
);

test("after a night, a text stays visible until a newer one has loaded", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { dashboard, device, server } = await openSample("Store Manager's Day");
  const text = widgetOf(dashboard, 1);
  vi.setSystemTime(Date.now() + 24 * 3_600_000);
  const { fetch } = device;
  vi.spyOn(device, "fetch").mockImplementation(async (request) => {
    const answer = await fetch(request);
    const text = await answer.text();
    return new Response(text.replace("Black Week is over", "Sale begins"), answer);
  });
  const comeBack = () => {
    device.lifecycle.fireEvent("pause");
    device.lifecycle.fireEvent("resume");
  };
  // Two of these requests check whether the server knows the handle.
  server.fail("dashboard/update", { status: 500, times: 8 });
  comeBack();
  await expect.poll(() => dashboard.loadStateOf(widgetOf(dashboard, 6))).toHaveProperty("failure");
  expect(dashboard.loadStateOf(text)).toBeUndefined();
  comeBack();
  await expect.poll(() => text.properties?.content).toContain("Sale begins");
});

test.each([
  [
    "an error message of the server",
    { status: 200, body: { errorMessage: "Not yours." } },
    { failure: "Not yours." },
  ],
  ["an error if the server fails", { status: 500 }, { failure: english.IDS_UNEXPECTED_ERROR }],
  // In these networks, the server is unreachable, and old figures are better than none.
  [
    "the old figures if a page of the network answers",
    { status: 200, body: "<html></html>" },
    undefined,
  ],
  [
    "the old figures if the network requires a sign-in",
    { status: 511, body: "<html></html>" },
    undefined,
  ],
])("after a night, widgets show %s", async (_, answer, expected) => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { app, dashboard, device, server } = await openSample("Linked Widgets");
  const state = () => dashboard.loadStateOf(widgetOf(dashboard, 2));
  const lookAgain = async () => {
    device.lifecycle.fireEvent("pause");
    device.lifecycle.fireEvent("resume");
    await app.entrance.guard.checkSession();
    await waitForAnswers();
  };
  vi.setSystemTime(Date.now() + 24 * 3_600_000);
  server.restart();
  server.fail("dashboard", { ...answer, times: 20 });
  await lookAgain();
  await expect.poll(state).toEqual(expected);
  // When the user returns again, the widgets load without a tap.
  await expect.poll(() => lookAgain().then(state)).toBeUndefined();
});

test("if a dashboard is visible overnight, the first tap loads the new figures of all widgets", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { dashboard, server } = await openSample("Linked Widgets");
  const figures = () => [2, 3].map((id) => widgetOf(dashboard, id).chart?.series);
  const before = figures();
  vi.setSystemTime(Date.now() + 24 * 3_600_000);
  const sort = () => dashboard.update(widgetOf(dashboard, 1), { parameters: { sort: undefined } });
  server.disconnect();
  await sort();
  expect(figures().map((each, at) => each === before[at])).toEqual([true, true]);
  server.reconnect();
  await sort();
  await expect.poll(() => figures().filter((each, at) => each === before[at])).toEqual([]);
});

/** Opens a dashboard. Then a colleague replaces its widgets, and the server restarts. */
async function openChanged(dataSet: number = DATA_SET.strict, copyName?: string) {
  const { app, dashboard, ...opened } = await openSample("Where We Grow", { dataSet });
  const { server } = opened;
  await dashboard.update(widgetOf(dashboard, 1), { downLevel: REGION });
  if (copyName) await saveAs(app, copyName);
  const { app: colleague } = await openSample("Sales Overview", { dataSet, server });
  await saveOver(colleague, "Where We Grow");
  server.forgetRequests();
  server.restart();
  return { ...opened, app, colleague, dashboard };
}

const titlesIn = (app?: App) => app?.dashboards.current?.widgets.map(({ title }) => title);

test("after a night, an open dashboard shows the widgets that a colleague has added", async () => {
  const { app, colleague } = await openChanged();
  await app.entrance.guard.checkSession();
  await expect.poll(() => titlesIn(app)).toEqual(titlesIn(colleague));
  expect(app.messages.box).toBeUndefined();
});

test.each([undefined, "Mine"])(
  "widgets of a colleague only appear after the user has closed the filter panel (copy: %s)",
  async (copyName) => {
    const { app, colleague, dashboard } = await openChanged(DATA_SET.strict, copyName);
    const expected = titlesIn(copyName ? app : colleague);
    dashboard.interaction.openFilterPanel();
    const { currentCard } = dashboard.interaction;
    await app.entrance.guard.checkSession();
    await waitForAnswers();
    expect(app.dashboards.current?.interaction.currentCard).toBe(currentCard);
    currentCard?.panel.discardAndClose();
    await dashboard.update(undefined);
    await expect.poll(() => titlesIn(app)).toEqual(expected);
  },
);

test.each([
  { dataSet: DATA_SET.standard, isReloaded: false },
  { dataSet: DATA_SET.standard, isReloaded: true },
  { dataSet: DATA_SET.strict, isReloaded: false },
  { dataSet: DATA_SET.strict, isReloaded: true },
])(
  "after a night, a copy doesn't get the widgets that a colleague has added to its original (%o)",
  async ({ dataSet, isReloaded }) => {
    const { app, device, stopClient, server } = await openChanged(dataSet, "Mine");
    const before = titlesIn(app);
    if (isReloaded) stopClient();
    else await app.entrance.guard.checkSession();
    const { client } = isReloaded ? await openClient({ device, server }) : { client: { app } };
    await expect.poll(() => client.app?.dashboards.current?.title).toBe("Mine");
    await waitForAnswers();
    await client.app?.dashboards.current?.update(undefined);
    expect(titlesIn(client.app)).toEqual(before);
  },
);

test.each<[string, string, (colleague: App, original: Dashboard) => Promise<unknown>]>([
  ["drilled into a member in", "", openMember],
  ["drilled into a member in", "Half a", openMember],
  ["deleted", "", remove],
  ["deleted", "Half a", remove],
])(
  "after a night, a copy stays as it was, although a colleague has %s its original (comment: %o)",
  async (_, comment, change) => {
    const { app, server } = await openSample("Sales Overview");
    await saveAs(app, "Mine");
    const current = () => app.dashboards.current as Dashboard;
    const path = () => widgetOf(current(), 1).viewerPath;
    const commentOf = () =>
      current().interaction.knowledge.dashboardInformation.findOrCreateDraft("comment");
    const before = path();
    commentOf().setText(comment);
    const { app: colleague, dashboard } = await openSample("Sales Overview", { server });
    await change(colleague, dashboard);
    server.restart();
    await app.entrance.guard.checkSession();
    await waitForAnswers();
    expect(
      await current().update(widgetOf(current(), 1), { parameters: { sort: undefined } }),
    ).toBe(true);
    expect(path()).toEqual(before);
    expect(commentOf().text).toBe(comment);
  },
);

async function openMember(colleague: App, original: Dashboard): Promise<void> {
  await original.update(widgetOf(original, 1), { downLevel: REGION });
  await saveOver(colleague);
}

function remove(colleague: App, { description: { id, path = "" } }: Dashboard) {
  return changeFolderTree(colleague, { treeAction: "removedashboard", id: id ?? null, path });
}

test("after a night, a new filter selection is applied to the copy, not to its original", async () => {
  const { app, server } = await openSample("Sales Overview");
  await saveAs(app, "Mine");
  const current = () => app.dashboards.current as Dashboard;
  const path = () => widgetOf(current(), 1).viewerPath?.viewerPathItems;
  const before = path();
  current().interaction.openFilterPanel();
  const filters = current().interaction.findOpenCard(FilterPanel);
  const stores = filters?.editors.find(({ title }) => title === "Store");
  stores?.picker.openOrToggleMember({ hostCode: "S045", name: "Ghent" });
  const { app: colleague, dashboard } = await openSample("Sales Overview", { server });
  await openMember(colleague, dashboard);
  server.restart();
  await app.entrance.guard.checkSession();
  await waitForAnswers();
  await filters?.panel.applyAndClose();
  await expect.poll(path).toEqual(before);
  expect(current().filterSummary).toBe("Store: S045");
});

test("after a night, an unfinished layout of a saved dashboard can be saved", async () => {
  const { app, server } = await openSample("Sales Overview");
  await saveAs(app, "Mine");
  await app.dashboards.showDashboard("&dashboard=Mine", { addsHistoryEntry: true });
  await saveOver(app);
  const editor = () => (app.dashboards.current as Dashboard).editor;
  await editor().startEditing();
  editor().setTitle("My stores");
  server.restart();
  await app.entrance.guard.checkSession();
  await waitForAnswers();
  await editor().saveLayout();
  await waitForAnswers();
  expect(app.messages.box?.message).toBe(app.texts.DASHBOARD_SAVED_SUCCESS);
});

test("a search that begins while a dashboard is opened again shows its results", async () => {
  const { app, server } = await openChanged();
  server.delay("dashboard/open", 100, 1);
  server.delay("dashboard/search", 400, 1);
  const checked = app.entrance.guard.checkSession();
  await expect.poll(() => server.requestsFor("dashboard/open")).toHaveLength(1);
  app.routes.go("search/sales");
  await checked;
  await expect.poll(() => app.pages.shown).not.toBe("dashboardView");
  expect([app.routes.route, app.messages.box]).toEqual(["search/sales", undefined]);
});

test("a dashboard that stays visible shows the figures of each new day in the morning", async () => {
  const now = new Date("2026-12-31T23:50:00");
  vi.useFakeTimers({ toFake: ["Date", "performance"], now });
  onTestFinished(() => void vi.useRealTimers());
  const { app, dashboard, server } = await openSample("Linked Widgets");
  const stateOf = () => dashboard.loadStateOf(widgetOf(dashboard, 2));
  const isAnewAt = async (time: string) => {
    const { chart } = widgetOf(dashboard, 2);
    vi.advanceTimersByTime(new Date(time).getTime() - Date.now());
    await app.entrance.guard.checkSession();
    await waitForAnswers();
    return widgetOf(dashboard, 2).chart !== chart;
  };
  // At night, servers are still loading the new figures.
  expect(await isAnewAt("2027-01-01T00:10:00")).toBe(false);
  expect(await isAnewAt("2027-01-01T07:00:00")).toBe(true);
  expect(await isAnewAt("2027-01-01T23:00:00")).toBe(false);

  // Some servers restart at night. The client then loads figures that are outdated in the morning.
  server.restart();
  await isAnewAt("2027-01-02T02:00:00");
  await expect.poll(() => dashboard.hasFiguresOfEarlierDay).toBe(false);
  await waitForAnswers();
  expect(await isAnewAt("2027-01-02T06:00:00")).toBe(true);

  // Other servers haven't finished in the morning.
  server.fail("dashboard/update", { status: 500, times: 6 });
  await isAnewAt("2027-01-03T06:00:00");
  expect(stateOf()).toHaveProperty("failure");
  await isAnewAt("2027-01-03T06:01:00");
  expect(stateOf()).toHaveProperty("failure");
  expect(await isAnewAt("2027-01-03T06:11:00")).toBe(true);
  expect(stateOf()).toBeUndefined();
});

test("dashboards that stay open don't all load the new figures at the same minute", async () => {
  const now = new Date("2026-12-31T05:55:00");
  vi.useFakeTimers({ toFake: ["Date", "performance"], now });
  onTestFinished(() => void vi.useRealTimers());
  const { app, server } = await openSample("Linked Widgets");
  server.forgetRequests();
  const askedAfter = async (minutes: number) => {
    vi.advanceTimersByTime(minutes * 60_000);
    await app.entrance.guard.checkSession();
    await waitForAnswers();
    return server.requestsFor("dashboard/update").length;
  };
  expect(await askedAfter(5.5)).toBe(0);
  expect(await askedAfter(5)).toBe(1);
});

test.each([
  ["after a laptop has slept overnight", "2026-12-30T18:00:00"],
  ["after the clock of a tablet was days ahead", "2027-01-02T08:00:00"],
])("an open dashboard loads the figures of the new day %s", async (_, before) => {
  // Only `Date` is changed, because in many browsers `performance.now()` stops while a device sleeps.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(before) });
  onTestFinished(() => void vi.useRealTimers());
  const { app, server } = await openSample("Linked Widgets");
  server.forgetRequests();
  vi.setSystemTime(new Date("2026-12-31T08:00:00"));
  await app.entrance.guard.checkSession();
  await expect.poll(() => server.requestsFor("dashboard/update")).toHaveLength(1);
});

test("a focus that is removed after a restart is removed from all widgets that follow it", async () => {
  const options = { dataSet: DATA_SET.strict };
  const { app, dashboard, server } = await openSample("Linked Widgets", options);
  const figures = () => [2, 3].map((id) => widgetOf(dashboard, id).chart?.series);
  const before = figures();
  const focusPath = [{ keyDim: { keyId: 1, dimId: 1 }, hostCode: "R-2" }];
  const focus = () => dashboard.update(widgetOf(dashboard, 1), { downLevel: { focusPath } });
  await focus();
  await expect.poll(figures).not.toEqual(before);
  server.restart();
  await app.entrance.guard.checkSession();
  await waitForAnswers();
  await focus();
  await expect.poll(figures).toEqual(before);
});

test("a late answer from before a restart removes neither steps nor the new handle", async () => {
  const options = { dataSet: DATA_SET.strict };
  const { app, dashboard, server } = await openSample("Sales Overview", options);
  await dashboard.update(widgetOf(dashboard, 1), { downLevel: REGION });
  const { sid } = dashboard;
  server.delay("dashboard/update", 300, 1);
  const late = dashboard.update(widgetOf(dashboard, 1));
  await waitForAnswers();
  server.restart();
  await app.entrance.guard.checkSession();
  await expect.poll(() => dashboard.sid).not.toBe(sid);
  await late;
  expect(dashboard.sid).not.toBe(sid);
  expect(dashboard.parameters.getWidgetParameter(1, "downLevels")).toHaveLength(1);
});

test("a dashboard without any figures can be used after a lost session", async () => {
  const options = { dataSet: DATA_SET.strict, isPhone: true };
  const { app, dashboard, server } = await openSample("Sales Overview", options);
  const widget = widgetOf(dashboard, 1);
  const body = { sid: dashboard.sid, widgets: [] };
  server.fail("dashboard/update", { status: 200, body, times: 2 });
  await dashboard.update(widget, { downLevel: REGION });
  await waitForAnswers();
  expect(dashboard.loadStateOf(widget)).toEqual({ failure: app.texts.NO_DATA_AVAILABLE });
  server.restart();
  await app.entrance.guard.checkSession();
  await waitForAnswers();
  expect(await dashboard.update(widget, { downLevel: { isUplevel: true } })).toBe(true);
});

test("if the handle can't be checked because the connection is lost, the dashboard isn't opened again", async () => {
  const { app, open, server, updates } = await startDashboards();
  const sales = await open();
  server.fail("dashboard/update", { times: 2, body: { errorMessage: "Unknown sid" } });
  server.fail("dashboard/update", { status: 0 });
  for (const hostCode of ["S-1", "S-2"]) {
    await sales.update(widgetOf(sales, 4), { downLevel: { hostCode } });
  }
  await expect.poll(() => updates()).toHaveLength(3);
  await waitForAnswers();
  expect(updates()).toHaveLength(3);
  expect(app.dashboards.current).toBe(sales);
});

test("an overloaded server gets no further requests for waiting widgets", async () => {
  const { app, open, server, updates } = await startDashboards({ isPhone: true });
  server.fail("dashboard/update", { status: 503, body: "<h1>Busy</h1>", times: 20 });
  const widgets = [chart(1), ...[2, 3, 4].map((id) => chart(id, unloaded))];
  const sales = await open(freeGrid({ widgets }));
  sales.loadVisibleWidgets();
  await waitForAnswers();
  expect(updates()).toMatchObject([{ widgetIds: "[2,3,4]" }]);
  for (const hostCode of ["S-1", "S-2"]) {
    await sales.update(widgetOf(sales, 1), { downLevel: { hostCode } });
  }
  await waitForAnswers();
  expect(updates()).toHaveLength(3);
  expect(app.dashboards.current).toBe(sales);
});

test.each([504, 0])(
  "widgets that take the server too long are requested one by one, but only once (status %i)",
  async (status) => {
    const { open, server, updates } = await startDashboards({ isPhone: true });
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    server.fail("dashboard/update", { status, times: 20 });
    const widgets = [chart(1), ...[2, 3].map((id) => chart(id, unloaded))];
    const sales = await open(freeGrid({ widgets }));
    sales.loadVisibleWidgets();
    await vi.advanceTimersByTimeAsync(15_000);
    const requestedIds = updates().map(({ widgetId, widgetIds }) => widgetId ?? widgetIds);
    expect(requestedIds).toEqual(["[2,3]", "2", "3"]);
  },
);

test.each([
  ["a moment", 1, 2500],
  ["some seconds", 2, 13_000],
])(
  "widgets that an overloaded server has refused are loaded after %s",
  async (_, times, withinMs) => {
    const { open, prepare, server, updates } = await startDashboards({ isPhone: true });
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    server.fail("dashboard/update", { status: 429, times });
    const widgets = [chart(1), ...[2, 3].map((id) => chart(id, unloaded))];
    prepare("update", { sid: "s1", widgets: [chart(2), chart(3)] });
    const sales = await open(freeGrid({ widgets }));
    sales.loadVisibleWidgets();
    const states = () => [2, 3].map((id) => sales.loadStateOf(widgetOf(sales, id)));
    await vi.advanceTimersByTimeAsync(100);
    expect([updates().length, ...states()]).toEqual([1, "loading", "loading"]);
    await vi.advanceTimersByTimeAsync(withinMs);
    expect([updates().length, ...states()]).toEqual([times + 1, undefined, undefined]);
  },
);

test("widgets that wait for an overloaded server are loaded at once when the connection is back", async () => {
  const { open, prepare, server, updates } = await startDashboards({ isPhone: true });
  server.fail("dashboard/update", { status: 502 });
  const sales = await open(freeGrid({ widgets: [chart(1), chart(2, unloaded)] }));
  sales.loadVisibleWidgets();
  await waitForAnswers();
  prepare("update", { sid: "s1", widgets: [chart(2)] });
  sales.refreshAfterReconnect();
  await waitForAnswers();
  expect([updates().length, sales.loadStateOf(widgetOf(sales, 2))]).toEqual([2, undefined]);
});

test("in the background, a new session loads no figures until the user returns", async () => {
  const { app, device, server } = await openSample("Linked Widgets");
  const updates = () => server.requestsFor("dashboard/update");
  device.lifecycle.fireEvent("pause");
  server.restart();
  server.forgetRequests();
  await app.alerts.loadUnreadCount();
  await expect.poll(() => server.requestsFor("authentication/login")).toHaveLength(1);
  await waitForAnswers();
  expect(updates()).toEqual([]);
  device.lifecycle.fireEvent("resume");
  await expect.poll(updates).toHaveLength(1);
});

test.each([
  [DATA_SET.standard, "restart"],
  [DATA_SET.strict, "restart"],
  [DATA_SET.strict, "expireSessions"],
] as const)(
  "the filters contain the dates of a button that is tapped right after a lost session (data set %i, %s)",
  async (dataSet, lose) => {
    const { dashboard, server } = await openSample("Store Manager's Day", { dataSet });
    server[lose]();
    await new ButtonWidget(widgetOf(dashboard, 3), dashboard).performButtonAction();
    await waitForAnswers();
    expect(dashboard.filterSummary).toBe("Last 30 days");
  },
);
