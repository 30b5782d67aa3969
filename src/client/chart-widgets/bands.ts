import type { PlotBand } from "../../shared/charts/options.ts";
import type { Target } from "../../shared/charts/scene.ts";
import { theme } from "../../shared/charts/theme.ts";
import { xOf } from "./dateSelection.ts";
import type { WidgetChart } from "./WidgetChart.ts";

/**
 * The smallest width of a band, as a share of the axis. Among many dates, a narrower band would be hard to
 * see.
 */
const MIN_SHARE = 0.01;

/** A point, or the name of a member on the axis. */
export type MemberTarget = Exclude<Target, { kind: "band" }>;

export function withBands(chart: WidgetChart, bands: readonly PlotBand[]): WidgetChart {
  const [first, ...others] = chart.xAxis ?? [];
  if (!first) return chart;
  const plotBands = [...(first.plotBands ?? []), ...bands];
  return { ...chart, xAxis: [{ ...first, plotBands }, ...others] };
}

/** Marks a member or a date with a band that reaches halfway to its neighbours. */
export function withHighlightBand(chart: WidgetChart, target: MemberTarget): WidgetChart {
  return withBands(chart, [highlightBandOf(chart, target)]);
}

function highlightBandOf({ series = [], xAxis }: WidgetChart, target: MemberTarget): PlotBand {
  const { index } = target;
  const places = (series[target.kind === "point" ? target.series : 0]?.data ?? []).map(xOf);
  const at = target.kind === "member" ? index : (places[index] ?? index);
  if (xAxis?.[0]?.categories) return { from: at - 0.5, to: at + 0.5, color: theme.opened };
  const next = places[index + 1] ?? places[index - 1] ?? at + 1;
  const span = Math.abs((places.at(-1) ?? at) - (places[0] ?? at));
  const half = Math.max(Math.abs(next - at), span * MIN_SHARE) / 2;
  return { from: at - half, to: at + half, color: theme.opened };
}
