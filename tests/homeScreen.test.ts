import type { Locator, Page } from "playwright";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { type BuiltClient, buildClient } from "./builtClient.ts";
import { homeScreen } from "./homeScreen.ts";
import { signIn } from "./signIn.ts";

let built: BuiltClient;

beforeAll(async () => {
  built = await buildClient();
});
afterAll(() => built?.close());

const isShown = (page: Page, name: string) =>
  page.getByRole("heading", { name, exact: true }).waitFor();

/** Two quick taps at one place, whatever the first one does to it. */
async function doubleTap(page: Page, element: Locator): Promise<void> {
  const { x, y, width, height } = (await element.boundingBox()) ?? {
    x: 0,
    y: 0,
    width: 0,
    height: 0,
  };
  for (const _ of ["first", "second"]) {
    await page.touchscreen.tap(x + width / 2, y + height / 2);
    await page.waitForTimeout(100);
  }
}

/** Whether all of a layer lies where neither the keyboard nor the edge of the screen hides it. */
const isInView = (layer: Locator) =>
  layer.evaluate((element) => {
    const { top, bottom } = element.getBoundingClientRect();
    const { offsetTop, height } = visualViewport ?? { offsetTop: 0, height: 0 };
    return height > 0 && top >= offsetTop && bottom <= offsetTop + height;
  });

test.each(["an iPhone's home screen", "a browser"])(
  "fingers find their way through folders, menus, cards and back: %s",
  async (place) => {
    const page = await built.newPage({ isMobile: true });
    onTestFinished(
      async () => void (await page.request.post(`${built.address}server/__test/reset`)),
    );
    const isIphone = place !== "a browser";
    if (isIphone) await page.addInitScript(homeScreen);
    await page.addInitScript(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
    await page.reload();
    const button = (name: string | RegExp) =>
      page.getByRole("button", { name }).filter({ visible: true }).last();
    await signIn(page);
    await isShown(page, "Home");

    await doubleTap(page, button(/^Menu/));
    await doubleTap(page, button("Dashboards"));
    await isShown(page, "Dashboards");
    await doubleTap(page, button(/^Published/));
    await isShown(page, "Published");
    await doubleTap(page, button("Sales Overview"));
    await isShown(page, "Sales Overview");
    await page.locator(".orvane-chart svg").first().waitFor();

    await doubleTap(page, button("Menu: Dashboard"));
    await doubleTap(page, button("Filters"));
    await doubleTap(page, button("Save Filters"));
    const card = page.getByRole("dialog", { name: "Save Filters" });
    await card.getByRole("textbox").tap();
    const seen = () => page.evaluate(() => (visualViewport?.height ?? 0) / innerHeight);
    if (isIphone) await expect.poll(seen).toBeLessThan(0.7);
    expect(await isInView(card.locator(".floating"))).toBe(true);
    await page.keyboard.type("Holidays");
    await doubleTap(page, card.getByRole("button", { name: "Save" }));
    await card.waitFor({ state: "detached" });
    await button("Cancel").tap();

    await doubleTap(page, button("Back"));
    await isShown(page, "Published");
    await button("Back").tap();
    await isShown(page, "Dashboards");
  },
);
