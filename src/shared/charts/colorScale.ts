import { parseColor, type Rgb } from "./colors.ts";
import { hideOverlappingLabels } from "./hideOverlappingLabels.ts";
import type { ChartOptions, ColorAxisOptions, GradientStops, PointOptions } from "./options.ts";
import { isPointRecord } from "./options.ts";
import { type Range, rangeOf } from "./range.ts";
import type { ChartInput } from "./scene.ts";
import { boxPath, type PlacedText, type Shape } from "./shapes.ts";
import { formatAxisValues } from "./template.ts";
import { getChartFont, shortenText } from "./text.ts";
import { theme } from "./theme.ts";
import { roundUpStep } from "./ticks.ts";

/** The number of colours in a colour scale. More of them would look the same, but need more SVG elements. */
const COLOR_COUNT = 64;

const BAR = { height: 8, widest: 240, share: 0.6 } as const;
/** In pixels, between the chart, the colour bar, its labels and the edge. */
const GAP = 4;
/** In pixels. If there is less room beside the colour bar, its title is left out. */
const MIN_TITLE_WIDTH = 60;

/** In pixels. Lower charts have no colour bar, because they need all their height for the points. */
const MIN_CHART_HEIGHT = 140;

/** Converts the `colorValue` of points into colours. */
export interface ColorScale extends Range {
  readonly stops: GradientStops;
  readonly ticks: readonly number[];
  colorOf(point: PointOptions | undefined): string | undefined;
}

function mixColors(one: Rgb, other: Rgb, share: number): string {
  const channel = (name: keyof Rgb) => Math.round(one[name] + (other[name] - one[name]) * share);
  const value = (channel("red") << 16) | (channel("green") << 8) | channel("blue");
  return `#${value.toString(16).padStart(6, "0")}`;
}

/** Returns the colour of a gradient at a position from 0 to 1. */
function colorAt(stops: GradientStops, position: number): string {
  const next = stops.findIndex(([at]) => at >= position);
  const [to, last = ""] = stops.at(next) ?? [1];
  const [from, first = last] = stops[next - 1] ?? [to];
  const [one, other] = [parseColor(first), parseColor(last)];
  if (!one || !other) return last;
  return mixColors(one, other, to > from ? (position - from) / (to - from) : 1);
}

function colorValueRange({ series = [] }: ChartOptions): Range | undefined {
  const values = series.flatMap(({ data = [] }) =>
    data.map((point) => (isPointRecord(point) ? (point.colorValue ?? Number.NaN) : Number.NaN)),
  );
  return rangeOf(values);
}

/**
 * Returns the smallest and the largest value of the colour scale. If the options don't set one of them, it is
 * a round number beyond all data.
 */
function findScaleRange({ min, max }: ColorAxisOptions, data: Range): Range {
  const step = roundUpStep((data.max - data.min) / 4);
  const ends = {
    min: min ?? Math.floor(data.min / step) * step,
    max: max ?? Math.ceil(data.max / step) * step,
  };
  const isOpen = min == null && max == null;
  if (ends.min < ends.max && !(isOpen && data.min === data.max)) return ends;
  // A single value gets the middle colour, so extend the range on both sides of it. If the options set a
  // range without any data, ignore them.
  return isOpen ? { min: data.min - 1, max: data.min + 1 } : findScaleRange({}, data);
}

/** Returns undefined if there is no colour axis, or if no point has a `colorValue`. */
export function createColorScale(options: ChartOptions): ColorScale | undefined {
  const { colorAxis } = options;
  const stops = colorAxis?.stops ?? [];
  const data = colorAxis && colorValueRange(options);
  if (!data || stops.length === 0) return undefined;
  const { min, max } = findScaleRange(colorAxis, data);
  const shades = Array.from({ length: COLOR_COUNT + 1 }, (_, shade) =>
    colorAt(stops, shade / COLOR_COUNT),
  );
  return {
    min,
    max,
    stops,
    ticks: colorAxis.tickPositions ?? [min, (min + max) / 2, max],
    colorOf: (point) => {
      const value = isPointRecord(point) ? point.colorValue : undefined;
      if (typeof value !== "number" || Number.isNaN(value)) return undefined;
      const share = Math.min(Math.max((value - min) / (max - min), 0), 1);
      return shades[Math.round(share * COLOR_COUNT)];
    },
  };
}

function hasColorBar({ options, height }: ChartInput): boolean {
  return options.legend?.enabled !== false && height >= MIN_CHART_HEIGHT;
}

/** Returns 0 if the chart has no colour bar. */
export function getColorBarHeight(input: ChartInput, scale: ColorScale | undefined): number {
  return scale && hasColorBar(input) ? BAR.height + theme.textSize + GAP * 3 : 0;
}

export function drawColorBar(input: ChartInput, scale: ColorScale | undefined): Shape[] {
  const { options, width, height, measure, locale = "en" } = input;
  if (!scale || !hasColorBar(input)) return [];
  const font = getChartFont(input, theme.textSize);
  const { title, labels } = options.colorAxis ?? {};
  const length = Math.min(BAR.widest, width * BAR.share);
  const maxTitleWidth = width - length - GAP * 4;
  const titleText =
    title?.text && maxTitleWidth >= MIN_TITLE_WIDTH
      ? shortenText(title.text, maxTitleWidth, font, measure)
      : "";
  const titleSpace = titleText ? measure(titleText, font) + GAP * 2 : 0;
  const left = Math.round((width - titleSpace - length) / 2 + titleSpace);
  const top = height - getColorBarHeight(input, scale) + GAP;
  const texts = formatAxisValues(scale.ticks, locale, labels?.format);
  const ticks = scale.ticks.map((value, index) => {
    const text = texts[index] ?? "";
    const half = measure(text, font) / 2;
    const valueX = left + ((value - scale.min) / (scale.max - scale.min)) * length;
    const x = Math.min(Math.max(valueX, left + half), left + length - half);
    const isEnd = index === 0 || index === scale.ticks.length - 1;
    const box = { left: x - half - GAP, top: 0, width: (half + GAP) * 2, height: 1 };
    return { text, x, y: top + BAR.height + GAP / 2 + font.size, box, rank: isEnd ? 1 : 0 };
  });
  const shown = hideOverlappingLabels(ticks).map(({ text, x, y }): PlacedText => ({ text, x, y }));
  const appearance = { font, color: theme.softTextColor } as const;
  return [
    {
      kind: "path",
      d: boxPath({ left, top, width: length, height: BAR.height }),
      fill: { linearGradient: { x1: 0, y1: 0, x2: 1, y2: 0 }, stops: scale.stops },
    },
    { kind: "texts", ...appearance, anchor: "middle", texts: shown },
    ...(titleText
      ? [
          {
            kind: "texts",
            ...appearance,
            anchor: "end",
            texts: [{ text: titleText, x: left - GAP * 2, y: top + BAR.height }],
          } as const,
        ]
      : []),
  ];
}
