import { describeCellOrSegment, describeColumnName } from "../cross-tab/describeCrossTab.ts";
import { prepareCrossTab } from "../cross-tab/prepareCrossTab.ts";
import {
  describeBar,
  describeDate,
  describeLine,
  describeMember,
  describeMemberAtDate,
  describePoint,
} from "../describeMember.ts";
import { describeGauge } from "../gauge/describeGauge.ts";
import { prepareGauge } from "../gauge/prepareGauge.ts";
import { describeScatterPoint } from "../scattergram/describeScatterPoint.ts";
import { prepareScattergram } from "../scattergram/prepareScattergram.ts";
import { addEmptyPointsForDates } from "./addEmptyPoints.ts";
import type { ChartKind } from "./ChartKind.ts";
import { prepareComparative } from "./prepareComparative.ts";
import { preparePie } from "./preparePie.ts";
import { prepareWaterfall } from "./prepareWaterfall.ts";
import { prepareMultiMeasureTrend, prepareShareTrend, withTranslucentAreas } from "./timeSeries.ts";

const FONT = '"Open Sans", "Open Sans Variable", "Open Sans Stand-in", sans-serif';

const base: ChartKind = {
  options: {
    chart: { backgroundColor: "transparent", style: { fontFamily: FONT }, spacing: [10, 3, 5, 3] },
  },
  yAxis: { gridLineWidth: 0, plotOriginLine: true },
  hasLegend: true,
  hasLegendTaps: true,
  hasPointTaps: true,
  describePoint,
  describeName: describeMember,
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
  prepare: prepareComparative,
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
    describePoint: describeBar,
  },
  sharetrend: {
    extends: timeSeries,
    series: { type: "area", groupPadding: 0.05 },
    prepare: prepareShareTrend,
    describePoint: describeMemberAtDate,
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
    prepare: addEmptyPointsForDates,
    hasLegendTaps: false,
    describePoint: describeDate,
  },
  mmtrend: {
    extends: timeSeries,
    series: { type: "area" },
    xAxis: { labels: { align: "right" } },
    prepare: prepareMultiMeasureTrend,
  },
  trend: { extends: timeSeries, series: { type: "area" }, prepare: withTranslucentAreas },
  comparativetimeseries: {
    extends: timeSeries,
    prepare: withTranslucentAreas,
    describePoint: describeLine,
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
    prepare: prepareWaterfall,
    hasLegend: false,
    hasPointTaps: false,
  },
  crosstab: {
    extends: memberSeries,
    options: { chart: { panning: true }, plotOptions: { series: { legendType: "point" } } },
    prepare: prepareCrossTab,
    describePoint: describeCellOrSegment,
    describeName: describeColumnName,
  },
  scattergram: {
    extends: base,
    options: { chart: { zoomType: "xy" } },
    yAxis: { scaleAtZero: false, lineWidth: 1 },
    prepare: prepareScattergram,
    hasLegend: false,
    describePoint: describeScatterPoint,
    selectAction: "areaSelect",
  },
  /** Pies, doughnuts and funnels. */
  mix: {
    extends: base,
    options: { plotOptions: { series: { legendType: "point" } } },
    series: { type: "pie" },
    prepare: preparePie,
  },
  gauge: {
    extends: base,
    series: { type: "gauge", dataLabels: { enabled: false } },
    yAxis: { plotOriginLine: false },
    prepare: prepareGauge,
    hasLegend: false,
    describePoint: describeGauge,
  },
} satisfies { readonly [widgetType: string]: ChartKind };

const kindsByType = new Map<string, ChartKind>(Object.entries(chartKinds));

export const chartWidgetTypes: readonly string[] = [...kindsByType.keys()];

export function findChartKind(widgetType: string): ChartKind | undefined {
  return kindsByType.get(widgetType.toLowerCase());
}
