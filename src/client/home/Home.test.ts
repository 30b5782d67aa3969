import { expect, test } from "vitest";
import { SampleServer } from "../../../sample-server/SampleServer.ts";
import { openClient, SERVER_URL, startClient } from "../../../tests/startClient.ts";
import type { App } from "../app/App.ts";
import { FakeDevice } from "../device/FakeDevice.ts";

const SALES = `#dashboards/${encodeURIComponent('{"dashboard":"Sales Overview"}')}`;

test("the back button returns to the previous pages, but never leaves the client", async () => {
  const { app, device } = await startClient();
  const { pages, routes } = app;
  routes.go("settings");
  routes.go("favorites");
  pages.goBack();
  expect(pages.tab).toBe("settingsTab");
  pages.goBack();
  expect(pages.tab).toBe("homeTab");
  pages.goBack();
  expect(pages.tab).toBe("homeTab");
  expect(device.page.state).toMatchObject({ page: 0 });
});

test("going back from the page that was opened first leads to the home page", async () => {
  const { app, device } = await startClient({ hash: "#settings" });
  expect(app.pages.tab).toBe("settingsTab");
  app.pages.goBack();
  expect(device.page.hash).toBe("#home");
  expect(app.pages.tab).toBe("homeTab");
});

test("resuming the client updates the favourites that were changed on another device", async () => {
  const { app, device, server } = await startClient();
  const other = await startClient({ server });
  const namesIn = ({ catalogue }: App) =>
    catalogue.userDashboards.favorites.map(({ name }) => name);
  await expect.poll(() => [namesIn(app), namesIn(other.app)]).not.toContainEqual([]);
  const [marked] = other.app.catalogue.userDashboards.favorites;
  await other.app.catalogue.userDashboards.toggleFavorite(marked?.id ?? "");
  const comeBack = () => {
    device.lifecycle.fireEvent("pause");
    device.lifecycle.fireEvent("resume");
  };
  server.fail("dashboard/list");
  comeBack();
  await expect.poll(() => app.catalogue.userDashboards.isOutdated).toBe(true);
  expect(namesIn(app)).toContain(marked?.name);
  comeBack();
  await expect.poll(() => namesIn(app)).toEqual(namesIn(other.app));
});

test("without a session, going back from the offline page leads to the sign-in", async () => {
  const { client, device } = await openClient();
  const { mainPage } = client.entrance;
  client.login.openOfflineMode();
  await client.appOpened;
  expect([mainPage.active, device.page.hash]).toEqual(["home", "#offline"]);
  client.app?.pages.goBack();
  expect([mainPage.active, device.page.hash]).toEqual(["login", ""]);

  client.login.openOfflineMode();
  await client.appOpened;
  client.app?.routes.go("home");
  expect(mainPage.active).toBe("login");
  device.page.back();
  expect([mainPage.active, client.app?.pages.tab]).toEqual(["home", "offlineTab"]);
});

test("the first help topic covers the page after the first sign-in, but not after the next one", async () => {
  const { app, client, device } = await startClient({ hash: "#settings" });
  const { help } = app.home;
  expect(help.address).toBe(`${SERVER_URL}/help/index.html?topic=1`);
  expect(app.home.shownTab).toBe("helpPage");
  help.closeTopic();
  expect(app.home.shownTab).toBe("settingsTab");

  app.session.logOut();
  expect(device.page.hash).toBe("");
  client.login.password = "demo";
  await client.login.signIn();
  await client.appOpened;
  expect(client.app?.home.shownTab).toBe("homeTab");
});

test("an area opens its help at the first visit, also if the user's settings don't contain the area", async () => {
  const { app } = await startClient();
  const { help } = app.home;
  help.closeTopic();
  app.user.unexploredAreas = { filters: true };
  for (const [area, topic] of [
    ["filters", 3],
    ["filters", undefined],
    ["kman", undefined],
    ["location", 5],
    ["location", undefined],
  ] as const) {
    await help.showTopicOnFirstVisit(area);
    expect(help.topic).toBe(topic);
    help.closeTopic();
  }
});

test("shows the company's links, and those with an unsafe or empty address as text", async () => {
  const server = new SampleServer();
  const resources = [
    { title: "Guide", name: "files/guide.pdf", isFile: true },
    { title: "Trap", name: "javascript:alert(1)", isFile: false },
    { title: "Nowhere", name: "", isFile: false },
    null,
    { title: "Rules", name: "www.example.com/doc", isFile: false },
    { title: "Rules again", name: "www.example.com/doc", isFile: false },
    { title: "Stock", name: "stock.test:8080/", isFile: false },
    { title: "Help desk", name: "mailto:help@example.com", isFile: false },
  ];
  server.fail("kman/general", { status: 200, body: { description: "<b>Hi</b>", resources } });
  const { app, device } = await startClient({ server });
  const { information } = app.home;
  await expect.poll(() => information.description).toBe("<b>Hi</b>");
  const { resources: shown } = information;
  expect(shown.map(({ title }) => title)).toEqual(resources.flatMap((each) => each?.title ?? []));
  for (const resource of shown) if (resource.address) information.openResource(resource);
  expect(device.openedLinks).toEqual([
    `${SERVER_URL}/files/guide.pdf`,
    "http://www.example.com/doc",
    "http://www.example.com/doc",
    "http://stock.test:8080/",
    "mailto:help@example.com",
  ]);
});

test.each<[string, (app: App) => void]>([
  ["the connection is back", (app) => app.session.resume()],
  ["the user opens the home page", (app) => app.home.showHomePage()],
])("news that could not be loaded are requested again when %s", async (_, act) => {
  const server = new SampleServer();
  server.fail("kman/general", { status: 500 });
  const { app } = await startClient({ server });
  const { information } = app.home;
  await expect.poll(() => information.isOutdated).toBe(true);
  act(app);
  await expect.poll(() => information.description).not.toBe("");
});

test("a late failure doesn't remove the news that a newer request has loaded", async () => {
  const { app, server } = await startClient();
  const { information } = app.home;
  await expect.poll(() => information.description).not.toBe("");
  server.fail("kman/general", { status: 500 });
  server.delay("kman/general", 30, 1);
  await Promise.all([information.load(), information.load()]);
  expect([information.description !== "", information.isOutdated]).toEqual([true, false]);
});

test.each([0, 403, 500])(
  "removes the old news if the user reloads them and this fails (status %i)",
  async (status) => {
    const { app, server } = await startClient();
    const { information } = app.home;
    await expect.poll(() => information.description).not.toBe("");
    server.fail("kman/general", { status });
    await information.load("Loading...");
    expect(information).toMatchObject({ description: "", resources: [], isOutdated: true });
  },
);

test("resuming the client updates the news, or keeps the old ones if this fails", async () => {
  const { app, device, server } = await startClient();
  const { information } = app.home;
  await expect.poll(() => information.description).not.toBe("");
  const comeBack = () => {
    device.lifecycle.fireEvent("pause");
    device.lifecycle.fireEvent("resume");
  };
  server.fail("kman/general", { status: 200, body: { description: "Closed today" } });
  comeBack();
  await expect.poll(() => information.description).toBe("Closed today");
  server.fail("kman/general", { status: 500 });
  comeBack();
  await expect.poll(() => information.isOutdated).toBe(true);
  expect(information.description).toBe("Closed today");
});

test.each([
  ["", () => undefined],
  [" in a new session", (server: SampleServer) => server.expireSessions()],
])(
  "resuming with an open dashboard%s loads the home page's data only when that page opens",
  async (_, act) => {
    const { app, device, server } = await startClient({ hash: SALES });
    await expect.poll(() => app.pages.shown).toBe("dashboardView");
    await expect.poll(() => app.home.information.description).not.toBe("");
    server.forgetRequests();
    const countAsked = () =>
      ["dashboard/list", "kman/general"].map((operation) => server.requestsFor(operation).length);
    device.lifecycle.fireEvent("pause");
    act(server);
    device.lifecycle.fireEvent("resume");
    await expect.poll(() => server.requestsFor("home/globalFilters")).toHaveLength(1);
    expect(countAsked()).toEqual([0, 0]);
    app.routes.go("home");
    await expect.poll(countAsked).toEqual([1, 1]);
  },
);

test("cancelling the request for new news keeps the old ones", async () => {
  const { app, server } = await startClient();
  const { information } = app.home;
  await expect.poll(() => information.description).not.toBe("");
  server.delay("kman/general", 300);
  const loading = information.load("Loading...");
  app.mask.cancel?.();
  await loading;
  expect([information.description !== "", information.isOutdated]).toEqual([true, true]);
});

test("doesn't request the news if the user has no right to see them", async () => {
  const server = new SampleServer();
  server.setFeatures({ viewGeneralInfoPanel: false });
  const { app } = await startClient({ server });
  await app.home.information.load();
  expect(server.requestsFor("kman/general")).toHaveLength(0);
});

test("a help topic opens automatically only if the help site is available", async () => {
  const server = new SampleServer();
  server.fail("help/index.html", { status: 404, times: 2 });
  const { app } = await startClient({ server });
  expect(app.home.help.topic).toBeUndefined();
  expect(app.user.unexploredAreas).toMatchObject({ home: true });

  const site = "https://help.test/orvane/";
  const helpAt = async (status: number, ledTo?: string) => {
    const page = Object.defineProperties(new Response("", { status }), {
      redirected: { value: ledTo !== undefined },
      url: { value: ledTo },
    });
    const device = new FakeDevice(async (request) =>
      request.url.startsWith(site) ? page : server.answer(request),
    );
    device.app.mobileHelpUrl = site;
    device.managed = { serverUrl: SERVER_URL };
    const { client } = await openClient({ device, server });
    Object.assign(client.login, { userName: "demo", password: "demo" });
    await client.login.signIn();
    await client.appOpened;
    return client.app?.home.help;
  };
  expect(await helpAt(404)).toMatchObject({ topic: undefined, address: site });
  const signIn = "https://help.test/login.aspx?ReturnUrl=%2forvane%2findex.html";
  expect(await helpAt(200, signIn)).toMatchObject({ topic: undefined });
  expect(await helpAt(200, `${site}en/`)).toMatchObject({ topic: 1 });
  expect(await helpAt(200)).toMatchObject({ topic: 1, address: `${site}index.html?topic=1` });
});

test("the client can start with a folder instead of the home page", async () => {
  const { app } = await startClient();
  const { session } = app;
  const path = "/Published/Sales+Reports/";
  app.mainPage.show("login");
  if (session.response) session.response = { ...session.response, defaultDashboardPath: path };
  app.openFirstPage();
  await expect.poll(() => app.pages.shown).toBe("dashboardList");
  expect(app.catalogue.path).toBe(path);
});
