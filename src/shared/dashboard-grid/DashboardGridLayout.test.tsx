import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { mockIgnoredZoom } from "../ui/zoomFixture.ts";
import { DashboardGridLayout } from "./DashboardGridLayout.tsx";
import type { GridItems, LayoutItem } from "./layout/layoutItems.ts";
import { ResponsiveDashboardGridLayout } from "./ResponsiveDashboardGridLayout.tsx";
import type { GestureCallback, GridSettings } from "./settings.ts";

/** The size of columns and rows in pixels. These grids have no margins. */
const UNIT = 60;
const shape = { width: 6 * UNIT, cols: 6, rowHeight: UNIT, margin: [0, 0] } as const;

const sales: LayoutItem = { i: "Sales", x: 0, y: 0, w: 2, h: 2 };
const margin: LayoutItem = { i: "Margin", x: 4, y: 0, w: 2, h: 2 };

function textOf(layout: GridItems): string {
  return layout.map(({ i, x, y, w, h }) => `${i} ${x},${y} ${w}x${h}`).join("; ");
}

/** Shows a grid with two cells, and records the calls of its callbacks. */
async function showGrid(settings: Partial<GridSettings> = {}) {
  const calls: string[] = [];
  const list =
    (name: string): GestureCallback =>
    (_, old, item, placeholder) => {
      const marks = [placeholder?.placeholder && "placeholder", placeholder?.static && "static"];
      calls.push(
        [name, textOf([old]), item && textOf([item]), ...marks].filter(Boolean).join(" | "),
      );
    };
  const cells = ["Sales", "Margin"].map((title) => (
    <div key={title} className="host-cell">
      <b>{title}</b> <input size={2} />
    </div>
  ));
  const draw = (more: Partial<GridSettings> = {}) => (
    <DashboardGridLayout
      {...shape}
      layout={[sales, margin]}
      onDragStart={list("onDragStart")}
      onDrag={list("onDrag")}
      onDragStop={list("onDragStop")}
      onResizeStart={list("onResizeStart")}
      onResize={list("onResize")}
      onResizeStop={list("onResizeStop")}
      onLayoutChange={(layout) => calls.push(`onLayoutChange | ${textOf(layout)}`)}
      {...settings}
      {...more}
    >
      {more.children ?? cells}
    </DashboardGridLayout>
  );
  const { rerender } = await render(draw());
  return { calls, redraw: (more: Partial<GridSettings>) => rerender(draw(more)) };
}

function cellOf(title: string): HTMLElement {
  const cell = page.getByText(title, { exact: true }).element().closest(".embedded-grid-item");
  if (!(cell instanceof HTMLElement)) throw new Error(`${title} stands in no cell.`);
  return cell;
}

/** Returns the column and row of a cell. */
function placeOf(title: string): readonly number[] {
  const cell = cellOf(title).getBoundingClientRect();
  const grid = document.querySelector(".embedded-grid-layout")?.getBoundingClientRect();
  const distances = [cell.left - (grid?.left ?? 0), cell.top - (grid?.top ?? 0)];
  // Rounded, because a held cell follows the finger, whose position is not exact.
  return distances.map((distance) => Math.round((10 * distance) / UNIT) / 10);
}

test("calls the page's callbacks for each step of a drag, and `onLayoutChange` at its end", async () => {
  const { calls } = await showGrid();
  await hand.fingerOn(cellOf("Sales")).drag([10, 90], [10 + UNIT, 90 + UNIT]);
  const handle = cellOf("Margin").querySelector(".embedded-resizable-handle-se");
  if (handle) await hand.fingerOn(handle).drag([9, 9], [9 - UNIT, 9]);
  await expect
    .poll(() => calls)
    .toEqual([
      "onDragStart | Sales 0,0 2x2 | Sales 0,0 2x2",
      "onDrag | Sales 0,0 2x2 | Sales 1,1 2x2 | placeholder",
      "onDragStop | Sales 0,0 2x2 | Sales 1,1 2x2",
      "onLayoutChange | Sales 1,1 2x2; Margin 4,0 2x2",
      "onResizeStart | Margin 4,0 2x2 | Margin 4,0 2x2",
      "onResize | Margin 4,0 2x2 | Margin 4,0 1x2 | static",
      "onResizeStop | Margin 4,0 2x2 | Margin 4,0 1x2",
      "onLayoutChange | Sales 1,1 2x2; Margin 4,0 1x2",
    ]);
});

test("a cell that was moved onto a larger one is on top, and can be dragged again", async () => {
  const large = { ...margin, x: 2, w: 4, h: 4 };
  await showGrid({ layout: [sales, large], overlappingWidgets: true });
  await hand.fingerOn(cellOf("Sales")).drag([10, 90], [10 + 3 * UNIT, 90 + UNIT]);
  await expect.poll(() => placeOf("Sales")).toEqual([3, 1]);
  const { left, top } = cellOf("Sales").getBoundingClientRect();
  const uppermost = () => document.elementFromPoint(left + 10, top + 90);
  await expect.poll(uppermost).toBe(cellOf("Sales"));
});

test("after a tap on a cell, only `onDragStart` is called", async () => {
  const { calls } = await showGrid();
  await hand.fingerOn(cellOf("Sales")).drag([10, 90], [11, 91]);
  expect(calls).toEqual(["onDragStart | Sales 0,0 2x2 | Sales 0,0 2x2"]);
});

test.each<[string, Partial<GridSettings>, number[]]>([
  ["can move anywhere", {}, [3, 4]],
  [
    "stays within the bounds of the grid",
    { isBounded: true, autoSize: false, style: { height: 180 } },
    [3, 1],
  ],
  [
    "leaves the bounds if its layout item allows this",
    { isBounded: true, layout: [{ ...sales, isBounded: false }] },
    [3, 4],
  ],
  ["stops at the last row", { maxRows: 5 }, [3, 3]],
  [
    "moves as far as the pointer in a grid that the page has enlarged",
    { transformScale: 2 },
    [2, 2],
  ],
  [
    "stays under the finger if the grid is scaled",
    { style: { scale: 2, transformOrigin: "0 0" } },
    [4, 4],
  ],
  ["doesn't move if the grid forbids dragging", { isDraggable: false }, [0, 0]],
  ["doesn't move if it is static", { layout: [{ ...sales, static: true }] }, [0, 0]],
  [
    "moves if only its layout item allows dragging",
    { isDraggable: false, layout: [{ ...sales, isDraggable: true }] },
    [3, 4],
  ],
  [
    "doesn't move if the user holds a part that can't be dragged",
    { draggableCancel: ".host-cell" },
    [0, 0],
  ],
  [
    "doesn't move if the user holds it beside its handle",
    { layout: [{ ...sales, draggableHandle: "input" }] },
    [0, 0],
  ],
])("a dragged cell %s", async (_, settings, place) => {
  await showGrid(settings);
  await hand.fingerOn(cellOf("Sales")).drag([10, 90], [30, 90], [10 + 3 * UNIT, 90 + 4 * UNIT]);
  await expect.poll(() => placeOf("Sales")).toEqual(place);
});

test("the cursor shows by which part the user can drag a cell", async () => {
  await showGrid({ layout: [{ ...sales, draggableHandle: "b" }, margin] });
  const cursorOver = async (element: Element) => {
    await userEvent.hover(element);
    return getComputedStyle(element).cursor;
  };
  expect(await cursorOver(page.getByText("Sales").element())).toBe("move");
  expect(await cursorOver(cellOf("Sales"))).toBe("auto");
});

test("in a zoomed page, a cell stays under the finger and moves by one column per key", async () => {
  mockIgnoredZoom();
  const layout = [{ ...sales, draggableHandle: "b" }, margin];
  await showGrid({ layout, style: { zoom: 2.5 } });
  const at = (column: number) => [2.5 * (column * UNIT + 20), 2.5 * 10] as const;
  await hand.fingerOn(document.documentElement).drag(at(0), at(1), at(2));
  await expect.poll(() => placeOf("Sales")).toEqual([2, 0]);
  const key = new KeyboardEvent("keydown", { key: "ArrowLeft", bubbles: true });
  page.getByText("Sales").element().dispatchEvent(key);
  await expect.poll(() => placeOf("Sales")).toEqual([1, 0]);
});

test("a held cell returns to its position when the breakpoint changes", async () => {
  const { calls, redraw } = await showGrid({ breakpoint: "desktop" });
  const finger = hand.fingerOn(cellOf("Sales"));
  await finger.press([10, 90]);
  await finger.move([10 + UNIT, 90 + UNIT]);
  await expect.poll(() => placeOf("Sales")).toEqual([1, 1]);
  await redraw({ breakpoint: "mobile", layout: [margin, { ...sales, y: 3 }] });
  await finger.move([10 + 2 * UNIT, 90 + UNIT]);
  await finger.lift();
  expect(calls).toContain("onDragStop | Sales 0,0 2x2 | Sales 0,0 2x2");
  expect(placeOf("Sales")).toEqual([0, 3]);
});

test("the placeholder disappears if a cell is removed while the user drags it", async () => {
  const { calls, redraw } = await showGrid();
  const finger = hand.fingerOn(cellOf("Sales"));
  await finger.press([10, 90]);
  await finger.move([10 + UNIT, 90 + UNIT]);
  await expect.poll(() => placeOf("Sales")).toEqual([1, 1]);
  await redraw({ children: <div key="Margin">Margin</div> });
  expect(document.querySelector(".embedded-grid-placeholder")).toBeNull();
  expect(calls).toContain("onDragStop | Sales 0,0 2x2");
  await finger.lift();
});

test("the user can continue a drag after the pressed element was replaced", async () => {
  const { redraw } = await showGrid();
  const finger = hand.fingerOn(cellOf("Sales"));
  await finger.press([10, 10]);
  await finger.move([10, 10 + UNIT]);
  const cells = ["Sales", "Margin"].map((title) => (
    <div key={title}>
      <b key="new">{title}</b>
    </div>
  ));
  await redraw({ children: cells });
  for (const rows of [2, 3, 4]) await finger.move([10, 10 + rows * UNIT]);
  await finger.lift();
  await expect.poll(() => placeOf("Sales")).toEqual([0, 4]);
});

test("while the user drags a cell, a second finger can't drag another one", async () => {
  await showGrid();
  const finger = hand.fingerOn(cellOf("Sales"));
  await finger.press([10, 90]);
  await finger.move([10, 90 + UNIT]);
  const press = { bubbles: true, isPrimary: true, pointerId: 99, button: 0 };
  cellOf("Margin").dispatchEvent(new PointerEvent("pointerdown", press));
  window.dispatchEvent(new PointerEvent("pointermove", { ...press, clientX: 300, clientY: 300 }));
  await finger.lift();
  await expect.poll(() => placeOf("Sales")).toEqual([0, 1]);
  expect(placeOf("Margin")).toEqual([4, 0]);
});

test("a cell returns to its position if the mouse button was released outside of the window", async () => {
  // The simulated pointer can't be captured.
  const capture = vi.spyOn(Element.prototype, "setPointerCapture").mockReturnValue();
  await showGrid();
  const point = (type: string, clientX: number, buttons = 1) => {
    const mouse = { pointerId: 1, isPrimary: true, buttons, clientX };
    cellOf("Sales").dispatchEvent(new PointerEvent(type, { bubbles: true, ...mouse }));
  };
  point("pointerdown", 10);
  point("pointermove", 10 + UNIT);
  await expect.poll(() => placeOf("Sales")).toEqual([1, 0]);
  for (const x of [2 * UNIT, 3 * UNIT]) point("pointermove", x, 0);
  await expect.poll(() => placeOf("Sales")).toEqual([0, 0]);
  capture.mockRestore();
});

test("a dragged cell stays under the finger while the page scrolls", async () => {
  await showGrid({ style: { marginBlock: 900 } });
  scrollTo(0, 700);
  const finger = hand.fingerOn(cellOf("Sales"));
  await finger.press([10, 90]);
  await finger.move([10 + UNIT, 90]);
  scrollBy(0, 2 * UNIT);
  await expect.poll(() => placeOf("Sales")).toEqual([1, 2]);
  await finger.lift();
  await expect.poll(() => placeOf("Sales")).toEqual([1, 2]);
});

test("the Tab key reaches the cells in the order of their positions", async () => {
  const { redraw } = await showGrid({ layout: [{ ...sales, y: 2 }, margin] });
  const focused = () => document.activeElement?.closest(".host-cell")?.textContent?.trim();
  await hand.press("Tab");
  expect(focused()).toBe("Margin");
  await hand.press("Tab");
  expect(focused()).toBe("Sales");
  await redraw({ layout: [sales, { ...margin, x: 2 }] });
  await hand.press("Tab");
  expect(focused()).toBe("Margin");
});

test("the grid is as high as its cells, and has the class, height and ref that the page sets", async () => {
  const innerRef = { current: null as HTMLElement | null };
  const layout = [{ ...sales, h: 4 }, margin];
  const { redraw } = await showGrid({
    innerRef,
    layout,
    className: "mine",
    rowHeight: 150,
    margin: [10, 10],
  });
  expect(innerRef.current?.className).toBe("embedded-grid-layout mine");
  expect(innerRef.current?.offsetHeight).toBe(650);
  await redraw({ autoSize: false, style: { height: 300 } });
  expect(innerRef.current?.offsetHeight).toBe(300);
});

test("a link dropped on the grid gets a position there, and its placeholder disappears", async () => {
  const dropped: string[] = [];
  const onDrop = (layout: GridItems, { i }: LayoutItem, { dataTransfer }: DragEvent) =>
    dropped.push(i, textOf(layout), dataTransfer?.getData("text/uri-list") ?? "");
  await render(<a href="#note">Note</a>);
  const { calls } = await showGrid({
    isDroppable: true,
    droppingItem: { i: "new", w: 2, h: 1 },
    onDrop,
  });
  const grid = document.querySelector(".embedded-grid-layout");
  if (!grid) throw new Error("There is no grid.");
  await userEvent.dragAndDrop(page.getByText("Note"), grid, {
    targetPosition: { x: 130, y: 70 },
    steps: 5,
  });
  await expect
    .poll(() => dropped)
    .toEqual([
      "new",
      "Sales 0,0 2x2; Margin 4,0 2x2; new 2,1 2x1",
      expect.stringContaining("#note"),
    ]);
  expect(calls.filter((call) => /Stop|Change/.test(call))).toEqual([]);
  await expect.poll(() => document.querySelector(".embedded-grid-placeholder")).toBeNull();
});

test("if hundreds of cells get another width, the visible ones are drawn first", async () => {
  const titles = Array.from({ length: 240 }, (_, index) => `Store ${index}`);
  const layout = titles.map((i, index) => ({
    i,
    x: index % 6,
    y: Math.floor(index / 6),
    w: 1,
    h: 1,
  }));
  const cells = titles.map((title) => <div key={title}>{title}</div>);
  const draw = (width: number) => (
    <DashboardGridLayout {...shape} width={width} layout={layout}>
      {cells}
    </DashboardGridLayout>
  );
  const { rerender } = await render(draw(360));
  await expect.element(page.getByText("Store 239")).toBeInTheDocument();
  const steps: Set<Node>[] = [];
  const observer = new MutationObserver((records) => {
    steps.push(new Set(records.map(({ target }) => target)));
    expect(document.documentElement.scrollWidth).toBe(innerWidth);
  });
  observer.observe(document.body, { subtree: true, attributeFilter: ["style"] });
  await rerender(draw(180));
  await expect.poll(() => cellOf("Store 239").offsetWidth).toBe(30);
  observer.disconnect();
  expect(steps[0]).toContain(cellOf("Store 42"));
  expect(Math.max(...steps.map(({ size }) => size))).toBeLessThan(50);
});

test("each breakpoint keeps its own layout, which is first derived from a wider one", async () => {
  const onBreakpointChange = vi.fn();
  const onLayoutChange = vi.fn();
  const draw = (width: number) => (
    <ResponsiveDashboardGridLayout
      width={width}
      breakpoints={{ phone: 0, tablet: 300 }}
      cols={{ phone: 3, tablet: 6 }}
      margin={{ phone: [0, 0], tablet: [0, 0] }}
      layouts={{ tablet: [sales, margin] }}
      rowHeight={UNIT}
      onBreakpointChange={onBreakpointChange}
      onLayoutChange={onLayoutChange}
    >
      <div key="Sales">Sales</div>
      <div key="Margin">Margin</div>
    </ResponsiveDashboardGridLayout>
  );
  const { rerender } = await render(draw(360));
  await hand.fingerOn(cellOf("Sales")).drag([10, 90], [10 + UNIT, 90 + UNIT]);
  await expect.poll(() => onLayoutChange.mock.calls.length).toBe(1);
  await rerender(draw(180));
  expect([placeOf("Sales"), placeOf("Margin")]).toEqual([
    [1, 1],
    [1, 0],
  ]);
  await hand.fingerOn(cellOf("Margin")).drag([10, 20], [10 - UNIT, 20]);
  await expect.poll(() => placeOf("Margin")).toEqual([0, 0]);
  await rerender(draw(360));
  expect([placeOf("Sales"), placeOf("Margin")]).toEqual([
    [1, 1],
    [4, 0],
  ]);
  expect(onBreakpointChange.mock.calls).toEqual([
    ["tablet", 6],
    ["phone", 3],
    ["tablet", 6],
  ]);
  const layouts = onLayoutChange.mock.lastCall?.[1];
  expect(Object.keys(layouts)).toEqual(["tablet", "phone"]);
});

test("a cell that the layout doesn't contain is at the position in its `data-grid`", async () => {
  await render(
    <DashboardGridLayout {...shape}>
      <div key="Sales" data-grid={{ x: 3, y: 1, w: 2, h: 2 }}>
        Sales
      </div>
    </DashboardGridLayout>,
  );
  expect(placeOf("Sales")).toEqual([3, 1]);
});
