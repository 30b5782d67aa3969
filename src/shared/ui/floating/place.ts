type Point = `${"t" | "c" | "b"}${"l" | "c" | "r"}`;

/**
 * Which point of the layer lies on which point of its target. "tl-bl" puts the layer's top left
 * corner on the target's bottom left corner: it hangs below, with the left edges in line.
 */
export type Alignment = `${Point}-${Point}`;

type Size = { readonly width: number; readonly height: number };
export type Box = Size & { readonly x: number; readonly y: number };

/** How far along its side each point lies, from 0 at the top or left to 1. */
type Shares = { readonly layer: number; readonly target: number };

/** On which side of its target a layer lies, and with which of its edges. */
export type Side = { readonly row: Shares; readonly column: Shares };

type Span = { readonly start: number; readonly length: number };

/** What stays free between a layer and the rim of the screen. */
const RIM_PX = 8;
/** What stays free between a layer and the target beside it. */
const GAP_PX = 4;
/** With less room beside its target, a layer may grow over it: a mere slit would be of no use. */
const ENOUGH_PX = 360;

/**
 * The side that was asked for when the layer fits there, else the other one. A window too low for
 * both may have room to the right or left; else it is the roomier of the two.
 */
export function chooseSide(layer: Size, target: Box, screen: Size, alignment: Alignment): Side {
  const asked = readAlignment(alignment);
  const row = chooseOnAxis(layer.height, rows(target), screen.height, asked.row);
  const column = chooseOnAxis(layer.width, columns(target), screen.width, asked.column);
  if (layer.height <= roomOnAxis(rows(target), screen.height, row)) return { row, column };
  const aside = ASIDE.find(
    (shares) => layer.width <= roomOnAxis(columns(target), screen.width, shares),
  );
  return aside ? { row: { layer: 0.5, target: 0.5 }, column: aside } : { row, column };
}

const ASIDE: readonly Shares[] = [
  { layer: 0, target: 1 },
  { layer: 1, target: 0 },
];

/**
 * Where the layer lies on that side, never off the screen, and how high it may be there. While it
 * grows, the edge at its target stays where it is.
 */
export function place(layer: Size, target: Box, screen: Size, side: Side) {
  const beside = roomOnAxis(rows(target), screen.height, side.row);
  // The target itself may lie off the screen, after the device was turned.
  const room = Math.min(Math.max(beside, ENOUGH_PX), screen.height - 2 * RIM_PX);
  const height = Math.min(layer.height, room);
  return {
    left: startOnAxis(layer.width, columns(target), screen.width, side.column),
    top: startOnAxis(height, rows(target), screen.height, side.row),
    room,
  };
}

function readAlignment(alignment: Alignment): Side {
  const share = (index: number) => ({ t: 0, l: 0, c: 0.5 })[alignment.charAt(index)] ?? 1;
  return {
    row: { layer: share(0), target: share(3) },
    column: { layer: share(1), target: share(4) },
  };
}

const rows = ({ y, height }: Box): Span => ({ start: y, length: height });
const columns = ({ x, width }: Box): Span => ({ start: x, length: width });

function chooseOnAxis(length: number, target: Span, screenLength: number, asked: Shares): Shares {
  const mirrored = { layer: 1 - asked.layer, target: 1 - asked.target };
  const roomAsked = roomOnAxis(target, screenLength, asked);
  if (length <= roomAsked) return asked;
  return roomOnAxis(target, screenLength, mirrored) > roomAsked ? mirrored : asked;
}

/** How long a layer can be there. A centred one moves in from the rim, and so has all the screen. */
function roomOnAxis(target: Span, screenLength: number, shares: Shares): number {
  const edge = edgeOnAxis(target, shares);
  if (shares.layer === 0) return screenLength - RIM_PX - edge;
  if (shares.layer === 1) return edge - RIM_PX;
  return screenLength - 2 * RIM_PX;
}

function startOnAxis(length: number, target: Span, screenLength: number, shares: Shares): number {
  const start = edgeOnAxis(target, shares) - length * shares.layer;
  return Math.max(RIM_PX, Math.min(start, screenLength - length - RIM_PX));
}

/** Where the layer touches its target, but for the gap between them. */
function edgeOnAxis({ start, length }: Span, shares: Shares): number {
  return start + length * shares.target + GAP_PX * (shares.target - shares.layer);
}
