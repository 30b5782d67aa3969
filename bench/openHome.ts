import type { Page } from "playwright";
import { signIn } from "../tests/signIn.ts";

/** Signs in. The first page comes without the help that newcomers see there. */
export async function openHome(page: Page): Promise<void> {
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await page.locator('[data-item-id="homeTab"]').waitFor();
}
