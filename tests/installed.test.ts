import type { Page } from "playwright";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { DATA_SET } from "../sample-server/dataSets.ts";
import { type BuiltClient, serveBuiltClient } from "./builtClient.ts";
import { handOn } from "./handOn.ts";
import { imitateHomeScreen } from "./homeScreen.ts";
import { signIn, signInAtService } from "./signIn.ts";

let built: BuiltClient;

beforeAll(async () => {
  // Turns on the browser's back/forward cache, which Playwright turns off. Users have it, too.
  built = await serveBuiltClient({ ignoreDefaultArgs: ["--disable-back-forward-cache"] });
});
afterAll(() => built?.close());

const waitForPage = (page: Page, name: string) => page.getByRole("heading", { name }).waitFor();
const tap = (page: Page, name: string) => handOn(page).tap(page.getByRole("button", { name }));
const runTestCommand = async (page: Page, command: string, data = {}) =>
  void (await page.request.post(`${built.address}server/__test/${command}`, { data }));

/** Opens the client as from an iPhone's home screen, with a strict server. */
async function openInstalled(dataSet: number): Promise<Page> {
  const page = await built.newPage({ isMobile: true });
  await runTestCommand(page, "changeDataSet", { index: dataSet, isStrict: true });
  onTestFinished(() => runTestCommand(page, "reset"));
  await page.addInitScript(imitateHomeScreen);
  await page.addInitScript(
    ([serverURL, serverIndex]) => {
      Reflect.set(globalThis, "disableHelpAutoLaunch", true);
      const place = { serverURL, serverIndex, dataSetName: "" };
      sessionStorage.setItem("place", JSON.stringify(place));
    },
    // With another host name, the identity service is another site. Browsers may then use a separate process
    // for its pages.
    [`${built.address.replace("localhost", "127.0.0.1")}server`, dataSet] as const,
  );
  await page.reload();
  return page;
}

/** Imitates that the user opens another app, or returns to the client. */
async function switchApp(page: Page, { isAway }: { isAway: boolean }): Promise<void> {
  await page.evaluate((value) => {
    Object.defineProperty(document, "hidden", { value, configurable: true });
    document.dispatchEvent(new Event("visibilitychange", { bubbles: true }));
  }, isAway);
}

/**
 * Signs in at the identity service outside of the page, as an attacker could. Returns the address to which
 * the service would send the user.
 */
async function signInElsewhere({ request }: Page): Promise<string> {
  const form = { resource: "authentication", isSSO: "true", serverIndex: DATA_SET.singleSignOn };
  const answer = await request.post(`${built.address}server/mobile.ashx`, { form });
  const { singleSignOnParams } = await answer.json();
  const query = new URLSearchParams({
    dataSet: singleSignOnParams.dataSetId,
    request: singleSignOnParams.id,
    returnTo: singleSignOnParams.callbackUrl,
  });
  const service = decodeURIComponent(singleSignOnParams.orvaneAuthenticationServiceUrl);
  const returned = await request.post(`${service}?${query}`, {
    form: { person: "demo", secret: "demo" },
    maxRedirects: 0,
  });
  return returned.headers().location ?? "";
}

test("an installed client signs in at the identity service in its own window", async () => {
  const page = await openInstalled(DATA_SET.singleSignOn);
  const isAtService = () => page.getByLabel("User name").waitFor();
  const isSignInShown = () => page.getByRole("button", { name: "SSO Login" }).waitFor();

  await tap(page, "SSO Login");
  await isAtService();
  await page.goBack();
  await isSignInShown();
  // By going back, the user has cancelled the sign-in. Therefore, the client ignores this address.
  await page.goto(await signInElsewhere(page));
  await isSignInShown();
  expect(new URL(page.url()).search).toBe("");

  await tap(page, "SSO Login");
  await handOn(page).tap(page.getByRole("link", { name: "Cancel" }));
  await isSignInShown();
  expect(await page.getByRole("alert").count()).toBe(0);

  await tap(page, "SSO Login");
  await isAtService();
  const other = new URL(await signInElsewhere(page));
  other.searchParams.set("issuerBaseUrl", "https://evil.example.com/identity");
  await page.goto(other.href);
  await page.getByText("The answer of the identity service was not accepted").waitFor();

  await tap(page, "SSO Login");
  await signInAtService(page);
  await waitForPage(page, "Home");
  await tap(page, "Sales Overview");
  await waitForPage(page, "Sales Overview");
  await page.goBack();
  await waitForPage(page, "Home");
});

test("if the session expires while the user types a comment, the text is still there after the sign-in", async () => {
  const page = await openInstalled(DATA_SET.singleSignOn);
  await tap(page, "SSO Login");
  await signInAtService(page);
  await tap(page, "Sales Overview");
  const writeComment = async () => {
    await tap(page, "Menu: Dashboard");
    await tap(page, "Knowledge Manager");
    await tap(page, "Add: Comments");
  };
  await writeComment();
  await handOn(page).fill(page.getByRole("textbox"), "Figures of Ireland are late");

  await runTestCommand(page, "expireSessions");
  await switchApp(page, { isAway: true });
  await switchApp(page, { isAway: false });
  await tap(page, "Reconnect");
  await signInAtService(page);
  await waitForPage(page, "Sales Overview");
  await writeComment();
  expect(await page.getByRole("textbox").inputValue()).toBe("Figures of Ireland are late");
  await tap(page, "Save");
  await tap(page, "Done");
  // Going back skips the pages of the identity service.
  await page.goBack();
  await waitForPage(page, "Home");
});

test("if the client was closed at the identity service, its stored sign-in is deleted a day later", async () => {
  const page = await openInstalled(DATA_SET.singleSignOn);
  await tap(page, "SSO Login");
  await page.getByLabel("User name").waitFor();
  const later = await page.context().newPage();
  await page.close();
  const countNotes = async () => {
    await later.goto(built.address);
    await later.getByRole("button", { name: "SSO Login" }).waitFor();
    return later.evaluate(
      () => Object.keys(localStorage).filter((name) => name.startsWith("orvane-signed-in")).length,
    );
  };
  expect(await countNotes()).toBe(1);
  await later.clock.setFixedTime(Date.now() + 86_400_000);
  expect(await countNotes()).toBe(0);
});

test("a user who returns the next morning can continue at once", async () => {
  const page = await openInstalled(DATA_SET.standard);
  await signIn(page);
  await waitForPage(page, "Home");
  await switchApp(page, { isAway: true });
  await runTestCommand(page, "expireSessions");
  await switchApp(page, { isAway: false });
  // Requests still fail, because the app has only just become visible again.
  await tap(page, "Sales Overview");
  await page.locator(".orvane-chart svg").first().waitFor();
  expect(await page.getByRole("alertdialog").count()).toBe(0);
});
