import { cdp } from "vitest/browser";

/**
 * A finger's tap at a place of the screen, with all events that a touch screen sends. With a time,
 * the finger stays there for so long.
 */
export async function tap(x: number, y: number, holdMs = 0): Promise<void> {
  const frame = window.frameElement?.getBoundingClientRect();
  const place = { x: x + (frame?.left ?? 0), y: y + (frame?.top ?? 0) };
  await cdp().send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [place] });
  if (holdMs > 0) await new Promise((resolve) => setTimeout(resolve, holdMs));
  await cdp().send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
}

type Place = readonly [x: number, y: number];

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
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth);
  // Tests run in a frame that is made smaller to fit the window.
  const scale = frame.width / innerWidth;
  const { left, top } = element.getBoundingClientRect();
  const send = (type: "touchStart" | "touchMove" | "touchEnd", places: readonly Place[]) => {
    const touchPoints = places.map(([x, y]) => ({
      x: frame.left + (left + x) * scale,
      y: frame.top + (top + y) * scale,
    }));
    return cdp().send("Input.dispatchTouchEvent", { type, touchPoints });
  };
  return {
    /** With a second place, another finger comes as well. */
    press: (...places: readonly Place[]) => send("touchStart", places),
    move: (...places: readonly Place[]) => send("touchMove", places),
    lift: () => send("touchEnd", []),
  };
}
