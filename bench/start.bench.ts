import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import type { Page } from "playwright";
import { buildClient } from "../tests/builtClient.ts";
import { median } from "./median.ts";
import { servePage } from "./servePage.ts";

const ROUNDS = 15;
const MOST_TIMES = 1.5;

/**
 * Measures the time until the sign-in page is visible. Compares it with an empty page that uses the same view
 * library.
 */
export async function run(print: (line: string) => void): Promise<void> {
  const client = await buildClient();
  const empty = await serveEmptyPage();
  const times: { client: number[]; empty: number[] } = { client: [], empty: [] };
  for (let round = 0; round < ROUNDS; round++) {
    const page = await client.newPage();
    times.client.push(await timeUntil(page, client.address, '[data-item-id="loginButton"]'));
    times.empty.push(await timeUntil(page, empty.address, "#shown"));
    await page.context().close();
  }
  await empty.close();
  await client.close();
  const [shown, bare] = [median(times.client), median(times.empty)];
  print(`sign-in page ${shown.toFixed(0)} ms, empty page ${bare.toFixed(0)} ms`);
  print(`ratio ${(shown / bare).toFixed(2)} (aim: at most ${MOST_TIMES})`);
  if (shown / bare > MOST_TIMES) throw new Error("The sign-in page appears too late.");
}

async function timeUntil(page: Page, address: string, selector: string): Promise<number> {
  await page.goto("about:blank");
  await page.goto(address, { waitUntil: "commit" });
  await page.waitForSelector(selector);
  return page.evaluate(() => performance.now());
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
