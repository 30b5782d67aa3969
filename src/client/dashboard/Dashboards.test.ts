import { expect, test } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { SampleServer } from "../../../sample-server/SampleServer.ts";
import { openClient, startClient } from "../../../tests/startClient.ts";
import type { App } from "../app/App.ts";
import { changeFolderTree } from "../catalogue/changes/changeFolderTree.ts";
import { SelectionSerializer } from "../filters/SelectionSerializer.ts";
import { GridContent } from "../grid-widgets/GridContent.ts";
import { Filter } from "../widgets/Filter.ts";
import {
  chart,
  dashboard,
  ID,
  OTHER_ID,
  openSample,
  otherDashboard,
  slotsOf,
  startDashboards,
  waitForAnswers,
  widgetOf,
} from "./dashboardFixture.ts";

test("a link opens its dashboard after the sign-in", async () => {
  const { app, device, server } = await startDashboards({ hash: `#dashboards/${ID}` });
  await waitForAnswers();
  const [request] = server.requestsFor("dashboard/open");
  expect(request?.fields).toMatchObject({ id: ID, lazyLoadWidgets: "true" });
  expect(request?.fields).not.toHaveProperty("widgetId");
  expect(request?.fields).not.toHaveProperty("widgetIds");
  expect(request?.headers.instanceid).toBe(app.connection.instanceId);
  expect(device.page.hash).not.toBe("");
});

test("a tap opens a dashboard and adds an entry to the history", async () => {
  const { app, device, open } = await startDashboards();
  const { description, title } = await open();
  expect([title, description.id]).toEqual(["Sales", ID]);
  expect(device.page.hash).toBe(`#dashboards/${ID}`);
  expect(app.pages.shown).toBe("dashboardView");
  expect(app.catalogue.parentFolders.at(-1)?.name).toBe("Published");
  device.page.back();
  expect(app.dashboards.current).toBeUndefined();
});

test("returning to a dashboard works although a proxy fails once", async () => {
  const { app, dashboard: left, device, server } = await openSample("Linked Widgets");
  app.routes.go("settings");
  await waitForAnswers();
  server.fail("dashboard", { status: 502, body: "<h1>Bad gateway</h1>" });
  device.page.back();
  await waitForAnswers();
  expect([app.dashboards.current?.sid, app.messages.box]).toEqual([left.sid, undefined]);
});

test("the scroll position is stored when the client goes to the background", async () => {
  const { dashboard: left, device } = await openSample("Sales Overview");
  left.setScrollTop(300);
  device.lifecycle.fireEvent("pause");
  expect(device.page.state).toMatchObject({ scrollTop: 300 });
});

test.each([
  ["was tapped", (app: App) => app.dashboards.showDashboard(ID)],
  ["is in the address", (app: App) => app.routes.go(`dashboards/${ID}`)],
])(
  "if the user cancels the loading of a dashboard that %s, the previous page stays",
  async (_, open) => {
    const { app, device, server } = await startClient();
    app.routes.go("settings");
    await waitForAnswers();
    const { hash } = device.page;
    server.delay("dashboard/open", 60_000);
    void open(app);
    await waitForAnswers();
    app.mask.cancel?.();
    await waitForAnswers();
    expect([app.mask.isBlocking, app.messages.box, app.pages.shown]).toEqual([
      false,
      undefined,
      "settingsTab",
    ]);
    expect(device.page.hash).toBe(hash);
  },
);

test.each([
  ["Cancel", (app: App) => app.mask.cancel?.()],
  ["the back button", (app: App) => app.device.page.back()],
])("%s stops the loading of another page, and the dashboard stays as it is", async (_, giveUp) => {
  const { app, device, open, server } = await startDashboards();
  const sales = await open();
  sales.layout.maximizeWidget(widgetOf(sales, 4));
  await waitForAnswers();
  const { hash } = device.page;
  server.delay("dashboard", 60_000);
  for (const route of ["dashboards", `dashboards/${OTHER_ID}`]) {
    server.forgetRequests();
    app.routes.go(route);
    await waitForAnswers();
    giveUp(app);
    await waitForAnswers();
    expect([device.page.hash, app.mask.isBlocking]).toEqual([hash, false]);
    expect([app.dashboards.current, sales.layout.pageFillingWidgets]).toMatchObject([
      sales,
      [{ id: 4 }],
    ]);
    // Only the other page was requested. The dashboard was not loaded again.
    expect(server.requests).toHaveLength(1);
  }
});

test("returning to an explored dashboard creates it again after the server was restarted", async () => {
  const { app, dashboard: source, server } = await openSample("Sales Overview");
  await app.dashboards.exploreWidget(widgetOf(source, 1));
  await expect.poll(() => app.dashboards.current).not.toBe(source);
  const { sid } = app.dashboards.current ?? {};
  server.delay("dashboard/list", 60_000);
  app.routes.go("dashboards");
  server.restart();
  await app.entrance.guard.checkSession();
  await waitForAnswers();
  app.mask.cancel?.();
  await expect.poll(() => app.dashboards.current?.sid).not.toBe(sid);
  expect(app.dashboards.current?.isExplored).toBe(true);
});

test("expanded rows of a grid are restored when the user returns to the dashboard", async () => {
  const { app, device } = await startClient();
  const openGrid = async () => {
    await waitForAnswers();
    const { current } = app.dashboards;
    const widget = current?.widgets.find(({ id }) => id === 1);
    if (!current || !widget) throw new Error("The dashboard did not open.");
    return current.contentOf(widget, GridContent);
  };
  const leaveAndReturn = async () => {
    app.routes.go("dashboards");
    await waitForAnswers();
    device.page.back();
    return openGrid();
  };
  const countOpen = ({ rows }: GridContent) =>
    rows.main.filter(({ isExpanded }) => isExpanded).length;
  await app.dashboards.showDashboard("&dashboard=Grids", { addsHistoryEntry: true });
  await (await openGrid()).expandRows([[{ hostCode: "S-08" }]]);
  const returned = await leaveAndReturn();
  expect(countOpen(returned)).toBe(1);
  returned.collapseRows([[{ hostCode: "S-08" }]]);
  expect(countOpen(await leaveAndReturn())).toBe(0);
});

test("the visible widgets and the steps are restored when the user returns to a dashboard", async () => {
  const { app, device, open, prepare, updates } = await startDashboards();
  const first = await open();
  first.parameters.addDrillStep(4, { hostCode: "R-1" });
  prepare("update", { sid: "s1", widgets: [chart(2)] });
  const [slot] = slotsOf(first).slots;
  if (slot) slotsOf(first).showWidgetInSlot(slot, 1);
  await waitForAnswers();
  await open(otherDashboard());

  prepare("update", dashboard({ widgets: [chart(1), chart(2), chart(3), chart(4)] }));
  device.page.back();
  await waitForAnswers();
  const request = updates().at(-1);
  expect(request).toMatchObject({ id: ID, sid: "s1" });
  expect(request).not.toHaveProperty("widgetIds");
  expect(JSON.parse(request?.widgetStates ?? "")).toContainEqual(
    expect.objectContaining({ id: 2, isActive: true }),
  );
  const { current } = app.dashboards;
  expect(current?.layout.visibleWidgets.map(({ id }) => id)).toEqual([2, 4]);
  expect(current?.parameters.toList()).toMatchObject([
    { id: 4, downLevels: [{ hostCode: "R-1", widgetMode: "chart" }] },
  ]);
});

test("after two quick taps, the second dashboard opens, whichever answer is slower", async () => {
  const { app, prepare, server } = await startDashboards();
  prepare("open", dashboard(), otherDashboard());
  server.delay("dashboard/open", 30, 1);
  const first = app.dashboards.showDashboard(ID, { addsHistoryEntry: true });
  await waitForAnswers();
  await app.dashboards.showDashboard(OTHER_ID, { addsHistoryEntry: true });
  await first;
  expect(app.dashboards.current?.title).toBe("Stock");
});

test.each(["home", "dashboards", "search/sales"])(
  'a dashboard that loads too late doesn\'t replace the page "%s"',
  async (route) => {
    const { app, device, prepare, server } = await startDashboards();
    prepare("open", dashboard());
    server.delay("dashboard/open", 20);
    server.delay("dashboard/list", 40);
    server.delay("dashboard/search", 40);
    const opening = app.dashboards.showDashboard(ID, { addsHistoryEntry: true });
    app.routes.go(route);
    await opening;
    expect(app.dashboards.current).toBeUndefined();
    expect(device.page.hash).toBe(`#${route}`);
  },
);

test.each([200, 500])(
  "returning to a dashboard opens it again if the server has forgotten it (status %i)",
  async (status) => {
    const { app, device, open, prepare, server, updates } = await startDashboards();
    await open();
    await open(otherDashboard());
    server.fail("dashboard/update", { status, body: { errorMessage: "Unknown sid" } });
    prepare("update", dashboard());
    device.page.back();
    await expect.poll(() => app.dashboards.current?.title).toBe("Sales");
    const [before, after] = updates();
    expect([before?.sid, after?.sid, after?.useGlobalFilterSet]).toEqual([
      "s1",
      undefined,
      "false",
    ]);
    expect(app.messages.box).toBeUndefined();
  },
);

test("an error message beside the widgets doesn't prevent a return to the dashboard", async () => {
  const { app, device, open, prepare } = await startDashboards();
  await open();
  app.routes.go("settings");
  prepare("update", dashboard({ errorMessage: "Only the first 100 rows" }));
  device.page.back();
  await expect.poll(() => app.messages.box?.message).toBe("Only the first 100 rows");
  expect([app.pages.shown, app.dashboards.current?.title]).toEqual(["dashboardView", "Sales"]);
});

test("a reload that fails without a connection can be repeated, and keeps an unfinished comment", async () => {
  const { app, device, server } = await openSample("Sales+Overview");
  app.dashboards.current?.interaction.knowledge.dashboardInformation
    .findOrCreateDraft("comment")
    .setText("Half a");
  app.dashboards.current?.saveToHistory();
  app.close();
  const { client } = await openClient({ device, server });
  server.fail("dashboard/update", { status: 0 });
  Object.assign(client.login, { userName: "demo", password: "demo" });
  await client.login.signIn();
  await client.appOpened;
  await expect.poll(() => client.app?.pages.shown).toBe("failedPage");
  client.app?.routes.openCurrentRoute();
  await expect.poll(() => client.app?.dashboards.current).toBeDefined();
  const { unsentDrafts } = client.app?.dashboards.current?.interaction.knowledge ?? {};
  expect(unsentDrafts?.dashboard).toMatchObject([{ text: "Half a" }]);
});

test.each([dashboard({ sid: "s9" }), { errorMessage: "Unknown sid" }])(
  "if the server has forgotten the handle of a saved dashboard, the saved steps are not sent again",
  async (answer) => {
    const { app, open, prepare, updates } = await startDashboards();
    const sales = await open();
    sales.parameters.addDrillStep(4, { hostCode: "R-1" });
    sales.recordSave({ id: ID });
    sales.parameters.addDrillStep(4, { hostCode: "S-1" });
    sales.saveToHistory();
    prepare("update", answer, dashboard({ sid: "s10" }));
    app.routes.openCurrentRoute();
    await expect.poll(() => app.dashboards.current?.sid).toBe("s10");
    const steps = updates().map(({ widgets = "" }) => JSON.parse(decodeURIComponent(widgets)));
    expect(steps).toMatchObject([
      [{ downLevels: [{ hostCode: "R-1" }, { hostCode: "S-1" }] }],
      [{ downLevels: [{ hostCode: "S-1" }] }],
    ]);
    expect(updates().map(({ sid }) => sid)).toEqual(["s1", undefined]);
  },
);

test.each([
  ["with a reason", { body: { errorMessage: "Not yours" } }, "Not yours"],
  ["with a page instead of data", { body: "<html>" }, "Server Not Responding<br>"],
  ["without a reason", { body: "" }, "Unexpected server error"],
  ["with the status 200", { status: 200, body: { errorMessage: "Locked" } }, "Locked"],
  ["because the dashboard is empty", { status: 200, body: {} }, "This dashboard has no widgets."],
])(
  "if the server refuses a dashboard, the open one stays and the user sees why: %s",
  async (_, failure, message) => {
    const { app, open, server } = await startDashboards();
    const before = await open();
    server.fail("dashboard/open", failure);
    void app.dashboards.showDashboard(OTHER_ID, { addsHistoryEntry: true });
    await waitForAnswers();
    expect(app.messages.box?.message).toBe(message);
    expect(app.dashboards.current).toBe(before);
    expect(before.closed.aborted).toBe(false);
  },
);

test("if the dashboard in the address can't be opened after the sign-in, the home page opens", async () => {
  const server = new SampleServer();
  server.fail("dashboard/open", { body: { errorMessage: "Not yours" } });
  const { app } = await startClient({ server, hash: `#dashboards/${ID}` });
  await expect.poll(() => app.messages.box?.message).toBe("Not yours");
  expect(app.pages.shown).toBe("homeTab");
  expect(app.routes.current).toBe("home");
});

test.each([{ path: "/Published/Sales+Overview" }, { dashboard: "Sales Overview", categoryId: 1 }])(
  "a dashboard that was opened by %j is found after a reload, even if it was renamed",
  async (reference) => {
    const hash = `#dashboards/${encodeURIComponent(JSON.stringify(reference))}`;
    const { app, device, stopClient, server } = await startClient({ hash });
    await waitForAnswers();
    const { id = "", path = "" } = app.dashboards.current?.description ?? {};
    const newPath = "/Published/Overview";
    await changeFolderTree(app, { treeAction: "renamedashboard", path, id, newPath });
    server.restart();
    stopClient();
    const { client } = await openClient({ device, server });
    await client.appOpened;
    await waitForAnswers();
    expect(client.app?.dashboards.current?.title).toBe("Overview");
  },
);

test("for an unreadable address, the user sees a message and the list of dashboards", async () => {
  const { app } = await startDashboards({ hash: "#dashboards/%" });
  await waitForAnswers();
  expect(app.messages.box?.message).toBe("Dashboard not found");
  expect(app.routes.current).toBe("dashboards");
});

test("a link can enlarge a widget of its dashboard", async () => {
  const { app, prepare, updates } = await startDashboards();
  prepare("update", dashboard({ mobileWidgets: [{ id: 4, isMaximized: true }] }));
  const record = { id: ID, showWidget: 4, isWidgetMaximized: true, widgetAlert: { id: 4 } };
  await app.dashboards.showDashboard(encodeURIComponent(JSON.stringify(record)));
  expect(JSON.parse(updates()[0]?.widgetStates ?? "")).toEqual([
    { id: 4, isActive: true, isMaximized: true },
  ]);
  expect(app.dashboards.current?.layout.visibleWidgets.map(({ id }) => id)).toEqual([4]);
  expect(app.dashboards.current?.widgetAlert).toEqual({ id: 4 });
});

test.each([true, false])(
  "the widget in a link is shown first, until the user selects another one (on a phone: %s)",
  async (isPhone) => {
    const { app, prepare } = await startDashboards({ isPhone });
    const widgets = [1, 2, 3, 4].map((id) => chart(id));
    prepare("update", dashboard({ widgets, mobileWidgets: [{ id: 1, isActive: true }] }));
    const link = encodeURIComponent(JSON.stringify({ id: ID, showWidget: 2 }));
    await app.dashboards.showDashboard(link);
    const seen = () => app.dashboards.current?.layout.visibleWidgets.map(({ id }) => id);
    expect(seen()).toEqual(isPhone ? [2] : [2, 4]);

    const { current } = app.dashboards;
    if (current) slotsOf(current).maximizeWidget(widgetOf(current, 4));
    prepare("update", dashboard({ widgets }));
    await app.dashboards.showDashboard(link);
    expect(seen()).toEqual([4]);
  },
);

test("an explored widget has the user's parameters and filters", async () => {
  const { app, prepare, server } = await startDashboards();
  prepare("spawn", dashboard({ currentMode: "explore", name: "" }));
  const parameter = { id: 7, sort: { item1: "ASCENDING", item2: "a" } };
  const parameters = encodeURIComponent(JSON.stringify({ 7: parameter }));
  const filters = encodeURIComponent('{"dimension":{}}');
  app.routes.go(`spawndashboard/${ID}/7/${parameters}/null/${filters}`);
  await waitForAnswers();
  expect(server.requestsFor("dashboard/spawn")[0]?.fields).toMatchObject({
    id: ID,
    widgetId: "7",
    widgets: JSON.stringify([parameter]),
    workspaceFilters: '{"dimension":{}}',
  });
  // The server has stored the steps in the explored dashboard, so they are not sent again.
  expect(app.dashboards.current?.parameters.toList()).toEqual([]);
  expect(app.dashboards.current?.title).toBe("Explore");
});

test.each(["the address", "a tap"])(
  "a link to an explored widget works from %s, and after a restart of the server",
  async (way) => {
    const { app, server } = await startClient();
    const id = "5a3e0000-0000-4000-a000-000000000000";
    const downLevels = [{ keyId: 1, dimensionId: 1, hostCode: "R-2" }];
    const spawnedWidgetParams = { 1: { id: 1, downLevels } };
    const link = { id, spawnedWidgetId: "1", spawnedWidgetParams };
    const reference = encodeURIComponent(JSON.stringify(link));
    if (way === "a tap") await app.dashboards.showDashboard(reference, { addsHistoryEntry: true });
    else app.routes.go(`dashboards/${reference}`);
    await expect.poll(() => app.dashboards.current).toBeDefined();
    const before = app.dashboards.current;
    server.restart();
    app.routes.openCurrentRoute();
    await expect.poll(() => app.dashboards.current).not.toBe(before);
    for (const opened of [before, app.dashboards.current]) {
      expect(opened?.description.currentMode).toBe("explore");
      expect(opened?.widgets.map((widget) => widget.id)).toEqual([1]);
      expect(JSON.stringify(opened?.widgets[0]?.viewerPath)).toContain("R-2");
    }
  },
);

test("if the server has forgotten an explored dashboard, it is created again instead of opening the original", async () => {
  const { app, prepare, updates } = await startDashboards();
  const explored = { currentMode: "explore", name: "" };
  const recreated = dashboard({ ...explored, sid: "s3" });
  prepare("spawn", dashboard(explored), recreated);
  app.routes.go(`spawndashboard/${ID}/7`);
  await waitForAnswers();
  app.dashboards.current?.parameters.addDrillStep(4, { hostCode: "R-1" });
  app.dashboards.current?.saveToHistory();
  prepare("update", dashboard({ sid: "s2" }), recreated);
  app.routes.openCurrentRoute();
  await expect.poll(() => app.dashboards.current?.sid).toBe("s3");
  expect(updates()).toMatchObject([{ sid: "s1" }, { sid: "s3", id: ID }]);
  // The user's step is applied again, but only once.
  expect(decodeURIComponent(updates()[1]?.widgets ?? "")).toContain("R-1");
  expect(app.dashboards.current?.parameters.getWidgetParameter(4, "downLevels")).toHaveLength(1);
});

test("if the server refuses an explored dashboard, it is created again from its address", async () => {
  const { app, prepare, server } = await startDashboards();
  const explored = (sid: string) => dashboard({ currentMode: "explore", name: "", sid });
  prepare("spawn", explored("s1"), explored("s2"), explored("s3"));
  app.routes.go(`spawndashboard/${ID}/7`);
  await waitForAnswers();
  server.fail("dashboard/update", { times: 2 });
  app.routes.openCurrentRoute();
  await expect.poll(() => app.dashboards.current?.sid).toBe("s3");
  expect(app.messages.box).toBeUndefined();
});

test("the user's steps are kept if the server is restarted and refuses its stored changes once", async () => {
  const { app, open, prepare, server } = await startDashboards();
  const sales = await open();
  sales.parameters.addDrillStep(4, { hostCode: "R-1" });
  prepare("update", dashboard());
  await sales.update(widgetOf(sales, 4), {
    fields: { subAction: "applyGridSetup" },
    isStoredByServer: true,
  });
  const reopened = dashboard({ sid: "s2" });
  prepare("open", reopened);
  for (const answer of [undefined, reopened, undefined, dashboard({ sid: "s3" })]) {
    if (answer) prepare("update", answer);
    else server.fail("dashboard/update", {});
  }
  app.routes.openCurrentRoute();
  await expect.poll(() => app.dashboards.current?.sid).toBe("s3");
  expect(app.dashboards.current?.parameters.getWidgetParameter(4, "downLevels")).toHaveLength(1);
});

test.each([true, false])(
  "an explored widget has the filters of its dashboard (with collections: %s)",
  async (privateCollections) => {
    const server = new SampleServer();
    server.setFeatures({ privateCollections });
    const { app, dashboard: sales } = await openSample("Sales Overview", { server });
    const filters = sales.filters.map((filter) =>
      filter.title === "Region" ? filter.withMembers([{ name: "Ireland", value: "R-1" }]) : filter,
    );
    await sales.update(undefined, { filters });
    const [widget] = sales.widgets;
    if (widget) await app.dashboards.exploreWidget(widget);
    await expect.poll(() => app.dashboards.current).not.toBe(sales);
    expect(app.dashboards.current?.filterSummary).toBe(sales.filterSummary);
    expect(sales.filterSummary).toContain("Ireland");
  },
);

test("older servers have sent all data, so a hidden widget is not requested", async () => {
  const { open, updates } = await startDashboards({ dataSet: DATA_SET.older });
  const layout = slotsOf(await open());
  const [slot] = layout.slots;
  if (slot) layout.showWidgetInSlot(slot, 1);
  await waitForAnswers();
  expect(updates()).toEqual([]);
});

test.each([false, true])(
  "no further requests are needed to show the sample dashboards (on a phone: %s)",
  async (isPhone) => {
    const { app, updates } = await startDashboards({ isPhone });
    for (const folder of ["/Published/Sales+Reports/", "/Published/Samples/Layouts/"]) {
      await app.catalogue.showFolder(folder);
      for (const { id, name } of app.catalogue.listing.entries.filter(
        ({ isFolder }) => !isFolder,
      )) {
        await app.dashboards.showDashboard(id, { addsHistoryEntry: true });
        const { current } = app.dashboards;
        expect(current?.title).toBe(name);
        expect(
          current && slotsOf(current).slots.every(({ visibleWidget }) => visibleWidget),
          name,
        ).toBe(true);
      }
    }
    expect(updates()).toEqual([]);
  },
);

test.each(["this client", "an earlier one"])(
  "after a reload, host codes that were stored by %s are not decoded",
  async (writer) => {
    const { app, open, prepare, updates } = await startDashboards();
    // "S045" is also valid base64, so it could be decoded by mistake.
    const members = [{ name: "Ghent", value: "S045" }];
    const filterList = [{ type: "filterWidget", keyId: 1, dimId: 2, members }];
    const filters = [new Filter(filterList[0])];
    const { fields, compressedText } = new SelectionSerializer().serialize(filters, app.features);
    const widgets = encodeURIComponent("[]");
    await open(otherDashboard());
    app.routes.replaceState(
      writer === "this client"
        ? { dbParams: { widgets }, selections: compressedText }
        : { dbParams: { widgets, ...fields } },
    );
    prepare("update", dashboard({ filterList }));
    await app.dashboards.showDashboard(ID);
    const { current } = app.dashboards;
    expect(current?.filters[0]?.chosenMembers).toEqual(members);
    prepare("update", { sid: "s1", filterList, widgets: [chart(4)] });
    await current?.refresh({});
    expect(current?.filters[0]?.chosenMembers).toEqual(members);
    const workspaceFilters = decodeURIComponent(String(fields.workspaceFilters));
    expect(updates()).toMatchObject([{ workspaceFilters }, { workspaceFilters }]);
  },
);

test.each([
  ["numbers instead of texts", { type: 5, path: 5, infoMessage: {}, currentMode: 7 }],
  [
    "texts and objects instead of lists",
    { mobileWidgets: "none", filterList: {}, filters: [null] },
  ],
  ["null in lists", { mobileWidgets: [null], filterList: [null], widgets: [null, chart(1), 7] }],
  ["an invalid layout", { layout: { layoutType: 1, layoutStructure: { contains: 5 } } }],
  ["invalid fields in widgets", { widgets: [chart(1, { properties: 5, filters: {}, tabs: "x" })] }],
  ["invalid preferences", { preferences: [], dateFilter: 5, equivFilter: { equivFilter: null } }],
])("a dashboard with %s opens without them", async (_, odd) => {
  const { app, open } = await startDashboards();
  const opened = await open({ ...dashboard(), ...odd } as ReturnType<typeof dashboard>);
  expect(opened.widgets.length).toBeGreaterThan(0);
  expect([opened.title, app.messages.box]).toEqual(["Sales", undefined]);
});

test("the server's message about a dashboard is shown when it opens", async () => {
  const { app, open } = await startDashboards();
  await open(dashboard({ infoMessage: "Figures of today are missing." }));
  expect(app.messages.box?.message).toBe("Figures of today are missing.");
});

test("if the session is lost, a dashboard in the address opens without a message after the next sign-in", async () => {
  const { app, server } = await startClient();
  await waitForAnswers();
  server.expireSessions();
  app.routes.go(`dashboards/${encodeURIComponent('{"dashboard":"Sales Overview"}')}`);
  await expect.poll(() => app.dashboards.current?.title).toBe("Sales Overview");
  expect(app.messages.box).toBeUndefined();
});

test("the host codes of an explored widget are not decoded", async () => {
  const { app, open, prepare, server } = await startDashboards();
  const members = [{ name: "Ghent", value: "S045" }];
  const filterList = [{ type: "filterWidget", keyId: 1, dimId: 2, members }];
  const sales = await open(dashboard({ filterList }));
  sales.filters = [new Filter(filterList[0])];
  const [widget] = sales.widgets;
  sales.parameters.addDrillStep(1, { hostCode: "R-1" });
  prepare("spawn", otherDashboard({ currentMode: "explore", filterList }));
  if (widget) await app.dashboards.exploreWidget(widget);
  await expect.poll(() => app.dashboards.current).not.toBe(sales);
  expect(app.dashboards.current?.filters[0]?.chosenMembers).toEqual(members);
  const [, , , parameters = ""] = app.routes.route.split("/");
  expect(JSON.parse(decodeURIComponent(parameters))).toMatchObject({
    1: { downLevels: [{ hostCode: "R-1" }] },
  });
  expect(server.requestsFor("dashboard/spawn")).toHaveLength(1);
});

test("the filters in a link are not overridden by an empty selection", async () => {
  const { app, prepare, server } = await startDashboards();
  prepare("open", dashboard());
  const link = encodeURIComponent(JSON.stringify({ id: ID, filterValues: "S-1" }));
  await app.dashboards.showDashboard(link);
  const [request] = server.requestsFor("dashboard/open");
  expect(request?.fields).toMatchObject({ filterValues: "S-1" });
  expect(request?.fields).not.toHaveProperty("workspaceFilters");
});

test("the filters in a link are only sent when the dashboard is opened first", async () => {
  const { app, prepare, updates } = await startDashboards();
  const link = `&id=${ID}&filters=7&filterSelections=S-1`;
  prepare("open", dashboard());
  prepare("update", dashboard());
  app.routes.go(`dashboards/${link}`);
  await expect.poll(() => app.dashboards.current).toBeDefined();
  const before = app.dashboards.current;
  app.routes.openCurrentRoute();
  await expect.poll(() => app.dashboards.current).not.toBe(before);
  const [fields] = updates();
  expect(fields).toMatchObject({ id: ID, workspaceFilters: expect.any(String) });
  expect(fields).not.toHaveProperty("filters");
  expect(fields).not.toHaveProperty("filteredSelections");
});

test("if the server refuses all requests because it has forgotten the handle, a new one is requested", async () => {
  const { app, open, prepare, server } = await startDashboards();
  const sales = await open();
  prepare("update", { sid: "s1", widgets: [chart(4)] });
  await sales.update(widgetOf(sales, 4), { downLevel: { hostCode: "R-1" } });
  // The server refuses two taps, and the request that checks the handle.
  server.fail("dashboard/update", { times: 3, body: { errorMessage: "Unknown sid" } });
  prepare("open", dashboard({ sid: "s2" }));
  prepare("update", { sid: "s2", widgets: [chart(4)] }, { sid: "s2", widgets: [chart(4)] });
  const take = (hostCode: string) => sales.update(widgetOf(sales, 4), { downLevel: { hostCode } });
  expect([await take("S-1"), await take("S-2")]).toEqual([false, true]);
  expect([app.dashboards.current, sales.sid]).toEqual([sales, "s2"]);
  const steps = sales.parameters.getWidgetParameter(4, "downLevels");
  expect(steps).toMatchObject([{ hostCode: "R-1" }, { hostCode: "S-2" }]);
});

test.each([DATA_SET.standard, DATA_SET.strict])(
  "an explored dashboard shows the same figures after a restart of the server (data set %i)",
  async (dataSet) => {
    const { app, dashboard: sales, server } = await openSample("Sales Overview", { dataSet });
    const [widget] = sales.widgets;
    if (!widget) throw new Error("There are no widgets.");
    await sales.update(widget, {
      downLevel: { keyId: 1, dimensionId: 1, hostCode: "R-2" },
    });
    app.dashboards.exploreWidget(widget);
    await expect.poll(() => app.dashboards.current).not.toBe(sales);
    const explored = app.dashboards.current;
    const shown = () => app.dashboards.current?.widgets[0]?.chart?.series;
    const before = shown();
    const { sid } = explored ?? {};
    // Only the connection was lost, not the session.
    app.session.resume();
    server.restart();
    expect(server.requestsFor("dashboard/spawn")).toHaveLength(1);
    await explored?.update(explored.widgets[0]);
    await expect.poll(() => app.dashboards.current?.sid).not.toBe(sid);
    expect(shown()).toEqual(before);
    await app.dashboards.current?.update(app.dashboards.current.widgets[0]);
    expect(shown()).toEqual(before);
  },
);
