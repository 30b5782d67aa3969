import type { Page } from "playwright";
import { buildClient } from "../tests/builtClient.ts";
import { tasksDuring } from "./mainThread.ts";
import { median } from "./median.ts";

const ROUNDS = 3;
const SLOWED = 4;
const NOTIFICATIONS = 3000;
const WIDGETS = 300;
/** A page that reacts later seems to hang. */
const LONGEST_MS = 1000;
const SIZE = { width: 1024, height: 768 };
const TURNED = { width: 768, height: 1024 };

const MANAGERS_DAY = "5a3e0000-0000-4000-a000-000000000002";

/** Its charts and grids. */
const DRAWN = [6, 8, 9, 10];

interface Widget {
  readonly id: number;
}

/** What large companies have many of, on a slow tablet. */
export async function run(print: (line: string) => void): Promise<void> {
  const client = await buildClient();
  const longest = new Map<string, number[]>();
  for (let round = 0; round < ROUNDS; round++) {
    const page = await client.newPage({ viewport: SIZE });
    await signIn(page);
    const session = await page.context().newCDPSession(page);
    await session.send("Emulation.setCPUThrottlingRate", { rate: SLOWED });
    for (const [name, act] of Object.entries(steps(page))) {
      const tasks = await tasksDuring(session, act);
      longest.set(name, [...(longest.get(name) ?? []), Math.max(...tasks)]);
    }
    await page.context().close();
  }
  await client.close();
  print(`longest task, CPU slowed ${SLOWED} times (aim: at most ${LONGEST_MS} ms)`);
  for (const [name, times] of longest) print(`${name}: ${median(times).toFixed(0)} ms`);
  const slowest = Math.max(...[...longest.values()].map(median));
  if (slowest > LONGEST_MS) throw new Error("The page hangs.");
}

function steps(page: Page): { readonly [name: string]: () => Promise<void> } {
  const go = (hash: string) =>
    page.evaluate((to) => {
      location.hash = to;
    }, hash);
  return {
    [`open ${NOTIFICATIONS} notifications`]: async () => {
      await go("#alerts");
      await page.locator(".alertListItem").first().waitFor();
      await rest(page);
    },
    "show the unread alone, then all": async () => {
      await page.getByTitle("Unread", { exact: true }).click();
      await rest(page);
      await page.getByText("All", { exact: true }).click();
      await rest(page);
    },
    [`open ${WIDGETS} widgets`]: async () => {
      await go(`#dashboards/${MANAGERS_DAY}`);
      await page.locator(".orvane-chart svg").first().waitFor();
      await rest(page);
    },
    "turn the tablet": async () => {
      await page.setViewportSize(TURNED);
      await rest(page);
      await page.setViewportSize(SIZE);
      await rest(page);
    },
    "open the filters": async () => {
      await page.locator('[data-item-id="filterButton"]').click();
      await page.locator('[data-item-id="filtersbar"]').waitFor();
      await rest(page);
    },
  };
}

async function signIn(page: Page): Promise<void> {
  await page.route("**/mobile.ashx", async (route) => {
    const fields = new URLSearchParams(route.request().postData() ?? "");
    if (fields.get("resource") !== "dashboard") return route.fallback();
    const isOpening = fields.get("action") === "open";
    if (!isOpening) fields.set("widgetIds", JSON.stringify(DRAWN));
    const answer = await (await route.fetch({ postData: fields.toString() })).json();
    return route.fulfill({ json: { ...answer, widgets: repeat(answer.widgets, isOpening) } });
  });
  await page.route("**/notifications/searches/histories/*", (route) =>
    route.fulfill({ json: makeNotifications() }),
  );
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await page.getByRole("textbox", { name: "Username" }).fill("demo");
  await page.getByRole("textbox", { name: "Password" }).fill("demo");
  await page.keyboard.press("Enter");
  await page.locator('[data-item-id="homeTab"]').waitFor();
}

/** The charts and grids of the dashboard again and again, two beside each other. */
function repeat(widgets: readonly Widget[], isPlaced: boolean): readonly object[] {
  return Array.from({ length: WIDGETS }, (_, index) => {
    const widget = widgets.find(({ id }) => id === DRAWN[index % DRAWN.length]);
    const position = { x: (index % 2) * 4, y: Math.floor(index / 2) * 5 };
    const layoutConfig = ["mobile", "tablet", "desktop"].map((breakpointName) => {
      return { breakpointName, position, size: { width: 4, height: 5 } };
    });
    return { ...widget, id: index + 1, ...(isPlaced && { properties: { layoutConfig } }) };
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

/** Two seconds in which nothing more is drawn. */
async function rest(page: Page): Promise<void> {
  await page.waitForTimeout(2000);
}
