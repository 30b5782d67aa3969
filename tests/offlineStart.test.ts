import { afterAll, beforeAll, expect, test } from "vitest";
import { type BuiltClient, buildClient } from "./builtClient.ts";

const TIMEOUT_MS = 60_000;
let built: BuiltClient;

beforeAll(async () => {
  built = await buildClient();
}, TIMEOUT_MS);
afterAll(() => built?.close());

test("the client opens without a line, and nothing answers in the server's place", {
  timeout: TIMEOUT_MS,
}, async () => {
  const page = await built.newPage();
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
  await built.stopServer();
  const browser = await page.context().newCDPSession(page);
  await browser.send("Network.clearBrowserCache");
  await page.reload();
  await page.getByRole("button", { name: "Offline" }).first().waitFor();
  const answers = await page.evaluate(() =>
    Promise.all(
      ["server/mobile.ashx", "server/", "managed-settings.json", "signed-in.html"].map((path) =>
        fetch(path).then(
          () => path,
          () => "none",
        ),
      ),
    ),
  );
  expect(answers).toEqual(["none", "none", "none", "none"]);
});
