import { type CDPSession, chromium } from "playwright";
import type { Plugin } from "vite";
import { findChromium } from "../tests/chromium.ts";
import { fling } from "./fling.ts";
import { COLUMNS, ROWS } from "./grids/data.ts";
import type { GridPage } from "./grids/main.ts";
import { installPackage } from "./installPackage.ts";
import { measureTasks } from "./measureTasks.ts";
import { median } from "./median.ts";
import { servePage } from "./servePage.ts";

const ROUNDS = 5;
const CPU_SLOWDOWN = 4;
/** Down, to the right, up, and back to the left. */
const FLINGS = [
  { yDistance: -6000 },
  { yDistance: -6000 },
  { xDistance: -1500 },
  { xDistance: -1500 },
  { yDistance: 6000 },
  { xDistance: 1500 },
];

interface Result {
  readonly firstPaint: number;
  /** The milliseconds until the rows of an expanded member are visible. 0 if members can't be expanded. */
  readonly opening: number;
  /**
   * The longest task while scrolling, in milliseconds. The next two fields are measured while scrolling, too.
   */
  readonly longestTask: number;
  readonly script: number;
  readonly mainThread: number;
  readonly memory: number;
  readonly elements: number;
}

interface Settings {
  /** The folder of the page that shows the grids. */
  readonly root: string;
  readonly plugins?: readonly Plugin[];
  readonly screen: Parameters<Awaited<ReturnType<typeof chromium.launch>>["newPage"]>[0];
  /** The results to print, each with its label and unit. */
  readonly lines: readonly (readonly [keyof Result, string, string])[];
}

/** Compares our grid with AG Grid Community, which shows the same rows in the same size. */
export async function compareGrids(settings: Settings, print: (line: string) => void) {
  installPackage("ag-grid-community");
  const { root, plugins, lines } = settings;
  const page = await servePage(root, plugins);

  const results: Record<"orvane" | "ag", Result[]> = { orvane: [], ag: [] };
  for (let round = 0; round < ROUNDS; round++) {
    for (const name of ["orvane", "ag"] as const) {
      results[name].push(await measure(`${page.address}#${name}`, settings));
    }
  }
  await page.close();

  print(
    `${ROWS} rows by ${COLUMNS} columns, CPU slowed ${CPU_SLOWDOWN} times, median of ${ROUNDS}`,
  );
  print(`${"(aim: ahead in each)".padEnd(30)}${"Orvane".padStart(10)}${"AG Grid".padStart(10)}`);
  const behind: string[] = [];
  for (const [name, label, unit] of lines) {
    const values = [results.orvane, results.ag].map((all) => median(all.map((one) => one[name])));
    const texts = values.map((value) => `${value.toFixed(1)}`.padStart(10));
    print(`${label.padEnd(30)}${texts.join("")} ${unit}`);
    if (Number(values[0]) > Number(values[1])) behind.push(label);
  }
  if (behind.length > 0) throw new Error(`AG Grid is ahead in ${behind.join(" and ")}.`);
}

async function measure(address: string, { screen }: Settings): Promise<Result> {
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ["--disable-gpu", "--disable-quic", "--disable-background-networking"],
  });
  const page = await browser.newPage(screen);
  await page.goto(address);
  const grid = await page.waitForFunction(() => Reflect.get(globalThis, "gridPage") as GridPage);
  const session = await page.context().newCDPSession(page);
  const before = await readMemory(session);
  await session.send("Emulation.setCPUThrottlingRate", { rate: CPU_SLOWDOWN });
  const firstPaint = await grid.evaluate((shown) => shown.show());
  await page.waitForTimeout(500);
  const opening = await grid.evaluate((shown) => shown.expandFirst?.() ?? 0);
  await page.waitForTimeout(500);
  const scriptBefore = await readScriptTime(session);
  const tasks = await measureTasks(session, () => fling(session, FLINGS));
  const script = (await readScriptTime(session)) - scriptBefore;
  const hasScrolled = await page.evaluate(() =>
    Array.from(document.querySelectorAll("#grid *")).some(({ scrollTop }) => scrollTop > 0),
  );
  if (!hasScrolled) throw new Error("The grid did not scroll.");
  await session.send("Emulation.setCPUThrottlingRate", { rate: 1 });
  const after = await readMemory(session);
  await browser.close();
  return {
    firstPaint,
    opening,
    longestTask: Math.max(...tasks),
    script,
    mainThread: tasks.reduce((sum, length) => sum + length, 0),
    memory: after.heap - before.heap,
    elements: after.nodes - before.nodes,
  };
}

async function readMemory(session: CDPSession) {
  await session.send("HeapProfiler.collectGarbage");
  const { usedSize } = await session.send("Runtime.getHeapUsage");
  const { nodes } = await session.send("Memory.getDOMCounters");
  return { heap: usedSize / 2 ** 20, nodes };
}

/** Returns how many milliseconds the page has spent running scripts so far. */
async function readScriptTime(session: CDPSession): Promise<number> {
  await session.send("Performance.enable");
  const { metrics } = await session.send("Performance.getMetrics");
  return 1000 * (metrics.find(({ name }) => name === "ScriptDuration")?.value ?? Number.NaN);
}
