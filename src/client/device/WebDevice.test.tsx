import { expect, test, vi } from "vitest";
import { createWebDevice } from "./WebDevice.ts";

test("several values are changed together or not at all, and keys are found by their first letters", async () => {
  const { store } = createWebDevice();
  await store.setItem("test", 0);
  await store.setItems(
    new Map([
      ["test-b", { text: "two" }],
      ["test-a", { text: "one" }],
    ]),
  );
  expect(await store.keys("test-")).toEqual(["test-a", "test-b"]);

  const refused = store.setItems(
    new Map<string, unknown>([
      ["test-c", 3],
      ["test-d", () => 4],
    ]),
  );
  await expect(refused).rejects.toThrow();
  await store.setItems(new Map([["test-a", undefined]]));
  expect(await store.keys("test-")).toEqual(["test-b"]);
  expect(await store.getItem("test-b")).toEqual({ text: "two" });
});

test("after a temporary error, a value is read again", async () => {
  const { store } = createWebDevice();
  await store.setItem("test", "kept");
  const reading = vi.spyOn(IDBObjectStore.prototype, "get").mockImplementationOnce(() => {
    throw new DOMException("Not now", "UnknownError");
  });
  expect(await store.getItem("test")).toBe("kept");
  reading.mockRestore();
});

test("if several pages update the same value at once, no update is lost", async () => {
  const stores = [createWebDevice().store, createWebDevice().store, createWebDevice().store];
  const add = (names: unknown, name: number) =>
    new Map([["test-names", [...((names as number[]) ?? []), name]]]);
  await Promise.all(
    stores.map((store, index) => store.update("test-names", (names) => add(names, index))),
  );
  expect(await stores[0]?.getItem("test-names")).toHaveLength(3);

  const refused = stores[0]?.update(
    "test-names",
    () =>
      new Map<string, unknown>([
        ["test-names", []],
        ["test-more", () => "no data"],
      ]),
  );
  await expect(refused).rejects.toThrow();
  expect(await stores[0]?.getItem("test-names")).toHaveLength(3);
});

test("a page that is restored from the browser's history reports what other pages have written meanwhile", () => {
  const { textStorageChanges } = createWebDevice();
  const changedKeys: string[] = [];
  textStorageChanges.on("changed", (key) => changedKeys.push(key));
  localStorage.setItem("test-old", "1");
  dispatchEvent(new PageTransitionEvent("pagehide", { persisted: true }));
  localStorage.setItem("test-new", "1");
  dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  expect(changedKeys).toEqual(["test-new"]);
});

test("managed settings are returned until they are applied, and again after a change, but never stored", async () => {
  const prescribe = (password: string) =>
    vi.stubGlobal(
      "managedSettings",
      Promise.resolve(`{"loginSettings":{"password":"${password}"}}`),
    );
  prescribe("sesame");
  const { managedSettings } = createWebDevice();
  expect(await managedSettings.read()).toEqual({ password: "sesame" });
  await managedSettings.markApplied();
  prescribe("sesame");
  expect(await managedSettings.read()).toBeUndefined();
  expect(JSON.stringify(localStorage)).not.toContain("sesame");
  prescribe("other");
  expect(await managedSettings.read()).toEqual({ password: "other" });
  vi.unstubAllGlobals();
});

test("the text that is shared with a file contains the recipient's mail address", async () => {
  const share = vi.fn(async (_: ShareData) => {});
  vi.stubGlobal("navigator", { canShare: () => true, share });
  const letter = { to: "help@company.test", subject: "Log", text: "Attached" };
  expect(await createWebDevice().sendFile(new File([], "log.zip"), letter)).toBe(true);
  expect(share.mock.lastCall?.[0].text).toBe("Attached\nhelp@company.test");
  vi.unstubAllGlobals();
});

test("copying a text succeeds only if the text could be loaded", async () => {
  const copied: string[] = [];
  const write = vi.spyOn(navigator.clipboard, "write").mockImplementation(async ([item]) => {
    copied.push((await (await item?.getType("text/plain"))?.text()) ?? "");
  });
  const { copyText } = createWebDevice();
  const answers = [undefined, "https://server.test/shared"];
  const areCopied = [];
  for (const text of answers) areCopied.push(await copyText?.(Promise.resolve(text)));
  write.mockRestore();
  expect([areCopied, copied]).toEqual([[false, true], ["https://server.test/shared"]]);
});
