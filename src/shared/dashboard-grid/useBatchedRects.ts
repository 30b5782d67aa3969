import { type RefObject, useLayoutEffect, useReducer, useRef } from "react";
import type { PixelRect } from "./layout/geometry.ts";

/** How many cells the browser can draw in one frame. Most dashboards have fewer. */
const BATCH = 40;

type Rects = ReadonlyMap<string, PixelRect>;

/**
 * Returns the positions at which cells should be drawn now. If very many cells change at once, only those
 * near the middle of the screen change at first, and each frame adds more. Otherwise, the page could not
 * react to taps for too long.
 */
export function useBatchedRects(grid: RefObject<HTMLElement | null>, wanted: Rects): Rects {
  const [, drawMore] = useReducer((count: number) => count + 1, 0);
  const last = useRef<Rects>(new Map());
  const middle = useRef<number>(undefined);
  const changed = [...wanted].filter(([key, rect]) => !isSameRect(last.current.get(key), rect));
  const isSudden = changed.length > BATCH;
  // Measured only once for all frames, because this forces the browser to calculate the layout.
  middle.current = isSudden ? (middle.current ?? middleOfScreen(grid.current)) : undefined;
  const drawn = isSudden
    ? addNextBatch(last.current, wanted, changed, middle.current ?? 0)
    : wanted;
  useLayoutEffect(() => {
    last.current = drawn;
    if (!isSudden) return;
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
  last: Rects,
  wanted: Rects,
  changed: readonly (readonly [string, PixelRect])[],
  middle: number,
): Rects {
  const distanceOf = ({ top, height }: PixelRect) => Math.abs(top + height / 2 - middle);
  const nearest = changed.toSorted(([, one], [, other]) => distanceOf(one) - distanceOf(other));
  const rects = new Map(nearest.slice(0, BATCH));
  for (const key of wanted.keys()) {
    const rect = rects.get(key) ?? last.get(key);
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
