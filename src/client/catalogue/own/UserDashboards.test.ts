import { autorun } from "mobx";
import { expect, onTestFinished, test } from "vitest";
import { openSample, waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { listToolbarItems } from "../../dashboard/toolbar/listToolbarItems.ts";
import type { Catalogue } from "../Catalogue.ts";
import { startWithHomePage } from "../catalogueFixture.ts";
import { changeFolderTree } from "../changes/changeFolderTree.ts";
import type { Entry } from "../entries/entries.ts";

const own = [
  { id: "old", name: "Old", lastAccessed: "2024-03-01T08:00:00Z", favorite: true },
  { id: "never", name: "Never" },
  { id: "new", name: "New", lastAccessed: "2024-05-01T08:00:00Z" },
];

async function startWith(dashboards: readonly object[]) {
  const started = await startWithHomePage();
  started.server.fail("dashboard/list", { status: 200, body: { dashboards } });
  await started.app.home.loadDashboardsAndNews();
  return started;
}

test("sorts recent dashboards by date, newest first, and lists the server's favourites", async () => {
  const { app } = await startWith(own);
  expect(app.catalogue.userDashboards.recent.map(({ id }) => id)).toEqual(["new", "old", "never"]);
  expect(app.home.homePageList.entries.map(({ id }) => id)).toEqual(["old"]);
});

test("without favourites, both pages start with the recent dashboards", async () => {
  const { app } = await startWith(own.slice(1));
  expect(app.home.homePageList.kind).toBe("recent");
  expect(app.home.favoritesPageList.kind).toBe("recent");
  const { app: empty } = await startWith([]);
  expect(empty.home.homePageList.kind).toBe("favorites");
});

test("the home page lists the first dashboard that a new user has opened", async () => {
  const { app, server } = await startWith([]);
  server.fail("dashboard/list", { status: 200, body: { dashboards: own.slice(2) } });
  app.catalogue.userDashboards.isOutdated = true;
  app.routes.go("home");
  await expect.poll(() => app.home.homePageList.entries).toHaveLength(1);
});

test.each<[string, string, (catalogue: Catalogue) => Entry | undefined]>([
  [
    "a recent dashboard",
    "home",
    ({ userDashboards }) => userDashboards.recent.findLast((each) => each.lastAccessed > 0),
  ],
  ["a dashboard that is new to the user", "search/l2x1", ({ listing }) => listing.entries[0]],
])(
  "after the user has opened %s, the home page lists it first and doesn't reorder the list",
  async (_, route, find) => {
    const { app } = await startWithHomePage();
    const { userDashboards: mine } = app.catalogue;
    app.routes.go(route);
    await expect.poll(() => find(app.catalogue)).toBeDefined();
    const opened = find(app.catalogue);
    if (opened) app.catalogue.open(opened);
    await expect.poll(() => app.pages.shown).toBe("dashboardView");
    const orders = new Set<string>();
    onTestFinished(autorun(() => orders.add(mine.recent.map(({ name }) => name).join())));
    const isLoaded = new Promise<void>((resolve) => mine.events.on("loaded", resolve));
    app.routes.go("home");
    await isLoaded;
    expect(mine.recent[0]?.id).toBe(opened?.id);
    expect(orders.size).toBe(1);
  },
);

test("lists a dashboard that was opened while the list was loading", async () => {
  const { app, server } = await startWithHomePage();
  const { userDashboards: mine } = app.catalogue;
  const namesOnShow = () => mine.recent.map(({ name }) => name);
  expect(namesOnShow()).not.toContain("Layout l2x1");
  server.fail("dashboard/list", { status: 200, body: { dashboards: own } });
  server.delay("dashboard/list", 50, 1);
  const listing = mine.load();
  await app.dashboards.showDashboard("&dashboard=Layout l2x1", { addsHistoryEntry: true });
  await listing;
  app.routes.go("home");
  await expect.poll(namesOnShow).toContain("Layout l2x1");
});

test("a dashboard that another user has deleted leaves the home page after the first tap", async () => {
  const { app, server } = await startWithHomePage();
  const { app: others } = await startWithHomePage({ server });
  const [entry] = others.catalogue.userDashboards.favorites;
  if (!entry) throw new Error("There is no favourite.");
  await changeFolderTree(others, { treeAction: "removedashboard", path: entry.path, id: entry.id });
  const idsOnShow = () => app.home.homePageList.entries.map(({ id }) => id);
  expect(idsOnShow()).toContain(entry.id);
  app.catalogue.open(entry);
  await expect.poll(() => app.messages.box?.message).toBe("This dashboard no longer exists.");
  await expect.poll(idsOnShow).not.toContain(entry.id);
  expect(idsOnShow()).not.toEqual([]);
});

test("loading an unchanged list doesn't redraw the page", async () => {
  const { app } = await startWithHomePage();
  const { userDashboards: mine } = app.catalogue;
  const drawn: unknown[] = [];
  onTestFinished(autorun(() => drawn.push([mine.favorites, mine.recent])));
  await mine.load();
  expect(drawn).toHaveLength(1);
});

test("loading a failed list again shows that it is loading, and then the dashboards", async () => {
  const { app, server } = await startWith(own);
  const { userDashboards: mine } = app.catalogue;
  server.fail("dashboard/list", { status: 500 });
  await mine.load();
  server.fail("dashboard/list", { status: 200, body: { dashboards: own.slice(1) } });
  const refreshed = mine.load();
  expect(mine.status).toBe("loading");
  await refreshed;
  expect(app.home.homePageList.entries).toHaveLength(2);
});

test("an answer from before a favourite was removed doesn't restore it", async () => {
  const { app, server } = await startWith(own);
  const { userDashboards: mine } = app.catalogue;
  await mine.load();
  const id = mine.favorites[0]?.id ?? "";
  server.delay("dashboard/list", 50);
  const listing = mine.load();
  await mine.toggleFavorite(id);
  await listing;
  expect(mine.isFavorite(id)).toBe(false);
});

test("an answer from before a dashboard was deleted doesn't restore it", async () => {
  const { app, server } = await startWithHomePage();
  const { entryActions, userDashboards: mine } = app.catalogue;
  const [entry] = mine.recent;
  if (!entry) throw new Error("There is no dashboard.");
  server.delay("dashboard/list", 100, 1);
  const listing = mine.load();
  entryActions.tryOpenMenu(entry, {} as Element);
  entryActions.menu?.commands.find(({ itemId }) => itemId === "deleteDashboardContainer")?.run();
  app.messages.closeBox("yes");
  await listing;
  await expect.poll(() => mine.entries.map(({ id }) => id)).not.toContain(entry.id);
  await waitForAnswers();
  expect(mine.entries.length).toBeGreaterThan(0);
});

test("a favourite changes only after the server has confirmed it", async () => {
  const { app, server } = await startWith(own);
  const { userDashboards: mine } = app.catalogue;
  // Some networks answer with their own page, for example to ask for a sign-in.
  for (const failure of [{ status: 500 }, { status: 200, body: "<html>Sign in</html>" }]) {
    server.fail("dashboard/favorite", failure);
    await mine.toggleFavorite("new");
    expect(mine.isFavorite("new")).toBe(false);
    expect(app.messages.box?.message).toBe("Your favorites could not be updated.");
    app.messages.closeBox();
  }

  server.fail("dashboard/favorite", { status: 200, body: "OK" });
  await mine.toggleFavorite("new");
  expect(mine.isFavorite("new")).toBe(true);
  expect(app.messages.currentToast?.message).toBe("Saved in Favorites");
  const request = server.requestsFor("dashboard/favorite").at(-1);
  expect(request).toMatchObject({ method: "POST", fields: { id: "new", value: "true" } });
});

test("the star of an open dashboard is correct before the favourites have loaded", async () => {
  const { app, dashboard, server } = await openSample("Sales Overview");
  server.fail("dashboard/list", { status: 500 });
  await app.catalogue.userDashboards.load();
  const star = () =>
    listToolbarItems(app, dashboard).find(({ itemId }) => itemId === "favoriteButton");
  expect(star()?.isOn).toBe(true);
  server.fail("dashboard/list", { status: 500 });
  star()?.onPress();
  await expect.poll(() => star()?.isOn).toBe(false);
  const request = server.requestsFor("dashboard/favorite").at(-1);
  expect(request?.fields.value).toBe("false");
});

test("a favourite that was added right before the client was paused is saved when it resumes", async () => {
  const { app, device, server } = await startWith(own);
  server.disconnect();
  const marking = app.catalogue.userDashboards.toggleFavorite("new");
  device.lifecycle.fireEvent("pause");
  await waitForAnswers();
  server.reconnect();
  server.fail("dashboard/favorite", { status: 200 });
  server.fail("dashboard/list", { status: 200, body: { dashboards: own } });
  device.lifecycle.fireEvent("resume");
  await marking;
  expect([app.catalogue.userDashboards.isFavorite("new"), app.messages.box]).toEqual([
    true,
    undefined,
  ]);
});

test("marking a dashboard that is missing in the list adds it there", async () => {
  const { app, server } = await startWith([]);
  server.fail("dashboard/favorite", { status: 200 });
  server.fail("dashboard/list", { status: 200, body: { dashboards: own } });
  await app.catalogue.userDashboards.toggleFavorite("old");
  expect(app.catalogue.userDashboards.isFavorite("old")).toBe(true);
});

test("a confirmed favourite stays if the next request for the list fails", async () => {
  const { app, server } = await startWith([]);
  server.fail("dashboard/favorite", { status: 200 });
  server.fail("dashboard/list", { status: 500 });
  await app.catalogue.userDashboards.toggleFavorite("old");
  expect(app.catalogue.userDashboards.isFavorite("old")).toBe(true);
  server.fail("dashboard/list", { status: 200, body: { dashboards: own.slice(1) } });
  await app.catalogue.userDashboards.load();
  expect(app.catalogue.userDashboards.isFavorite("old")).toBe(false);
});

test("a list that could not be loaded is requested again when the home page opens", async () => {
  const { app, server } = await startWith(own);
  server.fail("dashboard/list", { status: 500 });
  await app.catalogue.userDashboards.load();
  expect(app.catalogue.userDashboards).toMatchObject({ status: "failed", entries: [] });
  server.fail("dashboard/list", { status: 200, body: { dashboards: own } });
  app.routes.go("home");
  await expect.poll(() => app.catalogue.userDashboards.entries).toHaveLength(3);
});

test("shows administrators whether a dashboard was prepared for phones and tablets", async () => {
  const { app, client } = await startWithHomePage();
  const { readEntries } = await import("../entries/entries.ts");
  const sent = [
    { id: "1", isMobileReady: true, isDirty: false, imageUrl: "a.png" },
    { id: "2", isMobileReady: true, isDirty: true, imageUrl: "data:image/png;base64,AA" },
    { id: "3", isMobileReady: false },
    { id: "4", isMobileReady: true, isExploreView: true },
    { id: "5", isFolder: true, isMobileReady: true, imageUrl: "a.png" },
  ];
  const session = client.entrance.session;
  const response = { instanceId: "1", isExplorer: true };
  session.response = response;
  const statuses = () => readEntries(sent, app).map(({ badge }) => badge?.className);
  expect(statuses()).toEqual([undefined, undefined, undefined, "", undefined]);
  session.response = { ...response, isAdmin: true };
  expect(statuses()).toEqual([
    "mobileready",
    "halfmobileready",
    "nonmobileready",
    "explorer-mode-dashboard",
    undefined,
  ]);
  expect(readEntries(sent, app).map(({ image }) => image)).toEqual([
    "https://server.test/server/a.png",
    "data:image/png;base64,AA",
    undefined,
    undefined,
    undefined,
  ]);
});

test("after a lost session, the home page loads the dashboards without an error message", async () => {
  const { app, server } = await openSample("Sales Overview");
  const { response } = app.session;
  server.restart();
  app.routes.go("home");
  await expect.poll(() => app.session.response).not.toBe(response);
  await waitForAnswers();
  await expect.poll(() => app.catalogue.userDashboards.status).toBe("ready");
  expect(app.messages.box).toBeUndefined();
});
