import { chartKindOf, chartKinds } from "../../src/client/chart-widgets/preparation/chartKinds.ts";
import { prepareChart } from "../../src/client/chart-widgets/preparation/prepareChart.ts";
import { readWidgetChart } from "../../src/client/chart-widgets/WidgetChart.ts";
import type { ChartView, ChartViewSettings } from "../../src/embedded/host/hostPage.ts";
import { Chart } from "../../src/shared/charts/Chart.ts";
import { defaultColors } from "../../src/shared/charts/colors.ts";
import { toObject } from "../../src/shared/core/json.ts";

/** The widget types whose charts they draw. */
const TYPES: Readonly<Record<string, string>> = {
  compchart: "comparative",
  crosstabchart: "crosstab",
  ctschart: "comparativetimeseries",
  exceptionchart: "dimensionexception",
  exceptionovertimechart: "exceptiontimeseries",
  gaugechart: "gauge",
  mixpiechart: "mix",
  plotchart: "scattergram",
  sharetrendchart: "sharetrend",
  trendchart: "trend",
  wfchart: "waterfall",
};

/** The kind of chart view for a widget. */
export function chartViewOf(widgetType: string): string {
  return Object.keys(TYPES).find((name) => TYPES[name] === widgetType) ?? "compchart";
}

/** A chart of the page in an element of a view. Its room is that of the element. */
export function createChartView(type: string, settings: ChartViewSettings): ChartView {
  const { element, height, className = "", widgetRecord, chartData } = settings;
  const place = document.createElement("div");
  place.className = `viewer-chart ${className}`;
  place.style.height = `${height}px`;
  element.append(place);
  const chart = new Chart(place);
  const properties = toObject(widgetRecord.getProperties());
  const kind = chartKindOf(TYPES[type] ?? "") ?? chartKinds.comparative;
  const view: ChartView = {
    chartData,
    chartConfig: chartData,
    drawChart(data) {
      view.chartConfig = data;
      view.updateLayout();
    },
    updateLayout() {
      const { clientWidth: width, clientHeight } = place;
      if (width === 0 || clientHeight === 0) return;
      const size = { width, height: clientHeight };
      const options = prepareChart(readWidgetChart(view.chartConfig), {
        kind,
        properties,
        ...size,
        colors: defaultColors,
        canSelect: false,
        coloredRanges: toObject(widgetRecord.get("coloredRanges")),
        isInverted: toObject(toObject(view.chartConfig).widgetInfo).isChartInverted === true,
      });
      chart.draw({ options, ...size, hidden: new Map() });
    },
    destroy() {
      chart.destroy();
      place.remove();
    },
  };
  return view;
}
