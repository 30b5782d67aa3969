import type { CDPSession, Page } from "playwright";
import { tasksDuring } from "./mainThread.ts";
import { median } from "./median.ts";

const ROUNDS = 5;
const TEXTS = 1000;
const WRITINGS = 60;

export interface Round {
  readonly page: Page;
  readonly session: CDPSession;
  /**
   * Runs a step and measures how long it keeps the page busy. The aim is the highest number of plain texts
   * that the browser could write in the same time.
   */
  readonly measure: (step: string, aim: number, act: () => Promise<unknown>) => Promise<void>;
}

/**
 * Measures how long each step keeps a page busy, and prints the results. Returns whether all aims are met.
 *
 * The unit is the time that the browser needs to write one text into a plain element. This way an aim is
 * equally hard on slow and fast machines. The aims leave some room for other work on the machine. A step
 * that takes twice as long still misses its aim.
 */
export async function meetsAims(
  openPage: () => Promise<Page>,
  goThrough: (round: Round) => Promise<void>,
  print: (line: string) => void,
): Promise<boolean> {
  const steps = new Map<string, { readonly aim: number; readonly times: number[] }>();
  const texts: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const page = await openPage();
    const session = await page.context().newCDPSession(page);
    await goThrough({
      page,
      session,
      async measure(name, aim, act) {
        const tasks = await tasksDuring(session, act);
        const step = steps.get(name) ?? { aim, times: [] };
        step.times.push(tasks.reduce((sum, length) => sum + length, 0));
        steps.set(name, step);
      },
    });
    texts.push(await timeText(page));
    await page.context().close();
  }
  print("busy for as long as so many plain texts take (aim: at most)");
  let isMet = true;
  for (const [name, { aim, times }] of steps) {
    // Other work on the machine only makes the times longer. So the shortest one is the most accurate.
    const length = Math.min(...times) / Math.min(...texts);
    print(`${length.toFixed(0).padStart(8)} (${aim})  ${name}`);
    isMet &&= length <= aim;
  }
  return isMet;
}

/**
 * Returns the time in milliseconds that the browser needs to write one text. Afterwards the page is empty.
 */
async function timeText(page: Page): Promise<number> {
  await page.goto("about:blank");
  // The first run only warms up the browser, which gets faster at first.
  await page.evaluate(writeTexts, [WRITINGS, TEXTS] as const);
  return median(await page.evaluate(writeTexts, [WRITINGS, TEXTS] as const)) / TEXTS;
}

function writeTexts([writings, texts]: readonly [number, number]): number[] {
  return Array.from({ length: writings }, () => {
    const start = performance.now();
    const list = document.createElement("div");
    for (let index = 0; index < texts; index++) {
      const element = document.createElement("div");
      element.textContent = `Customer ${index}`;
      list.append(element);
    }
    document.body.replaceChildren(list);
    list.getBoundingClientRect();
    return performance.now() - start;
  });
}
