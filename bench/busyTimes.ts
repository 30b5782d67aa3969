import type { CDPSession, Page } from "playwright";
import { tasksDuring } from "./mainThread.ts";
import { median } from "./median.ts";

const ROUNDS = 5;
const TEXTS = 1000;
const WRITINGS = 60;

export interface Round {
  readonly page: Page;
  readonly session: CDPSession;
  /** Does something that is to keep the page no busier than so many plain texts. */
  readonly measure: (step: string, aim: number, act: () => Promise<unknown>) => Promise<void>;
}

/**
 * Prints how busy each step keeps a page, and tells whether all aims are met. It counts in texts that
 * the browser could write into plain elements meanwhile: so an aim is as near on a slow machine as on a
 * fast one. Aims leave room for what else the machine does, but none for twice the work.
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
    // Whatever else the machine does only makes them longer.
    const length = Math.min(...times) / Math.min(...texts);
    print(`${length.toFixed(0).padStart(8)} (${aim})  ${name}`);
    isMet &&= length <= aim;
  }
  return isMet;
}

/** The milliseconds that one takes. The page is left for an empty one. */
async function timeText(page: Page): Promise<number> {
  await page.goto("about:blank");
  // The browser gets quicker until it knows the work well.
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
