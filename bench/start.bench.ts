import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import type { Page } from "playwright";
import { serveBuiltClient } from "../tests/builtClient.ts";
import { median } from "./median.ts";
import { servePage } from "./servePage.ts";

const ROUNDS = 15;
const MAX_TIME_RATIO = 2.5;

/**
 * Measures the time until the sign-in page is visible, on the second visit. Compares it with an empty page that
 * uses the same view library.
 */
export async function run(print: (line: string) => void): Promise<void> {
  const client = await serveBuiltClient();
  const empty = await serveEmptyPage();
  const times: { client: number[]; empty: number[] } = { client: [], empty: [] };
  for (let round = 0; round < ROUNDS; round++) {
    const page = await client.newPage();
    // `newPage` has opened the client. Open the empty page, too, so that the browser has cached both.
    await page.goto(empty.address);
    times.client.push(
      await measureTimeUntilVisible(page, client.address, '[data-item-id="loginButton"]'),
    );
    times.empty.push(await measureTimeUntilVisible(page, empty.address, "#shown"));
    await page.context().close();
  }
  await empty.close();
  await client.close();
  const [signInPageMs, emptyPageMs] = [median(times.client), median(times.empty)];
  print(`sign-in page ${signInPageMs.toFixed(0)} ms, empty page ${emptyPageMs.toFixed(0)} ms`);
  print(`ratio ${(signInPageMs / emptyPageMs).toFixed(2)} (aim: at most ${MAX_TIME_RATIO})`);
  if (signInPageMs / emptyPageMs > MAX_TIME_RATIO)
    throw new Error("The sign-in page appears too late.");
}

async function measureTimeUntilVisible(
  page: Page,
  address: string,
  selector: string,
): Promise<number> {
  await page.goto("about:blank");
  await page.goto(address, { waitUntil: "commit" });
  await page.waitForSelector(selector);
  // Playwright looks for the element at growing intervals, so it may find it 100 ms late.
  const firstPaint = await page.waitForFunction(
    () => performance.getEntriesByName("first-contentful-paint")[0]?.startTime,
  );
  return (await firstPaint.jsonValue()) ?? Number.NaN;
}

async function serveEmptyPage() {
  const root = `node_modules/.cache/empty-page-${process.pid}`;
  mkdirSync(root, { recursive: true });
  writeFileSync(
    `${root}/index.html`,
    '<!doctype html><div id="page"></div><script type="module" src="./main.js"></script>',
  );
  writeFileSync(
    `${root}/main.js`,
    `import { observable } from "mobx";
import { observer } from "mobx-react-lite";
import { createElement } from "react";
import { createRoot } from "react-dom/client";
const state = observable({ text: "Empty" });
const View = observer(() => createElement("p", { id: "shown" }, state.text));
createRoot(document.getElementById("page")).render(createElement(View));`,
  );
  const page = await servePage(root);
  rmSync(root, { recursive: true, force: true });
  return page;
}
