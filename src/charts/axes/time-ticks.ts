import { formatDate } from "../dates.ts";
import type { MemberAxisOptions, Period } from "../options.ts";
import type { Font, MeasureText } from "../text.ts";

const MOST_TICKS = 50;
const LABEL_GAP = 3;

const formatNames: { readonly [timeUnit: string]: string } = {
  daily: "day",
  weekly: "week",
  monthly: "month",
};

export interface TimeScale {
  /** The dates that the data have, ascending. */
  readonly dates: readonly number[];
  readonly length: number;
  /** Where the axis ends. */
  readonly max: number;
  /** Width of a typical label. */
  readonly labelWidth: number;
}

/** Spans that hold a whole number of data intervals, each as long as a label needs at least. */
function tickIntervalFor(dates: readonly number[], labelInterval: number): number {
  const dataInterval = ((dates.at(-1) ?? 0) - (dates[0] ?? 0)) / dates.length;
  return Math.round(dataInterval * Math.max(Math.ceil(labelInterval / dataInterval), 1));
}

/** Dates of the data to put a label at, and always the last one. */
export function periodTickPositioner({ dates, length, max, labelWidth }: TimeScale): number[] {
  const first = dates[0];
  const last = dates.at(-1);
  if (first === undefined || last === undefined) return [];
  if (first === last) return [first];

  const labelInterval =
    ((last - first) * (labelWidth + LABEL_GAP)) / Math.max(length, labelWidth, 1);
  const tickInterval = Math.max(tickIntervalFor(dates, labelInterval), 1);
  const roundedMax = Math.ceil(max / tickInterval) * tickInterval;
  const ticks = [first];
  let index = 1;
  let previous = first;
  for (
    let at = first + tickInterval;
    at <= roundedMax && ticks.length < MOST_TICKS;
    at += tickInterval
  ) {
    const least = Math.max(at, previous + labelInterval);
    while (index < dates.length && (dates[index] ?? 0) < least) index++;
    const date = dates[index];
    if (date === undefined) break;
    ticks.push(date);
    previous = date;
  }
  ticks.push(Math.min(last, max));
  return ticks;
}

/** The data's dates, and where the axis reaches softly beyond them. */
export function labelDates(
  dates: readonly number[],
  { softMin, softMax }: MemberAxisOptions,
): readonly number[] {
  const all = [...dates];
  if (typeof softMin === "number" && softMin !== all[0]) all.unshift(softMin);
  if (typeof softMax === "number" && softMax !== all.at(-1)) all.push(softMax);
  return all;
}

function dateFormatOf({ timeUnit = "", dateTimeLabelFormats = {} }: MemberAxisOptions): string {
  return dateTimeLabelFormats[formatNames[timeUnit] ?? "day"] ?? "%e %b %Y";
}

function periodOf(time: number, periods: readonly Period[]): Period | undefined {
  const [first] = periods;
  const last = periods.at(-1);
  if (first && time <= first.last) return first;
  if (last && time >= last.first) return last;
  return periods.find((period) => time >= period.first && time <= period.last);
}

/** Names the date, or the period that holds it. */
export function timeLabel(time: number, options: MemberAxisOptions, locale: string): string {
  const period =
    options.timeUnit === "period" ? periodOf(time, options.periodData ?? []) : undefined;
  return period?.period ?? formatDate(time, dateFormatOf(options), locale);
}

/** A late day of each month: written out, the widest that a date gets. */
const sampleDates = Array.from({ length: 12 }, (_, month) => Date.UTC(2000, month, 28));

/** Width of the longest label to expect. */
export function typicalLabelWidth(
  options: MemberAxisOptions,
  locale: string,
  font: Font,
  measure: MeasureText,
): number {
  const texts =
    options.timeUnit === "period"
      ? (options.periodData ?? []).map(({ period }) => period)
      : sampleDates.map((date) => formatDate(date, dateFormatOf(options), locale));
  return Math.max(...texts.map((text) => measure(text, font)), 0);
}
