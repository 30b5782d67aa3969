import { expect, test } from "vitest";
import { FakeDevice } from "../device/FakeDevice.ts";
import { LAYOUT_MODE, UserStore } from "./User.ts";

const newDevice = () => new FakeDevice(async () => Response.json({}));

test.each([
  [true, LAYOUT_MODE.SINGLE],
  [false, LAYOUT_MODE.NORMAL],
])("the first user of a phone (%s) gets its layout mode", async (isPhone, layoutMode) => {
  const device = newDevice();
  device.isPhone = isPhone;
  await device.store.setItem("serverURL", "https://kept.test");
  const store = new UserStore(device);
  await store.restoreServerAddress();
  expect(store.user).toMatchObject({
    layoutMode,
    serverURL: "https://kept.test",
    rememberMe: true,
  });
});

test("the record is kept, and a layout mode in words is none", async () => {
  const device = newDevice();
  const store = new UserStore(device);
  await store.save();
  const id = device.textStorage.getItem("userInfoKey");
  const kept = device.textStorage.getItem(`userInfoKey-${id}`) ?? "";
  expect(JSON.parse(kept)).toMatchObject({ rememberMe: true, layoutMode: 0 });

  device.textStorage.setItem(
    `userInfoKey-${id}`,
    kept.replace('"layoutMode":0', '"layoutMode":"1"'),
  );
  const again = new UserStore(device);
  expect(again.user).toMatchObject({ recordId: id, layoutMode: LAYOUT_MODE.NORMAL });
});

test("what changes figures holds in the tab where it was chosen, and at the next start", async () => {
  const device = newDevice();
  const openTab = () => {
    const store = new UserStore(device.openTab());
    store.applyChoicesOf("demo");
    return store;
  };
  const chosenIn = ({ user }: UserStore) => [user.selectedLocations, user.useGlobalFilters];
  const [first, second] = [openTab(), openTab()];
  await first.save();
  const places = [{ hostCode: "S-01" }];
  Object.assign(second.user, { selectedLocations: places, theme: "dark" });
  await second.save();
  expect(chosenIn(first)).toEqual([undefined, true]);
  expect(first.user.theme).toBe("dark");
  first.user.useGlobalFilters = false;
  await first.save();
  expect(chosenIn(second)).toEqual([places, true]);
  expect(chosenIn(openTab())).toEqual([places, false]);
});

test("the next start leads to a place where a tab has been, never to parts of two", async () => {
  const device = newDevice();
  const openTab = () => new UserStore(device.openTab());
  const [first, second] = [openTab(), openTab()];
  first.user.merge({ serverIndex: 0, dataSetName: "Stores" });
  await first.save();
  second.user.merge({ serverIndex: 1, dataSetName: "Archive" });
  await second.save();
  // The server has added another data set before both.
  first.user.serverIndex = 1;
  await first.save();
  expect(openTab().user).toMatchObject({ serverIndex: 1, dataSetName: "Stores" });
});

test("a store that can't be written keeps the client going", async () => {
  const device = newDevice();
  device.textStorage.setItem = () => {
    throw new Error("full");
  };
  const store = new UserStore(device);
  store.user.theme = "dark";
  await store.save();
  expect(store.user.theme).toBe("dark");
});

test("a record that was cleared meanwhile is written whole again", async () => {
  const device = newDevice();
  const store = new UserStore(device);
  await store.save();
  device.textStorage.clear();
  store.user.theme = "dark";
  await store.save();
  expect(new UserStore(device).user).toMatchObject({ theme: "dark", rememberMe: true });
});

test("a record without an address takes the one that outlives it", async () => {
  const device = newDevice();
  await new UserStore(device).save();
  await device.store.setItem("serverURL", "https://kept.test");
  const store = new UserStore(device);
  await store.restoreServerAddress();
  expect(store.user.serverURL).toBe("https://kept.test");
});

test("the password of an earlier client leaves the device, and all else stays", () => {
  const device = newDevice();
  device.textStorage.setItem("userInfoKey", "1");
  device.textStorage.setItem("userInfoKey-1", '{"password":"secret","theme":"dark","other":1}');
  expect(new UserStore(device).user.theme).toBe("dark");
  expect(device.textStorage.getItem("userInfoKey-1")).toBe('{"theme":"dark","other":1}');
});
