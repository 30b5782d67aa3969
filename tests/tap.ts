import { cdp } from "vitest/browser";

type Place = readonly [x: number, y: number];

/** A finger that comes down, moves to a place of the screen or, without a place, is lifted. */
export async function sendTouch(
  type: "touchStart" | "touchMove" | "touchEnd",
  place?: Place,
): Promise<void> {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth);
  // Tests run in a frame that is made smaller to fit the window.
  const scale = frame.width / innerWidth;
  const touchPoints = place
    ? [{ x: frame.left + place[0] * scale, y: frame.top + place[1] * scale }]
    : [];
  await cdp().send("Input.dispatchTouchEvent", { type, touchPoints });
}

/**
 * A finger's tap at a place of the screen, with all events that a touch screen sends. With a time,
 * the finger stays there for so long.
 */
export async function tap(x: number, y: number, holdMs = 0): Promise<void> {
  await sendTouch("touchStart", [x, y]);
  if (holdMs > 0) await new Promise((resolve) => setTimeout(resolve, holdMs));
  await sendTouch("touchEnd");
}

/** A finger that goes from place to place of an element, with all events that a touch screen sends. */
export async function touch(
  element: Element,
  first: Place,
  ...others: readonly Place[]
): Promise<void> {
  const { left, top } = element.getBoundingClientRect();
  const onScreen = ([x, y]: Place): Place => [left + x, top + y];
  await sendTouch("touchStart", onScreen(first));
  for (const place of others) await sendTouch("touchMove", onScreen(place));
  await sendTouch("touchEnd");
}
