import type { Dimension } from "../../company/dimensions.ts";
import type { DataWidget } from "../definition.ts";
import type { WidgetView } from "../view.ts";
import type { Paging } from "./chartParts.ts";
import { drawCrossTab } from "./crossTab.ts";
import { drawExceptions, drawExceptionsOverTime } from "./exceptionCharts.ts";
import { drawGauge } from "./gauge.ts";
import { drawGroups, drawMembers, isInverted } from "./memberCharts.ts";
import { drawMix, drawWaterfall } from "./partCharts.ts";
import { drawScattergram } from "./scattergram.ts";
import { drawMembersOverTime, drawTrend } from "./timeCharts.ts";

/** The options that all types of charts have, in the format of the chart engine. */
interface Drawing {
  readonly series: readonly { readonly data: readonly unknown[] }[];
  readonly paging?: Paging;
  readonly focusHostCode?: string | undefined;
}

export type ChartType = Exclude<DataWidget["type"], "geoWidget">;

const DRAWINGS: Record<ChartType, (view: WidgetView, by: Dimension) => Drawing> = {
  comparative: drawMembers,
  multicomparative: drawGroups,
  comparativetimeseries: drawOverTime,
  dimensionexception: drawExceptions,
  exceptiontimeseries: drawExceptionsOverTime,
  mix: drawMix,
  mmtrend: drawTrend,
  scattergram: drawScattergram,
  sharetrend: drawMembersOverTime,
  trend: drawTrend,
  waterfall: drawWaterfall,
  crosstab: drawCrossTab,
  gauge: drawGauge,
};

function drawOverTime(view: WidgetView, by: Dimension): Drawing {
  return view.by ? drawMembersOverTime(view, by) : drawTrend(view);
}

export function makeChart(view: WidgetView, type: ChartType) {
  const by = view.by ?? view.company.dimensions.region;
  const { paging, focusHostCode, series, ...options } = DRAWINGS[type](view, by);
  const hasLabels = view.widget.properties?.enableChartDataLabels === true;
  const labels = hasLabels && { dataLabels: { enabled: true } };
  return {
    ...options,
    series: series.map((one) => ({ ...labels, ...one })),
    widgetInfo: {
      id: view.widget.id,
      isChartInverted: isInverted(view),
      ...(paging && { paging }),
      ...(focusHostCode !== undefined && { focusHostCode }),
    },
  };
}
