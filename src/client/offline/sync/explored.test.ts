import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import { format } from "../../../shared/text/texts.ts";
import type { ListPicker } from "../../../shared/ui/choices/ListPicker.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { NEW_DASHBOARD_ID } from "../../dashboard/DashboardReference.ts";
import { waitForAnswers, widgetOf } from "../../dashboard/dashboardFixture.ts";
import { WidgetMenu } from "../../interaction/widget/WidgetMenu.ts";
import { DateDialog } from "../../widget-dialogs/dates/DateDialog.ts";
import { WidgetTypePicker } from "../../widget-dialogs/types/WidgetTypePicker.ts";
import { IDS, startOffline } from "../offlineFixture.ts";

/** The id of a widget that the overview shows as a grid. */
const GRID = 6;
const INTO_REGION = { keyId: 1, dimensionId: 1, hostCode: "R-2" };

async function startExploring(dataSet = 0) {
  const started = await startOffline(dataSet);
  const { app, look, read, save, sync } = started;

  /** Calls a function that opens something to explore, and waits until it is open. */
  const explore = async (go: () => unknown): Promise<Dashboard> => {
    const before = app.dashboards.current;
    go();
    await expect.poll(() => app.dashboards.current).not.toBe(before);
    await waitForAnswers();
    const { current } = app.dashboards;
    if (current?.description.currentMode !== "explore")
      throw new Error("There is nothing to explore.");
    return current;
  };

  const setDates = async (dashboard: Dashboard, id: number, range: string) => {
    const dialog = new DateDialog(app, dashboard, widgetOf(dashboard, id));
    await waitForAnswers();
    dialog.currentSetup?.editor.currentRange?.preset.open();
    const picker = dialog.panel.currentPage as ListPicker;
    const option = picker.options.find(({ text }) => text === range);
    if (option) picker.selectOption(option);
    await waitForAnswers();
    await dialog.panel.applyAndClose();
  };

  const turnInto = async (dashboard: Dashboard, id: number, name: string) => {
    const picker = new WidgetTypePicker(app, dashboard, widgetOf(dashboard, id));
    const type = picker.types.find(({ displayName }) => displayName === name);
    if (type) await picker.selectType(type);
    expect(widgetOf(dashboard, id).kind).toBe(type?.kind);
  };

  const show = (dashboard: Dashboard, id: number, mode: "chart" | "grid") =>
    new WidgetMenu(app, dashboard, widgetOf(dashboard, id)).runItem(mode);

  /** Saves a copy and syncs it. Returns what the device stored before and after the sync. */
  const keepAndSync = async (dashboard: Dashboard) => {
    await save(dashboard, "Cellar", "One");
    const saved = await look("Cellar");
    const [before] = await read(saved);
    await sync(saved);
    const [after] = await read(saved);
    return { before, after };
  };
  return { ...started, explore, setDates, turnInto, show, keepAndSync };
}

const shownIn = ({ widgets }: { readonly widgets: readonly JsonObject[] }) =>
  widgets.map(({ id, type, title, chart, swapGrid, properties }) => [
    id,
    type,
    title,
    chart,
    swapGrid,
    properties,
  ]);

type Started = Awaited<ReturnType<typeof startExploring>>;

/** Drills into a region in one widget, and then explores that widget. */
async function exploreRegion({ app, explore, open }: Started): Promise<Dashboard> {
  const source = await open();
  const widget = widgetOf(source, 1);
  await source.update(widget, { downLevel: INTO_REGION });
  return explore(() => app.dashboards.exploreWidget(widget));
}

const exploreNew = ({ app, explore }: Started) =>
  explore(() => app.routes.go(`spawndashboard/${NEW_DASHBOARD_ID}`));

const exploreSaved = ({ app, explore }: Started) =>
  explore(() =>
    app.dashboards.showDashboard("&dashboard=Explore Mode", { addsHistoryEntry: true }),
  );

test.each([
  ["an explored widget", exploreRegion, DATA_SET.standard],
  ["an explored widget at the strict sample server", exploreRegion, DATA_SET.strict],
  ["a new dashboard", exploreNew, DATA_SET.standard],
  ["a saved dashboard that opens explored", exploreSaved, DATA_SET.standard],
])("a copy of %s is the same after a sync, except for its new figures", async (...row) => {
  const [, begin, dataSet] = row;
  const started = await startExploring(dataSet);
  const { app, keepAndSync, server, setDates, show, turnInto } = started;
  const explored = await begin(started);
  await setDates(explored, 1, "Last 30 days");
  await turnInto(explored, 1, "Mix");
  await show(explored, 1, "grid");
  const { after, before } = await keepAndSync(explored);
  expect(app.messages.box).toBeUndefined();
  expect(after.savedAt > before.savedAt).toBe(true);
  expect(after.layout).toEqual(before.layout);
  expect(shownIn(after)).toEqual(shownIn(before));
  expect(server.refusals).toEqual([]);
});

test("an explored widget keeps its new type after a reload, a restart of the server and a sync", async () => {
  const started = await startExploring();
  const { app, explore, keepAndSync, server, turnInto } = started;
  const explored = await exploreRegion(started);
  await turnInto(explored, 1, "Mix");
  await explore(() => app.routes.openCurrentRoute());
  server.restart();
  app.session.resume();
  const recreated = await explore(() => app.routes.openCurrentRoute());
  expect(widgetOf(recreated, 1).kind).toBe("mix");
  const { after, before } = await keepAndSync(recreated);
  expect(after.savedAt > before.savedAt).toBe(true);
  expect(shownIn(after)).toEqual(shownIn(before));
});

/** Adds a column to the grid, which compares its first measure with the year before. */
async function addColumn(dashboard: Dashboard): Promise<void> {
  const gridSetup = JSON.stringify({
    addedOrRemovedMeasures: [{ dataIndex: "diff_1", addedColumnType: "diff" }],
    measureExpansion: null,
  });
  const fields = { subAction: "applyGridSetup", gridSetup };
  const { swapGrid } = widgetOf(dashboard, GRID);
  await dashboard.update(widgetOf(dashboard, GRID), { fields, isStoredByServer: true });
  expect(widgetOf(dashboard, GRID).swapGrid).not.toEqual(swapGrid);
}

/** Saves the dashboard at the server under another name, with all changes. */
async function saveAs({ app }: Started, dashboard: Dashboard): Promise<void> {
  app.catalogue.openSaveAsPanel(dashboard);
  const { saveAs } = app.catalogue;
  await saveAs?.serverPicker.open("/Private/");
  saveAs?.setNewDashboardName("Mine");
  await saveAs?.saveAtServer();
  expect(dashboard.title).toBe("Mine");
}

test.each(["a dashboard", "one that was saved before", "a widget that was explored then"])(
  "a column that was added to a grid stays in the copy of %s",
  async (kind) => {
    const started = await startExploring();
    const { app, explore, keepAndSync, open } = started;
    const source = await open();
    const grid = widgetOf(source, GRID);
    await source.update(grid, { downLevel: INTO_REGION });
    if (kind === "one that was saved before") await saveAs(started, source);
    await addColumn(source);
    const isExplored = kind === "a widget that was explored then";
    const dashboard = isExplored ? await explore(() => app.dashboards.exploreWidget(grid)) : source;
    const { after, before } = await keepAndSync(dashboard);
    expect(after.savedAt > before.savedAt).toBe(true);
    expect(shownIn(after)).toEqual(shownIn(before));
  },
);

test("a dashboard that was opened from a shared link is synced as it was shared", async () => {
  const { app, keepAndSync, open } = await startExploring();
  const source = await open();
  await source.update(widgetOf(source, 1), { downLevel: INTO_REGION });
  const layout = JSON.stringify(source.description.layout);
  const answer = await source.saveOrShare<{ message: string }>({ action: "share", layout });
  app.routes.go(`dashboards/${answer.ok && answer.data?.message}`);
  await expect.poll(() => app.dashboards.current).not.toBe(source);
  const { current } = app.dashboards;
  if (!current) throw new Error("The link did not open.");
  const { after, before } = await keepAndSync(current);
  expect(after.savedAt > before.savedAt).toBe(true);
  expect(shownIn(after)).toEqual(shownIn(before));
});

test.each([
  ["refuses to explore", { errorMessage: "Not you." }],
  ["sends the original instead of the explored widget", { id: IDS.overview, sid: "gone" }],
])("if the server %s, the copy keeps its figures and a message is shown", async (_, body) => {
  const started = await startExploring();
  const { app, look, read, save, server, sync } = started;
  await save(await exploreRegion(started), "Cellar", "One");
  const saved = await look("Cellar");
  const before = await read(saved);
  server.fail("dashboard/spawn", { status: 200, body });
  await sync(saved);
  expect(app.messages.box?.message).toContain(format(app.texts.OFFLINE_SYNC_FAILURE, 1, 1));
  expect(await read(saved)).toEqual(before);
});

test.each([
  [
    "a copy of an explored widget is not synced, because its steps are unknown",
    exploreRegion,
    false,
  ],
  ["a copy of a new dashboard is synced", exploreNew, true],
])("with data from an older version, %s", async (_, begin, isSynced) => {
  const started = await startExploring();
  const { app, device, look, read, save, sync } = started;
  await save(await begin(started), "Cellar", "One");
  const saved = await look("Cellar");
  const [{ trail, ...before }] = await read(saved);
  expect(trail).toHaveLength(1);
  await device.store.setItem(`offline-dashboards/${before.internalId}`, JSON.stringify(before));
  await sync(saved);
  const [after] = await read(saved);
  expect([after.savedAt > before.savedAt, app.messages.box === undefined]).toEqual([
    isSynced,
    isSynced,
  ]);
  expect(shownIn(after)).toEqual(shownIn(before));
});
