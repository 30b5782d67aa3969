import { rmSync } from "node:fs";
import { type BrowserContextOptions, chromium, type Page } from "playwright";
import { build, preview } from "vite";
import { findChromium } from "./chromium.ts";

const PHONE = { width: 390, height: 844 };

export interface BuiltClient {
  readonly address: string;
  /** A page in a browser that has not been here before. */
  newPage(options?: BrowserContextOptions): Promise<Page>;
  /** From then on nothing answers at the client's address. */
  stopServer(): Promise<void>;
  close(): Promise<void>;
}

/** Builds the client for production and serves it with a sample server behind it. */
export async function buildClient(): Promise<BuiltClient> {
  const outDir = `node_modules/.cache/built-client-${process.pid}`;
  const options = { logLevel: "warn", build: { outDir, emptyOutDir: true } } as const;
  const { NODE_ENV } = process.env;
  // The test runner's own setting would build the client for development.
  process.env.NODE_ENV = "production";
  await build({ ...options, mode: "production" });
  process.env.NODE_ENV = NODE_ENV;
  const server = await preview({ ...options, preview: { port: 0, strictPort: false } });
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ["--disable-gpu", "--disable-quic", "--disable-background-networking"],
  });
  const address = server.resolvedUrls?.local[0] ?? "";
  return {
    address,
    async newPage(more = {}) {
      const context = await browser.newContext({
        viewport: PHONE,
        screen: more.viewport ?? PHONE,
        hasTouch: true,
        ...more,
      });
      const page = await context.newPage();
      await page.goto(address);
      return page;
    },
    stopServer: () => server.close(),
    async close() {
      await browser.close();
      await server.close();
      rmSync(outDir, { recursive: true, force: true });
    },
  };
}
