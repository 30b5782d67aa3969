import type { Page, ViewportSize } from "playwright";
import { expect, onTestFinished } from "vitest";
import { OLDEST_BROWSERS, type Product } from "../oldestBrowsers.ts";
import { type BuiltClient, serveBuiltClient } from "./builtClient.ts";
import { findChromium, findOldChromium } from "./chromium.ts";
import { listDifferences } from "./listDifferences.ts";
import { listMissing } from "./missingFeatures.ts";

interface SideBySide {
  /** Runs this function for both pages. */
  runOnBoth(step: (page: Page, built: BuiltClient) => Promise<unknown>): Promise<void>;
  /** Waits until there is no visible difference between the pages. */
  expectSameLook(): Promise<void>;
}

/**
 * Opens a product in the oldest supported Chromium and in the current one, each with its own server. Old
 * versions of Safari and Firefox are not available. To imitate them, the current Chromium loses all features
 * that any of the oldest supported browsers lacks.
 */
export async function openSideBySide(
  product: Product,
  viewport: ViewportSize,
): Promise<SideBySide> {
  const errors: string[] = [];
  const open = async (executablePath: string, missing: readonly string[]) => {
    const built = await serveBuiltClient({ executablePath });
    onTestFinished(built.close);
    const hasTouch = product === "client";
    const page = await built.newPage({ viewport, hasTouch, locale: "en-US" });
    page.on("pageerror", (error) => errors.push(String(error)));
    await page.addInitScript(removeFeatures, missing);
    await page.reload();
    return { page, built };
  };
  const old = await findOldChromium(OLDEST_BROWSERS[product].chrome);
  const both = await Promise.all([open(old, []), open(findChromium(), listMissing(product))]);
  const [oldest, today] = both;
  return {
    runOnBoth: async (step) => {
      await Promise.all(both.map(({ page, built }) => step(page, built)));
    },
    expectSameLook: async () => {
      await expect.poll(() => listDifferences(oldest.page, today.page)).toEqual([]);
      expect(errors).toEqual([]);
    },
  };
}

/** Runs in the page. Removes features such as `URLSearchParams.size` from the browser. */
function removeFeatures(names: readonly string[]): void {
  Reflect.set(globalThis, "disableHelpAutoLaunch", true);
  for (const name of names) {
    const [owner = "", part = ""] = name.split(".");
    const found = owner === "Window" ? globalThis : Reflect.get(globalThis, owner);
    if (!found) continue;
    Reflect.deleteProperty(found, part);
    Reflect.deleteProperty(found.prototype ?? found, part);
  }
}
