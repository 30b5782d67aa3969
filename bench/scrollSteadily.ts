import type { Locator } from "playwright";

/** The distance that a fast thumb scrolls between two frames on a slow phone. */
const FRAME_PX = 150;

/** Scrolls the same distance in each frame, so that slow and fast machines have to draw the same amount. */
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
