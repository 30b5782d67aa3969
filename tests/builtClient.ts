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

/** Pictures are compared: what is drawn anew in part can differ by a shade from what is drawn at once. */
const ARGS = ["gpu", "quic", "background-networking", "partial-raster"].map(
  (part) => `--disable-${part}`,
);

export interface BuiltClient {
  readonly address: string;
  /** A page in a browser that has not been here before. */
  newPage(options?: BrowserContextOptions): Promise<Page>;
  /** From then on nothing answers at the client's address. */
  stopServer(): Promise<void>;
  close(): Promise<void>;
}

/** Serves all as it is built for production, with a sample server of its own behind it. */
export async function buildClient(more: LaunchOptions = {}): Promise<BuiltClient> {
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
