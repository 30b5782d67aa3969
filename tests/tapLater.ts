import type { BrowserCommand } from "vitest/node";

type Given = [place: { readonly x: number; readonly y: number }, afterMs: number, holdMs: number];

declare module "vitest/browser" {
  interface BrowserCommands {
    tapLater(...given: Given): Promise<void>;
  }
}

/** Runs outside of the page, which can send no touch while it is busy. */
export const tapLater: BrowserCommand<Given> = async (
  { context, page },
  place,
  afterMs,
  holdMs,
) => {
  const devTools = await context.newCDPSession(page);
  const send = (type: "touchStart" | "touchEnd", touchPoints: [typeof place] | []) =>
    void devTools.send("Input.dispatchTouchEvent", { type, touchPoints });
  setTimeout(() => send("touchStart", [place]), afterMs);
  setTimeout(() => send("touchEnd", []), afterMs + holdMs);
};
