import type { PlotBand } from "../../shared/charts/options.ts";
import type { TapTarget } from "../../shared/charts/scene.ts";
import { theme } from "../../shared/charts/theme.ts";
import { getAxisPosition } from "./dateSelection.ts";
import type { WidgetChart } from "./WidgetChart.ts";

/**
 * The smallest width of a band, as a share of the axis. Among many dates, a narrower band would be hard to
 * see.
 */
const MIN_SHARE = 0.01;

/** A point, or the name of a member on the axis. */
export type MemberTarget = Exclude<TapTarget, { kind: "band" }>;

export function withBands(chart: WidgetChart, bands: readonly PlotBand[]): WidgetChart {
  const [first, ...others] = chart.xAxis ?? [];
  if (!first) return chart;
  const plotBands = [...(first.plotBands ?? []), ...bands];
  return { ...chart, xAxis: [{ ...first, plotBands }, ...others] };
}

/** Marks a member or a date with a band that reaches halfway to its neighbours. */
export function withHighlightBand(chart: WidgetChart, target: MemberTarget): WidgetChart {
  return withBands(chart, [createHighlightBand(chart, target)]);
}

function createHighlightBand({ series = [], xAxis }: WidgetChart, target: MemberTarget): PlotBand {
  const { index } = target;
  const positions = (series[target.kind === "point" ? target.series : 0]?.data ?? []).map(
    getAxisPosition,
  );
  const position = target.kind === "member" ? index : (positions[index] ?? index);
  if (xAxis?.[0]?.categories)
    return { from: position - 0.5, to: position + 0.5, color: theme.openedMember };
  const next = positions[index + 1] ?? positions[index - 1] ?? position + 1;
  const span = Math.abs((positions.at(-1) ?? position) - (positions[0] ?? position));
  const half = Math.max(Math.abs(next - position), span * MIN_SHARE) / 2;
  return { from: position - half, to: position + half, color: theme.openedMember };
}
