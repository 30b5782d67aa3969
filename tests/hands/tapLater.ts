import type { BrowserCommand } from "vitest/node";
import type { Position } from "./HandPage.ts";

type TapArguments = [position: Position, afterMs: number, holdMs: number];

declare module "vitest/browser" {
  interface BrowserCommands {
    tapLater(...tapArguments: TapArguments): Promise<void>;
  }
}

/** Runs outside of the page, because a busy page can't send a touch. */
export const tapLater: BrowserCommand<TapArguments> = async (
  { context, page },
  [x, y],
  afterMs,
  holdMs,
) => {
  const devTools = await context.newCDPSession(page);
  const send = (type: "touchStart" | "touchEnd", touchPoints: [{ x: number; y: number }] | []) =>
    void devTools.send("Input.dispatchTouchEvent", { type, touchPoints });
  setTimeout(() => send("touchStart", [{ x, y }]), afterMs);
  setTimeout(() => send("touchEnd", []), afterMs + holdMs);
};
