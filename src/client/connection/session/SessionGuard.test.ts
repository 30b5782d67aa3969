import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { SampleServer } from "../../../../sample-server/SampleServer.ts";
import { openClient, startClient } from "../../../../tests/startClient.ts";
import type { Messages } from "../../../shared/ui/Messages.ts";
import type { App } from "../../app/App.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";

beforeEach(() => {
  // Fixed, because dashboards reload their figures when the day changes.
  vi.useFakeTimers({ now: new Date(2026, 11, 7, 9) });
});
afterEach(() => {
  vi.useRealTimers();
});

/** The time after which the client asks the user about an unreachable server. */
const UNTIL_ASKED_MS = 33_000;

const SALES = `dashboards/${encodeURIComponent('{"dashboard":"Sales Overview"}')}`;

async function start() {
  const started = await startClient();
  await vi.advanceTimersByTimeAsync(0);
  const { app, server, client } = started;
  const { entrance } = client;
  // Otherwise, requests for alerts could notice first that the server is unreachable.
  app.alerts.stopReceiving();
  server.forgetRequests();
  return {
    ...started,
    entrance,
    count: (operation: string) => server.requestsFor(operation).length,
    ask: () =>
      entrance.connection.requestData({
        resource: "user",
        action: "updateCurrencySetting",
        selectedCurrencyTableId: "usd",
      }),
  };
}

/** Taps a button of the open message. */
async function choose(messages: Messages, button: string): Promise<void> {
  messages.closeBox(button);
  await vi.advanceTimersByTimeAsync(0);
}

test("an answer in XML confirms the session, too", async () => {
  const { app, client } = await startClient({ dataSet: DATA_SET.strict });
  await client.entrance.guard.checkSession();
  expect([app.session.isLoggedIn, app.messages.box]).toEqual([true, undefined]);
});

test("the session is checked every 30 seconds, but not in the background", async () => {
  const { count, device } = await start();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(count("keepAlive")).toBe(2);
  device.lifecycle.fireEvent("pause");
  await vi.advanceTimersByTimeAsync(120_000);
  expect(count("keepAlive")).toBe(2);
  device.lifecycle.fireEvent("resume");
  await vi.advanceTimersByTimeAsync(0);
  expect(count("keepAlive")).toBe(3);
});

test("after a night in the background, the session is renewed although the first requests fail", async () => {
  const { ask, count, device, entrance, server } = await start();
  device.lifecycle.fireEvent("pause");
  await vi.advanceTimersByTimeAsync(8 * 3_600_000);
  server.expireSessions();
  server.disconnect();
  device.lifecycle.fireEvent("resume");
  const first = ask();
  await vi.advanceTimersByTimeAsync(1500);
  server.reconnect();
  await vi.advanceTimersByTimeAsync(500);
  expect([entrance.session.isLoggedIn, entrance.messages.box]).toEqual([true, undefined]);
  expect(count("authentication/login")).toBe(1);
  expect(await first).toMatchObject({ ok: true });
});

test("if there is no connection when the client returns, the user is soon asked how to continue", async () => {
  const { device, entrance, server } = await start();
  device.lifecycle.fireEvent("pause");
  server.disconnect();
  device.lifecycle.fireEvent("resume");
  await vi.advanceTimersByTimeAsync(2500);
  expect(entrance.messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
});

test("a dashboard that was requested in the background opens when the client returns", async () => {
  const { app, count, device, entrance, server } = await start();
  server.disconnect();
  device.lifecycle.fireEvent("pause");
  app.routes.go(SALES);
  const change = entrance.connection.requestData({ resource: "user", action: "changePassword" });
  await vi.advanceTimersByTimeAsync(60_000);
  // A request that changes something may have arrived, so it is not sent twice.
  expect(await change).toMatchObject({ reason: "network" });
  server.reconnect();
  device.lifecycle.fireEvent("resume");
  await vi.advanceTimersByTimeAsync(1000);
  expect([app.pages.shown, entrance.messages.box]).toEqual(["dashboardView", undefined]);
  expect(app.dashboards.current?.widgets.some(({ isLoaded }) => isLoaded)).toBe(true);
  expect(count("user/changePassword")).toBe(1);
});

test("if each new session is lost at once, the client signs in five times and then asks the user", async () => {
  const { ask, count, entrance, server } = await start();
  for (let turn = 0; turn < 20; turn++) {
    server.expireSessions();
    void ask();
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(count("authentication/login")).toBe(5);
  expect(entrance.guard.isLostConnectionShown).toBe(true);
  await choose(entrance.messages, "reconnect");
  await vi.advanceTimersByTimeAsync(100);
  expect([entrance.session.isLoggedIn, entrance.guard.isLostConnectionShown]).toEqual([
    true,
    false,
  ]);
});

test("after several lost sessions, the client doesn't start signing in again when one check succeeds", async () => {
  const { ask, count, entrance, server } = await start();
  const loseSession = async () => {
    server.expireSessions();
    void ask();
    await vi.advanceTimersByTimeAsync(100);
  };
  for (let turn = 0; turn < 6; turn++) await loseSession();
  const before = count("authentication/login");
  // Behind a load balancer, another machine may answer the check.
  server.fail("keepAlive", { status: 200 });
  await vi.advanceTimersByTimeAsync(30_000);
  await loseSession();
  expect(count("authentication/login")).toBe(before);
  expect(entrance.guard.isLostConnectionShown).toBe(true);
});

test("an expired session is renewed without a message", async () => {
  const { count, entrance, server } = await start();
  server.expireSessions();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(count("authentication/login")).toBe(1);
  expect(entrance.session.isLoggedIn).toBe(true);
  expect(entrance.messages.box).toBeUndefined();
});

test("five requests in an expired session cause one sign-in and one message", async () => {
  const { ask, count, entrance, server } = await start();
  server.expireSessions();
  const answers = await Promise.all([ask(), ask(), ask(), ask(), ask()]);
  expect(answers.map((answer) => answer.ok || answer.reason)).toEqual(Array(5).fill("session"));
  await vi.advanceTimersByTimeAsync(0);
  expect(count("authentication/login")).toBe(1);
  expect(entrance.messages.box?.title).toBe(entrance.texts.RESTORED_CONNECTION);
  expect(entrance.mask.isBlocking).toBe(false);
  expect(await ask()).toMatchObject({ ok: true });
});

test("after a lost session, the mask stays until the user can try again", async () => {
  const { ask, entrance, server } = await start();
  const { mask, messages, texts } = entrance;
  server.expireSessions();
  for (const part of ["servers", "styleSettings", "login"]) {
    server.delay(`authentication/${part}`, 2000);
  }
  const pendingAnswer = ask();
  for (const ms of [1000, 2000, 2000]) {
    await vi.advanceTimersByTimeAsync(ms);
    expect([mask.isBlocking, messages.box]).toEqual([true, undefined]);
  }
  await vi.advanceTimersByTimeAsync(1000);
  expect(await pendingAnswer).toMatchObject({ reason: "session" });
  expect([mask.isBlocking, messages.box?.title]).toEqual([false, texts.RESTORED_CONNECTION]);
});

test("a dashboard that is requested in an expired session opens in the next one, after one more request", async () => {
  const { app, count, server } = await start();
  const answer = server.answer.bind(server);
  vi.spyOn(server, "answer").mockImplementation(async (request) => {
    // Browsers don't send a request that is already aborted.
    request.signal.throwIfAborted();
    return answer(request);
  });
  server.expireSessions();
  server.delay("dashboard/open", 500);
  app.routes.go(SALES);
  await vi.advanceTimersByTimeAsync(3000);
  expect(app.pages.shown).toBe("dashboardView");
  // The refused request, and the one in the next session.
  expect(count("dashboard/open")).toBe(2);
});

test("a late answer about the lost session doesn't interrupt the running sign-in", async () => {
  const { ask, count, entrance, server } = await start();
  server.disconnect();
  await vi.advanceTimersByTimeAsync(UNTIL_ASKED_MS);
  server.reconnect();
  server.expireSessions();
  server.delay("keepAlive", 3000, 1);
  void entrance.guard.checkSession();
  server.delay("authentication/login", 5000);
  void ask();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([count("authentication/login"), entrance.session.isLoggedIn]).toEqual([1, true]);
  expect(entrance.messages.box?.title).toBe(entrance.texts.RESTORED_CONNECTION);
});

test("a late answer about the lost session doesn't end the new one", async () => {
  const { ask, count, entrance, server } = await start();
  server.expireSessions();
  server.delay("keepAlive", 8000);
  await vi.advanceTimersByTimeAsync(30_000);
  server.delay("keepAlive", 0);
  await ask();
  await vi.advanceTimersByTimeAsync(9000);
  expect(count("authentication/login")).toBe(1);
  expect(entrance.session.isLoggedIn).toBe(true);
});

/** Changes the names in the server's list of data sets, as an administrator can, and ends all sessions. */
function changeList(server: SampleServer, ...names: readonly string[]): void {
  for (const [index, name] of names.entries()) server.changeDataSet(index, { id: name, name });
  server.expireSessions();
}

test("an open client keeps its data set when the server adds another one before it", async () => {
  const { app, entrance, server } = await start();
  const current = await beginComment(app);
  const { dataSetName } = entrance.user;
  changeList(server, "Archive", dataSetName);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(entrance.session.response?.dataSetId).toBe(dataSetName);
  expect([entrance.session.isLoggedIn, app.dashboards.current]).toEqual([true, current]);
});

test("an open client continues when the server renames its only data set", async () => {
  const { app, entrance, server } = await start();
  const current = await beginComment(app);
  entrance.server.dataSets = [entrance.user.dataSetName];
  server.fail("authentication/servers", { status: 200, body: ["Retail 2027"] });
  server.expireSessions();
  await vi.advanceTimersByTimeAsync(30_000);
  expect([entrance.session.isLoggedIn, app.dashboards.current]).toEqual([true, current]);
  expect(entrance.user.dataSetName).toBe("Retail 2027");
});

test.each([
  ["while the client was closed", false],
  ["while it was open", true],
])(
  "a reload keeps an unfinished comment, even if the list of data sets has changed %s",
  async (...row) => {
    const [, isOpen] = row;
    const { app, device, entrance, server } = await start();
    const current = await beginComment(app);
    current?.saveToHistory();
    changeList(server, "Archive", entrance.user.dataSetName);
    if (isOpen) await entrance.guard.checkSession();
    const { client } = await openClient({ device, server });
    await vi.advanceTimersByTimeAsync(1000);
    const { dashboardInformation } = client.app?.dashboards.current?.interaction.knowledge ?? {};
    expect(dashboardInformation?.findOrCreateDraft("comment").text).toBe("Half written");
  },
);

test.each(["reconnects there", "goes back to the sign-in"])(
  "an unfinished comment survives a start in offline mode if the user %s",
  async (way) => {
    const { app, device, stopClient, server } = await start();
    const current = await beginComment(app);
    current?.saveToHistory();
    stopClient();
    server.disconnect();
    const { client } = await openClient({ device, server });
    await vi.advanceTimersByTimeAsync(60_000);
    client.login.openOfflineMode();
    await vi.advanceTimersByTimeAsync(0);
    expect(device.page.hash).toBe("#offline");
    server.reconnect();
    if (way === "reconnects there") await client.entrance.guard.reconnect();
    device.page.back();
    await vi.advanceTimersByTimeAsync(1000);
    if (way !== "reconnects there") await client.login.signIn();
    await vi.advanceTimersByTimeAsync(1000);
    const { dashboardInformation } = client.app?.dashboards.current?.interaction.knowledge ?? {};
    expect(dashboardInformation?.findOrCreateDraft("comment").text).toBe("Half written");
  },
);

test("when a data set moves in the server's list, both tabs keep the user's password and locations", async () => {
  const { app, client, device, server } = await start();
  const { user } = client.entrance;
  const selectedLocations = [{ hostCode: "Antwerp" }];
  user.selectedLocations = selectedLocations;
  await client.entrance.userStore.save();
  const other = await openClient({ device: device.openTab(), server });
  changeList(server, "Archive", user.dataSetName);
  for (const { entrance } of [app, other.client]) {
    server.expireSessions();
    await entrance.guard.checkSession();
    expect([entrance.session.isLoggedIn, entrance.server.dataSetIndex]).toEqual([true, 1]);
    expect(entrance.user.selectedLocations).toEqual(selectedLocations);
  }
  const { entrance } = (await openClient({ device: device.openTab(), server })).client;
  expect(entrance.session.isLoggedIn).toBe(true);
  expect(entrance.user.selectedLocations).toEqual(selectedLocations);
});

test.each([
  ["in this tab", 1],
  ["in another tab", 0],
])("a tab that is waiting to sign in again stops when the user logs out %s", async (_, where) => {
  const { device, entrance, server } = await start();
  const other = (await openClient({ device: device.openTab(), server })).client.entrance;
  server.expireSessions();
  server.delay("authentication/login", 5000);
  const tabs = [entrance, other];
  for (const { guard } of tabs) void guard.checkSession();
  await vi.advanceTimersByTimeAsync(1000);
  tabs[where]?.session.logOut();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(tabs.map(({ session }) => session.isLoggedIn)).toEqual([false, false]);
});

test("a new session grants no right that the data set denies, even if its settings can't be loaded", async () => {
  const server = new SampleServer();
  server.changeDataSet(0, { styleSettings: { features: { deleteDashboards: false } } });
  const { app } = await startClient({ server });
  server.expireSessions();
  server.fail("authentication/styleSettings", { status: 503 });
  await app.entrance.guard.checkSession();
  expect([app.session.isLoggedIn, app.features.hasFeature("deleteDashboards")]).toEqual([
    true,
    false,
  ]);
});

test("an open client doesn't sign in to another data set that has replaced its own", async () => {
  const { app, client, device, entrance, server } = await start();
  app.routes.go("alerts");
  changeList(server, "Archive");
  await vi.advanceTimersByTimeAsync(30_000);
  expect([entrance.session.isLoggedIn, entrance.mainPage.active]).toEqual([false, "login"]);
  expect([entrance.user.dataSetName, client.app]).toEqual(["Archive", undefined]);
  expect([entrance.server.hasOwnSettings, device.page.hash]).toEqual([true, ""]);
});

test("reconnecting during an automatic check doesn't sign in to a data set that has replaced the user's", async () => {
  const { entrance, server } = await start();
  server.disconnect();
  await vi.advanceTimersByTimeAsync(UNTIL_ASKED_MS);
  server.reconnect();
  changeList(server, "Archive");
  server.delay("keepAlive", 1000);
  void entrance.guard.checkSession();
  await choose(entrance.messages, "reconnect");
  await vi.advanceTimersByTimeAsync(2000);
  expect([entrance.session.isLoggedIn, entrance.mainPage.active]).toEqual([false, "login"]);
});

test("offline mode stays open when another data set has replaced the user's", async () => {
  const { app, client, entrance, server } = await start();
  app.routes.go("offline");
  changeList(server, "Archive");
  await vi.advanceTimersByTimeAsync(30_000);
  await client.appOpened;
  expect([entrance.session.isLoggedIn, entrance.mainPage.active]).toEqual([false, "home"]);
  expect(client.app?.pages.shown).toBe("offlineTab");
  expect(entrance.messages.box).toBeUndefined();
});

test.each([
  ["the session", false],
  ["the connection", true],
])(
  "after losing %s, the user is offered the ways to sign in that the server allows now",
  async (_, isDark) => {
    const { client, entrance, server } = await start();
    if (isDark) server.disconnect();
    else server.expireSessions();
    server.changeDataSet(0, { styleSettings: { loginFederationSupport: "federatedonly" } });
    await vi.advanceTimersByTimeAsync(UNTIL_ASKED_MS);
    server.reconnect();
    await choose(entrance.messages, "login");
    const { signInRules, signInError } = client.login;
    const { offersPassword, offersSingleSignOn } = signInRules;
    expect([offersPassword, offersSingleSignOn, signInError]).toEqual([false, true, ""]);
  },
);

test("a late refusal asks the user to try again, but doesn't end the session that was renewed meanwhile", async () => {
  const { ask, count, entrance, server } = await start();
  server.delay("user", 5000, 1);
  const late = ask();
  server.expireSessions();
  await entrance.guard.checkSession();
  await vi.advanceTimersByTimeAsync(6000);
  expect(await late).toMatchObject({ reason: "session" });
  expect(count("authentication/login")).toBe(1);
  expect(entrance.messages.box?.title).toBe(entrance.texts.RESTORED_CONNECTION);
});

test("after four checks without an answer, the user is asked, and continues once the server is back", async () => {
  const { count, entrance, server } = await start();
  server.disconnect();
  await vi.advanceTimersByTimeAsync(UNTIL_ASKED_MS);
  expect(count("keepAlive")).toBe(4);
  const buttons = entrance.messages.box?.buttons.map(({ text }) => text);
  expect(buttons).toEqual(["Reconnect", "Login", "Switch to Offline Mode"]);
  expect(entrance.session.isLoggedIn).toBe(false);

  server.reconnect();
  await choose(entrance.messages, "reconnect");
  expect(entrance.session.isLoggedIn).toBe(true);
  expect(entrance.mainPage.active).toBe("home");
  expect(count("authentication/login")).toBe(0);
});

test.each([
  ["", []],
  [", even if another request fails at its start", [0]],
  [", even if another request fails during a check", [600]],
])("a short interruption doesn't end a running request%s", async (_, others) => {
  const { ask, entrance, server } = await start();
  await vi.advanceTimersByTimeAsync(29_000);
  server.delay("user", 10_000, 1);
  const change = ask();
  await vi.advanceTimersByTimeAsync(500);
  server.disconnect();
  for (const ms of others) setTimeout(ask, ms);
  await vi.advanceTimersByTimeAsync(2000);
  server.reconnect();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await change).toMatchObject({ ok: true });
  expect(entrance.messages.box).toBeUndefined();
});

test("a slow response is not aborted, although it delays the checks of the session", async () => {
  const { ask, device, entrance, server } = await start();
  const coming = [..."{}".padStart(60)];
  const body = new ReadableStream({
    async pull(line) {
      await new Promise((resolve) => setTimeout(resolve, 5000));
      const part = coming.shift();
      if (part) line.enqueue(new TextEncoder().encode(part));
      else line.close();
    },
  });
  vi.spyOn(device, "fetch").mockResolvedValueOnce(new Response(body));
  const change = ask();
  server.delay("keepAlive", 3_600_000);
  await vi.advanceTimersByTimeAsync(310_000);
  expect(await change).toMatchObject({ ok: true });
  expect(entrance.messages.box).toBeUndefined();
});

test("a logout ends a running check of the session", async () => {
  const { count, entrance, server } = await start();
  server.disconnect();
  await vi.advanceTimersByTimeAsync(30_500);
  entrance.session.logOut();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(count("keepAlive")).toBe(1);
});

test("a check that hangs on a lost connection doesn't affect the session that started meanwhile", async () => {
  const { ask, count, entrance, server } = await start();
  server.delay("keepAlive", 3_600_000, 1);
  server.fail("user", { status: 0 });
  await ask();
  server.expireSessions();
  await ask();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(count("authentication/login")).toBe(1);
  const onRenewed = vi.fn();
  entrance.session.events.on("renewed", onRenewed);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(onRenewed).not.toHaveBeenCalled();
});

test("an unreachable server is checked less and less often, but its return is noticed soon", async () => {
  const { count, entrance, server } = await start();
  server.disconnect();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(count("keepAlive")).toBeLessThan(20);
  await vi.advanceTimersByTimeAsync(9 * 60_000);
  expect(count("keepAlive")).toBeLessThan(90);
  server.reconnect();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(entrance.session.isLoggedIn).toBe(true);
});

test("after ten minutes without a connection, the client continues as soon as the device is online", async () => {
  const { device, entrance, server } = await start();
  server.disconnect();
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  server.reconnect();
  device.lifecycle.fireEvent("online");
  await vi.advanceTimersByTimeAsync(100);
  expect([entrance.session.isLoggedIn, entrance.messages.box]).toEqual([true, undefined]);
});

/** Sends a request that keeps the server busy for minutes, so that it answers nothing else. */
async function keepBusy({ entrance, server }: Awaited<ReturnType<typeof start>>, ask: () => void) {
  server.delay("*", 90_000);
  ask();
  await vi.advanceTimersByTimeAsync(80_000);
  expect(entrance.messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
  expect(entrance.mask.isBlocking).toBe(false);
  return async () => {
    await vi.advanceTimersByTimeAsync(10_000);
    server.delay("*", 0);
    await vi.advanceTimersByTimeAsync(30_000);
  };
}

test.each([
  ["", 0],
  [" and sends it slowly", 16_000],
])("a dashboard opens even if the server needs minutes for it%s", async (_, arrivalMs) => {
  const started = await start();
  const { app, count, entrance, server } = started;
  const answer = server.answer.bind(server);
  vi.spyOn(server, "answer").mockImplementation(async (request) => {
    const isSlow = (await request.clone().text()).includes("action=open");
    const response = await answer(request);
    const slowly = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
      async transform(part, passedOn) {
        if (isSlow) await new Promise((resolve) => setTimeout(resolve, arrivalMs));
        passedOn.enqueue(part);
      },
    });
    return new Response(response.body?.pipeThrough(slowly), response);
  });
  const finish = await keepBusy(started, () => app.routes.go(SALES));
  await finish();
  expect([app.pages.shown, entrance.messages.box]).toEqual(["dashboardView", undefined]);
  expect(count("dashboard/open")).toBe(1);
});

test.each(["a dashboard", "a widget"])(
  "%s that fails at the server after minutes is not requested again automatically",
  async (what) => {
    const started = await start();
    const { app, count, entrance, server } = started;
    if (what === "a widget") app.routes.go(SALES);
    await vi.advanceTimersByTimeAsync(1000);
    server.forgetRequests();
    server.fail("dashboard", { status: 500, body: { errorMessage: "Too much" }, times: 100 });
    const { current } = app.dashboards;
    const [widget] = current?.layout.visibleWidgets ?? [];
    const finish = await keepBusy(started, () => {
      if (!current || !widget) return app.routes.go(SALES);
      current.markOutdated(widget);
      current.loadVisibleWidgets();
    });
    await finish();
    expect(entrance.session.isLoggedIn).toBe(true);
    expect(count("dashboard/open") + count("dashboard/update")).toBe(1);
    if (!widget) expect(entrance.messages.box?.message).toBe("Too much");
  },
);

test("figures arrive although the session expired while the server was calculating them", async () => {
  const { app, server } = await startClient();
  const { entrance } = app;
  const answer = server.answer.bind(server);
  let workMs = 90_000;
  let before: Promise<unknown> = Promise.resolve();
  // Many servers process the requests of a session one after the other.
  vi.spyOn(server, "answer").mockImplementation(async (request) => {
    const isLong = (await request.clone().text()).includes("action=update");
    const ms = isLong ? workMs : 5;
    const done = before.then(() => new Promise((resolve) => setTimeout(resolve, ms)));
    before = done;
    const givenUp = new Promise((_, reject) => request.signal.addEventListener("abort", reject));
    await Promise.race([done, givenUp]);
    return answer(request);
  });
  app.routes.go(`dashboards/${encodeURIComponent('{"dashboard":"Targets at a Glance"}')}`);
  await vi.advanceTimersByTimeAsync(80_000);
  expect(entrance.messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
  server.expireSessions();
  workMs = 5;
  await vi.advanceTimersByTimeAsync(60_000);
  const widgets = app.dashboards.current?.layout.visibleWidgets;
  expect([app.session.isLoggedIn, widgets?.every(({ isLoaded }) => isLoaded)]).toEqual([
    true,
    true,
  ]);
});

async function startWithWidget() {
  const started = await start();
  started.app.routes.go(SALES);
  await vi.advanceTimersByTimeAsync(1000);
  const { current } = started.app.dashboards;
  const [widget] = current?.layout.visibleWidgets ?? [];
  if (!current || !widget) throw new Error("There is no widget.");
  const fetchAnew = () => {
    current.markOutdated(widget);
    current.loadVisibleWidgets();
  };
  return { ...started, fetchAnew, widget };
}

test("figures arrive although the connection was lost during the check after their refusal", async () => {
  const { entrance, fetchAnew, server, widget } = await startWithWidget();
  server.expireSessions();
  server.delay("keepAlive", 3_600_000, 5);
  await vi.advanceTimersByTimeAsync(70_000);
  fetchAnew();
  await vi.advanceTimersByTimeAsync(3000);
  expect(entrance.messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
  await vi.advanceTimersByTimeAsync(20_000);
  expect([entrance.session.isLoggedIn, widget.isLoaded]).toEqual([true, true]);
});

test("a late dashboard doesn't replace the page that the user has opened since", async () => {
  const started = await start();
  const { app, device } = started;
  const finish = await keepBusy(started, () => app.routes.go(SALES));
  device.page.back();
  await finish();
  expect([device.page.hash, app.pages.shown]).toEqual(["", "homeTab"]);
});

test("figures whose request hangs on a lost connection are requested again over the new one", async () => {
  const { app, server } = await start();
  server.delay("dashboard/update", 3_600_000, 1);
  app.routes.go(`dashboards/${encodeURIComponent('{"dashboard":"Targets at a Glance"}')}`);
  await vi.advanceTimersByTimeAsync(1000);
  const isThere = () =>
    app.dashboards.current?.layout.visibleWidgets.every(({ isLoaded }) => isLoaded);
  expect(isThere()).toBe(false);
  server.disconnect();
  await vi.advanceTimersByTimeAsync(60_000);
  server.reconnect();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([app.session.isLoggedIn, isThere()]).toEqual([true, true]);
});

test.each([
  ["failed without a connection", 0, false],
  ["failed without a connection and need a new session", 0, true],
  ["were interrupted in the background", UNTIL_ASKED_MS + 1000, false],
])(
  "figures that %s are there when the user returns to the client",
  async (_, afterMs, isExpired) => {
    const { device, entrance, fetchAnew, server, widget } = await startWithWidget();
    server.disconnect();
    server.delay("dashboard/update", afterMs, 1);
    fetchAnew();
    void entrance.guard.checkSession();
    await vi.advanceTimersByTimeAsync(UNTIL_ASKED_MS);
    expect(entrance.messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
    device.lifecycle.fireEvent("pause");
    await vi.advanceTimersByTimeAsync(2000);
    server.reconnect();
    server.delay("dashboard/update", 5);
    if (isExpired) server.expireSessions();
    device.lifecycle.fireEvent("resume");
    await vi.advanceTimersByTimeAsync(1000);
    expect([entrance.session.isLoggedIn, widget.isLoaded]).toEqual([true, true]);
  },
);

test("the user can reconnect although an earlier check still hangs on the lost connection", async () => {
  const { entrance, server } = await start();
  server.disconnect();
  await vi.advanceTimersByTimeAsync(60_000);
  server.reconnect();
  server.delay("keepAlive", 3_600_000, 1);
  void entrance.guard.checkSession();
  await vi.advanceTimersByTimeAsync(9000);
  await choose(entrance.messages, "reconnect");
  await vi.advanceTimersByTimeAsync(1100);
  expect([entrance.session.isLoggedIn, entrance.messages.box]).toEqual([true, undefined]);
});

test.each([
  ["succeeds", false],
  ["soon asks the user again if the new connection is lost, too", true],
])("reconnecting while a sign-in hangs on the lost connection %s", async (_, isGone) => {
  const { entrance, server } = await start();
  const { mask, messages, session, texts } = entrance;
  server.disconnect();
  await vi.advanceTimersByTimeAsync(UNTIL_ASKED_MS);
  server.reconnect();
  server.expireSessions();
  server.delay("authentication/login", 3_600_000, 1);
  void entrance.guard.checkSession();
  await vi.advanceTimersByTimeAsync(5000);
  if (isGone) server.disconnect();
  await choose(messages, "reconnect");
  await vi.advanceTimersByTimeAsync(1000);
  expect(messages.box?.title).toBe(isGone ? texts.LOST_CONNECTION : undefined);
  server.reconnect();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([session.isLoggedIn, mask.isBlocking, messages.box]).toEqual([true, false, undefined]);
});

test("when the connection is back, the lists that could not be loaded are loaded automatically", async () => {
  const { app, count, entrance, server } = await start();
  const { userDashboards } = app.catalogue;
  const { messages, session, texts } = entrance;
  // A short interruption causes no message.
  server.disconnect();
  await userDashboards.load();
  expect(userDashboards.failure).toBe(texts.SERVER_UNABLE_TO_RESPOND);
  await vi.advanceTimersByTimeAsync(1000);
  server.reconnect();
  await vi.advanceTimersByTimeAsync(5000);
  expect([userDashboards.status, messages.box]).toEqual(["ready", undefined]);

  // A longer one causes a message, which closes automatically.
  server.disconnect();
  await userDashboards.load();
  await vi.advanceTimersByTimeAsync(5000);
  const leading = messages.box?.buttons.filter(({ className }) => className === "applyBtn");
  expect(leading?.map(({ id }) => id)).toEqual(["offline"]);
  server.reconnect();
  await vi.advanceTimersByTimeAsync(5000);
  expect([userDashboards.status, messages.box, session.isLoggedIn]).toEqual([
    "ready",
    undefined,
    true,
  ]);
  expect(count("authentication/login")).toBe(0);
});

test("a user who doesn't discard unfinished work for offline mode is asked again how to continue", async () => {
  const { app, entrance, server } = await start();
  const { messages, session, texts, mainPage } = entrance;
  await app.dashboards.showDashboard('{"dashboard":"Sales Overview"}');
  const editor = app.dashboards.current?.editor;
  await editor?.startEditing();
  editor?.setTitle("Mine");
  server.expireSessions();
  server.fail("authentication/login", { status: 401, body: { error: "x" } });
  await editor?.saveLayout();
  await vi.advanceTimersByTimeAsync(0);
  await choose(messages, "offline");
  expect(messages.box?.message).toBe(texts.DISCARD_CHANGES);
  await choose(messages, "keep");
  expect([messages.box?.title, mainPage.isOfflineMode]).toEqual([texts.LOST_CONNECTION, false]);

  messages.closeBox("login");
  await session.signIn({ userName: "demo", password: "demo" });
  await vi.advanceTimersByTimeAsync(0);
  expect([editor?.draft.title, editor?.hasUnsavedChanges]).toEqual(["Mine", true]);
});

test("the user can cancel reconnecting if the server doesn't answer", async () => {
  const { device, entrance, server } = await start();
  const { mask, messages, texts } = entrance;
  const loginFederationSupport = "federatedandclassic";
  entrance.server.updateSavedSettings({ lastLoginType: "federated", loginFederationSupport });
  const close = vi.fn();
  device.openSignInWindow = () => ({ userLeft: new Promise(() => {}), visit: vi.fn(), close });
  server.delay("*", 3_600_000);
  void entrance.guard.checkSession();
  await vi.advanceTimersByTimeAsync(60_000);
  messages.closeBox("reconnect");
  await vi.advanceTimersByTimeAsync(1000);
  mask.cancel?.();
  await vi.advanceTimersByTimeAsync(0);
  expect([mask.isBlocking, messages.box?.title]).toEqual([false, texts.LOST_CONNECTION]);
  // The window for the identity service is no longer needed.
  expect(close).toHaveBeenCalledOnce();
  server.delay("*", 0);
  await vi.advanceTimersByTimeAsync(15_000);
  expect([entrance.session.isLoggedIn, messages.box]).toEqual([true, undefined]);
});

test("if the server refuses each new session, the client stops signing in and asks the user", async () => {
  const { ask, count, entrance, server } = await start();
  server.fail("user", { status: 403, times: 100 });
  server.fail("keepAlive", { status: 403, times: 100 });
  await ask();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(count("authentication/login")).toBe(1);
  expect(entrance.messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
});

test("a request without permission fails without another sign-in", async () => {
  const { ask, count, entrance, server } = await start();
  server.fail("user", { status: 403, body: { errorMessage: "Not yours" }, times: 100 });
  expect(await ask()).toMatchObject({ reason: "server", message: "Not yours" });
  await vi.advanceTimersByTimeAsync(1000);
  expect([count("user/updateCurrencySetting"), count("authentication/login")]).toEqual([1, 0]);
  expect(entrance.messages.box).toBeUndefined();
});

test("a single sign-on is renewed over a slow connection, even if the user looks at the client meanwhile", async () => {
  const { client, count, device, entrance, server } = await start();
  await entrance.server.chooseDataSet(DATA_SET.singleSignOn);
  let comeBack = () => {};
  let leave = () => {};
  const signInAt = async (address: string) => {
    await new Promise<void>((resolve) => (comeBack = resolve));
    const form = new URLSearchParams({ person: "demo", secret: "demo" });
    const answer = await device.fetch(new Request(address, { method: "POST", body: form }));
    return answer.headers.get("location") ?? undefined;
  };
  const openWindow = vi.fn(() => ({
    userLeft: new Promise<void>((resolve) => (leave = resolve)),
    visit: signInAt,
    close: () => {},
  }));
  device.openSignInWindow = openWindow;
  const finish = async () => {
    await vi.advanceTimersByTimeAsync(0);
    comeBack();
    await vi.advanceTimersByTimeAsync(0);
  };
  void client.login.signInFederated();
  await finish();
  expect(entrance.session.isLoggedIn).toBe(true);

  server.disconnect();
  await vi.advanceTimersByTimeAsync(UNTIL_ASKED_MS);
  server.reconnect();
  server.expireSessions();
  server.delay("keepAlive", 6000);
  entrance.messages.closeBox("reconnect");
  await vi.advanceTimersByTimeAsync(1000);
  expect(openWindow).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(5000);
  expect(count("authentication/singleSignOn")).toBe(2);

  leave();
  await vi.advanceTimersByTimeAsync(0);
  expect(entrance.messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
  expect(entrance.mask.isBlocking).toBe(false);
  await finish();
  expect([entrance.session.isLoggedIn, entrance.messages.box]).toEqual([true, undefined]);
  expect(openWindow).toHaveBeenCalledTimes(2);

  // If the server answers in time, the sign-in still opens only one window.
  server.delay("keepAlive", 0);
  await vi.advanceTimersByTimeAsync(6000);
  server.expireSessions();
  void entrance.guard.reconnect();
  await vi.advanceTimersByTimeAsync(1000);
  expect(openWindow).toHaveBeenCalledTimes(3);
});

test.each([
  ["was restarting", 503],
  ["was overloaded", 429],
])(
  "users are signed in again automatically when a server that %s accepts sign-ins",
  async (_, status) => {
    const { entrance, server } = await start();
    server.fail("authentication/login", { status, times: 3 });
    server.expireSessions();
    await vi.advanceTimersByTimeAsync(30_000);
    expect(entrance.session.isLoggedIn).toBe(false);
    await vi.advanceTimersByTimeAsync(120_000);
    expect(entrance.session.isLoggedIn).toBe(true);
    expect(entrance.messages.box).toBeUndefined();
  },
);

/** Opens a dashboard and starts to write a comment. */
async function beginComment(app: App): Promise<Dashboard | undefined> {
  app.routes.go(SALES);
  await vi.advanceTimersByTimeAsync(1000);
  const { current } = app.dashboards;
  const panel = await current?.interaction.knowledge.createPanel();
  panel?.openEditPopup("comment");
  Object.assign(panel?.popup?.draft ?? {}, { text: "Half written" });
  expect(current?.hasUnfinishedWork).toBe(true);
  return current;
}

test("unfinished work stays open if the session has expired before the connection is back", async () => {
  const { app, entrance, server } = await start();
  const current = await beginComment(app);
  server.expireSessions();
  server.disconnect();
  await vi.advanceTimersByTimeAsync(UNTIL_ASKED_MS);
  expect(entrance.messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
  server.reconnect();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([entrance.session.isLoggedIn, entrance.messages.box]).toEqual([true, undefined]);
  expect(app.dashboards.current).toBe(current);
});

test("the back button changes nothing behind the message about a lost connection", async () => {
  const { app, device, entrance, server } = await start();
  app.routes.go(SALES);
  await vi.advanceTimersByTimeAsync(1000);
  const { current } = app.dashboards;
  current?.interaction.openFilterPanel();
  server.disconnect();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(entrance.messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
  for (const _ of ["the panel", "the dashboard"]) {
    device.page.back();
    await vi.advanceTimersByTimeAsync(0);
  }
  server.reconnect();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(entrance.messages.box).toBeUndefined();
  expect(app.dashboards.current).toBe(current);
  expect(current?.interaction.currentCard).toBeDefined();
});

test("a page that the user opens while the connection is lost appears when it is back", async () => {
  const { client, device, entrance, server } = await start();
  server.fail("authentication/login", { status: 503, times: 3 });
  server.expireSessions();
  await vi.advanceTimersByTimeAsync(30_000);
  device.page.push(null, "#settings");
  device.page.moved.fireEvent("moved");
  expect(entrance.messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
  await vi.advanceTimersByTimeAsync(120_000);
  expect([entrance.mainPage.active, client.app?.pages.shown]).toEqual(["home", "settingsTab"]);
});

test("in offline mode, a failed sign-in is repeated rarely, and without a mask", async () => {
  const { count, entrance, server } = await start();
  entrance.mainPage.goOffline();
  await vi.advanceTimersByTimeAsync(0);
  server.fail("authentication/login", { status: 503, times: 1000 });
  server.delay("authentication/login", 100);
  server.expireSessions();
  await vi.advanceTimersByTimeAsync(30_050);
  expect(entrance.mask.isBlocking).toBe(false);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(count("authentication/login")).toBe(3);
});

test("a session that no request needs is renewed without a mask, which would interrupt typing", async () => {
  const { entrance, server } = await start();
  server.delay("authentication/login", 10_000);
  server.expireSessions();
  await vi.advanceTimersByTimeAsync(30_050);
  expect(entrance.mask.isBlocking).toBe(false);
  const pendingAnswer = entrance.connection.requestData({
    resource: "home",
    requestGlobalFilter: true,
  });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await pendingAnswer).toMatchObject({ ok: true });
});

test("after a failed renewal of the session, the user can reconnect", async () => {
  const { entrance, server } = await start();
  server.expireSessions();
  server.fail("authentication/login", { status: 500 });
  await vi.advanceTimersByTimeAsync(30_000);
  expect(entrance.messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
  await choose(entrance.messages, "reconnect");
  expect(entrance.session.isLoggedIn).toBe(true);
  expect(entrance.mask.isBlocking).toBe(false);
});

test.each([200, 401, 403])(
  "if the host requires its own sign-in (status %s), the client opens it, and then needs no password",
  async (status) => {
    const { app, device, entrance, server } = await start();
    const { messages, texts } = entrance;
    device.openHostSignIn = vi.fn();
    const gate = vi
      .spyOn(server, "answer")
      .mockImplementation(async () => new Response("<html>Who are you?</html>", { status }));
    await app.catalogue.userDashboards.load();
    await vi.advanceTimersByTimeAsync(5000);
    expect(messages.box?.title).toBe(texts.LOST_CONNECTION);
    await choose(messages, "reconnect");
    await choose(messages, "login");
    expect(messages.box?.message).toBe(texts.HOST_SIGN_IN_NEEDED);
    await choose(messages, "yes");
    expect(device.openHostSignIn).toHaveBeenCalledOnce();

    gate.mockRestore();
    const again = await openClient({ device, server });
    expect(again.client.entrance.session.isLoggedIn).toBe(true);
  },
);

test("after a start in offline mode, the client also offers the sign-in that its host requires", async () => {
  const { device, server } = await start();
  device.page.replace(null, "#offline");
  device.openHostSignIn = vi.fn();
  server.disconnect();
  const { entrance } = (await openClient({ device, server })).client;
  const { messages, texts } = entrance;
  const reconnected = entrance.guard.reconnect();
  await vi.advanceTimersByTimeAsync(0);
  await reconnected;
  await vi.advanceTimersByTimeAsync(0);
  await choose(messages, "login");
  expect(messages.box?.message).toBe(texts.HOST_SIGN_IN_NEEDED);
  await choose(messages, "no");
  expect(messages.box).toBeUndefined();
});

test("unfinished work is only discarded for the host's sign-in if the user agrees", async () => {
  const { app, device, entrance, server } = await start();
  const { messages, texts, mainPage } = entrance;
  device.openHostSignIn = vi.fn();
  await beginComment(app);
  server.disconnect();
  await vi.advanceTimersByTimeAsync(30_000);
  for (const [answer, times] of [
    ["keep", 0],
    ["discard", 1],
  ] as const) {
    mainPage.show("login");
    await vi.advanceTimersByTimeAsync(0);
    await choose(messages, "yes");
    expect(messages.box?.message).toBe(texts.DISCARD_CHANGES);
    await choose(messages, answer);
    expect(device.openHostSignIn).toHaveBeenCalledTimes(times);
  }
});

test("the message about a lost connection stays until the user answers or goes to the sign-in page", async () => {
  const { client, entrance, server } = await start();
  const { messages } = entrance;
  server.disconnect();
  await vi.advanceTimersByTimeAsync(UNTIL_ASKED_MS);
  expect(messages.box?.requiresAnswer).toBe(true);
  void messages.alert("", "Something else");
  expect(messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
  await client.links.openUrl("orvane://?id=5");
  expect(entrance.mainPage.active).toBe("login");
  expect(messages.box).toBeUndefined();
});

test("a late answer doesn't sign in a user who has gone to the sign-in page", async () => {
  const { entrance, server } = await start();
  server.delay("keepAlive", 5000);
  await vi.advanceTimersByTimeAsync(30_000);
  entrance.session.suspend();
  entrance.mainPage.show("login");
  await vi.advanceTimersByTimeAsync(5000);
  expect(entrance.session.isLoggedIn).toBe(false);
});

test("a request after the logout doesn't cause a sign-in", async () => {
  const { ask, count, entrance } = await start();
  entrance.session.logOut();
  await ask();
  await vi.advanceTimersByTimeAsync(0);
  expect(count("authentication/login")).toBe(0);
});

test("without stored credentials, the user signs in again, and the new session is kept alive", async () => {
  const { client, count, entrance, server } = await start();
  await entrance.credentials.clear();
  server.expireSessions();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(entrance.messages.box?.title).toBe(entrance.texts.LOST_CONNECTION);
  await choose(entrance.messages, "login");
  expect(entrance.mainPage.active).toBe("login");
  Object.assign(client.login, { userName: "demo", password: "demo" });
  await client.login.signIn();
  server.forgetRequests();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(count("keepAlive")).toBeGreaterThan(0);
});

test("an answer that arrives after the logout is dropped", async () => {
  const { ask, entrance, server } = await start();
  server.delay("user", 1000);
  const answer = ask();
  entrance.session.logOut();
  await vi.advanceTimersByTimeAsync(1000);
  expect(await answer).toMatchObject({ ok: false, reason: "session", message: "" });
});

test("after a logout, the next start doesn't sign in automatically", async () => {
  const { device, entrance, server } = await start();
  entrance.session.logOut();
  expect(entrance.mainPage.active).toBe("login");
  const { client } = await openClient({ device, server });
  expect(client.entrance.mainPage.active).toBe("login");
});
