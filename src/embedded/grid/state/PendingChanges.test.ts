import { afterEach, expect, test, vi } from "vitest";
import { QuietRecord } from "../recordFixture.ts";
import { PendingChanges } from "./PendingChanges.ts";

afterEach(() => vi.unstubAllGlobals());

test("a change is not sent if another dashboard has been opened since", async () => {
  let sid = "7";
  vi.stubGlobal("RuntimeConfig", { getSID: () => sid });
  const asked: string[] = [];
  const host = {
    widgetRecord: new QuietRecord({}),
    widgetId: 1,
    sendRequest: async ({ action }: { action: string }) => {
      asked.push(action);
      await Promise.resolve();
      sid = "8";
      return {};
    },
    updateWidget: vi.fn(),
    invokeApi: vi.fn(),
  };
  const makeChange = (action: string) => ({
    buildRequest: () => ({ action }),
    applyAnswer: vi.fn(),
    handleFailure: () => pendingChanges.markOutOfSync(),
  });
  let blocks = 1;
  const onOutOfSync = vi.fn();
  const callbacks = {
    createLoadRequest: () => (blocks-- > 0 ? makeChange("block") : undefined),
    onRowChangeFailed: vi.fn(),
    onOutdatedAnswer: vi.fn(),
    onOutOfSync,
    onIdle: vi.fn(),
  };
  const pendingChanges = new PendingChanges(host, callbacks);
  const granted = await Promise.all([
    pendingChanges.add(makeChange("first")),
    pendingChanges.add(makeChange("second")),
  ]);
  expect(asked).toEqual(["first"]);
  expect(granted).toEqual([true, false]);
  expect(onOutOfSync).not.toHaveBeenCalled();
  expect(pendingChanges.list).toEqual([]);
});
