type Point = `${"t" | "c" | "b"}${"l" | "c" | "r"}`;

/**
 * Which point of the layer lies on which point of its target. "tl-bl" puts the layer's top left
 * corner on the target's bottom left corner: it hangs below, with the left edges in line.
 */
export type Alignment = `${Point}-${Point}`;

type Size = { readonly width: number; readonly height: number };
type Box = Size & { readonly left: number; readonly top: number };

/** What stays free between a layer and the rim of the screen. */
const RIM_PX = 8;
/** What stays free between a layer and the target beside it. */
const GAP_PX = 4;

/** Places a layer at its target: as asked, else on the other side, and never off the screen. */
export function place(layer: Size, target: Box, screen: Size, alignment: Alignment) {
  const [layerRow, layerColumn, targetRow, targetColumn] = shares(alignment);
  return {
    left: placeOnAxis(
      layer.width,
      { start: target.left, length: target.width },
      screen.width,
      layerColumn,
      targetColumn,
    ),
    top: placeOnAxis(
      layer.height,
      { start: target.top, length: target.height },
      screen.height,
      layerRow,
      targetRow,
    ),
  };
}

/** How far along its side each point lies, from 0 at the top or left to 1. */
function shares(alignment: Alignment): [number, number, number, number] {
  const share = (index: number) => ({ t: 0, l: 0, c: 0.5 })[alignment.charAt(index)] ?? 1;
  return [share(0), share(1), share(3), share(4)];
}

function placeOnAxis(
  length: number,
  target: { start: number; length: number },
  screenLength: number,
  layerShare: number,
  targetShare: number,
): number {
  const startFor = (ofLayer: number, ofTarget: number) =>
    target.start + target.length * ofTarget - length * ofLayer + GAP_PX * (ofTarget - ofLayer);
  const last = screenLength - length - RIM_PX;
  const fits = (start: number) => start >= RIM_PX && start <= last;

  const asked = startFor(layerShare, targetShare);
  const mirrored = startFor(1 - layerShare, 1 - targetShare);
  const start = !fits(asked) && fits(mirrored) ? mirrored : asked;
  return Math.max(RIM_PX, Math.min(start, last));
}
