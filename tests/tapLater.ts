import type { BrowserCommand } from "vitest/node";

type Given = [place: { readonly x: number; readonly y: number }, afterMs: number];

declare module "vitest/browser" {
  interface BrowserCommands {
    tapLater(...given: Given): Promise<void>;
  }
}

/** Runs outside of the page, which can send no tap while it is busy. */
export const tapLater: BrowserCommand<Given> = ({ page }, { x, y }, afterMs) => {
  setTimeout(() => void page.touchscreen.tap(x, y), afterMs);
};
