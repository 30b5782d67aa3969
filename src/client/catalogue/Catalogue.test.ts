import { expect, test } from "vitest";
import { waitForAnswers } from "../dashboard/dashboardFixture.ts";
import { startFilled } from "./catalogueFixture.ts";
import { changeTree } from "./changes/changeTree.ts";

const dashboard = (name: string, more: object = {}) => ({
  id: name,
  name,
  path: `/${name}`,
  ...more,
});

/** Returns the server's answer about a folder, for `server.fail`. */
const folder = (path: string, more: object = {}) => ({ status: 200, body: { path, ...more } });

test("a folder's path goes out as the server reads it, and comes back as the way up", async () => {
  const { app, server } = await startFilled();
  server.fail("dashboard/list", folder("/Published/Sales+R&D/", { folderName: "Sales R&D" }));
  app.catalogue.openFolder("/Published/Sales R&D/");
  expect(app.catalogue.path).toBe("/Published/Sales+R&D/");
  await expect.poll(() => app.catalogue.title).toBe("Sales R&D");

  const [request] = server.requestsFor("dashboard/list").slice(-1);
  expect(Object.entries(request?.rawFields ?? {})).toEqual([
    ["resource", "dashboard"],
    ["action", "list"],
    ["path", "/Published/Sales+R%26D/"],
    ["shortResponse", "true"],
    ["pathContainsType", "true"],
  ]);
  expect(app.pages.tab).toBe("dashboardsTab");
});

test.each([
  {
    features: { supportsPrivateDashboards: true },
    path: "/Published/Sales+EU+North/Q1/",
    rows: [
      ["Dashboards Home", "/", false],
      ["Published", "/Published/", true],
      ["Sales EU North", "/Published/Sales+EU+North/", false],
    ],
  },
  {
    features: { supportsPrivateDashboards: false },
    path: "/Published/Sales+EU+North/Q1/",
    rows: [
      ["Dashboards Home", "/", false],
      ["Published", "/", false],
      ["Sales EU North", "/Sales+EU+North/", false],
    ],
  },
  { features: {}, path: "/Published/", rows: [["Dashboards Home", "/", false]] },
  { features: {}, path: "/", rows: [] },
  { features: {}, path: undefined, rows: [] },
])("the way up from $path with $features", async ({ features, path, rows }) => {
  const { app } = await startFilled();
  app.features.setFeatureMap(features, undefined);
  app.catalogue.path = path ?? "";
  const shown = app.catalogue.pathMenu.map((row) => [row.name, row.path, row.isType]);
  expect(shown).toEqual(rows);
});

test("a slow listing never shows over a newer one", async () => {
  const { app, server } = await startFilled();
  server.delay("dashboard/list", 30, 1);
  server.fail("dashboard/list", folder("/Slow/"));
  const slow = app.catalogue.showFolder("/Slow/");
  server.fail("dashboard/list", folder("/Fast/"));
  await Promise.all([slow, app.catalogue.showFolder("/Fast/")]);
  expect(app.catalogue.path).toBe("/Fast/");
});

test("a search finds its way back to the folder where it began", async () => {
  const { app, device, server } = await startFilled();
  const { catalogue } = app;
  server.fail("dashboard/list", folder("/Published/Sales/", { folderName: "Sales" }));
  catalogue.openFolder("/Published/Sales/");
  await expect.poll(() => catalogue.title).toBe("Sales");

  server.fail("dashboard/search", { status: 200, body: { dashboards: [] } });
  catalogue.search("sales q1");
  expect(device.page.hash).toBe("#search/sales%20q1");
  await expect.poll(() => catalogue.title).toBe("Search Results For sales q1");
  expect(server.requestsFor("dashboard/search")[0]?.rawFields.criteria).toBe("sales%20q1");
  expect(catalogue.emptyText).toBe("No results found for the search specified.");
  expect(catalogue.pathMenu).toEqual([]);

  server.fail("dashboard/list", folder("/Published/Sales/", { folderName: "Sales" }));
  catalogue.clearSearch();
  await expect.poll(() => catalogue.title).toBe("Sales");
  expect(catalogue.emptyText).toBe("There are no dashboards in this folder");
});

test("a search from the first page goes back there", async () => {
  const { app, server } = await startFilled();
  app.routes.go("home");
  app.home.search.open("stock");
  server.fail("dashboard/search", { status: 200, body: { dashboards: [dashboard("Stock")] } });
  app.home.search.submit();
  await expect.poll(() => app.pages.tab).toBe("dashboardsTab");
  app.catalogue.clearSearch();
  expect(app.pages.tab).toBe("homeTab");
  expect(app.home.search.text).toBe("");
});

test("a dictated search finds what it names, without its full stop", async () => {
  const { app } = await startFilled();
  app.home.search.open("Returns desk.");
  app.home.search.submit();
  await expect
    .poll(() => app.catalogue.listing.entries.map(({ name }) => name))
    .toEqual(["Returns Desk"]);
});

test("a search from the first page is over when the user goes to a folder", async () => {
  const { app, device, server } = await startFilled();
  app.home.search.open("stock");
  app.home.search.submit();
  await expect.poll(() => app.pages.tab).toBe("dashboardsTab");
  server.fail("dashboard/list", folder("/Published/"));
  app.catalogue.openFolder("/Published/");
  await expect.poll(() => app.catalogue.path).toBe("/Published/");
  app.catalogue.setScrollTop(400);
  for (const text of ["sales", "returns"]) {
    app.catalogue.search(text);
    await expect.poll(() => app.catalogue.listing.searched).toBe(text);
  }
  app.catalogue.clearSearch();
  expect(device.page.hash).toBe(`#dashboards/${encodeURIComponent("/Published/")}`);
  await expect.poll(() => app.catalogue.scrollTop).toBe(400);
});

test("going back finds the list where it was left", async () => {
  const { app, device, server } = await startFilled();
  // In this record, the server doesn't say that it is a folder.
  const entries = [dashboard("Area")];
  server.fail("dashboard/list", folder("/", { folders: entries }));
  app.routes.go("dashboards");
  await expect.poll(() => app.catalogue.listing.entries).toHaveLength(1);

  server.fail("dashboard/list", folder("/Area/"));
  const [entry] = app.catalogue.listing.entries;
  app.catalogue.setScrollTop(700);
  if (entry) app.catalogue.open(entry);
  await expect.poll(() => app.catalogue.path).toBe("/Area/");
  expect(app.catalogue.scrollTop).toBe(0);

  server.fail("dashboard/list", folder("/", { folders: entries }));
  device.page.back();
  await expect.poll(() => app.catalogue.scrollTop).toBe(700);
});

test("who leaves a list by the menu, puts the client away or reloads it finds it where it was", async () => {
  const { app, device } = await startFilled();
  const { catalogue, pages, routes } = app;
  routes.go("dashboards/%2FPublished%2FCustomer%2BCards%2F");
  await expect.poll(() => pages.shown).toBe("dashboardList");
  device.lifecycle.fireEvent("pause");
  expect(routes.isRemembered).toBe(false);
  for (const [place, event] of [[300, "pause"] as const, [500, "unload"] as const]) {
    catalogue.setScrollTop(place);
    device.lifecycle.fireEvent(event);
    expect(routes.state.scrollTop).toBe(place);
  }
  catalogue.setScrollTop(700);
  routes.go("settings");
  // The list is no longer visible.
  device.lifecycle.fireEvent("pause");
  expect(routes.state.scrollTop).toBeUndefined();
  device.page.back();
  await expect.poll(() => pages.shown).toBe("dashboardList");
  expect(catalogue.scrollTop).toBe(700);
});

test.each(["dashboards/%2FPublished%2F", "search/sales"])(
  "a dashboard that somebody else has deleted leaves the list with its first tap: %s",
  async (route) => {
    const { app, server } = await startFilled();
    const { app: others } = await startFilled({ server });
    app.routes.go(route);
    const names = () => app.catalogue.listing.entries.map(({ name }) => name);
    await expect.poll(names).toContain("Sales Overview");
    const entry = app.catalogue.listing.entries.find(({ name }) => name === "Sales Overview");
    const { path = "", id = "" } = entry ?? {};
    await changeTree(others, { treeAction: "removedashboard", path, id });
    if (entry) app.catalogue.open(entry);
    await expect.poll(() => app.messages.box?.message).toBe("This dashboard no longer exists.");
    await expect.poll(names).not.toContain("Sales Overview");
    expect(names()).not.toEqual([]);
  },
);

test("who comes back to a folder finds what others have put there, and else the same list", async () => {
  const { app, device, server } = await startFilled();
  const { catalogue } = app;
  const comeBack = async () => {
    const { length } = server.requestsFor("dashboard/list");
    device.lifecycle.fireEvent("pause");
    device.lifecycle.fireEvent("resume");
    // One request for the user's own dashboards, and one for the folder.
    await expect.poll(() => server.requestsFor("dashboard/list")).toHaveLength(length + 2);
    await waitForAnswers();
  };
  await catalogue.showFolder("/Published/");
  const { entries } = catalogue.listing;
  await comeBack();
  expect(catalogue.listing.entries).toBe(entries);

  const other = await startFilled({ server });
  await changeTree(other.app, { treeAction: "addfolder", path: "/Published/Spring", id: null });
  await comeBack();
  expect(catalogue.listing.entries.map(({ name }) => name)).toContain("Spring");
});

test("a failed listing keeps the list and says why", async () => {
  const { app, server } = await startFilled();
  server.fail("dashboard/list", folder("/", { dashboards: [dashboard("Stock")] }));
  await app.catalogue.showFolder("");
  server.fail("dashboard/list", { status: 500, body: { errorMessage: "The folder is gone." } });
  await app.catalogue.showFolder("/Gone/");
  expect(app.messages.box?.message).toBe("The folder is gone.");
  expect(app.catalogue.listing.entries).toHaveLength(1);
});

test.each([
  ["dashboards", "Dashboards"],
  ["dashboards/%2FPublished%2FSales%2BR%26D%2F", "Sales R&D"],
  ["dashboards/5a3e0000-0000-4000-a000-000000000000", "Sales Overview"],
  ["dashboards/5a3e0000-0000-4000-a000-00000000000f", "Dashboards"],
  [`dashboards/${encodeURIComponent('{"dashboard":"Q1","categoryId":"7"}')}`, "Q1"],
  ["spawndashboard/00000000-0000-0000-0000-000000000000", "Explore"],
  ["search/100%25", "Search Results For 100%"],
])("a page that did not come can be tried again: %s", async (route, title) => {
  const { app, server } = await startFilled();
  await expect.poll(() => app.pages.shown).toBe("homeTab");
  server.fail("dashboard", { status: 500, body: { errorMessage: "Not now." } });
  app.routes.go(route);
  await expect.poll(() => app.pages.shown).toBe("failedPage");
  expect(app.pages.failure).toEqual({ title, message: "Not now." });
  app.messages.closeBox();
  const asked = server.requests.length;
  app.routes.openCurrentRoute();
  await expect.poll(() => server.requests).toHaveLength(asked + 1);
});

test("an address that names no folder says so and leads to the catalogue", async () => {
  const { app, device } = await startFilled({ hash: "#dashboards/%" });
  expect(app.messages.box?.message).toBe("Dashboard not found");
  expect(device.page.hash).toBe("#dashboards");
});
