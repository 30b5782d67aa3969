import {
  type DateRange,
  type Day,
  firstDayOfMonth,
  monthOf,
  yearBefore,
} from "../../company/calendar.ts";
import type { ComparedRange, DateSetup } from "./DateSetup.ts";
import {
  listPeriods,
  periodBefore,
  periodOf,
  RESOLUTION,
  type Weekly,
  wholePeriods,
} from "./periods.ts";

/** The user has entered a start and an end. */
export const OWN_DATES = 0;
/** The third preset of each resolution, such as "Last 30 days". */
export const SEVERAL_DAYS = 3;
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
const SEVERAL = {
  [RESOLUTION.day]: 30,
  [RESOLUTION.week]: 4,
  [RESOLUTION.month]: 12,
  [RESOLUTION.quarter]: 4,
  [RESOLUTION.hidden]: 1,
};

export function nameThisPresets({ resolution }: Weekly) {
  return [
    ...NAMES[resolution].map((value, index) => ({ key: index + 1, value })),
    { key: YEAR_TO_DATE, value: "Year to date" },
    { key: OWN_DATES, value: "Own dates" },
  ];
}

export const LAST_PRESETS = [
  { key: SAME_TIME_LAST_YEAR, value: "Same time last year" },
  { key: 2, value: "Time before" },
  { key: OWN_DATES, value: "Own dates" },
];

/** Returns the setup with the ranges that result from the user's choices. */
export function settle(setup: DateSetup, today: Day): DateSetup {
  const range = findRange(setup, today);
  const { compared } = setup;
  if (!compared) return { ...setup, range };
  return { ...setup, range, compared: { ...compared, range: compare(setup, range, compared) } };
}

function findRange(setup: DateSetup, today: Day): DateRange {
  const { isComplete, preset, resolution } = setup;
  if (preset === OWN_DATES) return wholePeriods(setup.range, setup);
  // The previous period is always complete.
  if (preset === 2) return periodBefore(today, 1, setup);
  const present = periodOf(today, setup);
  const last = isComplete && present.last > today ? present.first - 1 : today;
  if (preset === 1) return { first: periodOf(last, setup).first, last };
  if (preset === YEAR_TO_DATE) {
    const month = monthOf(last);
    return { first: firstDayOfMonth(month - (month % 12)), last };
  }
  return { first: periodBefore(last, SEVERAL[resolution] - 1, setup).first, last };
}

function compare(setup: DateSetup, range: DateRange, { isWhole, preset, ...given }: ComparedRange) {
  if (preset === OWN_DATES) return wholePeriods(given.range, setup);
  const isLastYear = preset === SAME_TIME_LAST_YEAR;
  const before = isLastYear ? lastYear(setup, range) : timeBefore(setup, range);
  if (!isWhole && !setup.isComplete) return before;
  const { first, last } = wholePeriods(before, setup);
  // The earlier dates must not contain the period in which the current range starts.
  return {
    first,
    last: isLastYear ? last : Math.min(last, periodOf(range.first, setup).first - 1),
  };
}

/** Weeks are moved by 52 weeks, so that they stay whole weeks. */
function lastYear({ resolution }: Weekly, { first, last }: DateRange): DateRange {
  const days = 52 * 7;
  if (resolution === RESOLUTION.week) return { first: first - days, last: last - days };
  return yearBefore({ first, last });
}

/**
 * Returns the same number of periods before the range. If its last period is incomplete, the earlier one ends
 * at the same point.
 */
function timeBefore(division: Weekly, { first, last }: DateRange): DateRange {
  const count = listPeriods(division, { first, last }).length;
  const present = periodOf(last, division);
  const before = periodBefore(last, count, division);
  const end = last === present.last ? before.last : before.first + last - present.first;
  return { first: periodBefore(first, count, division).first, last: Math.min(end, before.last) };
}
