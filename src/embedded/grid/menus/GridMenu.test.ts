import { expect, test, vi } from "vitest";
import type { MenuEntry, MenuItem } from "../../controls/ContextMenu.tsx";
import { type ColumnDef, flattenColumns } from "../columns/ColumnDef.ts";
import type { GridWidget } from "../GridWidget.ts";
import { startGridPage } from "../gridFixture.ts";
import { GridLine } from "../rows/GridLine.ts";
import { makeMenuItem } from "./menuItems.ts";

const BUTTON = {} as Element;

function findColumn(grid: GridWidget, id: string): ColumnDef {
  const found = flattenColumns(grid.columns.defs).find(({ colId }) => colId === id);
  if (!found) throw new Error(`There is no column ${id}.`);
  return found;
}

const itemsOf = (entries: readonly MenuEntry[]) => entries.filter((entry) => entry !== "line");

function openColumn(grid: GridWidget, id: string): readonly MenuItem[] {
  grid.menu.openForColumn(findColumn(grid, id), BUTTON);
  return itemsOf(grid.menu.entries);
}

const textsOf = (items: readonly MenuItem[] = []) => items.map(({ text }) => text);

function choose({ menu }: GridWidget, ...path: readonly string[]): void {
  let items = itemsOf(menu.entries);
  let found: MenuItem | undefined;
  for (const itemText of path) {
    found = items.find(({ text }) => text === itemText);
    items = [...(found?.items ?? [])];
  }
  if (!found) throw new Error(`There is no item ${path.join(", ")}.`);
  menu.runItem(found);
}

function openTotals(grid: GridWidget): void {
  const row = grid.listTotals().find(({ rowId }) => rowId === "total") ?? {};
  const [def] = flattenColumns(grid.columns.defs);
  if (def) grid.menu.openForCell({ line: new GridLine(0, row), def, isTotal: true }, BUTTON);
}

const read = (text: unknown) => Number(String(text).replace(/[,%]/g, ""));
const figuresOf = (grid: GridWidget, id: string) =>
  grid.rows.lines.map(({ row }) => read(row?.[id]));
type Figures = { readonly this_1: number; readonly last_1: number };
/** The number of months in the date range of the columns, which ends now. */
const MONTHS = 12;
const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

test("users who only view a dashboard get fewer menu items than users who edit it", async () => {
  const offered: string[][] = [];
  for (const mode of ["edit", "view"]) {
    const { grid } = await startGridPage("Grids", "Stores (Regular)", mode);
    offered.push(textsOf(openColumn(grid, "this_1")));
  }
  const [forEditors, forViewers] = offered;
  expect(forEditors).toEqual(expect.arrayContaining(["Sort Ascending", "Remove", "Delta"]));
  expect(forViewers).toContain("Sort Ascending");
  expect(forViewers).not.toContain("Remove");
});

test("a menu without items doesn't appear later, when the user starts to edit the dashboard", async () => {
  const { grid } = await startGridPage("Several Dates", "Regions, at Three Times", "view");
  const dates = grid.columns.defs.findLast(({ children }) => children);
  if (dates) grid.menu.openForColumn(dates, BUTTON);
  expect([dates?.header.menuItems?.length, grid.menu.opened]).toEqual([2, undefined]);
});

test.each([
  ["Grids", "Stores (Regular)"],
  ["Cross Tabs and Dates", "Stores by Quarter"],
  ["Own Choices of Members", "Sales by Store"],
  ["Grids on Large Screens", "Products and What Scanners Read"],
])("%s, %s: all menu items from the sample server are known", async (dashboard, title) => {
  const { grid } = await startGridPage(dashboard, title);
  const { defs } = grid.columns;
  const unknown = [...defs, ...flattenColumns(defs)].flatMap((def) => {
    grid.menu.openForColumn(def, BUTTON);
    const { target } = grid.menu;
    if (!target) return [];
    const offered = target.items.filter(({ name }) => name !== "separator");
    return offered.filter((item) => !makeMenuItem(item, { grid, target, button: BUTTON }));
  });
  expect(unknown).toEqual([]);
});

test("the user can add a column with the difference of two others, and remove it again", async () => {
  const { grid, isDone } = await startGridPage("Grids", "Stores (Regular)");
  const columns = () => flattenColumns(grid.columns.defs).map(({ colId }) => colId);
  const before = columns();
  const delta = openColumn(grid, "this_1").find(({ text }) => text === "Delta");
  const against = textsOf(delta?.items).find((text) => text.startsWith("vs. Sales, "));
  choose(grid, "Delta", against ?? "");
  const id = "delta_this_1_last_1";
  await vi.waitFor(() => expect(figuresOf(grid, id)[0]).not.toBeNaN());
  const [now = [], past = [], difference = []] = ["this_1", "last_1", id].map((one) =>
    figuresOf(grid, one),
  );
  for (const [row, value] of difference.entries()) {
    // The three figures are rounded separately.
    expect(Math.abs((now[row] ?? 0) - (past[row] ?? 0) - value)).toBeLessThanOrEqual(1.5);
  }
  openColumn(grid, id);
  choose(grid, "Remove");
  await vi.waitFor(() => expect(columns()).toEqual(before));
  await isDone();
});

test.each([
  ["Show Last", "measureLast_this_1", ({ last_1 }: Figures) => last_1],
  ["Average", "average_this_1", ({ this_1 }: Figures) => this_1 / MONTHS],
  ["Mix", "mix_this_1", ({ this_1 }: Figures, total: number) => (100 * this_1) / total],
])("the menu item %s adds a column with the right figures", async (item, id, compute) => {
  const { grid, isDone } = await startGridPage("Grids", "Stores (Regular)");
  openColumn(grid, "this_1");
  choose(grid, item);
  await vi.waitFor(() => expect(figuresOf(grid, id)[0]).not.toBeNaN());
  await isDone();
  const total = sum(figuresOf(grid, "this_1"));
  const [now = [], past = [], added = []] = ["this_1", "last_1", id].map((one) =>
    figuresOf(grid, one),
  );
  for (const [row, value] of added.entries()) {
    const expected = compute({ this_1: now[row] ?? 0, last_1: past[row] ?? 0 }, total);
    expect(Math.abs(value - expected)).toBeLessThan(0.6);
  }
});

test("the last column of figures can't be removed", async () => {
  const { grid, isDone } = await startGridPage("Cross Tabs and Dates", "Customers, 100 a Page");
  for (const id of ["this_1", "this_5"]) {
    openColumn(grid, id);
    choose(grid, "Remove");
    await new Promise((resolve) => setTimeout(resolve));
    await isDone();
  }
  const ids = () => flattenColumns(grid.columns.defs).map(({ colId }) => colId);
  await vi.waitFor(() => expect(ids()).toEqual(["member", "this_5"]));
});

test.each([
  ["Column", (figures: number[][]) => sum(figures.map(([own = 0]) => own))],
  ["Row", ([row = []]: number[][]) => sum(row)],
  ["Total", (figures: number[][]) => sum(figures.flat())],
])(
  "in a cross tab, the menu item Mix can show each figure as a share of its %s",
  async (kind, readWhole) => {
    const { grid, sent } = await startGridPage("Cross Tabs and Dates", "Departments by Region");
    const ids = flattenColumns(grid.columns.defs).map(({ colId }) => colId);
    const regions = ids.filter((id) => id.startsWith("R-"));
    const figures = grid.rows.lines.map(({ row }) => regions.map((id) => read(row?.[id])));
    const [first = ""] = regions;
    const mix = openColumn(grid, first).find(({ text }) => text === "Mix");
    expect(textsOf(mix?.items)).toEqual(["Column", "Row", "Total"]);
    expect(mix?.act).toBeUndefined();
    choose(grid, "Mix", kind);
    await vi.waitFor(() => expect(sent).toHaveLength(1));
    expect(sent[0]).toMatchObject({ addedColumnType: "mix", addedColumnSubType: `mix${kind}s` });
    const id = `mix_${first}_mix${kind}s`;
    await vi.waitFor(() => expect(figuresOf(grid, id)[0]).toBeGreaterThan(0));
    const expected = (100 * (figures[0]?.[0] ?? 0)) / readWhole(figures);
    expect(figuresOf(grid, id)[0]).toBeCloseTo(expected, 0);
  },
);

test.each([
  ["Sales Overview", "Best-Selling Products", openTotals, "Show Totals", "hideGridTotals", true],
  [
    "Cross Tabs and Dates",
    "Stores by Quarter",
    (grid: GridWidget) => void openColumn(grid, "total_1"),
    ...(["Show Secondary Totals", "hideGridSecondaryTotals", false] as const),
  ],
  [
    "Grids",
    "Regions (Swapped)",
    (grid: GridWidget) => void openColumn(grid, "total"),
    ...(["Show Totals", "hideGridTotals", false] as const),
  ],
])(
  "%s, %s: the menu of totals hides them, and shows them again if the server refuses the change",
  async (dashboard, title, open, text, flag, stays) => {
    const { grid, sent, server, isDone } = await startGridPage(dashboard, title);
    const isTicked = () => itemsOf(grid.menu.entries).find((item) => item.text === text)?.isTicked;
    open(grid);
    expect(isTicked()).toBe(true);
    server.fail("viewer/DataHandler.ashx", { status: 500 });
    choose(grid, text);
    if (stays) expect(isTicked()).toBe(false);
    await vi.waitFor(() => expect(sent).toHaveLength(1));
    expect(sent[0]?.properties).toBe(JSON.stringify({ [flag]: true }));
    expect(grid.menu.opened !== undefined).toBe(stays);
    await isDone();
    open(grid);
    await vi.waitFor(() => expect(isTicked()).toBe(true));
    choose(grid, text);
    await vi.waitFor(() => expect(grid.state.viewFlags[flag as "hideGridTotals"]).toBe(true));
  },
);

test.each([
  ["Cross Tabs and Dates", "Stores by Quarter", "member", ["hideGridAverages", "hideGridTotals"]],
  [
    ...(["Cross Tabs and Dates", "Stores by Quarter", "member"] as const),
    ["hideGridSecondaryAverages", "hideGridSecondaryTotals"],
  ],
  ["Grids", "Regions (Swapped)", "member", ["hideGridAverages", "hideGridTotals"]],
])(
  "%s, %s: if all totals are hidden, the menu of the member column can show them again (%#)",
  async (...given) => {
    const [dashboard, title, column, flags] = given;
    const { grid, record, isDone } = await startGridPage(dashboard, title);
    const listSwitches = () =>
      openColumn(grid, column).filter(({ text }) => text.startsWith("Show"));
    const [average = "", total = ""] = flags;
    record.apply({ properties: { [average]: true } });
    expect(listSwitches()).toEqual([]);
    record.apply({ properties: { [total]: true } });
    const totals = listSwitches().at(-1)?.text ?? "";
    choose(grid, totals);
    await vi.waitFor(() => expect(grid.state.viewFlags[total as "hideGridTotals"]).toBe(false));
    await isDone();
    expect(listSwitches()).toEqual([]);
  },
);

test("totals that the widget must always show can't be hidden", async () => {
  const { grid } = await startGridPage("Grids", "Stores (Regular)");
  openTotals(grid);
  const switches = itemsOf(grid.menu.entries).filter(({ text }) => text.startsWith("Show"));
  expect(switches).toHaveLength(3);
  for (const { act, isTicked } of switches) expect([act, isTicked]).toEqual([undefined, true]);
});

test("sorting by host code sends a request, but not if the rows already have this order", async () => {
  const { grid, sent, isDone } = await startGridPage("Grids", "Stores (Regular)");
  const codes = () => grid.rows.lines.map(({ row }) => row?.hostcode);
  for (const _ of [1, 2]) {
    openColumn(grid, "member");
    choose(grid, "Sort Host Code Ascending");
    await vi.waitFor(() => expect(codes()).toEqual(codes().toSorted()));
    await isDone();
  }
  expect(sent).toHaveLength(1);
});

test("all expanded rows are collapsed at once, with a single request", async () => {
  const { grid, sent, isDone } = await startGridPage(
    "Grids",
    "Departments, Categories, Products (Expandable)",
  );
  for (const line of grid.rows.lines.slice(0, 2)) await grid.rowExpansion.expand(line);
  openColumn(grid, "member");
  choose(grid, "Collapse ALL");
  await vi.waitFor(() => expect(grid.rows.lines.every(({ isExpanded }) => !isExpanded)).toBe(true));
  expect(sent.at(-1)).toMatchObject({ action: "collapserow", hostcode: "01" });
  expect(sent.at(-1)?.pathsToUpdateTrackingOn).toHaveLength(2);
  await isDone();
  const count = sent.length;
  openColumn(grid, "member");
  choose(grid, "Collapse ALL");
  await isDone();
  expect(sent).toHaveLength(count);
});
