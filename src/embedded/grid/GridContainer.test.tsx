import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { cleanup, render } from "vitest-browser-react";
import { ViewerRecord } from "../../../sample-viewer/dashboard/ViewerRecord.ts";
import { hand } from "../../../tests/hand.ts";
import { uuid } from "../../shared/core/uuid.ts";
import { ignoreStrayTaps } from "../../shared/ui/input/taps.ts";
import "../../shared/ui/design.css";
import { mockIgnoredZoom } from "../../shared/ui/zoomFixture.ts";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import type { HandlerRequest } from "../widget/WidgetRequestQueue.ts";
import { WidgetState } from "../widget/WidgetState.tsx";
import { GridBody } from "./drawing/GridBody.tsx";
import { GridContainer, GridStateProvider } from "./GridContainer.tsx";
import { GridWidget } from "./GridWidget.ts";
import { GridMenuView } from "./menus/GridMenuView.tsx";

const EVIL = '<img src="x" onerror="globalThis.wasRun = true">';
ignoreStrayTaps("body");

const texts = await loadEmbeddedTexts("english");

function makeSwapGrid() {
  const fields = ["sales", "own", ...Array.from({ length: 20 }, (_, index) => `m${index}`)];
  const headers = fields.map((dataIndex) => ({ dataIndex, text: dataIndex, width: 80 }));
  const own = { headerSubType: "customField", userDefinedVariableName: "Forecast" };
  const row = (index: number) => ({
    rowId: `r${index}`,
    member: index === 0 ? EVIL : `Store ${index}`,
    sales_inlineStyle: "background:url(https://spy.test/a.png)",
    hostcode: `r${index}`,
    groupBy: 1,
    leaf: index > 1,
    sales: "1,234",
    own: "5",
    ...(index === 1 && { children: [{ rowId: "c", member: "Till 1", groupBy: 2, leaf: true }] }),
  });
  return {
    columns: {
      headerTrees: [{ id: "member" }, ...fields.map((id) => ({ id }))],
      headerMap: {
        member: {
          dataIndex: "member",
          text: EVIL,
          width: 120,
          color: "red;position:fixed;background:url(/spy)",
        },
        ...Object.fromEntries(headers.map((header) => [header.dataIndex, header])),
        sales: {
          dataIndex: "sales",
          text: "Sales of\nall the stores in the country",
          width: 80,
          sortable: true,
        },
        own: { dataIndex: "own", text: "Forecast", width: 80, ...own },
      },
    },
    records: Array.from({ length: 200 }, (_, index) => row(index)),
    rowTotals: [{ rowId: "total", member: "Total", sales: "9" }],
  };
}

async function show(gridFields: object = {}, widgetFields: object = {}) {
  const swapGrid = { ...makeSwapGrid(), ...gridFields };
  const widgetRecord = new ViewerRecord({ id: 1, type: "comparative", swapGrid, ...widgetFields });
  const sendRequest = vi.fn(async (_request: HandlerRequest) => ({}));
  const grid = new GridWidget({
    widgetRecord,
    widgetId: 1,
    sendRequest,
    updateWidget: () => undefined,
    invokeApi: () => undefined,
  });
  const draw = (key: string) => (
    <EmbeddedTextsProvider texts={texts}>
      <div className="widgetgrid-theme" style={{ width: 380, height: 400 }}>
        <GridBody key={key} grid={grid} />
        <GridMenuView menu={grid.menu} />
      </div>
    </EmbeddedTextsProvider>
  );
  const { rerender } = await render(draw("first"));
  // The headers get their controls after the first paint.
  await expect.poll(() => document.querySelector(".resize-handle")).not.toBeNull();
  const listSavedWidths = () => sendRequest.mock.calls.flatMap(([{ columns = [] }]) => columns);
  return { grid, sendRequest, listSavedWidths, drawAnew: () => rerender(draw(uuid())) };
}

/** Shows a grid that sends no figures. `listEntered` returns them instead, with the keys of their rows. */
async function showForEntry(fields?: object) {
  const shown = await show(fields);
  const save = vi.spyOn(shown.grid.sentFigures, "save").mockResolvedValue();
  const listEntered = () => save.mock.calls.map(([{ line }, value]) => [line.key, value]);
  return { ...shown, listEntered };
}

/** Dispatches a pointer event at the right edge of a column's header. */
function point(column: string, type: string, clientX: number, more: PointerEventInit = {}) {
  const handle = document.querySelector(`[data-header-id=${column}] .resize-handle`);
  const event = { pointerId: 1, buttons: 1, clientX, bubbles: true, ...more };
  handle?.dispatchEvent(new PointerEvent(type, event));
}

const boxOf = (selector: string) => document.querySelector(selector)?.getBoundingClientRect();

test("a grid that opens at a selected row shows all of it, also below headers with several lines", async () => {
  const encodedHostCode = "selected";
  const records = makeSwapGrid().records.map((row, index) => ({
    ...row,
    ...(index === 100 && { encodedHostcode: encodedHostCode }),
  }));
  const selectedMember = { index: 100, encodedHostCode };
  await show({ records }, { selectedMember, scrollWhenZero: 1 });
  await expect.element(page.getByText("Store 100", { exact: true })).toBeVisible();
  const bottom = boxOf(".grid-row.is-selected")?.bottom;
  expect(bottom).toBeLessThanOrEqual(boxOf(".widgetgrid-totals")?.top ?? 0);
});

test("headers, names and totals stay visible during scrolling, and headers are as high as their texts", async () => {
  await show();
  await expect.element(page.getByText("Total", { exact: true })).toBeVisible();
  const scroller = document.querySelector(".widgetgrid-scroller");
  const measure = () => [
    boxOf('[data-header-id="member"]')?.left,
    boxOf(".widgetgrid-totals")?.bottom,
    boxOf(".widgetgrid-header")?.top,
  ];
  // The texts wrap differently when the font has loaded.
  await document.fonts.ready;
  const heightOf = (selector: string) => boxOf(selector)?.height ?? Number.NaN;
  const labelHeight = () => heightOf("[data-header-id=sales] > span");
  await expect.poll(() => heightOf(".widgetgrid-header") - labelHeight()).toBeGreaterThanOrEqual(9);
  expect(labelHeight()).toBeGreaterThan(40);
  const before = measure();
  scroller?.scrollTo(900, 2400);
  await expect.element(page.getByText("Store 100", { exact: true })).toBeVisible();
  await expect.element(page.getByText("m12")).toBeVisible();
  expect(measure()).toEqual(before);
});

test("the header of several columns stays visible while one of these columns is", async () => {
  const { headerMap } = makeSwapGrid().columns;
  const dates = "1 Jan 2026 - 20 Dec 2026";
  const children = ["sales", "m0", "m1", "m2"].map((id) => ({ id }));
  const others = ["m3", "m4", "m5", "m6", "m7", "m8", "m9"].map((id) => ({ id }));
  await show({
    columns: {
      headerMap: { ...headerMap, year: { text: dates } },
      headerTrees: [{ id: "member" }, { id: "year", children }, ...others],
    },
  });
  const label = page.getByText(dates);
  await expect.element(label).toBeVisible();
  document.querySelector(".widgetgrid-scroller")?.scrollTo(120, 0);
  const startOf = () => label.element().getBoundingClientRect().left;
  await expect.poll(startOf).toBeGreaterThan(boxOf("[data-header-id=member]")?.right ?? Infinity);
  await expect.poll(() => boxOf("[data-header-id=sales]")?.left).toBeLessThan(startOf());
});

test("a figure that is partly covered by the names fades out beside them", async () => {
  await show();
  await expect.element(page.getByText("1,234").first()).toBeVisible();
  const scroller = document.querySelector(".widgetgrid-scroller") as HTMLElement;
  const names = boxOf("[data-header-id=member]")?.width ?? Number.NaN;
  scroller.scrollTo(30, 0);
  const fade = () => getComputedStyle(scroller).maskImage;
  await expect.poll(fade).toContain(`rgb(0, 0, 0) ${names}px, rgba(0, 0, 0, 0) 0px`);
  await expect.poll(fade).toContain(`rgb(0, 0, 0) ${names + 28}px`);
});

test("the name of a sorted column is level with the other names", async () => {
  await show({ sortInfo: { field: "m0", direction: "DESC" } });
  await expect.element(page.getByText("m0▼")).toBeVisible();
  const topOf = (column: string) => boxOf(`[data-header-id=${column}] > span`)?.top;
  expect(topOf("m0")).toBe(topOf("m1"));
});

const LINE_PX = 14;

test.each([
  ["is cut off, so that rows are visible below it", 100, 200, true],
  ["is shown completely above a single row", 18, 1, false],
])("a long header %s", async (_, words, count, isCut) => {
  const own = { dataIndex: "own", text: "Plan ".repeat(words).trim(), width: 80 };
  const headerTrees = [{ id: "member" }, { id: "own" }];
  const headerMap = { ...makeSwapGrid().columns.headerMap, own };
  const records = makeSwapGrid().records.slice(0, count);
  await show({ columns: { headerTrees, headerMap }, records });
  await document.fonts.ready;
  const label = document.querySelector("[data-header-id=own] > span");
  await expect.poll(() => (boxOf(".widgetgrid-header")?.height ?? 0) > 100).toBe(true);
  const { scrollHeight = 0, clientHeight = 0 } = label ?? {};
  expect(scrollHeight - clientHeight > LINE_PX).toBe(isCut);
  const { left = 0, bottom = 0 } = boxOf(".widgetgrid-header") ?? {};
  const below = document.elementFromPoint(left + 60, bottom + 12);
  expect(below?.closest(".grid-row")).toBeTruthy();
});

test("new columns replace all old headers, even if a group and its column had the same id", async () => {
  const describe = (...names: string[]) => ({
    headerTrees: names.map((name) => ({ id: `${name}s`, children: [{ id: name }] })),
    headerMap: Object.fromEntries(
      names.flatMap((name) => [
        [name, { dataIndex: name, text: name }],
        [`${name}s`, { dataIndex: name, text: `${name}s` }],
      ]),
    ),
  });
  const { grid } = await show({ columns: describe("month", "week") });
  onTestFinished(grid.mount());
  await expect.element(page.getByText("weeks")).toBeVisible();
  grid.host.widgetRecord.apply({ swapGrid: { columns: describe("day") } });
  await expect.element(page.getByText("days")).toBeVisible();
  const headers = document.querySelectorAll(".widgetgrid-header-cell .customHeaderLabel");
  expect([...headers].map(({ textContent }) => textContent)).toEqual(["day", "days"]);
});

test("a grid that gets fewer columns, and then many again, starts at the first column", async () => {
  const { grid } = await show();
  onTestFinished(grid.mount());
  const scroller = page.getByRole("treegrid").element();
  const { headerMap, headerTrees } = makeSwapGrid().columns;
  const take = async (count: number) => {
    const columns = { headerMap, headerTrees: headerTrees.slice(0, count) };
    grid.host.widgetRecord.apply({ swapGrid: { ...makeSwapGrid(), columns } });
    const headers = page.getByRole("columnheader");
    await expect.poll(() => headers.elements().length).toBe(count);
  };
  await expect.element(page.getByText("Store 1", { exact: true })).toBeVisible();
  scroller.scrollTo(900, 0);
  await expect.element(page.getByText("m12")).toBeInViewport();
  await take(2);
  expect(scroller.scrollLeft).toBe(0);
  await take(20);
  // On some systems, the height also changes when a scrollbar appears.
  const box = document.querySelector<HTMLElement>(".widgetgrid-theme");
  if (box) box.style.height = "380px";
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(scroller.scrollLeft).toBe(0);
});

test("the figures are visible on a page that is read from right to left", async () => {
  document.documentElement.dir = "rtl";
  onTestFinished(() => document.documentElement.removeAttribute("dir"));
  await show();
  await expect.element(page.getByText("5", { exact: true }).first()).toBeInViewport();
});

test("the visible rows stay in place when other rows are added above them", async () => {
  const { grid } = await show();
  document.querySelector(".widgetgrid-scroller")?.scrollTo(0, 2410);
  const row = page.getByText("Store 102", { exact: true });
  await expect.element(row).toBeVisible();
  const { top } = row.element().getBoundingClientRect();
  const [, line] = grid.rows.lines;
  if (line) await grid.rowExpansion.expand(line);
  await expect.poll(() => grid.rows.lines.length).toBe(201);
  expect(row.element().getBoundingClientRect().top).toBe(top);
});

test("a grid that was hidden shows the same rows again, even if others were added above them", async () => {
  const { grid } = await show();
  const around = document.querySelector<HTMLElement>(".widgetgrid-theme") as HTMLElement;
  document.querySelector(".widgetgrid-scroller")?.scrollTo(0, 2410);
  await expect.element(page.getByText("Store 102", { exact: true })).toBeVisible();
  around.style.display = "none";
  const [, line] = grid.rows.lines;
  if (line) await grid.rowExpansion.expand(line);
  await expect.poll(() => grid.rows.lines.length).toBe(201);
  around.style.display = "";
  await expect.element(page.getByText("Store 102", { exact: true })).toBeVisible();
});

test("names and styles from the server can't run scripts or load files", async () => {
  await show();
  await expect.element(page.getByText(EVIL).first()).toBeVisible();
  expect(document.querySelector(".widgetgrid img")).toBeNull();
  expect(document.querySelector(".widgetgrid")?.outerHTML).not.toContain("url(");
  const labels = [...document.querySelectorAll(".customHeaderLabel")];
  expect(labels.map((label) => getComputedStyle(label).position)).not.toContain("fixed");
  expect(globalThis).not.toHaveProperty("wasRun");
});

test("a row is highlighted as soon as its member is selected", async () => {
  const { grid } = await show();
  grid.selection.showAsSelected(grid.rows.lines[2]);
  await expect.poll(() => document.querySelector(".is-selected")?.textContent).toBe("Store 2");
});

const drawWidget = (widgetRecord: ViewerRecord) => (
  <EmbeddedTextsProvider texts={texts}>
    <div style={{ height: 400 }}>
      <WidgetState widgetRecord={widgetRecord}>
        <GridStateProvider>
          <GridContainer />
        </GridStateProvider>
      </WidgetState>
    </div>
  </EmbeddedTextsProvider>
);

test("when the view is drawn for another widget, it shows the rows of that widget", async () => {
  const draw = (member: string) => {
    const records = [{ rowId: member, hostcode: member, member, checked: false, leaf: true }];
    return drawWidget(new ViewerRecord({ id: 1, swapGrid: { ...makeSwapGrid(), records } }));
  };
  const { rerender } = await render(draw("Ghent"));
  await expect.element(page.getByText("Ghent")).toBeVisible();
  await rerender(draw("Lille"));
  await expect.element(page.getByText("Lille")).toBeVisible();
  await expect.element(page.getByText("Ghent")).not.toBeInTheDocument();
});

test.each([
  ["its pages have another size", { paging: { currentPage: 1, totalPages: 4, pageSize: 50 } }],
  ["its rows get headers", { rows: { renderHeaders: true } }],
])("the view starts at the first row again if %s", async (_, fields) => {
  const paging = { currentPage: 1, totalPages: 2, pageSize: 100 };
  const widgetRecord = new ViewerRecord({ id: 1, swapGrid: { ...makeSwapGrid(), paging } });
  await render(drawWidget(widgetRecord));
  const findScroller = () => document.querySelector(".widgetgrid-scroller");
  findScroller()?.scrollTo(0, 480);
  await expect.element(page.getByText("Store 25", { exact: true })).toBeVisible();
  widgetRecord.apply({ swapGrid: fields });
  await expect.poll(() => findScroller()?.scrollTop).toBe(0);
});

test("keys expand rows, and Enter or a digit starts to edit a figure", async () => {
  const { grid, sendRequest, listEntered } = await showForEntry();
  const scroller = document.querySelector<HTMLElement>(".widgetgrid-scroller");
  scroller?.focus();
  await userEvent.keyboard("{ArrowDown}{ArrowRight}");
  await expect.element(page.getByText("Till 1")).toBeVisible();
  await userEvent.keyboard("{ArrowLeft}");
  await expect.element(page.getByText("Till 1")).not.toBeInTheDocument();
  expect(sendRequest).toHaveBeenCalledTimes(1);

  await userEvent.keyboard("{ArrowRight}{ArrowRight}{ArrowRight}");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("textbox", { name: "Forecast" })).toHaveValue("5");
  await userEvent.keyboard("{Escape}7{Enter}");
  expect(listEntered()).toEqual([["r1", 7]]);
  await userEvent.keyboard("0,500{Enter}");
  await expect.element(page.getByRole("textbox")).toBeInvalid();
  await userEvent.keyboard("{Control>}a{/Control}(9){Enter}");
  expect(listEntered().at(-1)).toEqual(["r1", -9]);
  await userEvent.keyboard("8{Escape}");
  await expect.element(page.getByRole("textbox")).not.toBeInTheDocument();
  expect(listEntered()).toHaveLength(2);
  expect(document.activeElement).toBe(scroller);
  expect(grid.rows.lines[1]?.row?.own).toBe("5");
});

test("the current cell tells screen readers whether its row is checked, selected and expanded", async () => {
  const records = makeSwapGrid().records.map((record) => ({ ...record, checked: false }));
  const { grid } = await show({ records });
  const scroller = document.querySelector<HTMLElement>(".widgetgrid-scroller");
  const readCurrent = () => {
    const cell = document.getElementById(scroller?.getAttribute("aria-activedescendant") ?? "");
    return [cell?.ariaSelected, cell?.ariaCurrent, cell?.ariaExpanded];
  };
  scroller?.focus();
  await userEvent.keyboard("{ArrowDown}{ArrowDown}");
  expect(readCurrent()).toEqual(["false", null, null]);
  await userEvent.keyboard(" ");
  await expect.poll(readCurrent).toEqual(["true", null, null]);
  grid.selection.showAsSelected(grid.rows.lines[2]);
  await expect.poll(readCurrent).toEqual(["true", "true", null]);
  await userEvent.keyboard("{ArrowUp}");
  expect(readCurrent()).toEqual(["false", null, "false"]);
  await userEvent.keyboard("{ArrowRight}");
  await expect.poll(readCurrent).toEqual(["false", null, "true"]);
});

test("a figure that the user is typing stays with its member when an answer moves the row", async () => {
  const { grid } = await show();
  const end = grid.mount();
  const cell = [...document.querySelectorAll("[data-pane=middle-rows] .grid-row")][2]?.children[1];
  await userEvent.dblClick(cell as Element);
  await userEvent.keyboard("12");
  const records = makeSwapGrid().records.slice(0, 8).reverse();
  grid.host.widgetRecord.apply({ swapGrid: { records } });
  const topOf = (element: Element) => element.getBoundingClientRect().top;
  const measure = () =>
    topOf(page.getByRole("textbox").element()) - topOf(page.getByText("Store 2").element());
  await expect.poll(measure).toBeCloseTo(0, -1);
  await expect.element(page.getByRole("textbox")).toHaveValue("12");
  end();
});

/** Shows a message like an old script of the page: without a `dialog`, but with a separate mask. */
function openMessage(): HTMLElement {
  const message = document.createElement("div");
  message.innerHTML = `<div style="position:fixed;inset:0;z-index:9"></div>
    <button style="position:fixed;top:450px;left:0;z-index:10">Close</button>`;
  const button = message.querySelector("button") as HTMLElement;
  button.onclick = () => message.remove();
  document.body.append(message);
  return button;
}

/** Events during which the field of a figure loses the focus. Some of them give it back. */
const interruptions: Readonly<Record<string, (field: HTMLElement) => Promise<unknown>>> = {
  "a click into another window": async (field) => {
    // A click brings the window to the front again.
    field.blur();
    const comeBack = () => window.dispatchEvent(new Event("focus"));
    addEventListener("pointerdown", comeBack, { once: true });
    await userEvent.click(document.body, { position: { x: 385, y: 450 } });
  },
  "a message over the page": async () => {
    const message = document.createElement("dialog");
    const button = document.createElement("button");
    button.textContent = "Close";
    button.onclick = () => message.remove();
    message.append(button);
    document.body.append(message);
    message.showModal();
    await userEvent.click(button);
  },
  "a message that is no dialog and keeps the focus": async () => {
    const message = document.createElement("button");
    message.textContent = "Close";
    message.style.cssText = "position:fixed;inset:0;z-index:9";
    message.onclick = () => message.remove();
    document.body.append(message);
    message.focus();
    await userEvent.click(message);
  },
  "a message beside the grid that takes the focus": async () => {
    const button = openMessage();
    button.previousElementSibling?.remove();
    button.focus();
    await userEvent.click(button);
  },
  "a message with a mask that doesn't take the focus": async () => {
    const button = openMessage();
    button.onmousedown = (event) => event.preventDefault();
    await userEvent.click(button.previousElementSibling as Element);
    await userEvent.click(button);
  },
  "a press on the grid's scrollbar": async (field) => {
    const scroller = field.parentElement?.querySelector<HTMLElement>(".widgetgrid-scroller");
    const { left = 0, right = 0 } = scroller?.getBoundingClientRect() ?? {};
    for (const clientX of [right + 1, left - 1]) {
      scroller?.dispatchEvent(new MouseEvent("mousedown", { bubbles: true, clientX }));
      scroller?.focus();
    }
  },
  "a change of the column's width": async () => {
    const edge = document.querySelector("[data-header-id=sales] .resize-handle") as Element;
    await userEvent.dragAndDrop(edge, page.getByText("m0", { exact: true }));
  },
  "a mask that takes the focus": async () => {
    const mask = document.createElement("page-mask");
    mask.tabIndex = -1;
    document.body.append(mask);
    mask.focus();
    await userEvent.keyboard("0");
    mask.remove();
  },
  "a mask that makes the grid inert": async (field) => {
    const around = field.closest<HTMLElement>(".widgetgrid-theme");
    if (!around) throw new Error("There is no grid.");
    around.inert = true;
    await userEvent.keyboard("0");
    around.inert = false;
  },
};

test.each(Object.entries(interruptions))(
  "the user can finish a figure after %s",
  async (name, interrupt) => {
    const { listEntered } = await showForEntry();
    const cells = "[data-pane=middle-rows] .grid-row > :nth-child(2)";
    await userEvent.click(document.querySelectorAll(cells)[4] as Element);
    await userEvent.keyboard("25");
    await interrupt(page.getByRole("textbox").element() as HTMLElement);
    expect(listEntered()).toEqual([]);
    await userEvent.keyboard(name.startsWith("a mask") ? "00" : "000");
    await expect.element(page.getByRole("textbox")).toHaveValue("25000");
    await userEvent.click(document.querySelectorAll(cells)[6] as Element);
    expect(listEntered()).toEqual([["r4", 25000]]);
    await expect.element(page.getByRole("textbox")).not.toBeInTheDocument();
  },
);

test("a key that leaves the cell saves its figure, and the next digits are for the next cell", async () => {
  const { listEntered } = await showForEntry();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[4] as Element);
  await userEvent.keyboard("57{ArrowDown}12{Tab}33{ArrowUp}8{Shift>}{Tab}{/Shift}90{ArrowRight}4");
  // The column to the right accepts no figures. In a figure that is being corrected, the right arrow moves
  // the caret.
  await userEvent.keyboard(
    "{ArrowLeft}{Backspace}7{ArrowRight}4{ArrowLeft}{F2}{ArrowRight}1{Enter}",
  );
  await userEvent.keyboard("23{ArrowLeft}{ArrowRight>3/}4{PageUp}5{Enter}");
  expect(listEntered()).toEqual([
    ["r4", 57],
    ["r5", 12],
    ["r6", 33],
    ["r5", 8],
    ["r4", 90],
    ["r4", 7],
    ["r4", 51],
    ["r4", 234],
    ["r0", 5],
  ]);
});

test("Tab moves down a list of figures, and digits after the last row are ignored", async () => {
  const { listEntered } = await showForEntry({ records: makeSwapGrid().records.slice(0, 4) });
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[0] as Element);
  await userEvent.keyboard(
    "57{Tab}{Tab}33{Tab}{Shift>}{Tab}{/Shift}34{Tab}12{Tab}90{Enter}91{Tab}",
  );
  expect(listEntered()).toEqual([
    ["r0", 57],
    ["r2", 33],
    ["r2", 34],
    ["r3", 12],
  ]);
  await userEvent.keyboard("{Tab}");
  expect(document.activeElement).not.toBe(document.querySelector(".widgetgrid-scroller"));
});

test.each([
  ["{ArrowDown}", "{ArrowUp}"],
  ["{PageDown}", "{ArrowUp}"],
  ["{ArrowRight}", "{ArrowLeft}"],
  ["{Tab}", "{Shift>}{Tab}{/Shift}"],
])("when %s has led past the last cell, digits are ignored until %s", async (on, back) => {
  const { columns, records } = makeSwapGrid();
  const headerTrees = [{ id: "member" }, { id: "own" }];
  const few = { columns: { ...columns, headerTrees }, records: records.slice(0, 3), rowTotals: [] };
  const { listEntered } = await showForEntry(few);
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :first-child");
  await userEvent.click(cells[0] as Element);
  // A held arrow stops at the last cell.
  await userEvent.keyboard(`7{ArrowDown>5/}12${on}90{Enter}91${back}34{Enter}`);
  expect(listEntered()).toEqual([
    ["r0", 7],
    ["r2", 12],
    ["r2", 34],
  ]);
});

test("a figure that starts with a minus sign is ignored, even on keyboards that need Shift for digits", async () => {
  const { listEntered } = await showForEntry();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[4] as Element);
  await userEvent.keyboard("-{Shift>}12{/Shift}{Enter}{NumLock}7{Enter}");
  expect(listEntered()).toEqual([["r4", 7]]);
});

test("before the page closes, a valid figure is saved, and the browser warns about an invalid one", async () => {
  const { listEntered } = await showForEntry();
  const isPageFree = () => dispatchEvent(new Event("beforeunload", { cancelable: true }));
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[4] as Element);
  await userEvent.keyboard("5,7");
  expect(isPageFree()).toBe(false);
  await userEvent.keyboard("{Backspace}{Backspace}7");
  expect(isPageFree()).toBe(true);
  expect(listEntered()).toEqual([["r4", 57]]);
});

test("the user can start the next figure while a mask makes the grid inert", async () => {
  const { listEntered } = await showForEntry();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[4] as Element);
  await userEvent.keyboard("12{Enter}");
  const around = document.querySelector<HTMLElement>(".widgetgrid-theme");
  if (!around) throw new Error("There is no grid.");
  around.inert = true;
  // Browsers remove the focus when they draw the next frame.
  await expect.poll(() => document.activeElement).toBe(document.body);
  await userEvent.keyboard("{ArrowDown}7");
  around.inert = false;
  await userEvent.keyboard("5{Enter}");
  expect(listEntered()).toEqual([
    ["r4", 12],
    ["r5", 75],
  ]);
});

/** Adds an element to the page that can have the focus. */
function addPart(html: string): HTMLElement {
  const part = document.createElement("section");
  part.setHTMLUnsafe(html);
  document.body.append(part);
  onTestFinished(() => part.remove());
  return part.firstElementChild as HTMLElement;
}

test.each([
  `<div role="listbox" tabindex="0"></div>`,
  `<button role="menuitem" tabindex="-1"></button>`,
  `<select tabindex="-1"></select>`,
  `<div contenteditable tabindex="-1"></div>`,
  `<team-chat role="dialog"><template shadowrootmode="open" shadowrootdelegatesfocus><select></select></template></team-chat>`,
  `<team-chat role="dialog" tabindex="-1"><template shadowrootmode="closed" shadowrootdelegatesfocus><input></template></team-chat>`,
  `<team-chat style="display:contents"><template shadowrootmode="open" shadowrootdelegatesfocus><input></template></team-chat>`,
  `<div tabindex="0"><template shadowrootmode="open" shadowrootdelegatesfocus><input></template></div>`,
])("an element that uses keys gets them while it has the focus: %s", async (html) => {
  await show();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[4] as Element);
  await userEvent.keyboard("12{Enter}");
  const part = addPart(html);
  const onKey = vi.fn();
  part.onkeydown = ({ key }) => onKey(key);
  part.focus();
  await userEvent.keyboard("{ArrowDown}7");
  expect(onKey.mock.calls).toEqual([["ArrowDown"], ["7"]]);
  expect(page.getByRole("textbox", { name: "Forecast" }).query()).toBeNull();
});

test.each([
  `<div role="dialog">How is business?</div>`,
  `<div role="dialog" tabindex="-1">How is business?</div>`,
])(
  "after a click in another window on the page, digits don't go into the grid: %s",
  async (html) => {
    const { listEntered } = await showForEntry();
    const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
    await userEvent.click(cells[4] as Element);
    await userEvent.keyboard("12{Enter}");
    await userEvent.click(addPart(html));
    await userEvent.keyboard("7{Enter}");
    expect(listEntered()).toEqual([["r4", 12]]);
  },
);

test("a chat message doesn't go into the grid, even while the chat disables its field", async () => {
  const { listEntered } = await showForEntry();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[4] as Element);
  await userEvent.keyboard("12");
  const chat = addPart("<div><input></div>");
  const field = chat.querySelector("input") as HTMLInputElement;
  field.focus();
  await userEvent.keyboard("Hi");
  field.disabled = true;
  await userEvent.keyboard("7{Enter}");
  expect(listEntered()).toEqual([]);
  chat.style.visibility = "hidden";
  await userEvent.keyboard("5{Enter}");
  expect(listEntered()).toEqual([["r4", 125]]);
});

test("shortcuts of the page work while a figure is being typed, but no other key reaches the page", async () => {
  await show();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[4] as Element);
  await userEvent.keyboard("1");
  const onKey = vi.fn();
  document.body.onkeydown = ({ key }) => onKey(key);
  await userEvent.keyboard("2k{Control>}k{/Control}{F1}{Enter}");
  expect(onKey.mock.calls.flat()).toEqual(["Control", "k", "F1"]);
  // Between two figures, letters are shortcuts, too. Here, a message had the focus and has disappeared.
  document.querySelector<HTMLElement>(".widgetgrid-scroller")?.blur();
  await userEvent.keyboard("m");
  expect(onKey).toHaveBeenLastCalledWith("m");
  await userEvent.click(cells[4] as Element);
  await userEvent.keyboard("2{Enter}/");
  expect(onKey).toHaveBeenLastCalledWith("/");
  document.body.onkeydown = null;
});

test("after a shortcut that can't start a figure, the page gets all other keys", async () => {
  await show();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[4] as Element);
  await userEvent.keyboard("?");
  const help = addPart('<div tabindex="-1">Help</div>');
  help.focus();
  await userEvent.keyboard("{ArrowDown}");
  expect(document.activeElement).toBe(help);
});

test("the page gets the keys that are pressed on the menu button of a column group", async () => {
  const swapGrid = makeSwapGrid();
  const caption = {
    dataIndex: "year",
    text: "This year",
    menuItems: [{ name: "customizeHeader", editor: true }],
  };
  await show({
    columns: {
      headerTrees: [{ id: "member" }, { id: "year", children: [{ id: "sales" }, { id: "m0" }] }],
      headerMap: { ...swapGrid.columns.headerMap, year: caption },
    },
  });
  const button = page.getByRole("button", { name: "This year" }).element() as HTMLElement;
  button.focus();
  const marked = document.querySelector("[data-current]");
  const onKey = vi.fn();
  document.body.onkeydown = ({ key }) => onKey(key);
  onTestFinished(() => {
    document.body.onkeydown = null;
  });
  await userEvent.keyboard("{Control>}k{/Control}{ArrowDown}");
  expect(onKey.mock.calls.flat()).toEqual(["Control", "k", "ArrowDown"]);
  expect(document.querySelector("[data-current]")).toBe(marked);
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("menu")).toBeVisible();
});

test("the header of a column group has a menu button only if the user can use the menu", async () => {
  const record = new ViewerRecord({ currentMode: "view" });
  vi.stubGlobal("References", { getDashboardRecord: () => record });
  vi.stubGlobal("SystemUtil", { isPermissionAllowed: () => false });
  const { headerMap } = makeSwapGrid().columns;
  const year = { text: "Year", menuItems: [{ name: "customizeHeader", editor: true }] };
  const month = { text: "Month", menuItems: [{ name: "showComp", editor: true, viewer: true }] };
  // Users who only view the dashboard can hide totals, even if the server offers nothing in this menu.
  const total = { text: "All Months", headerSubType: "secondaryTotalData" };
  const headerTrees = [
    { id: "member" },
    { id: "year", children: [{ id: "sales" }] },
    { id: "month", children: [{ id: "m0" }] },
    { id: "total", children: [{ id: "m1" }] },
  ];
  await show({ columns: { headerTrees, headerMap: { ...headerMap, year, month, total } } });
  await expect.element(page.getByText("Year")).toBeVisible();
  const listButtons = () =>
    ["Year", "Month", "All Months"].filter((name) =>
      page.getByRole("button", { name, exact: true }).query(),
    );
  expect(listButtons()).toEqual(["All Months"]);
  record.apply({ currentMode: "edit" });
  await userEvent.hover(page.getByText("Store 2", { exact: true }));
  await expect.poll(listButtons).toEqual(["Year", "All Months"]);
});

test("returning to the grid marks a cell, even if the keys had led past the last one", async () => {
  const rows = { records: makeSwapGrid().records.slice(0, 3), rowTotals: [] };
  await showForEntry(rows);
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[2] as Element);
  const readMarked = () => document.querySelector("[data-current]")?.textContent;
  await userEvent.keyboard("7{ArrowDown}");
  expect(readMarked()).toBeUndefined();
  await userEvent.keyboard("{Tab}{Shift>}{Tab}{/Shift}");
  expect(readMarked()).toBe("5");
});

test("closing the on-screen keyboard saves a figure, but losing the focus otherwise doesn't", async () => {
  const { listEntered } = await showForEntry();
  await userEvent.dblClick(page.getByText("5", { exact: true }).first());
  await userEvent.keyboard("12");
  const field = page.getByRole("textbox").element() as HTMLElement;
  // When the on-screen keyboard is closed, the field loses the focus. But a page can also cause that, and
  // then the user continues typing.
  field.blur();
  await new Promise((resolve) => setTimeout(resolve, 50));
  await userEvent.keyboard("3");
  const seen = { width: innerWidth, height: innerHeight * 0.6, offsetTop: 0, scale: 1 };
  vi.stubGlobal("visualViewport", Object.assign(new EventTarget(), seen));
  field.blur();
  await expect.poll(listEntered).toEqual([["r0", 123]]);
  vi.unstubAllGlobals();
});

test("the keys continue from the clicked member, even if an answer moves its row", async () => {
  const { grid, listEntered } = await showForEntry();
  const end = grid.mount();
  const { records } = makeSwapGrid();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[4] as Element);
  grid.host.widgetRecord.apply({ swapGrid: { records: records.toReversed() } });
  await userEvent.keyboard("12{Enter}{ArrowDown}7{Enter}");
  expect(listEntered()).toEqual([
    ["r4", 12],
    ["r3", 7],
  ]);
  // The marked row is removed, and the next one takes its place.
  grid.host.widgetRecord.apply({ swapGrid: { records: records.toReversed().toSpliced(-4, 1) } });
  await userEvent.keyboard("250{Enter}{ArrowDown}8{Enter}");
  expect(listEntered().slice(2)).toEqual([["r2", 8]]);
  end();
});

test("entering figures continues at the same member after scrolling by touch and after a redraw", async () => {
  const { drawAnew, listEntered } = await showForEntry();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[3] as Element);
  await userEvent.keyboard("90");
  // This touch scrolls, so it is no tap.
  cells[8]?.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  await userEvent.keyboard("{ArrowDown}12");
  await drawAnew();
  await userEvent.keyboard("3{ArrowDown}");
  await drawAnew();
  await userEvent.keyboard("7{Enter}");
  expect(listEntered()).toEqual([
    ["r3", 90],
    ["r4", 123],
    ["r5", 7],
  ]);
});

test("digits are ignored in the totals, even if new rows appear above them", async () => {
  const { records } = makeSwapGrid();
  const { grid, listEntered } = await showForEntry({ records: records.slice(0, 3) });
  const end = grid.mount();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[2] as Element);
  await userEvent.keyboard("7{ArrowDown}");
  grid.host.widgetRecord.apply({ swapGrid: { records: records.slice(0, 5) } });
  await userEvent.keyboard("8{ArrowUp}9{Enter}");
  expect(listEntered()).toEqual([
    ["r2", 7],
    ["r4", 9],
  ]);
  end();
});

test("a double click edits the member of its first click, even if an answer moves the rows", async () => {
  const { grid, listEntered } = await showForEntry();
  const end = grid.mount();
  const { records } = makeSwapGrid();
  const cell = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)")[4];
  const answer = () => grid.host.widgetRecord.apply({ swapGrid: { records: records.slice(2) } });
  document.addEventListener("click", answer, { once: true });
  await userEvent.dblClick(cell as Element);
  await userEvent.keyboard("12{Enter}{ArrowDown}7{Enter}");
  expect(listEntered()).toEqual([
    ["r4", 12],
    ["r5", 7],
  ]);
  end();
});

test.each([
  { top: 2400, left: 0 },
  { top: 0, left: 700 },
])(
  "the field of a figure scrolls with its cell, and accepts digits while it is out of view: %o",
  async (far) => {
    const { listEntered } = await showForEntry();
    const scroller = document.querySelector(".widgetgrid-scroller");
    const cell = [...document.querySelectorAll("[data-pane=middle-rows] .grid-row")][4]
      ?.children[1];
    await userEvent.dblClick(cell as Element);
    await userEvent.keyboard("12");
    const measure = () => page.getByRole("textbox").element().getBoundingClientRect();
    const { top, left } = measure();
    scroller?.scrollTo(20, 30);
    await expect.poll(measure).toMatchObject({ top: top - 30, left: left - 20 });
    expect(listEntered()).toEqual([]);
    const field = page.getByRole("textbox").element();
    const isOnTop = () => {
      const { left, top, width, height } = field.getBoundingClientRect();
      return document.elementFromPoint(left + width / 2, top + height / 2) === field;
    };
    scroller?.scrollTo(far);
    await expect.poll(isOnTop).toBe(false);
    expect(listEntered()).toEqual([]);
    await userEvent.keyboard("3");
    await expect.poll(isOnTop).toBe(true);
    await userEvent.keyboard("{Enter}{ArrowDown}7{Enter}");
    expect(listEntered()).toEqual([
      ["r4", 123],
      ["r5", 7],
    ]);
  },
);

/** Clicks outside of the cell that the grid could miss. */
const presses: Readonly<Record<string, (cell: Element) => Promise<unknown>>> = {
  "on another cell while another element has the focus": (cell) => {
    addPart("<button>Later</button>").focus();
    return userEvent.click(cell);
  },
  "whose event the page stops": () => {
    const stop = (event: Event) => event.stopPropagation();
    addEventListener("mousedown", stop, { capture: true, once: true });
    return userEvent.click(addPart("<button>Next</button>"));
  },
  "in a frame": () => userEvent.click(addPart("<iframe></iframe>")),
};

test.each(Object.entries(presses))("a figure is saved by a click %s", async (_, press) => {
  const { listEntered } = await showForEntry();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[4] as Element);
  await userEvent.keyboard("25");
  await press(cells[6] as Element);
  await expect.poll(listEntered).toEqual([["r4", 25]]);
});

test("a double click starts the next figure, whether or not the previous one was finished", async () => {
  const { listEntered } = await showForEntry();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.dblClick(cells[4] as Element);
  await userEvent.keyboard("25");
  await userEvent.dblClick(cells[6] as Element);
  await userEvent.keyboard("7{Enter}");
  await userEvent.dblClick(cells[7] as Element);
  await userEvent.keyboard("8{Enter}");
  expect(listEntered()).toEqual([
    ["r4", 25],
    ["r6", 7],
    ["r7", 8],
  ]);
});

test("leaving an invalid figure shows a message, and the user can enter the next one", async () => {
  const fireEvent = vi.fn();
  vi.stubGlobal("GlobalEvents", { fireEvent });
  vi.stubGlobal("RESOURCES", texts);
  const { listEntered } = await showForEntry();
  const cells = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)");
  await userEvent.click(cells[4] as Element);
  await userEvent.keyboard("1,2{Enter}");
  expect(fireEvent).not.toHaveBeenCalled();
  await userEvent.click(cells[6] as Element);
  expect(fireEvent.mock.lastCall).toEqual(["error", { msg: "1,2 was not saved for Store 4." }]);
  await userEvent.keyboard("50{Enter}");
  // Together, the two texts would be a valid figure.
  await userEvent.keyboard("7,{ArrowDown}234{Enter}");
  // The first message appeared with the click, so the user may not have read it.
  const msg = "1,2 was not saved for Store 4.\n7, was not saved for Store 6.";
  expect(fireEvent.mock.lastCall).toEqual(["error", { msg }]);
  expect(listEntered()).toEqual([
    ["r6", 50],
    ["r7", 234],
  ]);
  vi.unstubAllGlobals();
});

test("a figure is saved in the dashboard where the user typed it, and doesn't affect the next one", async () => {
  const openDashboard = (sid: string) => vi.stubGlobal("RuntimeConfig", { getSID: () => sid });
  const answer = vi.fn(async (_address: string, _init: RequestInit) =>
    Response.json({ widgets: [] }),
  );
  const fireEvent = vi.fn();
  vi.stubGlobal("fetch", answer);
  vi.stubGlobal("GlobalEvents", { fireEvent });
  openDashboard("first");
  await show();
  await userEvent.dblClick(page.getByText("5", { exact: true }).first());
  await userEvent.keyboard("9");
  openDashboard("second");
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => answer.mock.settledResults).toHaveLength(1);
  const saved = JSON.parse(String(answer.mock.lastCall?.[1].body));
  expect(saved).toMatchObject({ value: 9, dashboardSid: "first" });
  await new Promise((resolve) => setTimeout(resolve));
  expect(fireEvent).not.toHaveBeenCalled();
  vi.unstubAllGlobals();
});

test("a cell shows an entered figure at once, and the previous one again if the server refuses it", async () => {
  const answers: ((answer: Response) => void)[] = [];
  vi.stubGlobal("fetch", () => new Promise((resolve) => answers.push(resolve)));
  const { grid } = await show();
  const end = grid.mount();
  const cell = document.querySelectorAll("[data-pane=middle-rows] .grid-row > :nth-child(2)")[4];
  await userEvent.click(cell as Element);
  await userEvent.keyboard("12{Enter}");
  expect(cell?.textContent).toBe("12");
  answers[0]?.(Response.json({ message: "This month is closed." }));
  await expect.poll(() => cell?.textContent).toBe("5");
  end();
  vi.unstubAllGlobals();
});

test("a double click on a window above the grid does nothing in the grid", async () => {
  const { grid } = await show();
  const handleDoubleClick = vi.spyOn(grid.clicks, "handleDoubleClick");
  const cell = page.getByText("Store 2", { exact: true });
  const { left, top } = cell.element().getBoundingClientRect();
  const above = document.createElement("button");
  above.textContent = "Cancel";
  above.style.cssText = `position:fixed;z-index:9;left:${left}px;top:${top}px;width:50px;height:20px`;
  above.onclick = () => above.remove();
  document.body.append(above);
  await page.getByText("Cancel").dblClick({ position: { x: 5, y: 5 } });
  expect(handleDoubleClick).not.toHaveBeenCalled();
  await cell.dblClick();
  expect(handleDoubleClick).toHaveBeenCalledOnce();
});

test("after a menu is closed, the keys continue from the cell to which it belongs", async () => {
  vi.stubGlobal("RESOURCES", texts);
  await show();
  const current = () => document.querySelector(".widgetgrid-scroller [data-current]")?.textContent;
  document.querySelector<HTMLElement>(".widgetgrid-scroller")?.focus();
  await userEvent.keyboard("{ArrowUp}{ArrowRight}{ArrowRight}{Alt>}{ArrowDown}{/Alt}");
  await expect.element(page.getByRole("menu")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.poll(current).toBe("Forecast");
  await userEvent.keyboard("{ArrowDown}");
  expect(current()).toBe("5");

  await userEvent.click(document.querySelector("[data-header-id=sales] button") as Element);
  await expect.element(page.getByRole("menu")).toBeVisible();
  await userEvent.keyboard("{Escape}{ArrowDown}");
  await expect.poll(current).toBe("1,234");
  vi.unstubAllGlobals();
});

const rows = {
  renderHeaders: true,
  headerTrees: [{ id: "r1" }],
  headerMap: { r1: { dataIndex: "r1", text: "Sales" } },
};

test("for screen readers, the empty header above row headers has a name", async () => {
  await show({ rows });
  expect(page.getByRole("columnheader", { name: texts.MEASURES }).query()).not.toBeNull();
});

/** Returns one header for each row, and a group with all of them. */
function makeRowHeaders() {
  const ids = makeSwapGrid().records.map(({ rowId }) => ({ id: rowId }));
  const headerMap = Object.fromEntries(ids.map(({ id }) => [id, { dataIndex: id, text: id }]));
  const headerTrees = [{ id: "all", children: ids }];
  const all = { text: "All stores" };
  return { renderHeaders: true, headerTrees, headerMap: { ...headerMap, all } };
}

test("the header of several rows stays visible while one of these rows is", async () => {
  await show({ rows: makeRowHeaders() });
  const name = page.getByText("All stores", { exact: true });
  await expect.element(name).toBeVisible();
  document.querySelector(".widgetgrid-scroller")?.scrollTo(0, 2400);
  await expect.element(page.getByText("r101", { exact: true }).first()).toBeVisible();
  const { top } = name.element().getBoundingClientRect();
  expect(top).toBeCloseTo(boxOf(".widgetgrid-header")?.bottom ?? 0, -1);
});

test("a row header that was entered on several lines is shown on one line", async () => {
  const r1 = { dataIndex: "r1", text: "Müller\r\nGhent", width: 200 };
  await show({ rows: { ...rows, headerMap: { r1 } } });
  const name = page.getByText("Müller").last().element();
  expect(name.getBoundingClientRect().height).toBeLessThan(25);
});

test("the arrow keys lead from a figure to the header of its row, and on to the header of its group", async () => {
  await show({ rows: makeRowHeaders() });
  const current = () => document.querySelector(".widgetgrid-scroller [data-current]")?.textContent;
  await userEvent.click(page.getByText("1,234").nth(2));
  const seen: unknown[] = [];
  for (const key of ["ArrowLeft", "ArrowLeft", "ArrowLeft", "ArrowRight"]) {
    await userEvent.keyboard(`{${key}}`);
    seen.push(current());
  }
  expect(seen).toEqual(["r2", "r2", "All stores", "r2"]);
});

test("a small chart has its figures as its name, and shows them beside its points if this is enabled", async () => {
  const trend = {
    dataIndex: "trend",
    width: 100,
    hasSparkChart: true,
    sparkLineOptions: { labelOptions: { enabled: true, labelFormatter: "{value} €" } },
  };
  const records = [{ rowId: "r0", trend: '[["May", 1200], ["June", null], ["July", 900]]' }];
  const columns = { headerTrees: [{ id: "trend" }], headerMap: { trend } };
  await show({ columns, records, rowTotals: [] });
  const chart = page.getByRole("img", { name: "1200 €; 900 €" });
  await expect.element(chart).toBeVisible();
  expect(chart.element().textContent).toBe("1200 €900 €");
});

test("a finger that rests on a small chart shows a value above itself until it is lifted", async () => {
  const trend = { dataIndex: "trend", width: 100, hasSparkChart: true };
  const records = Array.from({ length: 5 }, () => ({ trend: '[["May", 12], ["June", 9]]' }));
  const columns = { headerTrees: [{ id: "trend" }], headerMap: { trend } };
  await show({ columns, records, rowTotals: [] });
  const finger = hand.fingerOn(page.getByRole("img").last());
  await finger.press([10, 9]);
  const tip = page.getByText("May: 12", { exact: true });
  await expect.element(tip).toBeVisible();
  const { top = 0 } = page.getByRole("img").last().element().getBoundingClientRect();
  expect(tip.element().getBoundingClientRect().bottom).toBeLessThan(top + 9 - 15);
  await finger.lift();
  await expect.element(tip).not.toBeInTheDocument();
});

test("the menu button of a total works if rows have headers", async () => {
  const { grid } = await show({ rows });
  await userEvent.click(document.querySelector(".row-group-menu-icon") as Element);
  expect(grid.menu.target?.cell?.line.row?.rowId).toBe("total");
});

test.each(["left", "right"])(
  "the menu button of a %s-aligned header covers no text and breaks no word",
  async (align) => {
    const texts = ["Net sales of all the stores", "Sales of other stores", "Discounts"];
    const headers = texts.map((text, index) => ({ dataIndex: `m${index}`, text, align }));
    const widths = [90, 96, 84];
    const headerMap = Object.fromEntries(
      headers.map((header, index) => [header.dataIndex, { ...header, width: widths[index] }]),
    );
    const headerTrees = headers.map(({ dataIndex }) => ({ id: dataIndex }));
    await show({ columns: { headerTrees, headerMap } });
    await document.fonts.ready;
    const listLines = (column: string) => {
      const label = document.querySelector(`[data-header-id=${column}] > .customHeaderLabel`);
      const range = document.createRange();
      range.selectNodeContents(label as Element);
      return [...range.getClientRects()];
    };
    for (const column of ["m0", "m1"]) {
      const button = boxOf(`[data-header-id=${column}] > button`) ?? new DOMRect();
      const covered = listLines(column).filter(
        ({ left, right, bottom }) =>
          left < button.right && right > button.left && bottom > button.top,
      );
      expect(covered).toEqual([]);
    }
    expect(listLines("m2")).toHaveLength(1);
  },
);

test("a row is highlighted only while the pointer is over it", async () => {
  await show();
  const countHovered = () => document.querySelectorAll("[data-hovered]").length;
  await userEvent.hover(page.getByText("Store 2", { exact: true }));
  expect(countHovered()).toBeGreaterThan(0);
  await userEvent.hover(document.documentElement, { position: { x: 390, y: 410 } });
  expect(countHovered()).toBe(0);
});

test("an open menu closes when the grid is removed from the page", async () => {
  const { grid } = await show();
  await page.getByRole("button", { name: "m0" }).click();
  await expect.element(page.getByRole("menu")).toBeVisible();
  await cleanup();
  expect(grid.menu.opened).toBeUndefined();
});

test("dragging the edge of a header resizes its column, and never sorts", async () => {
  const { grid, sendRequest, listSavedWidths } = await show();
  const handle = page.elementLocator(
    document.querySelector("[data-header-id=sales] .resize-handle") as Element,
  );
  const header = page.getByText("m0", { exact: true });
  await userEvent.dragAndDrop(handle, header);
  expect(listSavedWidths()).toHaveLength(1);
  expect(grid.columns.sections.middle.columns[0]?.width).toBeGreaterThan(130);
  await handle.click();
  expect(sendRequest).toHaveBeenCalledTimes(1);
  handle.element().parentElement?.click();
  await expect.poll(() => sendRequest.mock.calls.length).toBe(2);
});

test.each([
  [".open-control", "expands", { isChecked: false, isExpanded: true }],
  [".grid-checkbox-input", "checks", { isChecked: true, isExpanded: false }],
])("a click that slips off %s still %s the row, and selects nothing", async (control, _, state) => {
  const records = makeSwapGrid().records.map((row) => ({ ...row, checked: false }));
  const { grid } = await show({ records });
  const handleClick = vi.spyOn(grid.clicks, "handleClick");
  const row = page.getByRole("rowheader", { name: "Store 1", exact: true });
  await expect.element(row).toBeVisible();
  const pressed = page.elementLocator(row.element().querySelector(control) as Element);
  await userEvent.dragAndDrop(pressed, row, { targetPosition: { x: 100, y: 12 } });
  expect(grid.rows.lines.find(({ key }) => key === "r1")).toMatchObject(state);
  expect(handleClick).not.toHaveBeenCalled();
});

test("a click that slips off the menu button of a header doesn't sort", async () => {
  const { sendRequest } = await show();
  const [button, label] = ["button", "span"].map((part) =>
    page.elementLocator(document.querySelector(`[data-header-id=sales] > ${part}`) as Element),
  );
  if (button && label) await userEvent.dragAndDrop(button, label);
  expect(sendRequest).not.toHaveBeenCalled();
  await label?.click();
  await expect.poll(() => sendRequest.mock.calls.length).toBe(1);
});

test("a total at the right edge gets the width that the user drags, even if there is no room for it", async () => {
  const { columns } = makeSwapGrid();
  const total = { dataIndex: "total", headerSubType: "totalData", locked: true, width: 150 };
  const headerMap = { ...columns.headerMap, total };
  const headerTrees = [...columns.headerTrees, { id: "total" }];
  const { grid, listSavedWidths } = await show({ columns: { headerTrees, headerMap } });
  await expect.poll(() => grid.columns.sections.right.width).toBe(150);
  const handle = document.querySelector("[data-header-id=total] .resize-handle") as Element;
  const targetPosition = { x: 410, y: 10 };
  await userEvent.dragAndDrop(handle, document.documentElement, { targetPosition, steps: 5 });
  const width = grid.columns.shownColumns.at(-1)?.width;
  expect(width).toBeGreaterThan(170);
  expect(listSavedWidths()).toEqual([{ columnId: "total", newWidth: width }]);
  expect(grid.columns.sections.right.width).toBe(0);
});

test.each([
  ["a column with the server's width", undefined],
  ["a column that was resized before", 150],
])("when the browser cancels a drag, %s gets its previous width again", async (_, width) => {
  const { grid, sendRequest } = await show();
  grid.columns.setUserWidth("sales", width);
  const measure = () => boxOf("[data-header-id=sales]")?.width;
  const before = width ?? 80;
  await expect.poll(measure).toBe(before);
  point("sales", "pointerdown", 200);
  point("sales", "pointermove", 260);
  await expect.poll(measure).toBe(before + 60);
  point("sales", "pointercancel", 260);
  await expect.poll(measure).toBe(before);
  expect(sendRequest).not.toHaveBeenCalled();
});

test("Escape reverts the resizing of a column, and releasing the button doesn't sort", async () => {
  const { sendRequest } = await show();
  point("sales", "pointerdown", 200);
  point("sales", "pointermove", 260);
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => boxOf("[data-header-id=sales]")?.width).toBe(80);
  point("sales", "pointermove", 270);
  point("sales", "pointerup", 270);
  const header = document.querySelector("[data-header-id=sales]");
  const click = () => header?.dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1 }));
  click();
  expect(sendRequest).not.toHaveBeenCalled();
  click();
  await expect.poll(() => sendRequest.mock.calls.length).toBe(1);
});

test("a new width is not saved if another dashboard opens during the drag", async () => {
  let sid = "first";
  vi.stubGlobal("RuntimeConfig", { getSID: () => sid });
  const { grid, listSavedWidths } = await show();
  for (const next of ["first", "second"]) {
    point("sales", "pointerdown", 200);
    point("sales", "pointermove", 260);
    sid = next;
    point("sales", "pointerup", 260);
    expect(listSavedWidths()).toHaveLength(1);
    expect(grid.columns.sections.middle.columns[0]?.width).toBe(140);
  }
  vi.unstubAllGlobals();
});

test("if the view is removed during a drag, the column gets its previous width again", async () => {
  const { grid } = await show();
  const measure = () => grid.columns.sections.middle.columns[0]?.width;
  point("sales", "pointerdown", 200);
  point("sales", "pointermove", 260);
  expect(measure()).toBe(140);
  await cleanup();
  expect(measure()).toBe(80);
});

test("two fingers can resize two columns at once, and both widths are saved", async () => {
  vi.spyOn(Element.prototype, "setPointerCapture").mockReturnValue();
  const { listSavedWidths } = await show();
  point("sales", "pointerdown", 200);
  point("sales", "pointermove", 260);
  point("m0", "pointerdown", 300, { pointerId: 2 });
  point("sales", "pointermove", 270);
  point("sales", "pointerup", 270);
  point("m0", "pointermove", 320, { pointerId: 2 });
  point("m0", "pointerup", 320, { pointerId: 2 });
  await expect.poll(listSavedWidths).toEqual([
    { columnId: "sales", newWidth: 140 },
    { columnId: "m0", newWidth: 100 },
  ]);
  vi.restoreAllMocks();
});

test.each(["pointermove", "lostpointercapture"])(
  "a column stops following the pointer if the button was released unnoticed: %s",
  async (type) => {
    const { listSavedWidths } = await show();
    point("sales", "pointerdown", 200);
    point("sales", "pointermove", 260);
    for (const x of [300, 400]) point("sales", type, x, { buttons: 0 });
    expect(listSavedWidths()).toEqual([{ columnId: "sales", newWidth: 140 }]);
  },
);

test("a dragged header is dropped at the pointer, even if the mouse wheel has scrolled the columns", async () => {
  const { sendRequest } = await show();
  const header = document.querySelector("[data-header-id=sales]");
  const drag = (type: string, clientX: number) =>
    header?.dispatchEvent(
      new PointerEvent(type, { pointerId: 1, buttons: 1, clientX, bubbles: true }),
    );
  drag("pointerdown", 150);
  drag("pointermove", 170);
  document.querySelector(".widgetgrid-scroller")?.scrollTo(240, 0);
  const { right = 0 } = boxOf("[data-header-id=m2]") ?? {};
  drag("pointermove", right);
  drag("pointerup", right);
  expect(sendRequest.mock.lastCall?.[0]).toMatchObject({ action: "movecolumns", newIndex: "m2" });
});

test.each([
  { restMs: 0, isRolling: false, neighbours: [] },
  { restMs: 600, isRolling: false, neighbours: ["sales"] },
  { restMs: 600, isRolling: true, neighbours: [] },
])(
  "a finger drags a header only after a long press, and not while the page scrolls: $restMs ms, scrolling: $isRolling",
  async (given) => {
    const { sendRequest } = await show();
    const header = document.querySelector("[data-header-id=m0]") as Element;
    const { left = 0 } = boxOf("[data-header-id=sales]") ?? {};
    const x = left - header.getBoundingClientRect().left;
    const finger = hand.fingerOn(header);
    // The previous test has scrolled. A touch right after that would only stop the scrolling.
    await new Promise((resolve) => setTimeout(resolve, 200));
    if (given.isRolling) for (const _ of [1, 2]) dispatchEvent(new Event("scroll"));
    const pressed = finger.press([30, 10]);
    if (given.restMs > 0) {
      await pressed;
      await new Promise((resolve) => setTimeout(resolve, given.restMs));
    }
    const moveBy = (share: number) => finger.move([30 + (x - 30) * share, 10]);
    // Without a rest, the finger moves at once, even if the page is busy.
    await Promise.all([pressed, moveBy(0.2)]);
    for (const share of [0.4, 0.6, 0.8, 1]) await moveBy(share);
    await finger.lift();
    expect(sendRequest.mock.calls.map(([{ newIndex }]) => newIndex)).toEqual(given.neighbours);
    sendRequest.mockClear();
    // Keys and screen readers cause the same click.
    document.querySelector<HTMLElement>("[data-header-id=sales]")?.click();
    await vi.waitFor(() => expect(sendRequest).toHaveBeenCalled());
  },
);

test("on a zoomed page, drags follow the pointer even if the browser reports positions without the zoom", async () => {
  mockIgnoredZoom();
  document.body.style.zoom = "2";
  onTestFinished(() => void document.body.style.removeProperty("zoom"));
  const { grid, sendRequest } = await show();
  const widthOf = () => grid.columns.sections.middle.columns[0]?.width;
  point("sales", "pointerdown", 400);
  point("sales", "pointermove", 460);
  expect(widthOf()).toBe(110);
  point("sales", "pointercancel", 460);

  const header = document.querySelector("[data-header-id=sales]");
  const { left = 0 } = boxOf("[data-header-id=own]") ?? {};
  const drag = (type: string, clientX: number) =>
    header?.dispatchEvent(
      new PointerEvent(type, { pointerId: 1, buttons: 1, clientX, bubbles: true }),
    );
  drag("pointerdown", 2 * left - 40);
  drag("pointermove", 2 * (left + 70));
  const end = boxOf("[data-header-id=own]")?.right;
  expect(boxOf(".widgetgrid-drop-line")?.left).toBeCloseTo(end ?? 0, 0);
  drag("pointerup", 2 * (left + 70));
  expect(sendRequest.mock.lastCall?.[0]).toMatchObject({ action: "movecolumns", newIndex: "own" });
});

test("on a scaled page, edges follow the pointer, and the field of a figure covers its cell", async () => {
  document.body.style.scale = "0.5";
  await show();
  const { left = 0, right = 0 } = boxOf("[data-header-id=m0]") ?? {};
  const handle = document.querySelector("[data-header-id=sales] .resize-handle") as Element;
  await userEvent.dragAndDrop(handle, page.getByText("m0", { exact: true }));
  const edge = boxOf("[data-header-id=sales]")?.right;
  expect(edge).toBeGreaterThan(left);
  expect(edge).toBeLessThan(right);

  const figure = page.getByText("5", { exact: true }).first();
  await userEvent.dblClick(figure);
  const cell = figure.element().getBoundingClientRect();
  const field = page.getByRole("textbox").element().getBoundingClientRect();
  for (const side of ["left", "top", "width"] as const) expect(field[side]).toBeCloseTo(cell[side]);
  document.body.style.scale = "";
});
