import { expect, onTestFinished, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { openClient, SERVER_URL } from "../../../tests/startClient.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import { waitForAnswers } from "../dashboard/dashboardFixture.ts";
import { listLeafHeaders } from "../data-grid/gridData.ts";
import {
  decodePath,
  isSamePath,
  type MemberPath,
  startsWithPath,
} from "../data-grid/rows/memberPaths.ts";
import { FakeDevice } from "../device/FakeDevice.ts";
import { FilterPanel } from "../filters/FilterPanel.ts";
import { GridContent } from "../grid-widgets/GridContent.ts";
import { WidgetCard } from "../interaction/widget/WidgetCard.ts";
import { initialStateOf } from "./copies/DashboardCopy.ts";
import { IDS, startOffline } from "./offlineFixture.ts";

/**
 * Starts the client again without a connection or a sign-in, and opens the only dashboard in the first
 * folder.
 */
async function comeBackWithoutLine({
  app,
  device,
  server,
}: Awaited<ReturnType<typeof startOffline>>): Promise<Dashboard> {
  app.close();
  server.disconnect();
  const { client } = await openClient({ device: device.openTab(), server });
  client.login.openOfflineMode();
  await client.appOpened;
  const { offline, dashboards } = client.app ?? {};
  await expect.poll(() => offline?.copies.entries).toHaveLength(1);
  const [entry] = offline?.copies.entries ?? [];
  expect(entry).toMatchObject({ name: "Mine", image: expect.stringMatching(/^data:image/) });
  server.forgetRequests();
  if (entry) offline?.copies.openOrSelect(entry);
  await expect.poll(() => dashboards?.current?.isOffline).toBe(true);
  expect(server.requests).toEqual([]);
  if (!dashboards?.current) throw new Error("The copy did not open.");
  return dashboards.current;
}

test("a copy opens as the user left it, without a server or a sign-in", async () => {
  const started = await startOffline();
  const dashboard = await started.open();
  dashboard.parameters.updateWidgetParameter(dashboard.widgets[0]?.id ?? 0, "gridPageSize", 77);
  await started.save(dashboard, "Cellar", "Mine");
  const { colorPalettes, features, filterSummary, seriesColors } = dashboard;
  const { apiVersion, flags } = features;
  const lines = describeWidgets(dashboard);

  const copy = await comeBackWithoutLine(started);
  expect(copy).toMatchObject({ colorPalettes, filterSummary, seriesColors, title: "Mine" });
  expect(copy.subtitle).toMatch(/^\d+ \w{3} \d{4} \d+:\d\d \| demo \| Offline$/);
  expect([copy.features.apiVersion, copy.features.flags]).toEqual([apiVersion, flags]);
  expect(describeWidgets(copy)).toEqual(lines);
  expect(copy.parameters.toList()[0]).toMatchObject({ gridPageSize: 77 });
  const storedWidgets = copy.widgets.filter(({ properties }) => properties?.mode !== "other");
  expect(storedWidgets.map(({ chart, swapGrid }) => [chart, swapGrid].every(Boolean))).toEqual(
    storedWidgets.map(() => true),
  );
});

test("opening a copy doesn't change the order of the recent dashboards", async () => {
  const { app, look, open, save } = await startOffline();
  await save(await open(IDS.storeMap), "Cellar", "Mine");
  await open(IDS.overview);
  const { userDashboards } = app.catalogue;
  await userDashboards.load();
  const saved = await look("Cellar");
  const before = userDashboards.recent.map(({ name }) => name);
  const [copy] = saved.entries;
  if (copy) saved.openOrSelect(copy);
  await expect.poll(() => app.dashboards.current?.isOffline).toBe(true);
  expect(userDashboards.recent.map(({ name }) => name)).toEqual(before);
});

test("in another data set, a copy shows where it is from and can't open links", async () => {
  const { app, client, open, save } = await startOffline();
  const { dataSetName } = app.user;
  await save(await open(), "Cellar", "Mine");
  const look = async () => {
    Object.assign(client.login, { userName: "demo", password: "demo" });
    await client.login.signIn();
    await client.appOpened;
    const { dashboards, offline } = client.app ?? {};
    await offline?.copies.loadFolders();
    await offline?.openCopy(offline.copies.entries[0]?.id ?? "");
    const { canOpenLinks, subtitle } = dashboards?.current ?? {};
    return [canOpenLinks, subtitle?.includes(`| ${dataSetName}, ${SERVER_URL} |`)];
  };
  await client.entrance.server.chooseDataSet(DATA_SET.themed);
  expect(await look()).toEqual([false, true]);
  await client.entrance.server.chooseDataSet(DATA_SET.standard);
  expect(await look()).toEqual([true, false]);
});

test("a copy lists the locations to which it is limited, also without a sign-in", async () => {
  const started = await startOffline();
  const places = [
    { hostCode: "S-08", name: "Antwerp" },
    { hostCode: "S-09", name: "Ghent" },
  ];
  started.app.locations.storeSelection(places);
  await started.save(await started.open(), "Cellar", "Mine");
  started.app.locations.storeSelection([]);
  const copy = await comeBackWithoutLine(started);
  copy.interaction.openFilterPanel({});
  const listed = copy.interaction.findOpenCard(FilterPanel)?.locations;
  // `copy.places` decides whether the filter button has a mark.
  expect([copy.filterSummary, listed?.selected, copy.selectedLocations]).toEqual([
    "Locations (2)",
    places,
    places,
  ]);
});

/** Returns what the cards of all widgets show. */
function describeWidgets({ interaction, widgets }: Dashboard) {
  return widgets.map((widget) => {
    interaction.openWidgetCard(widget, { x: 0, y: 0 });
    return interaction.findOpenCard(WidgetCard)?.settings;
  });
}

test("a copy of a grid contains its expanded rows, and the user can collapse and expand them", async () => {
  const started = await startOffline();
  const dashboard = await started.open();
  const grid = await loadGrid(dashboard, "Best-Selling Products");
  const [first = [], second = []] = look(grid).rows.map(({ path }) => path);
  await grid.expandRows([first, second]);
  const child = look(grid).rows[1]?.path ?? [];
  await grid.expandRows([child]);
  const shown = look(grid);
  await started.save(dashboard, "Cellar", "Mine");
  expect(look(grid)).toEqual(shown);

  const copy = await loadGrid(await comeBackWithoutLine(started), grid.title);
  const tap = (path: MemberPath, arrow: "plus" | "minus") => {
    const row = copy.rows.main.find((each) => isSamePath(decodePath(each.path) ?? [], path));
    if (row) copy.onRowTap(row, { x: 0, y: 0 }, arrow);
  };
  expect(look(copy)).toEqual(shown);
  tap(first, "minus");
  expect(look(copy).rows).toEqual(
    shown.rows.flatMap((row) => {
      if (isSamePath(row.path, first)) return { ...row, isExpanded: false };
      return startsWithPath(row.path, first) ? [] : row;
    }),
  );
  tap(first, "plus");
  tap(child, "plus");
  expect(look(copy)).toEqual(shown);
});

async function loadGrid(dashboard: Dashboard, title: string): Promise<GridContent> {
  const widget = dashboard.widgets.find((each) => each.title === title);
  if (!widget) throw new Error(`There is no widget ${title}.`);
  if (!widget.isLoaded) await dashboard.reloadFailedWidget(widget);
  return dashboard.contentOf(widget, GridContent);
}

function look({ gridData, rows }: GridContent) {
  return {
    columns: listLeafHeaders(gridData.columns).map(({ dataIndex }) => dataIndex),
    rows: rows.main.map(({ path, isExpanded = false }) => ({
      path: decodePath(path) ?? [],
      isExpanded,
    })),
  };
}

test("reloading the page without a connection opens the same copy again", async () => {
  const { app, device, look, open, save, server } = await startOffline();
  await save(await open(), "Cellar", "Mine");
  const saved = await look();
  for (const entry of saved.entries) saved.openOrSelect(entry);
  await expect.poll(() => app.dashboards.current?.isOffline).toBe(true);
  const { hash, state } = device.page;
  app.close();
  server.disconnect();

  const reloaded = device.openTab();
  reloaded.page.replace(state, hash);
  const { client } = await openClient({ device: reloaded, server });
  await client.appOpened;
  await expect.poll(() => client.app?.dashboards.current?.isOffline).toBe(true);
  expect([client.entrance.mainPage.active, reloaded.page.hash]).toEqual(["home", hash]);
});

test("after a reload, a copy has the same enlarged widget and page size", async () => {
  const { app, device, stopClient, look, open, save, server } = await startOffline();
  await save(await open(), "Cellar", "Mine");
  const saved = await look();
  for (const entry of saved.entries) saved.openOrSelect(entry);
  await expect.poll(() => app.dashboards.current?.isOffline).toBe(true);
  const copy = app.dashboards.current;
  const [, widget] = copy?.widgets ?? [];
  if (!copy || !widget) throw new Error("The copy is empty.");
  copy.parameters.updateWidgetParameter(widget.id, "gridPageSize", 77);
  copy.layout.maximizeWidget(widget);
  stopClient();

  const { client } = await openClient({ device, server });
  await expect.poll(() => client.app?.dashboards.current?.isOffline).toBe(true);
  const again = client.app?.dashboards.current;
  expect(again?.layout.pageFillingWidgets.map(({ id }) => id)).toEqual([widget.id]);
  expect(again?.parameters.getWidgetParameter(widget.id, "gridPageSize")).toBe(77);
});

test("a copy that stays open overnight keeps its figures when the session is renewed", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { app, open, save, look, server } = await startOffline();
  await save(await open(), "Cellar", "Mine");
  const saved = await look();
  for (const entry of saved.entries) saved.openOrSelect(entry);
  await expect.poll(() => app.dashboards.current?.isOffline).toBe(true);
  const shown = () => app.dashboards.current?.widgets.map(({ isLoaded }) => isLoaded);
  const before = shown();

  vi.setSystemTime(Date.now() + 24 * 3_600_000);
  server.expireSessions();
  await app.entrance.guard.checkSession();
  await waitForAnswers();
  expect(shown()).toEqual(before);
});

test("the address of a deleted copy opens an error page", async () => {
  const { app } = await startOffline();
  app.routes.go("offline-dashboard/gone");
  await expect.poll(() => app.pages.shown).toBe("failedPage");
  expect(app.pages.failure.message).toBe(app.texts.KMAN_DASHBOARD_NOT_FOUND);
});

test("after saving a copy, the next dashboard uses the features of the session", async () => {
  const { app, open, save } = await startOffline();
  await save(await open(IDS.overview), "Cellar", "Mine");
  app.routes.go("offline");
  expect(app.dashboards.current).toBeUndefined();
  await open(IDS.quarter);
  expect(app.dashboards.current?.features).toBe(app.features);
});

test("if the device's store can't be read, the page shows no folders and doesn't fail", async () => {
  const device = new FakeDevice(async () => Response.error());
  device.store.getItem = () => Promise.reject(new Error("Closed"));
  const { client } = await openClient({ device });
  client.login.openOfflineMode();
  await expect.poll(() => client.app?.offline.copies.isStoreUnreadable).toBe(true);
  expect(client.app?.offline.copies.folders).toEqual([]);
});

test.each([true, false])(
  "a copy that contains only `supportsRowExpansion` uses its value without a session: %s",
  async (supportsRowExpansion) => {
    const { app } = await startOffline();
    app.features.flags = {};
    const { offlineSession } = initialStateOf({ widgets: [], supportsRowExpansion }, app);
    expect(offlineSession?.features.hasFeature("gridExpansion")).toBe(supportsRowExpansion);
  },
);
