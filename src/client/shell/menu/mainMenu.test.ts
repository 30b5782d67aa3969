import { expect, test } from "vitest";
import { openClient, startClient } from "../../../../tests/startClient.ts";
import type { App } from "../../app/App.ts";
import { mainMenu } from "./mainMenu.ts";

const idsOf = (app: App) => mainMenu(app).map(({ id }) => id);

test("the menu offers what the user can do", async () => {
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
  app.features.setFeatureMap({}, undefined);
  expect(idsOf(app)).not.toContain("exploreMode");
  expect(idsOf(app)).not.toContain("notificationTab");

  server.goDark();
  await app.session.logout({ isFromUser: false });
  expect(idsOf(app)).toEqual(["login", "offlineTab", "helpPage"]);
  app.mainPage.goOffline();
  await expect.poll(() => app.pages.tab).toBe("offlineTab");
  expect(idsOf(app)).toEqual(["login", "reconnect", "offlineTab"]);
});

test("who never signed in has nothing to reconnect to", async () => {
  const { client } = await openClient();
  client.login.offlineButtonTapped();
  await expect.poll(() => client.app?.pages.tab).toBe("offlineTab");
  if (client.app) expect(idsOf(client.app)).toEqual(["login", "offlineTab"]);
});

test("who has logged out is not signed in again by the next one", async () => {
  const { client } = await startClient();
  client.entrance.session.logout({ isFromUser: true });
  client.login.offlineButtonTapped();
  await expect.poll(() => client.app?.pages.tab).toBe("offlineTab");
  if (client.app) expect(idsOf(client.app)).toEqual(["login", "offlineTab"]);
});

test("who signs in from the offline page is online", async () => {
  const { app, client } = await startClient();
  await client.entrance.guard.checkSession();
  app.session.logout({ isFromUser: false });
  app.mainPage.goOffline();
  await client.appOpened;
  mainMenu(app)
    .find(({ id }) => id === "login")
    ?.open();
  client.login.password = "demo";
  await client.login.loginButtonTapped();
  await client.appOpened;
  expect(app.pages.tab).toBe("homeTab");
  expect(app.mainPage.isOfflineMode).toBe(false);
});

test("who started without a line can reconnect, and finds all pages filled", async () => {
  const { device, server } = await startClient();
  server.goDark();
  const { client } = await openClient({ device, server });
  client.login.offlineButtonTapped();
  await expect.poll(() => client.app?.pages.tab).toBe("offlineTab");
  server.goLight();
  await client.entrance.guard.reconnect();
  await client.appOpened;
  expect(client.entrance.server.status).toBe("ready");
  expect(client.app?.pages.tab).toBe("offlineTab");
  client.app?.routes.go("home");
  await expect.poll(() => client.app?.catalogue.userDashboards.status).toBe("ready");

  client.entrance.session.logout({ isFromUser: true });
  client.login.offlineButtonTapped();
  await expect.poll(() => client.app?.pages.tab).toBe("offlineTab");
  // The browser's back button must not leave the client.
  device.page.back();
  expect(client.entrance.mainPage.active).toBe("login");
});

test("after the offline page the client is online again", async () => {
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
])("%i unread alerts make the badge %s", async (count, badge) => {
  const { app } = await startClient();
  app.alerts.unreadCount = count;
  expect(mainMenu(app).find(({ id }) => id === "notificationTab")?.badge).toBe(badge);
});
