import type { Target } from "../scene.ts";
import { type Box, bottom, contains, rotatePosition } from "../shapes.ts";
import { LABEL_DISTANCE } from "./axes/labelsBelow.ts";
import type { PlotPositions } from "./draw.ts";
import { type PlacedName, placeNames } from "./marks/mainAxis.ts";
import { placedBands } from "./marks/plotMarkings.ts";
import { isOnScrollbar } from "./marks/scrollbar.ts";
import { isInPlot, type PlacedSeries } from "./place.ts";
import { standsOnZero } from "./series.ts";

/** The largest distance between a tap and the selected point or name, in pixels. */
const REACH = 22;
/**
 * In pixels. A tap this close to a line or marker selects it, even if there is a column or an area behind it.
 */
const THIN_REACH = 8;
/** In pixels. A tap this close to the plot selects a point, not the name of a member. */
const EDGE = 4;

interface Found {
  readonly placed: PlacedSeries;
  readonly index: number;
  readonly distance: number;
  /** The distance from the tap to the line of the series. Undefined for columns, blocks and stacked areas. */
  readonly toLine?: number;
}

function distanceTo({ left, top, width, height }: Box, x: number, y: number): number {
  const across = Math.max(left - x, 0, x - left - width);
  const down = Math.max(top - y, 0, y - top - height);
  return Math.hypot(across, down);
}

function positionOf(
  { along, across, isInverted }: PlacedSeries,
  index: number,
): readonly [number, number] {
  const [one, other] = [along[index] ?? Number.NaN, across[index] ?? Number.NaN];
  return isInverted ? [other, one] : [one, other];
}

/**
 * Returns the distance from a position in an area to the line at the area's edge. Undefined if the position
 * is outside of the area, or not next to this point.
 */
function depthInArea(
  { series, base, bases, along, across }: PlacedSeries,
  index: number,
  onMain: number,
  onValue: number,
): number | undefined {
  if (!standsOnZero(series)) return undefined;
  const from = along[index] ?? Number.NaN;
  const isAhead = (onMain - from) * ((along[index + 1] ?? Number.NaN) - from) > 0;
  const next = isAhead ? index + 1 : index - 1;
  const share = onMain === from ? 0 : (onMain - from) / ((along[next] ?? Number.NaN) - from);
  if (!(share >= 0 && share <= 1)) return undefined;
  const between = (one = Number.NaN, other = Number.NaN) =>
    share === 0 ? one : one + (other - one) * share;
  const edge = between(across[index], across[next]);
  const foot = bases ? between(bases[index], bases[next]) : base;
  const isInside = onValue >= Math.min(edge, foot) && onValue <= Math.max(edge, foot);
  return isInside ? Math.abs(onValue - edge) : undefined;
}

/**
 * Returns the distance from a position to a point, or to the line on both sides of it. Only the halves of the
 * line that are next to the point count.
 */
function distanceToLine(
  { series, along, across }: PlacedSeries,
  index: number,
  onMain: number,
  onValue: number,
): number {
  const [main, value] = [along[index] ?? Number.NaN, across[index] ?? Number.NaN];
  const [aside, off] = [onMain - main, onValue - value];
  const toPoint = Math.hypot(aside, off) - series.type.radiusOf(series);
  if (series.type.comparesMeasures || series.options.lineWidth === 0) return toPoint;
  const toHalves = [index - 1, index + 1].map((next) => {
    const [ahead, up] = [(along[next] ?? Number.NaN) - main, (across[next] ?? Number.NaN) - value];
    const share = (aside * ahead + off * up) / (ahead * ahead + up * up);
    const half = Math.min(Math.max(share, 0), 0.5);
    return Math.hypot(aside - ahead * half, off - up * half);
  });
  return Math.min(toPoint, ...toHalves.filter((distance) => !Number.isNaN(distance)));
}

/**
 * Returns the distance from a tap to a point. A tap inside an area always hits it, and selects its nearest
 * point.
 */
function distanceToPoint(
  placed: PlacedSeries,
  index: number,
  onMain: number,
  onValue: number,
): number {
  if (depthInArea(placed, index, onMain, onValue) === undefined)
    return distanceToLine(placed, index, onMain, onValue);
  return Math.abs((placed.along[index] ?? Number.NaN) - onMain) / 100;
}

function findInSeries(
  { layout, boxes }: PlotPositions,
  placed: PlacedSeries,
  x: number,
  y: number,
): Found | undefined {
  const [onMain, onValue] = placed.isInverted ? [y, x] : [x, y];
  const ownBoxes = boxes.get(placed);
  let best: Found | undefined;
  for (let index = 0; index < placed.along.length; index++) {
    const box = ownBoxes?.[index];
    const distance = box ? distanceTo(box, x, y) : distanceToPoint(placed, index, onMain, onValue);
    const isNearest = distance <= REACH && (!best || distance < best.distance);
    if (isNearest && isInPlot(layout, placed.along[index])) best = { placed, index, distance };
  }
  // The edge of a stacked area is also the edge of the next area, so it doesn't count as a line.
  if (!best || ownBoxes || placed.bases) return best;
  return { ...best, toLine: depthInArea(placed, best.index, onMain, onValue) ?? best.distance };
}

/**
 * Returns how close a tap must be to a line to select the line instead of this point. Half of each column
 * always selects the column, even if it is low.
 */
function lineReachOver({ boxes }: PlotPositions, { placed, index }: Found): number {
  const box = boxes.get(placed)?.[index];
  if (!box) return THIN_REACH;
  return Math.min(THIN_REACH, (placed.isInverted ? box.width : box.height) / 4);
}

function findPoint(places: PlotPositions, x: number, y: number): Found | undefined {
  // If several series are equally close, the topmost one is selected.
  const found = places.series
    .toReversed()
    .flatMap((placed) => findInSeries(places, placed, x, y) ?? []);
  const miss = ({ distance }: Found) => Math.max(distance, 0);
  const [nearest] = found.toSorted((one, other) => miss(one) - miss(other));
  if (!nearest) return undefined;
  const reach = lineReachOver(places, nearest);
  // If the nearest point is a column, ignore the lines behind it, because they are invisible.
  const seen = places.boxes.has(nearest.placed) ? found.slice(0, found.indexOf(nearest)) : found;
  const [line = nearest] = seen
    .filter(({ toLine = reach }) => toLine < reach)
    .toSorted(({ toLine: one = 0 }, { toLine: other = 0 }) => one - other);
  return line;
}

function pointTarget({ placed, index }: Pick<Found, "placed" | "index">): Target {
  const [x, y] = positionOf(placed, index);
  return { kind: "point", series: placed.series.index, index, x, y };
}

function findLabel(places: PlotPositions, x: number, y: number): Target | undefined {
  const hit = places.labels.find(({ box }) => contains(box, x, y));
  const placed = hit && places.series.find(({ series }) => series === hit.label.series);
  return placed && pointTarget({ placed, index: hit.label.index });
}

/** Returns the member whose name at the axis is close to this position. */
function findMember({ layout }: PlotPositions, x: number, y: number): Target | undefined {
  const { plot, isInverted, main } = layout;
  const distance = isInverted ? plot.left - x : y - bottom(plot);
  // The names of groups are further away from the plot. A tap there selects nothing.
  const isOnGroup = main.levels.length > 0 && distance > LABEL_DISTANCE + main.depth;
  if (distance < EDGE || isOnGroup) return undefined;
  let best: PlacedName | undefined;
  let least = REACH;
  for (const name of placeNames(layout)) {
    const at = rotatePosition({ x, y }, name.rotation);
    const miss = distanceTo(name.box, at.x, at.y);
    if (miss > least) continue;
    best = name;
    least = miss;
  }
  if (!best) return undefined;
  const { left, top, width, height } = best.box;
  const middle = { x: left + width / 2, y: top + height / 2 };
  return { kind: "member", index: best.index, ...rotatePosition(middle, -best.rotation) };
}

/** Returns what a tap at this position selects. This is always what the user sees there. */
export function findTarget(places: PlotPositions, x: number, y: number): Target | undefined {
  const { layout } = places;
  if (isOnScrollbar(layout, x, y)) return undefined;
  const label = findLabel(places, x, y);
  if (label) return label;
  // If bands overlap, a tap selects the smallest one. Otherwise, the band of a month could not be selected
  // within the band of its year.
  const [band] = placedBands(layout)
    .filter(({ band: { isTappable }, box }) => isTappable && contains(box, x, y))
    .toSorted(
      ({ box: one }, { box: other }) => one.width * one.height - other.width * other.height,
    );
  if (band) return { kind: "band", band: band.band };
  const member = findMember(places, x, y);
  if (member) return member;
  const point = distanceTo(layout.plot, x, y) <= REACH / 2 ? findPoint(places, x, y) : undefined;
  return point && pointTarget(point);
}
