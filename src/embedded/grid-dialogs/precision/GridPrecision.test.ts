import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { openGrid } from "../../host/viewerFixture.ts";
import { GridPrecision } from "./GridPrecision.ts";

afterEach(() => vi.unstubAllGlobals());

const PATH = "viewer/api/widget/*/param/*/precision";

async function openPrecision(dataIndex = "this_1", cachedValue?: number) {
  const grid = await openGrid("Sales Overview", "Best-Selling Products", DATA_SET.strict);
  const { widgetId, sid: dashboardSid } = grid;
  const make = () => new GridPrecision({ widgetId, dashboardSid, dataIndex, cachedValue });
  return { grid, make, dialog: make() };
}

test("the column shows the selected number of decimal places, and the dialog opens with it again", async () => {
  const { grid, dialog, make } = await openPrecision();
  const [before = ""] = grid.read("this_1");
  await dialog.exchange.load();
  expect(dialog.precision).toBe(-1);
  dialog.setPrecision(3);
  expect(await dialog.save()).toBe(true);
  const [after = ""] = grid.read("this_1");
  expect(after).toMatch(/^[\d,]+\.\d{3}$/);
  const toNumber = (text: string) => Number(text.replaceAll(",", ""));
  expect(Math.round(toNumber(after))).toBe(toNumber(before));
  // Other columns keep their precision.
  expect(grid.read("this_8")[0]).toMatch(/^\d+\.\d%$/);

  const again = make();
  await again.exchange.load();
  expect(again.precision).toBe(3);
  again.setPrecision(-1);
  await again.save();
  expect(grid.read("this_1")[0]).toBe(before);
});

test("a precision that failed to load is never saved, and the user can load it again", async () => {
  const { grid, dialog } = await openPrecision();
  grid.server.fail(PATH, { status: 503 });
  await dialog.exchange.load();
  expect(dialog.exchange).toMatchObject({ canRetry: true, isReady: false, message: "Unexpected" });
  expect(await dialog.save()).toBe(false);
  await dialog.exchange.load();
  expect(dialog.exchange).toMatchObject({ canRetry: false, isReady: true, message: undefined });
});

test("if the server refuses the precision, the dialog shows the reason and keeps the selection", async () => {
  const gone = await openPrecision("this_99");
  await gone.dialog.exchange.load();
  expect(gone.dialog.exchange.message).toBe("This column is not in the grid any more.");

  const { grid, dialog } = await openPrecision();
  await dialog.exchange.load();
  dialog.setPrecision(2);
  grid.server.fail(PATH, { status: 400, body: { message: "Not now." } });
  expect(await dialog.save()).toBe(false);
  expect(dialog).toMatchObject({ precision: 2, exchange: { message: "Not now.", isReady: true } });
  expect(await dialog.save()).toBe(true);
});

test("if the caller already knows the precision, the dialog doesn't load it", async () => {
  const { grid, dialog } = await openPrecision("this_1", 2);
  await dialog.exchange.load();
  expect(dialog).toMatchObject({ precision: 2, exchange: { isReady: true } });
  expect(grid.server.requests.filter(({ path }) => path.includes("precision"))).toEqual([]);
});
