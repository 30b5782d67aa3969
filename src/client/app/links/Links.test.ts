import { expect, test, vi } from "vitest";
import { SampleServer } from "../../../../sample-server/SampleServer.ts";
import { openClient, SERVER_URL, startClient } from "../../../../tests/startClient.ts";
import { FakeDevice } from "../../device/FakeDevice.ts";
import { isSupportedIntent, routeTo } from "./Links.ts";
import { findLinkInAddress, parseLink } from "./parseLink.ts";

const ID = "6f9619ff-8b86-4011-b42d-00c04fc964ff";

test.each([
  ["bi.test/App/Viewer.aspx?id=1&secure", "https://bi.test/app", { id: "1" }],
  ["BI.Test:8080/app/viewer?id=1", "http://bi.test:8080/app", { id: "1" }],
  ["https//bi.test/app/viewer?dashboardId=1", "https://bi.test/app", { id: "1" }],
  ["HTTP://bi.test/?id=1&dashboardId=2", "http://bi.test", { id: "1" }],
  ["bi.test/app", "http://bi.test/app", undefined],
  ["?id=1", "", { id: "1" }],
  ["/?shareddashboard=a&sharedurlid=b", "", { sharedDashboardFile: "b" }],
  [
    "bi.test?dashboard=Q1%20%26%20Q2&categoryId=7&dbType=published&showWidget=12&widgetMode=grid",
    "http://bi.test",
    {
      dashboard: "Q1 & Q2",
      categoryId: "7",
      type: "published",
      showWidget: 12,
      widgetMode: "grid",
    },
  ],
])("parses the link %s", (link, address, dashboard) => {
  expect(parseLink(link, "http:")).toMatchObject({ address, dashboard });
});

test.each([
  ["encoded once", encodeURIComponent],
  ["encoded twice", (link: string) => encodeURIComponent(encodeURIComponent(link))],
  ["not encoded", (link: string) => link],
  ["encoded without its reserved characters", encodeURI],
  ["copied from the source code of a page", (link: string) => link.replaceAll("&", "&amp;")],
  [
    "copied from source code and then encoded",
    (link: string) => encodeURIComponent(link.replaceAll("&", "&amp;")),
  ],
])("a link that was %s keeps its filters", (_, pass) => {
  const name = "Q1%20%26%20Q2";
  const link = `orvane://bi.test/app/viewer?dashboard=${name}&filters=1.1&filterSelections=R-2`;
  for (const place of [
    { address: `https://apps.test/?a=1&open=${pass(link)}&fbclid=2`, hash: "" },
    { address: "https://apps.test/", hash: `#open/${pass(link)}` },
  ]) {
    const found = findLinkInAddress(place) ?? "";
    expect(parseLink(found.replace("orvane://", ""), "https:")).toMatchObject({
      address: "https://bi.test/app",
      dashboard: { dashboard: "Q1 & Q2", filters: "1.1", filteredSelections: "R-2" },
    });
  }
});

test("an invalid address or one without the client's scheme opens nothing", async () => {
  expect(parseLink("http://[", "http:")).toBeUndefined();
  const { client, device } = await startClient();
  await client.links.openUrl("orvane://http://[");
  await client.links.openUrl(`${SERVER_URL}/viewer?id=${ID}`);
  expect(device.page.hash).toBe("");
});

test.each([
  "orvane://server.test/server/viewer?secure&",
  // `secure` may be missing, because the client knows that this server uses HTTPS.
  "ORVANE://Server.Test/Server/viewer.aspx?",
  "orvane://https://server.test/server/viewer?",
  "orvane://?",
])("%s opens a dashboard of the current server without another sign-in", async (start) => {
  const { client, device, server } = await startClient();
  await client.links.openUrl(`${start}id=${ID}`);
  expect(device.page.hash).toBe(`#${routeTo({ id: ID })}`);
  expect(client.entrance.server.address).toBe(SERVER_URL);
  expect(server.requestsFor("authentication/login")).toHaveLength(1);
});

test("a link stays in the address until the user has signed in", async () => {
  const { client, device } = await openClient();
  await client.links.openUrl(`orvane://?id=${ID}`);
  expect(device.page.hash).toBe(`#${routeTo({ id: ID })}`);
});

test("a link leads a user who works offline to the sign-in page, and then to the dashboard", async () => {
  const { client, device } = await openClient();
  client.login.openOfflineMode();
  await client.appOpened;
  await client.links.openUrl(`orvane://?id=${ID}`);
  expect(client.entrance.mainPage.active).toBe("login");
  expect(device.page.hash).toBe(`#${routeTo({ id: ID })}`);
});

test("a link to another server needs the user's consent, and sends it nothing of the current session", async () => {
  const { client, device } = await startClient();
  const { connection, credentials, messages, session, mainPage } = client.entrance;
  const link = `orvane://other.test/server/viewer?id=${ID}`;
  const fetchSpy = vi.spyOn(device, "fetch");

  const refused = client.links.openUrl(link);
  expect(messages.box?.message).toContain("https://other.test/server");
  messages.closeBox("cancel");
  await refused;
  expect(session.isLoggedIn).toBe(true);

  const accepted = client.links.openUrl(link);
  messages.closeBox("login");
  await accepted;
  expect(mainPage.active).toBe("login");
  expect(client.app).toBeUndefined();
  expect(connection.baseUrl).toBe("https://other.test/server");
  expect(await credentials.read(client.entrance.server.dataSetKey)).toBeUndefined();
  const there = fetchSpy.mock.calls
    .flat()
    .filter(({ url }) => url.startsWith("https://other.test/"));
  const sessions = there.map(({ headers }) => headers.get("instanceid") ?? "");
  expect(new Set(sessions)).toEqual(new Set([""]));
  // Cookies are sent from the first request on, because the host may require a sign-in of its own.
  expect(new Set(there.map(({ credentials }) => credentials))).toEqual(new Set(["include"]));
  expect(device.page.hash).toBe(`#${routeTo({ id: ID })}`);
});

test("after a link to a server that doesn't answer, the user stays signed in to the current one", async () => {
  const { client, server } = await startClient();
  const { messages, session, texts } = client.entrance;
  server.fail("authentication/servers", { status: 502, body: "<html>" });
  const opened = client.links.openUrl(`orvane://old.test/server/viewer?id=${ID}`);
  messages.closeBox("login");
  await opened;
  expect(messages.box?.message).toBe(texts.SERVER_UNABLE_TO_RESPOND);
  expect([session.isLoggedIn, client.entrance.server.address]).toEqual([true, SERVER_URL]);
});

test("a link can't disguise the name of its server in the question to the user", async () => {
  const { client } = await startClient();
  void client.links.openUrl("orvane://server.test&sol;server.evil.test/app/viewer?id=1");
  expect(client.entrance.messages.box?.message).toContain("server.test&amp;sol;server.evil.test");
});

test("a user without a server can sign in at the server of a link", async () => {
  const { client } = await openClient();
  const opened = client.links.openUrl(`orvane://server.test/server/viewer?secure&id=${ID}`);
  client.entrance.messages.closeBox("login");
  await opened;
  expect(client.login.page).toBe("mainLoginPage");
});

test("a link in the client's own address is opened like any other", async () => {
  const link = encodeURIComponent(`orvane://?id=${ID}`);
  const { client, device } = await startClient();
  device.page.push(null, `#open/${link}`);
  device.page.moved.fireEvent("moved");
  await expect.poll(() => device.page.hash).toBe(`#${routeTo({ id: ID })}`);
  expect(client.app?.routes.canGoBack).toBe(true);
});

test("a link that can't be followed leaves the current page unchanged", async () => {
  const { app, client, device } = await startClient({ hash: "#settings" });
  app.home.settings.passwordChange.oldPassword = "typed";
  device.page.push(null, `#open/${encodeURIComponent(`orvane://?id=${ID}&ds=Nonsense`)}`);
  device.page.moved.fireEvent("moved");
  await expect.poll(() => client.entrance.messages.box?.message).toBe("Dashboard not found");
  expect(device.page.hash).toBe("#settings");
  expect(app.home.settings.passwordChange.oldPassword).toBe("typed");
});

test("if the user keeps unfinished work, a link doesn't change the selected location", async () => {
  const { app, client } = await startClient();
  await app.dashboards.showDashboard('{"dashboard":"Sales Overview"}');
  await app.dashboards.current?.editor.startEditing();
  app.dashboards.current?.editor.setTitle("Mine");
  const open = () => client.links.openUrl("orvane://?locationSelectionHostCode=S-01");
  await open();
  app.messages.closeBox("keep");
  await expect.poll(() => app.messages.box).toBeUndefined();
  expect(app.user.selectedLocations).toBeUndefined();
  await open();
  app.messages.closeBox("discard");
  await expect.poll(() => app.user.selectedLocations).toMatchObject([{ hostCode: "S-01" }]);
});

/** Starts a client in which a comment on a dashboard has not been sent yet. */
async function startUnfinished() {
  const started = await startClient();
  const { app } = started;
  await app.dashboards.showDashboard("&dashboard=Sales+Overview", { addsHistoryEntry: true });
  app.dashboards.current?.interaction.knowledge.dashboardInformation
    .findOrCreateDraft("comment")
    .setText("Half a");
  app.dashboards.current?.saveToHistory();
  return started;
}

test.each([
  ["demo", true],
  ["ines", false],
])(
  "after a lost session and a link, %s signs in and gets the unfinished work back: %s",
  async (name, isOwner) => {
    const { client, device } = await startUnfinished();
    client.entrance.session.suspend();
    const link = { dashboard: "Returns Desk", categoryId: "1" };
    await client.links.openUrl(`orvane://?${new URLSearchParams(link)}`);
    Object.assign(client.login, { userName: name, password: name });
    await client.login.signIn();
    await client.appOpened;
    expect(device.page.hash).toBe(`#${routeTo(link)}`);
    await expect.poll(() => client.app?.dashboards.current?.title).toBe("Returns Desk");
    device.page.back();
    await expect.poll(() => client.app?.dashboards.current?.title).not.toBe("Returns Desk");
    await expect.poll(() => client.app?.routes.isLoading).toBe(false);
    expect(client.app?.dashboards.current?.hasUnfinishedWork ?? false).toBe(isOwner);
  },
);

test("a link to another data set asks the user before unfinished work is lost", async () => {
  const { app, client } = await startUnfinished();
  const { messages } = client.entrance;
  for (const [answer, isLeft] of [
    ["keep", false],
    ["discard", true],
  ] as const) {
    const opened = client.links.openUrl("orvane://?ds=brindle%20%26%20rowe%2C%20own");
    messages.closeBox("login");
    await expect.poll(() => messages.box?.message).toBe(app.texts.DISCARD_CHANGES);
    messages.closeBox(answer);
    await opened;
    expect(client.app).toBe(isLeft ? undefined : app);
  }
});

test("a link that arrives while `App` is loading opens its dashboard afterwards", async () => {
  const { client, device } = await startClient();
  client.entrance.session.logOut();
  client.entrance.session.events.once("signedin", () => {
    void client.links.openUrl(`orvane://?id=${ID}`);
  });
  client.login.password = "demo";
  await client.login.signIn();
  await client.appOpened;
  expect(device.page.hash).toBe(`#${routeTo({ id: ID })}`);
});

test("an Android app can open a dashboard by its name and category", async () => {
  const { client, device } = await startClient();
  expect([undefined, null, {}].map(isSupportedIntent)).toEqual([false, false, false]);
  expect(isSupportedIntent({ dashboard: "Sales", categoryId: "none" })).toBe(false);
  const extras = { dashboard: "Sales", categoryId: 3, other: "x" };
  expect(isSupportedIntent(extras)).toBe(true);
  client.links.openIntent(extras);
  const route = routeTo({ dashboard: "Sales", categoryId: "3" });
  await expect.poll(() => device.page.hash).toBe(`#${route}`);
});

test("a link may contain only the beginning of a data set's name", async () => {
  const { client, device } = await startClient();
  await client.links.openUrl(`orvane://?id=${ID}&ds=brindle`);
  expect(device.page.hash).toBe(`#${routeTo({ id: ID })}`);
});

test.each([
  "",
  encodeURIComponent("Brindle & Rowe, own colours"),
  encodeURIComponent(encodeURIComponent("Brindle & Rowe, own colours")),
])("a link that names the current data set as %j needs no new sign-in", async (name) => {
  const { client, device } = await startClient({ dataSet: 1 });
  await client.links.openUrl(`orvane://?id=${ID}&ds=${name}`);
  expect(client.entrance.messages.box).toBeUndefined();
  expect(device.page.hash).toBe(`#${routeTo({ id: ID })}`);
});

test("if the names of two data sets differ only in upper case, a link leads to the exact match", async () => {
  const server = new SampleServer();
  for (const [index, name] of ["Shop", "SHOP"].entries()) server.changeDataSet(index, { name });
  const { client } = await startClient({ server });
  const opened = client.links.openUrl(`orvane://?id=${ID}&ds=SHOP`);
  expect(client.entrance.messages.box?.message).toContain("SHOP");
  client.entrance.messages.closeBox();
  await opened;
});

test("a link to an unknown data set shows an error and changes nothing", async () => {
  const { client, device } = await startClient();
  await client.links.openUrl(`orvane://?id=${ID}&ds=Nonsense`);
  expect(client.entrance.messages.box?.message).toBe("Dashboard not found");
  expect(client.entrance.session.isLoggedIn).toBe(true);
  expect(device.page.hash).toBe("");
});

test("a link with an old name of the server's only data set still opens", async () => {
  const { client, device } = await startClient();
  client.entrance.server.dataSets = ["Brindle & Rowe"];
  await client.links.openUrl(`orvane://?id=${ID}&ds=Retail%202025`);
  expect(device.page.hash).toBe(`#${routeTo({ id: ID })}`);
});

test("a link to another data set asks before it signs the user out, and keeps the automatic sign-in", async () => {
  const { client, device } = await startClient();
  const { messages, server, session, user } = client.entrance;
  const link = `orvane://?id=${ID}&ds=brindle%20%26%20rowe%2C%20own`;
  user.rememberMe = true;
  const refused = client.links.openUrl(link);
  expect(messages.box?.message).toContain("own colours");
  messages.closeBox();
  await refused;
  expect(session.isLoggedIn).toBe(true);

  const accepted = client.links.openUrl(link);
  messages.closeBox("login");
  await accepted;
  expect(session.isLoggedIn).toBe(false);
  expect(server.dataSetIndex).toBe(1);
  expect(user.rememberMe).toBe(true);
  expect(device.page.hash).toBe(`#${routeTo({ id: ID })}`);
});

test.each(["https://server.test:443/server", "https://Server.Test/Übersicht/"])(
  "on the server %s, a link to the same address opens without a question",
  async (address) => {
    const { client, device } = await openClient();
    client.entrance.user.serverURL = address;
    void client.links.openUrl(`${address}/viewer?id=${ID}`, { allowsWebSchemes: true });
    expect(device.page.hash).toBe(`#${routeTo({ id: ID })}`);
  },
);

test("a link selects the location in it, unless the caller disables this", async () => {
  const { app } = await startClient();
  const link = `${SERVER_URL}/viewer?id=${ID}&locationSelectionHostCode=S-08`;
  await app.links.openUrl(link, { allowsWebSchemes: true, selectsLocation: false });
  expect(app.user.selectedLocations).toBeUndefined();
  await app.links.openUrl(link, { allowsWebSchemes: true });
  expect(app.user.selectedLocations).toMatchObject([{ hostCode: "S-08" }]);
});

test("a link in the address with which the client starts is opened only once", async () => {
  const server = new SampleServer();
  const device = new FakeDevice((request) => server.answer(request));
  device.page.address += `?open=${encodeURIComponent(`orvane://?id=${ID}`)}`;
  await openClient({ device, server });
  expect(device.page.hash).toBe(`#${routeTo({ id: ID })}`);
  expect(device.page.address).not.toContain("open");
});
