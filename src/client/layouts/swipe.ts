export interface Swipe {
  readonly distancePx: number;
  readonly durationMs: number;
  /** Of the area that is swiped through. */
  readonly widthPx: number;
}

const FLICK_MS = 300;
const FLICK_PX = 24;
/** A slow swipe turns the page when it has passed this share of the width. */
const TURNING_SHARE = 0.3;

/** Where a swipe leads: to the page before (-1), after (1), or nowhere. */
export function readSwipe({ distancePx, durationMs, widthPx }: Swipe): -1 | 0 | 1 {
  const length = Math.abs(distancePx);
  const isFlick = durationMs < FLICK_MS && length >= FLICK_PX;
  if (!isFlick && length < widthPx * TURNING_SHARE) return 0;
  return distancePx > 0 ? -1 : 1;
}
