import {
  countMonthsSinceYearZero,
  type DateRange,
  type Day,
  firstDayOfMonth,
  shiftOneYearBack,
} from "../../company/calendar.ts";
import type { ComparedRange, DateSetup } from "./DateSetup.ts";
import {
  extendToWholePeriods,
  findEarlierPeriod,
  findPeriod,
  listPeriods,
  type PeriodDivision,
  RESOLUTION,
} from "./periods.ts";

/** The user has entered a start and an end. */
export const OWN_DATES = 0;
/** The third preset of each resolution, such as "Last 30 days". */
export const SEVERAL_PERIODS = 3;
export const YEAR_TO_DATE = 4;
export const SAME_TIME_LAST_YEAR = 1;

const NAMES = {
  [RESOLUTION.day]: ["Today", "Yesterday", "Last 30 days"],
  [RESOLUTION.week]: ["This week", "Last week", "Last 4 weeks"],
  [RESOLUTION.month]: ["This month", "Last month", "Last 12 months"],
  [RESOLUTION.quarter]: ["This quarter", "Last quarter", "Last 4 quarters"],
  [RESOLUTION.hidden]: [],
};

/** The number of periods in the third preset. */
const PERIODS_IN_PRESET = {
  [RESOLUTION.day]: 30,
  [RESOLUTION.week]: 4,
  [RESOLUTION.month]: 12,
  [RESOLUTION.quarter]: 4,
  [RESOLUTION.hidden]: 1,
};

export function listRangePresets({ resolution }: PeriodDivision) {
  return [
    ...NAMES[resolution].map((value, index) => ({ key: index + 1, value })),
    { key: YEAR_TO_DATE, value: "Year to date" },
    { key: OWN_DATES, value: "Own dates" },
  ];
}

export const COMPARISON_PRESETS = [
  { key: SAME_TIME_LAST_YEAR, value: "Same time last year" },
  { key: 2, value: "Time before" },
  { key: OWN_DATES, value: "Own dates" },
];

/** Returns the setup with the ranges that result from the user's choices. */
export function calculateRanges(setup: DateSetup, today: Day): DateSetup {
  const range = findRange(setup, today);
  const { compared } = setup;
  if (!compared) return { ...setup, range };
  return {
    ...setup,
    range,
    compared: { ...compared, range: findComparedRange(setup, range, compared) },
  };
}

function findRange(setup: DateSetup, today: Day): DateRange {
  const { isComplete, preset, resolution } = setup;
  if (preset === OWN_DATES) return extendToWholePeriods(setup.range, setup);
  // The previous period is always complete.
  if (preset === 2) return findEarlierPeriod(today, 1, setup);
  const currentPeriod = findPeriod(today, setup);
  const last = isComplete && currentPeriod.last > today ? currentPeriod.first - 1 : today;
  if (preset === 1) return { first: findPeriod(last, setup).first, last };
  if (preset === YEAR_TO_DATE) {
    const month = countMonthsSinceYearZero(last);
    return { first: firstDayOfMonth(month - (month % 12)), last };
  }
  return { first: findEarlierPeriod(last, PERIODS_IN_PRESET[resolution] - 1, setup).first, last };
}

function findComparedRange(
  setup: DateSetup,
  range: DateRange,
  { hasWholePeriods, preset, ...compared }: ComparedRange,
) {
  if (preset === OWN_DATES) return extendToWholePeriods(compared.range, setup);
  const isLastYear = preset === SAME_TIME_LAST_YEAR;
  const earlierRange = isLastYear
    ? findSameTimeLastYear(setup, range)
    : findTimeBefore(setup, range);
  if (!hasWholePeriods && !setup.isComplete) return earlierRange;
  const { first, last } = extendToWholePeriods(earlierRange, setup);
  // The earlier dates must not contain the period in which the current range starts.
  return {
    first,
    last: isLastYear ? last : Math.min(last, findPeriod(range.first, setup).first - 1),
  };
}

/** Weeks are moved by 52 weeks, so that they stay whole weeks. */
function findSameTimeLastYear(
  { resolution }: PeriodDivision,
  { first, last }: DateRange,
): DateRange {
  const days = 52 * 7;
  if (resolution === RESOLUTION.week) return { first: first - days, last: last - days };
  return shiftOneYearBack({ first, last });
}

/**
 * Returns the same number of periods before the range. If its last period is incomplete, the earlier one ends
 * at the same point.
 */
function findTimeBefore(division: PeriodDivision, { first, last }: DateRange): DateRange {
  const count = listPeriods(division, { first, last }).length;
  const currentPeriod = findPeriod(last, division);
  const before = findEarlierPeriod(last, count, division);
  const end = last === currentPeriod.last ? before.last : before.first + last - currentPeriod.first;
  return {
    first: findEarlierPeriod(first, count, division).first,
    last: Math.min(end, before.last),
  };
}
