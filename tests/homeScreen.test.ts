import type { Locator, Page } from "playwright";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { type BuiltClient, serveBuiltClient } from "./builtClient.ts";
import { handOn } from "./handOn.ts";
import { imitateHomeScreen } from "./homeScreen.ts";
import { signIn } from "./signIn.ts";

let built: BuiltClient;

beforeAll(async () => {
  built = await serveBuiltClient();
});
afterAll(() => built?.close());

const waitForPage = (page: Page, name: string) =>
  page.getByRole("heading", { name, exact: true }).waitFor();

/** Whether the whole layer is visible between the upper edge of the screen and the keyboard. */
const isInView = (layer: Locator) =>
  layer.evaluate((element) => {
    const { top, bottom } = element.getBoundingClientRect();
    const { offsetTop, height } = visualViewport ?? { offsetTop: 0, height: 0 };
    return height > 0 && top >= offsetTop && bottom <= offsetTop + height;
  });

test.each(["an iPhone's home screen", "a browser"])(
  "a double tap counts once in menus, folders and dialogs, and when going back: %s",
  async (place) => {
    const page = await built.newPage({ isMobile: true });
    onTestFinished(
      async () => void (await page.request.post(`${built.address}server/__test/reset`)),
    );
    const isIphone = place !== "a browser";
    if (isIphone) await page.addInitScript(imitateHomeScreen);
    await page.addInitScript(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
    await page.reload();
    const hand = handOn(page);
    const button = (name: string | RegExp) =>
      page.getByRole("button", { name }).filter({ visible: true }).last();
    await signIn(page);
    await waitForPage(page, "Home");

    await hand.doubleTap(button(/^Menu/));
    await hand.doubleTap(button("Dashboards"));
    await waitForPage(page, "Dashboards");
    await hand.doubleTap(button(/^Published/));
    await waitForPage(page, "Published");
    await hand.doubleTap(button("Sales Overview"));
    await waitForPage(page, "Sales Overview");
    await page.locator(".orvane-chart svg").first().waitFor();

    await hand.doubleTap(button("Menu: Dashboard"));
    await hand.doubleTap(button("Filters"));
    await hand.doubleTap(button("Save Filters"));
    const card = page.getByRole("dialog", { name: "Save Filters" });
    await hand.tap(card.getByRole("textbox"));
    const seen = () => page.evaluate(() => (visualViewport?.height ?? 0) / innerHeight);
    if (isIphone) await expect.poll(seen).toBeLessThan(0.7);
    expect(await isInView(card.locator(".floating"))).toBe(true);
    await hand.type("Holidays");
    await hand.doubleTap(card.getByRole("button", { name: "Save" }));
    await card.waitFor({ state: "detached" });
    await hand.tap(button("Cancel"));

    await hand.doubleTap(button("Back"));
    await waitForPage(page, "Published");
    await hand.tap(button("Back"));
    await waitForPage(page, "Dashboards");
  },
);
