import { rmSync } from "node:fs";
import { playwright } from "@vitest/browser-playwright";
import type { Plugin } from "vite";
import { defineConfig, mergeConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";
import { findChromium } from "./tests/chromium.ts";
import { tapLater } from "./tests/hands/tapLater.ts";
import viteConfig from "./vite.config.ts";

const args = ["gpu", "quic", "background-networking", "component-update", "sync"].map(
  (part) => `--disable-${part}`,
);

// Each run has its own package cache, so that parallel runs don't delete each other's.
const cacheDir = `node_modules/.vite/test-${process.pid}`;
// The first test that needs a build creates it here. The other tests of the run use the same build.
const builtDir = `node_modules/.cache/built-${process.pid}`;
process.env.BUILT_DIR = builtDir;
const removeOwnFolders = () => {
  for (const folder of [cacheDir, builtDir]) rmSync(folder, { recursive: true, force: true });
};
removeOwnFolders();
process.on("exit", removeOwnFolders);

/** These files contain long random sequences of events. */
const LONG_FILES = [
  "figureLists",
  "outdatedAnswers",
  "randomWalks",
  "OfflineCopies",
  "DashboardRequests",
  "entering",
];

/** Starts the longest files first. Otherwise, the other cores would wait for them at the end. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLong = ({ moduleId, project }: TestSpecification) =>
      project.name === "journeys" || LONG_FILES.some((name) => moduleId.includes(`/${name}.test.`));
    const sorted = await super.sort(files);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

/**
 * Lets browsers load each module only once. Each test file opens its own page, and otherwise these would send
 * up to 850 requests. Not for watch mode, where the modules change.
 */
function cacheModules(): Plugin {
  return {
    name: "orvane-cache-modules",
    configureServer: ({ middlewares }) => {
      middlewares.use((request, response, next) => {
        const { writeHead } = response;
        if (request.headers["sec-fetch-dest"] === "script") {
          response.writeHead = (status: number) => {
            if (status === 200) response.setHeader("cache-control", "max-age=3600");
            return writeHead.call(response, status);
          };
        }
        next();
      });
    },
  };
}

/** Tests with real browsers or delayed answers can fail when the machine stalls for a moment. */
const RETRIES = 2;

const unit = {
  name: "unit",
  environment: "node",
  include: ["{src,sample-server,sample-viewer}/**/*.test.ts"],
  isolate: false,
  retry: RETRIES,
  execArgv: [
    // More than ten listeners may wait for the end of the same visit. Node would report that as a memory leak.
    "--disable-warning=MaxListenersExceededWarning",
    // With more memory for new objects (in MB), Node collects garbage less often.
    "--max-semi-space-size=64",
  ],
};
const journeys = {
  ...unit,
  name: "journeys",
  include: ["tests/**/*.test.ts"],
};
/**
 * Tests that show pages in frames of another origin. They run in their own browser, because after many
 * such frames Chromium no longer reports which elements are visible.
 */
const FRAMES = ["src/client/widgets/panes/*.test.tsx"];

const inBrowser = (name: string, include: string[], exclude: string[] = []) => ({
  name,
  include,
  exclude,
  setupFiles: ["tests/layerOrder.ts"],
  // Runs after the tests that need no browser. These use all cores, which would delay the simulated taps.
  sequence: { groupOrder: 1 },
  retry: RETRIES,
  env: { WALKS: process.env.WALKS, FIRST: process.env.FIRST },
  browser: {
    enabled: true,
    headless: true,
    screenshotFailures: false,
    // At the start, all pages open at the same time, while Vite is still bundling their packages.
    connectTimeout: 300_000,
    commands: { tapLater },
    provider: playwright({
      launchOptions: { executablePath: findChromium(), args },
      contextOptions: { hasTouch: true },
    }),
    instances: [{ browser: "chromium" as const, viewport: { width: 390, height: 844 } }],
  },
});
const browser = inBrowser("browser", ["{src,tests}/**/*.test.tsx"], FRAMES);
const frames = inBrowser("frames", FRAMES);

export default mergeConfig(
  viteConfig,
  defineConfig({
    cacheDir,
    plugins: [process.argv.includes("run") && cacheModules()],
    // Prepares the packages again before each run. If Vite found another package during the run, pages would
    // load React a second time.
    optimizeDeps: { force: true, entries: ["{src,tests}/**/*.{ts,tsx}"] },
    test: {
      silent: "passed-only",
      sequence: { sequencer: LongestFirst },
      // On a busy machine, tests may take long without being wrong.
      testTimeout: 120_000,
      hookTimeout: 120_000,
      expect: { poll: { timeout: 30_000 } },
      projects: [
        { extends: true, test: unit },
        { extends: true, test: journeys },
        { extends: true, test: browser },
        { extends: true, test: frames },
      ],
    },
  }),
);
