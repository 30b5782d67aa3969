import type { CDPSession, Page } from "playwright";
import { buildClient } from "../tests/builtClient.ts";
import { median } from "./median.ts";

const ROUNDS = 5;
const WIDGETS = 12;
/** For each widget, apart from drawing what stands in it. */
const MOST_SCRIPT_MS = 50;
const OPENINGS = 50;
/** Of the heap. */
const MOST_GROWTH = 0.05;

/** Opens a dashboard of many widgets, and then one after another for a working day. */
export async function run(print: (line: string) => void): Promise<void> {
  const client = await buildClient();
  const scripts: number[] = [];
  let growth = 0;
  for (let round = 0; round < ROUNDS; round++) {
    const page = await client.newPage({ viewport: { width: 1024, height: 768 } });
    await signIn(page);
    const session = await page.context().newCDPSession(page);
    await session.send("Performance.enable");
    // What is compiled once is no matter of widgets.
    await openAndLeave(page);
    const before = await measure(session);
    await open(page);
    scripts.push((await measure(session)).scriptMs - before.scriptMs);
    await leave(page);
    if (round === 0) growth = await growthOf(page, session);
    await page.context().close();
  }
  await client.close();
  const perWidget = median(scripts) / WIDGETS;
  print(`${WIDGETS} widgets: ${perWidget.toFixed(1)} ms of script each (aim: ${MOST_SCRIPT_MS})`);
  const percent = (growth * 100).toFixed(1);
  print(
    `heap after ${OPENINGS} dashboards: ${percent} % above the ${OPENINGS} before (aim: within 5 %)`,
  );
  if (perWidget > MOST_SCRIPT_MS || growth > MOST_GROWTH) throw new Error("Missed the aim.");
}

async function signIn(page: Page): Promise<void> {
  const names = Array.from({ length: WIDGETS }, (_, index) => index + 1);
  await page.route("**/mobile.ashx", (route) => {
    const isOpening = route.request().postData()?.includes("action=open");
    return isOpening ? route.fulfill({ json: describe(names) }) : route.fallback();
  });
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await page.getByRole("textbox", { name: "Username" }).fill("demo");
  await page.getByRole("textbox", { name: "Password" }).fill("demo");
  await page.keyboard.press("Enter");
  await page.locator('[data-item-id="homeTab"]').waitFor();
}

/** Nine slots, of which the first holds those widgets that find no other place. */
function describe(ids: readonly number[]): object {
  const slots = [ids.slice(8), ...ids.slice(0, 8).map((id) => [id])];
  const groups = [0, 3, 6].map((start) => slots.slice(start, start + 3));
  return {
    id: "10000000-0000-4000-8000-000000000001",
    sid: "1",
    name: "Twelve",
    widgets: ids.map((id) => ({ id, type: "trend", title: `Widget ${id}`, isLoaded: true })),
    layout: {
      layoutType: "l3x3",
      layoutStructure: {
        contains: groups.map((group) => ({
          contains: group.map((widgetIds) => ({ widgetIds })),
        })),
      },
    },
  };
}

async function open(page: Page): Promise<void> {
  await page.evaluate(() => {
    location.hash = "#dashboards/10000000-0000-4000-8000-000000000001";
  });
  await page
    .locator(".widget")
    .nth(WIDGETS - 1)
    .waitFor({ state: "attached" });
}

async function leave(page: Page): Promise<void> {
  await page.evaluate(() => {
    location.hash = "#home";
  });
  await page.locator(".widget").first().waitFor({ state: "detached" });
}

async function openAndLeave(page: Page): Promise<void> {
  await open(page);
  await leave(page);
}

async function growthOf(page: Page, session: CDPSession): Promise<number> {
  const openMany = async () => {
    for (let opening = 0; opening < OPENINGS; opening++) await openAndLeave(page);
  };
  // The log keeps the last requests: its store is to be full before anything is compared.
  await openMany();
  const { heapBytes } = await measure(session);
  await openMany();
  return (await measure(session)).heapBytes / heapBytes - 1;
}

async function measure(session: CDPSession) {
  await session.send("HeapProfiler.collectGarbage");
  const { metrics } = await session.send("Performance.getMetrics");
  const read = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN;
  return { scriptMs: read("ScriptDuration") * 1000, heapBytes: read("JSHeapUsedSize") };
}
