import { expect, test } from "vitest";
import { startClient } from "../../../../tests/startClient.ts";
import type { App } from "../../app/App.ts";
import { waitForAnswers } from "../../dashboard/dashboardFixture.ts";

const HISTORY = "api/notifications/searches/histories/demo";
const MARK_READ = "api/notifications/markasread";

/** Takes a local time, as the list shows it. */
const at = (day: number, hour: number, minute = 0) =>
  new Date(2026, 11, day, hour, minute).toISOString();

const SENT = [
  { id: 1, subjectText: "Sold out", message: "Tea", sentOn: at(22, 0, 1), isRead: false },
  { id: "2", subjectText: "Late", message: "SOLD more", sentOn: at(21, 23, 59), isRead: false },
  { id: "3", subjectText: "Late", message: null, sentOn: at(22, 15, 7), isRead: true },
  { id: "4", subjectText: 5, message: "Sold", sentOn: "soon" },
  "no notification",
];

/** Opens the page with the notifications. If `sent` is given, the server sends it instead of its own. */
async function openHistory(sent?: unknown) {
  const { app, ...rest } = await startClient();
  await expect.poll(() => rest.server.requestsFor("api/alerts/events").length).toBe(1);
  const load = async () => {
    if (sent) rest.server.fail(HISTORY, { status: 200, body: sent });
    app.routes.go("alerts");
    await expect.poll(() => app.alerts.history.isLoading).toBe(false);
  };
  await load();
  return { ...rest, app, load, history: app.alerts.history };
}

const answer = async (app: App, id: string) => {
  await expect.poll(() => app.messages.box).toBeDefined();
  app.messages.closeBox(id);
};

test("lists the notifications of the last year by day, the newest first", async () => {
  const { device, history, server } = await openHistory(SENT);
  expect(server.requestsFor(HISTORY)[0]?.json).toMatchObject({ pluginName: "widgetAlert" });
  expect(device.push.permissionRequests).toBe(1);
  const days = history.days.map(({ title, notifications }) => [
    title,
    ...notifications.map(({ id }) => id),
  ]);
  expect(days).toEqual([
    ["Tue Dec 22 2026", "3", "1"],
    ["Mon Dec 21 2026", "2"],
    ["", "4"],
  ]);
});

test("adds new notifications to the list, and shows an error only if the user opens the page", async () => {
  const { app, device, history, load, server } = await openHistory();
  const { notifications } = history;
  server.runAlertJobs();
  await expect.poll(() => history.notifications.length).toBe(notifications.length + 2);
  expect(history.visibleNotifications.slice(2)).toEqual(notifications);
  server.fail(HISTORY, { status: 500, times: 2 });
  await history.refreshIfOpen();
  expect(history.notifications).toHaveLength(notifications.length + 2);
  expect(app.messages.box).toBeUndefined();
  await load();
  expect([history.failure, history.notifications]).toEqual([app.messages.box?.message, []]);
  expect(app.messages.box).toBeDefined();
  expect(device.push.notices).toHaveLength(2);
});

test("an expired session is renewed, and the list loads without an error message", async () => {
  const { app, history, server } = await openHistory();
  app.routes.go("home");
  history.notifications = [];
  server.expireSessions();
  app.routes.go("alerts");
  await expect.poll(() => history.notifications).not.toEqual([]);
  expect(app.messages.box).toBeUndefined();
});

test("shows an error if the first request was replaced and the second one fails", async () => {
  const { app, history, server } = await openHistory();
  app.routes.go("home");
  history.notifications = [];
  server.fail(HISTORY, { status: 500, times: 2 });
  app.routes.go("alerts");
  await history.refreshIfOpen();
  expect(history.failure).not.toBe("");
});

test("a search also applies to the unread notifications, and stays when the page is opened again", async () => {
  const { app, history, load } = await openHistory(SENT);
  const shownIds = () => history.visibleNotifications.map(({ id }) => id);
  const search = (text: string) => {
    history.openSearchField();
    history.searchField.setText(text);
    history.searchField.startSearch();
  };
  search("sold");
  expect(shownIds()).toEqual(["1", "2", "4"]);
  search("tue dec");
  expect(shownIds()).toEqual(["3", "1"]);
  search("3:07 pm");
  expect(shownIds()).toEqual(["3"]);
  search("late");
  history.setUnreadOnly(true);
  expect(shownIds()).toEqual(["2"]);
  app.routes.go("home");
  await load();
  expect(shownIds()).toEqual(["2"]);
  search("");
  expect(shownIds()).toEqual(["1", "2", "4"]);
});

test("the back button ends a search only if the page is open and not covered by a mask", async () => {
  const { app, device, history } = await openHistory(SENT);
  history.openSearchField();
  history.search("late");
  const endWait = app.mask.show();
  device.page.back();
  await waitForAnswers();
  expect(history.visibleNotifications).toHaveLength(2);
  endWait();
  app.routes.go("favorites");
  device.page.back();
  await expect.poll(() => app.pages.shown).toBe("alertHistoryCard");
  expect(history.visibleNotifications).toHaveLength(2);
  device.page.back();
  await expect.poll(() => history.visibleNotifications).toHaveLength(4);
  expect(app.pages.shown).toBe("alertHistoryCard");
});

test("notifications are marked even if the user closes the mask", async () => {
  const { app, history, server } = await openHistory();
  const { unreadCount } = app.alerts;
  const [unread] = history.notifications.filter(({ isRead }) => !isRead);
  if (unread) history.toggleSelected(unread);
  server.delay(MARK_READ, 60_000, 1);
  const marking = history.markSelected(true);
  await expect.poll(() => server.requestsFor(MARK_READ)).toHaveLength(1);
  app.mask.cancel?.();
  await marking;
  await expect.poll(() => app.alerts.unreadCount).toBe(unreadCount - 1);
  expect(history.notifications.find(({ id }) => id === unread?.id)?.isRead).toBe(true);
});

test("reverts the notifications that the server refuses to mark, and updates the badge", async () => {
  const { app, history, server } = await openHistory();
  const unread = history.notifications.filter(({ isRead }) => !isRead);
  const [first, ...others] = unread;
  expect(unread.length).toBeGreaterThan(2);
  for (const notification of unread) history.toggleSelected(notification);
  server.fail(MARK_READ, {
    status: 200,
    body: unread.map(({ id }) =>
      id === first?.id ? { id, ErrorMessage: "" } : { id, errorMessage: null },
    ),
  });
  const marked = history.markSelected(true);
  expect(history.selectedNotifications.every(({ isRead }) => isRead)).toBe(true);
  await marked;
  expect(app.messages.box?.message).toBe("Failed to mark one or more notifications as read.");
  expect(history.notifications.filter(({ isRead }) => !isRead)).toEqual([first]);
  expect(history.selectedNotifications).toHaveLength(unread.length);
  expect(app.alerts.unreadCount).toBe(1);
  const sent = server.requestsFor(MARK_READ)[0]?.json;
  expect(sent).toEqual([first, ...others].map((each) => ({ id: each?.id, isRead: false })));
});

test("reverts all notifications if the request to mark them fails", async () => {
  const { app, history, server } = await openHistory(SENT);
  const before = history.notifications;
  for (const notification of before) history.toggleSelected(notification);
  server.fail(MARK_READ, { status: 500 });
  await history.markSelected(true);
  expect(app.messages.box?.message).toBe("Failed to mark one or more notifications as read.");
  expect(history.notifications.map(({ isRead }) => isRead === true)).toEqual(
    before.map(({ isRead }) => isRead === true),
  );
});

test("an answer from before two notifications were marked is updated, and not requested again", async () => {
  const { history, server } = await openHistory();
  const [first, second] = history.notifications.filter(({ isRead }) => !isRead);
  server.delay(HISTORY, 100, 1);
  const listing = history.refreshIfOpen();
  for (const each of [first, second]) {
    if (each) history.toggleSelected(each);
    await history.markSelected(true);
  }
  await listing;
  const isRead = (id: string | undefined) =>
    history.notifications.find((each) => each.id === id)?.isRead;
  expect([isRead(first?.id), isRead(second?.id)]).toEqual([true, true]);
  expect(server.requestsFor(HISTORY)).toHaveLength(2);
});

test("an answer from before a notification was marked doesn't revert it", async () => {
  const { history, server } = await openHistory(SENT);
  const readSecond = () => history.notifications.find(({ id }) => id === "2");
  const second = readSecond();
  if (second) history.toggleSelected(second);
  server.fail(MARK_READ, { status: 200, body: [{ id: "2" }] });
  server.delay(MARK_READ, 100, 1);
  const marking = history.markSelected(true);
  server.fail(HISTORY, { status: 200, body: SENT });
  await history.refreshIfOpen();
  expect(readSecond()?.isRead).toBe(false);
  server.fail(HISTORY, { status: 200, body: [{ id: "2", isRead: true }] });
  await marking;
  expect(readSecond()?.isRead).toBe(true);
});

test("marking notifications while the list is loading keeps the list if the server then fails", async () => {
  const { history, server } = await openHistory(SENT);
  server.delay(HISTORY, 20);
  void history.refreshIfOpen();
  server.fail(HISTORY, { status: 500, times: 2 });
  const [first] = history.visibleNotifications;
  if (first) history.toggleSelected(first);
  await history.markSelected(true);
  await expect.poll(() => history.isLoading).toBe(false);
  expect([history.visibleNotifications.length, history.failure]).toEqual([4, ""]);
});

test("marks all notifications that match the search and the filter, after the answer Yes", async () => {
  const { app, history, server } = await openHistory();
  const all = history.notifications;
  const [unread] = all.filter(({ isRead }) => !isRead);
  history.setUnreadOnly(true);
  history.openSearchField();
  history.search(unread?.subjectText ?? "");
  const shown = history.visibleNotifications.map(({ id }) => id);
  expect(shown.length).toBeGreaterThan(0);
  expect(shown.length).toBeLessThan(all.filter(({ isRead }) => !isRead).length);

  const refused = history.markAllVisible(true);
  await answer(app, "no");
  await refused;
  expect(server.requestsFor(MARK_READ)).toEqual([]);

  const marked = history.markAllVisible(true);
  await answer(app, "yes");
  await marked;
  const sent = server.requestsFor(MARK_READ)[0]?.json as { id: string }[];
  expect(sent.map(({ id }) => id)).toEqual(shown);
  const count = app.alerts.unreadCount;
  await app.alerts.loadUnreadCount();
  expect(app.alerts.unreadCount).toBe(count);
});

test("a tap opens a notification, or selects it while others are selected", async () => {
  const { app, history } = await openHistory();
  const [first, second] = history.notifications;
  if (!first || !second) throw new Error("There are no notifications.");
  history.toggleSelected(first);
  history.openOrSelect(second);
  expect(history.selectedNotifications).toEqual([first, second]);
  history.openOrSelect(first);
  history.openOrSelect(second);
  expect(history.selectedNotifications).toEqual([]);
  history.toggleSelected(first);
  app.routes.go("home");
  expect(history.selectedNotifications).toEqual([]);

  app.routes.go("alerts");
  history.openOrSelect(first);
  await expect.poll(() => app.dashboards.current?.layout.pageFillingWidgets.length).toBe(1);
  const { current } = app.dashboards;
  expect(current?.layout.pageFillingWidgets[0]?.id).toBe(current?.widgetAlert?.id);
  expect(current?.widgetAlert).toMatchObject({ subject: first.subjectText });
  await expect
    .poll(() => history.notifications.find(({ id }) => id === first.id)?.isRead)
    .toBe(true);
});

test("a deleted alert shows error messages and can't be changed", async () => {
  const { app, history, server } = await openHistory();
  const [first] = history.notifications;
  if (!first) throw new Error("There are no notifications.");
  history.toggleSelected(first);
  await history.showAlertDetails();
  expect(history.details?.createdOn).toEqual(new Date("2026-03-02T08:30:00Z"));
  server.deleteAlertJob(String(history.details?.jobName));
  history.closeAlertDetails();
  await history.showAlertDetails();
  expect(history.details).toBeUndefined();
  server.delay("api/notifications/unsubscribe", 50, 1);
  const left = history.unsubscribeFromSelected();
  await answer(app, "yes");
  // If the user cancels, the request continues, and they get its result.
  await expect.poll(() => app.mask.isBlocking).toBe(true);
  app.mask.cancel?.();
  await left;
  expect(app.messages.box?.message).toContain("Failed to unsubscribe");
  history.clearSelection();
  history.openOrSelect(first);
  await expect
    .poll(() => app.messages.box?.message)
    .toBe("An error occurred opening the selected notification");
  expect(app.pages.shown).toBe("alertHistoryCard");
});

test("doesn't show details that arrive after the user has left the page", async () => {
  const { app, history, server } = await openHistory();
  const [first] = history.notifications;
  if (!first) throw new Error("There are no notifications.");
  history.toggleSelected(first);
  server.delay(`api/jobs/${first.jobDetailId}`, 50);
  const shown = history.showAlertDetails();
  app.routes.go("home");
  await shown;
  expect(history.details).toBeUndefined();
});

test("after unsubscribing, the user gets no new notifications of an alert, but keeps the old ones", async () => {
  const { app, device, history, server } = await openHistory();
  const { notifications } = history;
  const [first] = notifications;
  if (!first) throw new Error("There are no notifications.");
  history.toggleSelected(first);
  const left = history.unsubscribeFromSelected();
  await answer(app, "yes");
  await left;
  expect(history.notifications).toEqual(notifications);
  server.runAlertJobs();
  await expect.poll(() => device.push.notices.length).toBe(1);
  expect(device.push.notices[0]?.title).not.toBe(first.subjectText);
});

test("a list whose session was lost loads in the next session", async () => {
  const { app, history, server } = await openHistory();
  app.routes.go("home");
  history.notifications = [];
  server.expireSessions();
  app.routes.go("alerts");
  await expect.poll(() => history.notifications.length).toBeGreaterThan(0);
  expect(history.failure).toBe("");
});

test("notifications are marked although the session has expired", async () => {
  const { app, history, server } = await openHistory();
  server.expireSessions();
  const marking = history.markAllVisible(true);
  await answer(app, "yes");
  await marking;
  expect(app.messages.box).toBeUndefined();
  await history.loadOrShowError();
  expect(history.notifications.filter(({ isRead }) => !isRead)).toEqual([]);
});

test("notifications that arrive while the user is asked about marking all stay unread", async () => {
  const { app, history, server } = await openHistory();
  const marking = history.markAllVisible(true);
  const { length } = history.notifications;
  server.runAlertJobs();
  await expect.poll(() => history.notifications.length).toBe(length + 2);
  await answer(app, "yes");
  await marking;
  expect(history.notifications.filter(({ isRead }) => !isRead)).toHaveLength(2);
});
