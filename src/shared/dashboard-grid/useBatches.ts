import { type RefObject, useLayoutEffect, useReducer, useRef } from "react";
import type { PixelRect } from "./layout/geometry.ts";

/** Few enough to be drawn between two frames, and more than most dashboards have. */
const BATCH = 40;

type Rects = ReadonlyMap<string, PixelRect>;

/**
 * Where cells are to be drawn by now. When a great many of them come or change at once, those near the
 * screen are the first and some more follow with each frame, so that taps get through.
 */
export function useBatches(grid: RefObject<HTMLElement | null>, wanted: Rects): Rects {
  const [, drawMore] = useReducer((count: number) => count + 1, 0);
  const last = useRef<Rects>(new Map());
  const middle = useRef<number>(undefined);
  const changed = [...wanted].filter(([key, rect]) => !isSameRect(last.current.get(key), rect));
  const isSudden = changed.length > BATCH;
  // Measured once for all that follows, as the browser has to lay out the page for it.
  middle.current = isSudden ? (middle.current ?? middleOfScreen(grid.current)) : undefined;
  const drawn = isSudden ? drawSome(last.current, wanted, changed, middle.current ?? 0) : wanted;
  useLayoutEffect(() => {
    last.current = drawn;
    if (!isSudden) return;
    const frame = requestAnimationFrame(drawMore);
    return () => cancelAnimationFrame(frame);
  });
  return drawn;
}

/** In the grid. */
function middleOfScreen(grid: HTMLElement | null): number {
  return innerHeight / 2 - (grid?.getBoundingClientRect().top ?? 0);
}

function drawSome(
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
