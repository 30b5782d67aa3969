import { rmSync } from "node:fs";
import { playwright } from "@vitest/browser-playwright";
import { defineConfig, mergeConfig } from "vitest/config";
import { findChromium } from "./tests/chromium.ts";
import { tapLater } from "./tests/hands/tapLater.ts";
import viteConfig from "./vite.config.ts";

const args = ["gpu", "quic", "background-networking", "component-update", "sync"].map(
  (part) => `--disable-${part}`,
);

// Two runs side by side must not empty each other's package cache.
const cacheDir = `node_modules/.vite/test-${process.pid}`;
// The tests of one run share what the first of them builds.
const builtDir = `node_modules/.cache/built-${process.pid}`;
process.env.BUILT_DIR = builtDir;
const removeOwn = () => {
  for (const folder of [cacheDir, builtDir]) rmSync(folder, { recursive: true, force: true });
};
removeOwn();
process.on("exit", removeOwn);

/** Real browsers and late answers may meet a moment in which the machine stands still. */
const RETRIES = 2;

const unit = {
  name: "unit",
  environment: "node",
  include: ["{src,sample-server,sample-viewer}/**/*.test.ts"],
  isolate: false,
  retry: RETRIES,
  // More than ten may well wait for the end of one visit. Node takes that for a leak.
  execArgv: ["--disable-warning=MaxListenersExceededWarning"],
};
const journeys = {
  ...unit,
  name: "journeys",
  include: ["tests/**/*.test.ts"],
};
/** Pages in frames of another origin. After many of these, Chromium no longer tells what is in view. */
const FRAMES = ["src/client/widgets/panes/*.test.tsx"];

const inBrowser = (name: string, include: string[], exclude: string[] = []) => ({
  name,
  include,
  exclude,
  setupFiles: ["tests/layerOrder.ts"],
  // The tests before these have all cores at work, too, and hands must not come late.
  sequence: { groupOrder: 1 },
  retry: RETRIES,
  env: { WALKS: process.env.WALKS, FIRST: process.env.FIRST },
  browser: {
    enabled: true,
    headless: true,
    screenshotFailures: false,
    // All pages open at once, while their packages are gathered.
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
    // Packages are gathered afresh before each run: one found later would load React a second time.
    optimizeDeps: { force: true, entries: ["{src,tests}/**/*.{ts,tsx}"] },
    test: {
      silent: "passed-only",
      // A busy machine is slow, not wrong.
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
