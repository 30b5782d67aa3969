import type { WidgetChart, WidgetSeries, WidgetValueAxis } from "../WidgetChart.ts";
import { addKindDefaults, type ChartSettings, getKindSetting } from "./ChartKind.ts";
import { mapSeries } from "./mapSeries.ts";
import { preparePlotBandsAndLines } from "./preparePlotBandsAndLines.ts";
import { withColorAxis } from "./withColorAxis.ts";

const MARKER_RADIUS = 4;

function mapValueAxes(
  chart: WidgetChart,
  change: (axis: WidgetValueAxis) => WidgetValueAxis,
): WidgetChart {
  return { ...chart, yAxis: (chart.yAxis ?? []).map(change) };
}

function hasFixedRange({ autoMin, autoMax, autoTickInterval }: WidgetValueAxis): boolean {
  return autoMin === false || autoMax === false || autoTickInterval === false;
}

/** Whether the value axes may omit zero to show small changes. Only lines can do this. */
function usesDynamicScaling(chart: WidgetChart, { properties }: ChartSettings): boolean {
  return (
    properties.dynamicAxisScaling === true &&
    properties.chartSeriesType === "line" &&
    chart.canUseDynamicScaling !== false
  );
}

/**
 * Allows value axes to omit zero if the widget is set up for this, or if several of them have fixed ranges.
 */
function allowAxesWithoutZero(chart: WidgetChart, settings: ChartSettings): WidgetChart {
  const free = (axis: WidgetValueAxis) => ({ ...axis, scaleAtZero: false });
  if (usesDynamicScaling(chart, settings)) {
    return mapSeries(mapValueAxes(chart, free), (series) => ({ ...series, threshold: null }));
  }
  const customCount = (chart.yAxis ?? []).filter(hasFixedRange).length;
  return customCount > 1 ? mapValueAxes(chart, free) : chart;
}

/** Draws a series of markers as an invisible line with markers. */
function convertMarkerSeries(series: WidgetSeries): WidgetSeries {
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

/** Returns the options with which the chart engine draws the server's chart. */
export function createChartOptions(serverChart: WidgetChart, settings: ChartSettings): WidgetChart {
  const { kind, widgetInfo, width, height, canSelectByDrag, colors } = settings;
  const isInverted = widgetInfo.isChartInverted === true;
  const merged = addKindDefaults(kind, serverChart);
  const colored = withColorAxis(merged, settings.colorAxisSettings, settings.isLegendHidden);
  const prepared = getKindSetting(kind, "adjustOptions")?.(colored, settings) ?? colored;
  const marked = preparePlotBandsAndLines(prepared, { width, height, isInverted });
  const scaled = allowAxesWithoutZero(marked, settings);
  const isHorizontal = scaled.chart?.inverted === true;
  const barOrder = isHorizontal ? getKindSetting(kind, "barOrder") : undefined;
  const ordered = mapSeries(scaled, (series, index) => ({
    ...convertMarkerSeries(series),
    // The chart engine gets the hidden series separately, including those that the server has hidden.
    visible: true,
    index: barOrder?.get(String(series.color).toLowerCase()) ?? index,
  }));
  return {
    ...ordered,
    colors,
    chart: {
      ...ordered.chart,
      ...(isHorizontal && { panning: false }),
      ...(!canSelectByDrag && { zoomType: "" }),
    },
  };
}
