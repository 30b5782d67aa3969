import type { ChartKind } from "../../src/client/chart-widgets/preparation/ChartKind.ts";
import { chartKindOf, chartKinds } from "../../src/client/chart-widgets/preparation/chartKinds.ts";
import { prepareChart } from "../../src/client/chart-widgets/preparation/prepareChart.ts";
import { readWidgetChart } from "../../src/client/chart-widgets/readWidgetChart.ts";
import { initiallyHiddenSeries } from "../../src/client/chart-widgets/switchedOff.ts";
import type { ChartView, ChartViewSettings } from "../../src/embedded/host/hostPage.ts";
import { Chart } from "../../src/shared/charts/Chart.ts";
import { defaultColors } from "../../src/shared/charts/colors.ts";
import { toObject } from "../../src/shared/core/json.ts";
import { chartTypes } from "../chartTypes.ts";

const OTHERS = "compchart";

/** Returns the name of the chart view for a type of widget. */
export function chartViewOf(widgetType: string): string {
  return (Object.hasOwn(chartTypes, widgetType) && chartTypes[widgetType]?.view) || OTHERS;
}

function kindOf(view: string): ChartKind {
  const type = Object.keys(chartTypes).find((name) => chartTypes[name]?.view === view);
  return chartKindOf(type ?? "") ?? chartKinds.comparative;
}

/** Draws a chart of the page in an element of a view. The chart has the size of this element. */
export function createChartView(type: string, settings: ChartViewSettings): ChartView {
  const { element, height, className = "", widgetRecord, chartData } = settings;
  const place = document.createElement("div");
  place.className = `viewer-chart ${className}`;
  place.style.height = `${height}px`;
  element.append(place);
  const chart = new Chart(place);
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
      const { clientWidth: width, clientHeight } = place;
      if (width === 0 || clientHeight === 0) return;
      const size = { width, height: clientHeight };
      const given = readWidgetChart(view.chartConfig);
      const options = prepareChart(given, {
        kind,
        properties,
        ...size,
        colors: defaultColors,
        canSelect: false,
        coloredRanges: toObject(widgetRecord.get("coloredRanges")),
        info: { ...properties, ...toObject(toObject(given).widgetInfo) },
      });
      const { lang: locale } = document.documentElement;
      chart.draw({ options, ...size, hidden: initiallyHiddenSeries(given), locale });
    },
    destroy() {
      chart.destroy();
      place.remove();
    },
  };
  return view;
}
