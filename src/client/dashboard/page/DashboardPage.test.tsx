import { type ReactNode, useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { cardViews } from "../../app/cardViews.tsx";
import { widgetViews } from "../../app/widgetViews.tsx";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetContentProps } from "../../widgets/widgetViews.ts";
import type { DashboardResponse } from "../DashboardResponse.ts";
import {
  chart,
  dashboard,
  freeGrid,
  OTHER_ID,
  slotsOf,
  startDashboards,
  waitForAnswers,
} from "../dashboardFixture.ts";
import { DashboardPage } from "./DashboardPage.tsx";
import "../../../shared/ui/design.css";

const onMount = vi.fn<(widget: Widget) => void>();

/** Replaces the charts. It can be scrolled, and throws an error if its data contains `isBroken`. */
function Sample({ widget }: WidgetContentProps) {
  useState(() => onMount(widget));
  if (widget.chart?.isBroken) throw new Error("This chart can't be drawn.");
  return (
    <div data-testid={`content-${widget.id}`} style={{ blockSize: "100%", overflow: "auto" }}>
      <div style={{ blockSize: 2000 }}>Chart {widget.id}</div>
    </div>
  );
}

async function show(options?: Parameters<typeof startDashboards>[0], response?: DashboardResponse) {
  onMount.mockClear();
  await (options?.isPhone ? page.viewport(390, 844) : page.viewport(1024, 768));
  const started = await startDashboards(options);
  const widgets = [1, 2, 3, 4].map((id) => chart(id, { chart: {} }));
  const current = await started.open(response ?? dashboard({ widgets }));
  const views = { ...widgetViews, comparative: Sample };
  const frame = (children: ReactNode) => (
    <TextsProvider texts={started.app.texts}>
      <div style={{ position: "fixed", inset: 0 }}>{children}</div>
    </TextsProvider>
  );
  await render(
    frame(
      <DashboardPage
        dashboards={started.app.dashboards}
        cardViews={cardViews}
        widgetViews={views}
      />,
    ),
  );
  return { ...started, current };
}

/** Swipes across an element. 0 is its left edge, and 1 is its right edge. */
async function swipe(element: Element, from: number, to: number): Promise<void> {
  const { width, height } = element.getBoundingClientRect();
  const at = (share: number) => [width * (from + (to - from) * share), height / 2] as const;
  await hand.fingerOn(element).drag(at(0), at(0.25), at(0.5), at(0.75), at(1));
}

/** Opens a widget's card, and enlarges the widget to fill the page. */
async function maximize(title: string): Promise<void> {
  await hand.tap(page.getByRole("button", { name: `${title}: Details` }));
  await hand.tap(page.getByRole("button", { name: "Maximize" }));
}

const itemOf = (id: string) => document.querySelector(`[data-item-id="${id}"]`) as HTMLElement;

test("a swipe only switches to the next widget if it starts on the bar below the widget", async () => {
  const { current } = await show();
  const [slot] = slotsOf(current).slots;
  const content = page.getByTestId("content-1").element();
  await swipe(content, 0.8, 0.2);
  expect(slot?.position).toBe(0);
  await swipe(page.getByRole("slider").element(), 0.8, 0.2);
  await vi.waitFor(() => expect(slot?.position).toBe(1));
  await expect.element(page.getByTestId("content-2")).toBeVisible();
  await expect.element(page.getByTestId("content-1")).not.toBeVisible();

  page.getByRole("slider").element().focus();
  await hand.press("ArrowLeft", "ArrowLeft");
  expect(slot?.position).toBe(0);
});

test("a half-finished swipe ends if the mouse button is released outside of the window", async () => {
  await show();
  // The browser refuses to capture the pointer of a simulated event.
  const capture = vi.spyOn(Element.prototype, "setPointerCapture").mockReturnValue();
  const bar = page.getByRole("slider").element();
  const point = (type: string, clientX: number) => {
    bar.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX }));
    return document.querySelector(".carousel-dragged");
  };
  point("pointerdown", 200);
  expect(point("pointermove", 100)).not.toBeNull();
  expect(point("lostpointercapture", 100)).toBeNull();
  expect(point("pointermove", 50)).toBeNull();
  // If a drag scrolls the page, Safari fires no events after `pointercancel`.
  for (const type of ["pointerdown", "pointercancel"]) point(type, 200);
  expect(point("pointermove", 100)).toBeNull();
  capture.mockRestore();
});

test("a widget keeps its content and scroll position when it fills the page and is restored", async () => {
  await show();
  const content = page.getByTestId("content-4").element();
  const { width } = content.getBoundingClientRect();
  content.scrollTop = 700;
  await maximize("Widget 4");
  expect(content.getBoundingClientRect().width).toBeGreaterThan(width * 1.5);
  await expect.element(page.getByTestId("content-1")).not.toBeVisible();
  await hand.tap(page.getByRole("button", { name: "Restore" }));
  expect(content.getBoundingClientRect().width).toBe(width);
  expect(content.isConnected).toBe(true);
  expect(content.scrollTop).toBe(700);
  expect(onMount.mock.calls.map(([{ id }]) => id).sort()).toEqual([1, 4]);
});

test("only visible widgets are drawn, and an empty slot keeps its space", async () => {
  await show();
  expect(onMount.mock.calls.map(([{ id }]) => id).sort()).toEqual([1, 4]);
  const empty = itemOf("slot3").getBoundingClientRect();
  const filled = itemOf("slot1").getBoundingClientRect();
  expect(empty.height).toBeCloseTo(filled.height, 0);
  expect(empty.width).toBeGreaterThan(filled.width * 1.9);
  expect(getComputedStyle(itemOf("slot3")).visibility).toBe("hidden");
});

const EMPTY_LAYOUT = { layoutType: "l1", layoutStructure: { contains: [{ widgetIds: [] }] } };
const notForPhones = chart(1, { properties: { hideForPhone: true } });

test.each([
  ["a private dashboard", { type: "private", layout: EMPTY_LAYOUT }, /Edit the layout/],
  ["a published dashboard", { type: "published", layout: EMPTY_LAYOUT }, "No widgets available"],
  [
    "a dashboard that hides them on phones",
    freeGrid({ widgets: [notForPhones] }),
    "No widgets available",
  ],
])(
  "without widgets in %s, a text explains this, and only suggests an edit if that is allowed",
  async (...row) => {
    const [, response, text] = row;
    await show({ isPhone: true }, dashboard(response));
    await expect.element(page.getByText(text)).toBeVisible();
  },
);

test("on a phone, the user can switch to another widget with the list at the bottom", async () => {
  await show({ isPhone: true });
  const { height } = page.getByTestId("content-1").element().getBoundingClientRect();
  expect(height).toBeGreaterThan(window.innerHeight * 0.85);
  await hand.tap(page.getByRole("button", { name: "Widgets" }));
  await hand.tap(page.getByRole("button", { name: "Widget 4" }));
  await expect.element(page.getByTestId("content-4")).toBeVisible();
  await expect.element(page.getByTestId("content-1")).not.toBeVisible();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});

test("on a phone, slots are below each other, and an enlarged widget covers them", async () => {
  await show({ isPhone: true });
  await hand.tap(page.getByRole("button", { name: "Restore" }));
  const [first, second] = ["slot1", "slot2"].map((id) => itemOf(id).getBoundingClientRect());
  expect(first?.width).toBeGreaterThan(window.innerWidth * 0.9);
  expect(second?.top).toBeGreaterThan(first?.bottom ?? 0);

  itemOf("slot2").scrollIntoView();
  await maximize("Widget 4");
  const { top, width, height } = itemOf("slot2").getBoundingClientRect();
  expect([top, width, height]).toEqual([0, window.innerWidth, window.innerHeight]);
});

test("on a phone, a widget is visible although an invalid layout contains it twice", async () => {
  const slot = { widgetIds: [1] };
  const layout = { layoutType: "l2x1v", layoutStructure: { contains: [slot, slot] } };
  await show({ isPhone: true }, dashboard({ layout, widgets: [chart(1, { chart: {} })] }));
  const seen = document.elementFromPoint(195, 400);
  expect(seen?.textContent).toBe("Chart 1");
});

test("on a low laptop screen, a chart above links keeps enough height", async () => {
  const dashboardLinks = [{ title: "Stock", dashboardId: OTHER_ID }];
  const widgets = [1, 2, 3, 4].map((id) => chart(id, { chart: {}, dashboardLinks }));
  await show(undefined, dashboard({ widgets }));
  await page.viewport(1366, 569);
  const { height } = page.getByTestId("content-1").element().getBoundingClientRect();
  expect(height).toBeGreaterThan(170);
});

test("nothing on the page moves when the connection is lost", async () => {
  const dashboardLinks = [{ title: "Stock", dashboardId: OTHER_ID }];
  const { app } = await show({}, dashboard({ widgets: [chart(1, { chart: {}, dashboardLinks })] }));
  const measure = () => page.getByTestId("content-1").element().getBoundingClientRect().height;
  const before = measure();
  app.session.suspend();
  await waitForAnswers();
  expect(measure()).toBe(before);
});

test("nothing moves when a widget in a tab fills the page and is restored", async () => {
  const { prepare } = await show({}, freeGrid());
  const inSecondTab = freeGrid().widgets?.slice(3) ?? [];
  const widgets = inSecondTab.map((widget) => ({ ...widget, isLoaded: true, chart: {} }));
  prepare("update", { sid: "s1", widgets });
  await hand.tap(page.getByRole("tab", { name: "Two" }));
  await expect.element(page.getByTestId("content-3")).not.toBeVisible();
  const panel = itemOf("innerTabContainer1");
  await expect.element(page.getByTestId("content-5")).toBeVisible();
  const content = page.getByTestId("content-5").element();
  content.scrollTop = 700;
  panel.scrollTop = 200;
  const before = content.getBoundingClientRect();

  await maximize("Widget 5");
  await expect.poll(() => content.getBoundingClientRect().width).toBeGreaterThan(900);
  for (const id of [1, 4]) {
    await expect.element(page.getByTestId(`content-${id}`)).not.toBeVisible();
  }
  await expect.element(page.getByRole("tab", { name: "Two" })).not.toBeInTheDocument();

  await hand.tap(page.getByRole("button", { name: "Restore" }));
  expect(content.getBoundingClientRect()).toEqual(before);
  expect([content.scrollTop, panel.scrollTop]).toEqual([700, 200]);
  await hand.tap(page.getByRole("tab", { name: "One" }));
  await hand.tap(page.getByRole("tab", { name: "Two" }));
  expect([content.isConnected, content.scrollTop, panel.scrollTop]).toEqual([true, 700, 200]);
  expect(onMount.mock.calls.map(([{ id }]) => id).sort()).toEqual([1, 3, 4, 5]);
});

test("an enlarged widget receives the taps where other widgets were", async () => {
  const { current } = await show({}, freeGrid());
  await maximize("Widget 1");
  expect(current.layout.pageFillingWidgets.map(({ id }) => id)).toEqual([1]);
  await hand.tap(page.getByRole("button", { name: "Restore" }));
  expect(current.layout.pageFillingWidgets).toEqual([]);
});

test("while the user selects rows in one widget, all others and the tabs can't be used", async () => {
  const { current } = await show({}, freeGrid());
  const widget = current.widgets.find(({ id }) => id === 3);
  if (!widget) throw new Error("The dashboard has no such widget.");
  const waits = () => {
    const elements = [page.getByTestId("content-1"), page.getByTestId("content-3")];
    const tabs = page.getByRole("tablist", { includeHidden: true });
    return [...elements, tabs].map((each) => each.element().closest("[inert]") !== null);
  };
  await expect.element(page.getByTestId("content-3")).toBeVisible();
  const grid = current.contentOf(widget, GridContent);
  widget.swapGrid = { records: [{ member: "Garden", hostcode: "D-1" }] };
  for (const row of grid.rows.main) grid.setRowSelected(row, true, "MULTI");
  await expect.poll(waits).toEqual([true, false, true]);
  current.interaction.selection?.clear();
  await expect.poll(waits).toEqual([false, false, false]);
});

test("on a phone, the widgets of a free grid are below each other, and the page scrolls", async () => {
  await show({ isPhone: true }, freeGrid());
  await expect.element(page.getByTestId("content-1")).toBeVisible();
  const content = page.getByTestId("content-1").element();
  await expect.poll(() => content.getBoundingClientRect().width).toBeGreaterThan(370);
  const tabs = itemOf("tabWidgetTabPanel").getBoundingClientRect();
  expect(tabs.top).toBeGreaterThanOrEqual(content.getBoundingClientRect().bottom);
  expect(tabs.height).toBe(300);
});

test("a newly opened dashboard starts at the top, even if the previous one was scrolled", async () => {
  const { open } = await show({}, freeGrid());
  await page.viewport(390, 300);
  const scroller = document.querySelector(".dl-layout-container") as HTMLElement;
  await expect.poll(() => scroller.scrollHeight).toBeGreaterThan(500);
  scroller.scrollTo(0, 200);
  await open(freeGrid({ id: OTHER_ID }));
  await expect.poll(() => scroller.scrollTop).toBe(0);
  expect(scroller.isConnected).toBe(true);
});

test("the breakpoint depends on the width of the page, not on that of the grid", async () => {
  const desktop = { name: "desktop", breakpoint: 1200, maxWidth: 1000, rowHeight: 90, cols: 2 };
  const breakpointConfigs = [
    { name: "mobile", breakpoint: 0, enabledForMobile: true },
    { ...desktop, enabledForMobile: true },
  ];
  const { current } = await show({}, freeGrid({ preferences: { breakpointConfigs } }));
  const names: unknown[] = [];
  current.layout.events.on("breakpointchange", ({ name }) => names.push(name));
  await page.viewport(1300, 768);
  const grid = () => document.querySelector<HTMLElement>(".embedded-grid-layout")?.offsetWidth;
  await expect.poll(grid).toBe(1000);
  await waitForAnswers();
  expect(names).toEqual(["desktop"]);
});

test.each<[string, JsonObject]>([
  ["a widget", { chart: { isBroken: true } }],
  ["a list of links", { chart: {}, properties: { widgetContent: { dashboardLinks: [null] } } }],
])(
  "%s that can't be drawn doesn't affect other widgets, and is drawn again after an answer",
  async (_, odd) => {
    const { current, prepare } = await show();
    const answer = async (more: JsonObject) => {
      prepare("update", { sid: "s1", widgets: [chart(widget.id, more)] });
      await current.update(widget);
    };
    const silence = vi.spyOn(console, "error").mockImplementation(() => undefined);
    const widget = current.layout.visibleWidgets[1] as Widget;
    await answer(odd);
    await expect
      .element(page.getByText("An unexpected error occurred", { exact: false }))
      .toBeVisible();
    await expect.element(page.getByTestId("content-1")).toBeVisible();
    await answer({ chart: {}, properties: {} });
    await expect.element(page.getByTestId("content-4")).toBeVisible();
    silence.mockRestore();
  },
);

test("a title on a light background stays dark, even if a theme makes text white", async () => {
  document.documentElement.style.setProperty("--color-text", "white");
  onTestFinished(() => void document.documentElement.style.removeProperty("--color-text"));
  const { layout } = dashboard();
  await show({}, dashboard({ layout: { ...layout, header: "Peak", background: "#E8EEF4" } }));
  const title = page.getByRole("heading", { name: "Peak" }).element();
  expect(getComputedStyle(title).color).toBe("rgb(22, 35, 44)");
});

test("a page in a widget can't read the client's storage, cookies or title", async () => {
  const { app, open } = await show();
  localStorage.setItem("secret", "x");
  const content = `<p id="read"></p><script>
    const reads = [() => localStorage.secret, () => document.cookie, () => parent.document.title];
    const results = reads.map((read) => { try { return read(); } catch (error) { return error.name; } });
    parent.postMessage(results, "*");
  </script>`;
  const answer = new Promise((resolve) => {
    addEventListener("message", ({ data }) => Array.isArray(data) && resolve(data));
  });
  const page = chart(4, { type: "html", properties: { content } });
  await open(dashboard({ widgets: [page] }));
  await waitForAnswers();
  // The page in the widget has its own storage, which is empty.
  expect(await answer).toEqual([undefined, "", "SecurityError"]);
  localStorage.removeItem("secret");
  app.close();
});

test("the note about outdated figures only appears if newer ones don't load at once", async () => {
  const { app, current, server } = await show(
    {},
    dashboard({ widgets: [chart(4, { chart: {} })] }),
  );
  const [widget] = current.widgets;
  server.delay("dashboard/update", 1000);
  if (widget) current.markOutdated(widget);
  current.loadVisibleWidgets();
  const words = page.getByText(app.texts.FIGURES_OUT_OF_DATE);
  await expect.element(words).toBeInTheDocument();
  const note = words.element().parentElement as HTMLElement;
  const strengthAfter = (ms: number) => {
    for (const animation of note.getAnimations()) animation.currentTime = ms;
    return getComputedStyle(note).opacity;
  };
  expect([strengthAfter(300), strengthAfter(1000)]).toEqual(["0", "1"]);
});

test.each([
  ["figures", { chart: {} }],
  ["a message", { message: "No figures" }],
])("outdated content is faded and labelled until newer content has loaded: %s", async (_, old) => {
  const { app, current, server } = await show({}, dashboard({ widgets: [chart(4, old)] }));
  const [widget] = current.widgets;
  const shown = page.getByText(/^(Chart 4|No figures)$/);
  const note = page.getByText(app.texts.FIGURES_OUT_OF_DATE);
  const strength = () => {
    const faded = shown.element().closest(".widget-note ~ *");
    return faded && getComputedStyle(faded).opacity;
  };
  expect([strength(), note.query()]).toEqual(["1", null]);
  server.fail("dashboard/update", { body: { errorMessage: "<b>Not now</b>" } });
  if (widget) current.markOutdated(widget);
  current.loadVisibleWidgets();
  await expect.element(page.getByText("Not now", { exact: true })).toBeVisible();
  await expect.element(note).toBeInTheDocument();
  await expect.poll(strength).toBe("0.35");
  server.fail("dashboard/update", { status: 200, body: { widgets: [chart(4, old)] } });
  await hand.tap(page.getByRole("button", { name: app.texts.IDS_BTN_REFRESH_R }));
  await expect.poll(() => [strength(), note.query()]).toEqual(["1", null]);
});
