import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { flattenColumns } from "./columns/ColumnDef.ts";
import { saveColumnMove } from "./columns/saveColumnMove.ts";
import { saveColumnWidth } from "./columns/saveColumnWidth.ts";
import type { GridCell } from "./GridCell.ts";
import type { GridWidget } from "./GridWidget.ts";
import { startGridPage } from "./gridFixture.ts";

const read = (text: unknown) => Number(String(text).replace(/[,%]/g, ""));

function placeOf(grid: GridWidget, row: number, colId = "member"): GridCell {
  const line = grid.rows.lines[row];
  const def = flattenColumns(grid.columns.defs).find((column) => column.colId === colId);
  if (!line || !def) throw new Error(`There is no cell ${row}, ${colId}.`);
  return { line, def, isTotal: false };
}

const click = (fields: object = {}) => ({ shiftKey: false, ...fields }) as MouseEvent;

beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
afterEach(() => void vi.useRealTimers());

async function openLastPages() {
  const started = await startGridPage("Cross Tabs and Dates", "Customers, 100 a Page");
  const { grid, apply } = started;
  const about = { action: "updateWidgetContext", widgetId: 4, NewGridPage: 3 };
  apply(await grid.host.sendRequest(about));
  expect(grid.state.gridData.pageData?.currentPage).toBe(3);
  return started;
}

test("a click selects a member by its index among the rows of all pages", async () => {
  const { grid, posted, page } = await openLastPages();
  const place = placeOf(grid, 4);
  grid.clicks.handleClick(place, click());
  await vi.advanceTimersByTimeAsync(249);
  expect(posted).toHaveLength(0);
  await vi.advanceTimersByTimeAsync(1);
  expect(posted).toMatchObject([
    {
      address: expect.stringMatching(/\/widgets\/4\/select-member$/),
      body: { focusIndex: 204, focusHostCode: place.line.row?.hostcode },
    },
  ]);
  expect(grid.selection.selectedLine).toBe(place.line);
  await vi.waitFor(() => expect(page.fireEvent).toHaveBeenCalled());
  expect(page.fireEvent.mock.lastCall).toMatchObject([
    "updateKManMemberInfo",
    { infoType: "member", hostCode: place.line.row?.hostcode },
  ]);
});

test("a double click drills into a member without selecting it", async () => {
  const { grid, posted, page } = await openLastPages();
  const place = placeOf(grid, 4);
  grid.clicks.handleClick(place, click());
  await vi.advanceTimersByTimeAsync(200);
  grid.clicks.handleClick(place, click());
  grid.clicks.handleDoubleClick(place, click());
  await vi.advanceTimersByTimeAsync(1000);
  expect(posted).toHaveLength(0);
  expect(page.updateWidgetContext.mock.calls).toMatchObject([
    [{ updateParams: { hostCode: place.line.row?.hostcode, widgetId: 4 } }],
  ]);
});

test("if the user quickly clicks on two members, only the second one is selected", async () => {
  const { grid, posted } = await openLastPages();
  for (const row of [4, 5]) grid.clicks.handleClick(placeOf(grid, row), click({ detail: 1 }));
  await vi.advanceTimersByTimeAsync(250);
  expect(posted).toMatchObject([{ body: { focusIndex: 205 } }]);
});

test("a member stays selected even if an event handler of the page throws an error", async () => {
  const { grid, page } = await openLastPages();
  const reportError = vi.fn();
  vi.stubGlobal("reportError", reportError);
  page.fireEvent.mockImplementation(() => {
    throw new TypeError();
  });
  grid.clicks.handleClick(placeOf(grid, 4), click());
  await vi.advanceTimersByTimeAsync(250);
  await vi.waitFor(() => expect(page.fireEvent).toHaveBeenCalled());
  await vi.waitFor(() => expect(grid.selection.pendingRequests).toEqual([]));
  expect(grid.selection.selectedLine?.key).toBe(placeOf(grid, 4).line.key);
  expect(MessageBox.error).not.toHaveBeenCalled();
  expect(reportError).toHaveBeenCalledOnce();
});

test("a refused selection is reverted, and the user sees the reason", async () => {
  const { grid, server } = await openLastPages();
  const errorMessage = "This customer is gone.";
  server.fail("*", { status: 400, body: { errorMessage } });
  grid.clicks.handleClick(placeOf(grid, 4), click());
  await vi.advanceTimersByTimeAsync(250);
  await vi.waitFor(() => expect(globalThis.MessageBox.error).toHaveBeenCalledWith(errorMessage));
  expect(grid.selection.selectedLine).toBeUndefined();
});

function inColumns(grid: GridWidget, index: number): GridCell {
  const members = flattenColumns(grid.columns.defs).filter(({ header }) => header.hostcode);
  return placeOf(grid, 0, members[index]?.colId);
}

test.each([
  ["rows", "Stores (Regular)", placeOf],
  ["columns", "Regions (Swapped)", inColumns],
])(
  "with members in %s, the last selection that the server accepts stays visible",
  async (_, title, find) => {
    const { grid, record } = await startGridPage("Grids", title);
    const answers: ((answer: Response) => void)[] = [];
    vi.stubGlobal("fetch", () => new Promise((resolve) => answers.push(resolve)));
    const select = async (index: number) => {
      grid.clicks.handleClick(find(grid, index), click());
      await vi.advanceTimersByTimeAsync(250);
      return read();
    };
    const read = () => [record.get("selectedPath"), grid.selection.selectedLine];
    const answer = async (index: number, status: number) => {
      answers[index]?.(new Response("{}", { status }));
      await vi.advanceTimersByTimeAsync(0);
      return read();
    };
    const before = read();
    const [first, second] = [await select(0), await select(1)];
    expect(second).not.toEqual(first);
    expect(await answer(0, 500)).toEqual(second);
    expect(await answer(1, 500)).toEqual(before);

    const third = await select(2);
    await select(3);
    expect(await answer(3, 500)).toEqual(third);
    expect(await answer(2, 200)).toEqual(third);
  },
);

test.each([
  { steps: ["figures"] },
  { steps: ["figures", 0, 1] },
  { steps: [0, "figures"] },
  { steps: [0, "figures", 1, "figures"] },
  { steps: [1, 0, "figures"] },
])(
  "the member that was clicked last stays selected when answers arrive in the order $steps",
  async ({ steps }) => {
    const { grid, record, apply } = await startGridPage("Grids", "Stores (Regular)");
    const answers: ((answer: Response) => void)[] = [];
    vi.stubGlobal("fetch", () => new Promise((resolve) => answers.push(resolve)));
    const places = [placeOf(grid, 1), placeOf(grid, 2)];
    for (const place of places) {
      grid.clicks.handleClick(place, click());
      await vi.advanceTimersByTimeAsync(250);
    }
    for (const step of steps) {
      if (typeof step === "string")
        apply({ swapGrid: { records: grid.state.storedRows.toReversed() } });
      else {
        const encodedHostCode = places[step]?.line.row?.encodedHostcode;
        const id = record.get("id");
        answers[step]?.(
          Response.json({ id, selectedMember: { index: step + 1, encodedHostCode } }),
        );
      }
      await vi.advanceTimersByTimeAsync(0);
      expect(grid.selection.selectedLine?.key).toBe(places[1]?.line.key);
    }
  },
);

test.each([
  ["first", 0, [false, false, true]],
  ["second", 1, [true, true, true]],
])(
  "if the answer to the %s click on a member is lost, the selection still matches the server's",
  async (_, lost, marks) => {
    const { grid, record, server } = await startGridPage(
      "Linked Widgets",
      "Choose a Region or Store",
    );
    const address = "viewer/api/dashboards/*/widgets/*/select-member";
    const { line } = placeOf(grid, 1);
    for (const [index, isSelected] of marks.entries()) {
      if (index === lost) server.fail(address, { status: 504, isDone: true });
      grid.clicks.handleClick(placeOf(grid, 1), click());
      await vi.advanceTimersByTimeAsync(250);
      await vi.waitFor(() => expect(grid.selection.pendingRequests).toEqual([]));
      expect(record.getPath("selectedMember.hostCode") !== undefined).toBe(isSelected);
      expect(grid.selection.selectedLine).toBe(isSelected ? line : undefined);
    }
  },
);

test("a selected member below another one stays selected when the page updates the whole widget", async () => {
  const { grid, record } = await startGridPage("Grids", "Stores (Regular)");
  const [first] = grid.rows.lines;
  if (first) await grid.rowExpansion.expand(first);
  const place = placeOf(grid, 1);
  expect(place.line.parent).toBeDefined();
  grid.clicks.handleClick(place, click());
  await vi.advanceTimersByTimeAsync(250);
  await vi.waitFor(() => expect(grid.selection.pendingRequests).toEqual([]));
  const { hostcode: hostCode } = place.line.row ?? {};
  record.apply({ selectedMember: { index: 0, hostCode }, properties: { hideGridTotals: true } });
  expect(grid.selection.selectedLine).toBe(place.line);
  record.apply({ selectedMember: { index: -1 }, properties: { hideGridTotals: false } });
  expect(grid.selection.selectedLine).toBeUndefined();
});

test("a selected member below another one is not confused with a first-level member with the same code", async () => {
  const { grid, record } = await startGridPage("Grids", "Stores (Regular)");
  const [first] = grid.rows.lines;
  if (first) await grid.rowExpansion.expand(first);
  grid.clicks.handleClick(placeOf(grid, 1), click());
  await vi.advanceTimersByTimeAsync(250);
  await vi.waitFor(() => expect(grid.selection.pendingRequests).toEqual([]));
  const { encodedHostcode } = grid.rows.lines[1]?.row ?? {};
  const [one, ...others] = grid.state.storedRows;
  const records = [one, ...others.map((row) => ({ ...row, encodedHostcode }))];
  record.apply({ swapGrid: { records } });
  expect(grid.selection.selectedLine?.parent).toBe(grid.rows.lines[0]);
});

test("a Shift-click checks all rows from the selected one to the clicked one, and shows their total", async () => {
  const { grid, sent, isDone } = await startGridPage("Grids", "Stores (Regular)");
  grid.selection.showAsSelected(grid.rows.lines[5]);
  grid.clicks.handleClick(placeOf(grid, 2), click({ shiftKey: true }));
  vi.advanceTimersByTime(250);
  const checked = () => grid.rows.lines.flatMap(({ isChecked }, index) => (isChecked ? index : []));
  const findSum = () => grid.listTotals().find(({ rowId }) => rowId === "selected");
  expect(checked()).toEqual([2, 3, 4, 5]);
  expect(findSum()?.member).toBe("Loading...");
  await isDone();
  const figures = grid.rows.lines.slice(2, 6).map(({ row }) => read(row?.this_1));
  await vi.waitFor(() => expect(findSum()?.member).toBe("Selected (4)"));
  const sum = figures.reduce((total, value) => total + value, 0);
  expect(Math.abs(read(findSum()?.this_1) - sum)).toBeLessThanOrEqual(2);
  expect(grid.state.gridData.numCheckedMembers).toBe(4);
  expect(Object.keys(JSON.parse(String(sent[0]?.newlyCheckedMembers)))).toHaveLength(4);
  // If the clicked row is checked, the range is unchecked.
  grid.clicks.handleClick(placeOf(grid, 3), click({ shiftKey: true }));
  vi.advanceTimersByTime(250);
  expect(checked()).toEqual([2]);
});

test("if the server refuses to check or uncheck members, the checkboxes show the server's state again", async () => {
  const { grid, server, isDone } = await startGridPage("Grids", "Stores (Regular)");
  const { line } = placeOf(grid, 0);
  const other = placeOf(grid, 1).line;
  grid.checkedMembers.check(other, true, false);
  await isDone();
  server.fail("viewer/DataHandler.ashx", { status: 500, times: 3 });
  grid.checkedMembers.check(line, true, false);
  grid.checkedMembers.check(line, false, false);
  grid.checkedMembers.check(other, false, false);
  expect([line.isChecked, other.isChecked]).toEqual([false, false]);
  await isDone();
  await vi.waitFor(() => expect(grid.areCheckedTotalsLoading).toBe(false));
  expect([line.isChecked, other.isChecked]).toEqual([false, true]);
});

test.each(["this_1", "member"])(
  "the server stores a new width of the column %s, and a reset restores the previous width",
  async (id) => {
    const { grid, sent, apply, isDone } = await startGridPage("Grids", "Stores (Regular)");
    const { def } = placeOf(grid, 0, id);
    const before = grid.columns.widthOf(def);
    saveColumnWidth(grid, def, 150);
    await isDone();
    expect(sent.at(-1)).toMatchObject({
      action: "userColumnResized",
      columns: [{ columnId: id, newWidth: 150 }],
    });
    const about = { action: "updateWidgetContext", widgetId: 1 };
    apply(await grid.host.sendRequest(about));
    const described = placeOf(grid, 0, id).def;
    expect(described.header.userWidth).toBe(150);
    saveColumnWidth(grid, described, 0);
    expect(grid.columns.widthOf(described)).toBe(before);
    expect(grid.columns.hasUserWidth(described)).toBe(false);
  },
);

test("a column that only expanded rows have keeps the width that the user has chosen", async () => {
  const { grid, isDone } = await startGridPage("Grids on Large Screens", "Regions with a Forecast");
  const [line] = grid.rows.lines;
  if (line) await grid.rowExpansion.expand(line);
  const { def } = placeOf(grid, 0, "share_of_parent");
  saveColumnWidth(grid, def, 190);
  await isDone();
  await vi.waitFor(() => expect(grid.pendingChanges.list).toEqual([]));
  expect(grid.columns.widthOf(placeOf(grid, 0, "share_of_parent").def)).toBe(190);
});

test("with members as columns, the column of row names keeps the width that the user has chosen", async () => {
  const { grid, record, sent, isDone } = await startGridPage("Grids", "Regions (Swapped)");
  const measure = () => grid.columns.widthOf(placeOf(grid, 0).def);
  const defaultWidth = measure();
  const drag = async (width: number) => {
    saveColumnWidth(grid, placeOf(grid, 0).def, width);
    await isDone();
    await vi.waitFor(() => expect(grid.pendingChanges.list).toEqual([]));
    return measure();
  };
  // The server doesn't describe this column, so it can't store the width.
  expect(await drag(250)).toBe(250);
  expect(sent).toEqual([]);
  const rows = record.getPath("swapGrid.rows") as { headerMap: object };
  const headerMap = { ...rows.headerMap, member: { dataIndex: "member" } };
  record.apply({ swapGrid: { rows: { ...rows, headerMap } } });
  expect(await drag(300)).toBe(300);
  expect(sent).toMatchObject([{ action: "userColumnResized", columns: [{ newWidth: 300 }] }]);
  // After a reset, the column is at once wide enough for the longest name.
  saveColumnWidth(grid, placeOf(grid, 0).def, 0);
  expect(measure()).toBe(defaultWidth);
});

test("a moved column stays in its new position after the server has answered", async () => {
  const { grid, sent, apply, isDone } = await startGridPage("Grids", "Stores (Regular)");
  const order = () => flattenColumns(grid.columns.defs).map(({ colId }) => colId);
  const [, first = "", second = ""] = order();
  const move = grid.columns.moveColumn(placeOf(grid, 0, second).def, placeOf(grid, 0, first).def);
  if (!move) throw new Error("The column did not move.");
  const moved = order();
  const { sort } = grid;
  void saveColumnMove(grid, move);
  expect(sent.at(-1)).toMatchObject({ action: "movecolumns", oldIndex: second, newIndex: first });
  await isDone();
  expect(order()).toEqual(moved);
  expect(grid.sort).toEqual(sort);

  // A calculated column appears beside the one that it is based on, also after a move.
  const average = { addedColumnType: "average", dataIndex: first };
  const about = { action: "updateWidgetContext", widgetId: 1 };
  apply(await grid.host.sendRequest({ ...about, ...average }));
  expect(order().indexOf(`average_${first}`)).toBe(order().indexOf(first) + 1);
});

test("if the server refuses a figure, the user sees the reason", async () => {
  const { grid, page } = await startGridPage("Grids on Large Screens", "Regions with a Forecast");
  void grid.sentFigures.save(placeOf(grid, 0, "own_figure"), -1);
  const refusal = { msg: "-1 was not saved for Benelux. A figure can't be below zero." };
  await vi.waitFor(() => expect(page.fireEvent.mock.calls).toEqual([["error", refusal]]));
});

test("an entered figure changes the totals that include it", async () => {
  const { grid, posted } = await startGridPage("Grids on Large Screens", "Regions with a Forecast");
  const [region] = grid.rows.lines;
  if (!region) throw new Error("The grid has no rows.");
  await grid.rowExpansion.expand(region);
  const enter = async (row: number, value: number) => {
    void grid.sentFigures.save(placeOf(grid, row, "own_figure"), value);
    await vi.waitFor(() => expect(read(grid.rows.lines[row]?.row?.own_figure)).toBe(value));
  };
  await enter(1, 1200);
  await enter(2, 300);
  expect(posted[0]?.body).toMatchObject({ value: 1200, measureName: "Forecast" });
  expect(read(grid.rows.lines[0]?.row?.own_figure)).toBe(1500);
  const total = grid.listTotals().find(({ rowId }) => rowId === "total");
  expect(read(total?.own_figure)).toBe(1500);
});

test.each([
  ["a line item", "lineItem", { member: "Invoice 5" }, "Invoice 5"],
  ["a date", "keyOrDimension", { member: "May", dates: ["2026-05", "2025-05"] }, "2026-05"],
])(
  "a figure for %s is sent with the id of its row, although the row is no member",
  async (...given) => {
    const [, byType, row, focusId] = given;
    const { grid, posted, record } = await startGridPage(
      "Grids on Large Screens",
      "Regions with a Forecast",
    );
    const selectedBys = [{ byType, keyId: 1, dimId: 1, drillOrder: 1 }];
    record.apply({ selectedBys, swapGrid: { records: [{ rowId: "1", ...row }] } });
    void grid.sentFigures.save(placeOf(grid, 0, "own_figure"), 12);
    await vi.waitFor(() => expect(posted).toHaveLength(1));
    const focusPath = [{ hostCode: focusId, keyDim: { keyId: 1, dimensionId: 1 } }];
    expect(posted[0]?.body).toMatchObject({
      focusId,
      focusPath,
      measureName: "Forecast",
      value: 12,
    });
  },
);

test("after several figures, only the grids that show these figures are reloaded", async () => {
  const { grid, addGrid } = await startGridPage("Grids on Large Screens", "Customers in Pages");
  const alike = addGrid("Customers without End");
  const other = addGrid("Regions with a Forecast");
  for (const row of [0, 1, 2]) void grid.sentFigures.save(placeOf(grid, row, "own_figure"), row);
  await vi.waitFor(() => expect(alike.sent).not.toEqual([]));
  expect(other.sent).toEqual([]);
});
