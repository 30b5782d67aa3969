import type { Page } from "playwright";
import { serveBuiltClient } from "../tests/builtClient.ts";
import { checkBusyTimes } from "./busyTimes.ts";
import { openHome } from "./openHome.ts";
import { scrollSteadily } from "./scrollSteadily.ts";

const DASHBOARDS = 5000;
const FRAMES = 100;
const MAX_ROWS = 60;

/** Measures scrolling through a folder of thousands of dashboards. */
export async function run(print: (line: string) => void): Promise<void> {
  const client = await serveBuiltClient();
  const openPage = async () => {
    const page = await client.newPage({ isMobile: true, deviceScaleFactor: 2 });
    await openFolder(page);
    return page;
  };
  let rows = 0;
  const isSmooth = await checkBusyTimes(
    openPage,
    async ({ page, measure }) => {
      const list = page.locator('[data-item-id="dashboards"]').locator("..");
      // The first scroll isn't measured, because finding the list takes longer the first time.
      await scrollSteadily(list, 1);
      await measure(`scroll for ${FRAMES} frames`, 115_000, () => scrollSteadily(list, FRAMES));
      rows = Math.max(rows, await page.locator("li.entry").count());
    },
    print,
  );
  await client.close();
  print(`${rows} of ${DASHBOARDS} dashboards in the page at a time (aim: at most ${MAX_ROWS})`);
  if (!isSmooth || rows > MAX_ROWS) throw new Error("Scrolling is too slow.");
}

async function openFolder(page: Page): Promise<void> {
  await page.route(/action=list&path/, (route) =>
    route.fulfill({
      json: { path: "/Published/", folderName: "Published", dashboards: makeDashboards() },
    }),
  );
  await openHome(page);
  await page.evaluate(() => {
    location.hash = "#dashboards";
  });
  await page.getByText("Sales of Store 3", { exact: true }).waitFor();
  await page.waitForTimeout(500);
}

/** The addresses of the images differ, because the browser would load a shared image only once. */
function makeDashboards(): object[] {
  const image = "images/dashboards/5a3e0000-0000-4000-a000-000000000000.svg";
  return Array.from({ length: DASHBOARDS }, (_, index) => ({
    id: String(index),
    name: `Sales of Store ${index}`,
    path: `/Published/Store+${index}`,
    imageUrl: `${image}?${index}`,
  }));
}
