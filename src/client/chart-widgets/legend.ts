import { type Color, defaultColors, toSolidColor } from "../../shared/charts/colors.ts";
import { isPointRecord } from "../../shared/charts/options.ts";
import type { HiddenPoints } from "../../shared/charts/scene.ts";
import type { WidgetChart, WidgetPointRecord, WidgetSeries } from "./WidgetChart.ts";

export interface LegendEntry {
  /** The index of the series in the chart. */
  readonly series: number;
  /** The index of the point in its series, if the legend lists points. */
  readonly point?: number;
  readonly name: string;
  readonly color: string;
  /** The colours for bad and good values, if the series has these instead of one colour. */
  readonly highlightColors: { readonly red: string; readonly green: string } | undefined;
  readonly isHidden: boolean;
  /** Whether the user has searched for the member of this entry. */
  readonly isFocused?: boolean;
}

function getHighlightColors({
  useHighlightColors,
  coloredRanges,
}: WidgetSeries): LegendEntry["highlightColors"] {
  if (!useHighlightColors) return undefined;
  return {
    red: coloredRanges?.red?.customColor ?? "#9B211C",
    green: coloredRanges?.green?.customColor ?? "#07BC19",
  };
}

/** Returns an entry for each series or, with the `legendType` "point", for each point. */
export function createLegend(
  chart: WidgetChart,
  hidden: HiddenPoints,
  focusHostCode?: unknown,
): readonly LegendEntry[] {
  const { series = [], colors = defaultColors, legend, plotOptions, xAxis } = chart;
  const names = xAxis?.[0]?.categories ?? [];
  const entriesOf = (one: WidgetSeries, index: number): LegendEntry[] => {
    const color: Color = one.color ?? colors[index % colors.length] ?? defaultColors[0];
    const hiddenPoints = hidden.get(index);
    const entry = { series: index, highlightColors: getHighlightColors(one) };
    if (plotOptions?.series?.legendType !== "point")
      return [
        {
          ...entry,
          name: one.name ?? "",
          color: toSolidColor(color),
          isHidden: hiddenPoints === "all",
        },
      ];
    return (one.data ?? []).map((pointData, point) => {
      const own: WidgetPointRecord = isPointRecord(pointData) ? pointData : {};
      return {
        ...entry,
        point,
        name: own.name ?? names[own.x ?? point] ?? "",
        color: toSolidColor(own.color ?? color),
        isHidden: hiddenPoints === "all" || hiddenPoints?.has(point) === true,
        isFocused: own.hostCode !== undefined && own.hostCode === focusHostCode,
      };
    });
  };
  const entries = series.map(entriesOf);
  return (legend?.reversed ? entries.reverse() : entries).flat();
}
