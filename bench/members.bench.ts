import { chromium } from "playwright";
import { findChromium } from "../tests/chromium.ts";
import { checkBusyTimes } from "./busyTimes.ts";
import { scrollSteadily } from "./scrollSteadily.ts";
import { servePage } from "./servePage.ts";

const FRAMES = 100;
/** Long enough for the list to draw the next 1,000 members. */
const DRAWING_MS = 1000;

/** Measures a list of 50,000 members: first scrolling, then adding a page of 1,000 more. */
export async function run(print: (line: string) => void): Promise<void> {
  const served = await servePage(`${import.meta.dirname}/members`);
  const browser = await chromium.launch({ executablePath: findChromium() });
  const openPage = async () => {
    const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true });
    await page.goto(served.address);
    await page.getByText("Customer 1", { exact: true }).waitFor();
    await page.waitForTimeout(500);
    return page;
  };
  const isSmooth = await checkBusyTimes(
    openPage,
    async ({ page, session, measure }) => {
      const list = page.locator(".panel-content");
      // The first scroll isn't measured, because finding the list takes longer the first time.
      await scrollSteadily(list, 1);
      await measure(`scroll for ${FRAMES} frames`, 90_000, () => scrollSteadily(list, FRAMES));
      await list.evaluate((element) => element.scrollTo(0, element.scrollHeight));
      const more = await page.getByRole("button", { name: "more..." }).boundingBox();
      if (!more) throw new Error("The list has no button for more members.");
      await page.waitForTimeout(500);
      await measure("show a further page of 1,000", 8200, async () => {
        const touchPoints = [{ x: more.x + 20, y: more.y + 20 }];
        await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints });
        await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
        await page.waitForTimeout(DRAWING_MS);
      });
      await page.getByText("Customer 50001", { exact: true }).waitFor();
    },
    print,
  );
  await browser.close();
  await served.close();
  if (!isSmooth) throw new Error("The list of members is too slow.");
}
