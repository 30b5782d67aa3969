import { expect, test } from "vitest";
import { openClient } from "../../../tests/startClient.ts";
import { FakeDevice } from "../device/FakeDevice.ts";
import { IDS, startOffline } from "./offlineFixture.ts";

test("a copy opens without a server and a sign-in, as it was left", async () => {
  const { app, device, open, save, server } = await startOffline();
  const dashboard = await open();
  dashboard.parameters.updateWidgetParameter(dashboard.widgets[0]?.id ?? 0, "gridPageSize", 77);
  await save(dashboard, "Cellar", "Mine");
  const { colorPalettes, features, filterSummary, seriesColors, title } = dashboard;
  const flags = { ...features.flags };
  app.close();
  server.goDark();

  const later = device.openTab();
  const { client } = await openClient({ device: later, server });
  client.login.offlineButtonTapped();
  await client.entered;
  const { offline, dashboards } = client.app ?? {};
  await expect.poll(() => offline?.saved.entries).toHaveLength(1);
  const [entry] = offline?.saved.entries ?? [];
  expect(entry).toMatchObject({ name: "Mine", image: expect.stringMatching(/^data:image/) });
  server.forgetRequests();
  if (entry) offline?.saved.tap(entry);
  await expect.poll(() => dashboards?.current?.title).toBe(title);
  const copy = dashboards?.current;
  expect(copy?.features.flags).toEqual(flags);
  expect(copy).toMatchObject({ colorPalettes, filterSummary, seriesColors, isOffline: true });
  expect(copy?.parameters.toList()[0]).toMatchObject({ gridPageSize: 77 });
  const kept = copy?.widgets.filter(({ properties }) => properties?.mode !== "other") ?? [];
  expect(kept.map(({ chart, swapGrid }) => [chart, swapGrid].every(Boolean))).toEqual(
    kept.map(() => true),
  );
  expect(server.requests).toEqual([]);
});

test("a reload without a line shows the same copy again", async () => {
  const { app, device, look, open, save, server } = await startOffline();
  await save(await open(), "Cellar", "Mine");
  const saved = await look();
  for (const entry of saved.entries) saved.tap(entry);
  await expect.poll(() => app.dashboards.current?.isOffline).toBe(true);
  const { hash, state } = device.page;
  app.close();
  server.goDark();

  const reloaded = device.openTab();
  reloaded.page.replace(state, hash);
  const { client } = await openClient({ device: reloaded, server });
  await client.entered;
  await expect.poll(() => client.app?.dashboards.current?.isOffline).toBe(true);
  expect([client.entrance.viewport.active, reloaded.page.hash]).toEqual(["home", hash]);
});

test("who knows the address of a copy that is gone learns so", async () => {
  const { app } = await startOffline();
  app.routes.go("offline-dashboard/gone");
  await expect.poll(() => app.pages.shown).toBe("failedPage");
  expect(app.pages.failure.message).toBe(app.texts.KMAN_DASHBOARD_NOT_FOUND);
});

test("a copy of one dashboard does not touch the open one", async () => {
  const { app, open, save } = await startOffline();
  await save(await open(IDS.overview), "Cellar", "Mine");
  app.routes.go("offline");
  expect(app.dashboards.current).toBeUndefined();
  await open(IDS.quarter);
  expect(app.dashboards.current?.features).toBe(app.features);
});

test("a device that keeps nothing shows no folders, and does not fail", async () => {
  const device = new FakeDevice(async () => Response.error());
  device.store.getItem = () => Promise.reject(new Error("Closed"));
  const { client } = await openClient({ device });
  client.login.offlineButtonTapped();
  await expect.poll(() => client.app?.offline.saved.isLoaded).toBe(true);
  expect(client.app?.offline.saved.folders).toEqual([]);
});
