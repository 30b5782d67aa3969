import { expect, test } from "vitest";
import { formatRange, toDay } from "../../company/calendar.ts";
import type { DateSetup } from "./DateSetup.ts";
import { RESOLUTION } from "./periods.ts";
import { calculateRanges, YEAR_TO_DATE } from "./presets.ts";

const TODAY = toDay("2026-12-20");
const LAST = 2;
const TIME_BEFORE = 2;

function settleDates(setup: Partial<DateSetup>, isWhole = false) {
  const range = { first: TODAY, last: TODAY };
  const compared = { preset: TIME_BEFORE, range, hasWholePeriods: isWhole };
  const common = { resolution: RESOLUTION.month, weekEnding: 6, preset: LAST, isComplete: false };
  const settled = calculateRanges({ id: "1", ...common, range, compared, ...setup }, TODAY);
  return [settled.range, settled.compared?.range ?? range].map(formatRange);
}

test.each([RESOLUTION.month, RESOLUTION.quarter, RESOLUTION.week])(
  "the last period is always complete (resolution %s)",
  (resolution) => {
    const [last] = settleDates({ resolution });
    expect(settleDates({ resolution, isComplete: true })[0]).toBe(last);
  },
);

test("whole periods for comparison end before the current range starts", () => {
  const weeks = { resolution: RESOLUTION.week, preset: YEAR_TO_DATE };
  const [now, before] = settleDates(weeks, true);
  expect(now).toBe("1 Jan 2026 - 20 Dec 2026");
  expect(before).toMatch(/ - 28 Dec 2025$/);
});

test("a whole month is compared with the whole month before, and part of a month with the same days", () => {
  const part = { preset: 1 };
  expect(settleDates({})).toEqual(["1 Nov 2026 - 30 Nov 2026", "1 Oct 2026 - 31 Oct 2026"]);
  expect(settleDates(part)).toEqual(["1 Dec 2026 - 20 Dec 2026", "1 Nov 2026 - 20 Nov 2026"]);
});
