import { chromium } from "playwright";
import { findChromium } from "../tests/chromium.ts";
import { fling } from "./fling.ts";
import { tasksDuring } from "./mainThread.ts";
import { median } from "./median.ts";
import { servePage } from "./servePage.ts";

const ROUNDS = 5;
const SLOWED = 4;
/** Longer ones are felt as a jolt. */
const LONGEST_TASK_MS = 50;
/** In which a further page has surely been drawn. */
const PAGE_MS = 1000;
/** Down, and back a little. */
const FLINGS = [
  { yDistance: -6000 },
  { yDistance: -6000 },
  { yDistance: -6000 },
  { yDistance: 3000 },
];

/** 50,000 members to choose from: scrolled through, and then a further page of 1,000. */
export async function run(print: (line: string) => void): Promise<void> {
  const list = await servePage(`${import.meta.dirname}/members`);
  const results: (readonly [number, number])[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    results.push(await measure(list.address));
  }
  await list.close();

  print(`CPU slowed ${SLOWED} times, longest task, median of ${ROUNDS}`);
  const flings = median(results.map(([longest]) => longest));
  const page = median(results.map(([, longest]) => longest));
  print(`flings through 50,000 members ${flings.toFixed(1)} ms (aim: ${LONGEST_TASK_MS})`);
  print(`a further page of 1,000       ${page.toFixed(1)} ms (aim: ${LONGEST_TASK_MS})`);
  if (Math.max(flings, page) > LONGEST_TASK_MS) throw new Error("The list of members jolts.");
}

async function measure(address: string): Promise<readonly [number, number]> {
  const browser = await chromium.launch({ executablePath: findChromium() });
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true });
  await page.goto(address);
  await page.getByText("Customer 1", { exact: true }).waitFor();
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setCPUThrottlingRate", { rate: SLOWED });
  await page.waitForTimeout(500);
  const flings = await tasksDuring(session, () => fling(session, FLINGS));
  const list = page.locator(".panel-content");
  if ((await list.evaluate(({ scrollTop }) => scrollTop)) === 0) {
    throw new Error("The list did not move.");
  }
  await list.evaluate((element) => element.scrollTo(0, element.scrollHeight));
  const more = await page.getByRole("button", { name: "more..." }).boundingBox();
  if (!more) throw new Error("There is no row for more members.");
  await page.waitForTimeout(500);
  // Looking for something in the page would itself be a long task.
  const next = await tasksDuring(session, async () => {
    const touchPoints = [{ x: more.x + 20, y: more.y + 20 }];
    await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints });
    await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
    await page.waitForTimeout(PAGE_MS);
  });
  await page.getByText("Customer 50001", { exact: true }).waitFor();
  await browser.close();
  return [Math.max(...flings), Math.max(...next)];
}
