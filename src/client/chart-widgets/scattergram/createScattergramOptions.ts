import type { JsonObject } from "../../../shared/core/json.ts";
import type { ChartSettings } from "../preparation/ChartKind.ts";
import type { WidgetChart } from "../WidgetChart.ts";

const POINT_COLOR = "rgb(255,127,0)";
const ORIGIN_LINE = { value: 0, color: "#A0A0A0", width: 1, originLine: true };

/** Returns the room that is needed below the plot. It depends on which axes are hidden. */
function bottomMargin({ hideXAxis, hideYAxis }: JsonObject): number {
  if (!hideXAxis) return 45;
  return hideYAxis ? 5 : 25;
}

/** Returns the options for a chart that shows members as points or blocks, by two measures. */
export function createScattergramOptions(
  { plotOptions: _, ...chart }: WidgetChart,
  { widgetInfo }: ChartSettings,
): WidgetChart {
  const [xAxis = {}, ...others] = chart.xAxis ?? [];
  const color = chart.chart?.type === "scatter" ? { color: POINT_COLOR } : {};
  return {
    ...chart,
    chart: { marginBottom: bottomMargin(widgetInfo), ...chart.chart },
    xAxis: [{ ...xAxis, plotLines: [...(xAxis.plotLines ?? []), ORIGIN_LINE] }, ...others],
    series: (chart.series ?? []).map((series) => ({ ...color, ...series })),
  };
}
