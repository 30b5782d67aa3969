import { expect, test } from "vitest";
import { swipeDirectionOf } from "./swipe.ts";

test.each([
  ["a slow, short swipe has no effect", 80, 900, 0],
  ["a slow, long swipe to the left leads to the next page", -130, 900, 1],
  ["a slow, long swipe to the right leads to the previous page", 130, 900, -1],
  ["a short swipe is enough if it is fast", -30, 120, 1],
  ["a very short swipe has no effect, even if it is fast", -10, 60, 0],
])("%s", (_, distancePx, durationMs, turn) => {
  expect(swipeDirectionOf({ distancePx, durationMs, widthPx: 390 })).toBe(turn);
});
