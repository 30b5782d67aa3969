import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type BuiltClient, serveBuiltClient } from "./builtClient.ts";
import { startForeignHost } from "./foreignHost.ts";
import { handOn } from "./handOn.ts";
import { holdBackFiles } from "./holdBackFiles.ts";
import { translate } from "./translate.ts";

const LARGE = { viewport: { width: 1200, height: 800 }, hasTouch: false };

let built: BuiltClient;
let host: Awaited<ReturnType<typeof startForeignHost>>;

beforeAll(async () => {
  built = await serveBuiltClient();
  host = await startForeignHost(built.address);
});
afterAll(async () => {
  host?.close();
  await built?.close();
});

/** Returns a browser page, the list of its errors, and the full address of `path`. */
async function openPage(path: string) {
  const page = await built.newPage(LARGE);
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(String(error)));
  return { page, errors, address: `${host.address}/${path}` };
}

async function openDialog(page: Page, header: string, item: string): Promise<void> {
  const menu = page.getByRole("button", { name: header, exact: true }).first();
  // The button is only visible under the pointer.
  await menu.hover();
  await handOn(page).click(menu);
  await handOn(page).click(page.getByRole("menuitem", { name: item }));
}

test.each([
  ["", "imports"],
  ["tag", "has a tag for"],
])(
  "the README's example page can sort a grid and use three dialogs, whatever its styles (/%s %s the views)",
  async (path) => {
    const { page, errors, address } = await openPage(path);
    const hand = handOn(page);
    await page.goto(address);

    const firstRow = page.getByRole("rowheader").first();
    await expect.poll(() => firstRow.textContent()).toContain("Dining Table Alder");
    await translate(page);
    const units = page.getByRole("columnheader", { name: "Units" }).first();
    await hand.click(units.getByText("Units"));
    await expect.poll(() => firstRow.textContent()).toContain("Side Table");

    const windows = page.locator("dialog");
    await openDialog(page, "Units", "Decimal Places");
    await hand.click(windows.getByRole("combobox"));
    await hand.click(windows.getByRole("option", { name: "2", exact: true }));
    await hand.click(windows.getByRole("button", { name: "OK" }));
    await page.getByText("1,259.21").waitFor();

    await openDialog(page, "Units", "Custom Sort");
    await hand.click(windows.getByRole("button", { name: /ascending/i }));
    await hand.click(windows.getByRole("button", { name: "Apply" }));
    await expect.poll(() => firstRow.textContent()).not.toContain("Side Table");

    await openDialog(page, "1 Jan 2026 - 20 Dec 2026", "Customize Header");
    await hand.click(windows.getByRole("radio", { name: "User Defined" }).first());
    await hand.fill(windows.getByRole("textbox").first(), "This year");
    await hand.click(windows.getByRole("button", { name: "OK" }));
    await page.getByRole("columnheader", { name: "This year" }).first().waitFor();

    await expect.poll(() => windows.count()).toBe(0);
    expect(errors).toEqual([]);
  },
);

/** Opens a page that uses the views before they have loaded. They load after a call of `release`. */
async function openEarly() {
  const { page, errors, address } = await openPage("early");
  const release = await holdBackFiles(page, "**/embedded/parts/*.js");
  await page.clock.install();
  await page.goto(address);
  await page.locator("[data-is-ready]").waitFor({ state: "attached" });
  const readShown = () =>
    page
      .locator("article", { has: page.locator(".embedded-view > :not(.embedded-part)") })
      .evaluateAll((windows) => windows.map(({ id }) => id).toSorted());
  return { page, errors, release, readShown };
}

test("a page can open all dialogs before the views have loaded, and again after that", async () => {
  const { page, errors, release, readShown } = await openEarly();
  await page.evaluate("openAll()");
  expect(await readShown()).toEqual([]);
  release();
  await page.waitForFunction("'DiagnosticsDialog' in EmbeddedViews.dialogs");
  const all = await page.evaluate(() => Object.keys(EmbeddedViews.dialogs).toSorted());
  await expect.poll(readShown).toEqual(all);

  await page.evaluate("closeAll()");
  await page.evaluate("openAll()");
  await expect.poll(readShown).toEqual(all);
  expect(errors).toEqual([]);
});

test("a page gets an error if the views don't load in time, but shows them if they load later", async () => {
  const { page, errors, release, readShown } = await openEarly();
  await page.evaluate("openAll()");
  await page.evaluate("orvane.GlobalEvents.fireEvent('dashboardimportchanged', 'another')");
  await page.clock.fastForward(30_000);
  await expect.poll(() => errors).toEqual([expect.stringContaining("haven't come")]);
  const read = page.waitForRequest("**/api/importfromdashboard/details/another");
  release();
  await read;
  await expect.poll(readShown).toContain("ImportFromDashboardDialog");
});

test("the chart engine works on a page that doesn't set its encoding", async () => {
  const { page, errors, address } = await openPage("empty");
  await page.goto(address);
  await page.addScriptTag({ url: `${built.address}charts.js` });
  await page.evaluate(`new orvaneCharts.Chart(document.body).draw({
    width: 300,
    height: 200,
    options: { xAxis: [{ categories: ["North"] }], series: [{ type: "column", data: [12] }] },
  })`);
  await page.getByText("North").waitFor();
  expect(errors).toEqual([]);
});
