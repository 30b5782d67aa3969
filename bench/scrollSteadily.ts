import type { Locator } from "playwright";

/** As far as a quick thumb gets before a slow phone draws again. */
const FRAME_PX = 150;

/** Scrolls equally far in each frame, so that a slow machine has as much to draw as a fast one. */
export function scrollSteadily(list: Locator, frames: number): Promise<void> {
  return list.evaluate(
    async (element, [distance, count]) => {
      for (let frame = 0; frame < count; frame++) {
        element.scrollTop += distance;
        await new Promise(requestAnimationFrame);
      }
    },
    [FRAME_PX, frames] as const,
  );
}
