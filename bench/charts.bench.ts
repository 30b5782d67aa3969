import { join } from "node:path";
import { type CDPSession, chromium, type Page } from "playwright";
import { build } from "vite";
import { findChromium } from "../tests/chromium.ts";
import { installPackage } from "./installPackage.ts";
import { median } from "./median.ts";

const FOLDER = join(process.cwd(), "bench");
const WARM_UP = 3;
const ROUNDS = 11;
const DRAWINGS_A_ROUND = 10;
/**
 * Of what the same points take as mere paths, with as many words as the axes have. It leaves room for
 * what else the machine does, but none for twice the work.
 */
const MOST_SHARE = 2.2;
/** Small charts have more around their points. */
const MOST_OF_SMALL = 2.9;

declare global {
  interface Window {
    lineUp: { scenarios: string[]; contestants: string[] };
    prepare(who: string, scenario: string, round: number, times: number): boolean;
    drawFirst(): Promise<void>;
    drawAgain(): Promise<void>;
    leave(): void;
  }
}

/** Milliseconds for a screen that is drawn for the first time, and for other data on it. */
interface Times {
  readonly first: number[];
  readonly again: number[];
}

async function bundle(): Promise<string> {
  const result = await build({
    configFile: false,
    root: FOLDER,
    logLevel: "warn",
    build: {
      write: false,
      target: "es2022",
      rollupOptions: { input: join(FOLDER, "charts/page.mjs") },
    },
  });
  const [output] = [result].flat();
  const [chunk] = output && "output" in output ? output.output : [];
  if (chunk?.type !== "chunk") throw new Error("There is no page to measure on.");
  return chunk.code;
}

/** Time that the page's thread was busy: scripts, layout and painting, without waiting for frames. */
async function busy(session: CDPSession, work: () => Promise<void>): Promise<number> {
  const read = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN;
  };
  const before = await read();
  await work();
  return ((await read()) - before) * 1000;
}

/** Everybody draws in turn, so that a busy moment of the machine hits all alike. */
async function measure(
  page: Page,
  session: CDPSession,
  scenario: string,
): Promise<Map<string, Times>> {
  const { contestants } = await page.evaluate(() => window.lineUp);
  const all = new Map<string, Times>();
  for (let round = 0; round < WARM_UP + ROUNDS; round++) {
    for (const who of contestants) {
      const turn = [who, scenario, round, DRAWINGS_A_ROUND] as const;
      if (!(await page.evaluate((given) => window.prepare(...given), turn))) continue;
      // Nobody tidies up after the one before.
      await session.send("HeapProfiler.collectGarbage");
      const first = await busy(session, () => page.evaluate(() => window.drawFirst()));
      const again = await busy(session, () => page.evaluate(() => window.drawAgain()));
      await page.evaluate(() => window.leave());
      const times = all.get(who) ?? { first: [], again: [] };
      all.set(who, times);
      if (round < WARM_UP) continue;
      times.first.push(first / DRAWINGS_A_ROUND);
      times.again.push(again / DRAWINGS_A_ROUND);
    }
  }
  return all;
}

/**
 * How many times as long ours takes, for a first drawing and for other data. Only times of one round are
 * compared: the machine may be busier in the next.
 */
function compare(times: ReadonlyMap<string, Times>, other: string): readonly number[] {
  return (["first", "again"] as const).map((kind) => {
    const of = (who: string) => times.get(who)?.[kind] ?? [];
    return median(of("ours").map((time, round) => time / (of(other)[round] ?? Number.NaN)));
  });
}

function isBehind(times: ReadonlyMap<string, Times>): boolean {
  return (["first", "again"] as const).some((kind) => {
    const of = (who: string) => median(times.get(who)?.[kind] ?? []);
    return of("ours") >= of("ECharts");
  });
}

/** The same charts by several libraries, side by side in one browser. */
export async function run(print: (line: string) => void): Promise<void> {
  installPackage("echarts");
  const code = await bundle();
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ["--disable-gpu"],
  });
  const missed: string[] = [];
  try {
    const page = await browser.newPage({ viewport: { width: 1100, height: 900 } });
    await page.setContent("<!doctype html><body style='margin:0'></body>");
    await page.addScriptTag({ type: "module", content: code });
    const session = await page.context().newCDPSession(page);
    // Of the thread itself, whatever else keeps the machine busy.
    await session.send("Performance.enable", { timeDomain: "threadTicks" });
    for (const scenario of await page.evaluate(() => window.lineUp.scenarios)) {
      const all = await measure(page, session, scenario);
      print(`${scenario}: busy for so many ms to draw it, and to draw other data`);
      for (const [who, { first, again }] of all) {
        const figures = [first, again].map((times) => median(times).toFixed(2).padStart(8));
        print(`  ${who.padEnd(12)}${figures.join("")}`);
      }
      if (all.has("with words")) {
        const shares = compare(all, "with words");
        const text = shares.map((share) => share.toFixed(1)).join(" and ");
        const most = scenario === "a dashboard of 12 charts" ? MOST_OF_SMALL : MOST_SHARE;
        print(`  ours takes ${text} times as long as paths with as many words (aim: ${most})`);
        if (shares.some((share) => share > most)) missed.push(`${scenario}: ${text} times`);
      }
      if (isBehind(all)) missed.push(`${scenario}: slower than ECharts`);
    }
  } finally {
    await browser.close();
  }
  if (missed.length > 0) throw new Error(missed.join(", "));
}
