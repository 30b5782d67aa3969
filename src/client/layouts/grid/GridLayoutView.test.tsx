import { expect, onTestFinished, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { startClient } from "../../../../tests/startClient.ts";
import { tap } from "../../../../tests/tap.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import AppView from "../../app/AppView.tsx";
import { MemberCard } from "../../interaction/member/MemberCard.ts";
import { GridLayout } from "./GridLayout.ts";
import "../../../shared/ui/design.css";

/** The sample dashboard that has other places, tabs and widgets on each kind of screen. */
const PEAK_SEASON = "&dashboard=Peak Season";

/** Signs in and opens it on a page of this size, on which scroll bars take no room. */
async function show(width: number, height: number) {
  await page.viewport(width, height);
  const style = document.createElement("style");
  style.textContent = "* { scrollbar-width: none !important; }";
  document.head.append(style);
  onTestFinished(() => style.remove());
  const started = await startClient();
  const { app, device } = started;
  device.pageWidth = width;
  app.home.help.closeTopic();
  // The user has seen other dashboards, but none that is longer than the screen.
  app.user.unexploredAreas = {};
  await render(
    <TextsProvider texts={app.texts}>
      <div style={{ position: "fixed", inset: 0 }}>
        <AppView app={app} />
      </div>
    </TextsProvider>,
  );
  await app.dashboards.showDashboard(PEAK_SEASON, { alreadyOpened: true });
  const layout = app.dashboards.current?.layout;
  if (!(layout instanceof GridLayout)) throw new Error("The dashboard has no free grid.");
  await expect.poll(() => document.querySelectorAll(".orvane-chart svg").length).toBeGreaterThan(3);
  return { ...started, layout };
}

/** The place of the cell in which a widget with this title stands. */
function cellOf(title: string): HTMLElement {
  const headers = [...document.querySelectorAll("[data-item-id=widgetName]")];
  const header = headers.find(({ textContent }) => textContent === title);
  return header?.closest(".embedded-grid-item") as HTMLElement;
}

test("each width has places, tabs and widgets of its own, and every widget stays the same", async () => {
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
    // What was never to be seen is not drawn yet.
    const isSeen = cellOf("Which Stores Need a Call")?.hidden === false;
    return { offsetWidth, isSeen, tabNames: page.getByRole("tab").elements().length };
  };
  expect(look()).toEqual({ offsetWidth: 500 - 16, isSeen: false, tabNames: 0 });
  layout.selectTab(tabs, 2);

  await page.viewport(1200, 800);
  await expect.poll(look).toEqual({ offsetWidth: 1200 - 16, isSeen: true, tabNames: 3 });
  expect(layout.activeTabOf(tabs)).toBe(0);
  layout.selectTab(tabs, 1);
  await page.viewport(1300, 800);
  // Eight of twelve columns.
  await expect.poll(look).toEqual({ offsetWidth: 853, isSeen: true, tabNames: 3 });
  expect(layout.activeTabOf(tabs)).toBe(1);
  expect(changes).toEqual(["tablet", "desktop"]);
  expect(cellOf("Day by Day").querySelector(".orvane-chart")).toBe(trend);
});

test("a finger scrolls a long page wherever it lies, until the user wants to tap charts", async () => {
  const { app } = await show(390, 700);
  expect(app.home.help.topic).toBe(6);
  app.home.help.closeTopic();
  const tapBar = async () => {
    const chart = cellOf("Regions").querySelector(".orvane-chart") as HTMLElement;
    const { left, top, height } = chart.getBoundingClientRect();
    await tap(left + 55, top + height / 2);
    await new Promise((resolve) => setTimeout(resolve, 300));
    return app.dashboards.current?.interaction.cardOf(MemberCard) !== undefined;
  };
  expect(await tapBar()).toBe(false);
  await page.getByRole("button", { name: "Pan mode is on" }).click();
  await expect.element(page.getByRole("button", { name: "Pan mode is off" })).toBeVisible();
  expect(await tapBar()).toBe(true);
});

test("where the page ends, a finger moves what lies under it, and can move it back", async () => {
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
  await expect.poll(() => app.dashboards.current?.isHeld).toBe(true);
  expect(canMove()).toBe(true);
  grid.scrollTo(0, 0);
  await expect.poll(canMove).toBe(false);
});

test("a page that fits the screen leaves all touches to its widgets", async () => {
  const { app } = await show(390, 3000);
  expect(app.dashboards.current?.isPanned).toBe(false);
  expect(page.getByRole("button", { name: "Pan mode", exact: false }).elements()).toEqual([]);
});

test("the grid has the dashboard's colour, whatever its stored layout has", async () => {
  const { app } = await show(500, 800);
  const { current } = app.dashboards;
  current?.describe({
    ...current.description,
    layout: { background: "#FFFFFF" },
    preferences: { ...current.preferences, dashboardBackgroundColor: "#112233" },
  });
  const colorOf = (name: string) =>
    getComputedStyle(document.querySelector(name) as Element).backgroundColor;
  await expect.poll(() => colorOf(".dl-layout-container")).toBe("rgb(17, 34, 51)");
  expect(colorOf(".dashboard-layout")).toBe("rgb(255, 255, 255)");
});
