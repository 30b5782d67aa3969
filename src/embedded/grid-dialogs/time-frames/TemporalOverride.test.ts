import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { openGrid } from "../../host/viewerFixture.ts";
import { TemporalOverride } from "./TemporalOverride.ts";

afterEach(() => vi.unstubAllGlobals());

const CHANGE = "change_1";
const LAST_YEAR = "1 Jan 2025 - 31 Dec 2025";

async function openOverride(dataIndex = CHANGE) {
  const grid = await openGrid("Several Dates", "Regions, at Three Times", DATA_SET.strict);
  const { widgetId, sid: dashboardSid } = grid;
  const make = () => new TemporalOverride({ widgetId, dashboardSid, dataIndex });
  const dialog = make();
  await dialog.exchange.load();
  return { grid, make, dialog };
}

const toNumber = (text = "") => Number(text.replaceAll(/[,%]/g, ""));

test("a column compares the dates that the user has selected for it, and other columns stay as they are", async () => {
  const { grid, dialog, make } = await openOverride();
  expect(dialog.currentTimeFrame?.label).toBe("1 Dec 2026 - 20 Dec 2026");
  expect(dialog.previousTimeFrame?.label).toBe("1 Dec 2025 - 20 Dec 2025");
  const untouched = grid.read("change_8");
  const lastYear = dialog.options.find(({ label }) => label === LAST_YEAR);
  if (lastYear) dialog.selectPreviousTimeFrame(lastYear);
  expect(await dialog.save()).toBe(true);

  const before = grid.read("dates3_1").map(toNumber);
  const expected = grid.read("this_1").map((text, row) => {
    const value = before[row] ?? 0;
    return ((100 * (toNumber(text) - value)) / value).toFixed(1);
  });
  expect(grid.read(CHANGE)).toEqual(expected.map((text) => `${text}%`));
  expect(grid.read("change_8")).toEqual(untouched);

  const again = make();
  await again.exchange.load();
  expect([again.currentTimeFrame?.label, again.previousTimeFrame?.label]).toEqual([
    "1 Dec 2026 - 20 Dec 2026",
    LAST_YEAR,
  ]);
});

test("if the dates can't be loaded, nothing can be saved", async () => {
  const { grid, dialog } = await openOverride("change_99");
  expect(dialog.exchange).toMatchObject({
    canRetry: true,
    message: "This column is not in the grid any more.",
  });
  expect(await dialog.save()).toBe(false);
  expect(grid.server.requests.filter(({ path }) => path.endsWith("setoverrides"))).toEqual([]);
});

test("the selected dates are saved with the server's ids, and a server without this feature is reported", async () => {
  const { grid, make } = await openOverride();
  const path = "viewer/api/widgets/getoverrides";
  const frame = { label: "Today", dateSetupId: 12, timeFrame: 0 };
  const body = { options: [{ value: 0, ...frame }], selectedThis: null, selectedLast: 0 };
  grid.server.fail(path, { status: 200, body });
  const dialog = make();
  await dialog.exchange.load();
  await dialog.save();
  const chosen = { thisDateSetupId: 12, lastDateSetupId: 12, lastTimeFrameIndex: 0 };
  expect(grid.server.requests.at(-1)?.json).toMatchObject(chosen);

  grid.server.fail(path, { status: 404 });
  const other = make();
  await other.exchange.load();
  expect(other.exchange).toMatchObject({ message: "Not offered", canRetry: false });
  expect(await other.save()).toBe(false);
});

test("after a failed save, the selected dates stay selected", async () => {
  const { grid, dialog } = await openOverride();
  const [first] = dialog.options;
  if (first) dialog.selectPreviousTimeFrame(first);
  grid.server.fail("viewer/api/widgets/setoverrides", { status: 502 });
  expect(await dialog.save()).toBe(false);
  expect(dialog).toMatchObject({ selectedLast: 0, exchange: { message: "Unexpected" } });
  // The user may select the same dates twice.
  expect(await dialog.save()).toBe(true);
  expect(grid.read(CHANGE)).toEqual(Array(6).fill("0.0%"));
});
