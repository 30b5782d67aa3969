import { expect, test } from "vitest";
import { FakeDevice } from "../device/FakeDevice.ts";
import { LAYOUT_MODE, UserStore } from "./User.ts";

const newDevice = () => new FakeDevice(async () => Response.json({}));

test.each([
  [true, LAYOUT_MODE.SINGLE],
  [false, LAYOUT_MODE.NORMAL],
])("a new user gets the layout mode of the device (phone: %s)", async (isPhone, layoutMode) => {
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

test("the record is stored, and a layout mode that is a text is ignored", async () => {
  const device = newDevice();
  const store = new UserStore(device);
  await store.save();
  const id = device.textStorage.getItem("userInfoKey");
  const storedUser = device.textStorage.getItem(`userInfoKey-${id}`) ?? "";
  expect(JSON.parse(storedUser)).toMatchObject({ rememberMe: true, layoutMode: 0 });

  device.textStorage.setItem(
    `userInfoKey-${id}`,
    storedUser.replace('"layoutMode":0', '"layoutMode":"1"'),
  );
  const again = new UserStore(device);
  expect(again.user).toMatchObject({ recordId: id, layoutMode: LAYOUT_MODE.NORMAL });
});

test("a choice that changes figures applies to its own tab and to new tabs, but not to other open ones", async () => {
  const device = newDevice();
  const openTab = () => {
    const store = new UserStore(device.openTab());
    store.applyChoicesOfVisit("demo");
    return store;
  };
  const chosenIn = ({ user }: UserStore) => [user.selectedLocations, user.useGlobalFilters];
  const [first, second] = [openTab(), openTab()];
  await first.save();
  const selectedLocations = [{ hostCode: "S-01" }];
  Object.assign(second.user, { selectedLocations, theme: "dark" });
  await second.save();
  expect(chosenIn(first)).toEqual([undefined, true]);
  expect(first.user.theme).toBe("dark");
  first.user.useGlobalFilters = false;
  await first.save();
  expect(chosenIn(second)).toEqual([selectedLocations, true]);
  expect(chosenIn(openTab())).toEqual([selectedLocations, false]);
});

test("a new tab opens the data set of one of the other tabs, never a mixture of two", async () => {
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

test("the client continues to work if the device can't store the record", async () => {
  const device = newDevice();
  device.textStorage.setItem = () => {
    throw new Error("full");
  };
  const store = new UserStore(device);
  store.user.theme = "dark";
  await store.save();
  expect(store.user.theme).toBe("dark");
});

test("a record that was deleted is completely written again", async () => {
  const device = newDevice();
  const store = new UserStore(device);
  await store.save();
  device.textStorage.clear();
  store.user.theme = "dark";
  await store.save();
  expect(new UserStore(device).user).toMatchObject({ theme: "dark", rememberMe: true });
});

test("a record without a server address gets the copy from the database", async () => {
  const device = newDevice();
  await new UserStore(device).save();
  await device.store.setItem("serverURL", "https://kept.test");
  const store = new UserStore(device);
  await store.restoreServerAddress();
  expect(store.user.serverURL).toBe("https://kept.test");
});

test("the password that an older version stored is deleted, and all other fields stay", () => {
  const device = newDevice();
  device.textStorage.setItem("userInfoKey", "1");
  device.textStorage.setItem("userInfoKey-1", '{"password":"secret","theme":"dark","other":1}');
  expect(new UserStore(device).user.theme).toBe("dark");
  expect(device.textStorage.getItem("userInfoKey-1")).toBe('{"theme":"dark","other":1}');
});
