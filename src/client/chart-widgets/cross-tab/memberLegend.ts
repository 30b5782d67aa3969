import { defaultColors } from "../../../shared/charts/colors.ts";
import type { HiddenPoints } from "../../../shared/charts/scene.ts";
import { theme } from "../../../shared/charts/theme.ts";
import { getCellColors } from "../../../shared/charts/tiles/cells.ts";
import { toPointRecord } from "../chartMembers.ts";
import { listHiddenPoints } from "../hiddenPoints.ts";
import { createLegend, type LegendEntry } from "../legend.ts";
import type { WidgetChart } from "../WidgetChart.ts";

/** The index of a series, and that of a point in it. */
interface PointIndex {
  readonly series: number;
  readonly point: number;
}

function isTreeMap({ series }: WidgetChart): boolean {
  return series?.[0]?.type === "treemap";
}

function getPoint({ series }: WidgetChart, place: PointIndex) {
  return toPointRecord(series?.[place.series]?.data?.[place.point]);
}

/**
 * Returns a key that all points of a member share. In columns, this is the position on the axis, because two
 * members can have the same name. In tree maps, it is the level and the host code, because an outer and an
 * inner member can have the same code.
 */
function getMemberKey(chart: WidgetChart, place: PointIndex): string {
  const { hostCode, parent, name = "", x } = getPoint(chart, place);
  if (!isTreeMap(chart)) return String(x ?? place.point);
  return `${parent ? "inner" : "outer"} ${hostCode ?? name}`;
}

/** Returns the legend, with one entry for each member instead of each cell or segment. */
export function createMemberLegend(
  chart: WidgetChart,
  hidden: HiddenPoints,
): readonly LegendEntry[] {
  const entries = createLegend(chart, hidden);
  const isNamedByPoint = chart.plotOptions?.series?.legendType === "point";
  if (!isNamedByPoint) return entries;
  const colors = isTreeMap(chart)
    ? getCellColors(chart.series?.[0]?.data ?? [], chart.colors ?? defaultColors)
    : undefined;
  const members = new Map<string, LegendEntry>();
  for (const entry of entries) {
    const { series, point = 0 } = entry;
    const key = getMemberKey(chart, { series, point });
    const own = { ...entry, color: colors?.[point] ?? entry.color };
    const first = members.get(key) ?? own;
    members.set(key, {
      ...first,
      // If the cells of a member have different colours, its entry gets a neutral one.
      color: colors && first.color !== own.color ? theme.neutral : first.color,
      isHidden: first.isHidden && entry.isHidden,
    });
  }
  return isTreeMap(chart) ? sortByLevel(chart, [...members.values()]) : [...members.values()];
}

/**
 * Separates the members of the outer and the inner cells of a tree map. The level with more colours comes
 * first.
 */
function sortByLevel(chart: WidgetChart, entries: readonly LegendEntry[]): readonly LegendEntry[] {
  const isInner = ({ series, point = 0 }: LegendEntry) =>
    Boolean(getPoint(chart, { series, point }).parent);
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

/** In a tree map, shows each outer cell that has a visible inner cell, and hides all other outer cells. */
function syncOuterCells(chart: WidgetChart, hiddenCells: Set<number>): void {
  const cells = (chart.series?.[0]?.data ?? []).map(toPointRecord);
  const shown = new Set(
    cells.filter((_, index) => !hiddenCells.has(index)).map(({ parent }) => parent),
  );
  const outer = new Set(cells.map(({ parent }) => parent));
  cells.forEach(({ id, parent }, index) => {
    if (parent || !id || !outer.has(id)) return;
    if (shown.has(id)) hiddenCells.delete(index);
    else hiddenCells.add(index);
  });
}

/** Hides or shows all points of a member. */
export function toggleMemberVisibility(
  chart: WidgetChart,
  hidden: HiddenPoints,
  tapped: PointIndex,
): HiddenPoints {
  const key = getMemberKey(chart, tapped);
  const hiddenPoints = new Map<number, Set<number>>();
  for (const series of hidden.keys())
    hiddenPoints.set(series, listHiddenPoints(chart, hidden, series));
  const allPoints = listPointIndexes(chart);
  const ownPoints = allPoints.filter((place) => getMemberKey(chart, place) === key);
  const isMemberHidden = ownPoints.every(({ series, point }) =>
    hiddenPoints.get(series)?.has(point),
  );
  const toggle = ({ series, point }: PointIndex) => {
    const points = hiddenPoints.get(series) ?? new Set<number>();
    if (isMemberHidden) points.delete(point);
    else points.add(point);
    hiddenPoints.set(series, points);
  };
  ownPoints.forEach(toggle);
  if (!isTreeMap(chart)) return hiddenPoints;

  const { id, parent } = getPoint(chart, tapped);
  const cells = hiddenPoints.get(0) ?? new Set<number>();
  if (parent) {
    syncOuterCells(chart, cells);
    return hiddenPoints;
  }
  // If all inner cells of this outer cell are hidden, show them, too. Otherwise, it would be empty.
  const inner = id ? allPoints.filter((place) => getPoint(chart, place).parent === id) : [];
  if (isMemberHidden && inner.every(({ point }) => cells.has(point))) inner.forEach(toggle);
  return hiddenPoints;
}
