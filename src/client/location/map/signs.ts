import type { Position } from "../../device/Device.ts";
import type { Pin, ShownPins } from "./PinLayer.ts";

export const TILE_PX = 256;
/** How far the image of a marker can extend from its position. */
const OVERLAP_PX = 36;
/** Pins this close to each other look like one, so only one of them is drawn. */
export const HIDDEN_PX = 3;

/** The kinds of markers, from the lowest layer to the uppermost. */
const KINDS = ["pin", "chosen", "focused", "focused chosen", "here"] as const;
export type MarkerKind = (typeof KINDS)[number];

/** A marker on the map. On a tile, its position is relative to the upper left corner. */
export interface Marker extends Point {
  readonly kind: MarkerKind;
}

interface Point {
  readonly x: number;
  readonly y: number;
}

function markerKindOf({ hostCode }: Pin, { chosen, focused }: ShownPins): MarkerKind {
  if (hostCode === focused) return chosen.has(hostCode) ? "focused chosen" : "focused";
  return chosen.has(hostCode) ? "chosen" : "pin";
}

/** Pins in higher layers cover those in lower layers. */
export function layerOf(pin: Pin, shown: ShownPins): number {
  return KINDS.indexOf(markerKindOf(pin, shown));
}

/**
 * Returns the markers on each tile, in the order in which they are drawn. The keys are the column and row of
 * the tile, such as "3 5".
 */
export function markersByTile(
  shown: ShownPins,
  project: (position: Position) => Point,
): ReadonlyMap<string, readonly Marker[]> {
  const { pins, here } = shown;
  const signs = pins.map(
    (pin): Marker => ({ kind: markerKindOf(pin, shown), ...project(pin.position) }),
  );
  signs.push({ kind: "here", ...project(here) });
  signs.sort((one, other) => KINDS.indexOf(one.kind) - KINDS.indexOf(other.kind));
  const tiles = new Map<string, Marker[]>();
  for (const { kind, ...point } of withoutOverlapping(signs)) {
    for (const { name, x, y } of tilesAt(point)) {
      const known = tiles.get(name);
      if (known) known.push({ kind, x, y });
      else tiles.set(name, [{ kind, x, y }]);
    }
  }
  return tiles;
}

function withoutOverlapping(signs: readonly Marker[]): readonly Marker[] {
  const spots = new Map<string, Marker>();
  for (const sign of signs) {
    const [column, row] = [sign.x, sign.y].map((at) => Math.round(at / HIDDEN_PX));
    const spot = `${sign.kind} ${column} ${row}`;
    if (!spots.has(spot)) spots.set(spot, sign);
  }
  return [...spots.values()];
}

/** Returns the tiles on which a marker is visible, with its position on each. */
function tilesAt({ x, y }: Point): (Point & { readonly name: string })[] {
  return tileIndexesAt(x).flatMap((column) =>
    tileIndexesAt(y).map((row) => ({
      name: `${column} ${row}`,
      x: x - column * TILE_PX,
      y: y - row * TILE_PX,
    })),
  );
}

function tileIndexesAt(distance: number): readonly number[] {
  const first = Math.floor((distance - OVERLAP_PX) / TILE_PX);
  const last = Math.floor((distance + OVERLAP_PX) / TILE_PX);
  return first === last ? [first] : [first, last];
}
