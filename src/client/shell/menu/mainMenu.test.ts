import { expect, test } from "vitest";
import { openClient, startClient } from "../../../../tests/startClient.ts";
import type { App } from "../../app/App.ts";
import { listMenuEntries } from "./mainMenu.ts";

const idsOf = (app: App) => listMenuEntries(app).map(({ id }) => id);

test("the menu contains only what the user can open", async () => {
  const { app, server } = await startClient();
  expect(idsOf(app)).toEqual([
    "homeTab",
    "dashboardsTab",
    "exploreMode",
    "favoritesTab",
    "notificationTab",
    "settingsTab",
    "offlineTab",
    "helpPage",
  ]);
  app.features.setFlags({}, undefined);
  expect(idsOf(app)).not.toContain("exploreMode");
  expect(idsOf(app)).not.toContain("notificationTab");

  server.disconnect();
  app.session.suspend();
  expect(idsOf(app)).toEqual(["login", "offlineTab", "helpPage"]);
  app.mainPage.goOffline();
  await expect.poll(() => app.pages.tab).toBe("offlineTab");
  expect(idsOf(app)).toEqual(["login", "reconnect", "offlineTab"]);
});

test("without an earlier sign-in, the menu doesn't offer to reconnect", async () => {
  const { client } = await openClient();
  client.login.openOfflineMode();
  await expect.poll(() => client.app?.pages.tab).toBe("offlineTab");
  if (client.app) expect(idsOf(client.app)).toEqual(["login", "offlineTab"]);
});

test("after a logout, the menu doesn't offer to reconnect, because that would sign in the previous user", async () => {
  const { client } = await startClient();
  client.entrance.session.logOut();
  client.login.openOfflineMode();
  await expect.poll(() => client.app?.pages.tab).toBe("offlineTab");
  if (client.app) expect(idsOf(client.app)).toEqual(["login", "offlineTab"]);
});

test("signing in from the offline page ends offline mode", async () => {
  const { app, client } = await startClient();
  await client.entrance.guard.checkSession();
  app.session.suspend();
  app.mainPage.goOffline();
  await client.appOpened;
  listMenuEntries(app)
    .find(({ id }) => id === "login")
    ?.open();
  client.login.password = "demo";
  await client.login.signIn();
  await client.appOpened;
  expect(app.pages.tab).toBe("homeTab");
  expect(app.mainPage.isOfflineMode).toBe(false);
});

test("after a start without a connection, the user can reconnect, and all pages load", async () => {
  const { device, server } = await startClient();
  server.disconnect();
  const { client } = await openClient({ device, server });
  client.login.openOfflineMode();
  await expect.poll(() => client.app?.pages.tab).toBe("offlineTab");
  server.reconnect();
  await client.entrance.guard.reconnect();
  await client.appOpened;
  expect(client.entrance.server.status).toBe("ready");
  expect(client.app?.pages.tab).toBe("offlineTab");
  client.app?.routes.go("home");
  await expect.poll(() => client.app?.catalogue.userDashboards.status).toBe("ready");

  client.entrance.session.logOut();
  client.login.openOfflineMode();
  await expect.poll(() => client.app?.pages.tab).toBe("offlineTab");
  // The browser's back button must not leave the client.
  device.page.back();
  expect(client.entrance.mainPage.active).toBe("login");
});

test("opening another page than the offline page ends offline mode", async () => {
  const { app } = await startClient();
  app.routes.go("offline");
  expect(app.mainPage.isOfflineMode).toBe(true);
  app.routes.go("home");
  expect(idsOf(app)).toContain("helpPage");
});

test.each([
  [0, undefined],
  [99, "99"],
  [150, "99+"],
])("with %i unread alerts, the badge shows %s", async (count, badge) => {
  const { app } = await startClient();
  app.alerts.unreadCount = count;
  expect(listMenuEntries(app).find(({ id }) => id === "notificationTab")?.badge).toBe(badge);
});
