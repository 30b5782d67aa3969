import { expect, test } from "vitest";
import { swipeDirectionOf } from "./swipe.ts";

test.each([
  ["a slow short pull turns nothing", 80, 900, 0],
  ["a slow long pull to the left brings the next", -130, 900, 1],
  ["a slow long pull to the right brings the one before", 130, 900, -1],
  ["a quick flick is enough", -30, 120, 1],
  ["a twitch is not", -10, 60, 0],
])("%s", (_, distancePx, durationMs, turn) => {
  expect(swipeDirectionOf({ distancePx, durationMs, widthPx: 390 })).toBe(turn);
});
