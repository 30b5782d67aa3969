import type { DataLabelOptions } from "../../../shared/charts/options.ts";
import { isPointRecord } from "../../../shared/charts/options.ts";
import type {
  WidgetChart,
  WidgetPoint,
  WidgetPointRecord,
  WidgetSeries,
  WidgetValueAxis,
} from "../WidgetChart.ts";
import { addEmptyPointsForMembers } from "./addEmptyPoints.ts";
import { getStacking } from "./mapSeries.ts";

const MAX_LABEL_SHARE = 0.6;
/** Room for the labels of columns that reach the fixed end of an axis. */
const TOP_MARGIN_PX = 12;

type Labels = WidgetSeries["dataLabels"];

function isList(labels: Labels): labels is readonly DataLabelOptions[] {
  return Array.isArray(labels);
}

function dataLabelsOf({ dataLabels }: WidgetSeries): readonly DataLabelOptions[] {
  if (isList(dataLabels)) return dataLabels;
  return dataLabels ? [dataLabels] : [];
}

function areDataLabelsEnabled(series: readonly WidgetSeries[]): boolean {
  const [first] = series;
  return first !== undefined && dataLabelsOf(first).some(({ enabled }) => enabled);
}

/** Returns the fixed end of the axis that the value exceeds, or undefined if it exceeds none. */
function findExceededEnd(
  y: number,
  { autoMin, autoMax, min, max }: WidgetValueAxis,
): number | undefined {
  if (autoMax === false && typeof max === "number" && max >= 0 && y >= max) return max;
  if (autoMin === false && typeof min === "number" && min < 0 && y <= min) return min;
  return undefined;
}

function clampPoint(point: WidgetPoint, axis: WidgetValueAxis): WidgetPoint {
  const record: WidgetPointRecord = isPointRecord(point)
    ? point
    : { y: typeof point === "number" ? point : null };
  const y = record.originalY ?? record.y;
  if (typeof y !== "number") return point;
  const clamped = findExceededEnd(y, axis);
  return clamped === undefined
    ? restoreValue(point, record, y)
    : { ...record, y: clamped, originalY: y, uncappedY: y };
}

function restoreValue(point: WidgetPoint, record: WidgetPointRecord, y: number): WidgetPoint {
  return record.originalY === undefined ? point : { ...record, y };
}

/** Cuts columns off at the fixed ends of their axis. Otherwise, their labels would be outside the plot. */
function clampColumnsToAxis(chart: WidgetChart): WidgetChart {
  const { series = [], yAxis = [] } = chart;
  if (!areDataLabelsEnabled(series)) return chart;
  const clamped = series.map((one) => {
    // Leave columns in percent as they are. Their values don't have the same scale as the axis.
    const isShare = getStacking(one, chart) === "percent";
    const axis = one.yAxis === undefined || isShare ? undefined : yAxis[one.yAxis];
    return axis && one.data
      ? { ...one, data: one.data.map((point) => clampPoint(point, axis)) }
      : one;
  });
  const reachesTop = series.some((one, index) => {
    const axis = yAxis[one.yAxis ?? -1];
    return (
      axis?.autoMax === false &&
      clamped[index]?.data?.some((point) => isPointRecord(point) && point.y === axis.max)
    );
  });
  if (!reachesTop) return { ...chart, series: clamped };
  return { ...chart, series: clamped, chart: { ...chart.chart, marginTop: TOP_MARGIN_PX } };
}

/** Labels may extend beyond the plot, except in bar charts with several value axes. */
function withDataLabelCropping(chart: WidgetChart): WidgetChart {
  const { series = [], yAxis = [] } = chart;
  if (!areDataLabelsEnabled(series)) return chart;
  const crop = chart.chart?.inverted === true && yAxis.length > 1;
  const settings = { crop, overflow: crop ? "justify" : "none", padding: 0 };
  return {
    ...chart,
    series: series.map((one) => {
      if (!one.dataLabels) return one;
      const labels = dataLabelsOf(one).map((label) => ({ ...label, ...settings }));
      return { ...one, dataLabels: isList(one.dataLabels) ? labels : (labels[0] ?? {}) };
    }),
  };
}

export function createComparativeOptions(serverChart: WidgetChart): WidgetChart {
  const chart = addEmptyPointsForMembers(serverChart);
  const [xAxis, ...others] = chart.xAxis ?? [];
  if (!chart.chart || !xAxis) return chart;
  if (!chart.chart.inverted) return withDataLabelCropping(clampColumnsToAxis(chart));
  const capped = { ...xAxis, forceAxisLabelWidthCapPercentage: MAX_LABEL_SHARE };
  return withDataLabelCropping({ ...chart, xAxis: [capped, ...others] });
}
