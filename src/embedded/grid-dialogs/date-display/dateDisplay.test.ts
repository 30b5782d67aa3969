import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { openGrid } from "../../host/viewerFixture.ts";

afterEach(() => vi.unstubAllGlobals());

test("headers show their dates in the format that the user has chosen for the widget", async () => {
  const grid = await openGrid("Several Dates", "Regions, at Three Times", DATA_SET.strict);
  const display = async (
    dateDescription: boolean,
    dateDetailed: boolean,
    dateIncludeDayOfWeek: boolean,
  ) => {
    const properties = JSON.stringify({ dateDescription, dateDetailed, dateIncludeDayOfWeek });
    await grid.handle({ action: "updateWidgetContext", properties });
    const { headerMap } = grid.widget.swapGrid.columns;
    return ["dates2", "last"].map((id) => headerMap[id]?.text);
  };
  expect(await display(false, true, false)).toEqual([
    "21 Nov 2026 - 20 Dec 2026",
    "1 Dec 2025 - 20 Dec 2025",
  ]);
  expect(await display(true, false, true)).toEqual(["Last 30 days", "Same time last year"]);
  expect(await display(true, true, true)).toEqual([
    "Last 30 days, Sat 21 Nov 2026 - Sun 20 Dec 2026",
    "Same time last year, Mon 1 Dec 2025 - Sat 20 Dec 2025",
  ]);
  // With neither a description nor detailed dates, the header would be empty, so it shows the dates.
  expect(await display(false, false, true)).toContain("21 Nov 2026 - 20 Dec 2026");
});
