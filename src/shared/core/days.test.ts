import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { daysOfMonth, listWeekBoundaries, readDay, toServerDate, weekdayOf } from "./days.ts";

const datesOf = (days: readonly string[]) => days.map((day) => Number(day.slice(-2)));

describe.each(["America/Los_Angeles", "Pacific/Auckland", "Asia/Kathmandu"])(
  "calendar days in %s",
  (zone) => {
    beforeEach(() => vi.stubEnv("TZ", zone));
    afterEach(() => vi.unstubAllEnvs());

    test.each([
      ["2024-03-10T00:00:00", "2024-03-10", 0],
      ["2024-03-31T00:00:00Z", "2024-03-31", 0],
      ["2024-09-29T23:59:59.999+13:00", "2024-09-29", 0],
      ["2024-2-29", "2024-02-29", 4],
      ["0001-01-01T00:00:00", "0001-01-01", 1],
    ])("reads %s as the day %s", (text, day, weekday) => {
      expect(readDay(text)).toBe(day);
      expect(weekdayOf(day)).toBe(weekday);
      expect(toServerDate(readDay(text))).toBe(`${day}T00:00:00`);
    });

    test.each([
      ["sunday", true, [3, 10, 17, 24, 31]],
      ["Sunday", false, [4, 11, 18, 25]],
      ["saturday", false, [3, 10, 17, 24, 31]],
      ["friday", true, [1, 8, 15, 22, 29]],
      ["unknown", true, [3, 10, 17, 24, 31]],
    ])("lists the limits of weeks ending on %s (ends: %s)", (weekEnding, isEnd, dates) => {
      expect(datesOf(listWeekBoundaries(2024, 3, weekEnding, isEnd))).toEqual(dates);
    });

    test.each([
      [2024, 2, 29],
      [2023, 2, 28],
      [1900, 2, 28],
      [2024, 12, 31],
    ])("%i-%i has %i days", (year, month, count) => {
      expect(datesOf(daysOfMonth(year, month))).toEqual(
        Array.from({ length: count }, (_, index) => index + 1),
      );
    });
  },
);

test.each([undefined, null, "", "tomorrow", "2024-03"])("no day is read from %j", (text) => {
  expect(toServerDate(readDay(text))).toBe("");
});
