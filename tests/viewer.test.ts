import type { BrowserContextOptions, Locator, Page } from "playwright";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { type BuiltClient, serveBuiltClient } from "./builtClient.ts";
import { handOn } from "./handOn.ts";

const LARGE = { viewport: { width: 1440, height: 900 } };
const TABLET = { viewport: { width: 1024, height: 768 }, hasTouch: true, isMobile: true };
/**
 * A laptop with a mouse and a touch screen. These are Chromium's own numbers: 2 means "can hover", 4 a mouse,
 * and 6 a mouse and a finger.
 */
const MOUSE_AND_TOUCH =
  "--blink-settings=primaryHoverType=2,availableHoverTypes=2,primaryPointerType=4,availablePointerTypes=6";
let built: BuiltClient;

beforeAll(async () => {
  built = await serveBuiltClient();
});
afterAll(() => built?.close());

/** With the strict data set, the sample viewer also gives its views less information, and later. */
const DATA_SETS = ["Brindle & Rowe", "Brindle & Rowe, strict server"];

async function openViewer(
  dataSet = "",
  device: BrowserContextOptions = LARGE,
  client = built,
): Promise<Page> {
  const page = await client.newPage(device);
  await page.goto(`${client.address}server/viewer/`);
  if (dataSet) await page.getByLabel("Data set").selectOption(dataSet);
  await handOn(page).click(page.getByRole("button", { name: "Sign in" }));
  await page.getByRole("heading", { name: "Best-Selling Products" }).waitFor();
  return page;
}

test.each(DATA_SETS)(
  "an analyst drills into a member, and filters the whole dashboard: %s",
  async (dataSet) => {
    const page = await openViewer(dataSet);
    const hand = handOn(page);
    const errors: string[] = [];
    page.on("pageerror", (error) => errors.push(String(error)));
    const chart = page.locator(".viewer-widget", { hasText: "Sales and Plan by Region" });
    const plot = chart.getByRole("img");
    await expect.poll(() => plot.textContent()).toContain("Benelux");
    await plot.click({ position: { x: 60, y: 120 } });
    await hand.click(chart.getByRole("button", { name: "Into Benelux" }));
    await expect.poll(() => plot.textContent()).toContain("Antwerp");
    await hand.click(chart.getByRole("button", { name: "Up" }));
    await expect.poll(() => plot.textContent()).toContain("Benelux");

    await hand.click(page.getByRole("button", { name: "Dashboard Filters" }));
    await hand.click(page.getByRole("button", { name: "Department All" }));
    await hand.click(page.getByRole("checkbox", { name: "Garden", exact: true }));
    await hand.click(page.getByRole("button", { name: "OK", exact: true }));
    await hand.click(page.getByRole("button", { name: "Apply" }));
    await page.getByRole("rowheader", { name: "Sun Lounger" }).waitFor();
    await expect.poll(() => page.getByRole("rowheader", { name: "Desk Compact" }).count()).toBe(0);
    await page.locator(".viewer-bar", { hasText: "Department: Garden" }).waitFor();
    expect(errors).toEqual([]);
  },
);

test("on a tablet, a column that was added at the end of a grid can be removed again", async () => {
  const page = await openViewer("", TABLET);
  const hand = handOn(page);
  await hand.tap(page.getByRole("button", { name: "Edit", exact: true }));
  const menuOf = (column: string) => page.locator(`[data-header-id=${column}] .group-menu-icon`);
  await hand.tap(menuOf("this_5").first());
  await hand.tap(page.getByRole("menuitem", { name: "2nd By Sparkline" }));
  await menuOf("trend_this_5").scrollIntoViewIfNeeded();
  await hand.tap(menuOf("trend_this_5"));
  await hand.tap(page.getByRole("menuitem", { name: "Remove" }));
  await expect.poll(() => menuOf("trend_this_5").count()).toBe(0);
});

test("on a laptop with a mouse and a touch screen, a finger can resize a widget at its corner", async () => {
  const laptop = await serveBuiltClient({ args: [MOUSE_AND_TOUCH] });
  onTestFinished(laptop.close);
  const page = await openViewer("", { ...LARGE, hasTouch: false }, laptop);
  const hand = handOn(page);
  await hand.tap(page.getByRole("button", { name: "Edit", exact: true }));
  const widget = page.locator(".embedded-grid-item").first();
  const findWidth = async () => (await widget.boundingBox())?.width ?? 0;
  const { width = 0, height = 0 } = (await widget.boundingBox()) ?? {};
  const way = [50, 100, 150].map((far) => [width - 12 + far, height - 12] as const);
  await hand.fingerOn(widget).drag([width - 12, height - 12], ...way);
  await expect.poll(findWidth).toBeGreaterThan(width);
});

test("if the browser blocks cookies, the sign-in page says so", async () => {
  const page = await built.newPage(LARGE);
  // This is how Chromium blocks cookies: `document.cookie` stays empty, but `navigator.cookieEnabled` is
  // true.
  await page.addInitScript(() => {
    Object.defineProperty(Document.prototype, "cookie", { get: () => "", set: () => {} });
  });
  await page.goto(`${built.address}server/viewer/`);
  const reason = page.getByRole("alert").filter({ hasText: "Your browser blocks cookies" });
  await reason.waitFor();
});

test("dashboards show all of their widgets, even if the code of the views loads late", async () => {
  const viewer = await openViewer();
  const list = await (
    await viewer.request.get(new URL("api/dashboards", viewer.url()).href)
  ).json();
  const showLate = async (dashboardName: string) => {
    const { id } = list.find(({ name }: { name: string }) => name === dashboardName);
    const page = await viewer.context().newPage();
    let delayMs = 0;
    await page.route("**/embedded/parts/*.js", async (route) => {
      await page.waitForTimeout(delayMs);
      await route.continue();
    });
    for (delayMs of [0, 50]) {
      await page.goto(new URL(`?dashboard=${id}`, viewer.url()).href);
      // The dashboard is a view that contains widgets, and the widgets contain other views.
      await page.locator(".viewer-widget .embedded-view > *").first().waitFor();
      await expect.poll(() => page.locator(".embedded-part").count()).toBe(0);
    }
  };
  await Promise.all(["Returns Desk", "Store Manager's Day", "Grids in Tabs"].map(showLate));
});

test.each(DATA_SETS)(
  "a dashboard imports a widget and the appearance of another one: %s",
  async (dataSet) => {
    const page = await openViewer(dataSet);
    const hand = handOn(page);
    await hand.click(page.getByRole("button", { name: "Import from Dashboard" }));
    // Select the dashboard before the view has loaded.
    const dialog = page.getByRole("dialog", { name: "Import from Dashboard" });
    await dialog.locator("select").selectOption("Peak Season (Published)");
    await hand.click(page.getByRole("button", { name: "Where It Sells" }));
    // Enter starts the search, but must not import anything yet.
    await hand.fill(dialog.getByRole("searchbox"), "peak");
    await hand.press("Enter");
    await hand.click(page.getByRole("checkbox", { name: "Appearance" }));
    await hand.click(page.getByRole("button", { name: "Import", exact: true }));
    await page.getByRole("heading", { name: "Every Hour Counts until New Year" }).waitFor();
    const tab = page.getByRole("tab", { name: "Products" });
    await expect.poll(() => tab.evaluate((element) => element.checkVisibility())).toBe(true);
    const readBackground = () =>
      page.locator(".viewer-dashboard").evaluate((element) => {
        const { backgroundColor, backgroundImage } = getComputedStyle(element);
        return backgroundColor + backgroundImage;
      });
    expect(await readBackground()).toMatch(/^rgb\(232, 238, 244\)url\(.*paper\.svg/);
  },
);

test("the error of a failed import is visible, even if many widgets are selected", async () => {
  const page = await openViewer();
  await page.getByRole("button", { name: "Import from Dashboard" }).click();
  await page.getByRole("checkbox", { name: "Select All" }).check();
  await page.route("**/api/importfromdashboard", (route) => route.abort());
  await page.getByRole("button", { name: "Import", exact: true }).click();
  const isInSight = (element: Element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  };
  expect(await page.getByRole("alert").evaluate(isInSight)).toBe(true);
});

test("a list of filters that failed to load can be loaded again, and shows the applied filter", async () => {
  const page = await openViewer();
  const hand = handOn(page);
  const openSaved = () =>
    hand.click(page.getByRole("button", { name: "Saved Dynamic Filters", exact: true }));
  await page.route("**/api/filters/dynamic", (route) => route.abort(), { times: 1 });
  await openSaved();
  await hand.click(page.getByRole("button", { name: "Try Again" }));
  const saved = page.getByRole("radio", { name: "Stores behind plan" });
  await hand.click(saved);
  await hand.click(page.getByRole("button", { name: "Apply" }));
  await page.locator(".viewer-bar", { hasText: "Store: Stores behind plan" }).waitFor();
  await openSaved();
  await expect.poll(() => saved.isChecked()).toBe(true);

  await hand.click(page.getByRole("button", { name: "Edit …" }));
  await hand.click(page.getByRole("button", { name: "Add rule" }).first());
  await hand.fill(page.getByRole("textbox", { name: "Value" }).last(), "9000000");
  // The dashboard uses this filter, so the changed filter must be applied again.
  const applied = page.waitForRequest("**/api/filters/apply");
  await hand.click(page.getByRole("button", { name: "Save", exact: true }));
  await applied;
});

test("members that the user selects replace a dynamic filter", async () => {
  const page = await openViewer();
  const hand = handOn(page);
  const press = (name: string) => hand.click(page.getByRole("button", { name, exact: true }));
  await press("Saved Dynamic Filters");
  await hand.click(page.getByRole("radio", { name: "Stores behind plan" }));
  await press("Apply");
  await page.locator(".viewer-bar", { hasText: "Store: Stores behind plan" }).waitFor();
  await press("Dashboard Filters");
  await hand.click(page.getByRole("button", { name: "Store Stores behind plan" }));
  await hand.click(page.getByRole("button", { name: "Clear selection" }));
  await hand.click(page.getByRole("checkbox", { name: "Dublin" }));
  await press("OK");
  await press("Apply");
  await page.locator(".viewer-bar", { hasText: "Store: Dublin" }).waitFor();
});

test("the user's own dates for a dynamic filter start with days that have figures, even years later", async () => {
  const page = await openViewer();
  const hand = handOn(page);
  await page.clock.setFixedTime(new Date("2030-01-02T12:00:00"));
  const filter = page.getByRole("dialog", { name: "Dynamic Filter" });
  const applyIn = (dialog: Locator) => hand.click(dialog.getByRole("button", { name: "Apply" }));
  await hand.click(page.getByRole("button", { name: "Dynamic Filter", exact: true }));
  await hand.click(filter.getByRole("button", { name: "Advanced Options" }));
  await filter.getByRole("combobox", { name: "Date Range" }).press("ArrowDown");
  await hand.click(page.getByRole("option", { name: "Specific Date Range" }));
  await applyIn(page.getByRole("dialog", { name: "Date Range" }));
  await applyIn(filter);
  await page.locator(".viewer-bar", { hasText: "Store:" }).waitFor();
});

test("the views and the page around them don't change each other's styles", async () => {
  const page = await openViewer();
  await page.locator(".grid-container").waitFor();
  const colorsOf = () =>
    page.evaluate(() => {
      const make = (parent: Element | null, className = "") => {
        const button = document.createElement("button");
        button.className = className;
        parent?.append(button);
        const { color, backgroundColor, borderRadius } = getComputedStyle(button);
        button.remove();
        return { color, backgroundColor, borderRadius };
      };
      // The widget belongs to the page, although it is inside a view.
      return {
        page: make(document.body, "button"),
        view: make(document.querySelector(".grid-container")),
        widget: make(document.querySelector(".viewer-widget"), "button"),
      };
    });
  const before = await colorsOf();
  await page.addStyleTag({
    content: "div { color: red } button { color: red; background: red; border-radius: 9px }",
  });
  const after = await colorsOf();
  expect(after.view).toEqual(before.view);
  const own = { color: "rgb(255, 0, 0)", backgroundColor: "rgb(255, 0, 0)", borderRadius: "9px" };
  expect(after.page).toEqual(own);
  expect(after.widget).toEqual(own);
});

/**
 * Styles of a page for all elements, for class names that the views also use, and for properties that are
 * inherited.
 */
const PAGE_STYLES = `
  html { font-size: 62.5% }
  :root { --icon-size: 60px; --color-text: red; --button-height: 70px }
  body { font: italic 700 19px/2 serif; letter-spacing: 2px; text-transform: uppercase; text-align: end; cursor: wait }
  svg { width: 50px; fill: red; stroke: lime; stroke-width: 6 }
  path { fill: orange }
  #page *, #page .spacer, #page .button, #page .label, #page .grid-row, #page .grid-cell {
    display: block; margin: 3px; padding: 9px; border: 2px solid red; background: pink; color: navy;
    font: 20px serif; letter-spacing: 4px; opacity: 0.5;
    word-spacing: 5px; text-indent: 6px; text-shadow: 0 0 2px red; transition: all 60s;
  }
  #page button::before, #page span::after { content: "*" }
  #page ::placeholder { color: red }
`;

test.each([
  { shown: "a grid", text: "Sun Lounger" },
  { shown: "an open list", tool: "Dynamic Filter", text: "Accumulate By", list: "Accumulate By" },
  { shown: "images and icons", tool: "Image Manager", text: "Add Image" },
  { shown: "checkboxes", tool: "Import from Dashboard", text: "Appearance" },
])(
  "a view fills its element, and no style of the page changes it: $shown",
  async ({ tool, text, list }) => {
    const page = await openViewer();
    if (tool) await handOn(page).click(page.getByRole("button", { name: tool, exact: true }));
    const view = page.locator(".embedded-view:not(:has(.embedded-hosted))", { hasText: text });
    // Removes the rest of the page. Otherwise, the style sheet would also move what is around the view.
    await view.evaluate(({ parentElement: place }) => {
      if (!place) return;
      document.body.id = "page";
      document.body.replaceChildren(place);
      const rules =
        "all: initial; position: fixed; inset: 50px auto auto 70px; width: 900px; height: 600px;";
      place.style.cssText = rules.replaceAll(";", " !important;");
    });
    const box = { x: 70, y: 50, width: 900, height: 600 };
    expect(await view.boundingBox()).toEqual(box);
    if (list) {
      await page.getByRole("combobox", { name: list }).press("ArrowDown");
      await page.getByRole("option").first().waitFor();
    }
    // Returns a screenshot as soon as nothing changes any more. Images may still be loading, and transitions
    // may be running.
    const draw = async (): Promise<Buffer> => {
      const drawn = await page.screenshot({ clip: box });
      await page.waitForTimeout(500);
      return drawn.equals(await page.screenshot({ clip: box })) ? drawn : draw();
    };
    const before = await draw();
    await page.addStyleTag({ content: PAGE_STYLES });
    await expect.poll(async () => (await draw()).equals(before)).toBe(true);
  },
);

test("text fields in the page's own widgets keep the page's styles, also in nested views", async () => {
  const page = await openViewer();
  const colours = await page.evaluate(() => {
    const sheet = document.createElement("style");
    sheet.textContent = "input { color: red }";
    document.head.append(sheet);
    let around: Element = document.body;
    // From outside to inside: a grid of widgets, a group of tabs, another grid, and a widget in it.
    return ["embedded-view", "embedded-hosted", "embedded-view", "embedded-hosted"].map((name) => {
      const place = document.createElement("div");
      place.className = name;
      place.innerHTML = "<div><input></div>";
      around.append(place);
      around = place.firstElementChild as Element;
      return getComputedStyle(around.firstElementChild as Element).color;
    });
  });
  const [ofPage, ofViews] = ["rgb(255, 0, 0)", expect.not.stringContaining("rgb(255, 0, 0)")];
  expect(colours).toEqual([ofViews, ofPage, ofViews, ofPage]);
});
