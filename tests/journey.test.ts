import { afterAll, beforeAll, expect, test } from "vitest";
import { type BuiltClient, buildClient } from "./builtClient.ts";

const TIMEOUT_MS = 60_000;
let built: BuiltClient;

beforeAll(async () => {
  built = await buildClient();
}, TIMEOUT_MS);
afterAll(() => built?.close());

test(
  "a newcomer signs in and finds everything as it was after a reload",
  async () => {
    const page = await built.newPage();
    const errors: string[] = [];
    page.on("pageerror", (error) => errors.push(String(error)));

    await page.getByRole("textbox", { name: "Username" }).fill("demo");
    await page.getByRole("textbox", { name: "Password" }).fill("demo");
    await page.keyboard.press("Enter");
    await page.getByText("Home").first().waitFor();

    await page.reload();
    await page.getByText("Home").first().waitFor();
    expect(errors).toEqual([]);
  },
  TIMEOUT_MS,
);
