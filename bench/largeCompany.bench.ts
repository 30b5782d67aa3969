import type { Page } from "playwright";
import { serveBuiltClient } from "../tests/builtClient.ts";
import { checkBusyTimes, type Round } from "./busyTimes.ts";
import { openHome } from "./openHome.ts";

const NOTIFICATIONS = 3000;
const WIDGETS = 300;
const LANDSCAPE = { width: 1024, height: 768 };
const PORTRAIT = { width: 768, height: 1024 };

const MANAGERS_DAY = "5a3e0000-0000-4000-a000-000000000002";

/** The ids of the charts and grids on the dashboard `MANAGERS_DAY`. */
const CHART_AND_GRID_IDS = [6, 8, 9, 10];

interface Widget {
  readonly id: number;
}

/** Measures pages with as many notifications and widgets as large companies have. */
export async function run(print: (line: string) => void): Promise<void> {
  const client = await serveBuiltClient();
  const openPage = async () => {
    const page = await client.newPage({ viewport: LANDSCAPE });
    await signIn(page);
    return page;
  };
  const isQuick = await checkBusyTimes(openPage, measureSteps, print);
  await client.close();
  if (!isQuick) throw new Error("The page is busy for too long.");
}

async function measureSteps({ page, measure }: Round): Promise<void> {
  const openRoute = (hash: string) =>
    page.evaluate((to) => {
      location.hash = to;
    }, hash);
  await measure(`open ${NOTIFICATIONS} notifications`, 58_000, async () => {
    await openRoute("#alerts");
    await page.locator(".alertListItem").first().waitFor();
    await waitForDrawing(page);
  });
  await measure("show the unread alone, then all", 40_000, async () => {
    await page.getByTitle("Unread", { exact: true }).click();
    await waitForDrawing(page);
    await page.getByText("All", { exact: true }).click();
    await waitForDrawing(page);
  });
  await measure(`open ${WIDGETS} widgets`, 170_000, async () => {
    await openRoute(`#dashboards/${MANAGERS_DAY}`);
    await page.locator(".orvane-chart svg").first().waitFor();
    await waitForDrawing(page);
  });
  await measure("turn the tablet", 80_000, async () => {
    await page.setViewportSize(PORTRAIT);
    await waitForDrawing(page);
    await page.setViewportSize(LANDSCAPE);
    await waitForDrawing(page);
  });
  await measure("open the filters", 35_000, async () => {
    await page.locator('[data-item-id="filterButton"]').click();
    await page.locator('[data-item-id="filtersbar"]').waitFor();
    await waitForDrawing(page);
  });
}

async function signIn(page: Page): Promise<void> {
  await page.route("**/mobile.ashx", async (route) => {
    const fields = new URLSearchParams(route.request().postData() ?? "");
    if (fields.get("resource") !== "dashboard") return route.fallback();
    const isOpening = fields.get("action") === "open";
    if (!isOpening) fields.set("widgetIds", JSON.stringify(CHART_AND_GRID_IDS));
    const answer = await (await route.fetch({ postData: fields.toString() })).json();
    return route.fulfill({
      json: { ...answer, widgets: repeatWidgets(answer.widgets, isOpening) },
    });
  });
  await page.route("**/notifications/searches/histories/*", (route) =>
    route.fulfill({ json: makeNotifications() }),
  );
  await openHome(page);
}

/** Repeats the dashboard's charts and grids until there are `WIDGETS` of them, in two columns. */
function repeatWidgets(widgets: readonly Widget[], hasLayout: boolean): readonly object[] {
  return Array.from({ length: WIDGETS }, (_, index) => {
    const widget = widgets.find(
      ({ id }) => id === CHART_AND_GRID_IDS[index % CHART_AND_GRID_IDS.length],
    );
    const position = { x: (index % 2) * 4, y: Math.floor(index / 2) * 5 };
    const layoutConfig = ["mobile", "tablet", "desktop"].map((breakpointName) => {
      return { breakpointName, position, size: { width: 4, height: 5 } };
    });
    return { ...widget, id: index + 1, ...(hasLayout && { properties: { layoutConfig } }) };
  });
}

function makeNotifications(): readonly object[] {
  return Array.from({ length: NOTIFICATIONS }, (_, index) => ({
    id: String(index),
    subjectText: `Sales of Store ${index % 40}`,
    message: "Sales are 12 % below plan.",
    sentOn: new Date(Date.now() - index * 10_000_000).toISOString(),
    isRead: index % 3 === 0,
  }));
}

/** Waits two seconds, so that the page has finished drawing. */
async function waitForDrawing(page: Page): Promise<void> {
  await page.waitForTimeout(2000);
}
