import type { ChartSettings } from "../preparation/ChartKind.ts";
import type { WidgetChart } from "../WidgetChart.ts";

/** How the cells of a tree map are arranged, by the form that the widget was given. */
const arrangements = new Map<unknown, string>([
  ["treemap", "squarified"],
  ["stripes", "stripes"],
]);

/** Two groups of members at once: cells within cells, or columns in pieces. */
export function prepareCrossTab(chart: WidgetChart, { properties }: ChartSettings): WidgetChart {
  const form = properties.chartSeriesType;
  const [first, ...others] = chart.series ?? [];
  const [xAxis, ...otherAxes] = chart.xAxis ?? [];
  if (!first || !xAxis) return chart;
  const isColumn = form === "column";
  const isNamedByPoint = !isColumn || first.isFirstByLegend === true;
  const layoutAlgorithm = arrangements.get(form);
  const cells = {
    ...first,
    ...(layoutAlgorithm && { layoutAlgorithm }),
    ...(form === "stripes" && { type: "treemap" }),
  };
  const { plotOptions } = chart;
  const legendType = isNamedByPoint ? "point" : "series";
  return {
    ...chart,
    series: [cells, ...others],
    xAxis: [{ ...xAxis, scrollbar: { ...xAxis.scrollbar, enabled: isColumn } }, ...otherAxes],
    plotOptions: { ...plotOptions, series: { ...plotOptions?.series, legendType } },
  };
}
