import { expect, test, vi } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import type { SampleServer } from "../../../../sample-server/SampleServer.ts";
import { openClient, startClient } from "../../../../tests/startClient.ts";
import type { App } from "../../app/App.ts";
import type { Client } from "../../app/Client.ts";

async function signIn(client: Client, name: string, password = name) {
  Object.assign(client.login, { userName: name, password });
  await client.login.signIn();
  await client.appOpened;
}

/** Opens the client in two tabs. Both are signed in as the sample user. */
async function startTwoTabs() {
  const first = await startClient();
  const device = first.device.openTab();
  const second = await openClient({ device, server: first.server });
  await second.client.appOpened;
  expect(second.client.entrance.session.isLoggedIn).toBe(true);
  first.server.forgetRequests();
  return { ...first, other: second.client, otherDevice: device };
}

/** Changes the password from "demo" to "new". */
async function changePassword({ home }: App): Promise<void> {
  const newPassword = "new";
  Object.assign(home.settings.passwordChange, {
    oldPassword: "demo",
    newPassword,
    newPasswordRepeated: newPassword,
  });
  await home.settings.passwordChange.submit();
}

const passwordsSentTo = (server: SampleServer) =>
  server.requestsFor("authentication/login").map(({ fields }) => fields.password);

const loseConnection = ({ entrance }: Client) => {
  entrance.session.suspend();
  entrance.mainPage.show("login");
};

/** Signs in by single sign-on, at a server that doesn't send the user's name. */
async function comeFromService(
  { client, device, server }: Awaited<ReturnType<typeof startClient>>,
  name: string,
) {
  const issuer = "https%3A%2F%2Fserver.test";
  const query = `username=${name}&otp=1&federatedId=${name}&issuerBaseUrl=${issuer}`;
  device.signInAt = async () => `https://server.test/signed-in.html?${query}`;
  server.fail("authentication/login", { status: 200, body: { instanceId: name } });
  await client.login.signInFederated();
  await client.appOpened;
  return client.app;
}

const buttonsOf = ({ entrance }: Client) => entrance.messages.box?.buttons.map(({ id }) => id);

test("a user who signs in again after a lost connection finds everything as it was", async () => {
  const { app, client } = await startClient();
  app.routes.go("settings");
  loseConnection(client);
  await signIn(client, "demo");
  expect(client.app).toBe(app);
  expect(app.pages.shown).toBe("settingsTab");
});

test("a user name in other capitals belongs to the same user, who finds everything as it was", async () => {
  const { app, client } = await startClient();
  app.locations.storeSelection([{ hostCode: "S-01" }]);
  app.routes.go("settings");
  loseConnection(client);
  await signIn(client, "Demo", "demo");
  expect([client.app === app, app.pages.shown]).toEqual([true, "settingsTab"]);
  app.session.logOut();
  await signIn(client, "DEMO", "demo");
  expect(client.app?.user.selectedLocations).toEqual([{ hostCode: "S-01" }]);
});

test("if choices are stored for several spellings of a user name, the typed spelling selects them", async () => {
  const { app, client } = await startClient();
  const { userStore } = client.entrance;
  const chosen = (hostCode: string) => ({ selectedLocations: [{ hostCode }] });
  const { name = "" } = app.session.visit ?? {};
  app.locations.storeSelection(chosen("S-02").selectedLocations);
  const { choices } = userStore.user;
  await userStore.update({
    choices: { [name.replace("demo", "Demo")]: chosen("S-01"), ...choices },
  });
  loseConnection(client);
  await signIn(client, "Demo", "demo");
  expect(client.app).toBe(app);
  for (const [typed, place] of [
    ["demo", "S-02"],
    ["Demo", "S-01"],
  ] as const) {
    client.entrance.session.logOut();
    await signIn(client, typed, "demo");
    expect(client.app?.user).toMatchObject(chosen(place));
  }
});

test("another user starts on the home page, without anything of the previous user", async () => {
  const { app, client, device } = await startClient();
  await vi.waitFor(() => expect(app.catalogue.userDashboards.favorites).not.toEqual([]));
  app.routes.go("settings");
  loseConnection(client);
  await signIn(client, "ines");
  expect(app.closed.aborted).toBe(true);
  expect(client.app?.user.userName).toBe("ines");
  expect(client.app?.pages.shown).toBe("homeTab");
  await vi.waitFor(() => expect(client.app?.catalogue.userDashboards.status).toBe("ready"));
  expect(client.app?.catalogue.userDashboards.entries).toEqual([]);

  device.page.back();
  expect(client.app?.pages.shown).toBe("homeTab");
});

test("users of the same device get their own locations and filter settings, never those of others", async () => {
  const { app, client, device, server } = await startClient();
  const choose = (hostCode: string) => client.app?.locations.storeSelection([{ hostCode }]);
  await app.locations.setLocationServiceOn(true);
  choose("S-01");
  app.user.useGlobalFilters = false;
  app.session.logOut();
  expect(client.entrance.features.hasFeature("locationService")).toBe(false);

  await signIn(client, "ines");
  const places = () => client.app?.locations.appliedLocations;
  expect([places(), client.app?.user.useGlobalFilters]).toEqual([[], true]);
  choose("S-05");
  // Meanwhile, the first user signs in in another tab.
  const tab = await openClient({ device: device.openTab(), server });
  await signIn(tab.client, "demo");
  expect(tab.client.app?.locations.appliedLocations).toEqual([{ hostCode: "S-01" }]);
  expect(tab.client.app?.user.useGlobalFilters).toBe(false);
  tab.client.app?.locations.storeSelection([]);
  expect(places()).toEqual([{ hostCode: "S-05" }]);

  await client.entrance.server.chooseDataSet(DATA_SET.themed);
  await signIn(client, "demo");
  expect(places()).toEqual([]);
});

test("a page of the previous user, reached with the back button after a logout, doesn't open for the next one", async () => {
  const { app, client, device } = await startClient();
  app.routes.go("settings");
  app.routes.go("favorites");
  app.session.logOut();
  device.page.back();
  expect(client.entrance.mainPage.active).toBe("login");
  await signIn(client, "ines");
  expect(client.app?.pages.shown).toBe("homeTab");
});

test("the dialog for an expired password closes when the next sign-in no longer requires it", async () => {
  const { app, client, server } = await startClient({ dataSet: DATA_SET.expiredPassword });
  expect(app.home.settings.passwordExpiration?.isRequired).toBe(true);
  loseConnection(client);
  server.fail("authentication/login", { status: 200, body: { instanceId: "1" } });
  await signIn(client, "demo");
  expect(client.app).toBe(app);
  expect(app.home.settings.passwordExpiration).toBeUndefined();
});

test("a lost connection ends all requests and removes their masks", async () => {
  const { client, server } = await startClient();
  const { connection, mask, session } = client.entrance;
  server.delay("dashboard/open", 200_000);
  const answer = connection.requestData({ resource: "dashboard", action: "open" });
  expect(mask.isBlocking).toBe(true);
  session.suspend();
  expect(await answer).toMatchObject({ reason: "session", message: "" });
  expect(mask.isBlocking).toBe(false);
});

test("a single sign-on that started at one server never continues at another", async () => {
  const { client, server } = await startClient();
  const { login, entrance } = client;
  entrance.session.logOut();
  await entrance.server.chooseDataSet(DATA_SET.singleSignOn);
  let comeBack = (_address: string) => {};
  client.entrance.device.openSignInWindow = () => ({
    userLeft: new Promise(() => {}),
    visit: () => new Promise((resolve) => (comeBack = resolve)),
    close: () => {},
  });
  const signingIn = login.signInFederated();
  await vi.waitFor(() => expect(server.requestsFor("authentication/singleSignOn")).toHaveLength(1));
  await entrance.server.connect("https://elsewhere.test/server");
  server.forgetRequests();
  comeBack(
    "https://server.test/signed-in.html?otp=secret&federatedId=1&issuerBaseUrl=https%3A%2F%2Fserver.test",
  );
  await signingIn;
  expect(server.requests).toEqual([]);
  expect(entrance.messages.box).toBeUndefined();
});

test("a logout in one tab also signs the user out in the other one and at the next start", async () => {
  const { client, device, other, otherDevice, server } = await startTwoTabs();
  client.entrance.session.logOut();
  expect(other.entrance.mainPage.active).toBe("login");
  expect(other.app).toBeUndefined();
  await other.entrance.userStore.save();
  for (const tab of [device, otherDevice]) {
    const later = await openClient({ device: tab, server });
    expect(later.client.entrance.mainPage.active).toBe("login");
  }
});

test("a logout prevents the next automatic sign-in even if the device can't store anything", async () => {
  const { client, device, server } = await startClient();
  device.textStorage.setItem = () => {
    throw new DOMException("", "QuotaExceededError");
  };
  client.entrance.session.logOut();
  const { client: later } = await openClient({ device, server });
  expect(later.entrance.session.isLoggedIn).toBe(false);
});

test("after a logout, the password is still stored, even if the server's address can't be saved", async () => {
  const { client, device } = await startClient();
  device.store.setItems = () => Promise.reject(new DOMException("", "InvalidStateError"));
  client.entrance.session.logOut();
  await vi.waitFor(() => expect(client.login.hasStoredPassword).toBe(true));
  await client.login.signIn();
  expect(client.entrance.session.isLoggedIn).toBe(true);
});

test("a logout from one data set remains valid while another tab stays signed in to another data set", async () => {
  const { client, device, other, otherDevice, server } = await startTwoTabs();
  client.entrance.session.logOut();
  await other.entrance.server.chooseDataSet(DATA_SET.older);
  other.login.rememberMe = true;
  await signIn(other, "demo");
  for (const [tab, isLoggedIn] of [
    [device, false],
    [otherDevice, true],
  ] as const) {
    const { client: later } = await openClient({ device: tab, server });
    expect(later.entrance.session.isLoggedIn).toBe(isLoggedIn);
  }
});

test("unsaved changes in one tab are still there after a logout in another tab", async () => {
  const { client, other } = await startTwoTabs();
  await other.app?.dashboards.showDashboard("&dashboard=Returns Desk", { addsHistoryEntry: true });
  const editor = () => other.app?.dashboards.current?.editor;
  await editor()?.startEditing();
  editor()?.setTitle("Mine");
  expect(editor()?.hasUnsavedChanges).toBe(true);
  client.entrance.session.logOut();
  expect(other.entrance.mainPage.active).toBe("login");
  expect(other.entrance.session.isLoggedIn).toBe(false);
  await signIn(other, "demo");
  expect([editor()?.draft.title, editor()?.hasUnsavedChanges]).toEqual(["Mine", true]);
  client.entrance.session.logOut();
  await signIn(other, "ines");
  expect(other.app?.dashboards.current).toBeUndefined();
});

test.each([true, false])(
  "the back button on the sign-in page doesn't change the dashboard behind it (unfinished work: %s)",
  async (isBegun) => {
    const { app, client, device } = await startClient();
    await app.dashboards.showDashboard("&dashboard=Returns Desk", { addsHistoryEntry: true });
    const { hash } = device.page;
    const { interaction, layout, saveToHistory } = app.dashboards.current ?? {};
    const [widget] = layout?.visibleWidgets ?? [];
    if (widget) layout?.maximizeWidget(widget);
    if (isBegun)
      interaction?.knowledge.dashboardInformation.findOrCreateDraft("comment").setText("Half a");
    saveToHistory?.();
    loseConnection(client);
    device.page.back();
    expect([app.messages.box, layout?.pageFillingWidgets]).toEqual([undefined, [widget]]);
    expect(device.page.hash).toBe(isBegun ? hash : "");
    await signIn(client, "demo");
    await vi.waitFor(() => expect(app.routes.isLoading).toBe(false));
    expect(app.dashboards.current?.hasUnfinishedWork ?? false).toBe(isBegun);
  },
);

test("after a logout in another tab, offline mode only opens if the unsaved changes are discarded", async () => {
  const { client, other, otherDevice } = await startTwoTabs();
  const { guard, messages, session, mainPage } = other.entrance;
  await other.app?.dashboards.showDashboard("&dashboard=Returns Desk", { addsHistoryEntry: true });
  await other.app?.dashboards.current?.editor.startEditing();
  other.app?.dashboards.current?.editor.setTitle("Mine");
  void messages.confirm("", "Delete?");
  client.entrance.session.logOut();
  expect([mainPage.active, messages.box]).toEqual(["login", undefined]);

  otherDevice.page.replace(null, "#offline");
  otherDevice.page.moved.fireEvent("moved");
  expect(mainPage.active).toBe("login");
  for (const [answer, page] of [
    ["keep", "login"],
    ["discard", "home"],
  ] as const) {
    other.login.openOfflineMode();
    expect([messages.box?.message, mainPage.active]).toEqual(["Discard your changes?", "login"]);
    messages.closeBox(answer);
    await vi.waitFor(() => expect(mainPage.active).toBe(page));
    await guard.checkSession();
    expect([mainPage.active, session.isLoggedIn]).toEqual([page, false]);
  }
  expect(other.app?.dashboards.current).toBeUndefined();
});

test("a logout also ends the automatic sign-in of a tab that is just starting", async () => {
  const { client, device, server } = await startClient();
  const tab = device.openTab();
  server.delay("authentication/login", 100);
  server.forgetRequests();
  const opening = openClient({ device: tab, server });
  await vi.waitFor(() => expect(server.requestsFor("authentication/login")).toHaveLength(1));
  client.entrance.session.logOut();
  const { entrance } = (await opening).client;
  expect(entrance.session.isLoggedIn).toBe(false);
  expect(entrance.mainPage.active).toBe("login");
  expect(client.entrance.user.rememberMe).toBe(false);
});

test("users with different single sign-ons are distinguished even if the server doesn't send their names", async () => {
  const started = await startClient();
  const { client, server } = started;
  await client.entrance.server.chooseDataSet(DATA_SET.singleSignOn);
  server.delay("keepAlive", 10_000);
  const first = await comeFromService(started, "ann");
  loseConnection(client);
  const second = await comeFromService(started, "bob");
  expect(second?.user.userName).toBe("bob");
  expect(first?.closed.aborted).toBe(true);
});

test("after a single sign-on, only a password of the same user stays stored for another data set", async () => {
  const started = await startClient();
  const { credentials, server: place } = started.client.entrance;
  const first = place.dataSetKey;
  await place.chooseDataSet(DATA_SET.singleSignOn);
  await comeFromService(started, "demo");
  expect((await credentials.read(first))?.password).toBe("demo");
  loseConnection(started.client);
  await comeFromService(started, "ann");
  expect(await credentials.read(first)).toBeUndefined();
});

test("a logout doesn't sign out another user in another tab", async () => {
  const { client, other } = await startTwoTabs();
  loseConnection(other);
  await signIn(other, "ines");
  client.entrance.session.logOut();
  expect(other.entrance.session.isLoggedIn).toBe(true);
});

test("a lost session is never renewed with the credentials of the user in another tab", async () => {
  const { client, other, server } = await startTwoTabs();
  loseConnection(other);
  await signIn(other, "ines");
  server.expireSessions();
  await client.entrance.guard.checkSession();
  expect(client.entrance.session.isLoggedIn).toBe(false);
  // Reconnecting is not offered, because it would lead to the same message.
  await vi.waitFor(() => expect(buttonsOf(client)).toEqual(["login", "offline"]));
});

test("a reload keeps the data set and the user of each tab, whatever other tabs do", async () => {
  const { device, other, otherDevice, server } = await startTwoTabs();
  const reload = async (page: typeof device) => {
    const { client } = await openClient({ device: page, server });
    await client.appOpened;
    const { session, user } = client.entrance;
    return { client, stands: [session.isLoggedIn, user.dataSetName, user.userName] };
  };
  await other.entrance.server.chooseDataSet(DATA_SET.older);
  await signIn(other, "demo");
  const [first, older] = [other.entrance.server.dataSets[0], other.entrance.user.dataSetName];
  expect((await reload(device)).stands).toEqual([true, first, "demo"]);
  const second = await reload(otherDevice);
  expect(second.stands).toEqual([true, older, "demo"]);

  // The first tab must not sign in with the password of another user.
  await second.client.entrance.server.chooseDataSet(DATA_SET.standard);
  await signIn(second.client, "ines");
  const left = await reload(device);
  expect(left.stands).toEqual([false, first, "demo"]);
  const { userName, hasStoredPassword } = left.client.login;
  expect([userName, hasStoredPassword]).toEqual(["demo", false]);
  expect((await reload(otherDevice)).stands).toEqual([true, first, "ines"]);
  // A new tab opens the data set of the last sign-in.
  expect((await reload(device.openTab())).stands).toEqual([true, first, "ines"]);
});

test("credentials that were deleted in one tab are not restored by another", async () => {
  const { client, other, server } = await startTwoTabs();
  const cleared = client.login.clearStoredCredentials();
  client.entrance.messages.closeBox("yes");
  await cleared;
  server.expireSessions();
  await other.entrance.guard.checkSession();
  expect(server.requestsFor("authentication/login")).toHaveLength(0);
  const { credentials, server: place, user } = other.entrance;
  expect(await credentials.read(place.dataSetKey)).toBeUndefined();
  expect(user.userCredentialsStored).toBe(false);
});

test("a password that was changed elsewhere is sent only once, however many tabs try to sign in", async () => {
  const { client, device, other, server } = await startTwoTabs();
  const third = await openClient({ device: device.openTab(), server });
  const tabs = [client, other, third.client];
  const { app } = await startClient({ server });
  await changePassword(app);
  server.expireSessions();
  server.forgetRequests();
  await Promise.all(tabs.map(({ entrance }) => entrance.guard.checkSession()));
  const starts = [];
  for (const tab of [device, device, device.openTab(), device.openTab()]) {
    starts.push(await openClient({ device: tab, server }));
  }
  const sent = () => passwordsSentTo(server);
  expect(sent()).toEqual(["demo"]);

  // After one sign-in with the new password, all tabs use it.
  const start = starts.at(-1);
  expect(start?.client.login.isPasswordRefused).toBe(true);
  if (start) await signIn(start.client, "demo", "new");
  await openClient({ device: device.openTab(), server });
  expect(sent()).toEqual(["demo", "new", "new"]);
});

test("all tabs use a password that was changed in one of them, and send a refused one only once", async () => {
  const { app, other, server } = await startTwoTabs();
  await changePassword(app);
  server.expireSessions();
  await other.entrance.guard.checkSession();
  const sent = () => passwordsSentTo(server);
  expect(sent()).toEqual(["new"]);
  expect(other.entrance.session.isLoggedIn).toBe(true);

  server.changeDataSet(0, { users: [] });
  server.expireSessions();
  await other.entrance.guard.checkSession();
  await vi.waitFor(() => expect(buttonsOf(other)).toBeDefined());
  other.entrance.messages.closeBox("reconnect");
  await vi.waitFor(() => expect(buttonsOf(other)).toEqual(["login", "offline"]));
  expect(sent()).toEqual(["new", "new"]);
  // Other tabs don't send the refused password either.
  await app.entrance.guard.checkSession();
  await vi.waitFor(() => expect(app.messages.box).toBeDefined());
  expect(sent()).toEqual(["new", "new"]);
});
