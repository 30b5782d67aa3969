type AnchorPoint = `${"t" | "c" | "b"}${"l" | "c" | "r"}`;

/**
 * Which point of the layer is at which point of its target. With "tl-bl", the layer's top left corner is at
 * the target's bottom left corner. The layer is then below the target, and their left edges are aligned.
 */
export type Alignment = `${AnchorPoint}-${AnchorPoint}`;

type Size = { readonly width: number; readonly height: number };
export type Box = Size & { readonly x: number; readonly y: number };

/** The points of the layer and its target that are aligned, from 0 (top or left) to 1 (bottom or right). */
type Anchors = { readonly layer: number; readonly target: number };

/** The side of the target at which the layer is, and how their edges are aligned. */
export type Side = { readonly vertical: Anchors; readonly horizontal: Anchors };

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
  const preferred = parseAlignment(alignment);
  const vertical = chooseAnchors(
    layer.height,
    verticalSpan(target),
    screen.height,
    preferred.vertical,
  );
  const horizontal = chooseAnchors(
    layer.width,
    horizontalSpan(target),
    screen.width,
    preferred.horizontal,
  );
  if (layer.height <= getAvailableLength(verticalSpan(target), screen.height, vertical))
    return { vertical, horizontal };
  const sidewaysAnchors = SIDEWAYS_ANCHORS.find(
    (anchors) => layer.width <= getAvailableLength(horizontalSpan(target), screen.width, anchors),
  );
  return sidewaysAnchors
    ? { vertical: { layer: 0.5, target: 0.5 }, horizontal: sidewaysAnchors }
    : { vertical, horizontal };
}

const SIDEWAYS_ANCHORS: readonly Anchors[] = [
  { layer: 0, target: 1 },
  { layer: 1, target: 0 },
];

/**
 * Returns the position and the largest possible height of a layer on this side. The layer is always on the
 * screen. When it grows, its edge at the target doesn't move.
 */
export function getLayerPosition(layer: Size, target: Box, screen: Size, side: Side) {
  const heightBeside = getAvailableLength(verticalSpan(target), screen.height, side.vertical);
  // Not higher than the screen, even if the target is outside of it after the device was rotated.
  const maxHeight = Math.min(
    Math.max(heightBeside, MIN_USEFUL_HEIGHT_PX),
    screen.height - 2 * EDGE_MARGIN_PX,
  );
  const height = Math.min(layer.height, maxHeight);
  return {
    left: getLayerStart(layer.width, horizontalSpan(target), screen.width, side.horizontal),
    top: getLayerStart(height, verticalSpan(target), screen.height, side.vertical),
    maxHeight,
  };
}

function parseAlignment(alignment: Alignment): Side {
  const getAnchor = (index: number) => ({ t: 0, l: 0, c: 0.5 })[alignment.charAt(index)] ?? 1;
  return {
    vertical: { layer: getAnchor(0), target: getAnchor(3) },
    horizontal: { layer: getAnchor(1), target: getAnchor(4) },
  };
}

const verticalSpan = ({ y, height }: Box): Span => ({ start: y, length: height });
const horizontalSpan = ({ x, width }: Box): Span => ({ start: x, length: width });

function chooseAnchors(
  length: number,
  target: Span,
  screenLength: number,
  preferred: Anchors,
): Anchors {
  const mirrored = { layer: 1 - preferred.layer, target: 1 - preferred.target };
  const preferredRoom = getAvailableLength(target, screenLength, preferred);
  if (length <= preferredRoom) return preferred;
  return getAvailableLength(target, screenLength, mirrored) > preferredRoom ? mirrored : preferred;
}

/**
 * Returns the largest length of a layer with these anchors. A centred layer moves away from the edge of the
 * screen, so it can take all of the screen.
 */
function getAvailableLength(target: Span, screenLength: number, anchors: Anchors): number {
  const edge = getLayerEdge(target, anchors);
  if (anchors.layer === 0) return screenLength - EDGE_MARGIN_PX - edge;
  if (anchors.layer === 1) return edge - EDGE_MARGIN_PX;
  return screenLength - 2 * EDGE_MARGIN_PX;
}

function getLayerStart(
  length: number,
  target: Span,
  screenLength: number,
  anchors: Anchors,
): number {
  const start = getLayerEdge(target, anchors) - length * anchors.layer;
  return Math.max(EDGE_MARGIN_PX, Math.min(start, screenLength - length - EDGE_MARGIN_PX));
}

/** Returns the position of the layer's edge at its target, including the gap. */
function getLayerEdge({ start, length }: Span, anchors: Anchors): number {
  return start + length * anchors.target + GAP_PX * (anchors.target - anchors.layer);
}
