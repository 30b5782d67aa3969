import { addDefaults } from "../../../shared/charts/merge.ts";
import { isNegativeCell } from "../../../shared/charts/tiles/cells.ts";
import { toPointRecord } from "../chartMembers.ts";
import type { ChartSettings } from "../preparation/ChartKind.ts";
import type { WidgetChart, WidgetSeries } from "../WidgetChart.ts";

/** The layout of a tree map in the chart engine, by the widget's `chartSeriesType`. */
const treemapLayouts = new Map<unknown, string>([
  ["treemap", "squarified"],
  ["stripes", "stripes"],
]);

const columnLabels = { dataLabels: { format: "{point.name}{point.changeValue}" } };

/** Gives each segment of a column the name of the column's member. */
function withColumnNames(series: WidgetSeries, names: readonly string[]): WidgetSeries {
  const data = (series.data ?? []).map((point, index) => {
    const record = toPointRecord(point);
    return { name: names[record.x ?? index] ?? "", ...record };
  });
  return { ...series, data };
}

/**
 * Colours the cells of a tree map by their value, if the server sends no separate `colorValue` (strict:
 * `leaveOutSameColorValue`).
 */
function colorByValue({ data = [], ...series }: WidgetSeries): WidgetSeries {
  const cells = data.map(toPointRecord);
  if (cells.some(({ colorValue }) => colorValue !== undefined)) return { ...series, data };
  const outer = new Set(cells.map(({ parent }) => parent));
  const isOuter = ({ id }: (typeof cells)[number]) => id !== undefined && outer.has(id);
  const colorValueOf = (cell: (typeof cells)[number]) => {
    const { value = null } = cell;
    return value !== null && isNegativeCell(cell) ? -value : value;
  };
  return {
    ...series,
    data: cells.map((cell) => (isOuter(cell) ? cell : { ...cell, colorValue: colorValueOf(cell) })),
  };
}

/** Returns the options for a chart with two group-bys, which is a tree map or has stacked columns. */
export function createCrossTabOptions(
  chart: WidgetChart,
  { widgetInfo }: ChartSettings,
): WidgetChart {
  const chartType = widgetInfo.chartSeriesType;
  const [first, ...others] = chart.series ?? [];
  const [xAxis, ...otherAxes] = chart.xAxis ?? [];
  if (!first || !xAxis) return chart;
  const isColumn = chartType === "column";
  const isNamedByPoint = !isColumn || first.isFirstByLegend === true;
  const layoutAlgorithm = treemapLayouts.get(chartType);
  const isTreeMap = chartType === "stripes" || (first.type ?? chartType) === "treemap";
  const cells = {
    ...first,
    ...(isTreeMap && { type: "treemap" }),
    ...(layoutAlgorithm && { layoutAlgorithm }),
  };
  const series = [isTreeMap && chart.colorAxis ? colorByValue(cells) : cells, ...others];
  const { plotOptions = {} } = chart;
  const seriesDefaults = addDefaults(plotOptions.series ?? {}, isTreeMap ? {} : columnLabels);
  const legendType = isNamedByPoint ? "point" : "series";
  return {
    ...chart,
    series: isTreeMap ? series : series.map((one) => withColumnNames(one, xAxis.categories ?? [])),
    xAxis: [{ ...xAxis, scrollbar: { ...xAxis.scrollbar, enabled: isColumn } }, ...otherAxes],
    plotOptions: { ...plotOptions, series: { ...seriesDefaults, legendType } },
  };
}
