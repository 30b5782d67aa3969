import type { Position } from "../../device/Device.ts";
import type { Pin, ShownPins } from "./PinLayer.ts";

export const TILE_PX = 256;
/** How far the image of a marker can extend from its position. */
const MAX_MARKER_EXTENT_PX = 36;
/** Pins this close to each other look like one, so only one of them is drawn. */
export const MIN_PIN_DISTANCE_PX = 3;

/** The kinds of markers, from the lowest layer to the uppermost. */
const MARKER_KINDS = ["pin", "chosen", "focused", "focused chosen", "here"] as const;
export type MarkerKind = (typeof MARKER_KINDS)[number];

/** A marker on the map. On a tile, its position is relative to the upper left corner. */
export interface Marker extends Point {
  readonly kind: MarkerKind;
}

interface Point {
  readonly x: number;
  readonly y: number;
}

function markerKindOf({ hostCode }: Pin, { selected, focused }: ShownPins): MarkerKind {
  if (hostCode === focused) return selected.has(hostCode) ? "focused chosen" : "focused";
  return selected.has(hostCode) ? "chosen" : "pin";
}

/** Pins in higher layers cover those in lower layers. */
export function layerOfPin(pin: Pin, shown: ShownPins): number {
  return MARKER_KINDS.indexOf(markerKindOf(pin, shown));
}

/**
 * Returns the markers on each tile, in the order in which they are drawn. The keys are the column and row of
 * the tile, such as "3 5".
 */
export function groupMarkersByTile(
  shown: ShownPins,
  project: (position: Position) => Point,
): ReadonlyMap<string, readonly Marker[]> {
  const { pins, userPosition } = shown;
  const markers = pins.map(
    (pin): Marker => ({ kind: markerKindOf(pin, shown), ...project(pin.position) }),
  );
  markers.push({ kind: "here", ...project(userPosition) });
  markers.sort((one, other) => MARKER_KINDS.indexOf(one.kind) - MARKER_KINDS.indexOf(other.kind));
  const tiles = new Map<string, Marker[]>();
  for (const { kind, ...point } of withoutHiddenMarkers(markers)) {
    for (const { name, x, y } of tilesWithMarker(point)) {
      const known = tiles.get(name);
      if (known) known.push({ kind, x, y });
      else tiles.set(name, [{ kind, x, y }]);
    }
  }
  return tiles;
}

function withoutHiddenMarkers(markers: readonly Marker[]): readonly Marker[] {
  const markersByPosition = new Map<string, Marker>();
  for (const marker of markers) {
    const [column, row] = [marker.x, marker.y].map((at) => Math.round(at / MIN_PIN_DISTANCE_PX));
    const key = `${marker.kind} ${column} ${row}`;
    if (!markersByPosition.has(key)) markersByPosition.set(key, marker);
  }
  return [...markersByPosition.values()];
}

/** Returns the tiles on which a marker is visible, with its position on each. */
function tilesWithMarker({ x, y }: Point): (Point & { readonly name: string })[] {
  return tileIndexesAt(x).flatMap((column) =>
    tileIndexesAt(y).map((row) => ({
      name: `${column} ${row}`,
      x: x - column * TILE_PX,
      y: y - row * TILE_PX,
    })),
  );
}

function tileIndexesAt(distance: number): readonly number[] {
  const first = Math.floor((distance - MAX_MARKER_EXTENT_PX) / TILE_PX);
  const last = Math.floor((distance + MAX_MARKER_EXTENT_PX) / TILE_PX);
  return first === last ? [first] : [first, last];
}
