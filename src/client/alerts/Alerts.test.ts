import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { openClient, SERVER_URL, startClient } from "../../../tests/startClient.ts";

const COUNT = "api/notifications/demo/count";

beforeEach(() => void vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] }));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test.each([
  [30, 60],
  [120, 120],
  [-5, 60],
  [0, 1800],
])(
  "if the server sends an interval of %s seconds, the client requests the count every %i",
  async (configuredSeconds, expected) => {
    const { app, server } = await startClient();
    const { response } = app.session;
    if (!response) throw new Error("Nobody has signed in.");
    app.session.response = {
      ...response,
      serverConfig: { alerts: { unreadCountPollingIntervalSeconds: configuredSeconds } },
    };
    const countRequests = () => server.requestsFor(COUNT).length;
    await expect.poll(countRequests).toBe(1);
    app.alerts.startReceiving();
    await expect.poll(countRequests).toBe(2);
    const before = countRequests();
    vi.advanceTimersByTime(expected * 1000 - 1000);
    await app.connection.requestData({ resource: "home" });
    expect(countRequests()).toBe(before);
    vi.advanceTimersByTime(1000);
    await expect.poll(countRequests).toBe(before + 1);
  },
);

test("requests the count once a minute, also after a second sign-in, and never after a logout", async () => {
  const { client, server } = await startClient();
  const { login, entrance } = client;
  // Each sign-in also requests the count at once.
  await expect.poll(() => server.requestsFor(COUNT).length).toBe(1);
  const askedInAMinute = async () => {
    await expect.poll(() => server.requestsFor(COUNT).length).toBe(2);
    server.forgetRequests();
    vi.advanceTimersByTime(60_000);
    await client.entrance.connection.requestData({ resource: "home" });
    return server.requestsFor(COUNT).length;
  };
  entrance.session.suspend();
  login.password = "demo";
  await login.signIn();
  await client.appOpened;
  expect(await askedInAMinute()).toBe(1);

  entrance.session.logOut();
  server.forgetRequests();
  vi.advanceTimersByTime(600_000);
  expect(server.requests).toEqual([]);
});

test("requests nothing from a server that doesn't support alerts", async () => {
  const { app, device, server } = await startClient({ dataSet: DATA_SET.older });
  vi.advanceTimersByTime(3_600_000);
  const apiRequests = server.requests.filter(({ path }) => path.startsWith("api/"));
  expect(apiRequests).toEqual([]);
  expect(app.alerts.badgeText).toBeUndefined();
  server.runAlertJobs();
  expect(device.push.notices).toEqual([]);
});

test("the badge shows the server's count, and ignores invalid answers", async () => {
  const { app, server } = await startClient();
  await expect.poll(() => app.alerts.unreadCount).toBeGreaterThan(0);
  const { unreadCount } = app.alerts;
  const [request] = server.requestsFor(COUNT);
  expect(request?.json).toEqual({
    pluginName: "widgetAlert",
    start: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/),
    dataSetId: "sample",
    auxiliaryDataSearch: { isRead: false },
  });
  for (const body of ['"many"', "<p>Sign in</p>", "{}"]) {
    server.fail(COUNT, { status: 200, body });
    await app.alerts.loadUnreadCount();
    expect(app.alerts.unreadCount).toBe(unreadCount);
  }
  server.fail(COUNT, { status: 200, body: "" });
  await app.alerts.loadUnreadCount();
  expect(app.alerts.badgeText).toBeUndefined();
});

test("if the server can't send alerts to browsers, the badge and the open list are polled", async () => {
  const hash = "#alerts";
  const { app, device, server } = await startClient({ dataSet: DATA_SET.strict, hash });
  const { history } = app.alerts;
  const listUnread = () => history.notifications.filter(({ isRead }) => !isRead);
  await expect.poll(() => listUnread().length).toBeGreaterThan(0);
  const before = listUnread().length;
  expect(server.requestsFor("api/alerts/registration")).toHaveLength(1);
  server.runAlertJobs();
  vi.advanceTimersByTime(30 * 60_000);
  await expect.poll(() => app.alerts.unreadCount).toBe(before + 2);
  await expect.poll(() => listUnread().length).toBe(before + 2);
  expect([device.push.notices, server.refusals]).toEqual([[], []]);
});

test("registers the device, and shows each alert once, also after a second sign-in", async () => {
  const { client, device, server } = await startClient();
  const registered = () => server.requestsFor("api/alerts/registration");
  const listening = () => server.requestsFor("api/alerts/events").length;
  await expect.poll(listening).toBe(1);
  expect(registered()[0]?.json).toEqual({
    userName: "demo",
    platform: "Android",
    model: "Test Phone",
    serial: "S-1",
    token: "token",
  });
  client.entrance.session.logOut();
  client.login.password = "demo";
  await client.login.signIn();
  await client.appOpened;
  await expect.poll(listening).toBe(2);
  const app = client.app;
  if (!app) throw new Error("The user is not signed in.");
  await expect.poll(() => app.alerts.unreadCount).toBeGreaterThan(0);
  const { unreadCount } = app.alerts;

  server.runAlertJobs();
  await expect.poll(() => device.push.notices.length).toBe(2);
  expect(app.alerts.unreadCount).toBe(unreadCount + 2);
  // No page opens automatically.
  expect(app.pages.shown).toBe("homeTab");

  const [notice] = device.push.notices;
  device.page.push(null, notice?.hash ?? "");
  device.page.moved.fireEvent("moved");
  await expect.poll(() => app.dashboards.current?.widgetAlert).toBeDefined();
  expect(app.dashboards.current?.widgetAlert?.subject).toBe(notice?.title);
  expect(server.requestsFor("dashboard/update")).toHaveLength(1);
  await expect.poll(() => app.alerts.unreadCount).toBe(unreadCount + 1);

  app.pages.goBack();
  await expect.poll(() => app.pages.shown).toBe("alertHistoryCard");
  client.entrance.session.logOut();
  expect(device.push.notices).toEqual([]);
});

test("an alert that is tapped while no user is signed in opens after the sign-in", async () => {
  const first = await startClient();
  await expect.poll(() => first.server.requestsFor("api/alerts/events").length).toBe(1);
  first.server.runAlertJobs();
  await expect.poll(() => first.device.push.notices.length).toBe(2);
  const hash = first.device.push.notices[0]?.hash ?? "";

  const { device, server } = first;
  device.page.replace(null, hash);
  first.client.entrance.user.rememberMe = false;
  await first.client.entrance.userStore.save();
  const { client } = await openClient({ device, server });
  client.login.userName = "demo";
  client.login.password = "demo";
  await client.login.signIn();
  await client.appOpened;
  await expect.poll(() => client.app?.dashboards.current?.widgetAlert).toBeDefined();
});

test("an alert opens although the session has expired", async () => {
  const { app, device, server } = await startClient();
  await expect.poll(() => server.requestsFor("api/alerts/events").length).toBe(1);
  server.runAlertJobs();
  await expect.poll(() => device.push.notices.length).toBe(2);
  server.expireSessions();
  app.routes.go(device.push.notices[0]?.hash.slice(1) ?? "");
  await expect.poll(() => app.dashboards.current?.widgetAlert).toBeDefined();
});

test("counts alerts that were sent while the connection was lost, even if the clock was set back", async () => {
  const { app, server } = await startClient();
  await expect.poll(() => server.requestsFor("api/alerts/events").length).toBe(1);
  await expect.poll(() => app.alerts.unreadCount).toBeGreaterThan(0);
  const { unreadCount } = app.alerts;
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"], shouldAdvanceTime: true });
  vi.setSystemTime(Date.now() - 3_600_000);
  server.disconnect();
  server.runAlertJobs();
  // The client must notice first that the connection is lost.
  await vi.advanceTimersByTimeAsync(10);
  server.reconnect();
  await vi.advanceTimersByTimeAsync(46_000);
  await vi.waitFor(() => expect(app.alerts.unreadCount).toBe(unreadCount + 2));
});

test.each([503, 500, 200])(
  "after a restart of the server, clients reconnect one by one, also after a page with status %i",
  async (status) => {
    const { server } = await startClient();
    await startClient({ server });
    const count = (operation: string) => server.requestsFor(`api/alerts/${operation}`).length;
    await expect.poll(() => count("events")).toBe(2);
    vi.spyOn(Math, "random").mockReturnValueOnce(0.1).mockReturnValueOnce(0.8).mockReturnValue(0);
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
    server.forgetRequests();
    server.fail("api/alerts/registration", { status, body: "<h1>Starting</h1>" });
    server.disconnect();
    await vi.advanceTimersByTimeAsync(10);
    server.reconnect();
    await vi.advanceTimersByTimeAsync(25_000);
    expect(count("registration")).toBe(1);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(count("events")).toBe(2);
  },
);

test.each(["online", "resume"] as const)(
  "after a long time without a connection, the client receives alerts again at once (%s)",
  async (event) => {
    const { device, server } = await startClient();
    const listeners = () => server.requestsFor("api/alerts/events").length;
    await expect.poll(listeners).toBe(1);
    device.lifecycle.fireEvent("pause");
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
    vi.spyOn(Math, "random").mockReturnValue(0.9);
    server.disconnect();
    await vi.advanceTimersByTimeAsync(10 * 60_000);
    server.reconnect();
    device.lifecycle.fireEvent(event);
    await vi.advanceTimersByTimeAsync(1000);
    expect(listeners()).toBe(2);
  },
);

test("resuming the client updates the badge if alerts were read on another device", async () => {
  const { device, server, app } = await startClient();
  const { app: other } = await startClient({ server });
  await expect.poll(() => app.alerts.unreadCount).toBeGreaterThan(0);
  const { history } = other.alerts;
  await history.loadOrShowError();
  await history.markAsRead(history.notifications[0] ?? { id: "" });
  const { unreadCount } = app.alerts;
  device.lifecycle.fireEvent("resume");
  await expect.poll(() => app.alerts.unreadCount).toBe(unreadCount - 1);
});

test("an alert that isn't in the user's list opens with its subject and message", async () => {
  const { app, server } = await startClient();
  server.fail("api/jobs/history/*/*", {
    status: 200,
    body: {
      auxiliaryJobHistoryDetail: {
        dashboardUrl: `${SERVER_URL}/viewer?dashboard=Sales%20Overview`,
      },
      auxiliaryNotificationHistoryDetail: { subjectText: "Sales", message: "Below 10" },
    },
  });
  app.alerts.openFromRoute("run");
  await expect.poll(() => app.dashboards.current?.widgetAlert).toBeDefined();
  expect(app.dashboards.current?.widgetAlert).toMatchObject({
    subject: "Sales",
    message: "Below 10",
  });
  expect(server.requestsFor("api/notifications/markasread")).toEqual([]);
});

test("an error while marking the alert doesn't close the question whether to open another server", async () => {
  const { app, server } = await startClient();
  const { messages, texts } = app;
  server.fail("api/jobs/history/*/*", {
    status: 200,
    body: {
      auxiliaryJobHistoryDetail: { dashboardUrl: "https://other.test/viewer?dashboard=Sales" },
      auxiliaryNotificationHistoryDetail: { id: "1" },
    },
  });
  server.fail("api/notifications/markasread", { status: 500 });
  app.alerts.openFromRoute("run");
  await expect.poll(() => messages.box?.message).toContain("https://other.test");
  await expect.poll(() => server.requestsFor(COUNT).length).toBeGreaterThan(1);
  expect(messages.box?.message).toContain("https://other.test");
  messages.closeBox("cancel");
  await expect.poll(() => messages.box?.message).toBe(texts.MARK_NOTIFICATION_READ_ERROR);
});
