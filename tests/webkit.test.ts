import { describe, type TestContext, test } from "vitest";
import { serveBuiltClient } from "./builtClient.ts";
import { ensureWebKit, type Size, startWebKit, type WebKitPage } from "./webkit.ts";

const TIMEOUT_MS = 180_000;
const TAB = "\uE004";
const ESCAPE = "\uE00C";
const ENTER = "\uE007";
const DOWN = "\uE015";

async function openInWebKit(path: string, size: Size, { onTestFinished }: TestContext) {
  const built = await serveBuiltClient();
  onTestFinished(built.close);
  const page = await startWebKit(size);
  onTestFinished(page.close);
  await page.goto(`${built.address}${path}`);
  return { ...built, page };
}

/** Clicks on these buttons and labels, one after the other. Each click must make the next one visible. */
async function clickAll(page: WebKitPage, ...names: readonly string[]): Promise<void> {
  for (const name of names) await page.click("button, label", name);
}

const readText = (page: WebKitPage, selector: string) =>
  page.evaluate((selectors) => document.querySelector(selectors)?.textContent, selector);

/** These tests can run at the same time, because each has its own server. */
describe.skipIf(!ensureWebKit()).concurrent("Safari's engine", { timeout: TIMEOUT_MS }, () => {
  test("an analyst sorts a grid, selects an image, and edits a text", async (context) => {
    const { expect } = context;
    const { address, page } = await openInWebKit(
      "server/viewer/",
      { width: 1366, height: 768 },
      context,
    );
    await clickAll(page, "Sign in");
    await page.waitUntilVisible("[role=rowheader]", "Dining Table Alder");
    await page.click("[role=columnheader][title=Units]");
    await expect.poll(() => readText(page, "[role=rowheader]")).toBe("Side Table");

    // The header of a date range. The button for its menu is only visible under the pointer.
    await clickAll(page, "Edit");
    await page.click(".is-group:has(> button)");
    await page.click(".is-group > button");
    await clickAll(page, "Customize Header");
    // The dialog can't be used until it has loaded.
    await page.waitUntilVisible("label", "Auto");
    const isRadioFramed = () =>
      page.evaluate(() => {
        const { activeElement } = document;
        const isRadio = activeElement?.matches("[type=radio]");
        return isRadio ? activeElement?.matches(":focus-visible") : null;
      });
    await expect.poll(isRadioFramed).toBe(false);
    await clickAll(page, "Cancel");
    // On its way, the pointer moves the focus through the menu. This must not look as if the user had pressed
    // keys.
    await page.click("[role=columnheader][title=Units] > button");
    await clickAll(page, "Decimal Places", "Cancel");
    const isCursorShown = () => page.evaluate(() => document.querySelector("[data-keys]") !== null);
    expect(await isCursorShown()).toBe(false);

    await clickAll(page, "Image Manager");
    await page.waitUntilVisible("button", "returns.svg1 kB");
    const padding = await page.evaluate(() => {
      const field = document.querySelector(".search-box-field");
      return field && getComputedStyle(field).paddingInline;
    });
    expect(padding).toBe("10px");
    await clickAll(page, "returns.svg1 kB", "OK");
    await expect.poll(() => readText(page, ".viewer-messages")).toContain("returns.svg");

    const day = await page.evaluate(async () => {
      const dashboards = await (await fetch("api/dashboards")).json();
      return dashboards.find(({ name }: { name: string }) => name === "Store Manager's Day").id;
    });
    await page.goto(`${address}server/viewer/?dashboard=${day}`);
    await page.click(".viewer-widget h2", "Opening Hours");
    await clickAll(page, "Edit Content");
    await page.click("[contenteditable]");
    await page.type(" Come early.");
    await expect.poll(() => readText(page, "[contenteditable]")).toMatch(/18 h\. Come early\.$/);
    await clickAll(page, "OK");
  });

  test("a planner types figures one after the other, without waiting for the server", async (context) => {
    const { expect } = context;
    const size = { width: 1366, height: 768 };
    const { address, page } = await openInWebKit("server/viewer/", size, context);
    await clickAll(page, "Sign in");
    await page.waitUntilVisible("[role=rowheader]", "Dining Table Alder");
    await page.evaluate(async () => {
      const list: readonly { id: number; name: string }[] = await (
        await fetch("api/dashboards")
      ).json();
      location.search = `?dashboard=${list.find(({ name }) => name === "Grids on Large Screens")?.id}`;
    });
    await page.click("[role=rowheader]", "Germany South");
    const setDelay = (match: string, ms: number) =>
      fetch(`${address}server/__test/delay`, {
        method: "POST",
        headers: { "content-type": "application/json" },
        body: JSON.stringify({ match, ms }),
      });
    await setDelay("viewer/DataHandler.ashx", 2000);
    await setDelay("viewer/api/userdefineddata/updatedata", 1500);
    const grid = "[aria-label='Regions with a Forecast']";
    await page.click(`${grid} .open-control`);
    await page.click(`${grid} [data-pane=middle-rows] .grid-row:nth-child(2) > :last-child`);
    // While the figures are typed, the row "Benelux" expands. The third figure is cancelled with Escape.
    const ends = [ENTER, ENTER, ESCAPE, ENTER, ENTER];
    for (const [index, end] of ends.entries()) await page.type(`${index + 1}50${end}${DOWN}`);
    const readFigures = () =>
      page.evaluate((selector) => {
        const listRows = (side: string) => {
          const rows = document.querySelectorAll<HTMLElement>(
            `${selector} [data-pane=${side}-rows] .grid-row`,
          );
          return [...rows].map(
            (row) => [row.style.top, row.lastElementChild?.textContent] as const,
          );
        };
        const names = new Map(listRows("left"));
        return Object.fromEntries(
          listRows("middle").flatMap(([top, figure]) => (figure ? [[names.get(top), figure]] : [])),
        );
      }, grid);
    await expect.poll(readFigures).toEqual({
      "Germany South": "150",
      "Germany North": "250",
      Iberia: "450",
      Ireland: "550",
    });
  });

  test("a buyer filters, shares, comments and saves a dashboard, and opens it without a connection", async (context) => {
    const { expect } = context;
    const { address, page, stopServer } = await openInWebKit(
      "",
      { width: 390, height: 844 },
      context,
    );
    await page.evaluate(() => void Reflect.set(globalThis, "disableHelpAutoLaunch", true));
    await page.click("[data-item-id=username]");
    await page.type("demo");
    await page.click("[data-item-id=password]");
    await page.type("demo");
    await clickAll(page, "Login", "Sales Overview");
    await page.waitUntilVisible(".orvane-chart svg");

    const isFocusShown = () =>
      page.evaluate(() => document.activeElement?.matches(":focus-visible"));
    await clickAll(page, "Region");
    await page.waitUntilVisible("button", "Group By");
    await expect.poll(isFocusShown).toBe(false);
    await page.type(ESCAPE);

    await clickAll(page, "Menu: Dashboard");
    await page.waitUntilVisible("button", "Filters");
    await expect.poll(isFocusShown).toBe(false);
    await page.type(TAB);
    await expect.poll(isFocusShown).toBe(true);
    await clickAll(page, "Filters", "DepartmentAll", "Garden", "Done", "Apply");
    await page.waitUntilVisible("h1", "Sales OverviewDepartment: Garden");

    await clickAll(page, "Menu: Dashboard", "Share", "Copy Link");
    await page.waitUntilVisible("[popover]", "Successfully copied link to clipboard");

    await clickAll(page, "Menu: Dashboard", "Knowledge Manager", "Add: Comments (2)");
    // The dialog opens over another one, and its field has the focus.
    await page.waitUntilVisible("textarea");
    await page.type("Well done");
    await clickAll(page, "Save");
    await page.waitUntilVisible(".knowledge-comment", "Well done");
    await clickAll(page, "Done");

    await clickAll(page, "Menu: Dashboard", "Save As", "Offline", "New Folder");
    await page.type("Cellar");
    await clickAll(page, "OK", "Save");
    await page.waitUntilVisible("[popover]", "Saved in Cellar");
    const hasWorker = () => page.evaluate(() => navigator.serviceWorker.controller !== null);
    await expect.poll(hasWorker).toBe(true);

    await stopServer();
    await page.goto(address);
    await page.click("[data-item-id=offlineButton]");
    await clickAll(page, "Cellar");
    await page.click("[data-item-id=offlineDashboardsGridId] button");
    await page.waitUntilVisible(".orvane-chart svg");
  });
});
