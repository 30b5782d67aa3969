import { defaultColors } from "../../../shared/charts/colors.ts";
import type { HiddenPoints } from "../../../shared/charts/scene.ts";
import { theme } from "../../../shared/charts/theme.ts";
import { cellColors } from "../../../shared/charts/tiles/cells.ts";
import { type LegendEntry, legendOf } from "../legend.ts";
import { toPointRecord } from "../memberInfo.ts";
import { hiddenPointsOf } from "../switchedOff.ts";
import type { WidgetChart } from "../WidgetChart.ts";

/** The index of a series, and that of a point in it. */
interface PointIndex {
  readonly series: number;
  readonly point: number;
}

function isTreeMap({ series }: WidgetChart): boolean {
  return series?.[0]?.type === "treemap";
}

function pointAt({ series }: WidgetChart, place: PointIndex) {
  return toPointRecord(series?.[place.series]?.data?.[place.point]);
}

/**
 * Returns a key that all points of a member share. In columns, this is the position on the axis, because two
 * members can have the same name. In tree maps, it is the level and the host code, because an outer and an
 * inner member can have the same code.
 */
function memberKey(chart: WidgetChart, place: PointIndex): string {
  const { hostCode, parent, name = "", x } = pointAt(chart, place);
  if (!isTreeMap(chart)) return String(x ?? place.point);
  return `${parent ? "inner" : "outer"} ${hostCode ?? name}`;
}

/** Returns the legend, with one entry for each member instead of each cell or segment. */
export function memberLegendOf(chart: WidgetChart, hidden: HiddenPoints): readonly LegendEntry[] {
  const entries = legendOf(chart, hidden);
  const isNamedByPoint = chart.plotOptions?.series?.legendType === "point";
  if (!isNamedByPoint) return entries;
  const colors = isTreeMap(chart)
    ? cellColors(chart.series?.[0]?.data ?? [], chart.colors ?? defaultColors)
    : undefined;
  const members = new Map<string, LegendEntry>();
  for (const entry of entries) {
    const { series, point = 0 } = entry;
    const key = memberKey(chart, { series, point });
    const own = { ...entry, color: colors?.[point] ?? entry.color };
    const first = members.get(key) ?? own;
    members.set(key, {
      ...first,
      // If the cells of a member have different colours, none of them can stand for the member.
      color: colors && first.color !== own.color ? theme.neutral : first.color,
      isHidden: first.isHidden && entry.isHidden,
    });
  }
  return isTreeMap(chart) ? sortByLevel(chart, [...members.values()]) : [...members.values()];
}

/** Lists the outer and the inner members one after the other. The level with more colours comes first. */
function sortByLevel(chart: WidgetChart, entries: readonly LegendEntry[]): readonly LegendEntry[] {
  const isInner = ({ series, point = 0 }: LegendEntry) =>
    Boolean(pointAt(chart, { series, point }).parent);
  const inner = entries.filter(isInner);
  const outer = entries.filter((entry) => !isInner(entry));
  const colorsOf = (level: readonly LegendEntry[]) => new Set(level.map(({ color }) => color)).size;
  return colorsOf(inner) > colorsOf(outer) ? [...inner, ...outer] : [...outer, ...inner];
}

function listPointIndexes({ series = [] }: WidgetChart): PointIndex[] {
  return series.flatMap(({ data = [] }, index) =>
    data.map((_, point) => ({ series: index, point })),
  );
}

/** Shows each outer cell that has a visible inner cell, and hides all others. */
function syncOuterCells(chart: WidgetChart, off: Set<number>): void {
  const cells = (chart.series?.[0]?.data ?? []).map(toPointRecord);
  const shown = new Set(cells.filter((_, index) => !off.has(index)).map(({ parent }) => parent));
  const outer = new Set(cells.map(({ parent }) => parent));
  cells.forEach(({ id, parent }, index) => {
    if (parent || !id || !outer.has(id)) return;
    if (shown.has(id)) off.delete(index);
    else off.add(index);
  });
}

/** Hides or shows all points of a member. */
export function toggleMember(
  chart: WidgetChart,
  hidden: HiddenPoints,
  tapped: PointIndex,
): HiddenPoints {
  const key = memberKey(chart, tapped);
  const off = new Map<number, Set<number>>();
  for (const series of hidden.keys()) off.set(series, hiddenPointsOf(chart, hidden, series));
  const places = listPointIndexes(chart);
  const own = places.filter((place) => memberKey(chart, place) === key);
  const isOff = own.every(({ series, point }) => off.get(series)?.has(point));
  const toggle = ({ series, point }: PointIndex) => {
    const points = off.get(series) ?? new Set<number>();
    if (isOff) points.delete(point);
    else points.add(point);
    off.set(series, points);
  };
  own.forEach(toggle);
  if (!isTreeMap(chart)) return off;

  const { id, parent } = pointAt(chart, tapped);
  const cells = off.get(0) ?? new Set<number>();
  if (parent) {
    syncOuterCells(chart, cells);
    return off;
  }
  // An outer cell would be empty without any visible inner cell, so show all of these again.
  const inner = id ? places.filter((place) => pointAt(chart, place).parent === id) : [];
  if (isOff && inner.every(({ point }) => cells.has(point))) inner.forEach(toggle);
  return off;
}
