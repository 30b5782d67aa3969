import {
  type Browser,
  type BrowserContextOptions,
  chromium,
  type LaunchOptions,
  type Page,
} from "playwright";
import { preview } from "vite";
import { buildOnce } from "./buildOnce.ts";
import { findChromium } from "./chromium.ts";

const PHONE = { width: 390, height: 844 };

/**
 * Some tests compare screenshots. If the browser redrew only a part of the page, the colours there could
 * differ slightly.
 */
const ARGS = ["gpu", "quic", "background-networking", "partial-raster"].map(
  (part) => `--disable-${part}`,
);

export interface BuiltClient {
  readonly address: string;
  /** Opens the client in a new browser profile, without any stored data. */
  newPage(options?: BrowserContextOptions): Promise<Page>;
  stopServer(): Promise<void>;
  close(): Promise<void>;
}

/** Serves the production build, with its own sample server. */
export async function serveBuiltClient(more: LaunchOptions = {}): Promise<BuiltClient> {
  const outDir = await buildOnce();
  const server = await preview({
    logLevel: "warn",
    build: { outDir },
    preview: { port: 0, strictPort: false },
  });
  let browser: Promise<Browser> | undefined;
  const launch = () => chromium.launch({ executablePath: findChromium(), args: ARGS, ...more });
  const address = server.resolvedUrls?.local[0] ?? "";
  return {
    address,
    async newPage(more = {}) {
      browser ??= launch();
      const context = await (await browser).newContext({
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
      await (await browser)?.close();
      await server.close();
    },
  };
}
