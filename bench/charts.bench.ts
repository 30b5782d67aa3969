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
 * How many times as long our charts may take as plain SVG paths with the same number of texts. This leaves
 * room for other work on the machine, but charts that become twice as slow miss the aim.
 */
const MOST_SHARE = 2.2;
/** Small charts may take longer, because most of their time goes into axes and texts. */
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

/**
 * The milliseconds to draw a page of charts for the first time, and to draw it again with other data. Each
 * list has one value per round.
 */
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
  if (chunk?.type !== "chunk") throw new Error("The build has returned no script for the page.");
  return chunk.code;
}

/**
 * Returns for how many milliseconds the page's main thread was busy with scripts, layout and painting.
 * Waiting for frames doesn't count.
 */
async function busy(session: CDPSession, work: () => Promise<void>): Promise<number> {
  const read = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN;
  };
  const before = await read();
  await work();
  return ((await read()) - before) * 1000;
}

/** Measures all libraries in turn, so that other work on the machine affects all of them equally. */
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
      // Otherwise, the measured time would include the garbage collection after the previous library.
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
 * Returns how many times as long our charts take as those of another library: for the first drawing, and for
 * other data. Compares only times of the same round, because the machine may be busier in another one.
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

/** Compares our charts with those of other libraries, which draw the same data in the same browser. */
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
    // Only counts the processor time of the thread, so that other work on the machine has no effect.
    await session.send("Performance.enable", { timeDomain: "threadTicks" });
    for (const scenario of await page.evaluate(() => window.lineUp.scenarios)) {
      const all = await measure(page, session, scenario);
      print(`${scenario}: busy time in ms for the first drawing, and for other data`);
      for (const [who, { first, again }] of all) {
        const figures = [first, again].map((times) => median(times).toFixed(2).padStart(8));
        print(`  ${who.padEnd(12)}${figures.join("")}`);
      }
      if (all.has("with words")) {
        const shares = compare(all, "with words");
        const text = shares.map((share) => share.toFixed(1)).join(" and ");
        const most = scenario === "a dashboard of 12 charts" ? MOST_OF_SMALL : MOST_SHARE;
        print(
          `  our charts take ${text} times as long as plain paths with as many texts (aim: ${most})`,
        );
        if (shares.some((share) => share > most)) missed.push(`${scenario}: ${text} times`);
      }
      if (isBehind(all)) missed.push(`${scenario}: slower than ECharts`);
    }
  } finally {
    await browser.close();
  }
  if (missed.length > 0) throw new Error(missed.join(", "));
}
