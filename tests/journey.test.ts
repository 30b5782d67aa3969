import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type BuiltClient, buildClient } from "./builtClient.ts";

const TIMEOUT_MS = 60_000;
let built: BuiltClient;

beforeAll(async () => {
  built = await buildClient();
}, TIMEOUT_MS);
afterAll(() => built?.close());

const closeHelp = (page: Page) => page.getByRole("button", { name: "Close" }).click();
const isShown = (page: Page, name: string) => page.getByRole("heading", { name }).waitFor();

test("a newcomer signs in, opens a dashboard, and finds it again after a reload", {
  timeout: TIMEOUT_MS,
}, async () => {
  const page = await built.newPage();
  page.setDefaultTimeout(10_000);
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(String(error)));

  await page.getByRole("textbox", { name: "Username" }).fill("demo");
  await page.getByRole("textbox", { name: "Password" }).fill("demo");
  await page.keyboard.press("Enter");
  await closeHelp(page);
  await isShown(page, "Home");

  await page.getByRole("button", { name: "Sales Overview" }).tap();
  await page.frameLocator(".help-document").getByText("All topics").tap();
  await page.frameLocator(".help-document").getByText("Getting started").waitFor();
  await closeHelp(page);
  await isShown(page, "Sales Overview");
  await page.locator(".orvane-chart svg").first().waitFor();

  await page.reload();
  await isShown(page, "Sales Overview");
  // One tap, although the help left steps of its own in the history.
  await page.getByRole("button", { name: "Back" }).tap();
  await isShown(page, "Home");
  expect(errors).toEqual([]);
});

test("the log can be had when the connection is gone", { timeout: TIMEOUT_MS }, async () => {
  const page = await built.newPage();
  page.setDefaultTimeout(10_000);
  const isSenderLoaded = page.waitForResponse(/sendLog/);
  await page.getByRole("button", { name: "Contact Support" }).waitFor();
  await (await isSenderLoaded).finished();
  await page.context().setOffline(true);
  const download = page.waitForEvent("download");
  await page.getByRole("button", { name: "Contact Support" }).tap();
  expect((await download).suggestedFilename()).toMatch(/^orvane-mob-logs.*\.zip$/);
  await page.getByText("The log file was downloaded").waitFor();
});
