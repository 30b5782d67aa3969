import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import type { LayoutChange } from "../../shared/dashboard-grid/WidgetGrid.tsx";
import { WidgetGrid } from "../../shared/dashboard-grid/WidgetGrid.tsx";
import { AppState } from "../host/AppState.tsx";
import { mount, unmount } from "../host/mount.tsx";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { DynamicLayout } from "./DynamicLayout.tsx";

const texts = await loadEmbeddedTexts("english");
const ROW = 50;
const COLUMN = 90;
const configs = [
  { name: "mobile", breakpoint: 0, cols: 4, rowHeight: ROW },
  { name: "desktop", breakpoint: 1200, cols: 10, rowHeight: ROW, maxWidth: 1000 },
];

function place(breakpointName: string, x: number, y: number, width: number, height: number) {
  return { breakpointName, position: { x, y }, size: { width, height } };
}

/**
 * Shows two widgets side by side, each two columns wide and two rows high. `resize` changes the width of the
 * page.
 */
async function showGrid(isMovable = true) {
  const changes: LayoutChange[] = [];
  const host = {
    updateWidgetLayout: (change: LayoutChange) => changes.push(change),
    onBreakpointChanged: vi.fn(),
    setGridLines: vi.fn(),
  };
  const pressed = vi.fn();
  const widgets = ["Sales", "Margin"].map((title, index) => ({
    key: title,
    layouts: [place("mobile", 2 * index, 0, 2, 2)],
    renderable: (
      <button type="button" onClick={pressed}>
        {title}
      </button>
    ),
    isDraggable: isMovable,
    isResizable: isMovable,
    draggableHandle: "button",
  }));
  const draw = (width: number) => (
    <div style={{ width, blockSize: 3000 }}>
      <EmbeddedTextsProvider texts={texts}>
        <AppState hostApi={host}>
          <DynamicLayout breakpointConfigs={configs} widgets={widgets} />
        </AppState>
      </EmbeddedTextsProvider>
    </div>
  );
  const { rerender } = await render(draw(4 * COLUMN));
  await expect.element(page.getByText("Sales")).toBeVisible();
  const resize = (width: number) => rerender(draw(width));
  return { changes, host, pressed, resize, widgets };
}

/** Returns the position and the size of a widget's cell, in columns and rows. */
function unitsOf(title: string): readonly number[] {
  const cell = page.getByText(title).element().closest(".embedded-grid-item");
  const grid = cell?.parentElement?.getBoundingClientRect();
  const { left = 0, top = 0, width = 0, height = 0 } = cell?.getBoundingClientRect() ?? {};
  const [x, y] = [left - (grid?.left ?? 0), top - (grid?.top ?? 0)];
  return [x / COLUMN, y / ROW, width / COLUMN, height / ROW];
}

test("a widget can be dropped on another one, and both stay where they are", async () => {
  const { changes, host, pressed } = await showGrid();
  const sales = page.getByText("Sales").element();
  await hand.fingerOn(sales).drag([10, 10], [60, 40], [10 + COLUMN, 10 + 1.2 * ROW]);
  expect(changes).toHaveLength(1);
  expect(changes[0]).toMatchObject({
    oldItem: { i: "Sales", x: 0, y: 0 },
    layoutItem: { x: 1, y: 1 },
  });
  await expect.poll(() => unitsOf("Sales")).toEqual([1, 1, 2, 2]);
  expect(unitsOf("Margin")).toEqual([2, 0, 2, 2]);
  expect(host.setGridLines.mock.calls.map(([isShown]) => isShown)).toEqual([true, false]);
  expect(pressed).not.toHaveBeenCalled();
  expect(window.scrollY).toBe(0);
});

test("on the drag handle, arrow keys move a widget, and with Shift they resize it", async () => {
  const { changes } = await showGrid();
  page.getByRole("button", { name: "Sales" }).element().focus();
  await userEvent.keyboard("{ArrowLeft}{ArrowUp}");
  expect(changes).toEqual([]);
  await userEvent.keyboard("{ArrowRight}{Shift>}{ArrowDown}{ArrowLeft}{/Shift}");
  expect(unitsOf("Sales")).toEqual([1, 0, 1, 3].map((units) => expect.closeTo(units, 1)));
  expect(changes.map(({ layoutItem }) => layoutItem)).toMatchObject([
    { x: 1, y: 0, w: 2, h: 2 },
    { x: 1, y: 0, w: 2, h: 3 },
    { x: 1, y: 0, w: 1, h: 3 },
  ]);
  await expect.element(page.getByRole("status")).toHaveTextContent("2, 1; 1 × 3");
  await expect.element(page.getByRole("button", { name: "Sales" })).toHaveFocus();
});

test("a press without a movement is a tap on the content of the widget", async () => {
  const { changes, host, pressed } = await showGrid();
  await hand.fingerOn(page.getByText("Sales").element()).drag([10, 10], [11, 11]);
  await expect.poll(() => pressed.mock.calls.length).toBe(1);
  expect(changes).toEqual([]);
  expect(host.setGridLines).not.toHaveBeenCalled();
});

test.each([
  ["e", [-170, 0], [1, 2]],
  ["e", [0.8 * COLUMN, 0], [3, 2]],
  ["s", [0, 1.4 * ROW], [2, 3]],
  ["se", [2.1 * COLUMN, -90], [4, 1]],
] as const)(
  'dragging the resize handle "%s" by %j pixels resizes the widget to %j whole cells',
  async (direction, [x, y], size) => {
    const { changes } = await showGrid();
    const handle = document.querySelector(`.embedded-resizable-handle-${direction}`);
    if (!handle) throw new Error("There is no such handle.");
    await hand.fingerOn(handle).drag([4, 4], [4 + x / 2, 4 + y / 2], [4 + x, 4 + y]);
    await expect.poll(() => unitsOf("Sales")).toEqual([0, 0, ...size]);
    expect(changes.map(({ layoutItem }) => [layoutItem?.w, layoutItem?.h])).toEqual([size]);
  },
);

test("a hidden widget returns to its position, with the same elements", async () => {
  const draw = (isHidden: boolean) => (
    <WidgetGrid
      config={{ name: "mobile", cols: 4, rowHeight: ROW }}
      width={4 * COLUMN}
      widgets={[
        { key: "1", renderable: "Sales" },
        { key: "2", renderable: <b>Margin</b>, layouts: [place("mobile", 1, 1, 3, 2)], isHidden },
      ]}
    />
  );
  const { rerender } = await render(draw(false));
  const margin = page.getByText("Margin").element();
  await rerender(draw(true));
  await expect.element(margin).not.toBeVisible();
  await rerender(draw(false));
  expect(page.getByText("Margin").element()).toBe(margin);
  expect(unitsOf("Margin")).toEqual([1, 1, 3, 2]);
});

test("widgets that the page has added to its array appear when it draws the grid again", async () => {
  const { widgets, resize } = await showGrid();
  const layouts = [place("mobile", 0, 2, 2, 2)];
  widgets.push({ ...widgets[0], key: "Plan", layouts, renderable: <b>Plan</b> } as never);
  await resize(4 * COLUMN);
  await expect.element(page.getByText("Plan")).toBeVisible();
});

test("if the page removes a widget while it is dragged, no change is reported", async () => {
  const { changes, host, widgets, resize } = await showGrid();
  const finger = hand.fingerOn(page.getByText("Margin").element());
  await finger.press([10, 10]);
  await finger.move([60, 40]);
  widgets.pop();
  await resize(4 * COLUMN);
  await finger.lift();
  expect(changes).toEqual([]);
  expect(host.setGridLines).toHaveBeenLastCalledWith(false, expect.anything());
  await expect.element(page.getByText("Sales")).toBeVisible();
});

test("a grid with a maximum width doesn't keep switching between breakpoints", async () => {
  const { host, resize } = await showGrid();
  await resize(1200);
  await resize(1300);
  await expect.poll(() => document.querySelector(".embedded-grid-layout")?.clientWidth).toBe(1000);
  await new Promise((resolve) => setTimeout(resolve, 100));
  const names = host.onBreakpointChanged.mock.calls.map(([config]) => config.name);
  expect(names).toEqual(["mobile", "desktop"]);
});

test.each([
  ["with the maximum width", {}, 1000],
  ["with the minimum width", { minWidthBeforeScrolling: 1100 }, 1100],
])(
  "the page gets the size of the grid, and the element for its grid lines: %s",
  async (_, room, width) => {
    const host = { embeddedResize: vi.fn(), setGridLines: vi.fn() };
    const widget = {
      key: "Sales",
      layouts: [place("desktop", 0, 0, 2, 2)],
      renderable: <p>Sales</p>,
      isDraggable: true,
    };
    await render(
      <div style={{ width: 1300, blockSize: 700 }}>
        <EmbeddedTextsProvider texts={texts}>
          <AppState hostApi={host}>
            <DynamicLayout breakpointConfigs={configs} widgets={[widget]} {...room} />
          </AppState>
        </EmbeddedTextsProvider>
      </div>,
    );
    const sales = page.getByText("Sales");
    await expect.element(sales).toBeVisible();
    await hand.fingerOn(sales.element()).drag([10, 10], [60, 40]);
    const grid = document.querySelector(".embedded-grid-layout")?.getBoundingClientRect();
    const lined: Element = host.setGridLines.mock.calls[0]?.[1];
    expect(lined.getBoundingClientRect()).toMatchObject({ left: grid?.left, width });
    expect(host.embeddedResize).toHaveBeenLastCalledWith(width, 700);
  },
);

test("the space around all widgets is by default the same as between them", async () => {
  const widget = { key: "Sales", layouts: [], renderable: <p>Sales</p> };
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <DynamicLayout breakpointConfigs={configs} margin={{ mobile: [8, 6] }} widgets={[widget]} />
    </EmbeddedTextsProvider>,
  );
  await expect.element(page.getByText("Sales")).toBeVisible();
  const cell = page.getByText("Sales").element().closest<HTMLElement>(".embedded-grid-item");
  expect(cell?.style).toMatchObject({ marginLeft: "8px", marginTop: "6px" });
});

test("the grid's style sheets don't affect the page", async () => {
  await showGrid();
  const selectorsOf = (rule: CSSRule | CSSStyleSheet): string[] =>
    rule instanceof CSSStyleRule
      ? rule.selectorText.split(/,(?![^(]*\))/).map((selector) => selector.trim())
      : "cssRules" in rule
        ? [...(rule.cssRules as CSSRuleList)].flatMap(selectorsOf)
        : [];
  const selectors = [...document.styleSheets]
    // The other style sheets belong to the page that runs the tests.
    .filter(
      ({ ownerNode }) => ownerNode instanceof Element && ownerNode.hasAttribute("data-vite-dev-id"),
    )
    .flatMap(selectorsOf);
  expect(selectors).toContain(".embedded-grid-item");
  expect(selectors.filter((selector) => !selector.startsWith(".embedded-"))).toEqual([]);
});

test("dragging a widget that can't be moved scrolls the page", async () => {
  const { changes } = await showGrid(false);
  await hand
    .fingerOn(page.getByText("Sales").element())
    .drag([10, 90], [10, 60], [10, 10], [10, -60]);
  await expect.poll(() => window.scrollY).toBeGreaterThan(0);
  expect(changes).toEqual([]);
});

test("an element of the page keeps the focus when its widget is redrawn with the same element", async () => {
  const element = document.createElement("button");
  const draw = (title: string, renderable = element) => (
    <EmbeddedTextsProvider texts={texts}>
      <AppState hostApi={{}}>
        <DynamicLayout
          breakpointConfigs={configs}
          widgets={[{ key: "1", title, layouts: [place("mobile", 0, 0, 2, 2)], renderable }]}
        />
      </AppState>
    </EmbeddedTextsProvider>
  );
  const { rerender } = await render(draw("Sales"));
  await expect.poll(() => element.isConnected).toBe(true);
  element.focus();
  await rerender(draw("Margin"));
  expect(document.activeElement).toBe(element);
  const other = document.createElement("button");
  await rerender(draw("Margin", other));
  expect([element.isConnected, other.isConnected]).toEqual([false, true]);
});

test("a dashboard opens only one data stream, even if it has grids in tabs", async () => {
  const opened = vi.fn();
  vi.stubGlobal("EventSource", function open(address: string) {
    opened(address);
    return { close() {} };
  });
  vi.stubGlobal("RuntimeConfig", {
    getInitData: () => ({ getPath: () => true }),
    getAPIUrl: (path: string) => `/${path}`,
    getSID: () => "7",
  });
  const levels = [1, 2, 2].map((level, index) => (
    <DynamicLayout
      key={String(index)}
      breakpointConfigs={configs}
      widgets={[]}
      levelDetails={{ level }}
    />
  ));
  await render(levels);
  expect(opened.mock.calls).toEqual([["/api/dashboards/7/stream"]]);
  vi.unstubAllGlobals();
});

test("the page's own widgets can be translated and spell-checked", async () => {
  const own = document.createElement("textarea");
  const target = document.body.appendChild(document.createElement("div"));
  const widget = { key: "Notes", layouts: [place("mobile", 0, 0, 2, 2)], renderable: own };
  mount(
    <AppState hostApi={{}}>
      <DynamicLayout breakpointConfigs={configs} widgets={[widget]} />
    </AppState>,
    target,
  );
  await expect.poll(() => own.isConnected).toBe(true);
  expect([own.translate, own.spellcheck]).toEqual([true, true]);
  unmount(target);
  target.remove();
});
