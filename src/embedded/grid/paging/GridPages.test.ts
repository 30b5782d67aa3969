import { expect, test, vi } from "vitest";
import { startGrid } from "../gridFixture.ts";
import { formatCount } from "./formatCount.ts";
import { GridPages } from "./GridPages.ts";

test("the user can go to any existing page, and other page numbers send no request", async () => {
  const { grid, sent } = await startGrid("Grids on Large Screens", "Customers in Pages");
  const proxy = new GridPages(grid);
  const first = grid.rows.lines[0]?.row?.member;
  expect([proxy.getCurrentPage(), proxy.getPageCount(), grid.rows.lines.length]).toEqual([
    0, 6, 100,
  ]);
  for (const page of [0, -1, 6, 1.5, Number.NaN]) expect(proxy.goToPage(page)).toBe(false);
  expect(sent).toEqual([]);
  expect(proxy.goToPage(1)).toBe(true);
  expect(sent).toEqual([{ action: "updateWidgetContext", widgetId: 1, NewGridPage: 2 }]);
  await vi.waitFor(() => expect(proxy.isPageLoading).toBe(false));
  expect(proxy.getCurrentPage()).toBe(1);
  expect(grid.rows.lines[0]?.row?.member).not.toBe(first);
});

test("each of several quick clicks goes one page further", async () => {
  const { grid } = await startGrid("Grids on Large Screens", "Customers in Pages");
  const proxy = new GridPages(grid);
  for (const _ of [1, 2]) proxy.goToPage(proxy.getCurrentPage() + 1);
  await vi.waitFor(() => expect(proxy.isPageLoading).toBe(false));
  expect(grid.state.gridData.pageData?.currentPage).toBe(3);
  // Go to another page and back, before the first answer arrives.
  for (const page of [3, 2]) expect(proxy.goToPage(page)).toBe(true);
  await vi.waitFor(() => expect(proxy.isPageLoading).toBe(false));
  expect(proxy.getCurrentPage()).toBe(2);
});

test("after a click on a header, the next page is the second one, even if the sorted rows are still loading", async () => {
  const { grid } = await startGrid("Grids on Large Screens", "Customers in Pages");
  const proxy = new GridPages(grid);
  proxy.goToPage(4);
  await vi.waitFor(() => expect(proxy.isPageLoading).toBe(false));
  const margin = grid.columns.shownColumns.find(({ def }) => def.colId === "this_8");
  if (margin) grid.toggleSort(margin.def);
  expect(proxy.goToPage(proxy.getCurrentPage() + 1)).toBe(true);
  await vi.waitFor(() => expect(grid.pendingChanges.isIdle).toBe(true));
  expect(proxy.getCurrentPage()).toBe(1);
});

test("if the user restores the order of the rows before the new order has loaded, the first page is shown", async () => {
  const { grid } = await startGrid("Grids on Large Screens", "Customers in Pages");
  const proxy = new GridPages(grid);
  const { colId, direction } = grid.sort ?? {};
  const sorted = grid.columns.shownColumns.find(({ def }) => def.colId === colId);
  if (!sorted) throw new Error("The grid has no order.");
  grid.toggleSort(sorted.def);
  proxy.goToPage(1);
  grid.toggleSort(sorted.def);
  await vi.waitFor(() => expect(grid.pendingChanges.isIdle).toBe(true));
  expect([grid.sort?.direction, proxy.getCurrentPage()]).toEqual([direction, 0]);
});

test.each([
  [999, "999"],
  [1000, "1,000"],
  [1234567, "1,234,567"],
  [Number.NaN, ""],
])('the count %s is shown as "%s"', (value, text) => expect(formatCount(value)).toBe(text));
