import { cdp, commands } from "vitest/browser";

type Place = readonly [x: number, y: number];

/** Where fingers lie on the screen from now on; none once they are lifted. */
export async function sendTouch(
  type: "touchStart" | "touchMove" | "touchEnd",
  ...places: readonly Place[]
): Promise<void> {
  await cdp().send("Input.dispatchTouchEvent", { type, touchPoints: places.map(findOnScreen) });
}

/** Tests run in a frame that is made smaller to fit the window. */
function findOnScreen([x, y]: Place): { readonly x: number; readonly y: number } {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth);
  const scale = frame.width / innerWidth;
  return { x: frame.left + x * scale, y: frame.top + y * scale };
}

/** A tap that comes after this time, whatever the page does then. */
export async function tapLater(x: number, y: number, afterMs: number, holdMs = 0): Promise<void> {
  await commands.tapLater(findOnScreen([x, y]), afterMs, holdMs);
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
  const finger = fingerOn(element);
  await finger.press(first);
  for (const place of others) await finger.move(place);
  await finger.lift();
}

/** For what happens while a finger lies on the screen. Its places are those of the element at first. */
export function fingerOn(element: Element) {
  const { left, top } = element.getBoundingClientRect();
  const onScreen = ([x, y]: Place): Place => [left + x, top + y];
  return {
    /** With a second place, another finger comes as well. */
    press: (...places: readonly Place[]) => sendTouch("touchStart", ...places.map(onScreen)),
    move: (...places: readonly Place[]) => sendTouch("touchMove", ...places.map(onScreen)),
    lift: () => sendTouch("touchEnd"),
  };
}
