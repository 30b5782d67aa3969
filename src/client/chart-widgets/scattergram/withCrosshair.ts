import { isPointRecord } from "../../../shared/charts/options.ts";
import { theme } from "../../../shared/charts/theme.ts";
import type { MemberTarget } from "../bands.ts";
import type { WidgetChart } from "../WidgetChart.ts";

const WIDTH_PX = 3;

function withLine<Axis extends { readonly plotLines?: readonly object[] }>(
  [first, ...others]: readonly Axis[] = [],
  value: unknown,
): readonly Axis[] {
  if (!first || typeof value !== "number") return first ? [first, ...others] : [];
  const line = { value, color: theme.openedMember, width: WIDTH_PX };
  return [{ ...first, plotLines: [...(first.plotLines ?? []), line] }, ...others];
}

/** Marks a point with two lines that cross there, behind all points. */
export function withCrosshair(chart: WidgetChart, target: MemberTarget): WidgetChart {
  if (target.kind !== "point") return chart;
  const point = chart.series?.[target.series]?.data?.[target.index];
  const [x, y] = isPointRecord(point) ? [point.x, point.y] : [point].flat();
  return { ...chart, xAxis: withLine(chart.xAxis, x), yAxis: withLine(chart.yAxis, y) };
}
