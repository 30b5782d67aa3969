import { cdp } from "vitest/browser";

/** A finger's tap at a place of the screen, with all events that a touch screen sends. */
export async function tap(x: number, y: number): Promise<void> {
  await touch("touchStart", x, y);
  await lift();
}

/** A finger that comes down on the screen, or moves there. */
export async function touch(type: "touchStart" | "touchMove", x: number, y: number): Promise<void> {
  // The page under test stands in a frame, which is shown smaller where it does not fit.
  const { left, top, width } = window.frameElement?.getBoundingClientRect() ?? new DOMRect();
  const scale = width > 0 ? width / innerWidth : 1;
  const place = { x: left + x * scale, y: top + y * scale };
  await cdp().send("Input.dispatchTouchEvent", { type, touchPoints: [place] });
}

export async function lift(): Promise<void> {
  await cdp().send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
}
