import { addDefaults, mergeDeep } from "../../../shared/charts/merge.ts";
import type {
  ChartOptions,
  MainAxisOptions,
  SeriesOptions,
} from "../../../shared/charts/options.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import type { WidgetProperties } from "../../widgets/WidgetProperties.ts";
import type { ChartMember, TappedPoint, TappedPosition } from "../chartMembers.ts";
import type { ColoredRanges } from "../gauge/createGaugeOptions.ts";
import type { WidgetChart, WidgetValueAxis } from "../WidgetChart.ts";
import { replaceUnsupportedType } from "./replaceUnsupportedType.ts";

/** What a drag over the chart selects: dates, an area, or nothing. */
type SelectAction = "chartSelect" | "areaSelect" | "none";

/**
 * What the charts of one type of widget have in common. Missing settings come from the kind that it extends.
 * Values from the server always take precedence.
 */
export interface ChartKind {
  readonly extends?: ChartKind;
  readonly options?: WidgetChart;
  readonly series?: SeriesOptions;
  readonly xAxis?: MainAxisOptions;
  readonly yAxis?: WidgetValueAxis;
  /**
   * Makes changes that the other settings can't describe. Called when the server's chart has been completed
   * with these settings.
   */
  readonly adjustOptions?: (chart: WidgetChart, settings: ChartSettings) => WidgetChart;
  /** The drawing order of horizontal bars, by their colour in lower case. */
  readonly barOrder?: ReadonlyMap<string, number>;
  readonly hasLegend?: boolean;
  /** Whether a tap on a legend entry hides or shows its series. */
  readonly hasLegendTaps?: boolean;
  readonly hasPointTaps?: boolean;
  /** Returns the member of a tapped point, with what its panel shows. */
  readonly getPointMember?: (tapped: TappedPoint) => ChartMember | undefined;
  /** Returns the member whose name on the axis was tapped, with what its panel shows. */
  readonly getAxisMember?: (tapped: TappedPosition) => ChartMember | undefined;
  readonly selectAction?: SelectAction;
}

/** What is needed to create a chart's options, besides the server's chart. */
export interface ChartSettings {
  readonly kind: ChartKind;
  readonly properties: WidgetProperties;
  /** The `widgetInfo` in the server's chart or, without one, the widget's properties. */
  readonly widgetInfo: JsonObject;
  readonly isLegendHidden?: boolean;
  /** Whether a drag selects dates or an area. */
  readonly canSelectByDrag: boolean;
  readonly width: number;
  readonly height: number;
  /** The colours of the widget's palette. */
  readonly colors: readonly string[];
  /** The default colours. Any other colour was chosen by the designer. */
  readonly seriesColors?: readonly string[] | undefined;
  readonly colorAxisSettings?: JsonObject | undefined;
  /** The red, yellow and green ranges of a gauge. */
  readonly coloredRanges?: ColoredRanges | undefined;
}

/** Returns a kind and all those that it extends, starting with the kind itself. */
function listKindAndParents(kind: ChartKind): ChartKind[] {
  return kind.extends ? [kind, ...listKindAndParents(kind.extends)] : [kind];
}

/**
 * Returns a setting of a kind of chart. If the kind doesn't have it, returns that of the nearest kind that it
 * extends.
 */
export function getKindSetting<Name extends keyof ChartKind>(
  kind: ChartKind,
  name: Name,
): ChartKind[Name] | undefined {
  return listKindAndParents(kind).find((one) => one[name] !== undefined)?.[name];
}

/** Returns a new chart: the server's, completed with the settings of its kind. */
export function addKindDefaults(kind: ChartKind, chart: WidgetChart): WidgetChart {
  const line = listKindAndParents(kind);
  const defaults = (name: "series" | "xAxis" | "yAxis") => line.map((one) => one[name] ?? {});
  const options = addDefaults<ChartOptions>({}, ...line.map((one) => one.options ?? {}));
  const merged: WidgetChart = mergeDeep(options, chart);
  const { type } = merged.chart ?? {};
  const seriesDefaults = [...defaults("series"), type === undefined ? {} : { type }];
  return {
    ...merged,
    series: (merged.series ?? []).map((series) =>
      replaceUnsupportedType(addDefaults(series, ...seriesDefaults)),
    ),
    xAxis: (merged.xAxis ?? []).map((axis) => addDefaults(axis, ...defaults("xAxis"))),
    yAxis: (merged.yAxis ?? []).map((axis) => addDefaults(axis, ...defaults("yAxis"))),
  };
}
