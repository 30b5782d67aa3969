import type { ColorAxisOptions } from "../../../shared/charts/options.ts";
import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { readNumber } from "../../../shared/core/readers.ts";
import type { WidgetChart } from "../WidgetChart.ts";

/**
 * The middle value only gets a tick if it is at least this far from both ends of the scale. The whole scale
 * is 1.
 */
const MIN_TICK_DISTANCE = 0.2;

/**
 * The values that get the first, the last and the middle colour of the scale. The widget's designer has
 * chosen them.
 */
interface Thresholds {
  readonly min: number;
  readonly max: number;
  readonly center: number | undefined;
}

function readThresholds(settings: JsonObject | undefined): Thresholds | undefined {
  const { colorStyleParameters: styles } = toObject(settings);
  const { colorStyle } = toObject(Array.isArray(styles) ? styles[0] : undefined);
  const { manualAlign, userColorThresholds } = toObject(colorStyle);
  const { min: low, max: high, center } = toObject(userColorThresholds);
  const [min, max] = [readNumber(low), readNumber(high)];
  if (manualAlign !== true || min === undefined || max === undefined) return undefined;
  const round = (value: number) => Math.round(value * 100) / 100;
  const ends = { min: round(min), max: round(max) };
  if (ends.min >= ends.max) return undefined;
  return { ...ends, center: readNumber(center) };
}

/** Returns the position of the middle colour on the scale, from 0 to 1. */
function findMiddlePosition({ min, max, center }: Thresholds): number {
  return center === undefined ? 0.5 : Math.min(Math.max((center - min) / (max - min), 0), 1);
}

function createScale(colors: readonly string[], thresholds: Thresholds): ColorAxisOptions {
  const { min, max, center } = thresholds;
  const middle = findMiddlePosition(thresholds);
  const hasMiddle =
    colors.length > 2 &&
    center !== undefined &&
    middle > MIN_TICK_DISTANCE &&
    middle < 1 - MIN_TICK_DISTANCE;
  return { min, max, tickPositions: hasMiddle ? [min, center, max] : [min, max] };
}

function isColor(stop: unknown): stop is string {
  return typeof stop === "string";
}

/**
 * Completes the colour scale, which replaces the legend. If the server only sends a list of colours, they get
 * equal distances. The designer can choose another position for the middle one of three colours.
 */
export function withColorAxis(
  chart: WidgetChart,
  settings?: JsonObject,
  isLegendHidden = false,
): WidgetChart {
  // Some servers send the colour axis in a list.
  const { colorAxis, ...plain } = chart;
  const [axis] = [colorAxis ?? []].flat();
  if (!axis?.stops?.length) return plain;
  const legend = { ...chart.legend, enabled: !isLegendHidden };
  const serverStops: readonly unknown[] = axis.stops;
  const colors = serverStops.filter(isColor);
  if (colors.length === 0) return { ...chart, legend, colorAxis: axis };
  const thresholds = readThresholds(settings);
  const middle = colors.length === 3 && thresholds ? findMiddlePosition(thresholds) : 0.5;
  const getPosition = (index: number) =>
    colors.length === 3 && index === 1 ? middle : index / Math.max(colors.length - 1, 1);
  const stops = colors.map((color, index) => [getPosition(index), color] as const);
  const scale = thresholds && createScale(colors, thresholds);
  return { ...chart, legend, colorAxis: { ...axis, ...scale, stops } };
}
