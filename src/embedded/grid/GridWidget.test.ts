import { expect, onTestFinished, test, vi } from "vitest";
import { type JsonObject, toList, toObjects } from "../../shared/core/json.ts";
import { changeGrid } from "./changeGrid.ts";
import { GridWidget } from "./GridWidget.ts";
import { startGrid } from "./gridFixture.ts";
import { GridPages } from "./paging/GridPages.ts";

const namesIn = ({ rows }: GridWidget) => rows.lines.map(({ row }) => row?.member);
const columnsOf = ({ columns }: GridWidget) =>
  [columns.sections.left, columns.sections.middle].flatMap((band) =>
    band.columns.map(({ def }) => def.colId),
  );
const findColumn = (grid: GridWidget, id: string) =>
  grid.columns.sections.middle.columns.find(({ def }) => def.colId === id)?.def;
const read = (text: unknown) => Number(String(text).replace(/[,%]/g, ""));

const startDepartments = () => startGrid("Grids", "Departments, Categories, Products (Expandable)");

test("expanding a row loads the rows below once, and shows their columns until it is collapsed", async () => {
  const { grid, sent, isDone } = await startDepartments();
  const before = columnsOf(grid);
  const [first] = grid.rows.lines;
  if (!first) throw new Error("The grid has no rows.");
  grid.rowExpansion.toggle(first);
  grid.rowExpansion.toggle(first);
  await vi.waitFor(() => expect(first.isExpanded).toBe(true));
  expect(sent).toMatchObject([{ action: "expandrow", hostcode: first.row?.hostcode }]);
  const below = grid.rows.lines.filter(({ level }) => level === 2);
  const shares = below.map(({ row }) => read(row?.share_of_parent));
  expect(shares.reduce((sum, share) => sum + share, 0)).toBeCloseTo(100, 0);
  expect(columnsOf(grid)).toEqual([before[0], "share_of_parent", ...before.slice(1)]);

  grid.rowExpansion.toggle(first);
  expect(columnsOf(grid)).toEqual(before);
  expect(grid.rows.lines.every(({ level }) => level === 1)).toBe(true);
  expect(sent.at(-1)).toMatchObject({
    action: "collapserow",
    pathsToUpdateTrackingOn: [[{ hostCode: first.row?.hostcode }]],
  });
  // The rows below are known, so they are not requested again. The server only stores that the row is
  // expanded.
  grid.rowExpansion.toggle(first);
  expect(first.isExpanded).toBe(true);
  const tracked = { action: "expandrow", pathsToUpdateTrackingOn: [[{}]] };
  await vi.waitFor(() => expect(sent.at(-1)).toMatchObject(tracked));
  expect(sent.at(-1)).not.toHaveProperty("requestExpansionRows");
  await isDone();
});

test("a hidden column appears as soon as any row has a figure for it", async () => {
  const { grid, record } = await startDepartments();
  const headers = { member: { dataIndex: "member" }, share: { dataIndex: "share", hidden: true } };
  const columns = { headerTrees: [{ id: "member" }, { id: "share" }], headerMap: headers };
  const row = (rowId: string, share: string | null) => ({ rowId, member: rowId, share });
  record.apply({ swapGrid: { columns, records: [row("Ghent", null), row("Lille", null)] } });
  expect(columnsOf(grid)).toEqual(["member"]);
  record.apply({ swapGrid: { records: [row("Ghent", null), row("Lille", "5 %")] } });
  expect(columnsOf(grid)).toEqual(["member", "share"]);
});

test("a hidden series stays hidden, even if rows have figures for it", async () => {
  const { grid, record } = await startDepartments();
  const headerMap = { sid_5: { dataIndex: "sid_5", hidden: true } };
  const columns = { headerTrees: [{ id: "member" }, { id: "sid_5" }], headerMap };
  record.apply({ swapGrid: { columns, records: [{ rowId: "Ghent", sid_5: "7" }] } });
  expect(columnsOf(grid)).toEqual(["member"]);
});

test("rows that the server sends as expanded are expanded without a request", async () => {
  const { grid, sent, apply, isDone } = await startDepartments();
  const [first] = grid.rows.lines;
  if (!first) throw new Error("The grid has no rows.");
  await grid.rowExpansion.expand(first);
  const opened = namesIn(grid);
  const properties = JSON.stringify({ hideGridAverages: true });
  const about = { action: "updateWidgetContext", widgetId: 4, properties };
  apply(await grid.host.sendRequest(about));
  await isDone();
  expect(grid.rows.lines[0]).not.toBe(first);
  expect(namesIn(grid)).toEqual(opened);
  expect(sent).toHaveLength(2);
});

test("when the page changes the grouping of the rows below an expanded one, they are loaded again", async () => {
  const { grid, record, sent } = await startDepartments();
  const [first] = grid.rows.lines;
  if (!first) throw new Error("The grid has no rows.");
  await grid.rowExpansion.expand(first);
  sent.length = 0;
  const [by, second, ...others] = toList<JsonObject>(record.get("selectedBys"));
  record.apply({ selectedBys: [by, { ...second, dimId: 99 }, ...others] });
  expect(first.isExpanded).toBe(false);
  await vi.waitFor(() => expect(first.isExpanded).toBe(true));
  expect(sent).toMatchObject([{ action: "expandrow", requestExpansionRows: true }]);
});

test("checking, expanding and scrolling send one request each, and don't block the grid", async () => {
  const { grid } = await startGrid("Grids on Large Screens", "Customers without End");
  const ask = vi.spyOn(grid.host, "sendRequest");
  const [first, second] = grid.rows.lines;
  if (!first || !second) throw new Error("The grid has no rows.");
  grid.checkedMembers.check(first, true, false);
  grid.checkedMembers.check(second, true, false);
  void grid.rowExpansion.expand(first);
  grid.rows.setVisibleRange(115, 130);
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(4));
  for (const [, options] of ask.mock.calls) expect(options).toEqual({ isQuiet: true });
  await vi.waitUntil(() => grid.isIdle);
  expect(ask).toHaveBeenCalledTimes(4);
});

test("if the answers to several clicks on checkboxes are lost, one silent reload shows the server's state", async () => {
  const { grid, server } = await startGrid("Grids on Large Screens", "Customers in Pages");
  const ask = vi.spyOn(grid.host, "sendRequest");
  const [first, second] = grid.rows.lines;
  if (!first || !second) throw new Error("The grid has no rows.");
  server.fail("viewer/DataHandler.ashx", { status: 504, isDone: true, times: 3 });
  grid.checkedMembers.check(first, true, false);
  grid.checkedMembers.check(second, true, false);
  grid.checkedMembers.check(second, false, false);
  await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  expect(grid.rows.lines.slice(0, 2).map(({ isChecked }) => isChecked)).toEqual([true, false]);
  expect(grid.listTotals()[0]?.this_1).toBe(first.row?.this_1);
  expect(ask.mock.calls.map(([, options]) => options?.explain !== undefined)).toEqual([
    false,
    false,
    false,
    true,
  ]);
});

test("a column that no longer exists at the server disappears when the user removes it", async () => {
  const { grid } = await startGrid("Grids on Large Screens", "Customers in Pages");
  const isThere = () => grid.columns.shownColumns.some(({ def }) => def.colId === "this_5");
  const removal = { removedColumnDataIndex: "this_5" };
  // Browsers may send a request twice if they get no answer. This is the first time.
  const { widgetId, sendRequest } = grid.host;
  await sendRequest({ action: "updateWidgetContext", widgetId, ...removal });
  expect(isThere()).toBe(true);
  expect(await changeGrid(grid, removal)).toBe(false);
  await vi.waitFor(() => expect(isThere()).toBe(false));
});

test("a grid that is shown again has the changes that were made while it was hidden", async () => {
  const { end, grid, record } = await startDepartments();
  end();
  expect(grid.state.viewFlags.hideGridTotals).toBe(false);
  record.apply({ properties: { hideGridTotals: true } });
  onTestFinished(grid.mount());
  expect(grid.state.viewFlags.hideGridTotals).toBe(true);
});

test("without a total count from the server, an endless grid shows the rows that have loaded", async () => {
  const { grid } = await startGrid("Grids on Large Screens", "Customers without End");
  const { length } = grid.state.gridData.records;
  grid.state.updateRecord({ paging: { pageSize: length } });
  grid.showLoadedRows();
  expect(namesIn(grid)).toHaveLength(length);
  expect(namesIn(grid)).not.toContain(undefined);
});

test.each([
  ["Grids on Large Screens", "Customers without End", "2026-12-31T17:00:00"],
  ["Grids", "Departments, Categories, Products (Expandable)", "2026-12-31T17:00:00"],
  ["Grids", "Departments, Categories, Products (Expandable)", "2027-01-04T00:30:00"],
])(
  "if rows load on a later day, all figures are reloaded (%s, %s, opened at %s)",
  async (dashboard, title, begin) => {
    vi.useFakeTimers({ toFake: ["Date"], now: new Date(begin) });
    onTestFinished(() => void vi.useRealTimers());
    const { grid, server } = await startGrid(dashboard, title);
    const { lines } = grid.rows;
    const figures = () => [grid.rows.lines[0]?.row, grid.listTotals()[0]].map((row) => row?.this_1);
    const before = figures();
    vi.setSystemTime(new Date("2027-01-04T08:00:00"));
    server.setToday("2027-01-04");
    grid.rows.setVisibleRange(0, 60);
    if (lines[1]) void grid.rowExpansion.expand(lines[1]);
    await vi.waitFor(() => expect(grid.rows.lines.length).toBeGreaterThan(lines.length));
    await vi.waitFor(() => expect(grid.isIdle).toBe(true));
    expect(figures().filter((figure, at) => !figure || figure === before[at])).toEqual([]);
    expect(grid.rows.lines.filter(({ isExpanded }) => isExpanded)).toHaveLength(1);
  },
);

test("on a new day, a grid whose page ignores the answers doesn't reload forever", async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-31T17:00:00") });
  onTestFinished(() => void vi.useRealTimers());
  const { grid, sent } = await startGrid("Grids on Large Screens", "Customers without End");
  vi.spyOn(grid.host, "updateWidget").mockReturnValue(undefined);
  const { sendRequest } = grid.host;
  vi.spyOn(grid.host, "sendRequest").mockImplementation(async (request) =>
    sent.length < 20 ? sendRequest(request) : undefined,
  );
  vi.setSystemTime(new Date("2027-01-04T08:00:00"));
  grid.rows.setVisibleRange(0, 60);
  await vi.waitFor(() => expect(grid.rows.lines[59]?.row).toBeDefined());
  await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  expect(sent.length).toBeLessThan(7);
});

test('"Collapse all" also collapses a row whose children are still loading', async () => {
  const { grid, sent, isDone } = await startGrid("Sales Overview", "Best-Selling Products");
  const [line] = grid.rows.lines;
  if (!line) throw new Error("The grid is empty.");
  void grid.rowExpansion.expand(line);
  grid.rowExpansion.collapseAll();
  await vi.waitFor(() => expect(grid.pendingChanges.list).toEqual([]));
  await isDone();
  expect(line.isExpanded).toBe(false);
  expect(sent.at(-1)).toMatchObject({ action: "collapserow" });
});

test("clicks on a header sort in ascending, then in descending order, starting at the first page", async () => {
  const { grid, sent, isDone } = await startGrid("Sales Overview", "Best-Selling Products");
  const sales = findColumn(grid, "this_1");
  if (!sales) throw new Error("There is no such column.");
  for (const [direction, sign] of [
    ["ASC", 1],
    ["DESC", -1],
  ] as const) {
    grid.toggleSort(sales);
    await isDone();
    await vi.waitFor(() => {
      const figures = grid.rows.lines.map(({ row }) => read(row?.this_1));
      expect(figures).toEqual(figures.toSorted((one, other) => sign * (one - other)));
    });
    const sort = [{ property: "this_1", direction, isHostCode: false, isUserSet: true }];
    expect(sent.at(-1)).toMatchObject({ newGridPage: 1, sort });
  }
});

test("a click on a header reverses a sort by codes that the server has not answered yet", async () => {
  const { grid, isDone } = await startDepartments();
  const names = grid.columns.shownColumns.find(({ def }) => def.colId === "member")?.def;
  if (!names) throw new Error("There is no such column.");
  void grid.rowLoader.sort({
    colId: "member",
    direction: "asc",
    isHostCode: true,
    isUserSet: true,
  });
  grid.toggleSort(names);
  await isDone();
  await vi.waitFor(() => expect(grid.pendingChanges.isIdle).toBe(true));
  expect(grid.sort).toMatchObject({ colId: "member", direction: "desc", isHostCode: true });
});

test("a refused sort leaves the rows and the sort icon unchanged, and the next sort works", async () => {
  const { grid, server, isDone } = await startDepartments();
  const [before, sort] = [namesIn(grid), grid.sort];
  server.fail("viewer/DataHandler.ashx", { status: 500 });
  const margin = findColumn(grid, "this_8");
  if (!margin) throw new Error("There is no such column.");
  grid.toggleSort(margin);
  await isDone();
  await vi.waitFor(() => expect(grid.sort).toEqual(sort));
  expect(namesIn(grid)).toEqual(before);
  grid.toggleSort(margin);
  await vi.waitFor(() => expect(namesIn(grid)).not.toEqual(before));
});

test("rows that load while a sort is being refused are in the previous order", async () => {
  const { grid, sent, server } = await startGrid("Grids on Large Screens", "Customers without End");
  server.fail("viewer/DataHandler.ashx", { status: 500 });
  const margin = findColumn(grid, "this_8");
  if (!margin) throw new Error("There is no such column.");
  grid.toggleSort(margin);
  grid.rows.setVisibleRange(800, 820);
  await vi.waitFor(() => expect(grid.rows.lines[800]?.row).toBeDefined());
  expect(sent.map(({ newGridPage }) => newGridPage)).toEqual([1, 17]);
  const figures = grid.rows.lines.flatMap(({ row }) => (row ? [read(row.this_1)] : []));
  expect(figures).toHaveLength(100);
  expect(figures).toEqual(figures.toSorted((one, other) => other - one));
});

test("an order from the sort dialog is shown, even if the grid had the same order before", async () => {
  const { grid, send, sid, apply } = await startGrid(
    "Grids on Large Screens",
    "Customers in Pages",
  );
  const sorts = [{ dataIndex: "this_5", direction: "descending", axisIndex: 0 }];
  const sortByDialog = async () => {
    const body = JSON.stringify({ sorts });
    const headers = { "content-type": "application/json" };
    const address = `api/dashboards/${sid}/widgets/1/sorts`;
    apply(await (await send(address, { method: "POST", body, headers })).json());
    return { names: namesIn(grid), sort: grid.sort };
  };
  const first = await sortByDialog();
  await grid.rowLoader.sort({
    colId: "this_8",
    direction: "asc",
    isHostCode: false,
    isUserSet: true,
  });
  expect(namesIn(grid)).not.toEqual(first.names);
  expect(await sortByDialog()).toEqual(first);
});

test("an answer without rows still confirms the sort, and the page gets its other fields", async () => {
  const { grid, server, record, isDone } = await startDepartments();
  const before = namesIn(grid);
  server.fail("viewer/DataHandler.ashx", { status: 200, body: { title: "Sorted" } });
  const margin = findColumn(grid, "this_8");
  if (!margin) throw new Error("There is no such column.");
  grid.toggleSort(margin);
  await isDone();
  await vi.waitFor(() => expect(record.get("title")).toBe("Sorted"));
  const sorted = { colId: "this_8", direction: "asc" };
  await vi.waitFor(() => expect(grid.sort).toMatchObject(sorted));
  expect(namesIn(grid)).toEqual(before);
});

test.each([
  ["totals are hidden", { hideGridTotals: true }, ["average"]],
  [
    "totals are hidden, but the widget always shows all of them",
    { hideGridTotals: true, displayAnyGridSummaryRow: true },
    ["total", "average"],
  ],
  [
    "only the totals of columns are hidden",
    { hideGridSecondaryTotals: true },
    ["total", "average"],
  ],
])("the grid lists the right totals if %s", async (_, properties, expected) => {
  const { grid } = await startGrid("Grids", "Stores (Regular)", {
    displayAnyGridSummaryRow: false,
    ...properties,
  });
  const shown = grid.listTotals().map(({ rowId }) => rowId);
  expect(shown.filter((id) => id === "total" || id === "average")).toEqual(expected);
});

test.each([
  ["clears the message", { message: null }],
  ["doesn't mention the message", {}],
])("a message replaces the grid until rows arrive, even if their answer %s", async (_, more) => {
  const { grid, record } = await startDepartments();
  const { storedRows } = grid.state;
  record.apply({ swapGrid: { message: "Nothing was sold.", records: [] } });
  expect(grid.message).toBe("Nothing was sold.");
  record.apply({ swapGrid: { records: storedRows, ...more } });
  expect(grid.message).toBeUndefined();
  expect(grid.rows.lines.length).toBeGreaterThan(5);
  // The next answer doesn't bring the message back.
  record.apply({ swapGrid: { rowTotals: [] } });
  expect(grid.message).toBeUndefined();
});

test("the grid marks the selected member, and scrolls to it once if the page requests this", async () => {
  const { grid, record } = await startGrid("Grids on Large Screens", "Customers in Pages");
  const { row } = grid.rows.lines[30] ?? {};
  record.set("selectedMember", { index: 30, encodedHostCode: row?.encodedHostcode });
  record.set("scrollWhenZero", 1);
  const next = new GridWidget(grid.host);
  expect([next.selection.selectedLine?.row, next.scrollTargetIndex]).toEqual([row, 30]);
  next.clearScrollTarget();
  expect(new GridWidget(grid.host).scrollTargetIndex).toBeUndefined();
  // The selected member may be on another page.
  record.set("selectedMember", { index: 130, encodedHostCode: "?" });
  record.set("scrollWhenZero", 1);
  const other = new GridWidget(grid.host);
  expect([other.selection.selectedLine, other.scrollTargetIndex]).toEqual([undefined, undefined]);
});

test("the grid scrolls only once to a member that was selected elsewhere", async () => {
  const { grid, apply } = await startGrid("Grids on Large Screens", "Customers in Pages");
  const rows = grid.state.storedRows;
  const selectedMember = { index: 80, encodedHostCode: rows[80]?.encodedHostcode };
  const tell = (title: string) =>
    apply({ selectedMember, swapGrid: { records: rows.map((row) => ({ ...row, title })) } });
  tell("first");
  expect(grid.scrollTargetIndex).toBe(80);
  grid.clearScrollTarget();
  tell("second");
  expect(grid.scrollTargetIndex).toBeUndefined();
});

test("the grid doesn't scroll back to the selected member when further answers contain it", async () => {
  const { grid, record, apply } = await startGrid("Grids on Large Screens", "Customers in Pages");
  const { row } = grid.rows.lines[30] ?? {};
  const tell = (index: number, hideGridTotals: boolean) => {
    const { hostcode: hostCode, encodedHostcode: encodedHostCode } = row ?? {};
    // Many pages apply all fields of each answer, even unchanged ones.
    record.set("selectedMember", { index, hostCode, encodedHostCode });
    apply({ properties: { hideGridTotals } });
  };
  tell(30, true);
  expect(grid.scrollTargetIndex).toBe(30);
  grid.clearScrollTarget();
  tell(30, false);
  tell(12, true);
  expect(grid.scrollTargetIndex).toBeUndefined();
});

test("after drilling into a member, the grid scrolls to the first row, but not after other answers", async () => {
  const { grid, record, apply } = await startGrid("Grids on Large Screens", "Customers in Pages");
  const [first, second] = toObjects(record.get("selectedBys"));
  const tell = (...selectedBys: readonly object[]) => {
    apply({ selectedBys, swapGrid: { records: grid.state.storedRows.toReversed() } });
    return grid.scrollTargetIndex;
  };
  expect(tell({ ...first })).toBeUndefined();
  expect(tell({ ...first, drillOrder: 0 }, { ...second, drillOrder: 1 })).toBe(0);
});

test("the total is the sum of the rows on all pages", async () => {
  const { grid } = await startGrid("Grids on Large Screens", "Customers in Pages");
  const proxy = new GridPages(grid);
  let sum = 0;
  for (let page = 0; page < proxy.getPageCount(); page++) {
    proxy.goToPage(page);
    await vi.waitFor(() => expect(proxy.isPageLoading).toBe(false));
    for (const { row } of grid.rows.lines) sum += read(row?.this_5);
  }
  const [total] = grid.listTotals();
  expect(sum).toBeGreaterThan(400_000);
  // Each row is rounded separately, so the sums differ a little.
  expect(Math.abs(read(total?.this_5) - sum)).toBeLessThan(300);
});
