import { expect, onTestFinished, test, vi } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import type { SampleServer } from "../../../../sample-server/SampleServer.ts";
import { type JsonObject, parseUriEncodedJson } from "../../../shared/core/json.ts";
import { openLinkDuring, waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { viewOf } from "../../widgets/viewOf.ts";
import { Widget } from "../../widgets/Widget.ts";
import type { WidgetParameter } from "../../widgets/WidgetParameters.ts";
import { IDS, namesIn, startOffline } from "../offlineFixture.ts";

const modesIn = (fields: { readonly widgets?: string } | undefined) =>
  Object.fromEntries(
    (parseUriEncodedJson(fields?.widgets ?? "") as WidgetParameter[]).map(({ id, mode }) => [
      id,
      mode,
    ]),
  );

test.each([true, false])(
  "saving requests each widget in its other mode without switching it (server answers: %s)",
  async (isAnswered) => {
    const { open, save, server, updates } = await startOffline();
    const dashboard = await open();
    const shown = dashboard.widgets.map(({ id, properties }) => [id, properties?.mode]);
    const missing = dashboard.widgets.filter(({ isLoaded }) => !isLoaded).map(({ id }) => id);
    if (!isAnswered) server.fail("dashboard/update", { status: 500 });
    expect(await save(dashboard, "Cellar", "Mine")).toBe(isAnswered);

    const sent = updates().find(({ subAction }) => subAction === "offlineSync");
    expect(sent).toMatchObject({
      id: dashboard.openedId,
      fullWidgetRefresh: "false",
      widgetIds: JSON.stringify(missing),
    });
    const turned = { chart: "grid", grid: "chart" };
    const charts = shown.filter(([, mode]) => mode === "chart" || mode === "grid");
    expect(modesIn(sent)).toMatchObject(
      Object.fromEntries(charts.map(([id, mode]) => [id, turned[mode as "chart"]])),
    );

    const states: { id: number; mode?: string }[] = JSON.parse(sent?.widgetStates ?? "");
    expect(states.map(({ id, mode }) => [id, mode])).toEqual(shown);
    expect(dashboard.widgets.map(({ id, properties }) => [id, properties?.mode])).toEqual(shown);
    await dashboard.update(dashboard.widgets[0]);
    expect(Object.values(modesIn(updates().at(-1))).filter(Boolean)).toEqual([]);
  },
);

test("a copy with a taken name replaces the old one in its position, after the answer Yes", async () => {
  const { app, look, open, save } = await startOffline();
  const dashboard = await open();
  for (const name of ["One", "Two"]) await save(dashboard, "Cellar", name);
  const list = async () =>
    (await look()).folder?.folderData.map(({ internalId, savedName }) => [internalId, savedName]);
  const before = await list();

  const again = await open();
  for (const answer of ["no", "yes"]) {
    const saving = save(again, "Cellar", "One");
    await expect.poll(() => app.messages.box?.message).toBe(app.texts.OFFLINE_NAME_OVERWRITE);
    app.messages.closeBox(answer);
    expect(await saving).toBe(answer === "yes");
  }
  expect(await list()).toEqual(before);
});

test.each([
  ["no content", ""],
  ["no widgets", { widgets: [] }],
])("an answer with %s doesn't replace an older copy", async (_, body) => {
  const { app, device, look, open, save, server } = await startOffline();
  await save(await open(), "Cellar", "Mine");
  const [entry] = (await look()).entries;
  const read = () => device.store.getItem(`offline-dashboards/${entry?.id}`);
  const before = await read();
  const again = await open();
  server.fail("dashboard/update", { status: 200, body });
  expect(await save(again, "Cellar", "Mine")).toBe(false);
  expect(app.messages.box?.message).toBe(app.texts.SERVER_CONNECTION_FAILURE);
  expect(await read()).toBe(before);
});

test.each([
  ["a lost connection", 0],
  ["an overloaded server", 503],
])("%s during the requests for single widgets doesn't damage an older copy", async (_, status) => {
  const { device, look, open, save, server } = await startOffline();
  await save(await open(), "Cellar", "Mine");
  const [entry] = (await look()).entries;
  const read = () => device.store.getItem(`offline-dashboards/${entry?.id}`);
  const before = await read();
  const again = await open();
  server.fail("dashboard/update", { status: 200, body: { sid: again.sid } });
  server.fail("dashboard/update", { status });
  expect(await save(again, "Cellar", "Mine")).toBe(false);
  expect(await read()).toBe(before);
});

test("if the server leaves out all widgets, they are requested one by one", async () => {
  const { look, open, read, save, server } = await startOffline();
  const dashboard = await open();
  server.fail("dashboard/update", { status: 200, body: { sid: dashboard.sid } });
  expect(await save(dashboard, "Cellar", "Mine")).toBe(true);
  const [copy] = await read(await look());
  const { chart, swapGrid } = copy.widgets[0];
  expect([chart, swapGrid]).toEqual([expect.anything(), expect.anything()]);
});

test.each([
  ["images", ({ method }: Request) => method === "GET"],
  ["widgets", async (request: Request) => (await request.text()).includes("widgetId=")],
])(
  "cancelling while %s are loading saves nothing and closes the mask at once",
  async (_, isSlow) => {
    const { app, device, look, open, save, server } = await startOffline();
    const dashboard = await open();
    // The answer contains no widgets, so they are requested one by one.
    server.fail("dashboard/update", { status: 200, body: { sid: dashboard.sid } });
    const { fetch } = device;
    let isAsked = false;
    vi.spyOn(device, "fetch").mockImplementation(async (request) => {
      if (!(await isSlow(request.clone()))) return fetch(request);
      isAsked = true;
      return new Promise((_, reject) => request.signal.addEventListener("abort", reject));
    });
    const saving = save(dashboard, "Cellar", "Mine");
    await expect.poll(() => isAsked).toBe(true);
    app.mask.cancel?.();
    expect(await saving).toBe(false);
    expect(app.mask.isBlocking).toBe(false);
    expect((await look()).entries).toEqual([]);
  },
);

test("if a link opens another dashboard while a copy is saved, a message says that it isn't saved", async () => {
  const started = await startOffline();
  const { app, look, open, save } = started;
  const dashboard = await open();
  const opened = openLinkDuring(started, "offlineSync");
  expect(await save(dashboard, "Cellar", "Mine")).toBe(false);
  await opened;
  expect(app.messages.box?.message).toBe(app.texts.DASHBOARD_SAVED_FAILURE);
  expect((await look("Cellar")).entries).toEqual([]);
});

test("a logout while a copy is saved shows no message on the sign-in page", async () => {
  const { app, open, place, server } = await startOffline();
  const folder = await place(await open(), "Cellar");
  server.delay("dashboard/update", 50);
  const saved = folder.saveDashboard("Mine");
  await waitForAnswers();
  app.session.logOut();
  expect(await saved).toBe(false);
  expect(app.messages.box).toBeUndefined();
});

test("a folder that another tab has created is listed after its name was refused", async () => {
  const { app, open } = await startOffline();
  const dashboard = await open();
  const [one, other] = [0, 1].map(() => app.offline.createFolderPicker(dashboard));
  await expect.poll(() => [one?.isLoading, other?.isLoading]).toEqual([false, false]);
  await other?.addFolder("Cellar");
  expect(one?.entries).toEqual([]);
  expect(await one?.addFolder("Cellar")).toBe(false);
  expect(one?.entries).toMatchObject([{ name: "Cellar" }]);
});

test("a folder that can't be read shows an error instead of the previous entries", async () => {
  const { device, open, place } = await startOffline();
  const found = await place(await open(), "Cellar");
  await found.open();
  const [folder] = found.entries;
  const { getItem } = device.store;
  device.store.getItem = () => Promise.reject(new Error("Not now"));
  await found.open(folder?.id);
  expect([found.isStoreUnreadable, found.entries]).toEqual([true, []]);
  device.store.getItem = getItem;
  await found.open();
  expect([found.isStoreUnreadable, found.entries]).toEqual([false, [folder]]);
});

test.each(["refused", "full"])("shows the reason if a copy can't be saved: %s", async (reason) => {
  const { app, device, look, open, place, save, server } = await startOffline();
  const dashboard = await open();
  await save(dashboard, "Cellar", "One");
  const found = await place(dashboard, "Cellar");
  const { update: revise } = device.store;
  if (reason === "full") device.store.update = () => Promise.reject(new Error("Quota"));
  else server.fail("dashboard/update", { status: 200, body: { errorMessage: "Not today." } });
  expect(await found.saveDashboard("Two")).toBe(false);
  expect(app.messages.box?.message).toBe(
    reason === "full" ? app.texts.OFFLINE_STORAGE_FAILURE : "Not today.",
  );
  expect(app.mask.isBlocking).toBe(false);
  device.store.update = revise;
  expect(namesIn((await look()).folders)).toEqual({ Cellar: ["One"] });
});

test("saves a copy although the client was in the background meanwhile", async () => {
  const { device, open, place, server } = await startOffline();
  const found = await place(await open(), "Cellar");
  server.fail("dashboard/update", { status: 0 });
  const saving = found.saveDashboard("Mine");
  device.lifecycle.fireEvent("pause");
  await waitForAnswers();
  device.lifecycle.fireEvent("resume");
  expect(await saving).toBe(true);
});

test("widgets without data in the answer are requested one by one", async () => {
  const { open, save, server, updates } = await startOffline();
  const dashboard = await open();
  server.fail("dashboard/update", {
    status: 200,
    body: { sid: dashboard.sid, widgets: [{ id: 1 }] },
  });
  expect(await save(dashboard, "Cellar", "Mine")).toBe(true);
  const requestedIds = updates().flatMap(({ widgetId }) => (widgetId ? [Number(widgetId)] : []));
  expect(requestedIds).toEqual(dashboard.widgets.map(({ id }) => id));
  expect(dashboard.widgets.every(({ chart, swapGrid }) => chart && swapGrid)).toBe(true);
});

test("a copy contains no outdated figures if the server sends no new ones", async () => {
  const { look, open, read, save, server } = await startOffline();
  const dashboard = await open();
  for (const widget of dashboard.widgets) {
    widget.customVisualizationHTML = "<p>Sales: 100</p>";
    dashboard.markOutdated(widget);
  }
  const [first] = dashboard.widgets;
  const body = { sid: dashboard.sid, widgets: [{ ...first?.getSavedFields(), isLoaded: true }] };
  server.fail("dashboard/update", { status: 200, body, times: 100 });
  expect(await save(dashboard, "Cellar", "Mine")).toBe(true);
  const [{ widgets }] = await read(await look("Cellar"));
  const storedWidgets = widgets.filter(
    ({ chart, swapGrid, customVisualizationHTML }: JsonObject) =>
      chart ?? swapGrid ?? customVisualizationHTML,
  );
  expect(storedWidgets.map(({ id }: JsonObject) => id)).toEqual([first?.id]);
});

const startNextDay = () => vi.setSystemTime(Date.now() + 24 * 3_600_000);
/** The server may load new figures late, or in the middle of the user's day. */
const bringFigures = (server: SampleServer) => server.setToday("2026-12-21");

test.each([
  ["on the next day", DATA_SET.standard, startNextDay],
  ["on the next day", DATA_SET.strict, startNextDay],
  ["after the server has loaded new figures", DATA_SET.standard, bringFigures],
  ["after the server has loaded new figures", DATA_SET.strict, bringFigures],
])("a copy that is saved %s contains no old figures (data set %i)", async (_, dataSet, change) => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { look, open, read, save, server } = await startOffline(dataSet);
  const dashboard = await open();
  for (const widget of dashboard.widgets) {
    if (!widget.isLoaded) await dashboard.reloadFailedWidget(widget);
    Object.assign(widget.chart ?? widget.swapGrid ?? {}, { madeOn: "the day before" });
  }
  change(server);
  expect(await save(dashboard, "Cellar", "Mine")).toBe(true);
  const [copy] = await read(await look("Cellar"));
  expect(copy.widgets.every(({ isLoaded }: JsonObject) => isLoaded)).toBe(true);
  expect(JSON.stringify([copy, dashboard.widgets])).not.toContain("the day before");
});

test("messages about the mode that isn't visible appear neither in the dashboard nor in its copy", async () => {
  const { look, open, read, save, server } = await startOffline();
  const dashboard = await open(IDS.quarter);
  const { sid, widgets } = dashboard;
  await Promise.all(widgets.filter(({ isLoaded }) => !isLoaded).map(dashboard.reloadFailedWidget));
  const before = widgets.map(viewOf);
  const [first] = widgets;
  // The rows of this grid are from before a change.
  first?.merge({ swapGrid: { records: [{ member: "Old" }] }, gridDirty: true });
  const refused = widgets.map(({ id, type }) => ({ id, type, message: "This can't be turned." }));
  server.fail("dashboard/update", { status: 200, body: { sid, widgets: refused } });
  expect(await save(dashboard, "Cellar", "Mine")).toBe(true);
  expect(widgets.map(viewOf)).toEqual(before);
  const [copy] = await read(await look("Cellar"));
  expect(copy.widgets.map((widget: JsonObject) => viewOf(new Widget(widget)))).toEqual(before);
  expect(copy.widgets[0].swapGrid).toBeUndefined();
});

test("outdated widgets are loaded again even if saving fails", async () => {
  const { open, save, server } = await startOffline();
  const dashboard = await open();
  const [first, ...others] = dashboard.widgets;
  if (first) dashboard.markOutdated(first);
  server.fail("dashboard/update", { status: 500 });
  if (first) await dashboard.reloadFailedWidget(first);
  const widgets = others.map((widget) => ({ ...widget.getSavedFields(), isLoaded: true }));
  server.fail("dashboard/update", { status: 200, body: { sid: dashboard.sid, widgets } });
  server.fail("dashboard/update", { status: 500, times: 2 });
  server.delay("dashboard/update", 20, 3);
  expect(await save(dashboard, "Cellar", "Mine")).toBe(false);
  await expect.poll(() => first?.isLoaded).toBe(true);
});

test("a copy of a map contains its figures although the server sends no mode for it", async () => {
  const { open, save } = await startOffline(DATA_SET.strict);
  const dashboard = await open(IDS.storeMap);
  expect(await save(dashboard, "Cellar", "Mine")).toBe(true);
  const maps = dashboard.widgets.filter(({ kind }) => kind === "geowidget");
  expect(maps.map(({ geoData, swapGrid }) => [geoData, swapGrid].every(Boolean))).toEqual([true]);
  expect(maps.map(viewOf)).toEqual([{ view: "geowidget" }]);
});

test("saves a dashboard that contains only a text", async () => {
  const { open, save, server } = await startOffline();
  const text = { id: 1, type: "content", isLoaded: true, properties: { content: "Opening hours" } };
  server.fail("dashboard/open", {
    status: 200,
    body: { id: IDS.overview, sid: "s", widgets: [text] },
  });
  server.fail("dashboard/update", { status: 200, body: { sid: "s", widgets: [] } });
  expect(await save(await open(), "Cellar", "Mine")).toBe(true);
});

test("after saving a dashboard under another name, a copy contains the notes of the new one", async () => {
  const { look, open, read, save } = await startOffline();
  const dashboard = await open();
  dashboard.recordSave({ id: IDS.quarter });
  const { dashboardInformation } = dashboard.interaction.knowledge;
  const draft = dashboardInformation.findOrCreateDraft("comment");
  draft.setText("Ours");
  await dashboardInformation.saveDraft(draft);
  await save(dashboard, "Cellar", "Mine");
  const [copy] = await read(await look("Cellar"));
  expect(copy.dashboardInfo.comments).toMatchObject([{ text: "Ours" }]);
});
