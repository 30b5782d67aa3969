import { deepMergeIf, overlay } from "../../../shared/charts/merge.ts";
import type {
  ChartOptions,
  MemberAxisOptions,
  SeriesOptions,
} from "../../../shared/charts/options.ts";
import type { WidgetChart, WidgetValueAxis } from "../WidgetChart.ts";

/** What a drag across the plot does. */
type SelectAction = "chartSelect" | "areaSelect" | "none";

/**
 * What the charts of one kind of widget have in common. A kind takes from the one that it extends
 * whatever it does not say itself; a server's own values win over all of them.
 */
export interface ChartKind {
  readonly extends?: ChartKind;
  readonly options?: WidgetChart;
  readonly series?: SeriesOptions;
  readonly xAxis?: MemberAxisOptions;
  readonly yAxis?: WidgetValueAxis;
  readonly hasLegend?: boolean;
  /** Legend entries switch their series off and on. */
  readonly hasLegendTaps?: boolean;
  readonly hasPointTaps?: boolean;
  readonly selectAction?: SelectAction;
}

const FONT = '"Open Sans", "Open Sans Variable", "Open Sans Stand-in", sans-serif';

const base: ChartKind = {
  options: {
    chart: { backgroundColor: "transparent", style: { fontFamily: FONT }, spacing: [10, 3, 5, 3] },
  },
  yAxis: { gridLineWidth: 0, plotOriginLine: true },
  hasLegend: true,
  hasLegendTaps: true,
  hasPointTaps: true,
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
};

const exception: ChartKind = {
  extends: memberSeries,
  options: {
    chart: { inverted: true, panning: true, spacingRight: 20 },
    plotOptions: { series: { stacking: "percent" } },
  },
  series: { type: "column" },
  yAxis: { reversedStacks: false },
  hasLegendTaps: false,
};

const timeSeries: ChartKind = {
  extends: base,
  options: {
    chart: { zoomType: "x" },
    xAxis: [{ type: "datetime" }],
    plotOptions: {
      area: { zIndex: 0 },
      column: { zIndex: 1 },
      line: { zIndex: 2 },
      series: { dataLabels: { padding: 0, style: { color: "#000000" } } },
    },
  },
  series: { type: "line", marker: { enabled: false }, threshold: 0 },
  yAxis: { scaleAtZero: true },
  selectAction: "chartSelect",
};

const shareTrend: ChartKind = {
  extends: timeSeries,
  series: { type: "area", groupPadding: 0.05 },
};

/** Light letters with a dark edge, which read on every colour. */
const lettersOnColor = {
  format: "{point.dataLabelString}",
  style: { color: "white", fontWeight: "bold", textShadow: "0px 0px 3px black" },
};

const exceptionOverTime: ChartKind = {
  extends: timeSeries,
  options: {
    legend: { reversed: true },
    plotOptions: {
      area: { stacking: "percent", fillOpacity: 1, zIndex: 1 },
      line: { zIndex: 2 },
      series: { dataLabels: lettersOnColor },
    },
  },
  hasLegendTaps: false,
};

const mmTrend: ChartKind = {
  extends: timeSeries,
  series: { type: "area" },
  xAxis: { labels: { align: "right" } },
};

const trend: ChartKind = { extends: timeSeries, series: { type: "area" } };

const comparativeTimeSeries: ChartKind = { extends: timeSeries };

const waterfall: ChartKind = {
  extends: base,
  options: {
    plotOptions: {
      waterfall: { dashStyle: "LongDash" },
      series: { dataLabels: lettersOnColor },
    },
  },
  series: { type: "waterfall" },
  yAxis: { lineWidth: 1 },
  hasLegend: false,
  hasPointTaps: false,
};

const crossTab: ChartKind = {
  extends: memberSeries,
  options: { chart: { panning: true }, plotOptions: { series: { legendType: "point" } } },
};

const scattergram: ChartKind = {
  extends: base,
  options: { chart: { zoomType: "xy" } },
  yAxis: { scaleAtZero: false, lineWidth: 1 },
  hasLegend: false,
  selectAction: "areaSelect",
};

/** The parts of a whole. */
const mix: ChartKind = {
  extends: base,
  options: { plotOptions: { series: { legendType: "point" } } },
  series: { type: "pie" },
};

/** One value on a scale. */
const gauge: ChartKind = {
  extends: base,
  series: { type: "gauge" },
  yAxis: { plotOriginLine: false },
  hasLegend: false,
};

export const chartKinds = {
  comparative,
  exception,
  shareTrend,
  exceptionOverTime,
  mmTrend,
  trend,
  comparativeTimeSeries,
  waterfall,
  crossTab,
  scattergram,
  mix,
  gauge,
} as const;

/** The kind of chart by widget type in lower case. */
const kindsByType = new Map<string, ChartKind>([
  ["comparative", comparative],
  ["multicomparative", comparative],
  ["dimensionexception", exception],
  ["sharetrend", shareTrend],
  ["exceptiontimeseries", exceptionOverTime],
  ["mmtrend", mmTrend],
  ["trend", trend],
  ["comparativetimeseries", comparativeTimeSeries],
  ["waterfall", waterfall],
  ["crosstab", crossTab],
  ["scattergram", scattergram],
  ["mix", mix],
  ["gauge", gauge],
]);

export const chartWidgetTypes: readonly string[] = [...kindsByType.keys()];

export function chartKindOf(widgetType: string): ChartKind | undefined {
  return kindsByType.get(widgetType.toLowerCase());
}

/** A kind and all that it extends, the nearest first. */
function lineage(kind: ChartKind): ChartKind[] {
  return kind.extends ? [kind, ...lineage(kind.extends)] : [kind];
}

/** The nearest answer in the line of kinds. */
export function settingOf<Name extends keyof ChartKind>(
  kind: ChartKind,
  name: Name,
): ChartKind[Name] | undefined {
  return lineage(kind).find((one) => one[name] !== undefined)?.[name];
}

/** Puts a server's chart over everything that its kind settles. Neither is changed. */
export function mergeConfigs(kind: ChartKind, chart: WidgetChart): WidgetChart {
  const line = lineage(kind);
  const defaults = (name: "series" | "xAxis" | "yAxis") => line.map((one) => one[name] ?? {});
  const options = deepMergeIf<ChartOptions>({}, ...line.map((one) => one.options ?? {}));
  const merged: WidgetChart = overlay(options, chart);
  return {
    ...merged,
    series: (merged.series ?? []).map((series) => deepMergeIf(series, ...defaults("series"))),
    xAxis: (merged.xAxis ?? []).map((axis) => deepMergeIf(axis, ...defaults("xAxis"))),
    yAxis: (merged.yAxis ?? []).map((axis) => deepMergeIf(axis, ...defaults("yAxis"))),
  };
}
