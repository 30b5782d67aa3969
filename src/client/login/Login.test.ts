import { expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { SampleServer } from "../../../sample-server/SampleServer.ts";
import { openClient, SERVER_URL, startClient } from "../../../tests/startClient.ts";
import { Client } from "../app/Client.ts";
import { cleanServerAddress } from "../connection/addresses.ts";
import { waitForAnswers } from "../dashboard/dashboardFixture.ts";
import type { BiometricPrompt } from "../device/Device.ts";
import { FakeDevice } from "../device/FakeDevice.ts";
import type { Login } from "./Login.ts";

/** Opens the client on a device without a server, so that it shows the page to choose one. */
async function openSettings() {
  const opened = await openClient();
  return { ...opened, login: opened.client.login, entrance: opened.client.entrance };
}

async function openLogin(dataSet = 0) {
  const server = new SampleServer();
  const device = new FakeDevice((request) => server.answer(request));
  device.managed = { serverUrl: SERVER_URL, serverIndex: dataSet };
  const { client } = await openClient({ device, server });
  const { entrance, login } = client;
  const signIn = async (userName: string, password: string) => {
    login.userName = userName;
    login.password = password;
    await login.signIn();
    await client.appOpened;
  };
  /**
   * Submits the sign-in form of the identity service, and returns the address to which the service redirects.
   */
  const signInPage = async (address: string) => {
    const form = new URLSearchParams({ person: "demo", secret: "demo" });
    const answer = await device.fetch(new Request(address, { method: "POST", body: form }));
    return answer.headers.get("location") ?? undefined;
  };
  return { client, device, server, entrance, login, signIn, signInPage };
}

test("the first start asks for a server", async () => {
  const { entrance, login, server } = await openSettings();
  expect(entrance.mainPage.active).toBe("login");
  expect(login.page).toBe("loginSettingsPage");
  expect(entrance.server.status).toBe("unset");
  expect(server.requests).toHaveLength(0);
});

test("without a server, the client sends nothing, not even a typed password", async () => {
  const { client, entrance, login, server } = await openSettings();
  login.openOfflineMode();
  await client.appOpened;
  entrance.mainPage.show("login");
  expect(login.page).toBe("loginSettingsPage");
  Object.assign(login, { userName: "demo", password: "demo" });
  await login.signIn();
  await entrance.session.signIn({ userName: "demo", password: "demo" });
  expect(server.requests).toHaveLength(0);
});

test("an empty address field keeps the current server", async () => {
  const { entrance, login } = await openLogin();
  login.address = " ";
  await login.connectToEnteredAddress();
  expect(entrance.server.address).toBe(SERVER_URL);
  await login.confirmServerSettings();
  expect(login.page).toBe("mainLoginPage");
});

test("spaces are removed from a typed address, and its data sets are requested only once", async () => {
  const { entrance, login, server } = await openSettings();
  login.address = ` ${SERVER_URL.replace("/server", " /server")} `;
  await login.connectToEnteredAddress();
  await login.connectToEnteredAddress();
  expect(entrance.user.serverURL).toBe(SERVER_URL);
  expect(server.requestsFor("authentication/servers")).toHaveLength(1);
  expect(server.requests[0]?.headers.instanceid).toBe("");
  expect(entrance.server.status).toBe("ready");
  expect(server.requestsFor("authentication/styleSettings")).toHaveLength(1);

  await entrance.server.chooseDataSet(DATA_SET.themed);
  const styleRequests = server.requestsFor("authentication/styleSettings");
  expect(styleRequests.map(({ fields }) => fields.serverIndex)).toEqual([
    "0",
    String(DATA_SET.themed),
  ]);
});

test.each([
  "https://server.test/server/viewer/?dashboard=12#top",
  "https://server.test/server/viewer/",
  "https://server.test/server/viewer.aspx",
  "https://server.test/server/viewer#home",
  "https://server.test//server/?x=1",
  "https:\\\\server.test\\server\\",
  "https//server.test/server",
  "//server.test/server/#home ",
  "\u200eserver.test/server",
  "<https://server.test/server>.",
])("the server is found at the address %s", async (typed) => {
  const { entrance, login } = await openSettings();
  login.address = typed;
  await login.connectToEnteredAddress();
  expect([entrance.connection.baseUrl, entrance.server.status]).toEqual([SERVER_URL, "ready"]);
});

test('a server in a folder named "viewer" is found', () => {
  for (const address of [
    "https://server.test/viewer",
    "https://server.test/viewer/",
    "[::1]:8080/viewer/",
    "http://a.test:8080/viewer/bi.v2",
  ]) {
    expect(cleanServerAddress(address)).toBe(address);
  }
});

test.each([
  { name: "no connection", fail: { status: 0 } },
  { name: "no list", fail: { status: 200, body: {} } },
  { name: "an empty list", fail: { status: 200, body: [] } },
  { name: "a page", fail: { status: 200, body: "<html>" } },
])(
  "after a failed request for the data sets ($name), the user can connect again",
  async ({ fail }) => {
    const { entrance, login, server } = await openSettings();
    server.fail("authentication/servers", fail);
    login.address = SERVER_URL;
    await login.connectToEnteredAddress();
    expect(entrance.server.isUnavailable).toBe(true);
    expect(entrance.mask.isBlocking).toBe(false);
    await login.reconnectToServer();
    expect(entrance.server.status).toBe("ready");
  },
);

test("late answers of a previous server change nothing", async () => {
  const { entrance, login, server } = await openSettings();
  server.delay("authentication/servers", 50, 1);
  login.address = SERVER_URL;
  const first = login.connectToEnteredAddress();
  login.address = "https://elsewhere.test/server";
  await login.connectToEnteredAddress();
  const settings = entrance.server.settings;
  await first;
  expect(entrance.user.serverURL).toBe("https://elsewhere.test/server");
  expect(entrance.server.settings).toBe(settings);
  expect(server.requestsFor("authentication/styleSettings")).toHaveLength(1);
});

test("each data set has its own theme, and a file with settings for all data sets is the fallback", async () => {
  const { entrance, server } = await openLogin(DATA_SET.themed);
  expect(entrance.server.theme.css).toContain("#3d6b35");
  await entrance.server.chooseDataSet(DATA_SET.standard);
  expect(entrance.server.theme.css).toBe("");
  server.fail("authentication/styleSettings");
  await entrance.server.chooseDataSet(DATA_SET.expiredPassword);
  expect(entrance.server.theme.css).toContain("#2f5597");
});

test("if its settings can't be loaded, a data set keeps its last theme", async () => {
  const { entrance, server } = await openLogin(DATA_SET.themed);
  const { theme } = entrance.server;
  for (const times of [1, 2]) {
    server.fail("authentication/styleSettings");
    server.fail("MobileConfig.json");
    await entrance.server.chooseDataSet(DATA_SET.themed);
    expect(theme.css, `after ${times}`).toContain("#3d6b35");
  }
});

test("a branded build keeps its own theme at every server", async () => {
  vi.stubGlobal("USE_CUSTOM_THEME", true);
  const server = new SampleServer();
  const device = new FakeDevice(async (request) =>
    request.url === "https://client.test/resources/css/branding"
      ? new Response(":root { --color-accent: #402060 }")
      : server.answer(request),
  );
  const { client } = await openClient({ device, server });
  const { theme } = client.entrance.server;
  await vi.waitFor(() => expect(theme.css).toContain("#402060"));
  client.login.address = SERVER_URL;
  await client.login.connectToEnteredAddress();
  await client.entrance.server.chooseDataSet(DATA_SET.themed);
  expect(theme.css).toContain("#402060");
  vi.unstubAllGlobals();
});

test("the name and password are encoded twice", async () => {
  const { entrance, server, signIn } = await openLogin();
  server.changeDataSet(0, {
    users: [
      {
        name: "zoë",
        password: "50% +&",
        isAdmin: false,
        isAdvancedViewer: false,
        isExplorer: false,
        currencyId: "eur",
        requiresPasswordReset: false,
        filterSets: [],
      },
    ],
  });
  await signIn(" zoë ", "50% +&");
  expect(entrance.mainPage.active).toBe("home");
  const [login] = server.requestsFor("authentication/login");
  expect(login?.rawFields.password).toBe("50%2525%2520%252B%2526");
  expect(login?.rawFields.username).toBe("zo%25C3%25AB");
});

test.each([
  [{ status: 401, body: { error: "User not found." } }, "INVALID_LOGIN"],
  [{ status: 401, body: { error: "Benutzer nicht gefunden." } }, "INVALID_LOGIN"],
  [{ status: 401, body: { error: "Licence expired" } }, "SERVER_CONNECTION_FAILURE"],
  [{ status: 401, body: {} }, "SERVER_CONNECTION_FAILURE"],
  [{ status: 401, body: { errorMessage: "" } }, "SERVER_CONNECTION_FAILURE"],
  [{ status: 500, body: {} }, "IDS_UNEXPECTED_ERROR"],
  [{ status: 200, body: "<html>Sign in</html>" }, "SERVER_CONNECTION_FAILURE"],
  [{ status: 200, body: "" }, "SERVER_CONNECTION_FAILURE"],
  [{ status: 200, body: {} }, "SERVER_CONNECTION_FAILURE"],
] as const)("after the failed sign-in %j, the user reads %s", async (fail, key) => {
  const { entrance, login, server, signIn } = await openLogin();
  server.fail("authentication/login", fail);
  await signIn("demo", "demo");
  expect(login.signInError).toBe(entrance.texts[key]);
  expect(login.isPasswordRefused).toBe(key === "INVALID_LOGIN");
  expect(entrance.user.userCredentialsStored).toBe(false);
  expect(entrance.mask.isBlocking).toBe(false);
  expect(entrance.mainPage.active).toBe("login");
});

test("if a sign-in fails because the host requires its own, the user can open that one", async () => {
  const { device, entrance, server, signIn } = await openLogin();
  device.openHostSignIn = vi.fn();
  await signIn("demo", "wrong");
  expect(entrance.messages.box).toBeUndefined();
  server.disconnect();
  for (const [answer, times] of [
    ["no", 0],
    ["yes", 1],
  ] as const) {
    await signIn("demo", "demo");
    await vi.waitFor(() => expect(entrance.messages.box).toBeDefined());
    entrance.messages.closeBox(answer);
    await new Promise((resolve) => setTimeout(resolve));
    expect(device.openHostSignIn).toHaveBeenCalledTimes(times);
  }
});

test("the log shows support the server of a refused sign-in, but not the password", async () => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  const { signIn } = await openLogin();
  await signIn("demo", "wrong & secret");
  expect(warn).toHaveBeenCalledWith(
    "Failed login",
    expect.objectContaining({ serverURL: SERVER_URL, serverIndex: 0 }),
  );
  expect(JSON.stringify(warn.mock.calls)).not.toContain("secret");
  warn.mockRestore();
});

test("if the device can't decrypt the stored password, the user reads why they must type it", async () => {
  const { device, server } = await startClient();
  if (device.secrets) device.secrets.get = () => Promise.reject(new Error("The key is gone"));
  const { client } = await openClient({ device, server });
  const { login } = client;
  await login.signIn();
  expect(login.signInError).toMatch(/^Issue retrieving encrypted credentials/);
  Object.assign(login, { userName: "demo", password: "demo" });
  await login.signIn();
  expect(client.entrance.session.isLoggedIn).toBe(true);
});

test("if the server explains why it refuses the sign-in, the user reads that explanation", async () => {
  const { login, server, signIn } = await openLogin();
  server.fail("authentication/login", { status: 401, body: { errorMessage: "Closed today" } });
  await signIn("demo", "demo");
  expect(login.signInError).toBe("Closed today");
});

test("a web page that the host sends instead of an answer doesn't make the stored password invalid", async () => {
  const { device, server } = await startClient();
  server.fail("authentication/login", { status: 401, body: "<html>Who are you?</html>" });
  const { client } = await openClient({ device, server });
  expect(client.entrance.session.isLoggedIn).toBe(false);
  const again = await openClient({ device, server });
  expect(again.client.entrance.session.isLoggedIn).toBe(true);
});

test("a user who stays signed in needs no password, and the stored texts don't contain it", async () => {
  const { device, server, client } = await startClient();
  expect(device.textStorage.all).not.toContain('demo\\\\"');
  expect(device.textStorage.all.toLowerCase()).not.toContain("password");
  expect(device.textStorage.all).not.toContain("instanceId");

  const again = await openClient({ device, server });
  await again.client.appOpened;
  expect(again.client.entrance.mainPage.active).toBe("home");
  expect(server.requestsFor("authentication/login")).toHaveLength(2);

  client.entrance.session.logOut();
  again.client.entrance.session.logOut();
  const later = await openClient({ device, server });
  expect(later.client.entrance.mainPage.active).toBe("login");
  expect(later.client.login).toMatchObject({ userName: "demo", password: "", rememberMe: false });
  await later.client.login.signIn();
  expect(later.client.entrance.session.isLoggedIn).toBe(true);
});

test("a user who stayed signed in to an older version still is, and the plain password is deleted", async () => {
  const server = new SampleServer();
  const device = new FakeDevice((request) => server.answer(request));
  const record = {
    ...{ userName: "demo", password: "demo", userCredentialsStored: true, rememberMe: true },
    ...{ serverURL: SERVER_URL, serverIndex: 0 },
  };
  device.textStorage.setItem("userInfoKey", "1");
  device.textStorage.setItem("userInfoKey-1", JSON.stringify(record));
  for (const _ of ["first start", "next start"]) {
    const { client } = await openClient({ device, server });
    expect(client.entrance.session.isLoggedIn).toBe(true);
    expect(device.textStorage.all).not.toContain("password");
  }
});

test("after a reload right after the sign-in, no password is needed, even on a slow device", async () => {
  const { device, entrance, login, server, signIn } = await openLogin();
  const { secrets } = device;
  if (!secrets) throw new Error("The device keeps no secrets.");
  const { set } = secrets;
  secrets.set = async (...secret) => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    await set(...secret);
  };
  entrance.user.rememberMe = false;
  login.rememberMe = true;
  const isSignedIn = new Promise((resolve) => entrance.session.events.on("signedin", resolve));
  void signIn("demo", "demo");
  await isSignedIn;
  const again = await openClient({ device, server });
  expect(again.client.entrance.session.isLoggedIn).toBe(true);
});

test("the name of the last user is filled in before the sign-in page appears", async () => {
  const { client, device } = await startClient();
  client.entrance.session.logOut();
  const again = await Client.create(device);
  const names: string[] = [];
  again.entrance.mainPage.events.on("loginshown", () => names.push(again.login.userName));
  await again.start();
  expect(names).toEqual(["demo"]);
});

test("a name field that the user has emptied stays empty after a visit to another app", async () => {
  const { client, device } = await startClient();
  const { login } = client;
  client.entrance.session.logOut();
  client.entrance.mainPage.show("login");
  expect(login.userName).toBe("demo");
  login.enterCredentials({ userName: "" });
  device.lifecycle.fireEvent("pause");
  device.lifecycle.fireEvent("resume");
  await login.waitForSignInRules();
  await waitForAnswers();
  expect(login.userName).toBe("");
});

test("a stored password is only offered for the user name that it belongs to", async () => {
  const { client, device, server } = await startClient();
  const { login } = client;
  client.entrance.session.logOut();
  await vi.waitFor(() => expect(login.hasStoredPassword).toBe(true));
  login.userName = "ines";
  expect(login.hasStoredPassword).toBe(false);
  login.userName = "demo";
  expect(login.hasStoredPassword).toBe(true);

  const tab = await openClient({ device: device.openTab(), server });
  Object.assign(tab.client.login, { userName: "ines", password: "ines" });
  await tab.client.login.signIn();
  device.lifecycle.fireEvent("resume");
  await vi.waitFor(() => expect(login.hasStoredPassword).toBe(false));
});

test("a stored password that the server refuses is sent only once, however often the user tries", async () => {
  const { client, server } = await startClient();
  const { login } = client;
  client.entrance.session.logOut();
  await vi.waitFor(() => expect(login.hasStoredPassword).toBe(true));
  server.changeDataSet(0, { users: [] });
  server.forgetRequests();
  const refusals: string[] = [];
  for (let tap = 1; tap <= 3; tap += 1) {
    await login.signIn();
    refusals.push(login.signInError);
  }
  const { INVALID_LOGIN, USERNAME_AND_PASSWORD_REQUIRED: REQUIRED } = client.entrance.texts;
  expect(refusals).toEqual([INVALID_LOGIN, REQUIRED, REQUIRED]);
  expect(server.requestsFor("authentication/login")).toHaveLength(1);
  // No password is shown as stored, so the user sees that they must type one.
  expect(login.hasStoredPassword).toBe(false);
});

test("a stored password that one data set refuses can still be used for another", async () => {
  const { client, server } = await startClient();
  const { entrance, login } = client;
  const { userName, password } =
    (await entrance.credentials.read(entrance.server.dataSetKey)) ?? {};
  entrance.session.logOut();
  await login.selectDataSet(1);
  await login.waitForSignInRules();
  Object.assign(login, { userName, password });
  await login.signIn();
  entrance.session.logOut();
  await login.selectDataSet(0);
  await login.waitForSignInRules();
  server.changeDataSet(0, { users: [] });
  await login.signIn();
  expect(login.signInError).toBe(entrance.texts.INVALID_LOGIN);
  await login.selectDataSet(1);
  await login.waitForSignInRules();
  await login.signIn();
  expect(entrance.session.isLoggedIn).toBe(true);
});

test.each(["automatically", "by a tap"])(
  "a refused password that is stored can be used again once the server accepts it (started %s)",
  async (way) => {
    const { client: first, device, server } = await startClient();
    const refusal = { status: 401, body: { error: "User not found." } };
    if (way === "by a tap") first.entrance.session.logOut();
    else server.fail("authentication/login", refusal);
    const { client } = await openClient({ device, server });
    const { entrance, login } = client;
    if (way === "by a tap") {
      server.fail("authentication/login", refusal);
      await login.signIn();
      device.lifecycle.fireEvent("pause");
      device.lifecycle.fireEvent("resume");
      await login.waitForSignInRules();
    }
    expect([login.signInError, login.hasStoredPassword]).toEqual([
      entrance.texts.INVALID_LOGIN,
      true,
    ]);
    await login.signIn();
    expect(entrance.session.isLoggedIn).toBe(true);
  },
);

test("a stored password is not offered for another server, even if that doesn't answer", async () => {
  const { client, server } = await startClient();
  const { login } = client;
  client.entrance.session.logOut();
  await vi.waitFor(() => expect(login.hasStoredPassword).toBe(true));
  server.fail("authentication/servers", { status: 503 });
  login.address = "https://elsewhere.test/server";
  await login.connectToEnteredAddress();
  await vi.waitFor(() => expect(login.hasStoredPassword).toBe(false));
  login.address = SERVER_URL;
  await login.connectToEnteredAddress();
  await vi.waitFor(() => expect(login.hasStoredPassword).toBe(true));
});

test("a user who returns to a server gets the data set that was last selected there", async () => {
  const { entrance, login, server } = await openLogin(DATA_SET.older);
  const { dataSetName } = entrance.user;
  login.address = "https://elsewhere.test/server";
  await login.connectToEnteredAddress();
  await login.selectDataSet(DATA_SET.themed);
  // The data set has another position in the server's list now.
  server.changeDataSet(DATA_SET.older, { name: "Archive" });
  server.changeDataSet(DATA_SET.strict, { name: dataSetName });
  login.address = SERVER_URL.toUpperCase();
  await login.connectToEnteredAddress();
  expect(entrance.server.dataSetIndex).toBe(DATA_SET.strict);
  login.address = "https://elsewhere.test/server";
  await login.connectToEnteredAddress();
  expect(entrance.server.dataSetIndex).toBe(DATA_SET.themed);
});

test("the user can cancel the sign-in and continue in offline mode", async () => {
  const { client, entrance, login, server, signIn } = await openLogin();
  server.delay("authentication/login", 600);
  const signingIn = signIn("demo", "demo");
  await vi.waitFor(() => expect(entrance.mask.cancel).toBeDefined());
  entrance.mask.cancel?.();
  await signingIn;
  expect([entrance.mask.isBlocking, login.signInError]).toEqual([false, ""]);
  login.openOfflineMode();
  await client.appOpened;
  await new Promise((resolve) => setTimeout(resolve, 700));
  expect([entrance.session.isLoggedIn, entrance.mainPage.isOfflineMode]).toEqual([false, true]);
});

test("an address without a scheme gets that of the client's own page", async () => {
  const { entrance, login } = await openSettings();
  login.address = "server.test/server";
  await login.connectToEnteredAddress();
  expect(entrance.connection.baseUrl).toBe("https://server.test/server");
});

test("stored credentials are not sent to another server", async () => {
  const { device, server } = await startClient();
  const { client } = await openClient({ device, server });
  client.entrance.session.logOut();
  client.login.address = "https://elsewhere.test/server";
  await client.login.connectToEnteredAddress();
  server.forgetRequests();
  await client.login.signIn();
  expect(server.requestsFor("authentication/login")).toHaveLength(0);
});

test("a typed password is deleted when the user switches to another server", async () => {
  const { client } = await startClient();
  client.entrance.session.logOut();
  client.login.password = "typed";
  await client.entrance.server.chooseDataSet(DATA_SET.themed);
  expect(client.login.password).toBe("typed");
  client.login.address = "https://elsewhere.test/server";
  await client.login.connectToEnteredAddress();
  expect(client.login.password).toBe("");
});

test("after a lost connection, another server doesn't get the session id", async () => {
  const { client, server } = await startClient();
  client.entrance.session.suspend();
  server.forgetRequests();
  client.login.address = "https://elsewhere.test/server";
  await client.login.connectToEnteredAddress();
  expect(server.requestsFor("authentication/servers")[0]?.headers.instanceid).toBe("");
});

test.each<[string, (login: Login) => unknown]>([
  ["another data set", (login) => login.selectDataSet(DATA_SET.themed)],
  [
    "another server",
    (login) => {
      login.address = "https://elsewhere.test/server";
      // Tapping the button first moves the focus out of the field.
      void login.connectToEnteredAddress();
      return login.confirmServerSettings();
    },
  ],
  [
    "another server with the refresh button",
    (login) => {
      login.address = "https://elsewhere.test/server";
      return login.reconnectToServer();
    },
  ],
])("a user with unfinished work is asked before switching to %s", async (_, choose) => {
  const { app, client } = await startClient();
  const { login, entrance } = client;
  const { mask, messages, server } = entrance;
  await app.dashboards.showDashboard("&dashboard=Returns Desk", { addsHistoryEntry: true });
  app.dashboards.current?.interaction.knowledge.dashboardInformation
    .findOrCreateDraft("comment")
    .setText("Half a");
  entrance.session.suspend();
  entrance.mainPage.show("login");
  const { dataSetKey } = server;
  for (const answer of ["keep", "discard"]) {
    login.showServerSettings();
    const chosen = choose(login);
    expect([messages.box?.message, mask.isBlocking]).toEqual(["Discard your changes?", false]);
    expect([client.app, server.dataSetKey]).toEqual([app, dataSetKey]);
    messages.closeBox(answer);
    await chosen;
    expect(messages.box).toBeUndefined();
    expect(login.address).toBe(server.address);
  }
  expect(server.dataSetKey).not.toBe(dataSetKey);
  expect(client.app).toBeUndefined();
});

test("if the device can't store secrets, the password is lost when the page closes", async () => {
  const server = new SampleServer();
  const device = new FakeDevice((request) => server.answer(request));
  device.secrets = undefined;
  device.managed = { serverUrl: SERVER_URL };
  const { client } = await openClient({ device, server });
  Object.assign(client.login, { userName: "demo", password: "demo" });
  await client.login.signIn();
  expect(client.entrance.session.isLoggedIn).toBe(true);
  const again = await openClient({ device, server });
  expect(again.client.entrance.mainPage.active).toBe("login");
  expect(again.client.login.userName).toBe("demo");
});

test("if the stored password no longer works at the start, the user is asked for it", async () => {
  const { device, server } = await startClient();
  server.fail("authentication/login", {
    status: 401,
    body: { error: "Password not found. Please re-enter your password." },
  });
  const { client } = await openClient({ device, server });
  expect(client.entrance.mainPage.active).toBe("login");
  expect(client.login.page).toBe("mainLoginPage");
  expect(client.login.signInError).toBe(client.entrance.texts.INVALID_LOGIN);
});

test.each<[name: string, act: (login: Login) => unknown, page: string]>([
  ["signs in as soon as the server accepts it", () => {}, "home"],
  [
    "doesn't interrupt a user who is typing",
    (login) => login.enterCredentials({ password: "d" }),
    "login",
  ],
  ["doesn't interrupt a single sign-on", (login) => login.signInFederated(), "login"],
])("if the server refuses all sign-ins at the start, the client %s", async (_, act, page) => {
  const { device, server } = await startClient();
  device.signInAt = () => new Promise(() => {});
  vi.useFakeTimers();
  server.fail("authentication/login", { status: 503, times: 2 });
  const { client } = await openClient({ device, server });
  expect(client.entrance.mainPage.active).toBe("login");
  act(client.login);
  await vi.advanceTimersByTimeAsync(12_000);
  await client.appOpened;
  expect(client.entrance.mainPage.active).toBe(page);
  vi.useRealTimers();
});

test("the sign-in page stays usable during automatic attempts, which end when the user types", async () => {
  const { device, server } = await startClient();
  vi.useFakeTimers();
  server.fail("authentication/login", { status: 503 });
  const { client } = await openClient({ device, server });
  server.delay("authentication/login", 2000);
  server.forgetRequests();
  await vi.advanceTimersByTimeAsync(6000);
  expect(server.requestsFor("authentication/login")).toHaveLength(1);
  expect(client.entrance.mask.isBlocking).toBe(false);
  client.login.enterCredentials({ userName: "i" });
  await vi.advanceTimersByTimeAsync(9000);
  vi.useRealTimers();
  await client.appOpened;
  expect(client.entrance.mainPage.active).toBe("login");
});

test("switching to another data set waits at most four seconds for a slow theme", async () => {
  const { entrance, server } = await openLogin();
  vi.useFakeTimers();
  server.delay("themes/orchard.css", 9000);
  const chosen = entrance.server.chooseDataSet(DATA_SET.themed);
  await vi.advanceTimersByTimeAsync(4100);
  await chosen;
  expect(entrance.server.theme.css).toBe("");
  await vi.advanceTimersByTimeAsync(6000);
  expect(entrance.server.theme.css).toContain("#3d6b35");
  vi.useRealTimers();
});

test("an automatic sign-in waits at most four seconds for a slow theme", async () => {
  const { device, server } = await startClient({ dataSet: DATA_SET.themed });
  // Older versions stored no theme.
  device.textStorage.setItem("serverStyles", "");
  vi.useFakeTimers();
  server.delay("themes/orchard.css", 9000);
  const opening = openClient({ device, server });
  await vi.advanceTimersByTimeAsync(3900);
  expect(server.requestsFor("authentication/login")).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(200);
  expect(server.requestsFor("authentication/login")).toHaveLength(2);
  await vi.advanceTimersByTimeAsync(6000);
  const { client } = await opening;
  await client.appOpened;
  expect(client.entrance.mainPage.active).toBe("home");
  vi.useRealTimers();
});

test("if the server doesn't answer, no automatic sign-in is sent", async () => {
  const { device, server } = await startClient();
  vi.useFakeTimers();
  server.delay("*", 1_000_000);
  const opening = openClient({ device, server });
  await vi.advanceTimersByTimeAsync(11_000);
  const { client } = await opening;
  expect(client.login.page).toBe("loginSettingsPage");
  expect(client.entrance.mask.isBlocking).toBe(false);
  expect(server.requestsFor("authentication/login")).toHaveLength(1);
  vi.useRealTimers();
});

test("the user can cancel a start on a stalled connection and open the copies on the device", async () => {
  const { device, server } = await startClient();
  vi.useFakeTimers();
  server.forgetRequests();
  server.delay("*", 8000);
  const client = await Client.create(device);
  const { entrance, login } = client;
  void client.start();
  await vi.advanceTimersByTimeAsync(1000);
  entrance.mask.cancel?.();
  await vi.advanceTimersByTimeAsync(0);
  expect([entrance.mainPage.active, entrance.mask.isBlocking]).toEqual(["login", false]);
  expect([login.userName, login.hasStoredPassword]).toEqual(["demo", true]);
  login.openOfflineMode();
  // A late answer must not sign the user in after they have gone offline.
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  expect([entrance.mainPage.isOfflineMode, entrance.session.isLoggedIn]).toEqual([true, false]);
  expect(server.requestsFor("authentication/login")).toEqual([]);
});

test("a user who is typing a password stays on the page when the server turns out to be unreachable", async () => {
  const { device, server } = await startClient();
  vi.useFakeTimers();
  server.delay("*", 3_600_000);
  const { entrance, login, start } = await Client.create(device);
  void start();
  await vi.advanceTimersByTimeAsync(1000);
  entrance.mask.cancel?.();
  login.enterCredentials({ password: "de" });
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  expect([entrance.server.isUnavailable, login.page]).toEqual([true, "mainLoginPage"]);
});

test("a start without a connection continues automatically when the connection is back", async () => {
  const { device, server } = await startClient();
  vi.useFakeTimers();
  server.disconnect();
  const { client } = await openClient({ device, server });
  const { entrance, login } = client;
  expect([login.page, login.isOfflineRecommended]).toEqual(["loginSettingsPage", true]);
  const error = vi.spyOn(console, "error");
  await vi.advanceTimersByTimeAsync(10_000);
  expect([login.page, entrance.mask.isBlocking]).toEqual(["loginSettingsPage", false]);
  // Attempts that are repeated every few seconds must not fill the log.
  expect(error).not.toHaveBeenCalled();
  error.mockRestore();

  // A user who is typing stays on the page.
  login.enterAddress("https://elsewhere");
  server.reconnect();
  await vi.advanceTimersByTimeAsync(5000);
  expect([login.page, entrance.server.status]).toEqual(["loginSettingsPage", "ready"]);

  server.disconnect();
  const later = await openClient({ device, server });
  server.reconnect();
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  await later.client.appOpened;
  expect(later.client.entrance.mainPage.active).toBe("home");
});

test("typing another server address ends the automatic sign-in", async () => {
  const { device, server } = await startClient();
  vi.useFakeTimers();
  server.disconnect();
  const { client } = await openClient({ device, server });
  server.reconnect();
  server.delay("authentication/login", 5000);
  server.forgetRequests();
  const isAsked = () => server.requestsFor("authentication/login").length > 0;
  while (!isAsked()) await vi.advanceTimersByTimeAsync(500);
  client.login.enterAddress("https://elsewhere");
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  await client.appOpened;
  const { login } = client;
  expect([client.entrance.mainPage.active, login.address]).toEqual(["login", "https://elsewhere"]);
});

test("after a start without a connection, the user is signed in when they return to the client", async () => {
  const { device, server } = await startClient();
  vi.useFakeTimers();
  server.disconnect();
  const { client } = await openClient({ device, server });
  await vi.advanceTimersByTimeAsync(1000);
  device.lifecycle.fireEvent("pause");
  server.reconnect();
  device.lifecycle.fireEvent("resume");
  await vi.advanceTimersByTimeAsync(1000);
  vi.useRealTimers();
  expect(client.entrance.session.isLoggedIn).toBe(true);
});

test.each<[name: string, address: string, act: (login: Login) => Promise<void>]>([
  ["another server", "https://elsewhere.test/server", (login) => login.connectToEnteredAddress()],
  ["the same server again", SERVER_URL, (login) => login.reconnectToServer()],
  ["another data set", SERVER_URL, (login) => login.selectDataSet(DATA_SET.themed)],
])(
  "after a start without a connection, a user who selects %s stays on that page",
  async (_, address, act) => {
    const { device, server } = await startClient();
    vi.useFakeTimers();
    server.disconnect();
    const { client } = await openClient({ device, server });
    const { entrance, login } = client;
    login.enterAddress("https://elsewhere");
    server.reconnect();
    await vi.advanceTimersByTimeAsync(5000);
    expect([login.page, entrance.server.status]).toEqual(["loginSettingsPage", "ready"]);
    login.address = address;
    await act(login);
    await vi.advanceTimersByTimeAsync(6000);
    vi.useRealTimers();
    expect([entrance.mainPage.active, login.page]).toEqual(["login", "loginSettingsPage"]);
  },
);

test("an identity service whose address is a script is not opened", async () => {
  const { device, login, server } = await openLogin(DATA_SET.singleSignOn);
  const singleSignOnParams = { orvaneAuthenticationServiceUrl: "javascript:alert(1)//" };
  server.fail("authentication/singleSignOn", { status: 200, body: { singleSignOnParams } });
  device.signInAt = vi.fn();
  await login.signInFederated();
  expect(device.signInAt).not.toHaveBeenCalled();
});

test("if there is no password field, the reason for a refused single sign-on appears as text", async () => {
  const { device, entrance, login, server, signInPage } = await openLogin(DATA_SET.singleSignOn);
  device.signInAt = signInPage;
  server.fail("authentication/login", { status: 401, body: { error: "User not found." } });
  await login.signInFederated();
  expect(login.signInError).toBe(entrance.texts.INVALID_LOGIN);
  expect(login.isPasswordRefused).toBe(false);
});

test.each([
  ["return address", /^https:..server.test/, "https://evil.test"],
  ["identity service", /issuerBaseUrl=[^&]*/, "issuerBaseUrl=https%3A%2F%2Fevil.test"],
])("a single sign-on accepts only the expected %s", async (_, agreed, other) => {
  const opened = await openLogin(DATA_SET.singleSignOn);
  const { client, device, entrance, login, signInPage } = opened;
  expect([login.signInRules.offersPassword, login.signInRules.offersSingleSignOn]).toEqual([
    false,
    true,
  ]);
  device.signInAt = async (address) => (await signInPage(address))?.replace(agreed, other);
  await login.signInFederated();
  expect(entrance.session.isLoggedIn).toBe(false);
  expect(login.signInError).toBe(entrance.texts.IDENTITY_REFUSED);

  device.signInAt = signInPage;
  await login.signInFederated();
  await client.appOpened;
  expect(entrance.mainPage.active).toBe("home");
  expect(entrance.server.savedSettings.lastLoginType).toBe("federated");
});

test.each(["kept", "not kept"])(
  "a single sign-on that replaces the client's page continues afterwards, and the user is %s signed in",
  async (choice) => {
    const { device, login, server, signInPage } = await openLogin(DATA_SET.singleSignOn);
    server.changeDataSet(DATA_SET.singleSignOn, { isStrict: true });
    const leave = vi.fn(() => new Promise<undefined>(() => {}));
    device.openSignInWindow = () => ({
      replacesPage: true,
      userLeft: new Promise(() => {}),
      visit: leave,
      close: () => {},
    });
    const comeBack = async () => {
      const [address = ""] = leave.mock.lastCall ?? [];
      device.returnAddress = await signInPage(address);
      const { client: later } = await openClient({ device, server });
      await later.appOpened;
      expect(later.entrance.mainPage.active).toBe("home");
      expect(later.entrance.user.rememberMe).toBe(choice === "kept");
      return later;
    };
    login.rememberMe = choice === "kept";
    void login.signInFederated();
    await vi.waitFor(() => expect(leave).toHaveBeenCalledOnce());
    const later = await comeBack();
    // The client must not open the identity service without asking.
    server.expireSessions();
    await later.entrance.guard.checkSession();
    expect(leave).toHaveBeenCalledOnce();
    const { messages } = later.entrance;
    await vi.waitFor(() => expect(messages.box?.title).toBe(later.entrance.texts.LOST_CONNECTION));
    messages.closeBox("reconnect");
    await vi.waitFor(() => expect(leave).toHaveBeenCalledTimes(2));
    await comeBack();
  },
);

test("after a logout, the back button shows no address of the previous user", async () => {
  const { app, device } = await startClient();
  app.routes.go("dashboards/one");
  app.routes.go("settings");
  app.session.logOut();
  device.page.back();
  await vi.waitFor(() => expect(device.page.state).toEqual({ page: 0 }));
  expect(device.page.hash).toBe("");
});

test("if the browser opens a window only after a tap, a single sign-on waits for the tap", async () => {
  const opened = await openLogin(DATA_SET.singleSignOn);
  const { client, device, login, server } = opened;
  device.signInAt = opened.signInPage;
  login.rememberMe = true;
  await login.signInFederated();
  await client.appOpened;
  const tab = device.openTab();
  tab.openSignInWindow = () => undefined;
  const { client: later } = await openClient({ device: tab, server });
  expect(later.entrance.automaticSignIn.isEnabled).toBe(true);
  expect([later.entrance.mainPage.active, later.login.page]).toEqual(["login", "mainLoginPage"]);
  expect(later.login.signInError).toBe("");
  await later.login.signInFederated();
  expect(later.login.signInError).toBe(later.entrance.texts.SIGN_IN_WINDOW_BLOCKED);
});

test.each([-1, 99])(
  "if the prescribed data set %i doesn't exist, the first one is used",
  async (index) => {
    const { entrance, signIn } = await openLogin(index);
    await signIn("demo", "demo");
    expect([entrance.session.isLoggedIn, entrance.server.dataSetIndex]).toEqual([true, 0]);
  },
);

test("a data set is recognised by its name, and no user is signed in to another one at its position", async () => {
  const { client, device, server } = await startClient();
  const [name = "", other = ""] = client.entrance.server.dataSets;
  const comeBack = async (first: string, second: string) => {
    server.changeDataSet(0, { name: first });
    server.changeDataSet(1, { name: second });
    const { entrance, login } = (await openClient({ device, server })).client;
    return { login, state: [entrance.user.dataSetName, entrance.session.isLoggedIn] };
  };
  expect((await comeBack("Archive", name)).state).toEqual([name, true]);
  expect((await comeBack(name, other)).state).toEqual([name, true]);
  const { login, state } = await comeBack("Archive", other);
  expect(state).toEqual(["Archive", false]);
  await login.signIn();
  expect((await comeBack("Archive", other)).state).toEqual(["Archive", true]);
});

test("the user is signed in to the data set that the sign-in page names, even if it has moved in the list", async () => {
  const { device, entrance, server, signIn } = await openLogin();
  const { dataSetName } = entrance.user;
  server.changeDataSet(0, { name: "Archive" });
  server.changeDataSet(1, { name: dataSetName });
  device.lifecycle.fireEvent("resume");
  await signIn("demo", "demo");
  expect([entrance.session.isLoggedIn, entrance.server.dataSetIndex]).toEqual([true, 1]);
});

test("the server's address remains if the stored texts are deleted, unless another one is prescribed", async () => {
  const { device, server } = await openLogin(1);
  for (const managed of [undefined, { language: "english" }, { serverUrl: "https://new.test" }]) {
    device.textStorage.clear();
    device.managed = managed;
    const { client } = await openClient({ device, server });
    expect(client.entrance.server.address).toBe(managed?.serverUrl ?? SERVER_URL);
    expect(client.entrance.server.dataSetIndex).toBe(managed?.serverUrl ? 0 : 1);
  }
});

test("a prescribed user replaces the previous one", async () => {
  const { device, server } = await startClient();
  device.managed = { serverUrl: SERVER_URL, serverIndex: 0, username: "ines", password: "ines" };
  const { client } = await openClient({ device, server });
  expect(client.entrance.session.response?.userInfo?.username).toBe("ines");
});

test("a user name that is prescribed without a password is filled in on the sign-in page", async () => {
  const server = new SampleServer();
  const device = new FakeDevice((request) => server.answer(request));
  device.managed = { serverUrl: SERVER_URL, username: "ines" };
  const { client } = await openClient({ device, server });
  expect(client.login.userName).toBe("ines");
});

test("a prescribed language reloads the page once", async () => {
  const server = new SampleServer();
  const device = new FakeDevice((request) => server.answer(request));
  device.managed = { serverUrl: SERVER_URL, language: "French" };
  device.page.replace(null, "#open/orvane://?id=5");
  await openClient({ device, server });
  expect(device.page.hash).toBe("#open/orvane://?id=5");
  expect(device.textStorage.getItem("appLanguage")).toBe("french");
  expect(device.page.reloads).toBe(1);
  const { client } = await openClient({ device, server });
  expect(client.entrance.language).toBe("french");
  expect(device.page.reloads).toBe(1);
});

test("if the device can't store the selected language, the user gets an error", async () => {
  const { device, entrance, login } = await openSettings();
  device.textStorage.setItem = () => {
    throw new DOMException("", "QuotaExceededError");
  };
  login.changeLanguage("german");
  expect(entrance.messages.box?.message).toBe(entrance.texts.OFFLINE_STORAGE_FAILURE);
  expect(device.page.reloads).toBe(0);
});

test.each([
  { policy: "required", failure: "notEnrolled", isRefused: true },
  { policy: "required", failure: "noHardware", isRefused: true },
  { policy: "when-supported", failure: "noHardware", isRefused: false },
  { policy: "when-supported", failure: "notEnrolled", isRefused: true },
  { policy: "disabled", failure: "notEnrolled", isRefused: false },
] as const)(
  "the biometric policy $policy on a device with the problem $failure (sign-in refused: $isRefused)",
  async ({ policy, failure, isRefused }) => {
    const { device, server } = await openLogin();
    device.biometrics = { check: async () => failure, prompt: async () => undefined };
    server.changeDataSet(0, { styleSettings: { biometricLogin: policy } });
    const { client } = await openClient({ device, server });
    Object.assign(client.login, { userName: "demo", password: "demo" });
    await client.login.signIn();
    expect(client.entrance.session.isLoggedIn).toBe(!isRefused);
  },
);

test("after the user has enrolled a fingerprint, the sign-in asks for it, also at the next start", async () => {
  const { device, server } = await startClient();
  server.changeDataSet(0, { styleSettings: { biometricLogin: "required" } });
  const check = vi.fn<BiometricPrompt["check"]>().mockResolvedValueOnce("notEnrolled");
  const prompt = vi.fn<BiometricPrompt["prompt"]>();
  device.biometrics = { check, prompt };
  const { client } = await openClient({ device, server });
  expect(client.entrance.mainPage.active).toBe("login");
  await client.login.signIn();
  expect(client.entrance.session.isLoggedIn).toBe(false);

  device.lifecycle.fireEvent("resume");
  await vi.waitFor(() => expect(client.login.signInRules.canRememberUser).toBe(false));
  await client.login.signIn();
  expect(prompt).toHaveBeenCalledOnce();
  expect(client.entrance.session.isLoggedIn).toBe(true);
  expect(client.entrance.user.rememberMe).toBe(false);
});

test.each([
  { way: "password", dataSet: DATA_SET.standard, loginFederationSupport: "federatedonly" },
  { way: "single sign-on", dataSet: DATA_SET.singleSignOn, loginFederationSupport: "disabled" },
])("no automatic sign-in by $way is tried if the data set no longer allows it", async (given) => {
  const { dataSet, loginFederationSupport } = given;
  const { client, device, login, server, signIn, signInPage } = await openLogin(dataSet);
  device.signInAt = vi.fn(signInPage);
  if (login.signInRules.offersPassword) await signIn("demo", "demo");
  else await login.signInFederated();
  await client.appOpened;
  server.changeDataSet(dataSet, { styleSettings: { loginFederationSupport } });
  server.forgetRequests();
  vi.mocked(device.signInAt).mockClear();

  const later = (await openClient({ device, server })).client;
  expect([later.entrance.mainPage.active, later.login.signInError]).toEqual(["login", ""]);
  expect(server.requestsFor("authentication/login")).toEqual([]);
  expect(device.signInAt).not.toHaveBeenCalled();
});

test("a data set whose settings can't be loaded keeps its last rules for the sign-in", async () => {
  const { device, server } = await startClient();
  server.changeDataSet(0, { styleSettings: { biometricLogin: "required" } });
  device.biometrics = { check: async () => undefined, prompt: async () => "dismissed" };
  await openClient({ device, server });
  server.fail("authentication/styleSettings", { times: 5 });
  const { client } = await openClient({ device, server });
  expect(client.entrance.mainPage.active).toBe("login");
  await client.login.signIn();
  expect(client.entrance.session.isLoggedIn).toBe(false);
});

test("settings with values of unexpected types don't prevent the sign-in", async () => {
  const { app, client, server } = await startClient({ dataSet: DATA_SET.older });
  expect(app.features.hasFeature("canShareDashboardAsFile")).toBe(false);
  server.changeDataSet(0, {
    styleSettings: { loginFederationSupport: {}, chart: [], features: 1 },
  });
  await client.entrance.server.chooseDataSet(0);
  expect(client.login.signInRules.offersPassword).toBe(true);
});

test("a rooted device is refused if the data set requires it", async () => {
  const { device, server } = await openLogin();
  device.rootDetector = { isRooted: async () => true };
  server.changeDataSet(0, { styleSettings: { preventRootedDevices: true } });
  const { client } = await openClient({ device, server });
  await vi.waitFor(() => expect(client.login.signInRules.isDeviceRefused).toBe(true));
});

test("a sign-in waits for the data set's rules, so that a rooted device is refused", async () => {
  const { device, server } = await openLogin();
  device.rootDetector = { isRooted: async () => true };
  server.changeDataSet(0, { styleSettings: { preventRootedDevices: true } });
  server.delay("authentication/styleSettings", 50);
  const { entrance, login, start } = await Client.create(device);
  void start();
  await vi.waitFor(() => expect(entrance.mainPage.active).toBe("login"));
  Object.assign(login, { userName: "demo", password: "demo" });
  await login.signIn();
  expect(login.signInRules.isDeviceRefused).toBe(true);
  expect(server.requestsFor("authentication/login")).toEqual([]);
});

test("if the ways to sign in are unknown, all of them are offered", async () => {
  const { entrance, login, server } = await openLogin();
  const offered = async (dataSet: number) => {
    server.fail("authentication/styleSettings");
    await entrance.server.chooseDataSet(dataSet);
    return [login.signInRules.offersPassword, login.signInRules.offersSingleSignOn];
  };
  expect(await offered(DATA_SET.singleSignOn)).toEqual([true, true]);
  // The last settings of this data set allowed only passwords, and they stay valid.
  expect(await offered(0)).toEqual([true, false]);
});

test("an automatic sign-in waits for the data set's rules, however late they arrive", async () => {
  const { device, server } = await startClient();
  device.rootDetector = { isRooted: async () => true };
  server.changeDataSet(0, { styleSettings: { preventRootedDevices: true } });
  server.forgetRequests();
  vi.useFakeTimers();
  server.delay("authentication/styleSettings", 6000);
  const opening = openClient({ device, server });
  await vi.advanceTimersByTimeAsync(7000);
  const { client } = await opening;
  expect(client.login.signInRules.isDeviceRefused).toBe(true);
  expect(server.requestsFor("authentication/login")).toEqual([]);
  vi.useRealTimers();
});

test("if the device can't delete the stored password, the user gets an error and still sees the password", async () => {
  const { client, device } = await startClient();
  const { entrance, login } = client;
  entrance.session.logOut();
  await expect.poll(() => login.hasStoredPassword).toBe(true);
  const clear = async () => {
    const clearing = login.clearStoredCredentials();
    entrance.messages.closeBox("yes");
    await clearing;
  };
  const { secrets } = device;
  const remove = secrets?.remove;
  if (secrets) secrets.remove = () => Promise.reject(new DOMException("", "UnknownError"));
  await clear();
  expect(entrance.messages.box?.message).toBe(entrance.texts.OFFLINE_STORAGE_FAILURE);
  expect([login.userName, login.hasStoredPassword]).toEqual(["demo", true]);

  entrance.messages.closeBox();
  if (secrets && remove) secrets.remove = remove;
  await clear();
  expect(entrance.messages.box).toBeUndefined();
  expect([login.userName, login.hasStoredPassword]).toEqual(["", false]);
});
