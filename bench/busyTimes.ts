import type { CDPSession, Page } from "playwright";
import { measureTasks } from "./measureTasks.ts";
import { median } from "./median.ts";

const ROUNDS = 5;
const TEXTS_PER_LIST = 1000;
const LISTS = 60;

export interface Round {
  readonly page: Page;
  readonly session: CDPSession;
  /**
   * Runs a step, and measures how long it keeps the page busy. `aim` is the longest allowed time, counted in
   * texts that the browser could write instead.
   */
  readonly measure: (step: string, aim: number, act: () => Promise<unknown>) => Promise<void>;
}

/**
 * Measures how long each step keeps a page busy, and prints the results. Returns whether all aims are met.
 *
 * The unit is the time in which the browser writes one text into a plain element, so the aims are the same on
 * slow and on fast machines. They leave room for other work on the machine, but a step that becomes twice as
 * slow misses its aim.
 */
export async function checkBusyTimes(
  openPage: () => Promise<Page>,
  runSteps: (round: Round) => Promise<void>,
  print: (line: string) => void,
): Promise<boolean> {
  const steps = new Map<string, { readonly aim: number; readonly times: number[] }>();
  const textTimes: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const page = await openPage();
    const session = await page.context().newCDPSession(page);
    await runSteps({
      page,
      session,
      async measure(name, aim, act) {
        const tasks = await measureTasks(session, act);
        const step = steps.get(name) ?? { aim, times: [] };
        step.times.push(tasks.reduce((sum, length) => sum + length, 0));
        steps.set(name, step);
      },
    });
    textTimes.push(await measureTextTime(page));
    await page.context().close();
  }
  print("busy time, as the number of texts that could be written in it (aim: at most)");
  let isMet = true;
  for (const [name, { aim, times }] of steps) {
    // Other work on the machine can only make a time longer, so the shortest one is the most accurate.
    const textCount = Math.min(...times) / Math.min(...textTimes);
    print(`${textCount.toFixed(0).padStart(8)} (${aim})  ${name}`);
    isMet &&= textCount <= aim;
  }
  return isMet;
}

/** Returns how many milliseconds the browser needs to write one text. Replaces the page with an empty one. */
async function measureTextTime(page: Page): Promise<number> {
  await page.goto("about:blank");
  // Not measured, because the browser is still compiling the function.
  await page.evaluate(measureTextLists, [LISTS, TEXTS_PER_LIST] as const);
  return (
    median(await page.evaluate(measureTextLists, [LISTS, TEXTS_PER_LIST] as const)) / TEXTS_PER_LIST
  );
}

function measureTextLists([listCount, textsPerList]: readonly [number, number]): number[] {
  return Array.from({ length: listCount }, () => {
    const start = performance.now();
    const list = document.createElement("div");
    for (let index = 0; index < textsPerList; index++) {
      const element = document.createElement("div");
      element.textContent = `Customer ${index}`;
      list.append(element);
    }
    document.body.replaceChildren(list);
    list.getBoundingClientRect();
    return performance.now() - start;
  });
}
