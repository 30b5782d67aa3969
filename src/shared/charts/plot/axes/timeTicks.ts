import { formatUtcDate } from "../../dates.ts";
import type { MainAxisOptions, Period } from "../../options.ts";
import type { Font, MeasureText } from "../../text.ts";

const MAX_TICKS = 50;
const LABEL_GAP = 3;

const formatNames: { readonly [timeUnit: string]: string } = {
  daily: "day",
  weekly: "week",
  monthly: "month",
};

export interface TimeScale {
  /** The dates of the data, in ascending order. */
  readonly dates: readonly number[];
  readonly length: number;
  readonly max: number;
  /** In pixels. */
  readonly labelWidth: number;
}

/**
 * Returns the dates that get a label. The last date always has one. The distances are equal if those between
 * the data are.
 */
export function findTickDates({ dates, length, max, labelWidth }: TimeScale): number[] {
  const first = dates[0];
  const last = dates.at(-1);
  if (first === undefined || last === undefined) return [];
  if (first === last) return [first];

  const labelInterval =
    ((last - first) * (labelWidth + LABEL_GAP)) / Math.max(length, labelWidth, 1);
  const dataInterval = (last - first) / dates.length;
  const dataPerTick = Math.max(Math.ceil(labelInterval / dataInterval), 1);
  // The least time between two labels. It is half an interval shorter than the average, because months have
  // different lengths.
  const least = Math.max(dataInterval * (dataPerTick - 0.5), labelInterval);
  const ticks = [first];
  let previous = first;
  for (const date of dates) {
    if (date > max || ticks.length === MAX_TICKS) break;
    if (date - previous < least) continue;
    ticks.push(date);
    previous = date;
  }
  ticks.push(Math.min(last, max));
  return ticks;
}

/** Adds the options `softMin` and `softMax` to the dates, because the axis includes them. */
export function addSoftEnds(
  dates: readonly number[],
  { softMin, softMax }: MainAxisOptions,
): readonly number[] {
  const all = [...dates];
  if (typeof softMin === "number" && softMin !== all[0]) all.unshift(softMin);
  if (typeof softMax === "number" && softMax !== all.at(-1)) all.push(softMax);
  return all;
}

function getDateFormat({ timeUnit = "", dateTimeLabelFormats }: MainAxisOptions): string {
  return dateTimeLabelFormats?.[formatNames[timeUnit] ?? "day"] ?? "%e %b %Y";
}

function findPeriod(time: number, periods: readonly Period[]): Period | undefined {
  const [first] = periods;
  const last = periods.at(-1);
  if (first && time <= first.last) return first;
  if (last && time >= last.first) return last;
  return periods.find((period) => time >= period.first && time <= period.last);
}

/** Returns a date such as "5 Mar 2026", or the name of the period that contains the date. */
export function formatDateLabel(time: number, options: MainAxisOptions, locale: string): string {
  const period =
    options.timeUnit === "period" ? findPeriod(time, options.periodData ?? []) : undefined;
  return period?.period ?? formatUtcDate(time, getDateFormat(options), locale);
}

/** One date of each month, to find the widest label. Each day has two digits. */
const sampleDates = Array.from({ length: 12 }, (_, month) => Date.UTC(2000, month, 28));
const cachedSamples = new Map<string, readonly string[]>();

/** Caches the texts, because the charts of a page have only a few date formats. */
function getSampleTexts(format: string, locale: string): readonly string[] {
  const key = `${locale} ${format}`;
  const texts =
    cachedSamples.get(key) ?? sampleDates.map((date) => formatUtcDate(date, format, locale));
  cachedSamples.set(key, texts);
  return texts;
}

export function getMaxDateLabelWidth(
  options: MainAxisOptions,
  locale: string,
  font: Font,
  measure: MeasureText,
): number {
  const texts =
    options.timeUnit === "period"
      ? (options.periodData ?? []).map(({ period }) => period)
      : getSampleTexts(getDateFormat(options), locale);
  return Math.max(...texts.map((text) => measure(text, font)), 0);
}
