import type { PlotBand } from "../../../shared/charts/options.ts";
import { formatAxisValue } from "../../../shared/charts/template.ts";
import { readBoolean, readNumber, readObject } from "../../../shared/core/readers.ts";
import type { WidgetProperties } from "../../widgets/WidgetProperties.ts";
import { toPointRecord } from "../chartMembers.ts";
import type { ChartSettings } from "../preparation/ChartKind.ts";
import type {
  WidgetChart,
  WidgetPointRecord,
  WidgetSeries,
  WidgetValueAxis,
} from "../WidgetChart.ts";
import { createRingScale } from "./ringScale.ts";

interface ColoredRange {
  readonly display?: boolean;
  readonly min?: number | null;
  readonly max?: number | null;
}

const rangeColors = ["red", "yellow", "green"] as const;

export type ColoredRanges = Readonly<Partial<Record<(typeof rangeColors)[number], ColoredRange>>>;

const readRange = readObject<ColoredRange>({
  display: readBoolean,
  min: readNumber,
  max: readNumber,
});

export const readColoredRanges = readObject<ColoredRanges>({
  red: readRange,
  yellow: readRange,
  green: readRange,
});

function getLowerCaseProperty(properties: WidgetProperties, name: keyof WidgetProperties): string {
  return String(properties[name] ?? "").toLowerCase();
}

export function isNumericGauge(properties: WidgetProperties = {}): boolean {
  return getLowerCaseProperty(properties, "chartSeriesType") === "numeric";
}

/** Returns the visible ranges as bands, limited to the ends of the scale. The scale may run downwards. */
export function toPlotBands({ min, max }: WidgetValueAxis, ranges: ColoredRanges): PlotBand[] {
  const ends = [min ?? Number.NEGATIVE_INFINITY, max ?? Number.POSITIVE_INFINITY];
  const [first, last] = [Math.min(...ends), Math.max(...ends)];
  const clamp = (value: number) => Math.min(Math.max(value, first), last);
  return rangeColors.flatMap((color) => {
    const range = ranges[color];
    if (range?.display !== true) return [];
    return [{ from: clamp(range.min ?? first), to: clamp(range.max ?? last), color }];
  });
}

/** Returns the values at which the ranges meet. A ring has gaps there instead of bands. */
function listBoundaries(bands: readonly PlotBand[], { min, max }: WidgetValueAxis): number[] {
  const ends = bands.flatMap(({ from, to }) => [from, to]);
  return [...new Set(ends)].filter((end) => end !== min && end !== max);
}

/** Returns the point of a gauge, or undefined if it has neither a value nor a text. */
export function getGaugePoint({ series }: WidgetChart): WidgetPointRecord | undefined {
  const point = toPointRecord(series?.[0]?.data?.[0]);
  return point.dataLabelString || typeof point.y === "number" ? point : undefined;
}

/**
 * Returns the text of a gauge's value. If the server has limited `y` to the scale, this is still the actual
 * value.
 */
export function formatGaugeValue(
  { dataLabelString, uncappedY, y }: WidgetPointRecord,
  locale: string,
): string {
  return dataLabelString || formatAxisValue(uncappedY ?? y ?? 0, locale);
}

function prepareRing(
  chart: WidgetChart,
  series: WidgetSeries,
  axis: WidgetValueAxis,
  isCircle: boolean,
): Pick<WidgetChart, "series" | "yAxis"> {
  const point = getGaugePoint(chart);
  const { pointPadding } = series;
  const shaped = {
    ...series,
    type: "solidgauge",
    ...(pointPadding && { innerRadius: `${100 - pointPadding / 10}%` }),
  };
  const { min, max } = axis;
  if (typeof point?.y !== "number" || typeof min !== "number" || typeof max !== "number")
    return { series: [shaped], yAxis: [axis] };
  const uncappedY = point.uncappedY ?? point.y;
  const { y, threshold, ...scale } = createRingScale({ y: point.y, min, max, uncappedY }, isCircle);
  return {
    series: [{ ...shaped, threshold, data: [{ ...point, y }] }],
    yAxis: [{ ...axis, ...scale }],
  };
}

/** Returns the options for a dial, a ring or a straight scale, as the widget's properties require. */
export function createGaugeOptions(
  chart: WidgetChart,
  { properties, coloredRanges: ranges }: ChartSettings,
): WidgetChart {
  const [series] = chart.series ?? [];
  if (!series) return { ...chart, series: [{ type: "gauge" }] };
  const [axis = {}] = chart.yAxis ?? [];
  const type = getLowerCaseProperty(properties, "chartSeriesType");
  const orientation = getLowerCaseProperty(properties, "graphOrientation");
  const bands = ranges && toPlotBands(axis, ranges);
  const banded = { ...axis, ...(bands && { plotBands: bands }) };
  if (type === "linear" || type === "line") {
    const frame = { ...chart.chart, inverted: orientation === "horizontal" };
    const bar = { ...series, type: "lineargauge" };
    return { ...chart, chart: frame, series: [bar], yAxis: [banded] };
  }
  const isCircle = orientation === "circle";
  const frame = { ...chart.chart, secondaryShape: isCircle ? "circle" : "semi-circle" };
  if (properties.isSolid !== true && type !== "solidgauge")
    return { ...chart, chart: frame, series: [{ ...series, type: "gauge" }], yAxis: [banded] };
  const plotLines = listBoundaries(bands ?? [], axis).map((value) => ({ value }));
  const ring = prepareRing(chart, series, { ...axis, plotLines }, isCircle);
  return { ...chart, ...ring, chart: frame };
}
