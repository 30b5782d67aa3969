import { expect, onTestFinished, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { startClient } from "../../../../tests/startClient.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import type { App } from "../../app/App.ts";
import AppView from "../../app/AppView.tsx";
import { FilterPanel } from "../../filters/FilterPanel.ts";
import { MemberCard } from "../../interaction/member/MemberCard.ts";
import { GridLayout } from "./GridLayout.ts";
import { TabBar } from "./TabBar.tsx";
import type { Tab } from "./tabs.ts";
import "./tabs.css";
import "../../../shared/ui/design.css";

/** A sample dashboard that has different positions, tabs and widgets for each screen size. */
const PEAK_SEASON = "&dashboard=Peak Season";
const TARGETS = "&dashboard=Targets at a Glance";

/** Signs in, and opens a dashboard on a page of this size. Scroll bars take no room. */
async function show(width: number, height: number, dashboard = PEAK_SEASON) {
  await page.viewport(width, height);
  const style = document.createElement("style");
  style.textContent = "* { scrollbar-width: none !important; }";
  document.head.append(style);
  onTestFinished(() => style.remove());
  const started = await startClient();
  const { app, device } = started;
  device.pageWidth = width;
  app.home.help.closeTopic();
  // The user has already seen the help about dashboards, but not the help about pan mode.
  app.user.unexploredAreas = {};
  await render(
    <TextsProvider texts={app.texts}>
      <div style={{ position: "fixed", inset: 0 }}>
        <AppView app={app} />
      </div>
    </TextsProvider>,
  );
  await app.dashboards.showDashboard(dashboard, { addsHistoryEntry: true });
  const layout = app.dashboards.current?.layout;
  if (!(layout instanceof GridLayout)) throw new Error("The dashboard has no free grid.");
  await expect.poll(() => document.querySelectorAll(".orvane-chart svg").length).toBeGreaterThan(3);
  return { ...started, layout };
}

/** Returns the grid item that contains the widget with this title. */
function cellOf(title: string): HTMLElement {
  const headers = [...document.querySelectorAll("[data-item-id=widgetName]")];
  const header = headers.find(({ textContent }) => textContent === title);
  return header?.closest(".embedded-grid-item") as HTMLElement;
}

test("each screen size has its own positions, tabs and widgets, and the charts aren't drawn again", async () => {
  const { app, layout, server } = await show(500, 800);
  app.home.help.closeTopic();
  const [update] = server.requestsFor("dashboard/update").map(({ fields }) => fields);
  const missing = [2, 3, 4, 5, 7, 12, 13];
  expect(JSON.parse(update?.widgetIds ?? "")).toEqual(missing);

  const changes: unknown[] = [];
  layout.events.on("breakpointchange", ({ name }) => changes.push(name));
  const trend = cellOf("Day by Day").querySelector(".orvane-chart");
  const tabs = app.dashboards.current?.widgets.find(({ id }) => id === 6);
  if (!tabs) throw new Error("The dashboard has no tabs.");
  const look = () => {
    const { offsetWidth } = cellOf("Day by Day");
    // Widgets that have never been in view are not drawn yet.
    const isSeen = cellOf("Which Stores Need a Call")?.hidden === false;
    return { offsetWidth, isSeen, tabNames: page.getByRole("tab").elements().length };
  };
  expect(look()).toEqual({ offsetWidth: 500 - 16, isSeen: false, tabNames: 0 });
  layout.selectTab(tabs, 2);

  await page.viewport(1200, 800);
  await expect.poll(look).toEqual({ offsetWidth: 1200 - 16, isSeen: true, tabNames: 3 });
  expect(layout.activeTabIndexOf(tabs)).toBe(0);
  layout.selectTab(tabs, 1);
  await page.viewport(1300, 800);
  // The width of eight of twelve columns.
  await expect.poll(look).toEqual({ offsetWidth: 853, isSeen: true, tabNames: 3 });
  expect(layout.activeTabIndexOf(tabs)).toBe(1);
  expect(changes).toEqual(["tablet", "desktop"]);
  expect(cellOf("Day by Day").querySelector(".orvane-chart")).toBe(trend);
});

test("beside a tab with a very long title, the next tab is still in view", async () => {
  const title = "Stores that were opened or closed this year, as agreed in October. ".repeat(3);
  const tabs = [title, "Regions"].map((name) => ({ title: name }) as Tab);
  const props = { id: "t", label: "Stores", tabs, active: 0, isDisabled: false };
  await page.viewport(390, 800);
  await render(<TabBar {...props} onSelect={() => undefined} />);
  const [first, next] = page.getByRole("tab").elements();
  expect(first?.scrollWidth).toBe(first?.clientWidth);
  expect(next?.getBoundingClientRect().left).toBeLessThan(300);
});

test("on a long page, charts ignore taps until the user turns off pan mode", async () => {
  const { app } = await show(390, 700);
  expect(app.home.help.topic).toBe(6);
  app.home.help.closeTopic();
  const tapBar = async () => {
    const chart = cellOf("Regions").querySelector(".orvane-chart") as HTMLElement;
    await hand.fingerOn(chart).tap([55, chart.offsetHeight / 2]);
    await new Promise((resolve) => setTimeout(resolve, 300));
    return app.dashboards.current?.interaction.findOpenCard(MemberCard) !== undefined;
  };
  expect(await tapBar()).toBe(false);
  await page.getByRole("button", { name: "Scroll mode is on" }).click();
  await expect.element(page.getByRole("button", { name: "Scroll mode is off" })).toBeVisible();
  expect(await tapBar()).toBe(true);
});

test.each([
  ["a chart", {}],
  ["a map", { type: "geoWidget", geoData: { renderLayers: [] } }],
])("in pan mode, a tap on %s shows a message that this mode is on", async (_, data) => {
  const { app } = await show(390, 700);
  app.home.help.closeTopic();
  const regions = app.dashboards.current?.widgets.find(({ title }) => title === "Regions");
  Object.assign(regions ?? {}, data);
  const find = () => cellOf("Regions").querySelector<HTMLElement>(".orvane-chart, .map-box");
  await expect.poll(() => find()?.matches(".map-box")).toBe("type" in data);
  await hand.fingerOn(find() as HTMLElement).tap([200, 150]);
  await expect.poll(() => app.messages.currentToast?.message).toBe("Scroll mode is on");
});

test("at the end of the page, drags scroll the content of a widget, and can later scroll it back", async () => {
  const { app } = await show(390, 700);
  app.home.help.closeTopic();
  const container = document.querySelector(".dl-layout-container") as HTMLElement;
  const grid = document.querySelector(".tab-panel.carousel-item-active") as HTMLElement;
  const filler = document.createElement("div");
  filler.style.height = "3000px";
  grid.append(filler);
  const canMove = () => getComputedStyle(grid).overflowY === "auto";
  expect(canMove()).toBe(false);
  container.scrollTo(0, container.scrollHeight);
  await expect.poll(canMove).toBe(true);
  grid.scrollTo(0, 100);
  container.scrollTo(0, 0);
  await expect.poll(() => app.dashboards.current?.blocksInnerScrolling).toBe(true);
  expect(canMove()).toBe(true);
  grid.scrollTo(0, 0);
  await expect.poll(canMove).toBe(false);
});

test("a page that fits on the screen has no pan mode", async () => {
  const { app } = await show(390, 3000);
  expect(app.dashboards.current?.isPanModeOn).toBe(false);
  expect(page.getByRole("button", { name: "Scroll mode", exact: false }).elements()).toEqual([]);
});

test("the grid has the background colour of the dashboard's preferences, not of its stored layout", async () => {
  const { app } = await show(500, 800);
  const { current } = app.dashboards;
  current?.changeLayout({
    ...current.description,
    layout: { background: "#FFFFFF" },
    preferences: { ...current.preferences, dashboardBackgroundColor: "#112233" },
  });
  const colorOf = (name: string) =>
    getComputedStyle(document.querySelector(name) as Element).backgroundColor;
  await expect.poll(() => colorOf(".dl-layout-container")).toBe("rgb(17, 34, 51)");
  expect(colorOf(".dashboard-layout")).toBe("rgb(255, 255, 255)");
});

/** Filters the dashboard by France. */
async function filter({ dashboards }: App): Promise<void> {
  const { interaction } = dashboards.current ?? {};
  interaction?.openFilterPanel();
  const panel = interaction?.findOpenCard(FilterPanel);
  const region = panel?.editors.find(({ title }) => title === "Region");
  if (!panel || !region) throw new Error("There is no filter for regions.");
  panel.openFilter(region);
  region.picker.openOrToggleMember({ hostCode: "R-5", name: "France" });
  await panel.panel.applyAndClose();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
}

function link({ dashboards }: App): void {
  for (const widget of dashboards.current?.widgets ?? []) {
    widget.dashboardLinks = [{ name: "Sales Overview", url: "&id=1" }];
  }
}

/** Returns the part of a box that the elements around it don't cut off. */
function seenPartOf(box: DOMRect, element: Element | null): DOMRect {
  if (!element) return box;
  const isOpen = getComputedStyle(element).overflowY === "visible";
  const rim = isOpen ? box : element.getBoundingClientRect();
  const [left, top] = [Math.max(box.left, rim.left), Math.max(box.top, rim.top)];
  const [right, bottom] = [Math.min(box.right, rim.right), Math.min(box.bottom, rim.bottom)];
  const part = new DOMRect(left, top, Math.max(right - left, 0), Math.max(bottom - top, 0));
  return seenPartOf(part, element.matches(".widget-placeholder") ? null : element.parentElement);
}

const doMeet = (one: DOMRect, other: DOMRect) =>
  one.left < other.right &&
  other.left < one.right &&
  one.top < other.bottom &&
  other.top < one.bottom;

/** Returns the texts in an element. Their boxes are only as high as digits. */
function textsIn(element: Element) {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const texts: { text: string; parent: Element; box: DOMRect }[] = [];
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const range = document.createRange();
    range.selectNodeContents(node);
    const { x, y, width, height } = range.getBoundingClientRect();
    const parent = node.parentElement as Element;
    if (!parent.closest(".unseen") && width > 0) {
      const box = new DOMRect(x, y + height / 5, width, (height * 3) / 5);
      texts.push({ text: node.textContent ?? "", parent, box });
    }
  }
  return texts;
}

/** Taps must also hit a button up to half of this distance above or below its centre. */
const THUMB_PX = 34;

function isHit(button: Element): boolean {
  const { left, top, width, height } = button.getBoundingClientRect();
  return [-1, 0, 1].every((side) => {
    const [x, y] = [left + width / 2, top + height / 2 + (side * THUMB_PX) / 2];
    return button.contains(document.elementFromPoint(x, y));
  });
}

/** Returns the faults in small cells: figures that can't be read, and buttons that can't be tapped. */
function findLost() {
  const cells = [...document.querySelectorAll(".widget-placeholder")].filter(
    ({ clientHeight }) => clientHeight < 300,
  );
  const figures = cells.flatMap((cell) => {
    const content = cell.querySelector(".widget-content");
    return content ? textsIn(content).filter(({ text }) => /\d/.test(text)) : [];
  });
  const cut = figures.filter(({ box, parent }) => {
    const seen = seenPartOf(box, parent);
    const cell = parent.closest(".widget-placeholder") as Element;
    const isCovered = textsIn(cell).some(
      (other) => !other.parent.closest(".widget-content") && doMeet(box, other.box),
    );
    return isCovered || seen.width < box.width - 1 || seen.height < box.height - 1;
  });
  const missed = cells
    .flatMap((cell) => [...cell.querySelectorAll("button:not(.widget-content *)")])
    .filter((button) => {
      button.scrollIntoView({ block: "center" });
      return !isHit(button);
    });
  return {
    figures: figures.length,
    cut: cut.map(({ text }) => text),
    missed: missed.map((button) => button.ariaLabel ?? button.textContent),
  };
}

const SIZES = [
  [390, 844, "100%"],
  [390, 844, "150%"],
  [1024, 768, "100%"],
  [1024, 768, "150%"],
] as const;

test.each(
  [PEAK_SEASON, TARGETS].flatMap((dashboard) => SIZES.map((size) => [dashboard, ...size] as const)),
)(
  "in %s at %i x %i with text at %s, no figure is cut off and all buttons can be tapped",
  async (dashboard, width, height, textSize) => {
    document.documentElement.style.fontSize = textSize;
    onTestFinished(() => document.documentElement.removeAttribute("style"));
    const { app } = await show(width, height, dashboard);
    const look = () => {
      const { figures, ...lost } = findLost();
      return { ...lost, hasFigures: figures > 5 };
    };
    const whole = { cut: [], missed: [], hasFigures: true };
    app.home.help.closeTopic();
    link(app);
    await expect.poll(look).toEqual(whole);
    await filter(app);
    link(app);
    await expect.poll(look).toEqual(whole);
  },
);

test.each([
  ["one of two widgets side by side", TARGETS, 7],
  ["a chart", TARGETS, 8],
  ["the last widget", PEAK_SEASON, 7],
])(
  "%s stays in view when the user turns the phone, and is in the same position after turning it back",
  async (...given) => {
    const [, dashboard, index] = given;
    const { app } = await show(390, 844, dashboard);
    app.home.help.closeTopic();
    const container = document.querySelector(".dl-layout-container") as HTMLElement;
    const cells = container.querySelectorAll(".embedded-grid-item:not(.tab-panel *)");
    const cell = cells[index] as HTMLElement;
    const turn = async (width: number, height: number) => {
      // The page must have stopped scrolling, as it has when a user turns a phone.
      await new Promise((resolve) => setTimeout(resolve, 300));
      const before = cell.offsetWidth;
      await page.viewport(width, height);
      await expect.poll(() => cell.offsetWidth).not.toBe(before);
    };
    cell.scrollIntoView({ block: "center" });
    const place = container.scrollTop;
    await turn(844, 390);
    const { top, bottom } = cell.getBoundingClientRect();
    const { top: start, bottom: end } = container.getBoundingClientRect();
    expect(start < (top + bottom) / 2 && (top + bottom) / 2 < end).toBe(true);
    await turn(390, 844);
    // The height of the page's header may have changed.
    expect(Math.abs(container.scrollTop - place)).toBeLessThan(50);
  },
);

test("a dashboard is still scrolled when the user returns to it, and other dashboards start at the top", async () => {
  const { app, device } = await show(390, 844, TARGETS);
  app.home.help.closeTopic();
  const container = () => document.querySelector(".dl-layout-container");
  container()?.scrollTo(0, 500);
  await new Promise((resolve) => requestAnimationFrame(resolve));
  app.routes.go("settings");
  await expect.poll(() => app.dashboards.current).toBeUndefined();
  device.page.back();
  await expect.poll(() => container()?.scrollTop).toBe(500);
  await app.dashboards.showDashboard(PEAK_SEASON, { addsHistoryEntry: true });
  await expect.poll(() => container()?.scrollTop).toBe(0);
});
