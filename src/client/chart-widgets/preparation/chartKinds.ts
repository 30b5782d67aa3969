import {
  getAxisMember,
  getBarMember,
  getLineMember,
  getMemberAtDate,
  getPointMember,
  getTappedDate,
} from "../chartMembers.ts";
import { createCrossTabOptions } from "../cross-tab/createCrossTabOptions.ts";
import { getCrossTabAxisMember, getCrossTabMember } from "../cross-tab/crossTabMembers.ts";
import { createGaugeOptions } from "../gauge/createGaugeOptions.ts";
import { getGaugeMember } from "../gauge/getGaugeMember.ts";
import { createScattergramOptions } from "../scattergram/createScattergramOptions.ts";
import { getScatterPointMember } from "../scattergram/getScatterPointMember.ts";
import { addEmptyPointsForDates } from "./addEmptyPoints.ts";
import type { ChartKind } from "./ChartKind.ts";
import { createComparativeOptions } from "./createComparativeOptions.ts";
import { createPieOptions } from "./createPieOptions.ts";
import { markWaterfallSum } from "./markWaterfallSum.ts";
import {
  createMultiMeasureTrendOptions,
  createShareTrendOptions,
  withTranslucentAreas,
} from "./timeSeries.ts";

const FONT = '"Open Sans", "Open Sans Variable", "Open Sans Stand-in", sans-serif';

const base: ChartKind = {
  options: {
    chart: { backgroundColor: "transparent", style: { fontFamily: FONT }, spacing: [10, 3, 5, 3] },
  },
  yAxis: { gridLineWidth: 0, plotOriginLine: true },
  hasLegend: true,
  hasLegendTaps: true,
  hasPointTaps: true,
  getPointMember,
  getAxisMember,
  selectAction: "none",
};

const memberSeries: ChartKind = {
  extends: base,
  xAxis: { scrollbar: { enabled: true } },
  yAxis: { scaleAtZero: true },
};

const comparative: ChartKind = {
  extends: memberSeries,
  options: {
    chart: { panning: true },
    plotOptions: {
      column: { zIndex: 0 },
      line: { zIndex: 1 },
      series: {
        dataLabels: {
          padding: 1,
          crop: false,
          overflow: "none",
          style: { color: "#606060", fontWeight: "normal" },
        },
      },
    },
  },
  series: { type: "column", threshold: 0 },
  adjustOptions: createComparativeOptions,
};

const timeSeries: ChartKind = {
  extends: base,
  options: {
    chart: { zoomType: "x" },
    xAxis: [{}],
    plotOptions: {
      area: { zIndex: 0 },
      column: { zIndex: 1 },
      line: { zIndex: 2 },
      series: { dataLabels: { padding: 0, style: { color: "#000000" } } },
    },
  },
  series: { type: "line", marker: { enabled: false }, threshold: 0 },
  xAxis: { type: "datetime" },
  yAxis: { scaleAtZero: true },
  selectAction: "chartSelect",
};

/** White text with a dark outline can be read on every colour. */
const labelsOnColor = {
  format: "{point.dataLabelString}",
  style: { color: "white", fontWeight: "bold", textShadow: "0px 0px 3px black" },
};

/** The kinds of charts, by widget type in lower case. */
export const chartKinds = {
  comparative,
  multicomparative: comparative,
  dimensionexception: {
    extends: memberSeries,
    options: {
      chart: { inverted: true, panning: true, spacingRight: 20 },
      plotOptions: { series: { stacking: "percent" } },
    },
    series: { type: "column" },
    yAxis: { reversedStacks: false },
    // Draws the red parts first, nearest to the axis. They are for members below their target.
    barOrder: new Map([
      ["#66cc66", 1],
      ["#ef2f41", 0],
      ["#a3e0a3", 3],
      ["#f5828d", 2],
    ]),
    hasLegendTaps: false,
    getPointMember: getBarMember,
  },
  sharetrend: {
    extends: timeSeries,
    series: { type: "area", groupPadding: 0.05 },
    adjustOptions: createShareTrendOptions,
    getPointMember: getMemberAtDate,
  },
  exceptiontimeseries: {
    extends: timeSeries,
    options: {
      legend: { reversed: true },
      plotOptions: {
        area: { stacking: "percent", fillOpacity: 1, zIndex: 1 },
        line: { zIndex: 2 },
        series: { dataLabels: labelsOnColor },
      },
    },
    adjustOptions: addEmptyPointsForDates,
    hasLegendTaps: false,
    getPointMember: getTappedDate,
  },
  mmtrend: {
    extends: timeSeries,
    series: { type: "area" },
    xAxis: { labels: { align: "right" } },
    adjustOptions: createMultiMeasureTrendOptions,
  },
  trend: { extends: timeSeries, series: { type: "area" }, adjustOptions: withTranslucentAreas },
  comparativetimeseries: {
    extends: timeSeries,
    adjustOptions: withTranslucentAreas,
    getPointMember: getLineMember,
  },
  waterfall: {
    extends: base,
    options: {
      plotOptions: {
        waterfall: { dashStyle: "LongDash" },
        series: { dataLabels: labelsOnColor },
      },
    },
    series: { type: "waterfall" },
    yAxis: { lineWidth: 1 },
    adjustOptions: markWaterfallSum,
    hasLegend: false,
    hasPointTaps: false,
  },
  crosstab: {
    extends: memberSeries,
    options: { chart: { panning: true }, plotOptions: { series: { legendType: "point" } } },
    adjustOptions: createCrossTabOptions,
    getPointMember: getCrossTabMember,
    getAxisMember: getCrossTabAxisMember,
  },
  scattergram: {
    extends: base,
    options: { chart: { zoomType: "xy" } },
    yAxis: { scaleAtZero: false, lineWidth: 1 },
    adjustOptions: createScattergramOptions,
    hasLegend: false,
    getPointMember: getScatterPointMember,
    selectAction: "areaSelect",
  },
  /** Charts that show the parts of a whole: pies, doughnuts and funnels. */
  mix: {
    extends: base,
    options: { plotOptions: { series: { legendType: "point" } } },
    series: { type: "pie" },
    adjustOptions: createPieOptions,
  },
  gauge: {
    extends: base,
    series: { type: "gauge", dataLabels: { enabled: false } },
    yAxis: { plotOriginLine: false },
    adjustOptions: createGaugeOptions,
    hasLegend: false,
    getPointMember: getGaugeMember,
  },
} satisfies { readonly [widgetType: string]: ChartKind };

const kindsByType = new Map<string, ChartKind>(Object.entries(chartKinds));

export const chartWidgetTypes: readonly string[] = [...kindsByType.keys()];

export function findChartKind(widgetType: string): ChartKind | undefined {
  return kindsByType.get(widgetType.toLowerCase());
}
