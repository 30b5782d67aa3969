import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Page, ViewportSize } from "playwright";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { type BuiltClient, serveBuiltClient } from "./builtClient.ts";
import { signIn } from "./signIn.ts";

const TABLET = { width: 1024, height: 768 };
const DEVICES = [
  ["tablet", TABLET],
  ["phone", { width: 390, height: 844 }],
] as const;
const axeScript = createRequire(import.meta.url).resolve("axe-core/axe.min.js");

let built: BuiltClient;
let page: Page;
let device: ViewportSize | undefined;
let theme: string | null = null;

beforeAll(async () => {
  built = await serveBuiltClient();
});
afterAll(() => built?.close());
afterEach(({ task }) => {
  // A failed test may leave something open over the page, so the next test gets a new page.
  if (task.result?.state === "fail") device = undefined;
});

/** Signs in on a device of this size, with this theme. Does nothing if the current page already has both. */
async function signInOn(viewport: ViewportSize, cssPath: string | null = null): Promise<void> {
  if (device === viewport && theme === cssPath) return;
  [device, theme] = [viewport, cssPath];
  await fetch(`${built.address}server/__test/changeDataSet`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ index: 0, styleSettings: { cssPath } }),
  });
  page = await built.newPage({ viewport });
  // Otherwise, the colours of elements that are fading in would be wrong.
  await page.emulateMedia({ reducedMotion: "reduce" });
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await page.getByRole("heading", { name: "Home" }).waitFor();
  await page.evaluate(readFileSync(axeScript, "utf8"));
}

const routeTo = (dashboard: string) =>
  `dashboards/${encodeURIComponent(JSON.stringify({ path: `/Published/${dashboard}` }))}`;

interface Screen {
  readonly route: string;
  /** A selector. The screen has loaded when this element is visible. */
  readonly loadedSelector: string;
  /** A selector. A click on this element opens something over the page. */
  readonly tappedSelector?: string;
}

const SCREENS: Readonly<Record<string, Screen>> = {
  home: { route: "home", loadedSelector: "[data-item-id=homeTab] h1" },
  menu: {
    route: "home",
    loadedSelector: ".main-menu",
    tappedSelector: "[data-item-id=mainMenuBtn]",
  },
  folder: { route: "dashboards", loadedSelector: "[data-item-id=dashboardList] button" },
  notifications: { route: "alerts", loadedSelector: "[data-item-id=alertHistoryCard] h2" },
  settings: { route: "settings", loadedSelector: "[data-item-id=settingsTab] select" },
  charts: { route: routeTo("Samples/Charts"), loadedSelector: ".orvane-chart svg" },
  grids: { route: routeTo("Samples/Grids"), loadedSelector: "[role=row][aria-owns]" },
  map: { route: routeTo("Samples/Map+of+the+Stores"), loadedSelector: ".map-button" },
  card: {
    route: routeTo("Sales+Overview"),
    loadedSelector: ".panel",
    tappedSelector: "[data-item-id=widgetMenuIcon]",
  },
  member: {
    route: routeTo("Samples/Grids"),
    loadedSelector: ".figures",
    tappedSelector: ".grid-cell.align-right",
  },
};

async function openScreen({ route, loadedSelector, tappedSelector }: Screen): Promise<void> {
  await page.evaluate((hash) => location.assign(hash), `#${route}`);
  if (tappedSelector) await page.locator(`${tappedSelector}:visible`).first().click();
  await page.locator(`${loadedSelector}:visible`).first().waitFor();
}

/** Returns the accessibility problems that axe finds on the page. By default, all rules are checked. */
function findViolations(rules?: string[]): Promise<readonly string[]> {
  return page.evaluate(async (runOnly) => {
    const { axe } = globalThis as unknown as { axe: typeof import("axe-core") };
    const { incomplete, violations } = await axe.run({
      resultTypes: ["incomplete", "violations"],
      // By default, axe doesn't check this rule.
      rules: { "target-size": { enabled: true } },
      ...(runOnly && { runOnly }),
    });
    // If text has the colour of its background, axe doesn't report a violation, because it may be hidden on
    // purpose. Here, that is only true for selects.
    const vanished = incomplete.flatMap(({ nodes }) =>
      nodes.filter(
        ({ any, html }) =>
          !html.startsWith("<select") && any.some(({ data }) => data?.messageKey === "equalRatio"),
      ),
    );
    if (vanished.length > 0) return vanished.map(({ html }) => `vanished: ${html}`);
    // Row headers are outside of their rows, which include them with `aria-owns`. Axe also takes them for
    // children of the grid, and wrongly reports that.
    const isOwned = ({ target }: { readonly target: readonly unknown[] }) => {
      const id = document.querySelector(String(target[0]))?.id;
      return Boolean(id && document.querySelector(`[aria-owns~="${CSS.escape(id)}"]`));
    };
    return violations
      .filter(({ impact }) => impact !== "minor")
      .flatMap(({ id, nodes }) =>
        nodes
          .filter(
            ({ any }) =>
              !any.some(({ relatedNodes: strays = [] }) => strays[0] && strays.every(isOwned)),
          )
          .map(({ html }) => `${id}: ${html}`),
      );
  }, rules);
}

/** Returns the charts and grids whose background isn't white. */
function findTintedContents(): Promise<readonly string[]> {
  return page.evaluate(() => {
    const backgroundOf = (element: Element | null): string => {
      const color = element ? getComputedStyle(element).backgroundColor : "none";
      return color === "rgba(0, 0, 0, 0)" ? backgroundOf(element?.parentElement ?? null) : color;
    };
    return [...document.querySelectorAll(".orvane-chart, [role=treegrid]")]
      .filter((element) => backgroundOf(element) !== "rgb(255, 255, 255)")
      .map(({ className }) => className);
  });
}

type Figure = `${string}: ${string} = ${string}`;

/**
 * Returns the figures of a grid with the headers that screen readers announce. Chromium finds the header of a
 * cell by counting the cells of its row.
 */
async function listAnnouncedFigures(title: string): Promise<readonly Figure[]> {
  const session = await page.context().newCDPSession(page);
  const { nodes } = await session.send("Accessibility.getFullAXTree");
  await session.detach();
  const byId = new Map(nodes.map((node) => [node.nodeId, node]));
  type Node = (typeof nodes)[number];
  const findIn = (node: Node | undefined, roles: RegExp): readonly Node[] =>
    (node?.childIds ?? []).flatMap((id) => {
      const child = byId.get(id);
      return child && roles.test(String(child.role?.value)) ? [child] : findIn(child, roles);
    });
  const grid = nodes.find(({ role, name }) => role?.value === "treegrid" && name?.value === title);
  const rows = findIn(grid, /^row$/).map((row) =>
    findIn(row, /^(gridcell|rowheader|columnheader)$/).map(({ name }) => String(name?.value)),
  );
  const [headers = [], ...others] = rows;
  return others.flatMap(([row, ...figures]) =>
    figures.map((figure, index): Figure => `${row}: ${headers[index + 1]} = ${figure}`),
  );
}

/** Returns the figures of a grid with the headers that are above and beside them on the screen. */
async function listVisibleFigures(title: string): Promise<readonly Figure[]> {
  const grid = page.getByRole("treegrid", { name: title });
  return grid.evaluate((element) => {
    const find = (role: string) =>
      [...element.querySelectorAll(`[role=${role}]`)].map((each) => {
        const { left, top, width } = each.getBoundingClientRect();
        return { place: `${left} ${width}`, top, name: each.ariaLabel ?? each.textContent ?? "" };
      });
    const [columns, rows] = [find("columnheader"), find("rowheader")];
    return find("gridcell").flatMap(({ place, top, name }): Figure[] => {
      const column = columns.find((header) => header.place === place);
      const row = rows.find((header) => header.top === top);
      return column && row && name ? [`${row.name}: ${column.name} = ${name}`] : [];
    });
  });
}

test.each([0, 300])(
  "screen readers announce the headers that are visible beside a figure, after scrolling by %i px",
  async (left) => {
    await signInOn(TABLET);
    await openScreen(SCREENS.grids as Screen);
    for (const title of ["Regions (Filters by Date)", "Regions (Swapped)", "Stores (Regular)"]) {
      const grid = page.getByRole("treegrid", { name: title });
      await grid.evaluate((element, to) => element.scrollTo(to, 0), left);
      // Until the grid has stopped scrolling, it still contains cells that are out of view.
      const findMisheard = async () => {
        const seen = await listVisibleFigures(title);
        const announced = new Set(await listAnnouncedFigures(title));
        return seen.length > 20 && seen.filter((figure) => !announced.has(figure));
      };
      await expect.poll(findMisheard).toEqual([]);
    }
  },
);

for (const [name, size] of DEVICES) {
  test.each(Object.entries(SCREENS))(
    `axe finds no accessibility problems on a ${name}: %s`,
    async (_, screen) => {
      await signInOn(size);
      await openScreen(screen);
      // Checked repeatedly, because grids set the order of their cells for screen readers only after they
      // have stopped changing.
      await expect.poll(() => findViolations()).toEqual([]);
      if (screen.tappedSelector) await page.keyboard.press("Escape");
    },
  );
  test.each(Object.entries(SCREENS))(
    `a dark theme keeps all texts on a ${name} readable, and figures on white: %s`,
    async (_, screen) => {
      await signInOn(size, "themes/midnight.css");
      await openScreen(screen);
      expect(await findViolations(["color-contrast"])).toEqual([]);
      expect(await findTintedContents()).toEqual([]);
      if (screen.tappedSelector) await page.keyboard.press("Escape");
    },
  );
}
