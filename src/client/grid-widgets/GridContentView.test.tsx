import { beforeAll, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { cleanup, render } from "vitest-browser-react";
import { hand, tapLater } from "../../../tests/hand.ts";
import { type JsonObject, toList } from "../../shared/core/json.ts";
import { loadTexts, type Texts } from "../../shared/text/texts.ts";
import { Modal } from "../../shared/ui/floating/Modal.tsx";
import { CELL_PADDING, ROW_HEIGHT } from "../data-grid/sizes.ts";
import { GridContentView } from "./GridContentView.tsx";
import { SampleGrid } from "./gallery/sampleGrid.ts";
import { SAMPLES } from "./gallery/samples.ts";
import "../../shared/ui/design.css";

let texts: Texts;

beforeAll(async () => {
  texts = await loadTexts("english");
});

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

async function show(sample: SampleGrid, size = { width: 380, height: 400 }) {
  await render(
    <div style={size}>
      <GridContentView widget={sample.widget} host={sample.host} />
    </div>,
  );
  const grid = page.getByRole("treegrid");
  await expect.element(page.getByRole("columnheader").first()).toBeVisible();
  return grid.element();
}

/** Shows a grid whose values contain their row and column, such as "r5 c3". */
async function showNumbers(rows: number, columns: number, more: JsonObject = {}) {
  const sample = new SampleGrid(texts, SAMPLES.regular);
  const names = Array.from({ length: columns }, (_, column) => `c${column}`);
  const makeRow = (name: string) => ({
    member: name,
    hostcode: name,
    ...Object.fromEntries(names.map((column) => [column, `${name} ${column}`])),
  });
  sample.widget.swapGrid = {
    columns: [
      { dataIndex: "member", text: "Member" },
      ...names.map((name) => ({ dataIndex: name, text: `Column-${name}` })),
    ],
    records: Array.from({ length: rows }, (_, row) => makeRow(`r${row}`)),
    pinnedData: { records: Array.from({ length: 3 }, (_, row) => makeRow(`p${row}`)) },
    ...more,
  };
  return { grid: await show(sample), sample };
}

const left = (text: string) =>
  page.getByText(text, { exact: true }).element().getBoundingClientRect().left;
const top = (text: string) =>
  page.getByText(text, { exact: true }).element().getBoundingClientRect().top;

test("headers, names and pinned rows stay aligned with the figures while the user scrolls", async () => {
  const { grid } = await showNumbers(500, 60);
  const names = left("r5");
  const header = top("Column-c3");
  const pinned = top("p1 c3");
  grid.scrollTo(120, 300);
  await nextFrame();
  expect(left("r20 c3")).toBe(left("p1 c3"));
  // The text of a header starts after the padding, but the element of a cell includes it.
  expect(left("Column-c3") - CELL_PADDING).toBe(left("p1 c3"));
  expect(top("r20")).toBe(top("r20 c3"));
  expect([left("r20"), top("Column-c3"), top("p1 c3")]).toEqual([names, header, pinned]);
});

test("a sideways drag ends at the edge of a column", async () => {
  const { grid } = await showNumbers(50, 60);
  const findStarts = () => {
    const headers = grid.querySelectorAll<HTMLElement>(".column-headers:not(.locked-column *) > *");
    return [...headers].map(({ offsetLeft }) => offsetLeft).filter((start) => start > 0);
  };
  await hand.fingerOn(grid).drag([300, 200], [270, 200], [200, 200]);
  await expect.poll(() => findStarts().includes(grid.scrollLeft)).toBe(true);
});

test.each([
  ["at its start", 0, 0],
  ["that was scrolled", 1500, 1500],
])("a grid %s prints all figures that fit on a large sheet of paper", async (_, ...to) => {
  const { grid } = await showNumbers(200, 60);
  const isDrawn = () => page.getByText("r40 c12", { exact: true }).elements().length === 1;
  grid.scrollTo(...to);
  await expect.poll(() => getComputedStyle(grid).maskImage).toContain("gradient");
  expect(isDrawn()).toBe(false);
  dispatchEvent(new Event("beforeprint"));
  expect([isDrawn(), getComputedStyle(grid).maskImage]).toEqual([true, "none"]);
  dispatchEvent(new Event("afterprint"));
  expect(isDrawn()).toBe(false);
  await expect.poll(() => getComputedStyle(grid).maskImage).toContain("gradient");
});

test("when a phone is turned and turned back, the grid shows the same columns again", async () => {
  const { grid } = await showNumbers(50, 6);
  const turn = async (width: number) => {
    if (grid.parentElement) grid.parentElement.style.width = `${width}px`;
    await expect.poll(() => grid.clientWidth).toBe(width);
    await nextFrame();
    await nextFrame();
  };
  grid.scrollLeft = 120;
  await nextFrame();
  const place = left("r5 c3");
  await turn(1200);
  expect(grid.scrollLeft).toBe(0);
  await turn(380);
  await expect.poll(() => grid.scrollLeft).toBe(120);
  expect(left("r5 c3")).toBe(place);
});

test("a large grid only has elements for its visible part", async () => {
  const { grid } = await showNumbers(5000, 60);
  for (const [x, y, text] of [
    [3000, 60_000, "r2720 c30"],
    [0, 110_000, "r4999 c0"],
    [5000, 0, "r0 c55"],
  ] as const) {
    grid.scrollTo(x, y);
    await expect.element(page.getByText(text, { exact: true })).toBeVisible();
    expect(grid.querySelectorAll("*").length).toBeLessThan(900);
  }
});

test("after an answer with other columns, no previous header is left", async () => {
  const month = (text: string) => ({ text, columns: [{ dataIndex: "sales", text }] });
  const { sample } = await showNumbers(1, 0, { columns: [month("May"), month("June")] });
  await expect.element(page.getByText("June").first()).toBeVisible();
  const columns = [{ dataIndex: "stock", text: "Stock" }];
  sample.widget.swapGrid = { columns, records: [{ stock: "7" }] };
  await expect.element(page.getByText("Stock")).toBeVisible();
  const headers = document.querySelectorAll(".grid-header-cell");
  expect([...headers].map(({ textContent }) => textContent)).toEqual(["Stock"]);
});

test("markup in headers and cells is shown as text", async () => {
  const text = "<b>&amp; Söhne";
  await showNumbers(0, 0, {
    columns: [
      { dataIndex: "member", text },
      { dataIndex: "sales", text: `${text} 2` },
    ],
    records: [{ member: `${text} 3`, sales: `${text} 4` }],
  });
  for (const shown of [text, `${text} 2`, `${text} 3`, `${text} 4`]) {
    await expect.element(page.getByText(shown, { exact: true })).toBeVisible();
  }
});

test("each text fits in its cell", async () => {
  const isMisfit = (cell: Element) => {
    const range = document.createRange();
    range.selectNodeContents(cell);
    const { paddingInlineStart, paddingInlineEnd } = getComputedStyle(cell);
    const paddings = Number.parseFloat(paddingInlineStart) + Number.parseFloat(paddingInlineEnd);
    const text = cell.querySelector(".grid-header-text, .parted-name > span") ?? cell;
    const isCut = text.scrollWidth > text.clientWidth;
    return isCut || range.getBoundingClientRect().width > cell.clientWidth - paddings;
  };
  const misfits = () =>
    [...document.querySelectorAll(".grid-cell, .column-header, .header-row-td")]
      .filter(isMisfit)
      .map(({ textContent }) => textContent);
  const size = { width: 1400, height: 900 };
  await document.fonts.load("12px 'Open Sans Variable'");
  const name = "International Warehouse & Distribution Partner Number";
  const headers = ["Gross margin after returns", "Return on investment", "Conversion rate %"];
  const sample = new SampleGrid(texts, SAMPLES.expandable);
  sample.widget.swapGrid = {
    columns: [
      { dataIndex: "member", text: "Partner" },
      { dataIndex: "member_2", groupBy: 2 },
      ...headers.map((text, index) => ({ dataIndex: `c${index}`, text, align: "right" })),
    ],
    records: [
      { member: `${name} 37`, groupBy: 1, leaf: false, isExpanded: true, hostcode: "a" },
      { member_2: `${name} 374`, groupBy: 2, leaf: true, parentHostCode: "a" },
    ],
    rowTotals: [{ rowId: "total", member: "Total", c0: "8,888,888,888,888,888,888,888" }],
    sortInfo: { field: "c2", direction: "DESC" },
  };
  await show(sample, size);
  expect(misfits()).toEqual([]);
  for (const definition of [SAMPLES.regular, SAMPLES.swapped, SAMPLES.pinned]) {
    await cleanup();
    await show(new SampleGrid(texts, definition), size);
    expect(misfits()).toEqual([]);
  }
});

test("the columns of a large grid are wide enough for figures far below and far to the right", async () => {
  const record = { member: "Row", c0: "1", c19: "1" };
  const records = [
    ...Array.from({ length: 2000 }, () => record),
    { ...record, c19: "1".repeat(40) },
  ];
  const { grid } = await showNumbers(0, 20, { records });
  const header = page.getByRole("columnheader", { name: "Column-c19" });
  const width = () => {
    grid.scrollTo(grid.scrollWidth, 0);
    return header.query()?.getBoundingClientRect().width;
  };
  await expect.poll(width).toBeGreaterThan(200);
});

test("row headers are aligned with their rows, and groups span all of theirs", async () => {
  await show(new SampleGrid(texts, SAMPLES.swapped));
  const rows = page.getByRole("row");
  const group = page.getByText("Sales", { exact: true }).element().parentElement;
  const headers = page.getByText("Change", { exact: true }).elements();
  // The first row contains the column headers.
  const row = (index: number) =>
    rows
      .nth(index + 1)
      .element()
      .getBoundingClientRect();
  expect(group?.getBoundingClientRect().height).toBeCloseTo(row(2).bottom - row(0).top, 0);
  headers.forEach((header, index) => {
    const { top: start } = header.closest("[role]")?.getBoundingClientRect() ?? { top: 0 };
    expect(Math.abs(start - row(3 * index + 2).top)).toBeLessThan(1);
  });
});

test("a grid that becomes swapped removes its previous rows", async () => {
  const sample = new SampleGrid(texts, SAMPLES.regular);
  await show(sample);
  const oldRows = () => document.querySelectorAll(".grid-lead .grid-row").length;
  expect(oldRows()).toBeGreaterThan(0);
  const swapped = { ...SAMPLES.swapped, grid: { isSwapped: true } };
  sample.widget.swapGrid = new SampleGrid(texts, swapped).widget.swapGrid;
  await expect.element(page.getByRole("rowheader").first()).toBeVisible();
  expect(oldRows()).toBe(0);
});

test("a tap on an arrow expands a row, and another tap collapses it", async () => {
  const sample = new SampleGrid(texts, SAMPLES.expandable);
  const grid = await show(sample);
  const arrow = () => {
    const name = page.getByText("Garden", { exact: true }).first().element();
    return name.previousElementSibling ?? name;
  };
  grid.scrollTo(200, 0);
  await userEvent.click(arrow());
  // The names no longer stay at the edge, but must still be in view.
  await expect.element(page.getByText("Plants & Pots")).toBeInViewport();
  // The grid is removed and shown again, as if the widget had shown something else for a while.
  await cleanup();
  await show(sample);
  await expect.element(page.getByText("Plants & Pots")).toBeVisible();
  await userEvent.click(arrow());
  await expect.element(page.getByText("Plants & Pots")).not.toBeInTheDocument();
});

test("collapsing a row restores the scroll position from before it was expanded", async () => {
  const grid = await show(new SampleGrid(texts, SAMPLES.expandable));
  const arrow = () => page.getByText("Garden", { exact: true }).first().element().parentElement;
  grid.scrollTo(200, 0);
  await nextFrame();
  for (const place of [0, 200]) {
    await userEvent.click(arrow()?.firstElementChild ?? grid);
    await expect.poll(() => grid.scrollLeft).toBe(place);
  }
});

test("loading more rows doesn't change the scroll position", async () => {
  const sample = new SampleGrid(texts, { ...SAMPLES.large, grid: { pageSize: 50 } });
  const grid = await show(sample);
  grid.scrollTo(200, 10_000);
  await nextFrame();
  const before = [grid.scrollLeft, grid.scrollTop];
  await page.getByText("more...").click();
  await expect.poll(() => grid.scrollHeight).toBeGreaterThan(2000);
  await nextFrame();
  expect([grid.scrollLeft, grid.scrollTop]).toEqual(before);
});

test("an answer only changes the scroll position if it has another sort order", async () => {
  const sample = new SampleGrid(texts, SAMPLES.large);
  const grid = await show(sample);
  const place = () => [grid.scrollLeft, grid.scrollTop];
  grid.scrollTo(200, 10_000);
  await nextFrame();
  await sample.host.update(sample.widget);
  await nextFrame();
  expect(place()).toEqual([200, 10_000]);
  const sort = { item1: "ASCENDING", item2: "member", item3: "dataIndex" };
  await sample.host.update(sample.widget, { parameters: { sort } });
  await expect.poll(place).toEqual([200, 0]);
});

test("the grid shows the same rows when the user returns from a member or from the chart", async () => {
  const sample = new SampleGrid(texts, SAMPLES.large);
  const { widget } = sample;
  let grid = await show(sample);
  grid.scrollTo(200, 10_000);
  await nextFrame();
  const { swapGrid: all } = widget;
  const records = [{ member: "Garden", hostcode: "D-2" }];
  widget.swapGrid = { ...all, records };
  await expect.element(page.getByText("Garden")).toBeVisible();
  // An update arrives while the user is below the member.
  widget.swapGrid = { ...all, records: [...records] };
  await nextFrame();
  widget.swapGrid = { ...all };
  await expect.poll(() => grid.scrollTop).toBe(10_000);
  await cleanup();
  grid = await show(sample);
  expect([grid.scrollLeft, grid.scrollTop]).toEqual([200, 10_000]);
  // A sorted grid starts at the top, even if the user has seen this order before.
  const sortInfo = { field: "member", direction: "ASC" };
  widget.swapGrid = { ...all, records: toList(all?.records).toReversed(), sortInfo };
  await expect.poll(() => grid.scrollTop).toBe(0);
  widget.swapGrid = { ...all };
  await nextFrame();
  await nextFrame();
  expect(grid.scrollTop).toBe(0);
});

test("the list below another member starts at the top, even if it has the same rows", async () => {
  const sample = new SampleGrid(texts, SAMPLES.large);
  const { widget } = sample;
  const { swapGrid: all } = widget;
  const below = { ...all, records: toList(all?.records).slice(1000) };
  const grid = await show(sample);
  for (const turn of [1, 2]) {
    grid.scrollTo(0, 2200 * turn);
    await nextFrame();
    widget.swapGrid = { ...below };
    await expect.poll(() => grid.scrollTop).toBe(0);
    grid.scrollTo(0, 5500);
    await nextFrame();
    widget.swapGrid = { ...all };
    await expect.poll(() => grid.scrollTop).toBe(2200 * turn);
  }
});

test("a swapped grid starts at the first member, and keeps its scroll position for the user's return", async () => {
  const sample = new SampleGrid(texts, { ...SAMPLES.swapped, by: ["region"] });
  const { widget } = sample;
  const { swapGrid: regions } = widget;
  const { swapGrid: stores } = new SampleGrid(texts, SAMPLES.swapped).widget;
  let grid = await show(sample);
  grid.scrollTo(200, 0);
  await nextFrame();
  widget.swapGrid = { ...stores };
  await expect.poll(() => grid.scrollLeft).toBe(0);
  widget.swapGrid = { ...regions };
  await expect.poll(() => grid.scrollLeft).toBe(200);
  // The group-by changes while the widget shows a chart.
  await cleanup();
  widget.swapGrid = { ...stores };
  grid = await show(sample);
  expect(grid.scrollLeft).toBe(0);
});

test("a grid whose rows change while it is hidden shows the new rows afterwards", async () => {
  const sample = new SampleGrid(texts, SAMPLES.large);
  const { widget } = sample;
  const grid = await show(sample);
  grid.scrollTo(0, 10_000);
  await nextFrame();
  const around = grid.parentElement as HTMLElement;
  around.style.display = "none";
  const records = toList<JsonObject>(widget.swapGrid?.records).slice(7);
  widget.swapGrid = { ...widget.swapGrid, records };
  await nextFrame();
  around.style.display = "";
  const { member } = records[460] ?? {};
  await expect.element(page.getByText(String(member), { exact: true })).toBeInViewport();
});

test("the column by which the grid is sorted stays in view beside long names", async () => {
  const sample = new SampleGrid(texts, SAMPLES.regular);
  const gridOf = (member: string, field: string) => ({
    columns: ["member", "sales", "cost", "change"].map((name) => ({ dataIndex: name, text: name })),
    records: [{ member, hostcode: member, sales: "1", cost: "2", change: "3" }],
    sortInfo: { field, direction: "DESC" },
  });
  sample.widget.swapGrid = gridOf("Ghent", "sales");
  await show(sample, { width: 310, height: 200 });
  const header = page.getByRole("columnheader", { name: "change" });
  await expect.element(header).toBeInViewport();
  sample.widget.swapGrid = gridOf("The Station Store", "change");
  const grid = page.getByRole("treegrid").element();
  const isWhole = () =>
    header.element().getBoundingClientRect().right <= grid.getBoundingClientRect().right;
  await expect.poll(isWhole).toBe(true);
});

test("the arrow of a shortened name keeps its width", async () => {
  const long = "International Warehouse and Distribution Partner for Consumer Goods";
  const columns = ["member", "sales"].map((name) => ({ dataIndex: name, text: name }));
  const records = [long, "Ada"].map((member) => ({ member, hostcode: member, leaf: false }));
  const { grid } = await showNumbers(0, 0, { columns, records });
  const [beside, usual] = grid.querySelectorAll(".expand-collapse-icon");
  expect(usual?.clientWidth).toBeGreaterThan(20);
  expect(beside?.clientWidth).toBe(usual?.clientWidth);
});

test("a member that the server has found is reported and scrolled into view", async () => {
  const sample = new SampleGrid(texts, SAMPLES.large, { flags: { usesNoFocusMember: true } });
  const reported: unknown[] = [];
  sample.host.events.on("gridrowselected", (_, { member }) => reported.push(member));
  await show(sample);
  expect(reported).toEqual([]);
  const records = sample.widget.swapGrid?.records as readonly JsonObject[];
  const { member, hostcode } = records[3000] ?? {};
  const name = String(member);
  sample.parameters.updateWidgetParameter(1, "goToHostcode", String(hostcode));
  await sample.host.update(sample.widget);
  await expect.element(page.getByText(name, { exact: true })).toBeInViewport();
  expect(reported).toEqual([name]);
});

test("loading more rows doesn't scroll the grid, even if the server focuses a member in each answer", async () => {
  const sample = new SampleGrid(
    texts,
    { ...SAMPLES.large, grid: { pageSize: 100 } },
    { flags: { usesNoFocusMember: true } },
  );
  const { hostcode } = toList<JsonObject>(sample.widget.swapGrid?.records)[10] ?? {};
  sample.parameters.updateWidgetParameter(1, "goToHostcode", String(hostcode));
  const grid = await show(sample);
  await sample.host.update(sample.widget);
  await expect.poll(() => grid.scrollTop).toBe(10 * ROW_HEIGHT);
  grid.scrollTo(0, grid.scrollHeight);
  await nextFrame();
  const { scrollTop } = grid;
  await hand.tap(page.getByText("more..."));
  await expect.poll(() => toList(sample.widget.swapGrid?.records).length).toBeGreaterThan(150);
  await nextFrame();
  expect(grid.scrollTop).toBe(scrollTop);
});

test("a grid starts at the focused member, but later where the user has scrolled to", async () => {
  const gridPlaces = new Map();
  const open = (foundIndex: number) => {
    const sample = new SampleGrid(texts, SAMPLES.large);
    const { swapGrid } = sample.widget;
    sample.widget.swapGrid = { ...swapGrid, paging: { foundIndex } };
    Object.assign(sample.host, { gridScrollPositions: gridPlaces });
    return sample;
  };
  const place = async (sample: SampleGrid) => {
    await cleanup();
    const { scrollTop } = await show(sample);
    return scrollTop / ROW_HEIGHT;
  };
  let sample = open(400);
  expect(await place(sample)).toBe(400);
  const { member } = toList<JsonObject>(sample.widget.swapGrid?.records)[400] ?? {};
  await expect.element(page.getByText(String(member), { exact: true })).toBeInViewport();
  // Answers set this after the user has switched to the chart.
  sample.widget.properties = { disableFocusHighlighting: true };
  expect(await place(sample)).toBe(400);
  // Later, the server focuses another member.
  sample = open(500);
  expect(await place(sample)).toBe(500);
  for (const row of [100, 0]) {
    const grid = page.getByRole("treegrid").element();
    grid.scrollTo(0, row * ROW_HEIGHT);
    await nextFrame();
    // The grid is shown again twice, and then in a dashboard that was opened again.
    for (const again of [sample, sample, open(600)]) expect(await place(again)).toBe(row);
  }
});

test("a long press selects a row, and lifting the finger doesn't deselect it", async () => {
  await show(new SampleGrid(texts, SAMPLES.expandable));
  const name = page.getByText("Garden", { exact: true }).element();
  const selected = () => document.querySelectorAll(".orvane-selected").length;
  await hand.hold(name);
  await nextFrame();
  // The name and the figures are separate elements.
  expect(selected()).toBe(2);
  await userEvent.click(name);
  await expect.poll(selected).toBe(0);
});

test("a long press is recognised even if the page was busy until it ended", async () => {
  await show(new SampleGrid(texts, SAMPLES.expandable));
  const { x, y } = page.getByText("Garden", { exact: true }).element().getBoundingClientRect();
  await tapLater([x + 5, y + 5], 100, 450);
  const end = performance.now() + 1000;
  while (performance.now() < end);
  await expect.poll(() => document.querySelectorAll(".has-selections").length).toBe(1);
});

test("Shift and Space select a row like a long press", async () => {
  await show(new SampleGrid(texts, SAMPLES.expandable));
  const chosen = () => document.querySelectorAll("[role=row][aria-selected]").length;
  await userEvent.keyboard("{Tab}{Shift>} {/Shift}");
  await expect.poll(chosen).toBe(1);
  await userEvent.keyboard("{ArrowDown}{Shift>} {/Shift}");
  await expect.poll(chosen).toBe(2);
  await userEvent.keyboard("{Shift>} {/Shift}");
  await expect.poll(chosen).toBe(1);
});

test("pinned rows that don't fit scroll together with their names", async () => {
  const records = Array.from({ length: 30 }, (_, row) => ({ member: `p${row}`, c0: `p${row} c0` }));
  const { grid } = await showNumbers(100, 3, { pinnedData: { records } });
  const [names, figures] = grid.querySelectorAll(".pinned-rows > *");
  expect(figures?.clientHeight).toBe((400 - 40) / 2);
  for (const [part, other, row] of [
    [figures, names, 20],
    [names, figures, 5],
  ] as const) {
    part?.scrollTo(0, row * 22);
    await expect.poll(() => other?.scrollTop).toBe(row * 22);
    await expect.element(page.getByText(`p${row} c0`, { exact: true })).toBeVisible();
    expect(top(`p${row}`)).toBe(top(`p${row} c0`));
  }
});

test("keys reach every cell of the grid, and scroll it into view", async () => {
  const { grid } = await showNumbers(500, 60);
  const current = () => grid.querySelector("[data-current]")?.textContent;
  const steps = [
    ["{Tab}", "p0"],
    ["{ArrowRight}{ArrowDown}", "p1 c0"],
    ["{Control>}{End}{/Control}", "r499 c59"],
    ["{PageUp}{Home}", "r486"],
    ["{Control>}{Home}{/Control}", "Member"],
  ] as const;
  for (const [keys, text] of steps) {
    await userEvent.keyboard(keys);
    expect(current()).toBe(text);
    await expect.element(page.getByText(text, { exact: true })).toBeInViewport();
  }
});

test("the arrow keys start at the member that a search has found", async () => {
  const { grid } = await showNumbers(500, 3, { paging: { foundIndex: 400 } });
  await userEvent.keyboard("{Tab}{ArrowDown}");
  expect(grid.querySelector("[data-current]")?.textContent).toBe("r401");
  await expect.element(page.getByText("r400", { exact: true })).toBeInViewport();
});

test("after a card has closed, the arrow keys continue at the same cell", async () => {
  const { grid } = await showNumbers(10, 3);
  const current = () => grid.querySelector("[data-current]")?.textContent;
  await userEvent.keyboard("{Tab}{ArrowDown}");
  const card = await render(
    <Modal aria-label="Card">
      <button type="button">Close</button>
    </Modal>,
  );
  await expect.poll(current).toBeUndefined();
  await card.unmount();
  await expect.poll(current).toBe("p1");
});

test("the arrow keys stay in their column when it moves, and only they outline the current cell", async () => {
  const { grid, sample } = await showNumbers(10, 4);
  const current = () => grid.querySelector("[data-current]");
  const isFramed = () => getComputedStyle(current() ?? grid).outlineStyle === "solid";
  await userEvent.click(page.getByText("r2 c1", { exact: true }));
  expect([current()?.textContent, isFramed()]).toEqual(["r2 c1", false]);
  await userEvent.keyboard("{ArrowDown}");
  expect([current()?.textContent, isFramed()]).toEqual(["r3 c1", true]);
  const { columns, ...others } = sample.widget.swapGrid ?? {};
  const [member, first, ...last] = toList<JsonObject>(columns);
  sample.widget.swapGrid = { ...others, columns: [member, ...last, first] };
  await userEvent.keyboard("{ArrowDown}");
  await expect.poll(() => current()?.textContent).toBe("r4 c1");
  await userEvent.click(page.getByText("r2 c1", { exact: true }));
  expect([current()?.textContent, isFramed()]).toEqual(["r2 c1", false]);
});

test("after a drag, the grid waits for the finger to be lifted before it aligns its columns", async () => {
  const { grid } = await showNumbers(10, 20);
  const [names] = grid.querySelectorAll(".grid-lead");
  const edge = () => names?.getBoundingClientRect().right ?? 0;
  const offsets = () => ["r1 c1", "r1 c2"].map((text) => Math.abs(left(text) - edge()));
  const finger = new Touch({ identifier: 1, target: grid });
  grid.dispatchEvent(new TouchEvent("touchstart", { touches: [finger] }));
  grid.scrollTo(100, 0);
  await new Promise((resolve) => setTimeout(resolve, 250));
  expect(grid.scrollLeft).toBe(100);
  grid.dispatchEvent(new TouchEvent("touchend", { touches: [] }));
  await expect.poll(() => Math.min(...offsets())).toBeLessThan(1);
});
