import { deepMergeIf, overlay } from "../../../shared/charts/merge.ts";
import type {
  ChartOptions,
  MemberAxisOptions,
  SeriesOptions,
} from "../../../shared/charts/options.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import type { WidgetProperties } from "../../widgets/WidgetProperties.ts";
import type { ColoredRanges } from "../gauge/prepareGauge.ts";
import type { ChartMember, TappedPlace, TappedPoint } from "../memberInfo.ts";
import type { WidgetChart, WidgetValueAxis } from "../WidgetChart.ts";
import { withKnownType } from "./seriesTypes.ts";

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
  /** Changes what no option can say, once the server's chart lies over those above. */
  readonly prepare?: (chart: WidgetChart, settings: ChartSettings) => WidgetChart;
  /** Drawing order of lying bars, by their colours in small letters. */
  readonly barOrder?: ReadonlyMap<string, number>;
  readonly hasLegend?: boolean;
  /** Legend entries switch their series off and on. */
  readonly hasLegendTaps?: boolean;
  readonly hasPointTaps?: boolean;
  /** Who a tapped point is, and what a panel tells of it. */
  readonly describePoint?: (tapped: TappedPoint) => ChartMember | undefined;
  /** The same of a name along the axis. */
  readonly describeName?: (tapped: TappedPlace) => ChartMember | undefined;
  readonly selectAction?: SelectAction;
}

/** What a chart is prepared for, and what its widget says of it. */
export interface ChartSettings {
  readonly kind: ChartKind;
  readonly properties: WidgetProperties;
  /** What the chart says of its form or, where it doesn't, the widget. */
  readonly info: JsonObject;
  readonly isLegendHidden?: boolean;
  /** Whether a drag across the plot marks dates, or points in a box. */
  readonly canSelect: boolean;
  readonly width: number;
  readonly height: number;
  /** The colours of the widget's palette. */
  readonly colors: readonly string[];
  /** Colours that count as nobody's choice. */
  readonly seriesColors?: readonly string[] | undefined;
  readonly colorAxisSettings?: JsonObject | undefined;
  /** The good, bad and middling parts of a gauge's scale. */
  readonly coloredRanges?: ColoredRanges | undefined;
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
  const { type } = merged.chart ?? {};
  const seriesDefaults = [...defaults("series"), type === undefined ? {} : { type }];
  return {
    ...merged,
    series: (merged.series ?? []).map((series) =>
      withKnownType(deepMergeIf(series, ...seriesDefaults)),
    ),
    xAxis: (merged.xAxis ?? []).map((axis) => deepMergeIf(axis, ...defaults("xAxis"))),
    yAxis: (merged.yAxis ?? []).map((axis) => deepMergeIf(axis, ...defaults("yAxis"))),
  };
}
