type Point = `${"t" | "c" | "b"}${"l" | "c" | "r"}`;

/**
 * Which point of the layer is at which point of its target. With "tl-bl", the layer's top left corner is at
 * the target's bottom left corner. The layer is then below the target, and their left edges are aligned.
 */
export type Alignment = `${Point}-${Point}`;

type Size = { readonly width: number; readonly height: number };
export type Box = Size & { readonly x: number; readonly y: number };

/** The points of the layer and its target that are aligned, from 0 (top or left) to 1 (bottom or right). */
type Shares = { readonly layer: number; readonly target: number };

/** The side of the target at which the layer is, and how their edges are aligned. */
export type Side = { readonly row: Shares; readonly column: Shares };

type Span = { readonly start: number; readonly length: number };

/** The least distance between a layer and the edge of the screen. */
const EDGE_MARGIN_PX = 8;
/** The distance between a layer and its target. */
const GAP_PX = 4;
/**
 * If there is less room beside the target, the layer may cover it. Otherwise, the layer would be too low to
 * be useful.
 */
const MIN_USEFUL_HEIGHT_PX = 360;

/**
 * Returns the side of the given alignment if the layer fits there, or else the opposite one. If the window is
 * too low for both, the layer may fit on the right or left. If it fits nowhere, returns the side with more
 * room.
 */
export function chooseSide(layer: Size, target: Box, screen: Size, alignment: Alignment): Side {
  const asked = readAlignment(alignment);
  const row = chooseOnAxis(layer.height, verticalSpan(target), screen.height, asked.row);
  const column = chooseOnAxis(layer.width, horizontalSpan(target), screen.width, asked.column);
  if (layer.height <= roomOnAxis(verticalSpan(target), screen.height, row)) return { row, column };
  const aside = ASIDE.find(
    (shares) => layer.width <= roomOnAxis(horizontalSpan(target), screen.width, shares),
  );
  return aside ? { row: { layer: 0.5, target: 0.5 }, column: aside } : { row, column };
}

const ASIDE: readonly Shares[] = [
  { layer: 0, target: 1 },
  { layer: 1, target: 0 },
];

/**
 * Returns the position and the largest possible height of a layer on this side. The layer is always on the
 * screen. When it grows, its edge at the target doesn't move.
 */
export function placeLayer(layer: Size, target: Box, screen: Size, side: Side) {
  const beside = roomOnAxis(verticalSpan(target), screen.height, side.row);
  // After the device was rotated, the target may be outside of the screen.
  const room = Math.min(Math.max(beside, MIN_USEFUL_HEIGHT_PX), screen.height - 2 * EDGE_MARGIN_PX);
  const height = Math.min(layer.height, room);
  return {
    left: startOnAxis(layer.width, horizontalSpan(target), screen.width, side.column),
    top: startOnAxis(height, verticalSpan(target), screen.height, side.row),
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

const verticalSpan = ({ y, height }: Box): Span => ({ start: y, length: height });
const horizontalSpan = ({ x, width }: Box): Span => ({ start: x, length: width });

function chooseOnAxis(length: number, target: Span, screenLength: number, asked: Shares): Shares {
  const mirrored = { layer: 1 - asked.layer, target: 1 - asked.target };
  const roomAsked = roomOnAxis(target, screenLength, asked);
  if (length <= roomAsked) return asked;
  return roomOnAxis(target, screenLength, mirrored) > roomAsked ? mirrored : asked;
}

/**
 * Returns the largest length of a layer with these anchors. A centred layer moves away from the edge of the
 * screen, so it can take all of the screen.
 */
function roomOnAxis(target: Span, screenLength: number, shares: Shares): number {
  const edge = edgeOnAxis(target, shares);
  if (shares.layer === 0) return screenLength - EDGE_MARGIN_PX - edge;
  if (shares.layer === 1) return edge - EDGE_MARGIN_PX;
  return screenLength - 2 * EDGE_MARGIN_PX;
}

function startOnAxis(length: number, target: Span, screenLength: number, shares: Shares): number {
  const start = edgeOnAxis(target, shares) - length * shares.layer;
  return Math.max(EDGE_MARGIN_PX, Math.min(start, screenLength - length - EDGE_MARGIN_PX));
}

/** Returns the position of the layer's edge at its target, including the gap. */
function edgeOnAxis({ start, length }: Span, shares: Shares): number {
  return start + length * shares.target + GAP_PX * (shares.target - shares.layer);
}
