import type { CDPSession, Page } from "playwright";
import { buildClient } from "../tests/builtClient.ts";
import { tasksDuring } from "./mainThread.ts";
import { median } from "./median.ts";

const ROUNDS = 5;
const DASHBOARDS = 5000;
const SLOWED = 4;
/** A longer task holds back a frame that the eye misses. */
const LONGEST_MS = 50;
const MOST_ROWS = 60;

/** Flicks through a folder of thousands of dashboards on a slow phone. */
export async function run(print: (line: string) => void): Promise<void> {
  const client = await buildClient();
  const longest: number[] = [];
  let rows = 0;
  for (let round = 0; round < ROUNDS; round++) {
    const page = await client.newPage({ isMobile: true, deviceScaleFactor: 2 });
    await openFolder(page);
    const session = await page.context().newCDPSession(page);
    await session.send("Emulation.setCPUThrottlingRate", { rate: SLOWED });
    const tasks = await tasksDuring(session, async () => {
      for (const distance of [-6000, -6000, -6000, 6000]) {
        await fling(session, distance);
        rows = Math.max(rows, await page.locator("li.entry").count());
      }
    });
    const way = await page.evaluate(
      () => document.querySelector('[data-item-id="dashboards"]')?.parentElement?.scrollTop,
    );
    if (!way) throw new Error("The list did not move.");
    longest.push(Math.max(...tasks));
    await page.context().close();
  }
  await client.close();
  print(`${DASHBOARDS} dashboards, CPU slowed ${SLOWED} times, median of ${ROUNDS}`);
  print(`longest task ${median(longest).toFixed(0)} ms (aim: at most ${LONGEST_MS})`);
  print(`${rows} dashboards in the page at a time (aim: at most ${MOST_ROWS})`);
  if (median(longest) > LONGEST_MS || rows > MOST_ROWS)
    throw new Error("Scrolling costs too much.");
}

async function openFolder(page: Page): Promise<void> {
  await page.route(/action=list&path/, (route) =>
    route.fulfill({
      json: { path: "/Published/", folderName: "Published", dashboards: makeDashboards() },
    }),
  );
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await page.getByRole("textbox", { name: "Username" }).fill("demo");
  await page.getByRole("textbox", { name: "Password" }).fill("demo");
  await page.keyboard.press("Enter");
  await page.locator('[data-item-id="homeTab"]').waitFor();
  await page.evaluate(() => {
    location.hash = "#dashboards";
  });
  await page.getByText("Sales of Store 3", { exact: true }).waitFor();
  await page.waitForTimeout(500);
}

/** Each with a picture of its own, though the server has one for all. */
function makeDashboards(): object[] {
  const image = "images/dashboards/5a3e0000-0000-4000-a000-000000000000.svg";
  return Array.from({ length: DASHBOARDS }, (_, index) => ({
    id: String(index),
    name: `Sales of Store ${index}`,
    path: `/Published/Store+${index}`,
    imageUrl: `${image}?${index}`,
  }));
}

/** Moves the list as fast as the flick of a thumb does. */
async function fling(session: CDPSession, yDistance: number): Promise<void> {
  await session.send("Input.synthesizeScrollGesture", {
    x: 200,
    y: 400,
    yDistance,
    speed: 5000,
    // The browser without a screen lets no made-up touch scroll.
    gestureSourceType: "mouse",
  });
}
