import type { Page } from "playwright";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { type BuiltClient, serveBuiltClient } from "./builtClient.ts";
import { handOn } from "./handOn.ts";
import { holdBackFiles } from "./holdBackFiles.ts";
import { signIn } from "./signIn.ts";

let built: BuiltClient;

beforeAll(async () => {
  built = await serveBuiltClient();
});
afterAll(() => built?.close());

/** The background of the client's own theme. */
const BRIGHT_BACKGROUND = "rgb(244, 246, 246)";

const openPage = () => built.newPage({ serviceWorkers: "block" });

/**
 * Moves all animations to this time. The first page uses them instead of timers, because its scripts may not
 * have loaded.
 */
async function skipAnimationsTo(page: Page, time: number): Promise<void> {
  await page.evaluate((end) => {
    for (const animation of document.getAnimations()) animation.currentTime = end;
  }, time);
}

test("on a slow connection, the client still uses its managed settings, and opens an early link", async () => {
  const page = await openPage();
  await page.evaluate(() => {
    localStorage.clear();
    localStorage.setItem("appLanguage", "japanese");
  });
  await page.addInitScript(() => {
    const openLink = () => Reflect.get(globalThis, "handleOpenURL")("orvane://?id=5");
    addEventListener("DOMContentLoaded", openLink, { once: true });
  });
  const release = await holdBackFiles(page, "**/assets/start-*.js");
  await page.reload({ waitUntil: "commit" });
  // This is longer than the client waits for its settings once its code has loaded.
  await page.waitForTimeout(3500);
  release();
  await page.getByRole("button", { name: "ログイン", exact: true }).waitFor();
  await page.waitForFunction(() => location.hash.startsWith("#dashboards/"));
  await page.locator('[data-item-id="mainLoginPage"] h1:focus').waitFor();
});

test("the managed settings don't wait for the client's large script, even if the host sends one file at a time", async () => {
  const page = await openPage();
  const scripts: string[] = [];
  page.on("request", (request) => {
    const [, name] = /assets\/(\w+)-[^/]+\.js$/.exec(request.url()) ?? [];
    if (name) scripts.push(name);
  });
  await page.reload();
  expect(scripts.slice(0, 2)).toEqual(["prelude", "start"]);
});

test("if the server stops answering, the client still uses its managed settings, and the user can try again", async () => {
  const page = await openPage();
  await page.evaluate(() => localStorage.clear());
  await page.goto("about:blank");
  // The page requests its own address to find out whether there is a newer version. This request gets no
  // answer.
  await page.route(built.address, (route) =>
    route.request().resourceType() === "fetch" ? undefined : route.continue(),
  );
  await page.goto(built.address);
  await page.waitForFunction(() => localStorage.getItem("appliedManagedSettings"));

  await holdBackFiles(page, "**/assets/{prelude,start}-*");
  await page.reload({ waitUntil: "commit" });
  await page.getByRole("progressbar").waitFor();
  const tryAgain = page.getByRole("link", { name: "Try again" });
  expect(await tryAgain.count()).toBe(0);
  await skipAnimationsTo(page, 15_000);
  await tryAgain.waitFor();
});

test("the client uses its managed settings in browsers that hide their resource timings", async () => {
  const page = await openPage();
  await page.evaluate(() => localStorage.clear());
  await page.addInitScript(() => {
    performance.getEntriesByType = () => [];
  });
  await page.reload();
  await page.waitForFunction(() => localStorage.getItem("appliedManagedSettings"));
});

test("a new user gets the managed settings, even if the first request for them has failed", async () => {
  const page = await openPage();
  await page.evaluate(() => localStorage.clear());
  await page.route("**/managed-settings.json", (route) => route.abort(), { times: 1 });
  await page.reload();
  await page.waitForFunction(() => localStorage.getItem("appliedManagedSettings"));
});

test("dots are visible until the help or the home page has loaded", async () => {
  const page = await openPage();
  const releaseHelp = await holdBackFiles(page, "**/help/index.html?topic=1");
  await signIn(page);
  await page.locator(".help-site > .loading-dots").waitFor();
  releaseHelp();
  await page.locator(".help-site > .loading-dots").waitFor({ state: "detached" });
  await handOn(page).tap(page.getByRole("button", { name: "Close" }));
  const release = await holdBackFiles(page, "**/assets/AppView-*.js");
  const isIn = page.waitForRequest(/api\/alerts\/events/);
  await page.reload({ waitUntil: "commit" });
  await isIn;
  expect(await page.locator(".client-starting").isVisible()).toBe(true);
  release();
  await page.getByRole("heading", { name: "Home" }).waitFor();
  expect(await page.locator(".client-starting").count()).toBe(0);
});

test("after a reload, the loading dots don't move until the dashboard is open again", async () => {
  const page = await openPage();
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await handOn(page).tap(page.getByRole("button", { name: "Sales Overview" }));
  await page.getByRole("heading", { name: "Sales Overview" }).waitFor();
  await page.addInitScript(() => {
    const seen = new Set<string>();
    Reflect.set(globalThis, "seenDots", seen);
    const look = () => {
      const dots = document.querySelectorAll("#appLoadingIndicator > i, .loading-dot");
      const places = [...dots]
        .filter((dot) => dot.checkVisibility({ opacityProperty: true }))
        .map((dot) => Math.round(dot.getBoundingClientRect().x));
      if (document.querySelector(".path-title")) return;
      if (document.readyState !== "loading") seen.add(places.join());
      requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
  await page.reload();
  await page.getByRole("heading", { name: "Sales Overview" }).waitFor();
  const seen = await page.evaluate(() => [...Reflect.get(globalThis, "seenDots")]);
  expect(seen).toEqual([expect.stringMatching(/^\d+,\d+,\d+$/)]);
});

test("a server's dark theme applies from the start, and ends when the server no longer has it", async () => {
  const page = await openPage();
  const command = (name: string) => `${built.address}server/__test/${name}`;
  onTestFinished(async () => void (await page.request.post(command("reset"))));
  const data = { index: 0, styleSettings: { cssPath: "themes/midnight.css" } };
  await page.request.post(command("changeDataSet"), { data });
  // The first page may already have loaded the old data sets.
  await page.reload();
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await page.getByRole("heading", { name: "Home" }).waitFor();
  const groundOf = (element: Element) => getComputedStyle(element).backgroundColor;
  const readGround = () => page.locator("html").evaluate(groundOf);
  await expect.poll(readGround).not.toBe(BRIGHT_BACKGROUND);
  const ground = await readGround();
  const release = await holdBackFiles(page, "**/assets/start-*");
  await page.reload({ waitUntil: "commit" });
  await expect.poll(() => page.getByRole("progressbar").evaluate(groundOf)).toBe(ground);
  release();
  await page.getByRole("heading", { name: "Home" }).waitFor();

  await page.route("**/midnight.css", (route) => route.fulfill({ status: 404 }));
  const releaseApp = await holdBackFiles(page, "**/assets/AppView-*.js");
  await page.reload({ waitUntil: "commit" });
  const grounds = () =>
    page.evaluate(() =>
      ["html", ".client-starting"].map((place) => {
        const element = document.querySelector(place);
        return element && getComputedStyle(element).backgroundColor;
      }),
    );
  await expect.poll(grounds).toEqual([BRIGHT_BACKGROUND, "rgba(0, 0, 0, 0)"]);
  releaseApp();
});

test("the page is bright from the start, even if the browser darkens other pages", async () => {
  const args = ["--force-dark-mode", "--enable-features=WebContentsForceDark"];
  const darkening = await serveBuiltClient({ args });
  onTestFinished(darkening.close);
  const page = await darkening.newPage({ colorScheme: "dark", serviceWorkers: "block" });
  const readCorner = () => page.screenshot({ clip: { x: 0, y: 0, width: 1, height: 1 } });
  await page.getByRole("textbox", { name: "Username" }).waitFor();
  const bright = await readCorner();
  const release = await holdBackFiles(page, "**/assets/start-*");
  await page.reload({ waitUntil: "commit" });
  await page.getByRole("progressbar").waitFor();
  expect(await readCorner()).toEqual(bright);
  release();
});

test("the styles that load after the sign-in take precedence over those of the first page", async () => {
  const page = await openPage();
  await signIn(page);
  const listStyles = () =>
    page
      .locator("link[rel=stylesheet]")
      .evaluateAll((links) =>
        links.map((link) => /(\w+)-[^/]+$/.exec(link.getAttribute("href") ?? "")?.[1]),
      );
  await expect.poll(listStyles).toEqual(["start", "AppView"]);
});

test("if the page can't be drawn, the user can try again", async () => {
  const page = await openPage();
  await page.addInitScript(() => {
    if (sessionStorage.getItem("wasHere")) return;
    sessionStorage.setItem("wasHere", "true");
    Element.prototype.setAttribute = () => {
      throw new Error("This browser draws nothing");
    };
  });
  await page.reload();
  await handOn(page).tap(page.getByRole("link", { name: "Try again" }));
  await page.getByRole("button", { name: "Login", exact: true }).waitFor();
});

test("a browser without lookbehind in regular expressions shows that it is too old", async () => {
  const page = await openPage();
  await page.addInitScript(() => {
    globalThis.RegExp = new Proxy(RegExp, {
      construct(target, [pattern, flags]) {
        if (/\(\?<[=!]/.test(pattern)) throw new SyntaxError("Invalid regular expression");
        return new target(pattern, flags);
      },
      apply: (target, _, [pattern, flags]) =>
        new globalThis.RegExp(pattern, flags) && target(pattern, flags),
    });
  });
  await page.reload();
  await page.getByText("This browser is too old").waitFor();
  await skipAnimationsTo(page, 15_000);
  expect(await page.getByRole("alert").count()).toBe(1);
});

test("browsers offer to install the client", async () => {
  const page = await openPage();
  const browser = await page.context().newCDPSession(page);
  const { errors } = await browser.send("Page.getAppManifest");
  const { installabilityErrors } = await browser.send("Page.getInstallabilityErrors");
  const faults = installabilityErrors.map(({ errorId }) => errorId);
  // Tests run in a private window, in which browsers never install the client.
  expect([errors, faults.filter((fault) => fault !== "in-incognito")]).toEqual([[], []]);
});
