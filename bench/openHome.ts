import type { Page } from "playwright";
import { signIn } from "../tests/signIn.ts";

/** Signs in and opens the home page, without the help that new users see first. */
export async function openHome(page: Page): Promise<void> {
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await page.locator('[data-item-id="homeTab"]').waitFor();
}
