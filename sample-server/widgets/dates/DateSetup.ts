import {
  type DateRange,
  formatRange,
  toDay,
  toIsoDateTime,
  yearOf,
} from "../../company/calendar.ts";
import { type Fields, toFields } from "../json.ts";
import {
  hasCompanyPeriods,
  listPeriods,
  type PeriodDivision,
  RESOLUTION,
  RESOLUTIONS,
  WEEKDAYS,
} from "./periods.ts";
import { COMPARISON_PRESETS, listRangePresets, OWN_DATES } from "./presets.ts";

/** Returns the id of a setup that the widget has from the start. */
export function makeInitialSetupId(index: number): string {
  return String(index + 1);
}

/** Dates that a widget shows, and those with which it compares them. */
export interface DateSetup extends PeriodDivision {
  /** Filters for these dates contain this id. It stays the same when other dates are removed. */
  readonly id: string;
  readonly preset: number;
  readonly range: DateRange;
  /** The range ends with the last complete period. */
  readonly isComplete: boolean;
  readonly compared?: ComparedRange | undefined;
  /** The name that a user has entered. */
  readonly name?: string | undefined;
}

export interface ComparedRange {
  readonly preset: number;
  readonly range: DateRange;
  /** Compares with whole periods, even if the current one isn't over yet. */
  readonly hasWholePeriods: boolean;
}

export function getSetupName({ name, range }: DateSetup): string {
  return name || formatRange(range);
}

/** Returns the setup in the format that clients get and send back. */
export function describeDateSetup(setup: DateSetup, availableDates: DateRange) {
  const { compared, id, isComplete, name, preset, range, resolution, weekEnding } = setup;
  const presets = listRangePresets(setup);
  return {
    id,
    resolution,
    weekEnding: WEEKDAYS[weekEnding],
    thisSetup: {
      range: {
        ...describeRange(setup, range, availableDates),
        selectedPreset: presets.find(({ key }) => key === preset),
        mostRecentComplete: isComplete,
      },
    },
    lastSetup: compared
      ? {
          range: {
            ...describeRange(setup, compared.range, availableDates),
            selectedPreset: COMPARISON_PRESETS.find(({ key }) => key === compared.preset),
            comparison: compared.hasWholePeriods ? "completeLastPeriod" : "matchingTimeFrames",
          },
        }
      : null,
    customName: getSetupName(setup),
    ...(name && { name }),
  };
}

function describeRange(setup: DateSetup, { first, last }: DateRange, availableDates: DateRange) {
  const dates = {
    startDate: toIsoDateTime(first),
    endDate: toIsoDateTime(last),
  };
  const periods = listCompanyPeriods(setup, availableDates);
  if (periods.length === 0) return dates;
  const find = (day: number) => periods.findIndex((period) => period.last >= day);
  return {
    ...dates,
    startPeriodIndex: find(first),
    endPeriodIndex: find(last),
    // Some servers send years as numbers, others as text.
    startPeriodYear: String(yearOf(first)),
    endPeriodYear: String(yearOf(last)),
  };
}

/**
 * Returns the table of the company's own periods. It includes all dates with figures, and those of the setup.
 */
export function listCompanyPeriods(setup: DateSetup, availableDates: DateRange): DateRange[] {
  const { compared = setup, range, resolution } = setup;
  if (!hasCompanyPeriods(resolution)) return [];
  const ranges = [availableDates, range, compared.range];
  return listPeriods(setup, {
    first: Math.min(...ranges.map(({ first }) => first)),
    last: Math.max(...ranges.map(({ last }) => last)),
  });
}

/** Setups that were added one after the other may have the same id. All but the first get a new one. */
export function readSetups(setups: readonly unknown[]): DateSetup[] {
  const ids: string[] = [];
  return setups.map(readSetup).map((setup) => {
    const id = setup.id && !ids.includes(setup.id) ? setup.id : nextId(ids);
    ids.push(id);
    return { ...setup, id };
  });
}

export function nextId(ids: readonly string[]): string {
  return String(Math.max(0, ...ids.map(Number)) + 1);
}

export function readSetup(data: unknown): DateSetup {
  const { id, resolution, weekEnding, thisSetup, lastSetup, name } = toFields(data);
  const now = toFields(toFields(thisSetup).range);
  const before = toFields(toFields(lastSetup).range);
  return {
    id: typeof id === "string" ? id : "",
    resolution: RESOLUTIONS.find(({ key }) => key === resolution)?.key ?? RESOLUTION.day,
    weekEnding: Math.max(0, WEEKDAYS.indexOf(String(weekEnding))),
    preset: readPreset(now),
    range: readRange(now),
    isComplete: now.mostRecentComplete === true,
    compared: lastSetup
      ? {
          preset: readPreset(before),
          range: readRange(before),
          hasWholePeriods: before.comparison === "completeLastPeriod",
        }
      : undefined,
    name: typeof name === "string" ? name : undefined,
  };
}

function readPreset({ selectedPreset }: Fields): number {
  return Number(toFields(selectedPreset).key ?? OWN_DATES);
}

/** Ignores the time and its zone, so that the dates are the same wherever client and server are. */
function readRange({ startDate, endDate }: Fields): DateRange {
  const [start = 0, end = 0] = [startDate, endDate].map((date) => toDay(String(date).slice(0, 10)));
  return { first: start, last: end };
}
