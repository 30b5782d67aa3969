import type { Page } from "playwright";
import { handOn } from "./handOn.ts";

/** Signs in the sample user. New users then see the help, unless `disableHelpAutoLaunch` is set. */
export async function signIn(page: Page): Promise<void> {
  const hand = handOn(page);
  await hand.fill(page.getByRole("textbox", { name: "Username" }), "demo");
  await hand.fill(page.getByRole("textbox", { name: "Password" }), "demo");
  await hand.press("Enter");
}

/** Signs in the sample user on the page of the identity service. */
export async function signInAtService(page: Page): Promise<void> {
  await page.getByLabel("User name").fill("demo");
  await page.getByLabel("Password").fill("demo");
  await page.getByRole("button", { name: "Sign in" }).click();
}
