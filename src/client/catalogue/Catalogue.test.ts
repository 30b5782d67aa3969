import { expect, test } from "vitest";
import { waitForAnswers } from "../dashboard/dashboardFixture.ts";
import { startWithHomePage } from "./catalogueFixture.ts";
import { changeFolderTree } from "./changes/changeFolderTree.ts";

const dashboard = (name: string, more: object = {}) => ({
  id: name,
  name,
  path: `/${name}`,
  ...more,
});

/** Returns the server's answer about a folder, for `server.fail`. */
const folder = (path: string, more: object = {}) => ({ status: 200, body: { path, ...more } });

test("encodes the path of a folder for the server, and shows the name from the answer", async () => {
  const { app, server } = await startWithHomePage();
  server.fail("dashboard/list", folder("/Published/Sales+R&D/", { folderName: "Sales R&D" }));
  app.catalogue.goToFolder("/Published/Sales R&D/");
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
])(
  "lists the parent folders of $path with the features $features",
  async ({ features, path, rows }) => {
    const { app } = await startWithHomePage();
    app.features.setFlags(features, undefined);
    app.catalogue.path = path ?? "";
    const shown = app.catalogue.parentFolders.map((row) => [
      row.name,
      row.path,
      row.isDashboardType,
    ]);
    expect(shown).toEqual(rows);
  },
);

test("ignores a slow answer about a folder after a newer folder has loaded", async () => {
  const { app, server } = await startWithHomePage();
  server.delay("dashboard/list", 30, 1);
  server.fail("dashboard/list", folder("/Slow/"));
  const slow = app.catalogue.showFolder("/Slow/");
  server.fail("dashboard/list", folder("/Fast/"));
  await Promise.all([slow, app.catalogue.showFolder("/Fast/")]);
  expect(app.catalogue.path).toBe("/Fast/");
});

test("leaving the search results returns to the folder where the search was started", async () => {
  const { app, device, server } = await startWithHomePage();
  const { catalogue } = app;
  server.fail("dashboard/list", folder("/Published/Sales/", { folderName: "Sales" }));
  catalogue.goToFolder("/Published/Sales/");
  await expect.poll(() => catalogue.title).toBe("Sales");

  server.fail("dashboard/search", { status: 200, body: { dashboards: [] } });
  catalogue.search("sales q1");
  expect(device.page.hash).toBe("#search/sales%20q1");
  await expect.poll(() => catalogue.title).toBe("Search Results For sales q1");
  expect(server.requestsFor("dashboard/search")[0]?.rawFields.criteria).toBe("sales%20q1");
  expect(catalogue.emptyListText).toBe("No results found for the search specified.");
  expect(catalogue.parentFolders).toEqual([]);

  server.fail("dashboard/list", folder("/Published/Sales/", { folderName: "Sales" }));
  catalogue.leaveSearchOrFolder();
  await expect.poll(() => catalogue.title).toBe("Sales");
  expect(catalogue.emptyListText).toBe("There are no dashboards in this folder");
});

test("leaving the results of a search on the home page returns to the home page", async () => {
  const { app, server } = await startWithHomePage();
  app.routes.go("home");
  app.home.searchField.open("stock");
  server.fail("dashboard/search", { status: 200, body: { dashboards: [dashboard("Stock")] } });
  app.home.searchField.startSearch();
  await expect.poll(() => app.pages.tab).toBe("dashboardsTab");
  app.catalogue.leaveSearchOrFolder();
  expect(app.pages.tab).toBe("homeTab");
  expect(app.home.searchField.text).toBe("");
});

test("a dictated search finds the dashboard although the dictation added a full stop", async () => {
  const { app } = await startWithHomePage();
  app.home.searchField.open("Returns desk.");
  app.home.searchField.startSearch();
  await expect
    .poll(() => app.catalogue.listing.entries.map(({ name }) => name))
    .toEqual(["Returns Desk"]);
});

test("leaving the results of several searches returns to the last folder and its scroll position", async () => {
  const { app, device, server } = await startWithHomePage();
  app.home.searchField.open("stock");
  app.home.searchField.startSearch();
  await expect.poll(() => app.pages.tab).toBe("dashboardsTab");
  server.fail("dashboard/list", folder("/Published/"));
  app.catalogue.goToFolder("/Published/");
  await expect.poll(() => app.catalogue.path).toBe("/Published/");
  app.catalogue.setScrollTop(400);
  for (const text of ["sales", "returns"]) {
    app.catalogue.search(text);
    await expect.poll(() => app.catalogue.listing.searchText).toBe(text);
  }
  app.catalogue.leaveSearchOrFolder();
  expect(device.page.hash).toBe(`#dashboards/${encodeURIComponent("/Published/")}`);
  await expect.poll(() => app.catalogue.scrollTop).toBe(400);
});

test("going back restores the scroll position of a folder", async () => {
  const { app, device, server } = await startWithHomePage();
  // Servers don't set `isFolder` on all folders.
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

test("stores the scroll position when the user opens another page, leaves the client or reloads it", async () => {
  const { app, device } = await startWithHomePage();
  const { catalogue, pages, routes } = app;
  routes.go("dashboards/%2FPublished%2FCustomer%2BCards%2F");
  await expect.poll(() => pages.shown).toBe("dashboardList");
  device.lifecycle.fireEvent("pause");
  expect(routes.hasPageState).toBe(false);
  for (const [place, event] of [[300, "pause"] as const, [500, "unload"] as const]) {
    catalogue.setScrollTop(place);
    device.lifecycle.fireEvent(event);
    expect(routes.state.scrollTop).toBe(place);
  }
  catalogue.setScrollTop(700);
  routes.go("settings");
  // Another page is open, so the position must not be stored in its history entry.
  device.lifecycle.fireEvent("pause");
  expect(routes.state.scrollTop).toBeUndefined();
  device.page.back();
  await expect.poll(() => pages.shown).toBe("dashboardList");
  expect(catalogue.scrollTop).toBe(700);
});

test.each(["dashboards/%2FPublished%2F", "search/sales"])(
  "a dashboard that another user has deleted leaves the list after the first tap: %s",
  async (route) => {
    const { app, server } = await startWithHomePage();
    const { app: others } = await startWithHomePage({ server });
    app.routes.go(route);
    const names = () => app.catalogue.listing.entries.map(({ name }) => name);
    await expect.poll(names).toContain("Sales Overview");
    const entry = app.catalogue.listing.entries.find(({ name }) => name === "Sales Overview");
    const { path = "", id = "" } = entry ?? {};
    await changeFolderTree(others, { treeAction: "removedashboard", path, id });
    if (entry) app.catalogue.open(entry);
    await expect.poll(() => app.messages.box?.message).toBe("This dashboard no longer exists.");
    await expect.poll(names).not.toContain("Sales Overview");
    expect(names()).not.toEqual([]);
  },
);

test("resuming the client adds new entries to the open folder, and keeps an unchanged list", async () => {
  const { app, device, server } = await startWithHomePage();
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

  const other = await startWithHomePage({ server });
  await changeFolderTree(other.app, {
    treeAction: "addfolder",
    path: "/Published/Spring",
    id: null,
  });
  await comeBack();
  expect(catalogue.listing.entries.map(({ name }) => name)).toContain("Spring");
});

test("if a folder can't be loaded, the old list stays and the server's message is shown", async () => {
  const { app, server } = await startWithHomePage();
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
])(
  "a page that could not be loaded has a title and can be loaded again: %s",
  async (route, title) => {
    const { app, server } = await startWithHomePage();
    await expect.poll(() => app.pages.shown).toBe("homeTab");
    server.fail("dashboard", { status: 500, body: { errorMessage: "Not now." } });
    app.routes.go(route);
    await expect.poll(() => app.pages.shown).toBe("failedPage");
    expect(app.pages.failure).toEqual({ title, message: "Not now." });
    app.messages.closeBox();
    const requestCount = server.requests.length;
    app.routes.openCurrentRoute();
    await expect.poll(() => server.requests).toHaveLength(requestCount + 1);
  },
);

test("an invalid folder in the address shows a message and opens the root folder", async () => {
  const { app, device } = await startWithHomePage({ hash: "#dashboards/%" });
  expect(app.messages.box?.message).toBe("Dashboard not found");
  expect(device.page.hash).toBe("#dashboards");
});
