import { type RefObject, useLayoutEffect, useReducer, useRef } from "react";
import type { PixelRect } from "./layout/geometry.ts";

/** How many cells the browser can draw in one frame. Most dashboards have fewer. */
const MAX_CELLS_PER_FRAME = 40;

type Rects = ReadonlyMap<string, PixelRect>;

/**
 * Returns the positions at which cells should be drawn now. If very many cells change at once, only those
 * near the middle of the screen change at first, and each frame adds more. Otherwise, the page could not
 * react to taps for too long.
 */
export function useBatchedRects(grid: RefObject<HTMLElement | null>, targetRects: Rects): Rects {
  const [, drawMore] = useReducer((count: number) => count + 1, 0);
  const lastDrawn = useRef<Rects>(new Map());
  const screenMiddle = useRef<number>(undefined);
  const changed = [...targetRects].filter(
    ([key, rect]) => !isSameRect(lastDrawn.current.get(key), rect),
  );
  const needsBatches = changed.length > MAX_CELLS_PER_FRAME;
  // Measure the middle of the screen only once for all frames, because this forces the browser to calculate
  // the layout.
  screenMiddle.current = needsBatches
    ? (screenMiddle.current ?? middleOfScreen(grid.current))
    : undefined;
  const drawn = needsBatches
    ? addNextBatch(lastDrawn.current, targetRects, changed, screenMiddle.current ?? 0)
    : targetRects;
  useLayoutEffect(() => {
    lastDrawn.current = drawn;
    if (!needsBatches) return;
    const frame = requestAnimationFrame(drawMore);
    return () => cancelAnimationFrame(frame);
  });
  return drawn;
}

/** Returns the distance from the top of the grid to the middle of the screen, in pixels. */
function middleOfScreen(grid: HTMLElement | null): number {
  return innerHeight / 2 - (grid?.getBoundingClientRect().top ?? 0);
}

function addNextBatch(
  lastDrawn: Rects,
  targetRects: Rects,
  changed: readonly (readonly [string, PixelRect])[],
  screenMiddle: number,
): Rects {
  const distanceOf = ({ top, height }: PixelRect) => Math.abs(top + height / 2 - screenMiddle);
  const nearest = changed.toSorted(([, one], [, other]) => distanceOf(one) - distanceOf(other));
  const rects = new Map(nearest.slice(0, MAX_CELLS_PER_FRAME));
  for (const key of targetRects.keys()) {
    const rect = rects.get(key) ?? lastDrawn.get(key);
    if (rect) rects.set(key, rect);
  }
  return rects;
}

function isSameRect(one: PixelRect | undefined, other: PixelRect): boolean {
  return (
    one?.left === other.left &&
    one.top === other.top &&
    one.width === other.width &&
    one.height === other.height
  );
}
