import { defaultColors, solid } from "../../../shared/charts/colors.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import type { WidgetProperties } from "../../widgets/Widget.ts";
import { prepareCrossTab } from "../cross-tab/prepareCrossTab.ts";
import { type ColoredRanges, prepareGauge } from "../gauge/prepareGauge.ts";
import { prepareScattergram } from "../scattergram/prepareScattergram.ts";
import type { WidgetChart, WidgetSeries, WidgetValueAxis } from "../WidgetChart.ts";
import { type ChartKind, chartKinds, mergeConfigs } from "./chartKinds.ts";
import { setupColorAxis } from "./colorAxis.ts";
import { changeColorOpacity } from "./colors.ts";
import { prepareComparative } from "./comparative.ts";
import { handlePlotBandsAndLines } from "./markings.ts";
import { preparePie } from "./pie.ts";

const FILL_OPACITY = 0.3;
const MARKER_RADIUS = 4;

/** Drawing order of the bars of an exception chart, by colour: below target innermost. */
const exceptionOrder = new Map([
  ["#66cc66", 1],
  ["#ef2f41", 0],
  ["#a3e0a3", 3],
  ["#f5828d", 2],
]);

export interface ChartSettings {
  readonly kind: ChartKind;
  readonly properties: WidgetProperties;
  readonly isInverted: boolean;
  /** Whether a drag across the plot marks dates, or points in a box. */
  readonly canSelect: boolean;
  readonly width: number;
  readonly height: number;
  /** The colours of the widget's palette. */
  readonly colors: readonly string[];
  /** Colours that count as nobody's choice. */
  readonly seriesColors?: readonly string[] | undefined;
  readonly colorAxisSettings?: JsonObject | undefined;
  /** The good, bad and middling parts of a gauge's scale. */
  readonly coloredRanges?: ColoredRanges | undefined;
}

function withSeries(
  chart: WidgetChart,
  change: (series: WidgetSeries, index: number) => WidgetSeries,
): WidgetChart {
  return { ...chart, series: (chart.series ?? []).map(change) };
}

function withValueAxes(
  chart: WidgetChart,
  change: (axis: WidgetValueAxis) => WidgetValueAxis,
): WidgetChart {
  return { ...chart, yAxis: (chart.yAxis ?? []).map(change) };
}

/** A colour that somebody chose marks the line, and fills the area lightly. */
function setSeriesColor(series: WidgetSeries, seriesColors: readonly string[]): WidgetSeries {
  const { color, useHighlightColors } = series;
  if (typeof color !== "string" || useHighlightColors) return series;
  if (seriesColors.some((own) => own.toLowerCase() === color.toLowerCase())) return series;
  return { ...series, lineColor: color, fillColor: changeColorOpacity(color, FILL_OPACITY) };
}

function prepareShareTrend(chart: WidgetChart): WidgetChart {
  if (chart.series?.[0]?.stacking !== "percent") return chart;
  const [first, ...others] = chart.yAxis ?? [];
  return first ? { ...chart, yAxis: [{ ...first, ceiling: 100 }, ...others] } : chart;
}

/** The last measure lies behind the others, lightly filled. */
function prepareMMTrend(chart: WidgetChart, colors: readonly string[]): WidgetChart {
  const last = (chart.series?.length ?? 0) - 1;
  return withSeries(chart, (series, index) => {
    if (index !== last) return series;
    const color = series.color ?? colors[index % colors.length];
    return {
      ...series,
      zIndex: 0,
      ...(color && { fillColor: changeColorOpacity(solid(color), FILL_OPACITY) }),
    };
  });
}

function prepareWaterfall(chart: WidgetChart): WidgetChart {
  return withSeries(chart, (series, index) => {
    const last = series.data?.at(-1);
    if (index > 0 || !series.data || last === undefined) return series;
    const total =
      typeof last === "object" && last !== null && !Array.isArray(last)
        ? last
        : { y: Number(last) };
    return { ...series, data: [...series.data.slice(0, -1), { ...total, isSum: true }] };
  });
}

function prepareKind(chart: WidgetChart, settings: ChartSettings): WidgetChart {
  const { kind, colors, seriesColors = defaultColors } = settings;
  const colored = (given: WidgetChart) =>
    withSeries(given, (series) => setSeriesColor(series, seriesColors));
  switch (kind) {
    case chartKinds.comparative:
      return prepareComparative(chart);
    case chartKinds.shareTrend:
      return prepareShareTrend(colored(chart));
    case chartKinds.trend:
    case chartKinds.comparativeTimeSeries:
      return colored(chart);
    case chartKinds.mmTrend:
      return prepareMMTrend(chart, colors);
    case chartKinds.waterfall:
      return prepareWaterfall(chart);
    case chartKinds.crossTab:
      return prepareCrossTab(chart, settings.properties.chartSeriesType);
    case chartKinds.scattergram:
      return prepareScattergram(chart, settings.properties);
    case chartKinds.mix:
      return preparePie(chart, settings.properties, colors);
    case chartKinds.gauge:
      return prepareGauge(chart, settings.properties, settings.coloredRanges);
    default:
      return chart;
  }
}

function isCustom({ autoMin, autoMax, autoTickInterval }: WidgetValueAxis): boolean {
  return autoMin === false || autoMax === false || autoTickInterval === false;
}

/** Lines may leave out zero to show small changes. */
function usesDynamicScaling(chart: WidgetChart, { kind, properties }: ChartSettings): boolean {
  const isPercent = kind === chartKinds.shareTrend && Boolean(properties.showPercent);
  return (
    properties.dynamicAxisScaling === true &&
    properties.chartSeriesType === "line" &&
    chart.canUseDynamicScaling !== false &&
    !isPercent
  );
}

/** Axes with ranges of their own do not share a zero line. */
function scaleFreely(chart: WidgetChart, settings: ChartSettings): WidgetChart {
  const free = (axis: WidgetValueAxis) => ({ ...axis, scaleAtZero: false });
  if (usesDynamicScaling(chart, settings)) {
    return withSeries(withValueAxes(chart, free), (series) =>
      series.type === "column" ? series : { ...series, threshold: null },
    );
  }
  const customCount = (chart.yAxis ?? []).filter(isCustom).length;
  return customCount > 1 ? withValueAxes(chart, free) : chart;
}

/** A series of markers is a line that does not show. */
function setMarkerSeriesTypeProperties(series: WidgetSeries): WidgetSeries {
  if (series.type !== "marker") return series;
  const { markerType, markerRadius = MARKER_RADIUS } = series;
  return {
    ...series,
    type: "line",
    lineWidth: 0,
    marker: {
      ...series.marker,
      enabled: true,
      radius: markerRadius,
      ...(markerType && { symbol: markerType.toLowerCase() }),
    },
  };
}

function orderOf(
  { color }: WidgetSeries,
  kind: ChartKind,
  isInverted: boolean,
): number | undefined {
  if (kind !== chartKinds.exception || !isInverted || typeof color !== "string") return undefined;
  return exceptionOrder.get(color.toLowerCase());
}

/** Makes a server's chart ready to be drawn. The server's own data stay as they are. */
export function prepareChart(given: WidgetChart, settings: ChartSettings): WidgetChart {
  const { kind, width, height, isInverted, canSelect, colors } = settings;
  const merged = mergeConfigs(kind, given);
  const colored = setupColorAxis(merged, settings.properties, settings.colorAxisSettings);
  const prepared = prepareKind(colored, settings);
  const marked = handlePlotBandsAndLines(prepared, { width, height, isInverted });
  const scaled = scaleFreely(marked, settings);
  const isLying = scaled.chart?.inverted === true;
  const ordered = withSeries(scaled, (series, index) => ({
    ...setMarkerSeriesTypeProperties(series),
    index: orderOf(series, kind, isLying) ?? index,
  }));
  return {
    ...ordered,
    colors,
    chart: {
      ...ordered.chart,
      ...(isLying && { panning: false }),
      ...(!canSelect && { zoomType: "" }),
    },
  };
}
