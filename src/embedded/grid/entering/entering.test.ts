import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { type JsonObject, toObject, toObjects } from "../../../shared/core/json.ts";
import { FIRST_CELL } from "../../../shared/grid-cells/TrackedCell.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import { startGridPage } from "../gridFixture.ts";
import { selectMember } from "../members/selectMember.ts";
import { canEditCell } from "./editableCells.ts";

afterEach(() => vi.unstubAllGlobals());

/** Opens a grid in which figures can be entered. The server's answers wait until `letThrough` is called. */
async function start() {
  const started = await startGridPage("Grids on Large Screens", "Regions with a Forecast");
  const { fetch } = globalThis;
  const held: (() => void)[] = [];
  vi.stubGlobal("fetch", async (...args: Parameters<typeof fetch>) => {
    const answer = await fetch(...args);
    await new Promise<void>((resolve) => held.push(resolve));
    return answer;
  });
  const { grid, posted } = started;
  const letThrough = async (place = 0) => {
    await vi.waitFor(() => expect(held.length).toBeGreaterThan(place));
    held.splice(place, 1)[0]?.();
  };
  const enter = (row: number, text: string) => {
    expect(grid.figureEntry.editMarkedCell(cursorAt(grid, placeOf(grid, row)))).toBe(true);
    grid.figureEntry.changeText(text);
    grid.figureEntry.finishFigure();
  };
  /** Marks the cell in this row, and types these keys. */
  const type = (row: number, keys: Iterable<string>) => {
    const modifiers = { ctrlKey: false, altKey: false, metaKey: false, shiftKey: false };
    const cursor = cursorAt(grid, placeOf(grid, row));
    for (const key of keys)
      grid.figureEntry.handleKey({ key, repeat: false, ...modifiers }, cursor);
  };
  const values = () => posted.map(({ body }) => body.value);
  return { ...started, enter, type, letThrough, values };
}

/** Returns a cursor that marks this cell. */
function cursorAt({ rows, columns }: GridWidget, { line, def }: Omit<GridCell, "isTotal">) {
  const column = columns.shownColumns.findIndex((each) => each.def.colId === def.colId);
  return {
    currentCell: FIRST_CELL,
    position: { row: 1 + rows.lines.indexOf(line), column },
    size: { rowCount: rows.lines.length, columnCount: columns.shownColumns.length, rowsInView: 3 },
    moveAndScrollTo: () => undefined,
  };
}

/** Reverses the order of the rows. */
function turnOver(widget: JsonObject): JsonObject {
  const { records, ...others } = toObject(widget.swapGrid);
  return { ...widget, swapGrid: { ...others, records: toObjects(records).toReversed() } };
}

function placeOf(grid: GridWidget, row: number): GridCell {
  const line = grid.rows.lines[row];
  const column = grid.columns.shownColumns.find(({ def }) => def.colId === "own_figure");
  if (!line || !column) throw new Error("There is no such cell.");
  return { line, def: column.def, isTotal: false };
}

test("a row that is expanded while a figure is being saved stays expanded when the answers arrive", async () => {
  const { grid, enter, letThrough } = await start();
  const keys = () => grid.rows.lines.map(({ key }) => key);
  const figure = () => grid.rows.lines.find(({ row }) => row?.member === "France")?.row?.own_figure;
  enter(3, "70");
  const closed = keys().length;
  await grid.rowExpansion.expand(placeOf(grid, 0).line);
  const before = keys();
  expect(before.length).toBeGreaterThan(closed);
  const seen: (readonly string[])[] = [];
  const look = setInterval(() => seen.push(keys()));
  await letThrough();
  await vi.waitFor(() => expect(figure()).toBe("70"));
  enter(before.length - 1, "80");
  await letThrough();
  await vi.waitFor(() => expect(grid.rows.lines.at(-1)?.row?.own_figure).toBe("80"));
  await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  clearInterval(look);
  expect(seen.filter((each) => each.join() !== before.join())).toEqual([]);
});

test("the last of several figures for a cell is sent, even if the cell still shows the same figure", async () => {
  const { grid, enter, letThrough, values } = await start();
  enter(0, "50");
  await letThrough();
  await vi.waitFor(() => expect(placeOf(grid, 0).line.row?.own_figure).toBe("50"));
  enter(0, "100");
  enter(0, "100");
  enter(0, "50");
  await vi.waitFor(() => expect(values()).toEqual([50, 100]));
  await letThrough();
  await vi.waitFor(() => expect(values()).toEqual([50, 100, 50]));
  await letThrough();
  await vi.waitFor(() => expect(placeOf(grid, 0).line.row?.own_figure).toBe("50"));
});

test("a figure stays visible when the answer to an earlier figure arrives later", async () => {
  const { grid, enter, letThrough } = await start();
  const shown = () => [0, 1].map((row) => placeOf(grid, row).line.row?.own_figure);
  enter(0, "70");
  enter(1, "80");
  // This figure is only sent when the others are answered.
  enter(2, "90");
  await letThrough(1);
  await vi.waitFor(() => expect(shown()).toEqual(["70", "80"]));
  await letThrough();
  await vi.waitFor(() =>
    expect(grid.sentFigures.findPendingValue(placeOf(grid, 0))).toBeUndefined(),
  );
  expect(shown()).toEqual(["70", "80"]);
});

test.each([
  ["at once", (apply: () => void) => apply()],
  ["with a delay", (apply: () => void) => setTimeout(apply, 20)],
])(
  "if the server sorts the rows by the entered figures, they stay in place when the page applies this %s",
  async (_, tell) => {
    const { grid, enter, letThrough } = await start();
    const names = () => grid.rows.lines.map(({ row }) => row?.member);
    const before = names();
    const { fetch } = globalThis;
    // Simulates a server that sorts the rows again after each figure.
    vi.stubGlobal("fetch", async (...args: Parameters<typeof fetch>) => {
      const answer: JsonObject = await (await fetch(...args)).json();
      return Response.json({ ...answer, widgets: toObjects(answer.widgets).map(turnOver) });
    });
    const { GlobalEvents } = globalThis;
    const onShown = vi.fn();
    const fireEvent = (...event: readonly unknown[]) =>
      tell(() => {
        Reflect.apply(GlobalEvents?.fireEvent ?? vi.fn(), GlobalEvents, event);
        onShown();
      });
    vi.stubGlobal("GlobalEvents", { fireEvent });
    enter(0, "70");
    await letThrough();
    await vi.waitFor(() => expect(onShown).toHaveBeenCalled());
    await vi.waitFor(() => expect(placeOf(grid, 0).line.row?.own_figure).toBe("70"));
    expect(names()).toEqual(before);
  },
);

test("when the user has finished, the rows move to the server's new order without another request", async () => {
  const { grid, enter, letThrough, sent } = await start();
  grid.toggleSort(placeOf(grid, 2).def);
  await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  const { key } = placeOf(grid, 2).line;
  enter(2, "70");
  await letThrough();
  await vi.waitFor(() => expect(grid.sentFigures.hasPendingFigures).toBe(false));
  expect(placeOf(grid, 2).line.key).toBe(key);
  grid.figureEntry.endEntry();
  expect(grid.rows.lines.at(-1)?.key).toBe(key);
  expect(sent).toHaveLength(1);
});

test("a member that is selected after entering a figure stays selected when the entry ends", async () => {
  const { grid, enter, letThrough } = await start();
  enter(0, "70");
  await letThrough();
  await vi.waitFor(() => expect(grid.sentFigures.hasPendingFigures).toBe(false));
  const place = placeOf(grid, 2);
  grid.figureEntry.endFigureKeepingRowOrder();
  const isSelected = selectMember(grid, place);
  await letThrough();
  await isSelected;
  grid.figureEntry.endEntry();
  expect(grid.selection.selectedLine?.key).toBe(place.line.key);
});

test("drilling into a member after entering a figure shows the members below it, even if they are as many", async () => {
  const { grid, enter, record } = await start();
  enter(0, "70");
  grid.figureEntry.endFigureKeepingRowOrder();
  grid.clicks.handleDoubleClick(placeOf(grid, 1), {} as MouseEvent);
  const records = grid.state.storedRows.map((_, index) => ({ rowId: `s${index}`, member: index }));
  record.apply({ swapGrid: { records } });
  expect(grid.rows.lines.map(({ row }) => row?.member)).toEqual(records.map((_, index) => index));
});

test("after a change of the filters, the rows have the server's order, even while figures are entered", async () => {
  const { grid, enter, record } = await start();
  const names = () => grid.rows.lines.map(({ row }) => row?.member);
  const before = names();
  enter(0, "70");
  const records = grid.state.storedRows.slice(1).toReversed();
  const paging = { ...grid.state.gridData.pageData, totalRecords: records.length };
  record.apply({ swapGrid: { records, paging } });
  expect(names()).toEqual(before.slice(1).toReversed());
});

test("after a change of the filters, the new members are shown, even if they are as many as before", async () => {
  const { grid, enter, record } = await start();
  const names = () => grid.rows.lines.map(({ row }) => row?.member);
  enter(0, "70");
  const records = grid.state.storedRows.map((_, index) => ({ rowId: `s${index}`, member: index }));
  record.apply({ swapGrid: { records } });
  expect(names()).toEqual(records.map(({ member }) => member));
});

test("an answer doesn't end the figure that is being typed, even if it formats the paths of members differently", async () => {
  const { grid, enter, type, letThrough, values } = await start();
  const { fetch } = globalThis;
  vi.stubGlobal("fetch", async (...args: Parameters<typeof fetch>) => {
    const answer = await (await fetch(...args)).text();
    return new Response(answer.replaceAll('{\\"hostCode', '{ \\"hostCode'));
  });
  enter(0, "70");
  type(1, "5");
  await letThrough();
  await vi.waitFor(() => expect(placeOf(grid, 0).line.row?.own_figure).toBe("70"));
  expect(placeOf(grid, 0).line.row?.path).toContain('{ "hostCode');
  grid.figureEntry.changeText("50");
  type(1, ["Enter"]);
  await vi.waitFor(() => expect(values()).toEqual([70, 50]));
});

test("if the server's answer is empty, the figure and its totals are still shown in all grids", async () => {
  const titles = ["Customers in Pages", "Customers without End"] as const;
  const { grid, addGrid } = await startGridPage("Grids on Large Screens", titles[0]);
  const { grid: other } = addGrid(titles[1]);
  const { fetch } = globalThis;
  vi.stubGlobal("fetch", async (...args: Parameters<typeof fetch>) => {
    await fetch(...args);
    return Response.json({});
  });
  const row = grid.rows.lines.findIndex(({ key }) => !other.findLine(key));
  await grid.sentFigures.save(placeOf(grid, row), 70);
  expect(placeOf(grid, row).line.row?.own_figure).toBe("70");
  expect(other.listTotals().find(({ rowId }) => rowId === "total")?.own_figure).toBe("70");
});

test("the answer to a figure only redraws grids that can contain the figure", async () => {
  const { grid, addGrid, enter, letThrough } = await start();
  const { rows } = addGrid("Measures as Rows").grid;
  const before = rows.lines;
  enter(0, "70");
  await letThrough();
  await vi.waitFor(() => expect(grid.sentFigures.hasPendingFigures).toBe(false));
  expect(rows.lines).toBe(before);
});

test("a figure that the server has refused can be entered again", async () => {
  const { enter, letThrough, page, values } = await start();
  enter(0, "-1");
  await letThrough();
  await vi.waitFor(() => expect(page.fireEvent).toHaveBeenCalledOnce());
  const msg = expect.stringMatching(/^-1 was not saved for Benelux\. \S/);
  expect(page.fireEvent).toHaveBeenCalledWith("error", { msg });
  enter(0, "-1");
  await vi.waitFor(() => expect(values()).toEqual([-1, -1]));
});

test("if the user pastes a whole spreadsheet into a cell, the message shows only the start of the text", async () => {
  const { enter, grid, page } = await start();
  enter(0, Array.from({ length: 3000 }, (_, index) => index).join("\t"));
  grid.figureEntry.endEntry();
  const msg = expect.stringMatching(/^0\t1\t2[\t\d]{1,40}… was not saved for Benelux\.$/);
  expect(page.fireEvent).toHaveBeenCalledWith("error", { msg });
});

test("if the answer to a figure is lost, the grid shows the server's figure, and the user gets a message", async () => {
  const { grid, page } = await startGridPage("Grids on Large Screens", "Regions with a Forecast");
  const { fetch } = globalThis;
  const failures = [
    async (...args: Parameters<typeof fetch>) => {
      await fetch(...args);
      throw new TypeError("Failed to fetch");
    },
    async () => new Response("<html>", { status: 504 }),
  ];
  vi.stubGlobal("fetch", (...args: Parameters<typeof fetch>) =>
    (failures.shift() ?? fetch)(...args),
  );
  await grid.sentFigures.save(placeOf(grid, 0), 70);
  expect(placeOf(grid, 0).line.row?.own_figure).toBe("70");
  expect(page.fireEvent).toHaveBeenCalledWith("error", { msg: "70 was not saved for Benelux." });
  await grid.sentFigures.save(placeOf(grid, 3), 80);
  // The second message repeats the first one, which the user may have missed.
  const msg = "70 was not saved for Benelux.\n80 was not saved for France.";
  expect(page.fireEvent).toHaveBeenLastCalledWith("error", { msg });
  expect(placeOf(grid, 3).line.row?.own_figure).not.toBe("80");
});

test("if the session has expired, the user sees which figures are lost before the sign-in page opens", async () => {
  const { grid, page, sent } = await startGridPage("Grids on Large Screens", "Customers in Pages");
  const assign = vi.fn();
  vi.stubGlobal("location", { assign });
  vi.stubGlobal("fetch", async () => new Response("", { status: 401 }));
  await Promise.all([0, 1].map((row) => grid.sentFigures.save(placeOf(grid, row), 7)));
  const messages = page.fireEvent.mock.calls.map(([, { msg }]) => msg);
  expect(messages).toEqual([
    expect.stringContaining("7 was not saved for Counter sales Ghent."),
    expect.stringContaining("7 was not saved for Counter sales Galway."),
  ]);
  // Any further request would open the sign-in page.
  expect([sent, assign.mock.calls]).toEqual([[], []]);
});

/** Opens a grid with measures as rows. The user can enter figures in one of these rows. */
async function startTurned() {
  const started = await startGridPage("Grids", "Regions (Swapped)");
  const { grid, record } = started;
  const { headerTrees, headerMap } = Object(record.getPath("swapGrid.rows"));
  const id = "own_figure";
  const header = { dataIndex: id, text: "Budget", headerSubType: "customField" };
  const rows = {
    renderHeaders: true,
    headerTrees: [...headerTrees, { id }],
    headerMap: { ...headerMap, [id]: header },
  };
  record.apply({ swapGrid: { rows } });
  const find = (row: string, column: string) => {
    const line = grid.findLine(row);
    const def = grid.columns.shownColumns.find(({ def }) => def.headerName === column)?.def;
    if (!line || !def) throw new Error("There is no such cell.");
    return { line, def };
  };
  return { ...started, id, find };
}

test("if measures are rows, figures can only be entered in the row of their measure, and not in totals", async () => {
  const { find, grid, id } = await startTurned();
  const canEdit = (row: string, column: string) =>
    canEditCell(grid, { ...find(row, column), isTotal: false });
  expect(canEdit(id, "France")).toBe(true);
  expect([canEdit(id, "Total"), canEdit("this_1", "France")]).toEqual([false, false]);
});

test("if measures are rows, the message about a lost figure names the member of the column", async () => {
  const { grid, id, find, page } = await startTurned();
  const { line, def } = find(id, "France");
  expect(grid.figureEntry.editMarkedCell(cursorAt(grid, { line, def }))).toBe(true);
  grid.figureEntry.changeText("7");
  vi.stubGlobal("fetch", () => Promise.reject(new TypeError("Failed to fetch")));
  grid.figureEntry.finishFigure();
  const answer = { msg: "7 was not saved for France." };
  await vi.waitFor(() => expect(page.fireEvent).toHaveBeenCalledWith("error", answer));
});

test.each([
  ["date", "keyOrDimension", { dates: ["2026-05", "2025-05"] }, "2026-05"],
  ["line item", "lineItem", {}, "Invoice 5"],
])(
  "if measures are rows, a figure is sent with the %s of its column",
  async (_, byType, more, focusId) => {
    const { grid, id, find, posted, record } = await startTurned();
    const header = { dataIndex: "c", text: "Invoice 5", ...more };
    const columns = { headerTrees: [{ id: "c" }], headerMap: { c: header } };
    record.apply({ selectedBys: [{ byType, keyId: 1, drillOrder: 1 }], swapGrid: { columns } });
    void grid.sentFigures.save({ ...find(id, "Invoice 5"), isTotal: false }, 12);
    await vi.waitFor(() => expect(posted).toHaveLength(1));
    expect(posted[0]?.body).toMatchObject({ focusId, focusPath: [{ hostCode: focusId }] });
  },
);

test("if measures are rows, the members stay in their columns until the user has finished", async () => {
  const { grid, id, find, posted, record } = await startTurned();
  const names = () => grid.columns.shownColumns.map(({ def }) => def.headerName);
  const before = names();
  const { headerTrees, headerMap } = Object(record.getPath("swapGrid.columns"));
  const france = find(id, "France").def.colId;
  // Simulates a server that sorts the members by the entered figures, and returns only the best ones.
  const { fetch } = globalThis;
  vi.stubGlobal("fetch", async (...args: Parameters<typeof fetch>) => {
    await fetch(...args);
    const left = headerTrees.toReversed().filter(({ id }: JsonObject) => id !== france);
    const { [france]: _, ...others } = headerMap;
    const columns = { headerTrees: left, headerMap: others };
    const records = grid.state.storedRows.map((row) => ({ ...row }));
    return Response.json({ widgets: [{ id: record.get("id"), swapGrid: { columns, records } }] });
  });
  for (const text of ["7", "8"]) {
    expect(grid.figureEntry.editMarkedCell(cursorAt(grid, find(id, "France")))).toBe(true);
    grid.figureEntry.changeText(text);
    grid.figureEntry.finishFigure();
    await vi.waitFor(() => expect(grid.sentFigures.hasPendingFigures).toBe(false));
    expect(names()).toEqual(before);
  }
  expect(posted.map(({ body }) => body.focusId)).toEqual([france, france]);
  grid.figureEntry.endEntry();
  const columns = { headerTrees: headerTrees.toReversed(), headerMap };
  record.apply({ swapGrid: { columns } });
  expect(names()).not.toEqual(before);
});

test("if measures are rows, the columns change with the filters, even while figures are entered", async () => {
  const { grid, id, find, record } = await startTurned();
  const names = () => grid.columns.shownColumns.map(({ def }) => def.headerName);
  const before = names();
  expect(grid.figureEntry.editMarkedCell(cursorAt(grid, find(id, "France")))).toBe(true);
  const { headerTrees, headerMap } = Object(record.getPath("swapGrid.columns"));
  const { colId } = find(id, "Iberia").def;
  const columns = {
    headerTrees: headerTrees.filter((tree: JsonObject) => tree.id !== colId),
    headerMap,
  };
  const records = grid.state.storedRows.map((row) => ({ ...row }));
  record.apply({ swapGrid: { columns, records } });
  expect(names()).toEqual(before.filter((name) => name !== "Iberia"));
});

test("if measures are rows, the user can reorder them after entering a figure", async () => {
  const { grid, id, find, record } = await startTurned();
  expect(grid.figureEntry.editMarkedCell(cursorAt(grid, find(id, "France")))).toBe(true);
  grid.figureEntry.endFigureKeepingRowOrder();
  const { line } = find("this_1", "France");
  const def = grid.columns.shownColumns.find((column) => column.def.colId === "member")?.def;
  if (def) grid.menu.openForCell({ line, def, isTotal: false }, {} as Element);
  grid.menu.runItem({ text: "Reorder Measures" });
  const records = grid.state.storedRows.toReversed();
  record.apply({ swapGrid: { records } });
  expect(grid.rows.lines[0]?.row?.rowId).toBe(records[0]?.rowId);
});

test("if the member of an unfinished figure disappears, a message appears, and no other member gets the rest", async () => {
  const { grid, page, record, type, values } = await start();
  type(3, "2");
  const records = grid.state.storedRows.filter((_, index) => index !== 3);
  const paging = { ...grid.state.gridData.pageData, totalRecords: records.length };
  record.apply({ swapGrid: { records, paging } });
  expect(page.fireEvent.mock.calls).toEqual([["error", { msg: "2 was not saved for France." }]]);
  type(3, ["5", "0", "Enter"]);
  expect(grid.figureEntry.draft).toBeUndefined();
  expect(values()).toEqual([]);
  type(3, ["7", "Enter"]);
  await vi.waitFor(() => expect(values()).toEqual([7]));
});

test("on the next day, scrolling doesn't end the figure that is being typed, or move its row", async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-31T17:00:00") });
  onTestFinished(() => void vi.useRealTimers());
  const { grid, server } = await startGridPage("Grids on Large Screens", "Customers without End");
  const show = async (first: number) => {
    grid.rows.setVisibleRange(first, first + 20);
    await vi.waitFor(() => expect(grid.rows.lines[first + 19]?.row).toBeDefined());
    await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  };
  await show(50);
  vi.setSystemTime(new Date("2027-01-04T08:00:00"));
  server.setToday("2027-01-04");
  const place = placeOf(grid, 60);
  grid.figureEntry.editMarkedCell(cursorAt(grid, place));
  grid.figureEntry.changeText("7");
  await show(85);
  expect(grid.figureEntry.draft?.text).toBe("7");
  expect(grid.rows.lines[60]?.key).toBe(place.line.key);
});

test("on the next day, the totals are updated when the user stops entering figures", async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-31T17:00:00") });
  onTestFinished(() => void vi.useRealTimers());
  const { grid, server, enter, letThrough } = await start();
  const sum = () => grid.listTotals().find(({ rowId }) => rowId === "total")?.this_1;
  const before = sum();
  enter(0, "70");
  await letThrough();
  await vi.waitFor(() => expect(grid.sentFigures.hasPendingFigures).toBe(false));
  vi.setSystemTime(new Date("2027-01-04T08:00:00"));
  server.setToday("2027-01-04");
  grid.figureEntry.endEntry();
  await vi.waitFor(() => expect(sum()).not.toBe(before));
});

test("after the user has entered figures far down in an endless grid, no rows are missing", async () => {
  const { grid, posted, sent } = await startGridPage(
    "Grids on Large Screens",
    "Customers without End",
  );
  grid.rows.setVisibleRange(95, 120);
  await vi.waitFor(() => expect(grid.rows.lines[119]?.row).toBeDefined());
  for (const row of [95, 96]) {
    grid.figureEntry.editMarkedCell(cursorAt(grid, placeOf(grid, row)));
    grid.figureEntry.changeText("7");
    grid.figureEntry.finishFigure();
  }
  await vi.waitFor(() => expect(posted).toHaveLength(2));
  // This request loads the whole grid again, in the order that the user sees.
  await vi.waitFor(() =>
    expect(sent.some(({ sort, newGridPage }) => sort && !newGridPage)).toBe(true),
  );
  await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  expect(grid.rows.lines.slice(0, 120).filter(({ row }) => !row)).toEqual([]);
});

test("in an endless grid, a new member doesn't replace the one whose figure is being typed", async () => {
  const { grid, record } = await startGridPage("Grids on Large Screens", "Customers without End");
  grid.rows.setVisibleRange(50, 60);
  await vi.waitFor(() => expect(grid.rows.lines[50]?.row).toBeDefined());
  const place = placeOf(grid, 50);
  expect(grid.figureEntry.editMarkedCell(cursorAt(grid, place))).toBe(true);
  const paging = { ...grid.state.gridData.pageData, currentPage: 2 };
  record.apply({ swapGrid: { records: [{ rowId: "new", member: "New" }], paging } });
  expect(grid.rows.lines[50]?.key).toBe(place.line.key);
});

test("in an endless grid, the next rows follow in their order, although each figure moves its member", async () => {
  const { grid } = await startGridPage("Grids on Large Screens", "Customers without End");
  const { rows } = grid;
  const show = async (first: number) => {
    rows.setVisibleRange(first, first + 20);
    await vi.waitFor(() => expect(rows.lines[first + 19]?.row).toBeDefined());
    await vi.waitFor(() => expect(grid.isIdle).toBe(true));
    return rows.lines.slice(0, first + 20).map(({ key }) => key);
  };
  await show(50);
  const list = await show(100);
  // Without any figures, the rows keep their order.
  grid.toggleSort(placeOf(grid, 0).def);
  await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  for (const row of [0, 1, 2, 48]) {
    grid.figureEntry.editMarkedCell(cursorAt(grid, placeOf(grid, row)));
    grid.figureEntry.changeText("7");
    grid.figureEntry.finishFigure();
  }
  await vi.waitFor(() => expect(grid.sentFigures.hasPendingFigures).toBe(false));
  await show(50);
  expect(await show(100)).toEqual(list);
  grid.figureEntry.endEntry();
  rows.setVisibleRange(0, 20);
  await vi.waitFor(() => expect(rows.lines[0]?.key).not.toBe(list[0]));
});

test("in an endless grid, the next rows load early, and stay if they can't be updated", async () => {
  const { grid, sent, server } = await startGridPage(
    "Grids on Large Screens",
    "Customers without End",
  );
  const { rows } = grid;
  grid.figureEntry.editMarkedCell(cursorAt(grid, placeOf(grid, 0)));
  rows.setVisibleRange(0, 4);
  await vi.waitFor(() => expect(rows.lines[99]?.row).toBeDefined());
  await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  const list = rows.lines.map(({ key }) => key);
  const sentCount = sent.length;
  server.fail("viewer/DataHandler.ashx", { status: 500 });
  rows.markOutdated();
  rows.setVisibleRange(0, 4);
  await vi.waitFor(() => expect(sent.length).toBeGreaterThan(sentCount));
  await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  expect(rows.lines.map(({ key }) => key)).toEqual(list);
});

test("in an endless grid, missing rows are loaded before the results of several figures", async () => {
  const { grid, sent } = await startGridPage("Grids on Large Screens", "Customers without End");
  for (let figure = 0; figure < 5; figure++) void grid.reloader.reload();
  grid.rows.setVisibleRange(50, 60);
  await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  const pages = sent.map(({ newGridPage }) => newGridPage);
  expect(pages.slice(0, 3)).toEqual([undefined, 2, undefined]);
  expect(pages.slice(3)).not.toContain(undefined);
});

test("after entering figures on a later page, the user stays on this page", async () => {
  const { grid, posted, sent } = await startGridPage(
    "Grids on Large Screens",
    "Customers in Pages",
  );
  await grid.rowLoader.loadPage(2);
  const names = () => grid.rows.lines.map(({ row }) => row?.member);
  const before = names();
  const sentCount = sent.length;
  for (const row of [0, 1, 2]) void grid.sentFigures.save(placeOf(grid, row), 7);
  await vi.waitFor(() => expect(posted).toHaveLength(3));
  await vi.waitFor(() => expect(sent.length).toBeGreaterThan(sentCount));
  await vi.waitFor(() => expect(grid.isIdle).toBe(true));
  expect(names()).toEqual(before);
});

test.each(["-5", ".5", "(5)"])(
  "typing %s over a figure saves nothing, not even the digit alone",
  async (text) => {
    const { type, values } = await start();
    type(0, [...text, "Enter"]);
    expect(values()).toEqual([]);
    type(0, ["7", "Enter"]);
    await vi.waitFor(() => expect(values()).toEqual([7]));
  },
);

test.each(["1,2", "１，２", "١،٢"])(
  "the invalid figure %s is not saved, and stays in the field for correction",
  async (text) => {
    const { enter, grid, values } = await start();
    enter(0, text);
    expect(grid.figureEntry.draft?.text).toBe(text);
    expect(values()).toEqual([]);
  },
);

test("if the user goes to the next page while a figure is being saved, the totals still include the figure", async () => {
  const started = await startGridPage("Grids on Large Screens", "Customers in Pages");
  const { grid } = started;
  const { fetch } = globalThis;
  let save = () => {};
  const isSaved = new Promise<void>((resolve) => {
    save = resolve;
  });
  vi.stubGlobal("fetch", async (...args: Parameters<typeof fetch>) => {
    await isSaved;
    return fetch(...args);
  });
  void grid.sentFigures.save(placeOf(grid, 3), 500);
  await grid.rowLoader.loadPage(2);
  save();
  const sum = () => grid.listTotals().find(({ rowId }) => rowId === "total")?.own_figure;
  await vi.waitFor(() => expect(sum()).toBe("500"));
});

test("an unfinished figure is saved when a shortcut of the page opens another dashboard", async () => {
  const { grid, type, values } = await start();
  const [endDrawing, end] = [grid.mount(), grid.mount()];
  type(0, "7");
  endDrawing();
  expect(values()).toEqual([]);
  vi.stubGlobal("RuntimeConfig", { ...globalThis.RuntimeConfig, getSID: () => "next" });
  end();
  await vi.waitFor(() => expect(values()).toEqual([7]));
});

test("an unfinished figure is saved when the grid has been removed, unless the grid is soon shown again", async () => {
  const { grid, end, type, values } = await start();
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  end();
  const endDrawing = grid.mount();
  type(0, "7");
  endDrawing();
  const endAgain = grid.mount();
  vi.advanceTimersByTime(4900);
  endAgain();
  vi.advanceTimersByTime(200);
  const endLast = grid.mount();
  vi.runAllTimers();
  expect(grid.figureEntry.draft).toBeDefined();
  endLast();
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(values()).toEqual([7]));
});
