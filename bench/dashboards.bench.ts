import type { Page } from "playwright";
import { serveBuiltClient } from "../tests/builtClient.ts";
import { checkBusyTimes } from "./busyTimes.ts";
import { openHome } from "./openHome.ts";

const WIDGETS = 12;
const OPENINGS = 50;
const DIALOGS = 50;
/** How much the heap may grow, as a share of its size. */
const MAX_HEAP_GROWTH = 0.05;

/**
 * Measures how long a dashboard with many widgets takes to open. Then opens many dashboards one after
 * another, as in a working day, and measures how much the memory grows.
 */
export async function run(print: (line: string) => void): Promise<void> {
  const client = await serveBuiltClient();
  const openPage = async () => {
    const page = await client.newPage({ viewport: { width: 1024, height: 768 } });
    await signIn(page);
    // The first opening isn't measured, because it also compiles the scripts.
    await openAndCloseDashboard(page);
    return page;
  };
  const isQuick = await checkBusyTimes(
    openPage,
    async ({ page, measure }) => {
      await measure(`open ${WIDGETS} empty widgets`, 15_000, () => openDashboard(page));
      await page.waitForTimeout(500);
      await measure(`open ${DIALOGS} dialogs over them`, 115_000, () =>
        page.evaluate(openDialogs, DIALOGS),
      );
    },
    print,
  );
  const growth = await measureHeapGrowth(await openPage());
  await client.close();
  const percent = (growth * 100).toFixed(1);
  print(
    `heap after ${OPENINGS} dashboards: ${percent} % above the ${OPENINGS} before (aim: within 5 %)`,
  );
  if (!isQuick || growth > MAX_HEAP_GROWTH) throw new Error("Missed the aim.");
}

async function signIn(page: Page): Promise<void> {
  const widgetIds = Array.from({ length: WIDGETS }, (_, index) => index + 1);
  await page.route("**/mobile.ashx", (route) => {
    const isOpening = route.request().postData()?.includes("action=open");
    return isOpening ? route.fulfill({ json: makeDashboard(widgetIds) }) : route.fallback();
  });
  await openHome(page);
}

/** Describes a dashboard with nine slots. The first slot holds all widgets that don't fit into the others. */
function makeDashboard(ids: readonly number[]): object {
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

async function openDashboard(page: Page): Promise<void> {
  await page.evaluate(() => {
    location.hash = "#dashboards/10000000-0000-4000-8000-000000000001";
  });
  await page
    .locator(".widget")
    .nth(WIDGETS - 1)
    .waitFor({ state: "attached" });
}

async function closeDashboard(page: Page): Promise<void> {
  await page.evaluate(() => {
    location.hash = "#home";
  });
  await page.locator(".widget").first().waitFor({ state: "detached" });
}

/** Opens and closes an empty dialog several times. This makes the browser update the whole page below it. */
function openDialogs(times: number): void {
  const dialog = document.createElement("dialog");
  document.body.append(dialog);
  for (let time = 0; time < times; time++) {
    dialog.showModal();
    document.body.getBoundingClientRect();
    dialog.close();
    document.body.getBoundingClientRect();
  }
  dialog.remove();
}

async function openAndCloseDashboard(page: Page): Promise<void> {
  await openDashboard(page);
  await closeDashboard(page);
}

async function measureHeapGrowth(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  const openMany = async () => {
    for (let opening = 0; opening < OPENINGS; opening++) await openAndCloseDashboard(page);
    await session.send("HeapProfiler.collectGarbage");
    return (await session.send("Runtime.getHeapUsage")).usedSize;
  };
  // The first half fills the log, which stores a limited number of requests. Otherwise, it would grow in the
  // second half.
  const before = await openMany();
  return (await openMany()) / before - 1;
}
