import { expect, test } from "vitest";
import { addSoftEnds, findTickDates, formatDateLabel } from "./timeTicks.ts";

const DAY = 86_400_000;

function days(from: number, to: number): number[] {
  return Array.from({ length: to - from + 1 }, (_, index) => (from + index) * DAY);
}

test("thirty days have a label on every third day and on the last one", () => {
  const scale = { dates: days(0, 29), length: 600, max: 29 * DAY, labelWidth: 40 };
  const ticks = findTickDates(scale).map((tick) => tick / DAY);
  expect(ticks).toEqual([0, 3, 6, 9, 12, 15, 18, 21, 24, 27, 29]);
});

test("the labels of weeks are evenly spaced, even after a short first week", () => {
  const weeks = [0, ...Array.from({ length: 52 }, (_, week) => 4 + week * 7)];
  const dates = weeks.map((day) => day * DAY);
  const scale = { dates, length: 450, max: 361 * DAY, labelWidth: 40 };
  const ticks = findTickDates(scale).slice(1, -1);
  const distances = ticks.slice(1).map((tick, index) => (tick - (ticks[index] ?? 0)) / DAY);
  expect(new Set(distances).size).toBe(1);
});

test.each([
  ["one date has one label", { dates: [5 * DAY], length: 300, max: 5 * DAY, labelWidth: 40 }, 1],
  ["an axis without dates has no labels", { dates: [], length: 300, max: 0, labelWidth: 40 }, 0],
  [
    "an axis without any length has labels at both ends",
    { dates: days(0, 9), length: 0, max: 9 * DAY, labelWidth: 0 },
    2,
  ],
  [
    "an axis never has more than 51 labels",
    { dates: days(0, 5000), length: 9000, max: 5000 * DAY, labelWidth: 20 },
    51,
  ],
])("%s", (_, scale, count) => {
  expect(findTickDates(scale)).toHaveLength(count);
});

test("the option softMin extends the axis, but doesn't change the data", () => {
  const dates = days(1, 3);
  expect(addSoftEnds(dates, { softMin: 0, softMax: 3 * DAY })).toEqual(days(0, 3));
  expect(dates).toEqual(days(1, 3));
});

test("labels contain the date in the format for the time unit, or the name of the period", () => {
  const dateTimeLabelFormats = { day: "%m/%d", month: "%b %Y" };
  expect(formatDateLabel(31 * DAY, { timeUnit: "daily", dateTimeLabelFormats }, "en")).toBe(
    "02/01",
  );
  expect(formatDateLabel(31 * DAY, { timeUnit: "monthly", dateTimeLabelFormats }, "en")).toBe(
    "Feb 1970",
  );

  const periodData = [
    { first: 0, last: 9, period: "P1" },
    { first: 10, last: 19, period: "P2" },
    { first: 20, last: 29, period: "P3" },
  ];
  const labels = [-5, 12, 99].map((time) =>
    formatDateLabel(time, { timeUnit: "period", periodData }, "en"),
  );
  expect(labels).toEqual(["P1", "P2", "P3"]);
});
