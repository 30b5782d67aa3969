import type { Page } from "playwright";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { DATA_SET } from "../sample-server/dataSets.ts";
import { type BuiltClient, serveBuiltClient } from "./builtClient.ts";
import { handOn } from "./handOn.ts";
import { signIn } from "./signIn.ts";
import { translate } from "./translate.ts";

let built: BuiltClient;

beforeAll(async () => {
  built = await serveBuiltClient();
});
afterAll(() => built?.close());

const closeHelp = (page: Page) => handOn(page).tap(page.getByRole("button", { name: "Close" }));
const waitForPage = (page: Page, name: string) => page.getByRole("heading", { name }).waitFor();

const SERVERS = [
  ["a usual server", false],
  ["a strict server", true],
] as const;

/** Opens the client at a usual or a strict server, and collects the errors of the page. */
async function openClientAt(isStrict: boolean) {
  const page = await built.newPage({ isMobile: true });
  const commandUrl = (name: string) => `${built.address}server/__test/${name}`;
  const data = { index: DATA_SET.standard, isStrict };
  await page.request.post(commandUrl("changeDataSet"), { data });
  onTestFinished(async () => void (await page.request.post(commandUrl("reset"))));
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(String(error)));
  return { page, hand: handOn(page), errors, commandUrl };
}

test.each(SERVERS)(
  "a new user of %s signs in, opens a dashboard, and sees it again after a reload",
  async (_, isStrict) => {
    const { page, hand, errors, commandUrl } = await openClientAt(isStrict);
    await signIn(page);
    await closeHelp(page);
    await waitForPage(page, "Home");
    await translate(page);

    await hand.tap(page.getByRole("button", { name: "Sales Overview" }));
    await hand.tap(page.frameLocator(".help-document").getByText("All topics"));
    await page.frameLocator(".help-document").getByText("Getting started").waitFor();
    await closeHelp(page);
    await waitForPage(page, "Sales Overview");
    await page.locator(".orvane-chart svg").first().waitFor();

    const widgets = page.locator(".carousel-layout");
    await widgets.evaluate(async (element) => {
      element.scrollTo(0, 120);
      // The browser reports the new position with the next frame. On a busy machine, a reload could come first.
      await new Promise(requestAnimationFrame);
    });
    await page.reload();
    await waitForPage(page, "Sales Overview");
    await expect.poll(() => widgets.evaluate(({ scrollTop }) => scrollTop)).toBe(120);
    // One tap is enough, although the history also contains the pages of the help.
    await hand.tap(page.getByRole("button", { name: "Back" }));
    await waitForPage(page, "Home");
    expect(errors).toEqual([]);
    expect(await (await page.request.get(commandUrl("refusals"))).json()).toEqual([]);
  },
);

test.each(SERVERS)(
  "on a phone, users of %s can search, filter, drill, comment, save and change their password",
  async (_, isStrict) => {
    const { page, hand, errors, commandUrl } = await openClientAt(isStrict);
    await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
    const button = (name: string | RegExp) =>
      page.getByRole("button", { name }).filter({ visible: true }).last();
    const field = (name: string) => page.getByRole("textbox", { name });
    const search = async (text: string) => {
      await hand.tap(button("Search"));
      await hand.fill(page.getByRole("searchbox"), text);
      await hand.press("Enter");
    };
    const openMenu = async (item: string) => {
      await hand.tap(button("Menu: Dashboard"));
      await hand.tap(button(item));
    };
    const goesInto = (name: string) =>
      page.getByRole("navigation").getByRole("button", { name }).waitFor();
    await signIn(page);
    await search("sales over");
    await hand.tap(button("Sales Overview"));

    await openMenu("Filters");
    await hand.tap(button("Store All"));
    await hand.tap(button("Search"));
    await hand.type("antw");
    await hand.press("Enter");
    await hand.tap(page.getByRole("checkbox", { name: "Antwerp" }));
    await hand.tap(button("Done"));
    await hand.tap(button("Apply"));
    await waitForPage(page, "Store: Antwerp");
    await hand.tap(page.getByRole("img", { name: "Sales and Plan by Region" }));
    await hand.tap(button("Downlevel"));
    await goesInto("Benelux");

    const lost = { match: "kman/update", status: 504, isDone: true };
    await page.request.post(commandUrl("fail"), { data: lost });
    await openMenu("Knowledge Manager");
    await hand.tap(button("Add: Comments"));
    await hand.type("It's their new lease");
    await hand.tap(button("Save"));
    await hand.tap(page.getByRole("alertdialog").getByRole("button"));
    await hand.tap(button("Save"));
    await waitForPage(page, "Comments (3)");
    await hand.tap(button("Done"));

    await openMenu("Save As");
    await hand.fill(field("Name"), "Antwerp lease");
    await hand.tap(button("Save"));
    await hand.tap(button("Back"));
    await search("antwerp l");
    await hand.tap(button("Antwerp lease"));
    await waitForPage(page, "Store: Antwerp");
    await goesInto("Benelux");

    await hand.tap(button(/^Menu,/));
    await hand.tap(button("Settings"));
    await hand.fill(field("Old Password"), "demo");
    await hand.fill(field("New Password"), "demo2");
    await hand.fill(field("Retype Password"), "demo2");
    await hand.hold("Enter");
    await page.getByRole("alertdialog", { name: "Settings successfully updated" }).waitFor();
    expect(errors).toEqual([]);
    expect(await (await page.request.get(commandUrl("refusals"))).json()).toEqual([]);
  },
);

test('in browsers without the Navigation API, one tap on "Back" skips the pages of the help', async () => {
  const page = await built.newPage();
  const hand = handOn(page);
  await page.addInitScript(() => Reflect.deleteProperty(globalThis, "navigation"));
  await page.reload();
  await signIn(page);
  await closeHelp(page);
  await hand.tap(page.getByRole("button", { name: "Sales Overview" }));
  await hand.tap(page.frameLocator(".help-document").getByText("All topics"));
  await hand.tap(page.frameLocator(".help-document").getByText("Getting started"));
  await page.frameLocator(".help-document").getByText("Find a dashboard").waitFor();
  await closeHelp(page);
  await hand.tap(page.getByRole("button", { name: "Back" }));
  await waitForPage(page, "Home");
});

test("a toggle button looks switched on right after the tap", async () => {
  const page = await built.newPage({ isMobile: true });
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await waitForPage(page, "Home");
  const dashboard = encodeURIComponent(JSON.stringify({ path: "/Published/Peak+Season" }));
  await page.evaluate((hash) => location.assign(hash), `#dashboards/${dashboard}`);
  const name = (state: string) => ({ name: `Scroll mode is ${state}` });
  await handOn(page).tap(page.getByRole("button", name("on")));
  await handOn(page).tap(page.getByRole("button", name("off")));
  // On phones, `:hover` matches the element that was tapped last.
  const button = page.getByRole("button", name("on")).and(page.locator(":hover:not(:active)"));
  const color = await button.evaluate(async (element) => {
    await Promise.all(element.getAnimations().map(({ finished }) => finished));
    return getComputedStyle(element).backgroundColor;
  });
  expect(color).not.toBe("rgba(0, 0, 0, 0)");
});

test("the log can be downloaded without a connection", async () => {
  const page = await built.newPage();
  const isSenderLoaded = page.waitForResponse(/sendLog/);
  await page.getByRole("button", { name: "Contact Support" }).waitFor();
  await (await isSenderLoaded).finished();
  await page.context().setOffline(true);
  const download = page.waitForEvent("download");
  await handOn(page).tap(page.getByRole("button", { name: "Contact Support" }));
  expect((await download).suggestedFilename()).toMatch(/^orvane-mob-logs.*\.zip$/);
  await page.getByText("The log file was downloaded").waitFor();
});

test("while all tabs are hidden, an alert appears as a notification, and a tap on it opens the dashboard", async () => {
  const page = await built.newPage({ permissions: ["notifications"] });
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
  const isListening = page.waitForResponse(/api\/alerts\/events/);
  await signIn(page);
  await closeHelp(page);
  await isListening;
  // Notifications are recorded instead of shown. Showing them needs a desktop, and the test could not tap
  // them.
  const shown: NotificationOptions[] = [];
  await page.exposeFunction("keep", (options: NotificationOptions) => shown.push(options));
  await page.evaluate(() => {
    const { keep } = globalThis as unknown as { keep(options?: NotificationOptions): void };
    ServiceWorkerRegistration.prototype.showNotification = async (_, options) => keep(options);
  });
  const commands = `${built.address}server/__test`;
  onTestFinished(async () => void (await page.request.post(`${commands}/reset`)));
  const notify = () => page.request.post(`${commands}/runAlertJobs`);
  await notify();
  await page.getByRole("button", { name: "Menu, 5" }).first().waitFor();
  expect(shown).toEqual([]);

  await page.evaluate(() => {
    Object.defineProperty(document, "hidden", { value: true });
    document.dispatchEvent(new Event("visibilitychange"));
  });
  const countSeen = () =>
    page.evaluate(async () => {
      const { held = [] } = await navigator.locks.query();
      return held.filter(({ name }) => name?.startsWith("orvane seen")).length;
    });
  const other = await page.context().newPage();
  await other.goto(built.address);
  await expect.poll(countSeen).toBe(1);
  await notify();
  await page.getByRole("button", { name: "Menu, 7" }).first().waitFor();
  expect(shown).toEqual([]);

  await other.close();
  await expect.poll(countSeen).toBe(0);
  await notify();
  await expect.poll(() => shown.length).toBe(2);
  // This tab was used last, but shows another data set.
  const elsewhere = await page.context().newPage();
  await elsewhere.addInitScript(() => {
    const serverURL = new URL("server", location.href).href;
    sessionStorage.setItem("place", JSON.stringify({ serverURL, serverIndex: 1, dataSetName: "" }));
  });
  await elsewhere.goto(built.address);
  const isElsewhereListening = elsewhere.waitForResponse(/api\/alerts\/events/);
  await signIn(elsewhere);
  await waitForPage(elsewhere, "Home");
  await isElsewhereListening;
  await notify();
  await expect.poll(() => shown.length).toBe(4);
  // This tab is busy when the notification is tapped, so it can't answer the service worker.
  await elsewhere.evaluate(() => {
    const end = Date.now() + 2000;
    setTimeout(() => {
      while (Date.now() < end);
    });
  });
  const [worker] = page.context().serviceWorkers();
  await worker?.evaluate((options) => {
    const notification = { ...options, close() {} };
    const event = Object.assign(new Event("notificationclick"), {
      notification,
      // Browsers bring a page to the front only after a real tap, so the service worker's attempt fails here.
      waitUntil: (work: Promise<void>) => void work.catch(() => undefined),
    });
    dispatchEvent(event);
  }, shown[0]);
  await closeHelp(page);
  await waitForPage(page, "Sales Overview");
  await waitForPage(elsewhere, "Home");
});

test("the window of the identity service signs in only the tab that has opened it", async () => {
  const waiting = await built.newPage();
  await handOn(waiting).tap(waiting.getByRole("button", { name: "Settings" }));
  await waiting
    .getByRole("combobox")
    .last()
    .selectOption({ label: "Brindle & Rowe, single sign-on" });
  await handOn(waiting).tap(waiting.getByRole("button", { name: "Apply" }));
  const openWindow = async (page: Page) => {
    const opened = page.context().waitForEvent("page");
    await handOn(page).tap(page.getByRole("button", { name: "SSO Login" }));
    return opened;
  };
  await openWindow(waiting);

  const page = await waiting.context().newPage();
  await page.goto(built.address);
  const service = await openWindow(page);
  await service.getByLabel("User name").fill("demo");
  await service.getByLabel("Password").fill("demo");
  await service.getByRole("button", { name: "Sign in" }).click();
  await closeHelp(page);
  await waitForPage(page, "Home");
  expect(await waiting.getByRole("alertdialog").count()).toBe(0);
});
