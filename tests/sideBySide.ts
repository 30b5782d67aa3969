import type { Page, ViewportSize } from "playwright";
import { expect, onTestFinished } from "vitest";
import { OLDEST_BROWSERS, type Product } from "../oldestBrowsers.ts";
import { type BuiltClient, buildClient } from "./builtClient.ts";
import { findChromium, findOldChromium } from "./chromium.ts";
import { listDifferences } from "./looks.ts";
import { listMissing } from "./missingFeatures.ts";

interface SideBySide {
  /** What is done on one page is done on the other. */
  act(step: (page: Page, built: BuiltClient) => Promise<unknown>): Promise<void>;
  /** Waits until people see the same on both. */
  looksAlike(): Promise<void>;
}

/**
 * Opens a product in the oldest Chromium that it is made for, and in today's. From that one is taken what
 * any of the product's oldest browsers lack, as no old Safari or Firefox can be had. Each has a server of
 * its own.
 */
export async function openSideBySide(
  product: Product,
  viewport: ViewportSize,
): Promise<SideBySide> {
  const errors: string[] = [];
  const open = async (executablePath: string, missing: readonly string[]) => {
    const built = await buildClient({ executablePath });
    onTestFinished(built.close);
    const hasTouch = product === "client";
    const page = await built.newPage({ viewport, hasTouch, locale: "en-US" });
    page.on("pageerror", (error) => errors.push(String(error)));
    await page.addInitScript(forget, missing);
    await page.reload();
    return { page, built };
  };
  const old = await findOldChromium(OLDEST_BROWSERS[product].chrome);
  const both = await Promise.all([open(old, []), open(findChromium(), listMissing(product))]);
  const [oldest, today] = both;
  return {
    act: async (step) => {
      await Promise.all(both.map(({ page, built }) => step(page, built)));
    },
    looksAlike: async () => {
      await expect.poll(() => listDifferences(oldest.page, today.page)).toEqual([]);
      expect(errors).toEqual([]);
    },
  };
}

/** Runs in the page. */
function forget(names: readonly string[]): void {
  Reflect.set(globalThis, "disableHelpAutoLaunch", true);
  for (const name of names) {
    const [owner = "", part = ""] = name.split(".");
    const found = owner === "Window" ? globalThis : Reflect.get(globalThis, owner);
    if (!found) continue;
    Reflect.deleteProperty(found, part);
    Reflect.deleteProperty(found.prototype ?? found, part);
  }
}
