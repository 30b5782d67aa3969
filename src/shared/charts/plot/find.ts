import type { Target } from "../scene.ts";
import { type Box, bottom, contains, onTurnedPlane } from "../shapes.ts";
import type { Places } from "./draw.ts";
import { type PlacedName, placeNames } from "./marks/mainAxis.ts";
import { placedBands } from "./marks/plotMarkings.ts";
import { isOnScrollbar } from "./marks/scrollbar.ts";
import { isInSight, type PlacedSeries } from "./place.ts";
import { standsOnZero } from "./series.ts";

/** Pixels that a finger may miss by. */
const REACH = 22;
/** Nearer to the plot than this, a tap means a point rather than a name. */
const EDGE = 4;

interface Found {
  readonly placed: PlacedSeries;
  readonly index: number;
  readonly distance: number;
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

/** Whether the place lies between the edge of an area and what it stands on, next to this point. */
function isInArea(
  { series, base, bases, along, across }: PlacedSeries,
  index: number,
  onMain: number,
  onValue: number,
): boolean {
  if (!standsOnZero(series)) return false;
  const from = along[index] ?? Number.NaN;
  const isAhead = (onMain - from) * ((along[index + 1] ?? Number.NaN) - from) > 0;
  const next = isAhead ? index + 1 : index - 1;
  const share = onMain === from ? 0 : (onMain - from) / ((along[next] ?? Number.NaN) - from);
  if (!(share >= 0 && share <= 1)) return false;
  const between = (one = Number.NaN, other = Number.NaN) =>
    share === 0 ? one : one + (other - one) * share;
  const ends = [
    between(across[index], across[next]),
    bases ? between(bases[index], bases[next]) : base,
  ];
  return onValue >= Math.min(...ends) && onValue <= Math.max(...ends);
}

/** How far a tap misses a point. An area is hit everywhere, and means its nearest point. */
function missOf(placed: PlacedSeries, index: number, x: number, y: number): number {
  const { along, across, isInverted } = placed;
  const [onMain, onValue] = isInverted ? [y, x] : [x, y];
  const aside = Math.abs((along[index] ?? Number.NaN) - onMain);
  if (isInArea(placed, index, onMain, onValue)) return aside / 100;
  return Math.hypot(aside, (across[index] ?? Number.NaN) - onValue);
}

function findPoint(places: Places, x: number, y: number): Found | undefined {
  let best: Found | undefined;
  // The topmost series wins where several are equally near.
  for (const placed of places.series.toReversed()) {
    const boxes = places.boxes.get(placed);
    for (let index = 0; index < placed.along.length; index++) {
      const box = boxes?.[index];
      const distance = box ? distanceTo(box, x, y) : missOf(placed, index, x, y);
      const isNearest = distance <= REACH && (!best || distance < best.distance);
      if (isNearest && isInSight(places.layout, placed.along[index])) {
        best = { placed, index, distance };
      }
    }
  }
  return best;
}

function pointTarget({ placed, index }: Pick<Found, "placed" | "index">): Target {
  const [x, y] = positionOf(placed, index);
  return { kind: "point", series: placed.series.index, index, x, y };
}

function findLabel(places: Places, x: number, y: number): Target | undefined {
  const hit = places.labels.find(({ box }) => contains(box, x, y));
  const placed = hit && places.series.find(({ series }) => series === hit.label.series);
  return placed && pointTarget({ placed, index: hit.label.index });
}

/** The member whose name along the axis lies next to this place. */
function findMember({ layout }: Places, x: number, y: number): Target | undefined {
  const { plot, isInverted } = layout;
  if (isInverted ? x > plot.left - EDGE : y < bottom(plot) + EDGE) return undefined;
  let best: PlacedName | undefined;
  let least = REACH;
  for (const name of placeNames(layout)) {
    const at = onTurnedPlane({ x, y }, name.rotation);
    const distance = distanceTo(name.box, at.x, at.y);
    if (distance > least) continue;
    best = name;
    least = distance;
  }
  if (!best) return undefined;
  const { left, top, width, height } = best.box;
  const middle = { x: left + width / 2, y: top + height / 2 };
  return { kind: "member", index: best.index, ...onTurnedPlane(middle, -best.rotation) };
}

/** Finds what a tap at this place of the chart means, as seen by the user: the topmost thing there. */
export function findTarget(places: Places, x: number, y: number): Target | undefined {
  const { layout } = places;
  if (isOnScrollbar(layout, x, y)) return undefined;
  const label = findLabel(places, x, y);
  if (label) return label;
  const band = placedBands(layout).find(
    ({ band: { isTappable }, box }) => isTappable && contains(box, x, y),
  );
  if (band) return { kind: "band", band: band.band };
  const member = findMember(places, x, y);
  if (member) return member;
  const point = distanceTo(layout.plot, x, y) <= REACH / 2 ? findPoint(places, x, y) : undefined;
  return point && pointTarget(point);
}
