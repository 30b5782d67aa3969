import { hideOverlappingLabels } from "../../hideOverlappingLabels.ts";
import { mergeRanges, type Range, rangeOf } from "../../range.ts";
import { formatAxisValues } from "../../template.ts";
import { lineHeight } from "../../text.ts";
import { roundUpStep, ticksWithin } from "../../ticks.ts";
import type { Series } from "../series.ts";
import {
  getDistanceFromAxisStart,
  getMaxRotatedLength,
  keepLabelInChart,
  type MainAxis,
  type MainAxisInput,
  type MainLabel,
} from "./mainAxis.ts";
import { getRotatedSize, getVerticalLabelOffset } from "./placeText.ts";
import { addSoftEnds, findTickDates, formatDateLabel, getMaxDateLabelWidth } from "./timeTicks.ts";

const NUMBER_INTERVAL_PX = 100;
/** In pixels. With less space between them, two labels would look like one. */
const LABEL_GAP = 3;

/** Servers may have sorted the points by their values, not by their dates. */
function sortNumbers(numbers: readonly number[]): readonly number[] {
  return [...Float64Array.from(numbers).sort()];
}

/** Returns the smallest distance between neighbouring points, in units of the axis. */
function findSmallestGap(series: readonly Series[]): number {
  let least = Number.POSITIVE_INFINITY;
  for (const { xs } of series) {
    const sorted = sortNumbers(xs);
    for (let index = 1; index < sorted.length; index++) {
      const gap = (sorted[index] ?? 0) - (sorted[index - 1] ?? 0);
      if (gap > 0 && gap < least) least = gap;
    }
  }
  return Number.isFinite(least) ? least : 1;
}

function rangeOfPoints(input: MainAxisInput): {
  readonly range: Range;
  readonly pointRange: number;
} {
  const { options, series } = input;
  const { min, max, softMin, softMax } = options;
  const soft = [softMin, softMax].filter((value) => typeof value === "number");
  const data = mergeRanges(...series.map(({ xs }) => rangeOf(xs)), rangeOf(soft)) ?? {
    min: 0,
    max: 1,
  };
  const columns = series.filter(({ type }) => type.hasColumns);
  const pointRange = columns.length > 0 ? findSmallestGap(columns) : 0;
  const range = {
    min: (min ?? data.min) - pointRange / 2,
    max: (max ?? data.max) + pointRange / 2,
  };
  if (range.min < range.max) return { range, pointRange };
  return { range: { min: range.min - 0.5, max: range.max + 0.5 }, pointRange };
}

/** If labels overlap, the last one is shown, then the first one, and then the others. */
function placeLabelsAt(
  input: MainAxisInput,
  range: Range,
  ticks: readonly (readonly [number, string])[],
): Pick<MainAxis, "labels" | "labelThickness"> {
  const { length, isVertical, font, measure } = input;
  const height = lineHeight(font);
  const rotation = isVertical ? 0 : (input.options.labels?.rotation ?? 0);
  const shift = getAlignmentShift(
    input,
    ticks.map(([, text]) => text),
  );
  const labels = ticks.map(([value, text], index) => {
    const width = measure(text, font);
    const size = isVertical || rotation ? height : width;
    const valuePosition = getDistanceFromAxisStart(value, range, length) + shift;
    const position = rotation ? valuePosition : keepLabelInChart(valuePosition, size, input);
    const gap = isVertical ? 0 : LABEL_GAP;
    const box = { left: position - size / 2, top: 0, width: size + gap, height: 1 };
    const rank = index === ticks.length - 1 ? 2 : index === 0 ? 1 : 0;
    return { position, value, lines: [text], row: 0, isBold: false, width, rotation, box, rank };
  });
  const shown: readonly MainLabel[] = hideOverlappingLabels(
    labels.filter(
      ({ position, width }) => !rotation || width <= getMaxRotatedLength(position, rotation, input),
    ),
  );
  const widest = Math.max(...shown.map(({ width }) => width), 0);
  const [, below] = getRotatedSize(widest, font, rotation);
  const drop = getVerticalLabelOffset(input.options.labels, font);
  return { labels: shown, labelThickness: isVertical ? widest : below + drop };
}

/**
 * Returns how far labels move if they are aligned to the left or right of their ticks. All of them move by
 * the same distance, which keeps the outermost one inside the chart.
 */
function getAlignmentShift(
  { isVertical, options, spaceBefore, spaceAfter, font, measure }: MainAxisInput,
  texts: readonly string[],
): number {
  const align = options.labels?.align;
  if (isVertical || !align || align === "center") return 0;
  const shiftOf = (text: string | undefined, room: number) => {
    const half = measure(text ?? "", font) / 2;
    return Math.max(Math.min(half, room - half), 0);
  };
  return align === "right" ? -shiftOf(texts[0], spaceBefore) : shiftOf(texts.at(-1), spaceAfter);
}

export function layOutDateAxis(input: MainAxisInput): MainAxis {
  const { options, series, length, isVertical, font, measure, locale } = input;
  const { range, pointRange } = rangeOfPoints(input);
  const longest = series.reduce<readonly number[]>(
    (dates, { xs }) => (xs.length > dates.length ? xs : dates),
    [],
  );
  const labelWidth = isVertical
    ? lineHeight(font)
    : getMaxDateLabelWidth(options, locale, font, measure);
  const dates = addSoftEnds(sortNumbers(longest), options);
  const ticks = findTickDates({ dates, length, max: range.max, labelWidth });
  const texts = [...new Set(ticks)].map(
    (tick) => [tick, formatDateLabel(tick, options, locale)] as const,
  );
  return {
    showsMembers: false,
    range,
    pointRange,
    ...placeLabelsAt(input, range, texts),
    groupLevels: [],
  };
}

export function layOutNumberAxis(input: MainAxisInput): MainAxis {
  const { range, pointRange } = rangeOfPoints(input);
  const { options, length } = input;
  const count = Math.max(length / NUMBER_INTERVAL_PX, 1);
  const interval = options.tickInterval ?? roundUpStep((range.max - range.min) / count);
  const labels = placeNumberLabels(input, range, interval);
  return { showsMembers: false, range, pointRange, ...labels, groupLevels: [] };
}

/**
 * Labels all multiples of the interval. An axis without points has no labels, because its range would be
 * meaningless.
 */
export function placeNumberLabels(input: MainAxisInput, range: Range, interval: number) {
  const { options, series, length, locale } = input;
  const hasPoints = series.some(({ xs }) => xs.length > 0);
  const inside = hasPoints ? ticksWithin(range, interval, length) : [];
  const texts = formatAxisValues(inside, locale, options.labels?.format);
  const ticks = inside.map((at, index) => [at, texts[index] ?? ""] as const);
  return placeLabelsAt(input, range, ticks);
}
