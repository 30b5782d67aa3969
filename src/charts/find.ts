import { placedBands } from "./marks/plotMarkings.ts";
import { placeScrollbar } from "./marks/scrollbar.ts";
import type { PlotBand } from "./options.ts";
import { isInSight, type PlacedSeries } from "./place.ts";
import type { Scene } from "./scene.ts";
import { type Box, contains } from "./shapes.ts";

/** Pixels that a finger may miss by. */
const REACH = 22;
export const SCROLLBAR_REACH = 8;

/** What lies at a place of the chart. */
export type Target =
  | {
      readonly kind: "point";
      readonly series: number;
      readonly index: number;
      readonly x: number;
      readonly y: number;
    }
  | { readonly kind: "band"; readonly band: PlotBand }
  | { readonly kind: "scrollbar" };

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

/** Whether the place lies between the edge of an area and what it stands on. */
function isInArea(
  { series, base, bases, across }: PlacedSeries,
  index: number,
  at: number,
): boolean {
  const ends = [across[index] ?? Number.NaN, bases?.[index] ?? base];
  return series.type === "area" && at >= Math.min(...ends) && at <= Math.max(...ends);
}

/** How far a tap misses a point. An area is hit everywhere, and means its nearest point. */
function missOf(placed: PlacedSeries, index: number, x: number, y: number): number {
  const { along, across, isInverted } = placed;
  const [onMain, onValue] = isInverted ? [y, x] : [x, y];
  const aside = Math.abs((along[index] ?? Number.NaN) - onMain);
  if (isInArea(placed, index, onValue)) return aside / 100;
  return Math.hypot(aside, (across[index] ?? Number.NaN) - onValue);
}

function findPoint(scene: Scene, x: number, y: number): Found | undefined {
  let best: Found | undefined;
  // The topmost series wins where several are equally near.
  for (const placed of scene.series.toReversed()) {
    const boxes = scene.boxes.get(placed);
    for (let index = 0; index < placed.along.length; index++) {
      const box = boxes?.[index];
      const distance = box ? distanceTo(box, x, y) : missOf(placed, index, x, y);
      const isNearest = distance <= REACH && (!best || distance < best.distance);
      if (isNearest && isInSight(scene.layout, placed.along[index])) {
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

function findLabel(scene: Scene, x: number, y: number): Target | undefined {
  const hit = scene.labels.find(({ box }) => contains(box, x, y));
  const placed = hit && scene.series.find(({ series }) => series === hit.label.series);
  return placed && pointTarget({ placed, index: hit.label.index });
}

/** Finds what a tap at this place of the chart means, as seen by the user: the topmost thing there. */
export function findTarget(scene: Scene, x: number, y: number): Target | undefined {
  const scrollbar = placeScrollbar(scene.layout);
  if (scrollbar && distanceTo(scrollbar.track, x, y) <= SCROLLBAR_REACH)
    return { kind: "scrollbar" };
  const label = findLabel(scene, x, y);
  if (label) return label;
  const band = placedBands(scene.layout).find(
    ({ band: { isTappable }, box }) => isTappable && contains(box, x, y),
  );
  if (band) return { kind: "band", band: band.band };
  const { plot } = scene.layout;
  const point = distanceTo(plot, x, y) <= REACH / 2 ? findPoint(scene, x, y) : undefined;
  return point && pointTarget(point);
}
