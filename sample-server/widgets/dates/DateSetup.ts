import { type DateRange, formatRange, toDay, toIsoTime, yearOf } from "../../company/calendar.ts";
import { type Fields, toFields } from "../json.ts";
import {
  isPeriodTable,
  listPeriods,
  RESOLUTION,
  RESOLUTIONS,
  WEEKDAYS,
  type Weekly,
} from "./periods.ts";
import { LAST_PRESETS, nameThisPresets, OWN_DATES } from "./presets.ts";

/** Returns the id of a setup that the widget has from the start. */
export function idOfSetup(index: number): string {
  return String(index + 1);
}

/** Dates that a widget shows, and those with which it compares them. */
export interface DateSetup extends Weekly {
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
  readonly isWhole: boolean;
}

export function nameSetup({ name, range }: DateSetup): string {
  return name || formatRange(range);
}

/** Returns the setup in the format that clients get and send back. */
export function writeSetup(setup: DateSetup, known: DateRange) {
  const { compared, id, isComplete, name, preset, range, resolution, weekEnding } = setup;
  const presets = nameThisPresets(setup);
  return {
    id,
    resolution,
    weekEnding: WEEKDAYS[weekEnding],
    thisSetup: {
      range: {
        ...writeRange(setup, range, known),
        selectedPreset: presets.find(({ key }) => key === preset),
        mostRecentComplete: isComplete,
      },
    },
    lastSetup: compared
      ? {
          range: {
            ...writeRange(setup, compared.range, known),
            selectedPreset: LAST_PRESETS.find(({ key }) => key === compared.preset),
            comparison: compared.isWhole ? "completeLastPeriod" : "matchingTimeFrames",
          },
        }
      : null,
    customName: nameSetup(setup),
    ...(name && { name }),
  };
}

function writeRange(setup: DateSetup, { first, last }: DateRange, known: DateRange) {
  const dates = {
    startDate: toIsoTime(first),
    endDate: toIsoTime(last),
  };
  const periods = listOwnPeriods(setup, known);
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
export function listOwnPeriods(setup: DateSetup, known: DateRange): DateRange[] {
  const { compared = setup, range, resolution } = setup;
  if (!isPeriodTable(resolution)) return [];
  const ranges = [known, range, compared.range];
  return listPeriods(setup, {
    first: Math.min(...ranges.map(({ first }) => first)),
    last: Math.max(...ranges.map(({ last }) => last)),
  });
}

/** Setups that were added one after the other may have the same id. All but the first get a new one. */
export function readSetups(given: readonly unknown[]): DateSetup[] {
  const ids: string[] = [];
  return given.map(readSetup).map((setup) => {
    const id = setup.id && !ids.includes(setup.id) ? setup.id : nextId(ids);
    ids.push(id);
    return { ...setup, id };
  });
}

export function nextId(ids: readonly string[]): string {
  return String(Math.max(0, ...ids.map(Number)) + 1);
}

export function readSetup(given: unknown): DateSetup {
  const { id, resolution, weekEnding, thisSetup, lastSetup, name } = toFields(given);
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
          isWhole: before.comparison === "completeLastPeriod",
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
