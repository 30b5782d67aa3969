import { join } from "node:path";
import { type CDPSession, chromium, type Page } from "playwright";
import { build } from "vite";
import { findChromium } from "../tests/chromium.ts";
import { installPackage } from "./installPackage.ts";
import { median } from "./median.ts";

const FOLDER = join(process.cwd(), "bench");
const WARM_UP = 3;
const ROUNDS = 11;
const DRAWINGS_PER_ROUND = 10;
/**
 * How many times as long our charts may take as plain SVG paths with the same number of texts. This leaves
 * room for other work on the machine, but charts that become twice as slow miss the aim.
 */
const MAX_TIME_RATIO = 2.2;
/** Small charts may take longer, because most of their time goes into axes and texts. */
const MAX_TIME_RATIO_SMALL_CHARTS = 2.9;

declare global {
  interface Window {
    comparison: { scenarios: string[]; contestants: string[] };
    prepare(contestant: string, scenario: string, round: number, pageCount: number): boolean;
    drawFirst(): Promise<void>;
    drawAgain(): Promise<void>;
    removeCharts(): void;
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

async function bundlePageScript(): Promise<string> {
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
async function measureBusyTime(session: CDPSession, work: () => Promise<void>): Promise<number> {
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
  const { contestants } = await page.evaluate(() => window.comparison);
  const timesByContestant = new Map<string, Times>();
  for (let round = 0; round < WARM_UP + ROUNDS; round++) {
    for (const contestant of contestants) {
      const options = [contestant, scenario, round, DRAWINGS_PER_ROUND] as const;
      if (!(await page.evaluate((values) => window.prepare(...values), options))) continue;
      // Otherwise, the measured time would include the garbage collection after the previous library.
      await session.send("HeapProfiler.collectGarbage");
      const first = await measureBusyTime(session, () => page.evaluate(() => window.drawFirst()));
      const again = await measureBusyTime(session, () => page.evaluate(() => window.drawAgain()));
      await page.evaluate(() => window.removeCharts());
      const times = timesByContestant.get(contestant) ?? { first: [], again: [] };
      timesByContestant.set(contestant, times);
      if (round < WARM_UP) continue;
      times.first.push(first / DRAWINGS_PER_ROUND);
      times.again.push(again / DRAWINGS_PER_ROUND);
    }
  }
  return timesByContestant;
}

/**
 * Returns how many times as long our charts take as those of another library: for the first drawing, and for
 * other data. Compares only times of the same round, because the machine may be busier in another one.
 */
function compareTimes(times: ReadonlyMap<string, Times>, other: string): readonly number[] {
  return (["first", "again"] as const).map((kind) => {
    const timesOf = (contestant: string) => times.get(contestant)?.[kind] ?? [];
    return median(
      timesOf("ours").map((time, round) => time / (timesOf(other)[round] ?? Number.NaN)),
    );
  });
}

function isSlowerThanECharts(times: ReadonlyMap<string, Times>): boolean {
  return (["first", "again"] as const).some((kind) => {
    const medianOf = (contestant: string) => median(times.get(contestant)?.[kind] ?? []);
    return medianOf("ours") >= medianOf("ECharts");
  });
}

/** Compares our charts with those of other libraries, which draw the same data in the same browser. */
export async function run(print: (line: string) => void): Promise<void> {
  installPackage("echarts");
  const code = await bundlePageScript();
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
    for (const scenario of await page.evaluate(() => window.comparison.scenarios)) {
      const timesByContestant = await measure(page, session, scenario);
      print(`${scenario}: busy time in ms for the first drawing, and for other data`);
      for (const [contestant, { first, again }] of timesByContestant) {
        const figures = [first, again].map((times) => median(times).toFixed(2).padStart(8));
        print(`  ${contestant.padEnd(12)}${figures.join("")}`);
      }
      if (timesByContestant.has("with words")) {
        const ratios = compareTimes(timesByContestant, "with words");
        const text = ratios.map((share) => share.toFixed(1)).join(" and ");
        const maxRatio =
          scenario === "a dashboard of 12 charts" ? MAX_TIME_RATIO_SMALL_CHARTS : MAX_TIME_RATIO;
        print(
          `  our charts take ${text} times as long as plain paths with as many texts (aim: ${maxRatio})`,
        );
        if (ratios.some((share) => share > maxRatio)) missed.push(`${scenario}: ${text} times`);
      }
      if (isSlowerThanECharts(timesByContestant)) missed.push(`${scenario}: slower than ECharts`);
    }
  } finally {
    await browser.close();
  }
  if (missed.length > 0) throw new Error(missed.join(", "));
}
