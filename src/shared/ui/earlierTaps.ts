/** By then a page has heard all that was tapped before, and a device whose clocks disagree does no harm. */
const HEARD_MS = 500;

/**
 * Something else lies under the finger now. While a page is busy, taps have to wait: those that were
 * made before this could be seen were meant for what was there, and count for nothing.
 */
export function ignoreEarlierTaps(): void {
  const heard = new AbortController();
  let seenAt = Number.POSITIVE_INFINITY;
  const ignore = (event: MouseEvent) => {
    // Keys and scripts click without a place on the screen.
    const isTap = event.isTrusted && event.detail > 0;
    if (!isTap || event.timeStamp >= seenAt) return;
    event.stopPropagation();
    event.preventDefault();
  };
  addEventListener("click", ignore, { capture: true, signal: heard.signal });
  // It is drawn right after this. Timers would have to wait for a page that goes on to be busy.
  requestAnimationFrame(() => {
    seenAt = performance.now();
    setTimeout(() => heard.abort(), HEARD_MS);
  });
}
