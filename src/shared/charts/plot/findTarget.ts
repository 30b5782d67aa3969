import type { TapTarget } from "../scene.ts";
import { type Box, bottom, contains, rotatePosition } from "../shapes.ts";
import { LABEL_DISTANCE } from "./axes/placeText.ts";
import type { PlotPositions } from "./drawPlot.ts";
import { type PlacedMemberName, placeMemberNames } from "./marks/drawMainAxis.ts";
import { placeMainAxisBands } from "./marks/plotMarkings.ts";
import { isOnScrollbar } from "./marks/scrollbar.ts";
import { isMainPositionVisible, type PlacedSeries } from "./placeSeries.ts";
import { startsAtZero } from "./series.ts";

/** The largest distance between a tap and the selected point or name, in pixels. */
const MAX_TAP_DISTANCE = 22;
/**
 * In pixels. A tap this close to a line or marker selects it, even if there is a column or an area behind it.
 */
const MAX_LINE_DISTANCE = 8;
/** In pixels. A tap this close to the plot selects a point, not the name of a member. */
const MIN_NAME_DISTANCE = 4;

interface FoundPoint {
  readonly placed: PlacedSeries;
  readonly index: number;
  readonly distance: number;
  /** The distance from the tap to the line of the series. Undefined for columns, blocks and stacked areas. */
  readonly lineDistance?: number;
}

function distanceToBox({ left, top, width, height }: Box, x: number, y: number): number {
  const across = Math.max(left - x, 0, x - left - width);
  const down = Math.max(top - y, 0, y - top - height);
  return Math.hypot(across, down);
}

function getPointPosition(
  { mainPositions, valuePositions, isInverted }: PlacedSeries,
  index: number,
): readonly [number, number] {
  const [one, other] = [mainPositions[index] ?? Number.NaN, valuePositions[index] ?? Number.NaN];
  return isInverted ? [other, one] : [one, other];
}

/**
 * Returns how far a position in an area is from the line at the area's edge. Returns undefined if the
 * position is outside of the area, or not next to this point.
 */
function depthInArea(
  { series, base, bases, mainPositions, valuePositions }: PlacedSeries,
  index: number,
  mainPosition: number,
  valuePosition: number,
): number | undefined {
  if (!startsAtZero(series)) return undefined;
  const from = mainPositions[index] ?? Number.NaN;
  const isAhead = (mainPosition - from) * ((mainPositions[index + 1] ?? Number.NaN) - from) > 0;
  const next = isAhead ? index + 1 : index - 1;
  const share =
    mainPosition === from
      ? 0
      : (mainPosition - from) / ((mainPositions[next] ?? Number.NaN) - from);
  if (!(share >= 0 && share <= 1)) return undefined;
  const between = (one = Number.NaN, other = Number.NaN) =>
    share === 0 ? one : one + (other - one) * share;
  const edge = between(valuePositions[index], valuePositions[next]);
  const foot = bases ? between(bases[index], bases[next]) : base;
  const isInside = valuePosition >= Math.min(edge, foot) && valuePosition <= Math.max(edge, foot);
  return isInside ? Math.abs(valuePosition - edge) : undefined;
}

/**
 * Returns the distance from a position to a point, or to the line next to it. The line belongs to the point
 * up to the middle between two points.
 */
function distanceToLine(
  { series, mainPositions, valuePositions }: PlacedSeries,
  index: number,
  mainPosition: number,
  valuePosition: number,
): number {
  const [main, value] = [mainPositions[index] ?? Number.NaN, valuePositions[index] ?? Number.NaN];
  const [aside, off] = [mainPosition - main, valuePosition - value];
  const toPoint = Math.hypot(aside, off) - series.type.radiusOf(series);
  if (series.type.comparesMeasures || series.options.lineWidth === 0) return toPoint;
  const toHalves = [index - 1, index + 1].map((next) => {
    const [ahead, up] = [
      (mainPositions[next] ?? Number.NaN) - main,
      (valuePositions[next] ?? Number.NaN) - value,
    ];
    const share = (aside * ahead + off * up) / (ahead * ahead + up * up);
    const half = Math.min(Math.max(share, 0), 0.5);
    return Math.hypot(aside - ahead * half, off - up * half);
  });
  return Math.min(toPoint, ...toHalves.filter((distance) => !Number.isNaN(distance)));
}

/**
 * Returns the distance from a tap to a point. It is very small if the tap is inside the area of the series,
 * because such a tap always selects one of its points.
 */
function distanceToPoint(
  placed: PlacedSeries,
  index: number,
  mainPosition: number,
  valuePosition: number,
): number {
  if (depthInArea(placed, index, mainPosition, valuePosition) === undefined)
    return distanceToLine(placed, index, mainPosition, valuePosition);
  return Math.abs((placed.mainPositions[index] ?? Number.NaN) - mainPosition) / 100;
}

function findInSeries(
  { layout, boxes }: PlotPositions,
  placed: PlacedSeries,
  x: number,
  y: number,
): FoundPoint | undefined {
  const [mainPosition, valuePosition] = placed.isInverted ? [y, x] : [x, y];
  const ownBoxes = boxes.get(placed);
  let best: FoundPoint | undefined;
  for (let index = 0; index < placed.mainPositions.length; index++) {
    const box = ownBoxes?.[index];
    const distance = box
      ? distanceToBox(box, x, y)
      : distanceToPoint(placed, index, mainPosition, valuePosition);
    const isNearest = distance <= MAX_TAP_DISTANCE && (!best || distance < best.distance);
    if (isNearest && isMainPositionVisible(layout, placed.mainPositions[index]))
      best = { placed, index, distance };
  }
  // The edge of a stacked area is also the edge of the next area, so it doesn't count as a line.
  if (!best || ownBoxes || placed.bases) return best;
  return {
    ...best,
    lineDistance: depthInArea(placed, best.index, mainPosition, valuePosition) ?? best.distance,
  };
}

/**
 * Returns how close a tap must be to a line to select the line instead of this point. For low columns, the
 * distance is smaller, so that at least half of the column can still be tapped.
 */
function getMaxLineDistance({ boxes }: PlotPositions, { placed, index }: FoundPoint): number {
  const box = boxes.get(placed)?.[index];
  if (!box) return MAX_LINE_DISTANCE;
  return Math.min(MAX_LINE_DISTANCE, (placed.isInverted ? box.width : box.height) / 4);
}

function findPoint(positions: PlotPositions, x: number, y: number): FoundPoint | undefined {
  // If several series are equally close, the topmost one is selected.
  const found = positions.series
    .toReversed()
    .flatMap((placed) => findInSeries(positions, placed, x, y) ?? []);
  const miss = ({ distance }: FoundPoint) => Math.max(distance, 0);
  const [nearest] = found.toSorted((one, other) => miss(one) - miss(other));
  if (!nearest) return undefined;
  const reach = getMaxLineDistance(positions, nearest);
  // If the nearest point is a column, ignore the lines behind it, because they are invisible.
  const visible = positions.boxes.has(nearest.placed)
    ? found.slice(0, found.indexOf(nearest))
    : found;
  const [line = nearest] = visible
    .filter(({ lineDistance = reach }) => lineDistance < reach)
    .toSorted(({ lineDistance: one = 0 }, { lineDistance: other = 0 }) => one - other);
  return line;
}

function createPointTarget({ placed, index }: Pick<FoundPoint, "placed" | "index">): TapTarget {
  const [x, y] = getPointPosition(placed, index);
  return { kind: "point", series: placed.series.index, index, x, y };
}

function findLabel(positions: PlotPositions, x: number, y: number): TapTarget | undefined {
  const hit = positions.labels.find(({ box }) => contains(box, x, y));
  const placed = hit && positions.series.find(({ series }) => series === hit.label.series);
  return placed && createPointTarget({ placed, index: hit.label.index });
}

/** Returns the member whose name at the axis is close to this position. */
function findMember({ layout }: PlotPositions, x: number, y: number): TapTarget | undefined {
  const { plot, isInverted, mainAxis } = layout;
  const distance = isInverted ? plot.left - x : y - bottom(plot);
  // The names of groups are beyond those of the members. A tap on them selects nothing.
  const isOnGroup =
    mainAxis.groupLevels.length > 0 && distance > LABEL_DISTANCE + mainAxis.labelThickness;
  if (distance < MIN_NAME_DISTANCE || isOnGroup) return undefined;
  let best: PlacedMemberName | undefined;
  let least = MAX_TAP_DISTANCE;
  for (const name of placeMemberNames(layout)) {
    const at = rotatePosition({ x, y }, name.rotation);
    const miss = distanceToBox(name.box, at.x, at.y);
    if (miss > least) continue;
    best = name;
    least = miss;
  }
  if (!best) return undefined;
  const { left, top, width, height } = best.box;
  const middle = { x: left + width / 2, y: top + height / 2 };
  return { kind: "member", index: best.index, ...rotatePosition(middle, -best.rotation) };
}

/** Returns the label, band, name or point that the user sees at this position. */
export function findTarget(positions: PlotPositions, x: number, y: number): TapTarget | undefined {
  const { layout } = positions;
  if (isOnScrollbar(layout, x, y)) return undefined;
  const label = findLabel(positions, x, y);
  if (label) return label;
  // If bands overlap, a tap selects the smallest one. Otherwise, the band of a month could not be selected
  // within the band of its year.
  const [band] = placeMainAxisBands(layout)
    .filter(({ band: { isTappable }, box }) => isTappable && contains(box, x, y))
    .toSorted(
      ({ box: one }, { box: other }) => one.width * one.height - other.width * other.height,
    );
  if (band) return { kind: "band", band: band.band };
  const member = findMember(positions, x, y);
  if (member) return member;
  const point =
    distanceToBox(layout.plot, x, y) <= MAX_TAP_DISTANCE / 2
      ? findPoint(positions, x, y)
      : undefined;
  return point && createPointTarget(point);
}
