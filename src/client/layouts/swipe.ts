export interface Swipe {
  readonly distancePx: number;
  readonly durationMs: number;
  /** The width of the area in which the user swipes. */
  readonly widthPx: number;
}

const MAX_FLICK_MS = 300;
const MIN_FLICK_PX = 24;
/** A slow swipe must cover at least this share of the width. */
const MIN_SWIPE_SHARE = 0.3;

/** Returns -1 if a swipe leads to the previous page, 1 if it leads to the next, or 0 if it is too short. */
export function swipeDirectionOf({ distancePx, durationMs, widthPx }: Swipe): -1 | 0 | 1 {
  const length = Math.abs(distancePx);
  const isFlick = durationMs < MAX_FLICK_MS && length >= MIN_FLICK_PX;
  if (!isFlick && length < widthPx * MIN_SWIPE_SHARE) return 0;
  return distancePx > 0 ? -1 : 1;
}
