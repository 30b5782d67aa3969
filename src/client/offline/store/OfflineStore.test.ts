import { expect, test } from "vitest";
import { FakeDevice } from "../../device/FakeDevice.ts";
import {
  addOrReplaceEntry,
  entriesOf,
  moveEntries,
  type OfflineFolder,
  removeEntries,
} from "./folders.ts";
import { OfflineStore } from "./OfflineStore.ts";

const noServer = async () => Response.error();
const entry = (internalId: string, imageUrl = `https://server.test/${internalId}.svg`) => ({
  internalId,
  savedName: `Dashboard ${internalId}`,
  imageUrl,
});
const folder = (name: string, ...ids: string[]): OfflineFolder => ({
  internalId: name,
  folderName: name,
  folderData: ids.map((id) => entry(id)),
});

async function save(
  store: OfflineStore,
  folderId: string,
  id: string,
  savedAt?: string,
): Promise<void> {
  const saved = { ...entry(id), ...(savedAt && { savedAt }) };
  await store.updateFolders((folders) => ({
    folders: addOrReplaceEntry(folders, folderId, saved),
    dashboards: new Map([[id, { name: id }]]),
    images: new Map([[saved.imageUrl, `data:${id}`]]),
  }));
}

const idsIn = async (store: OfflineStore) =>
  (await store.readFolders())?.map(({ folderData }) => folderData.map((each) => each.internalId));

test("two tabs that save at the same time both store their dashboards", async () => {
  const device = new FakeDevice(noServer);
  const [one, other] = [device, device.openTab()].map((tab) => new OfflineStore(tab));
  if (!one || !other) throw new Error("No tabs.");
  await one.updateFolders(() => ({ folders: [folder("A")] }));
  await Promise.all([save(one, "A", "1"), save(other, "A", "2")]);
  expect(await idsIn(one)).toEqual([["1", "2"]]);
  expect(await other.readDashboard("1")).toEqual({ name: "1" });
});

test("removing dashboards deletes their contents, and the images that no other dashboard uses", async () => {
  const store = new OfflineStore(new FakeDevice(noServer));
  await store.updateFolders(() => ({ folders: [folder("A")] }));
  for (const id of ["1", "2"]) await save(store, "A", id);
  await store.updateFolders((folders) => ({
    folders: addOrReplaceEntry(folders, "A", entry("3", entry("1").imageUrl)),
  }));
  await store.updateFolders((folders) => ({
    folders: removeEntries(folders, new Set(["1", "2"])),
  }));
  expect(await idsIn(store)).toEqual([["3"]]);
  expect([await store.readDashboard("1"), await store.readDashboard("2")]).toEqual([
    undefined,
    undefined,
  ]);
  expect(await store.readImage(entry("1").imageUrl)).toBe("data:1");
  expect(await store.readImage(entry("2").imageUrl)).toBeUndefined();
});

test("moves the dashboards, except one whose name is taken in the other folder", () => {
  const taken = { ...entry("9"), savedName: "Dashboard 1" };
  const target = { ...folder("B"), folderData: [taken] };
  const moved = moveEntries([folder("A", "1", "2", "3"), target], new Set(["1", "2"]), "B");
  expect(moved.map(({ folderData }) => folderData.map((each) => each.internalId))).toEqual([
    ["1", "3"],
    ["9", "2"],
  ]);
});

/**
 * Fills the device, so that it accepts no more texts. As in browsers, deleting something in the same step
 * makes no space.
 */
async function fill(device: FakeDevice): Promise<void> {
  const { store } = device;
  const { setItems } = store;
  const measure = async () => {
    const keys = await store.keys("");
    const texts = await Promise.all(keys.map((key) => store.getItem(key)));
    return texts.join("").length;
  };
  const room = await measure();
  store.setItems = async (changes) => {
    const added = [...changes.values()].filter((value) => value !== undefined).join("");
    if (added !== "" && (await measure()) + added.length > room) throw new Error("Full");
    return setItems(changes);
  };
  store.setItem = (key, value) => store.setItems(new Map([[key, value]]));
  store.update = async (key, work) => store.setItems(work(await store.getItem(key)));
}

test("on a full device, dashboards can be moved and deleted, but not added", async () => {
  const device = new FakeDevice(noServer);
  const store = new OfflineStore(device);
  await store.updateFolders(() => ({ folders: [folder("A"), folder("B")] }));
  for (const id of ["1", "2"]) await save(store, "A", id);
  await fill(device);
  for (const target of ["B", "A", "B"]) {
    await store.updateFolders((folders) => ({
      folders: moveEntries(folders, new Set(["1"]), target),
    }));
  }
  expect(await idsIn(store)).toEqual([["2"], ["1"]]);
  await expect(save(store, "B", "3")).rejects.toThrow("Full");
  await store.updateFolders((folders) => ({ folders: removeEntries(folders, new Set(["2"])) }));
  expect(await idsIn(store)).toEqual([[], ["1"]]);
  expect(await store.readDashboard("1")).toEqual({ name: "1" });
});

test("a dashboard can be deleted on a full device without a reserve", async () => {
  const device = new FakeDevice(noServer);
  const store = new OfflineStore(device);
  await store.updateFolders(() => ({
    folders: [folder("A", "1", "2")],
    dashboards: new Map([["1", { name: "x".repeat(1000) }]]),
  }));
  await device.store.removeItem("offline-reserve");
  await fill(device);
  await store.updateFolders((folders) => ({ folders: removeEntries(folders, new Set(["1"])) }));
  expect(await idsIn(store)).toEqual([["2"]]);
});

/** Writes folders in the way in which older versions stored them in `localStorage`. */
function leaveOlderFolders(device: FakeDevice): void {
  const records = {
    a: {
      folderName: "Old",
      folderData: [
        {
          savedName: "P&amp;L &lt;whole&gt;",
          imageUrl: "https://server.test/Whole.png",
          widgets: [{ id: 1 }],
        },
        { savedName: "Re-synced", internalId: "known", widgets: [{ id: 2 }] },
        { savedName: "Saved anew", internalId: "dated", widgets: [{ id: 3 }] },
      ],
    },
    // The page of the older version also stored the list that it was showing.
    b: {
      folderName: "Copy",
      folderData: [{ savedName: "Entry", internalId: "gone", imageUrl: "" }],
    },
  };
  device.textStorage.setItem("offlineFoldersStoreKey", Object.keys(records).join(","));
  for (const [id, record] of Object.entries(records)) {
    device.textStorage.setItem(`offlineFoldersStoreKey-${id}`, JSON.stringify(record));
  }
  device.textStorage.setItem("offlineBadgeStoreKey", "p");
  const oldImage = { imageUrl: "https://server.test/whole.png", encodedBadgeData: "data:old" };
  device.textStorage.setItem("offlineBadgeStoreKey-p", JSON.stringify(oldImage));
}

test("adds the older folders to the current ones only once, even if two tabs do so at the same time", async () => {
  const device = new FakeDevice(noServer);
  const before = new OfflineStore(device);
  await before.updateFolders(() => ({ folders: [folder("New")] }));
  await save(before, "New", "known");
  await save(before, "New", "dated", new Date().toISOString());
  leaveOlderFolders(device);

  const stores = [device, device.openTab()].map((tab) => new OfflineStore(tab));
  const [folders = []] = await Promise.all(stores.map((store) => store.readFolders()));
  expect(folders.map(({ folderName }) => folderName)).toEqual(["New", "Old"]);
  const [, , whole] = entriesOf(folders);
  expect(entriesOf(folders).map(({ savedName }) => savedName)).toEqual([
    "Dashboard known",
    "Dashboard dated",
    "P&L <whole>",
  ]);
  const [store] = stores;
  expect(await store?.readDashboard("known")).toMatchObject({ widgets: [{ id: 2 }] });
  expect(await store?.readDashboard("dated")).toEqual({ name: "dated" });
  expect(await store?.readDashboard(whole?.internalId ?? "")).toMatchObject({
    widgets: [{ id: 1 }],
  });
  expect(await store?.readImage(whole?.imageUrl ?? "")).toBe("data:old");
  expect(device.textStorage.all).not.toContain("whole");
});

test("older folders stay in `localStorage` until the device has space to move them", async () => {
  const device = new FakeDevice(noServer);
  leaveOlderFolders(device);
  const { update } = device.store;
  device.store.update = () => Promise.reject(new Error("Full"));
  const store = new OfflineStore(device);
  expect(await store.readFolders()).toEqual([]);
  device.store.update = update;
  expect(await store.readFolders()).toHaveLength(1);
});

test("moves the images of an older version although its folders were moved before", async () => {
  const device = new FakeDevice(noServer);
  await new OfflineStore(device).updateFolders(() => ({ folders: [folder("A", "1")] }));
  device.textStorage.setItem("offlineBadgeStoreKey", "p");
  const oldImage = { imageUrl: entry("1").imageUrl, encodedBadgeData: "data:old" };
  device.textStorage.setItem("offlineBadgeStoreKey-p", JSON.stringify(oldImage));
  const store = new OfflineStore(device);
  expect(await idsIn(store)).toEqual([["1"]]);
  expect(await store.readImage(oldImage.imageUrl)).toBe("data:old");
});
