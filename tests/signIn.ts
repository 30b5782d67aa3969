import type { Page } from "playwright";

/** From the sign-in page to whatever lies behind it, which for a newcomer is the help. */
export async function signIn(page: Page): Promise<void> {
  await page.getByRole("textbox", { name: "Username" }).fill("demo");
  await page.getByRole("textbox", { name: "Password" }).fill("demo");
  await page.keyboard.press("Enter");
}

/** At the identity service. */
export async function signInAtService(page: Page): Promise<void> {
  await page.getByLabel("User name").fill("demo");
  await page.getByLabel("Password").fill("demo");
  await page.getByRole("button", { name: "Sign in" }).click();
}
