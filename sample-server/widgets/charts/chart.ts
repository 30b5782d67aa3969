import type { Dimension } from "../../company/dimensions.ts";
import type { DataWidget } from "../definition.ts";
import type { WidgetView } from "../WidgetView.ts";
import type { Paging } from "./chartParts.ts";
import { makeCrossTabChart } from "./crossTab.ts";
import { makeExceptionChart, makeExceptionTrendChart } from "./exceptionCharts.ts";
import { makeGaugeChart } from "./gauge.ts";
import { hasHorizontalBars, makeGroupedChart, makeMemberChart } from "./memberCharts.ts";
import { makeMixChart, makeWaterfallChart } from "./partCharts.ts";
import { makeScattergram } from "./scattergram.ts";
import { makeMemberTrendChart, makeTrendChart } from "./timeCharts.ts";

/** The options that all types of charts have, in the format of the chart engine. */
interface ChartOptions {
  readonly series: readonly { readonly data: readonly unknown[] }[];
  readonly paging?: Paging;
  readonly focusHostCode?: string | undefined;
}

export type ChartWidgetType = Exclude<DataWidget["type"], "geoWidget">;

const CHART_MAKERS: Record<ChartWidgetType, (view: WidgetView, by: Dimension) => ChartOptions> = {
  comparative: makeMemberChart,
  multicomparative: makeGroupedChart,
  comparativetimeseries: makeTimeSeriesChart,
  dimensionexception: makeExceptionChart,
  exceptiontimeseries: makeExceptionTrendChart,
  mix: makeMixChart,
  mmtrend: makeTrendChart,
  scattergram: makeScattergram,
  sharetrend: makeMemberTrendChart,
  trend: makeTrendChart,
  waterfall: makeWaterfallChart,
  crosstab: makeCrossTabChart,
  gauge: makeGaugeChart,
};

function makeTimeSeriesChart(view: WidgetView, by: Dimension): ChartOptions {
  return view.by ? makeMemberTrendChart(view, by) : makeTrendChart(view);
}

export function makeChart(view: WidgetView, type: ChartWidgetType) {
  const by = view.by ?? view.company.dimensions.region;
  const { paging, focusHostCode, series, ...options } = CHART_MAKERS[type](view, by);
  const hasLabels = view.widget.properties?.enableChartDataLabels === true;
  const labels = hasLabels && { dataLabels: { enabled: true } };
  return {
    ...options,
    series: series.map((one) => ({ ...labels, ...one })),
    widgetInfo: {
      id: view.widget.id,
      isChartInverted: hasHorizontalBars(view),
      ...(paging && { paging }),
      ...(focusHostCode !== undefined && { focusHostCode }),
    },
  };
}
