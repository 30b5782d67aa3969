import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import type { Page } from "playwright";
import { build } from "vite";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { BRANDING_PATH } from "../service-worker/plugin.ts";
import { type BuiltClient, serveBuiltClient } from "./builtClient.ts";
import { handOn } from "./handOn.ts";
import { signIn, signInAtService } from "./signIn.ts";
import { startHost, type WebHost } from "./webHost.ts";

const [, POLICY = ""] = /```\n(default-src .*)\n```/.exec(readFileSync("README.md", "utf8")) ?? [];
const POLICY_WITHOUT_INLINE_SCRIPTS = POLICY.replace(/(script-src 'self') 'unsafe-inline'/, "$1");
const BRANDING_STYLES = ".primary-background-color { background-color: #fbf7f2; }";

let built: BuiltClient;
/** The browser's messages about what the host's content security policy has blocked. */
let blocked: string[];
const hosts: WebHost[] = [];

beforeAll(async () => {
  built = await serveBuiltClient();
});
beforeEach(() => {
  blocked = [];
});
afterAll(async () => {
  for (const host of hosts) host.close();
  await built?.close();
});

/** Starts a host with this content security policy, which also allows the sample server. */
async function startHostWithPolicy(policy: string): Promise<WebHost> {
  expect(policy).toContain("default-src 'self'; script-src");
  const server = new URL(built.address).origin;
  const host = await startHost(`${server}/server`, {
    "content-security-policy": policy.replaceAll("https://dashboards.example.com", server),
    "cross-origin-resource-policy": "same-origin",
  });
  hosts.push(host);
  return host;
}

async function openPage(address: string): Promise<Page> {
  const page = await built.newPage({ serviceWorkers: "block" });
  page.context().on("console", (message) => {
    if (message.text().includes("Content Security Policy")) blocked.push(message.text());
  });
  await page.goto(address);
  return page;
}

/** Builds the client with a company's own style sheet, as the README describes. */
async function buildBranded(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), "orvane-branded-"));
  const branding = join(folder, "public", BRANDING_PATH);
  mkdirSync(dirname(branding), { recursive: true });
  writeFileSync(branding, BRANDING_STYLES);
  const outDir = join(folder, "dist");
  await build({ logLevel: "warn", publicDir: join(folder, "public"), build: { outDir } });
  return outDir;
}

test("at a host that forbids inline scripts, the client has its settings, branding and single sign-on", async () => {
  const host = await startHostWithPolicy(POLICY_WITHOUT_INLINE_SCRIPTS);
  await host.installBuild("/");
  const branded = await buildBranded();
  await host.installBuild("/", branded);
  rmSync(dirname(branded), { recursive: true });
  const page = await openPage(`${host.origin}/`);
  const hand = handOn(page);
  await page.route("**/*.css", (route) => route.abort());
  await page.reload();
  await page.getByRole("link", { name: "Try again" }).waitFor();
  await page.unroute("**/*.css");
  await hand.tap(page.getByRole("link", { name: "Try again" }));
  await hand.tap(page.getByRole("button", { name: "Settings" }));
  await page.getByRole("combobox").last().selectOption({ label: "Brindle & Rowe, single sign-on" });
  await hand.tap(page.getByRole("button", { name: "Apply" }));
  const opened = page.context().waitForEvent("page");
  await hand.tap(page.getByRole("button", { name: "SSO Login" }));
  await signInAtService(await opened);
  await page.frameLocator("iframe").getByRole("heading").first().waitFor();
  await hand.tap(page.getByRole("button", { name: "Close" }));
  await page.getByRole("heading", { name: "Home" }).waitFor();
  const look = await page.locator("#externalStyleSheet").textContent();
  expect([look, blocked]).toEqual([BRANDING_STYLES, []]);
});

test("at a host that forbids inline scripts, pages can show the embedded views", async () => {
  const host = await startHostWithPolicy(POLICY_WITHOUT_INLINE_SCRIPTS);
  await host.installBuild("/");
  const page = await openPage(`${host.origin}/viewer.html`);
  await page.waitForFunction(() => "show" in globalThis);
  for (const [view, name] of Object.entries({
    GridPrecisionDialog: "Decimal Places",
    ContentEditorDialog: "Edit Content",
    DiagnosticsDialog: "Diagnostics",
  })) {
    await page.evaluate((each) => Reflect.get(globalThis, "show")(each), view);
    await page.getByRole("region", { name }).waitFor();
  }
  expect(blocked).toEqual([]);
});

test("custom views are drawn under the content security policy of the README", async () => {
  const host = await startHostWithPolicy(POLICY);
  const page = await openPage(await host.installBuild("/apps/"));
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await page.getByRole("heading", { name: "Home" }).waitFor();
  const plan = JSON.stringify({ path: "/Published/Plan+the+Week" });
  await page.evaluate(
    (hash) => location.assign(location.pathname + hash),
    `#dashboards/${encodeURIComponent(plan)}`,
  );
  await page.frameLocator('iframe[title="When Customers Come"]').locator("#week svg").waitFor();
  expect(blocked).toEqual([]);
});

test("a long log can be downloaded under the content security policy of the README", async () => {
  const host = await startHostWithPolicy(POLICY);
  const page = await openPage(await host.installBuild("/"));
  const contact = page.getByRole("button", { name: "Contact Support" });
  await contact.waitFor();
  await page.evaluate(() => {
    globalThis.DEBUG_MODE = true;
    reportError("Long ago, in a shop far away. ".repeat(10_000));
  });
  const download = page.waitForEvent("download");
  await handOn(page).tap(contact);
  expect((await download).suggestedFilename()).toMatch(/\.zip$/);
  expect(blocked).toEqual([]);
});
