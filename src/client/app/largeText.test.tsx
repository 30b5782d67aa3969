import { afterEach, beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { startClient } from "../../../tests/startClient.ts";
import { LoadMaskView } from "../../shared/ui/LoadMaskView.tsx";
import { MessageBox } from "../../shared/ui/MessageBox.tsx";
import { TextsProvider } from "../../shared/ui/TextsContext.tsx";
import type { App } from "./App.ts";
import AppView from "./AppView.tsx";
import { routeTo } from "./links/Links.ts";
import "../../shared/ui/design.css";
import "./client.css";

/**
 * Elements that may be cut off: they scroll, are cut off on purpose, or belong to the content of a dashboard.
 */
const FREE =
  ".information, .search-box, .layout-page, .map-box, .help-document, .unseen, svg, input";

/**
 * Returns texts that are cut off at the side, and elements that are wider than the screen or their container.
 */
function findCut(): string[] {
  const root = [...document.querySelectorAll("dialog:modal")].at(-1) ?? document.body;
  const elements = [...root.querySelectorAll<HTMLElement>("*")].filter(
    (element) => element.checkVisibility({ visibilityProperty: true }) && !element.closest(FREE),
  );
  const cut = elements.filter((element) => {
    const { clientHeight, clientWidth, scrollHeight, scrollWidth } = element;
    if (element.matches(".entry > button") && scrollHeight > clientHeight + 1) return true;
    return getComputedStyle(element).overflowX !== "visible" && scrollWidth > clientWidth + 1;
  });
  return cut.map(({ className, textContent }) => `${className}: ${textContent.slice(0, 60)}`);
}

async function show(width: number, height: number, textSize: string): Promise<App> {
  await page.viewport(width, height);
  document.documentElement.style.fontSize = textSize;
  const { app } = await startClient({ language: "german", isPhone: width < 1000 });
  app.home.help.closeTopic();
  await render(
    <TextsProvider texts={app.texts}>
      <div style={{ blockSize: height }}>
        <AppView app={app} />
      </div>
      <MessageBox messages={app.messages} />
      <LoadMaskView mask={app.mask} />
    </TextsProvider>,
  );
  return app;
}

async function open(app: App, name: string) {
  app.routes.go(name);
  await expect.poll(() => app.mask.isBlocking).toBe(false);
}

/** Opens the list of the copies on the device, in the mode in which the user selects some. */
async function chooseOffline(app: App) {
  const { current } = app.dashboards;
  if (!current) throw new Error("There is no open dashboard.");
  const place = app.offline.createFolderPicker(current);
  await place.addFolder("Filialen");
  await place.saveDashboard("Umsatzentwicklung der Filialen in Belgien und den Niederlanden");
  await open(app, "offline");
  const { copies } = app.offline;
  await expect.poll(() => copies.entries).toHaveLength(1);
  copies.setViewMode("list");
  copies.startSelecting("sync");
}

/** The order matters, because some screens depend on the previous one. */
const SCREENS: readonly [name: string, show: (app: App) => unknown][] = [
  ["home", (app) => open(app, "home")],
  [
    "menu",
    (app) => {
      app.pages.isMenuOpen = true;
    },
  ],
  ["folders", (app) => open(app, "dashboards")],
  ["settings", (app) => open(app, "settings")],
  ["notifications", (app) => open(app, "alerts")],
  ["question", (app) => void app.messages.confirmDiscard()],
  ["places", (app) => app.locations.openPanelForAllDashboards()],
  ["dashboard", (app) => open(app, routeTo({ path: "/Published/Sales+Overview" }))],
  [
    "saving",
    (app) => app.dashboards.current && app.catalogue.openSaveAsPanel(app.dashboards.current),
  ],
  ["offline", chooseOffline],
  ["dashboard again", (app) => open(app, routeTo({ path: "/Published/Sales+Overview" }))],
  ["filters", (app) => app.dashboards.current?.interaction.openFilterPanel()],
];

beforeEach(() => {
  document.documentElement.lang = "de";
  // Without animations, pages and panels are in their place at once.
  document.documentElement.style.setProperty("--calm", "0ms");
});

afterEach(() => {
  document.documentElement.removeAttribute("style");
  document.documentElement.lang = "en";
});

test.each([
  [320, 640, "100%"],
  [320, 640, "200%"],
  [390, 844, "200%"],
  [844, 390, "200%"],
  [1024, 768, "200%"],
])(
  "at %i × %i pixels with text at %s, nothing is cut off at the side",
  async (width, height, size) => {
    const app = await show(width, height, size);
    const found: Record<string, string[]> = {};
    for (const [name, show] of SCREENS) {
      app.pages.isMenuOpen = false;
      app.messages.closeBox();
      app.layers.closeAll();
      await show(app);
      app.home.help.closeTopic();
      await new Promise((resolve) => setTimeout(resolve, 50));
      found[name] = findCut();
    }
    expect(found).toEqual(Object.fromEntries(SCREENS.map(([name]) => [name, []])));

    // The filter panel is open now. Some filters must be visible without scrolling.
    const list = document.querySelector(".filter-panel .panel-content")?.getBoundingClientRect();
    const rows = [...document.querySelectorAll(".filter-panel .filter-row-name")];
    const seen = rows.filter((row) => row.getBoundingClientRect().bottom < (list?.bottom ?? 0));
    expect(seen.length).toBeGreaterThan(0);
  },
);

test("on a phone in landscape, an enlarged widget is completely visible above the ribbon", async () => {
  const app = await show(844, 390, "150%");
  await open(app, routeTo({ path: "/Published/Sales+Overview" }));
  const boxOf = (selector: string) =>
    document
      .querySelector(`.cell-filling ${selector}, .explorer-layout > ${selector}`)
      ?.getBoundingClientRect();
  await expect.poll(() => boxOf(".dashboard-links")?.bottom).toBeLessThanOrEqual(390);
  const [widget] = app.dashboards.current?.widgets ?? [];
  if (widget) await app.dashboards.exploreWidget(widget);
  await expect.poll(() => boxOf(".ribbon-panel")?.bottom).toBeLessThanOrEqual(390);
  expect(boxOf(".dashboard-links")?.bottom).toBeLessThanOrEqual(boxOf(".ribbon-panel")?.top ?? 0);
});

test("at a zoom of 400 %, lists in dialogs still have room for a whole row", async () => {
  const app = await show(320, 230, "100%");
  await open(app, routeTo({ path: "/Published/Sales+Overview" }));
  const { current } = app.dashboards;
  if (!current) throw new Error("There is no open dashboard.");
  /** Whether the whole row is visible after scrolling to it. */
  const isSeen = (selector: string) => {
    app.home.help.closeTopic();
    const row = document.querySelector(`dialog:modal ${selector}`);
    row?.scrollIntoView({ block: "nearest" });
    const { left = 0, top = 0, bottom = 0 } = row?.getBoundingClientRect() ?? {};
    const isHit = (y: number) => row?.contains(document.elementFromPoint(left + 20, y));
    return [top + 4, bottom - 4].every(isHit);
  };
  app.catalogue.openSaveAsPanel(current);
  await expect.poll(() => isSeen(".entry > button")).toBe(true);
  app.layers.closeAll();
  current.interaction.openFilterPanel();
  await expect.poll(() => isSeen(".filter-row-target")).toBe(true);
  document.querySelector<HTMLElement>(".filter-row-target")?.click();
  await expect.poll(() => isSeen(".long-list-row")).toBe(true);
});
