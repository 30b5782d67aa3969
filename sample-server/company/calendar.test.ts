import { expect, it } from "vitest";
import { formatPeriod, formatRange, shiftOneYearBack, splitRange, toDay } from "./calendar.ts";

const range = (first: string, last: string) => ({ first: toDay(first), last: toDay(last) });

it.each([
  ["day", ["30 Dec 2024", "31 Dec 2024", "1 Jan 2025"], "2024-12-30", "2025-01-01"],
  // 6 January 2025 was a Monday.
  ["week", ["2 Jan 2025", "6 Jan 2025", "13 Jan 2025"], "2025-01-02", "2025-01-13"],
  ["month", ["Dec 2024", "Jan 2025"], "2024-12-31", "2025-01-31"],
  ["quarter", ["Q4 2024", "Q1 2025", "Q2 2025"], "2024-11-05", "2025-04-01"],
  ["year", ["2024", "2025"], "2024-02-29", "2025-01-01"],
] as const)("splits a range by %s", (unit, names, first, last) => {
  const parts = splitRange(range(first, last), unit);
  expect(parts.map((part) => formatPeriod(part, unit))).toEqual(names);
  expect(parts.reduce((days, part) => days + part.last - part.first + 1, 0)).toBe(
    toDay(last) - toDay(first) + 1,
  );
});

it("moves a range back by one year, and 29 February to 28 February", () => {
  expect(formatRange(shiftOneYearBack(range("2024-02-29", "2024-12-31")))).toBe(
    "28 Feb 2023 - 31 Dec 2023",
  );
});
