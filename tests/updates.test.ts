import { readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { join } from "node:path";
import type { BrowserContextOptions, Page, Request } from "playwright";
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from "vitest";
import { HOST_SIGN_IN_QUERY } from "../src/client/device/hostSignIn.ts";
import { english } from "../src/shared/text/english.ts";
import { type BuiltClient, serveBuiltClient } from "./builtClient.ts";
import { handOn } from "./handOn.ts";
import { imitateHomeScreen } from "./homeScreen.ts";
import { signIn, signInAtService } from "./signIn.ts";
import { renameAssets, startHost, type WebHost } from "./webHost.ts";

let built: BuiltClient;
let host: WebHost;
/** HTTP headers that the host sends with each file. Tests may change them. */
let headers: { [name: string]: string };

beforeAll(async () => {
  built = await serveBuiltClient();
});
afterAll(() => built?.close());
beforeEach(async () => {
  headers = {};
  host = await startHost(`${built.address}server`, headers);
});
afterEach(() => host.close());

/**
 * Imitates an update in which all files get new names: renames their folder, also in `page`, which lists
 * them.
 */
function renameFolder(path: string, files: string, page: string): void {
  const at = join(host.folder, path);
  renameSync(join(at, files), join(at, "newer"));
  const names = readFileSync(join(at, page), "utf8").replaceAll(`${files}/`, "newer/");
  writeFileSync(join(at, page), names);
}

async function openPage(address: string, options?: BrowserContextOptions): Promise<Page> {
  const page = await built.newPage(options);
  await page.goto(address);
  return page;
}

/** Mounts a view in the page of the host. */
async function showView(page: Page, view: string): Promise<void> {
  await page.waitForFunction("globalThis.show");
  await page.evaluate((name) => Reflect.get(globalThis, "show")(name), view);
}

test("after an update, new pages show the views, and open pages ask for a reload", async () => {
  const address = `${await host.installBuild("/viewer/")}viewer.html`;
  const page = await openPage(address);
  await showView(page, "DiagnosticsDialog");
  await page.getByRole("region", { name: "Diagnostics" }).waitFor();

  renameFolder("/viewer/embedded/", "parts", "newest.json");
  await showView(page, "GridPrecisionDialog");
  await handOn(page).tap(page.getByRole("button", { name: "Try Again" }));
  await page.getByText(english.RELOAD_NEEDED).waitFor();

  await page.goto(`${address}?again`);
  await showView(page, "GridPrecisionDialog");
  await page.getByRole("region", { name: "Decimal Places" }).waitFor();
});

test("a page that was open for a minute can still show further views after an update", async () => {
  const address = `${await host.installBuild("/viewer/")}viewer.html`;
  const page = await built.newPage();
  await page.clock.install();
  await page.goto(address);
  await page.waitForFunction("globalThis.show");
  const newest = readFileSync(join(host.folder, "viewer/embedded/newest.json"), "utf8");
  const last = JSON.parse(newest).parts.at(-1);
  const isThere = page.waitForEvent(
    "requestfinished",
    (request) => request.resourceType() === "script" && request.url().endsWith(last),
  );
  await page.clock.fastForward(60_000);
  await isThere;

  renameFolder("/viewer/embedded/", "parts", "newest.json");
  const browser = await page.context().newCDPSession(page);
  await browser.send("Network.clearBrowserCache");
  await showView(page, "ContentEditorDialog");
  const hand = handOn(page);
  await hand.tap(page.getByRole("region", { name: "Edit Content" }).getByRole("combobox").first());
  await hand.tap(page.getByRole("option", { name: "Edit Code" }));
  await page.locator(".code-editor").waitFor();
});

test("after an update, a client under a path starts as before, and an open one asks for a reload", async () => {
  const address = await host.installBuild("/apps/orvane/");
  const page = await openPage(address, { serviceWorkers: "block" });
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await page.getByRole("heading", { name: "Home" }).waitFor();

  renameFolder("/apps/orvane/", "assets", "index.html");
  const map = JSON.stringify({ path: "/Published/Samples/Map+of+the+Stores" });
  await page.evaluate(
    (hash) => location.assign(location.pathname + hash),
    `#dashboards/${encodeURIComponent(map)}`,
  );
  await page.getByText(english.RELOAD_NEEDED).waitFor();

  const other = await page.context().newPage();
  await other.goto(address);
  await other.locator('script[type=module][src^="./newer/"]').waitFor({ state: "attached" });
  await other.getByRole("heading", { name: "Home" }).waitFor();
});

test("after an update, an installed client returns from the identity service, even if the old version didn't", async () => {
  const address = await host.installBuild("/");
  renameAssets(host.folder, "older");
  // In an old version, `signed-in.html` didn't return to the client. To imitate that, its script is emptied.
  const [, script = ""] =
    /src="(.*?)"/.exec(readFileSync(`${host.folder}/signed-in.html`, "utf8")) ?? [];
  writeFileSync(join(host.folder, script), "");
  const page = await built.newPage();
  const hand = handOn(page);
  await page.addInitScript(imitateHomeScreen);
  await page.addInitScript(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await page.goto(address);
  await hand.tap(page.getByRole("button", { name: "Settings" }));
  await page.getByRole("combobox").last().selectOption({ label: "Brindle & Rowe, single sign-on" });
  await hand.tap(page.getByRole("button", { name: "Apply" }));
  const goToService = async () => {
    await page.goto(address);
    await hand.tap(page.getByRole("button", { name: "SSO Login" }));
  };
  const turnBack = () => hand.tap(page.getByRole("link", { name: "Cancel" }));
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
  for (const comeBack of [turnBack, () => signInAtService(page)]) {
    await goToService();
    await comeBack();
    await page.getByText("You are signed in").waitFor();
  }

  await host.installBuild("/");
  await goToService();
  await turnBack();
  await page.getByRole("button", { name: "SSO Login" }).waitFor();
  await goToService();
  await signInAtService(page);
  await page.getByRole("heading", { name: "Home" }).waitFor();
});

test('"Try again" loads a style sheet again that arrived incomplete', async () => {
  const address = await host.installBuild("/");
  const assets = join(host.folder, "assets");
  const name = readdirSync(assets).find((file) => /^start.*css$/.test(file)) ?? "";
  const whole = readFileSync(join(assets, name));
  writeFileSync(join(assets, name), whole.subarray(0, 100));
  const page = await openPage(address);
  const tryAgain = page.getByRole("link", { name: "Try again" });
  await tryAgain.waitFor();
  writeFileSync(join(assets, name), whole);
  await handOn(page).tap(tryAgain);
  await page.getByRole("button", { name: "Login", exact: true }).waitFor();
});

test('"Try again" replaces a stored script that is incomplete, and a later error page doesn\'t replace it', async () => {
  const address = await host.installBuild("/");
  const name = readdirSync(`${host.folder}/assets`).find((file) => /^App-.*js$/.test(file)) ?? "";
  const file = `${host.folder}/assets/${name}`;
  const whole = readFileSync(file, "utf8");
  writeFileSync(file, whole.slice(0, 1000));
  const page = await openPage(address);
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
  await page.addInitScript(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await page.getByText(english.APP_NOT_LOADED).waitFor();
  await page.waitForLoadState("networkidle");

  writeFileSync(file, whole);
  await handOn(page).tap(page.getByRole("button", { name: english.TRY_AGAIN }));
  await page.getByRole("heading", { name: "Home" }).waitFor();

  headers["content-type"] = "text/plain";
  const read = (cache: RequestCache) =>
    page.evaluate(async ([path, mode]) => (await fetch(path, { cache: mode })).text(), [
      `assets/${name}`,
      cache,
    ] as const);
  writeFileSync(file, "The host is being looked after");
  await read("reload");
  expect(await read("default")).toBe(whole);
});

test.each<[name: string, ask: (response: ServerResponse, address: string) => void]>([
  ["on another page", (response, address) => response.writeHead(302, { location: address }).end()],
  ["in place of any page", (response) => response.end("Who are you?")],
])(
  "if the host requires a sign-in %s, a stored client opens it, and works again afterwards",
  async (_, ask) => {
    // The dashboard server can't be reached either, as if it were behind the same sign-in.
    const gated = await startHost(`${host.origin}/server`);
    onTestFinished(gated.close);
    const address = await gated.installBuild("/");
    const page = await openPage(address);
    await page.waitForFunction(() => navigator.serviceWorker.controller);
    writeFileSync(`${host.folder}/sign-in.html`, "Who are you?");
    const requestedPaths: (string | undefined)[] = [];
    gated.answerWithSignIn = (response) => {
      requestedPaths.push(response.req.url);
      ask(response, `${host.origin}/sign-in.html`);
    };
    await page.goto(address);
    await handOn(page).tap(page.getByRole("button", { name: english.IDS_YES }));
    await page.getByText("Who are you?").waitFor();
    expect(
      requestedPaths.slice(requestedPaths.lastIndexOf(`/${HOST_SIGN_IN_QUERY}`)),
    ).not.toContain("/");
    gated.answerWithSignIn = undefined;
    await page.goto(`${address}${HOST_SIGN_IN_QUERY}`);
    await page.waitForURL(address);
    await page.getByRole("textbox", { name: "URL" }).waitFor();
  },
);

test("two clients at one host open without a connection, each in the language of its user", async () => {
  const addresses = [await host.installBuild("/apps/one/"), await host.installBuild("/apps/two/")];
  // Many hosts don't know the type of font files, and don't serve them.
  const assets = `${host.folder}/apps/one/assets`;
  const fonts = readdirSync(assets).filter((file) => file.endsWith(".woff2"));
  for (const font of fonts) rmSync(join(assets, font));
  const page = await built.newPage();
  for (const address of addresses) {
    await page.goto(address);
    await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
  }
  await handOn(page).tap(page.getByRole("button", { name: "Settings" }));
  await page.getByRole("combobox", { name: "Language" }).selectOption("Deutsch");
  await page.getByRole("textbox", { name: "Benutzername" }).waitFor();
  // Many hosts ignore the case of paths, so this is the same path as `/apps/two/`.
  await page.goto(await host.installBuild("/Apps/Two/"));
  await page.getByRole("textbox", { name: "Benutzername" }).waitFor();
  host.close();
  const browser = await page.context().newCDPSession(page);
  await browser.send("Network.clearBrowserCache");
  for (const [index, name] of ["Username", "Benutzername"].entries()) {
    await page.goto(addresses[index] ?? "");
    await page.getByRole("textbox", { name }).waitFor();
  }
});

/** Delays the list of databases for longer than the client waits for a database that doesn't open. */
function delayDatabaseList(): void {
  const { databases } = IDBFactory.prototype;
  IDBFactory.prototype.databases = async function () {
    await new Promise((resolve) => setTimeout(resolve, 4000));
    return databases.call(this);
  };
}

/** Starts an update of another app's database. The update never ends, because the database is still open. */
async function blockOtherDatabase(): Promise<void> {
  const name = "a busy app's";
  const present = indexedDB.open(name, 1);
  // Without this reference, the browser may close the database.
  Reflect.set(globalThis, "present", present);
  await new Promise((resolve) => {
    present.onsuccess = resolve;
  });
  await new Promise((resolve) => {
    indexedDB.open(name, 2).onblocked = resolve;
  });
}

test.each([
  ["orvane", "below a path"],
  ["an earlier client's", "below a path"],
  ["an earlier client's", "at the root"],
  ["an earlier client's", "that reads it for seconds"],
  ["an earlier client's", "beside an app whose own does not open"],
])("data in the database %j is available to a client %s", async (database, place) => {
  const address = await host.installBuild(place === "at the root" ? "/" : "/apps/orvane/");
  writeFileSync(join(host.folder, "beside.html"), "");
  const page = await openPage(`${host.origin}/beside.html`);
  await page.evaluate(async (name) => {
    localStorage.setItem("appLanguage", "german");
    const request = indexedDB.open(name);
    request.onupgradeneeded = () => {
      const folder = { internalId: "1", folderName: "Keller", folderData: [] };
      const values = request.result.createObjectStore("values");
      values.put(JSON.stringify([folder]), "offline-folders");
    };
    await new Promise((resolve) => {
      request.onsuccess = resolve;
    });
    request.result.close();
  }, database);
  if (place === "that reads it for seconds") await page.addInitScript(delayDatabaseList);
  if (place === "beside an app whose own does not open") {
    const other = await page.context().newPage();
    await other.goto(`${host.origin}/beside.html`);
    await other.evaluate(blockOtherDatabase);
  }
  await page.goto(address);
  await page.getByRole("textbox", { name: "Benutzername" }).waitFor();
  await handOn(page).tap(page.getByRole("button", { name: "Offline" }).last());
  await page.getByText("Keller").waitFor();
});

test("after updates while the client was open and while it closed, it still opens without a connection", async () => {
  const path = "/apps/orvane/";
  const address = await host.installBuild(path);
  const release = async (name: string) => {
    rmSync(join(host.folder, path), { recursive: true });
    await host.installBuild(path);
    renameAssets(join(host.folder, path), name);
  };
  // This page is outside of the client's path, so the service worker doesn't wait until it is closed.
  writeFileSync(join(host.folder, "beside.html"), "");
  const beside = await openPage(`${host.origin}/beside.html`);
  const listKept = () =>
    beside.evaluate(async () =>
      (await caches.keys()).map((name) => name.split(" ").at(-1) ?? "").sort(),
    );
  const keeps = (names: string[]) => expect.poll(listKept).toEqual(names);
  // An old version has left this cache. Its name doesn't contain the path of the client.
  await beside.evaluate(() => caches.open("orvane-client 0123456789ab").then(() => undefined));
  const client = await beside.context().newPage();
  await client.goto(address);
  await client.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
  // The service worker is ready before it has deleted the old cache.
  await expect.poll(listKept).toEqual([expect.not.stringMatching("0123456789ab")]);
  const cachedVersions = await listKept();
  const findUpdate = () =>
    client.evaluate(async () => {
      await (await navigator.serviceWorker.ready).update();
    });

  await release("second");
  await findUpdate();
  await keeps([...cachedVersions, "second"]);
  await expect
    .poll(() => client.evaluate(async () => !!(await navigator.serviceWorker.ready).waiting))
    .toBe(true);
  await release("third");
  const [file = ""] = readdirSync(join(host.folder, path, "assets"));
  const finish = host.holdBackBody(`${path}assets/${file}`);
  await findUpdate();
  await client.close();
  await keeps(["second"]);
  finish();
  await keeps(["third"]);

  host.close();
  const browser = await beside.context().newCDPSession(beside);
  await browser.send("Network.clearBrowserCache");
  await beside.goto(address);
  await beside.getByRole("textbox", { name: "Username" }).waitFor();
});

test("the client finds an update, even if some files were missing at the host the first time", async () => {
  headers["cache-control"] = "max-age=31536000";
  const page = await openPage(await host.installBuild("/"));
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  const findUpdate = () =>
    page.evaluate(async () => {
      await (await navigator.serviceWorker.ready).update();
    });

  rmSync(join(host.folder, "assets"), { recursive: true });
  await host.installBuild("/");
  renameAssets(host.folder, "second");
  const [name = ""] = readdirSync(join(host.folder, "assets"));
  const file = join(host.folder, "assets", name);
  renameSync(file, join(host.folder, name));
  const isMissed = page.context().waitForEvent("response", (response) => response.status() === 404);
  await findUpdate();
  await isMissed;

  renameSync(join(host.folder, name), file);
  const hasCome = async () => {
    await findUpdate();
    return page.evaluate(async () => (await caches.keys()).at(-1));
  };
  await expect.poll(hasCome).toMatch("second");
});

test("if the browser has deleted the client's files, the next visit stores them again", async () => {
  const address = await host.installBuild("/apps/orvane/");
  const page = await openPage(address);
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  await page.evaluate(async () => {
    for (const name of await caches.keys()) await caches.delete(name);
  });
  await page.reload();
  const isKept = () => page.evaluate(async () => Boolean(await caches.match(location.href)));
  await expect.poll(isKept).toBe(true);
  host.close();
  const browser = await page.context().newCDPSession(page);
  await browser.send("Network.clearBrowserCache");
  await page.goto(address);
  await page.getByRole("textbox", { name: "Username" }).waitFor();
});

test("the stored page gets the host's new content security policy, even if the old one forbade all scripts", async () => {
  const page = await openPage(await host.installBuild("/"));
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  const readKept = () =>
    page.evaluate(async () =>
      (await caches.match(location.href))?.headers.get("content-security-policy"),
    );
  const policies = ["script-src 'none'; connect-src 'self'", `connect-src 'self' ${built.address}`];
  for (const policy of policies) {
    headers["content-security-policy"] = policy;
    await page.reload();
    await expect.poll(readKept).toBe(policy);
  }
  const findsServer = () =>
    page.evaluate(
      (server) => fetch(server, { mode: "no-cors" }).then(Boolean, () => false),
      built.address,
    );
  expect(await findsServer()).toBe(false);
  await page.reload();
  expect(await findsServer()).toBe(true);
});

test("the service worker loads the files one after the other, so that the user's requests stay fast", async () => {
  const address = await host.installBuild("/");
  const page = await built.newPage();
  const running = new Set<Request>();
  let most = 0;
  const context = page.context();
  context.on("request", (request) => {
    if (request.serviceWorker()) running.add(request);
    most = Math.max(most, running.size);
  });
  context.on("requestfinished", (request) => running.delete(request));
  await page.goto(address);
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  // The end of a request may be reported after the start of the next one.
  expect([1, 2]).toContain(most);
});
