import { expect, test, vi } from "vitest";
import { startGrid } from "../gridFixture.ts";

const startEndless = () => startGrid("Grids on Large Screens", "Customers without End");

test("each block of rows is loaded once, when it becomes visible", async () => {
  const { grid, sent, isDone } = await startEndless();
  const { rows } = grid;
  expect(rows.lines).toHaveLength(5000);
  expect(rows.lines.filter(({ row }) => row)).toHaveLength(50);
  // Rows that the user only scrolls past are not loaded.
  rows.setVisibleRange(2000, 2020);
  rows.setVisibleRange(100, 120);
  await vi.waitFor(() => expect(rows.lines[100]?.row).toBeDefined());
  expect(sent).toMatchObject([{ action: "updateWidgetContext", newGridPage: 3 }]);
  const figures = [49, 100, 149].map((at) =>
    Number(String(rows.lines[at]?.row?.this_1).replaceAll(",", "")),
  );
  expect(figures).toEqual(figures.toSorted((one, other) => other - one));
  rows.setVisibleRange(110, 130);
  await new Promise((resolve) => setTimeout(resolve, 150));
  await isDone();
  expect(sent).toHaveLength(1);
});

test("missing rows below the visible ones are loaded before outdated rows", async () => {
  const { grid, sent } = await startEndless();
  grid.rows.markOutdated();
  grid.rows.setVisibleRange(25, 45);
  await vi.waitFor(() => expect(grid.rows.lines[0]?.hasOutdatedFigures).toBe(false));
  expect(grid.rows.lines[50]?.row).toBeDefined();
  expect(sent).toMatchObject([{ newGridPage: 2 }, { newGridPage: 1 }]);
});

test("a line keeps its member when another member moves to its position", async () => {
  const { rows } = (await startEndless()).grid;
  const [first] = rows.lines;
  const member = first?.row?.member;
  const others = rows.lines.slice(0, 50).map(({ row = {} }) => row);
  rows.addBlock(0, { first: 0, rows: others.toReversed(), totalCount: 5000 });
  expect(rows.lines[0]?.row?.member).not.toBe(member);
  expect(first?.row?.member).toBe(member);
});

test("several rows of one member can be updated separately", async () => {
  const { rows } = (await startEndless()).grid;
  const [first = {}] = rows.lines.map(({ row }) => row);
  const records = ["sales", "units"].map((rowId) => ({ ...first, rowId }));
  rows.replaceRows({ first: 0, rows: records, totalCount: 2 });
  rows.updateRows(new Set([rows.lines[1]?.key ?? ""]), { this_1: "7" });
  expect(rows.lines.map(({ row }) => row?.this_1)).toEqual([first.this_1, "7"]);
});

test("a block that failed to load can be retried, and doesn't delay the others", async () => {
  const { grid, sent, server } = await startEndless();
  const { rows } = grid;
  server.fail("viewer/DataHandler.ashx", { status: 500 });
  rows.setVisibleRange(95, 120);
  await vi.waitFor(() => expect(rows.lines[100]?.row).toBeDefined());
  // The first of the two blocks has failed, and is not requested again automatically.
  expect(rows.lines[95]?.row).toBeUndefined();
  expect(rows.hasFailedRows).toBe(true);
  expect(sent).toHaveLength(2);
  rows.retryFailedBlocks();
  await vi.waitFor(() => expect(rows.lines[95]?.row).toBeDefined());
  expect(rows.hasFailedRows).toBe(false);
});

test("if an answer leaves out the rows below an expanded one, they stay visible until they are reloaded", async () => {
  const { grid, record, server } = await startGrid("Grids on Large Screens", "Customers in Pages");
  const [first] = grid.rows.lines;
  if (!first) throw new Error("The grid has no rows.");
  await grid.rowExpansion.expand(first);
  const keys = () => grid.rows.lines.map(({ key }) => key);
  const below = () => grid.rows.lines[1];
  const before = keys();
  expect(before.length).toBeGreaterThan(100);
  const leaveOut = () => {
    const records = grid.state.storedRows.map((row) => ({ ...row, children: null }));
    record.apply({ swapGrid: { records } });
  };
  leaveOut();
  expect([keys(), below()?.hasOutdatedFigures]).toEqual([before, true]);
  await vi.waitFor(() => expect(below()?.hasOutdatedFigures).toBe(false));
  expect(keys()).toEqual(before);

  server.fail("viewer/DataHandler.ashx", { status: 500 });
  leaveOut();
  await vi.waitFor(() => expect(keys()).toHaveLength(100));
  expect(grid.rows.lines[0]?.isExpanded).toBe(false);
});

test("if a request for the next rows fails while the user enters figures, no rows are skipped", async () => {
  const { rows } = (await startEndless()).grid;
  rows.setVisibleRange(40, 60);
  rows.cancelLoading();
  const search = rows.searchNextRows();
  if (!search) throw new Error("No rows are missing.");
  rows.addSearchedPage(search, [{ rowId: "a row of the second page" }]);
  rows.addSearchedPage(search, []);
  expect(rows.lines[50]?.row).toBeUndefined();
  expect(rows.hasFailedRows).toBe(true);
});
