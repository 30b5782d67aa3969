import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { openClient, SERVER_URL } from "../../../../tests/startClient.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import { format } from "../../../shared/text/texts.ts";
import type { App } from "../../app/App.ts";
import { waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { listMenuEntries } from "../../shell/menu/mainMenu.ts";
import { IDS, namesIn, startOffline } from "../offlineFixture.ts";
import { OfflineStore } from "../store/OfflineStore.ts";
import { NEW_FOLDER } from "./MovePopup.ts";
import { shortenFolderName } from "./shortenFolderName.ts";

async function startFilled() {
  const started = await startOffline();
  const { open, save } = started;
  for (const name of ["One", "Two"]) await save(await open(IDS.overview), "Cellar", name);
  await save(await open(IDS.quarter), "Cellar", "Three");
  await save(await open(IDS.quarter), "Attic", "Two");
  return started;
}

test("moves the selected dashboards, except one whose name is taken in the other folder", async () => {
  const { app, look } = await startFilled();
  const saved = await look("Cellar");
  saved.startSelecting("move");
  for (const entry of saved.entries.slice(0, 2)) saved.openOrSelect(entry);
  await saved.runTaskOnSelection();
  await saved.movePopup?.move();
  expect(app.messages.box?.message).toBe(app.texts.OFFLINE_DUPLICATE_NOTIFICATION);
  expect(saved.task).toBeUndefined();
  const expected = { Cellar: ["Two", "Three"], Attic: ["Two", "One"] };
  expect(namesIn(saved.folders)).toEqual(expected);
  expect(namesIn((await look("Cellar")).folders)).toEqual(expected);
});

test("the back button ends the selection before it leaves the page", async () => {
  const { app, device, look } = await startFilled();
  app.routes.go("offline");
  const saved = await look("Cellar");
  saved.startSelecting("delete");
  saved.selectAll();
  device.page.back();
  expect([saved.task, saved.selectedIds.size, app.pages.shown]).toEqual([
    undefined,
    0,
    "offlineTab",
  ]);
});

test("refuses a new folder without a name or with a taken one, regardless of case", async () => {
  const { app, look } = await startFilled();
  const saved = await look("Cellar");
  saved.startSelecting("move");
  saved.selectAll();
  await saved.runTaskOnSelection();
  const { movePopup } = saved;
  movePopup?.selectFolder(NEW_FOLDER);
  for (const [name, refusal] of [
    ["  ", app.texts.OFFLINE_FOLDER_NAME_REQUIRED],
    ["attic", app.texts.OFFLINE_FOLDER_NAME_OVERWRITE],
    // Names that are copied from chats or address books may contain invisible characters.
    ["\u200eAttic", app.texts.OFFLINE_FOLDER_NAME_OVERWRITE],
  ]) {
    movePopup?.setNewFolderName(name ?? "");
    await movePopup?.move();
    expect([app.messages.box?.message, movePopup?.panel.isOpen]).toEqual([refusal, true]);
  }
  app.messages.closeBox();
  movePopup?.setNewFolderName(" Roof ");
  // The second tap happens before the device has created the folder.
  await Promise.all([movePopup?.move(), movePopup?.move()]);
  expect(app.messages.box).toBeUndefined();
  expect(namesIn(saved.folders)).toEqual({
    Cellar: [],
    Attic: ["Two"],
    Roof: ["One", "Two", "Three"],
  });
  await saved.deleteEmptyFolder();
  expect(saved.folder?.folderName).toBe("Attic");
});

test("if another tab has deleted the selected folder, the user can move the dashboards elsewhere", async () => {
  const { app, device, look } = await startFilled();
  const saved = await look("Cellar");
  saved.startSelecting("move");
  saved.selectAll();
  await saved.runTaskOnSelection();
  await new OfflineStore(device).updateFolders((folders) => ({ folders: folders.slice(0, 1) }));
  await saved.movePopup?.move();
  expect([app.messages.box?.message, saved.movePopup?.panel.isOpen]).toEqual([
    app.texts.OFFLINE_FOLDER_GONE,
    true,
  ]);
  saved.movePopup?.selectFolder(NEW_FOLDER);
  saved.movePopup?.setNewFolderName("Roof");
  await saved.movePopup?.move();
  expect(namesIn(saved.folders)).toEqual({ Cellar: [], Roof: ["One", "Two", "Three"] });
});

test("deletes only the selected dashboards, and only after the answer Yes", async () => {
  const { app, look } = await startFilled();
  const saved = await look("Cellar");
  saved.startSelecting("delete");
  for (const entry of saved.entries.slice(1)) saved.openOrSelect(entry);
  for (const answer of ["no", "yes"]) {
    const deleting = saved.runTaskOnSelection();
    await expect.poll(() => app.messages.box).toBeDefined();
    app.messages.closeBox(answer);
    await deleting;
    expect(saved.entries).toHaveLength(answer === "yes" ? 1 : 3);
  }
  expect(namesIn(saved.folders)).toEqual({ Cellar: ["One"], Attic: ["Two"] });
});

test("a sync doesn't send the steps that the server has saved with the dashboard", async () => {
  const { look, open, save, sync, updates } = await startOffline();
  const dashboard = await open(IDS.quarter);
  await dashboard.update(dashboard.widgets[0], { downLevel: { isUplevel: true } });
  dashboard.recordSave({ id: IDS.quarter });
  await save(dashboard, "Cellar", "One");
  const saved = await look("Cellar");
  await sync(saved);
  const sent = updates().at(-1);
  expect(sent?.subAction).toBe("offlineSync");
  expect(decodeURIComponent(sent?.widgets ?? "")).not.toContain("isUplevel");
});

test("a sync updates all widgets even if the user's setting shows one at a time", async () => {
  const { app, look, open, save, sync, updates } = await startOffline();
  await app.home.settings.setSingleWidgetMode(true);
  await save(await open(IDS.quarter), "Cellar", "One");
  const saved = await look("Cellar");
  const before = updates().length;
  await sync(saved);
  const requestedFields = updates()
    .slice(before)
    .filter(({ subAction }) => subAction === "offlineSync");
  expect(requestedFields.map((fields) => fields.requestSingleLayout)).toEqual(["false", "false"]);
});

test("syncs a copy of an older version that contains null instead of locations", async () => {
  const { app, device, look, open, read, save, sync } = await startOffline();
  await save(await open(IDS.quarter), "Cellar", "One");
  const [copy] = await read(await look("Cellar"));
  const older = { ...copy, locationSelections: null };
  await device.store.setItem(`offline-dashboards/${copy.internalId}`, JSON.stringify(older));
  const saved = await look("Cellar");
  await sync(saved);
  expect(app.messages.box).toBeUndefined();
  expect((await read(saved))[0].savedAt).not.toBe(copy.savedAt);
});

test("syncs each dashboard with its own id, and a refused one keeps its figures", async () => {
  const { app, look, open, read, server, sync, updates } = await startFilled();
  await open(IDS.quarter);
  const saved = await look("Cellar");
  const before = await read(saved);
  server.forgetRequests();
  server.fail("dashboard/update", { status: 200, body: { errorMessage: "Not this one." } });
  await sync(saved);

  const sent = updates().map(({ id, widgetIds }) => ({ id, widgetIds }));
  expect(sent.slice(0, before.length)).toEqual(
    before.map(({ id, widgets }) => ({
      id,
      widgetIds: JSON.stringify(widgets.map((widget: { id: number }) => widget.id)),
    })),
  );
  const after = await read(saved);
  expect(after.map(({ sid }, index) => sid === before[index].sid)).toEqual([true, false, false]);
  expect(after[2]).toMatchObject({
    internalId: before[2].internalId,
    appliedParameters: before[2].appliedParameters,
  });
  const said = format(app.texts.OFFLINE_SYNC_FAILURE, 1, 3);
  expect(app.messages.box?.message).toBe(`${said}<br><br>One: Not this one.`);
  expect([app.mask.isBlocking, saved.task]).toEqual([false, undefined]);
});

test("if the server sends only messages, copies keep their figures and the message is shown once", async () => {
  const { app, look, read, server, sync } = await startFilled();
  const saved = await look("Cellar");
  const before = await read(saved);
  const widgets = before.flatMap(({ widgets }) =>
    widgets.map(({ id, type }: JsonObject) => ({ id, type, message: "Back at 8:00." })),
  );
  server.fail("dashboard/update", { status: 200, body: { widgets }, times: 6 });
  await sync(saved);
  expect(await read(saved)).toEqual(before);
  const said = format(app.texts.OFFLINE_SYNC_FAILURE, 3, 3);
  expect(app.messages.box?.message).toBe(`${said}<br><br>One, Two, Three: Back at 8:00.`);
});

test("a widget with a message instead of figures doesn't prevent the sync of the others", async () => {
  const { app, look, open, read, save, server, sync } = await startOffline();
  await save(await open(), "Cellar", "Mine");
  const saved = await look("Cellar");
  const [{ widgets: before }] = await read(saved);
  const widgets = before.map(({ id, type, ...others }: JsonObject, index: number) =>
    index === 0 ? { id, type, message: "Back at 8:00." } : { id, type, ...others, title: "New" },
  );
  server.fail("dashboard/update", { status: 200, body: { widgets }, times: 2 });
  await sync(saved);
  const [{ widgets: after }] = await read(saved);
  expect(after.at(-1).title).toBe("New");
  expect(app.messages.box).toBeUndefined();
});

test.each([
  ["the standard sample server", 0],
  ["the strict sample server", DATA_SET.strict],
])("after a sync with %s, each widget still has its chart and its grid", async (_, dataSet) => {
  const { look, open, read, save, sync } = await startOffline(dataSet);
  await save(await open(), "Cellar", "Mine");
  const saved = await look("Cellar");
  const [before] = await read(saved);
  await sync(saved);
  const [after] = await read(saved);
  expect(after.savedAt > before.savedAt).toBe(true);
  const forms = ({ widgets }: typeof before) =>
    widgets.map(({ chart, id, properties, swapGrid }: JsonObject) => [
      id,
      properties,
      chart,
      swapGrid,
    ]);
  expect(forms(after)).toEqual(forms(before));
});

test("a sync updates the widgets with new figures, keeps the others, and says that it is incomplete", async () => {
  const { app, look, open, read, save, server, sync } = await startOffline();
  const dashboard = await open();
  const place = { layoutConfig: [{ breakpointName: "mobile" }] };
  dashboard.widgets[0]?.merge({ properties: place });
  await save(dashboard, "Cellar", "Mine");
  const saved = await look("Cellar");
  const [before] = await read(saved);
  const [first, second, ...others] = before.widgets;
  const body = {
    imageUrl: "images/not-yet-there.svg",
    widgets: [
      { ...first, title: "New", properties: { showDateIcon: true } },
      { id: second.id, isLoaded: false },
    ],
  };
  server.fail("dashboard/update", { status: 200, body });
  await sync(saved);
  expect(saved.entries[0]?.image).toMatch(/^data:image/);
  const [{ savedAt, widgets }] = await read(saved);
  const [renewed, ...unchanged] = widgets;
  // Most figures are still the old ones, so the date stays.
  expect(savedAt).toBe(before.savedAt);
  const said = format(app.texts.OFFLINE_SYNC_FAILURE, 1, 1);
  expect(app.messages.box?.message).toBe(`${said}<br><br>Mine`);
  expect(unchanged).toEqual([second, ...others]);
  expect(renewed.title).toBe("New");
  // If the server doesn't send a setting, it is off.
  expect(first.properties.showFiltersIcon).toBe(true);
  expect(renewed.properties).not.toHaveProperty("showFiltersIcon");
  expect(renewed.properties).toMatchObject({ ...place, mode: "chart", showDateIcon: true });
});

test("a sync changes the date of a copy, and keeps texts and images that the server doesn't repeat", async () => {
  const { look, open, read, save, server, sync } = await startOffline();
  const dashboard = await open(IDS.storeDay);
  await save(dashboard, "Cellar", "Mine");
  const saved = await look("Cellar");
  const [before] = await read(saved);
  const isFigures = ({ type }: JsonObject) => !["html", "image", "button"].includes(String(type));
  const widgets = before.widgets.filter(isFigures);
  // The figures count, even if the server sends a message with them.
  const body = { errorMessage: "Only the first 100 rows", widgets };
  server.fail("dashboard/update", { status: 200, body });
  await sync(saved);
  const [after] = await read(saved);
  expect(after.savedAt > before.savedAt).toBe(true);
  expect(Object.keys(after.files)).toEqual(["window.svg"]);
  expect(after).toMatchObject({
    files: before.files,
    widgets: before.widgets.map(({ properties }: JsonObject) => ({ properties })),
  });
});

test.each([DATA_SET.standard, DATA_SET.strict])(
  "a sync adds the dashboard's new widgets, both as a chart and as a grid (data set %i)",
  async (dataSet) => {
    const { device, look, open, read, save, sync } = await startOffline(dataSet);
    await save(await open(), "Cellar", "Mine");
    const saved = await look("Cellar");
    const [copy] = await read(saved);
    const isOld = ({ id }: { id: number }) => id > 2;
    const old = { ...copy, widgets: copy.widgets.filter(isOld) };
    const key = `offline-dashboards/${saved.entries[0]?.id}`;
    await device.store.setItem(key, JSON.stringify(old));
    await sync(saved);
    const [synced] = await read(await look("Cellar"));
    expect(synced.widgets).toHaveLength(copy.widgets.length);
    for (const { chart, swapGrid } of synced.widgets) {
      expect([chart, swapGrid]).toEqual([expect.anything(), expect.anything()]);
    }
  },
);

test("a sync removes deleted widgets, so their old figures don't affect the date of the copy", async () => {
  const { look, open, read, save, server, sync } = await startOffline();
  await save(await open(IDS.storeDay), "Cellar", "Mine");
  const saved = await look("Cellar");
  const [before] = await read(saved);
  const removed = before.widgets.find(({ chart }: JsonObject) => chart);
  const widgets = before.widgets.filter((widget: JsonObject) => widget !== removed);
  server.fail("dashboard/update", { status: 200, body: { widgets }, times: 2 });
  await sync(saved);
  const [after] = await read(saved);
  const idsOf = (list: readonly JsonObject[]) => list.map(({ id }) => id);
  expect(idsOf(after.widgets)).toEqual(idsOf(widgets));
  expect(after.savedAt > before.savedAt).toBe(true);
});

test("if the connection is lost during a sync, the copies that were complete stay updated", async () => {
  const { app, device, look, open, read, save, server, sync } = await startOffline();
  const dashboard = await open(IDS.quarter);
  for (let count = 1; count <= 12; count += 1) await save(dashboard, "Cellar", `No. ${count}`);
  const saved = await look("Cellar");
  const before = await read(saved);
  server.forgetRequests();
  const { update: revise } = device.store;
  let updateCount = 0;
  device.store.update = async (...change) => {
    await revise(...change);
    updateCount = server.requestsFor("dashboard/update").length;
    server.disconnect();
  };
  await sync(saved);
  expect(updateCount).toBeLessThan(12);
  const after = await read(saved);
  const failed = saved.entries.filter((_, index) => after[index].savedAt === before[index].savedAt);
  expect(failed.length).toBeLessThan(12);
  const said = format(app.texts.OFFLINE_SYNC_FAILURE, failed.length, 12);
  const names = failed.map(({ name }) => name).join(", ");
  expect(app.messages.box?.message).toBe(`${said}<br><br>${names}`);
});

test("a session that expires during a sync is renewed, and all dashboards are synced", async () => {
  const { app, look, read, server, sync } = await startFilled();
  const saved = await look("Cellar");
  const before = await read(saved);
  server.expireSessions();
  await sync(saved);
  const after = await read(saved);
  expect(after.map(({ savedAt }, index) => savedAt > before[index].savedAt)).toEqual([
    true,
    true,
    true,
  ]);
  expect(app.messages.box).toBeUndefined();
});

test("a sync continues after a short loss of the connection", async () => {
  const { app, look, read, server, sync } = await startFilled();
  const saved = await look("Cellar");
  const before = await read(saved);
  server.disconnect();
  setTimeout(() => server.reconnect(), 300);
  await sync(saved);
  const after = await read(saved);
  expect(after.every(({ savedAt }, index) => savedAt > before[index].savedAt)).toBe(true);
  expect(app.messages.box).toBeUndefined();
});

test("a sync continues after the client was in the background", async () => {
  const { app, device, look, read, server, sync } = await startFilled();
  const saved = await look("Cellar");
  const before = await read(saved);
  server.fail("dashboard/update", { status: 0, times: 3 });
  const syncing = sync(saved);
  device.lifecycle.fireEvent("pause");
  await waitForAnswers();
  device.lifecycle.fireEvent("resume");
  await syncing;
  const after = await read(saved);
  expect(after.every(({ savedAt }, index) => savedAt > before[index].savedAt)).toBe(true);
  expect(app.messages.box).toBeUndefined();
});

test("if the password has changed, a sync leads to the sign-in, and the menu lists no online pages", async () => {
  const { app, client, look, server, sync } = await startFilled();
  const saved = await look("Cellar");
  server.expireSessions();
  server.forgetRequests();
  server.fail("authentication/login", { status: 401, body: { error: "x" }, times: 9 });
  await sync(saved);
  const { mask, messages, texts } = app;
  await expect.poll(() => messages.box?.title).toBe(texts.LOST_CONNECTION);
  expect(messages.box?.buttons.map(({ id }) => id)).toEqual(["login", "offline"]);
  expect([mask.isBlocking, server.requestsFor("authentication/login").length]).toEqual([false, 1]);
  expect(listMenuEntries(app).map(({ id }) => id)).not.toContain("homeTab");
  messages.closeBox("login");
  await expect.poll(() => app.mainPage.active).toBe("login");
  expect(client.login.signInError).toBe(texts.INVALID_LOGIN);
});

test("a sync on a full device shows a message about the missing space", async () => {
  const { app, device, look, sync } = await startFilled();
  const saved = await look("Cellar");
  device.store.update = () => Promise.reject(new Error("Quota"));
  await sync(saved);
  expect(app.messages.box?.message).toBe(app.texts.OFFLINE_STORAGE_FAILURE);
});

test("never shows the dashboards of one folder under the name of another", async () => {
  const { device, look } = await startFilled();
  const saved = await look("Cellar");
  const idOf = (name: string) =>
    saved.folders.find(({ folderName }) => folderName === name)?.internalId;
  const shown = () => [saved.folder?.folderName, saved.entries.map(({ name }) => name)];
  const cellar = ["Cellar", ["One", "Two", "Three"]];
  const opening = saved.openFolder(idOf("Attic"));
  expect(shown()).toEqual(cellar);
  await opening;
  expect(shown()).toEqual(["Attic", ["Two"]]);

  const { getItem } = device.store;
  device.store.getItem = () => Promise.reject(new Error("Not now"));
  await saved.openFolder(idOf("Cellar"));
  expect([saved.isStoreUnreadable, shown()]).toEqual([true, [undefined, []]]);
  device.store.getItem = getItem;
  await saved.loadFolders();
  expect([saved.isStoreUnreadable, shown()]).toEqual([false, cellar]);
});

test("if the device's store can't be read, pages show an error, and the user can try again", async () => {
  const { app, device, look, open, place, save } = await startOffline();
  const dashboard = await open();
  await save(dashboard, "Cellar", "Mine");
  const [entry] = (await look()).entries;
  const { getItem } = device.store;
  device.store.getItem = () => Promise.reject(new Error("Not now"));
  const saved = app.offline.copies;
  await saved.loadFolders();
  expect([saved.isStoreUnreadable, saved.folders.length]).toEqual([true, 1]);
  app.routes.go(`offline-dashboard/${entry?.id}`);
  await expect.poll(() => app.pages.shown).toBe("failedPage");
  expect(app.pages.failure.message).toBe(app.texts.OFFLINE_STORAGE_UNREADABLE);
  const found = app.offline.createFolderPicker(dashboard);
  await expect.poll(() => found.isStoreUnreadable).toBe(true);

  device.store.getItem = getItem;
  app.routes.openCurrentRoute();
  await expect.poll(() => app.dashboards.current?.isOffline).toBe(true);
  expect((await place(dashboard, "Cellar")).entries).toHaveLength(1);
});

test.each([
  ["leaves the page", (app: App) => app.routes.go("settings")],
  ["cancels it", (app: App) => app.mask.cancel?.()],
])("a sync without an answer ends when the user %s", async (_, leave) => {
  const { app, look, server } = await startFilled();
  const saved = await look("Cellar");
  server.delay("dashboard/update", 60_000);
  saved.startSelecting("sync");
  saved.selectAll();
  const syncing = saved.runTaskOnSelection();
  await expect.poll(() => app.mask.text).toBe("Syncing dashboards: 0 of 3");
  leave(app);
  await syncing;
  expect([app.mask.isBlocking, app.messages.box, saved.task]).toEqual([
    false,
    undefined,
    undefined,
  ]);
});

test("renewing the session doesn't request an explored copy from the server", async () => {
  const { app, look, save, server, updates } = await startOffline();
  await app.dashboards.openExploreRoute(`${IDS.overview}/2`);
  const explored = app.dashboards.current;
  if (!explored) throw new Error("The widget did not open.");
  await save(explored, "Cellar", "One");
  const saved = await look("Cellar");
  const [entry] = saved.entries;
  if (entry) saved.openOrSelect(entry);
  await expect.poll(() => app.dashboards.current?.isOffline).toBe(true);
  server.forgetRequests();
  const { response } = app.session;
  server.expireSessions();
  await app.entrance.guard.checkSession();
  expect(app.session.response).not.toBe(response);
  await app.catalogue.userDashboards.load();
  expect(updates()).toEqual([]);
});

test("a copy is not synced with another data set, and a message says where it is from", async () => {
  const { device, open, save, server } = await startOffline();
  await save(await open(), "Cellar", "One");
  const tab = device.openTab();
  tab.managed = { serverUrl: SERVER_URL, serverIndex: 1 };
  const { client } = await openClient({ device: tab, server });
  Object.assign(client.login, { userName: "demo", password: "demo" });
  await client.login.signIn();
  await client.appOpened;
  const { app } = client;
  if (!app) throw new Error("The sample user could not sign in.");
  await app.offline.copies.loadFolders();
  server.forgetRequests();
  app.offline.copies.startSelecting("sync");
  app.offline.copies.selectAll();
  await app.offline.copies.runTaskOnSelection();
  expect(server.requestsFor("dashboard/update")).toEqual([]);
  const said = format(app.texts.OFFLINE_SYNC_FAILURE, 1, 1);
  expect(app.messages.box?.message).toBe(
    `${said}<br><br>One: Server: Brindle &amp; Rowe, ${SERVER_URL}`,
  );
});

test("a copy is synced although the server has added a data set before that of the copy", async () => {
  const { app, device, look, open, read, save, server } = await startOffline();
  await save(await open(), "Cellar", "One");
  const { dataSetName } = app.user;
  const [before] = await read(await look("Cellar"));
  server.changeDataSet(0, { name: "Archive" });
  server.changeDataSet(1, { name: dataSetName });
  const { client } = await openClient({ device, server });
  client.login.password = "demo";
  await client.login.signIn();
  await client.appOpened;
  const { copies } = client.app?.offline ?? {};
  await copies?.loadFolders();
  copies?.startSelecting("sync");
  copies?.selectAll();
  await copies?.runTaskOnSelection();
  expect([client.entrance.server.dataSetIndex, client.entrance.messages.box]).toEqual([
    1,
    undefined,
  ]);
  const [after] = copies ? await read(copies) : [];
  expect(after.savedAt > before.savedAt).toBe(true);
});

test.each([
  ["x".repeat(50), "x".repeat(50)],
  ["x".repeat(51), `${"x".repeat(47)}...`],
  [`${"x".repeat(40)} ${"y".repeat(20)}`, `${"x".repeat(40)}...`],
  [`${"x".repeat(20)} ${"y".repeat(40)}`, `${"x".repeat(20)} ${"y".repeat(26)}...`],
])("shows the folder name %s as %s", (name, shown) => {
  expect(shortenFolderName(name)).toBe(shown);
});

test("a sync doesn't replace a copy that another tab has saved meanwhile", async () => {
  const { device, look, open, read, save, server } = await startOffline();
  await save(await open(), "Cellar", "Mine");
  const saved = await look("Cellar");
  server.delay("dashboard/update", 50);
  saved.startSelecting("sync");
  saved.selectAll();
  const syncing = saved.runTaskOnSelection();
  const savedAt = new Date().toISOString();
  await new OfflineStore(device).updateFolders(([folder, ...others]) => {
    const [entry] = folder?.folderData ?? [];
    if (!folder || !entry) return undefined;
    return {
      folders: [{ ...folder, folderData: [{ ...entry, savedAt }] }, ...others],
      dashboards: new Map([[entry.internalId, { id: "newer", savedAt }]]),
    };
  });
  await syncing;
  expect(await read(saved)).toMatchObject([{ id: "newer" }]);
});
