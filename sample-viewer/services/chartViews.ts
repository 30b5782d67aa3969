import { getInitiallyHiddenSeries } from "../../src/client/chart-widgets/hiddenPoints.ts";
import type { ChartKind } from "../../src/client/chart-widgets/preparation/ChartKind.ts";
import {
  chartKinds,
  findChartKind,
} from "../../src/client/chart-widgets/preparation/chartKinds.ts";
import { createChartOptions } from "../../src/client/chart-widgets/preparation/createChartOptions.ts";
import { readWidgetChart } from "../../src/client/chart-widgets/readWidgetChart.ts";
import type { ChartView, ChartViewSettings } from "../../src/embedded/host/hostPage.ts";
import { Chart } from "../../src/shared/charts/Chart.ts";
import { defaultColors } from "../../src/shared/charts/colors.ts";
import { toObject } from "../../src/shared/core/json.ts";
import { chartTypes } from "../chartTypes.ts";

const DEFAULT_VIEW = "compchart";

/** Returns the name of the chart view for a type of widget. */
export function chartViewNameOf(widgetType: string): string {
  return (Object.hasOwn(chartTypes, widgetType) && chartTypes[widgetType]?.view) || DEFAULT_VIEW;
}

function kindOf(view: string): ChartKind {
  const type = Object.keys(chartTypes).find((name) => chartTypes[name]?.view === view);
  return findChartKind(type ?? "") ?? chartKinds.comparative;
}

/** Draws a chart of the page in an element of a view. The chart has the size of this element. */
export function createChartView(type: string, settings: ChartViewSettings): ChartView {
  const { element, height, className = "", widgetRecord, chartData } = settings;
  const container = document.createElement("div");
  container.className = `viewer-chart ${className}`;
  container.style.height = `${height}px`;
  element.append(container);
  const chart = new Chart(container);
  const properties = toObject(widgetRecord.getProperties?.());
  const kind = kindOf(type);
  const view: ChartView = {
    chartData,
    chartConfig: chartData,
    drawChart(data) {
      view.chartConfig = data;
      view.updateLayout();
    },
    updateLayout() {
      const { clientWidth: width, clientHeight } = container;
      if (width === 0 || clientHeight === 0) return;
      const size = { width, height: clientHeight };
      const widgetChart = readWidgetChart(view.chartConfig);
      const options = createChartOptions(widgetChart, {
        kind,
        properties,
        ...size,
        colors: defaultColors,
        canSelectByDrag: false,
        coloredRanges: toObject(widgetRecord.get("coloredRanges")),
        widgetInfo: { ...properties, ...toObject(toObject(widgetChart).widgetInfo) },
      });
      const { lang: locale } = document.documentElement;
      chart.draw({ options, ...size, hidden: getInitiallyHiddenSeries(widgetChart), locale });
    },
    destroy() {
      chart.destroy();
      container.remove();
    },
  };
  return view;
}
