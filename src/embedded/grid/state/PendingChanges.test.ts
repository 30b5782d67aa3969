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
    getDataHandlerData: async ({ action }: { action: string }) => {
      asked.push(action);
      await Promise.resolve();
      sid = "8";
      return {};
    },
    updateWidget: vi.fn(),
    invokeApi: vi.fn(),
  };
  const wishFor = (action: string) => ({
    describe: () => ({ action }),
    take: vi.fn(),
    refuse: () => wishes.markUnsure(),
  });
  let blocks = 1;
  const findMore = () => (blocks-- > 0 ? wishFor("block") : undefined);
  const [onUnmarked, onOutdated, onUnsure, onRest] = [vi.fn(), vi.fn(), vi.fn(), vi.fn()];
  const around = { findMore, onUnmarked, onOutdated, onUnsure, onRest };
  const wishes = new PendingChanges(host, around);
  const granted = await Promise.all([wishes.add(wishFor("first")), wishes.add(wishFor("second"))]);
  expect(asked).toEqual(["first"]);
  expect(granted).toEqual([true, false]);
  expect(onUnsure).not.toHaveBeenCalled();
  expect(wishes.list).toEqual([]);
});
