import {
  cpSync,
  existsSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { extname, join } from "node:path";
import type { BrowserContextOptions, Page } from "playwright";
import { afterAll, beforeAll, test } from "vitest";
import { english } from "../src/shared/text/english.ts";
import { buildOnce } from "./buildOnce.ts";
import { type BuiltClient, buildClient } from "./builtClient.ts";
import { signIn } from "./signIn.ts";

const TIMEOUT_MS = 60_000;
const TYPES: { readonly [ending: string]: string } = {
  ".css": "text/css",
  ".html": "text/html",
  ".js": "text/javascript",
  ".svg": "image/svg+xml",
};

/** Shows one of the views as soon as it is asked to. */
const VIEWER = `<div id="view" style="height: 400px"></div>
<script type="module">
  import "./embedded/embedded.js";
  const { createView, mount, states, dialogs } = EmbeddedViews;
  globalThis.show = (name) => {
    const view = createView(dialogs[name], { hostContainer: { onCalloutCancel() {} } });
    mount(createView(states.AppState, {}, view), document.querySelector("#view"));
  };
</script>`;

let built: BuiltClient;
let host: Server;
let origin: string;
const folder = mkdtempSync(join(tmpdir(), "orvane-host-"));

beforeAll(async () => {
  built = await buildClient();
  host = createServer(({ url = "" }, response) => {
    const { pathname } = new URL(url, "http://host");
    const file = join(folder, pathname.endsWith("/") ? `${pathname}index.html` : pathname);
    if (!existsSync(file)) return void response.writeHead(404).end();
    // No more than plain hosts say. Browsers don't ask again soon for what has been there for years.
    response.setHeader("last-modified", new Date(0).toUTCString());
    response.setHeader("content-type", TYPES[extname(file)] ?? "application/octet-stream");
    response.end(readFileSync(file));
  });
  await new Promise<void>((resolve) => host.listen(0, "localhost", resolve));
  origin = `http://localhost:${(host.address() as AddressInfo).port}`;
}, TIMEOUT_MS);
afterAll(async () => {
  host?.close();
  await built?.close();
  rmSync(folder, { recursive: true, force: true });
});

/** Puts the build below a path of the host, with the address of the sample server. */
async function install(path: string): Promise<string> {
  const at = join(folder, path);
  const filter = (file: string) => !file.endsWith(".map");
  cpSync(await buildOnce(), at, { recursive: true, filter });
  const loginSettings = { serverUrl: `${built.address}server`, serverIndex: 0 };
  writeFileSync(join(at, "managed-settings.json"), JSON.stringify({ loginSettings }));
  writeFileSync(join(at, "viewer.html"), VIEWER);
  return `${origin}${path}`;
}

/** Puts a build whose files have other names in the place of the one before. */
function update(path: string, files: string, page: string): void {
  const at = join(folder, path);
  renameSync(join(at, files), join(at, "newer"));
  const names = readFileSync(join(at, page), "utf8").replaceAll(`${files}/`, "newer/");
  writeFileSync(join(at, page), names);
}

async function openPage(address: string, options?: BrowserContextOptions): Promise<Page> {
  const page = await built.newPage(options);
  page.setDefaultTimeout(10_000);
  await page.goto(address);
  return page;
}

test("after an update, new pages have the views at once, and open ones say that they are too old", {
  timeout: TIMEOUT_MS,
}, async () => {
  const address = `${await install("/viewer/")}viewer.html`;
  const page = await openPage(address);
  const show = async (view: string) => {
    await page.waitForFunction("globalThis.show");
    await page.evaluate((name) => Reflect.get(globalThis, "show")(name), view);
  };
  await show("DiagnosticsDialog");
  await page.getByRole("region", { name: "Diagnostics" }).waitFor();

  update("/viewer/embedded/", "parts", "newest.json");
  await show("GridPrecisionDialog");
  await page.getByRole("button", { name: "Try Again" }).click();
  await page.getByText(english.RELOAD_NEEDED).waitFor();

  await page.goto(`${address}?again`);
  await show("GridPrecisionDialog");
  await page.getByRole("region", { name: "Decimal Places" }).waitFor();
});

test("after an update, the client starts anew below its path, and an open one names what it lacks", {
  timeout: TIMEOUT_MS,
}, async () => {
  const address = await install("/apps/orvane/");
  const page = await openPage(address, { serviceWorkers: "block" });
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await page.getByRole("heading", { name: "Home" }).waitFor();

  update("/apps/orvane/", "assets", "index.html");
  const map = JSON.stringify({ path: "/Published/Samples/Map+of+the+Stores" });
  await page.evaluate(
    (hash) => location.assign(location.pathname + hash),
    `#dashboards/${encodeURIComponent(map)}`,
  );
  await page.getByText(english.RELOAD_NEEDED).waitFor();

  const other = await page.context().newPage();
  await other.goto(address);
  await other.locator('script[src^="./newer/"]').waitFor({ state: "attached" });
  await other.getByRole("heading", { name: "Home" }).waitFor();
});

test("two clients of one host open without a line, each in the language of its own user", {
  timeout: TIMEOUT_MS,
}, async () => {
  const addresses = [await install("/apps/one/"), await install("/apps/two/")];
  const page = await built.newPage();
  for (const address of addresses) {
    await page.goto(address);
    await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
  }
  await page.getByRole("button", { name: "Settings" }).tap();
  await page.getByRole("combobox", { name: "Language" }).selectOption("Deutsch");
  await page.getByRole("textbox", { name: "Benutzername" }).waitFor();
  host.close();
  host.closeAllConnections();
  const browser = await page.context().newCDPSession(page);
  await browser.send("Network.clearBrowserCache");
  for (const [index, name] of ["Username", "Benutzername"].entries()) {
    await page.goto(addresses[index] ?? "");
    await page.getByRole("textbox", { name }).waitFor();
  }
});
