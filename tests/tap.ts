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
