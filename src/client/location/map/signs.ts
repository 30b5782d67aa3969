import type { Position } from "../../device/Device.ts";
import type { Pin, ShownPins } from "./PinLayer.ts";

export const TILE_PX = 256;
/** No sign reaches further from its place. */
const OVERLAP_PX = 36;
/** Of pins that hide each other, one is drawn. So many pixels are the most that lie between them. */
export const HIDDEN_PX = 3;

/** The kinds of signs, from the lowest to the uppermost. */
const KINDS = ["pin", "chosen", "focused", "focused chosen", "here"] as const;
export type SignKind = (typeof KINDS)[number];

/** What stands for a place on a tile, from whose top left corner it is measured. */
export interface Sign extends Point {
  readonly kind: SignKind;
}

interface Point {
  readonly x: number;
  readonly y: number;
}

function kindOf({ hostCode }: Pin, { chosen, focused }: ShownPins): SignKind {
  if (hostCode === focused) return chosen.has(hostCode) ? "focused chosen" : "focused";
  return chosen.has(hostCode) ? "chosen" : "pin";
}

/** How far up a pin lies among others at its place. */
export function levelOf(pin: Pin, shown: ShownPins): number {
  return KINDS.indexOf(kindOf(pin, shown));
}

/** All signs in the order in which they are drawn, by column and row of the tiles that show them. */
export function signsByTile(
  shown: ShownPins,
  project: (position: Position) => Point,
): ReadonlyMap<string, readonly Sign[]> {
  const { pins, here } = shown;
  const signs = pins.map((pin): Sign => ({ kind: kindOf(pin, shown), ...project(pin.position) }));
  signs.push({ kind: "here", ...project(here) });
  signs.sort((one, other) => KINDS.indexOf(one.kind) - KINDS.indexOf(other.kind));
  const tiles = new Map<string, Sign[]>();
  for (const { kind, ...point } of withoutHidden(signs)) {
    for (const { name, x, y } of tilesAt(point)) {
      const known = tiles.get(name);
      if (known) known.push({ kind, x, y });
      else tiles.set(name, [{ kind, x, y }]);
    }
  }
  return tiles;
}

function withoutHidden(signs: readonly Sign[]): readonly Sign[] {
  const spots = new Map<string, Sign>();
  for (const sign of signs) {
    const [column, row] = [sign.x, sign.y].map((at) => Math.round(at / HIDDEN_PX));
    const spot = `${sign.kind} ${column} ${row}`;
    if (!spots.has(spot)) spots.set(spot, sign);
  }
  return [...spots.values()];
}

/** The tiles that a sign touches, with its place on each. */
function tilesAt({ x, y }: Point): (Point & { readonly name: string })[] {
  return touched(x).flatMap((column) =>
    touched(y).map((row) => ({
      name: `${column} ${row}`,
      x: x - column * TILE_PX,
      y: y - row * TILE_PX,
    })),
  );
}

function touched(distance: number): readonly number[] {
  const first = Math.floor((distance - OVERLAP_PX) / TILE_PX);
  const last = Math.floor((distance + OVERLAP_PX) / TILE_PX);
  return first === last ? [first] : [first, last];
}
