import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { openGrid } from "../../host/viewerFixture.ts";
import { MultiSort } from "./MultiSort.ts";

afterEach(() => vi.unstubAllGlobals());

type Grid = Awaited<ReturnType<typeof openGrid>>;

const open = ({ widget }: Grid) => new MultiSort(widget.swapGrid);
const apply = (dialog: MultiSort, { widgetId, sid }: Grid) => dialog.saveSorts(widgetId, sid);

function choose(dialog: MultiSort, axis: number, row: number, id: string): void {
  const sort = dialog.listSortLines(axis)[row];
  const field = sort && dialog.listSelectableFields(sort).find((one) => one.id === id);
  if (!field) throw new Error(`${id} is not offered.`);
  dialog.setSortField(sort, field);
}

const toNumbers = (texts: readonly string[]) =>
  texts.map((text) => Number(text.replaceAll(/[,%]/g, "")));

test("rows are sorted by several fields, in the order that the user gives them", async () => {
  const grid = await openGrid("Sales Overview", "Best-Selling Products", DATA_SET.strict);
  const dialog = open(grid);
  expect(dialog.listSortLines(0)).toMatchObject([{ id: "this_1", direction: "descending" }]);
  dialog.addSort(0);
  const [, added] = dialog.listSortLines(0);
  expect(added && dialog.listSelectableFields(added).map(({ id }) => id)).not.toContain("this_1");
  choose(dialog, 0, 1, "this_8");
  dialog.moveSort(0, 1, 0);
  expect(await apply(dialog, grid)).toBe(true);

  const margins = toNumbers(grid.read("this_8"));
  const sales = toNumbers(grid.read("this_1"));
  expect(margins).toEqual(margins.toSorted((one, other) => other - one));
  const alike = margins.flatMap((margin, row) => (margin === margins[row + 1] ? row : []));
  expect(alike.length).toBeGreaterThan(3);
  for (const row of alike) expect(sales[row]).toBeGreaterThanOrEqual(sales[row + 1] ?? 0);

  expect(open(grid).listSortLines(0)).toMatchObject([{ id: "this_8" }, { id: "this_1" }]);
});

test("columns have their own sort order, or follow the order of the rows", async () => {
  const grid = await openGrid("Grids", "Categories by Month (Pinned)", DATA_SET.strict);
  const listPeriods = () => {
    const { headerTrees } = grid.widget.swapGrid.columns;
    return headerTrees.map(({ id }) => id).filter((id) => id.startsWith("period"));
  };
  const inTime = Array.from({ length: 12 }, (_, month) => `period${month}`);
  expect(listPeriods()).toEqual(inTime);
  const dialog = open(grid);
  expect(dialog).toMatchObject({ hasMultipleAxes: true, isColumnSortHidden: false });
  const [date] = dialog.listSortLines(1);
  if (date) dialog.toggleSortDirection(date);
  await apply(dialog, grid);
  expect(listPeriods()).toEqual(inTime.toReversed());

  const again = open(grid);
  again.toggleSharedSortOrder();
  await apply(again, grid);
  const totals = listPeriods().map((id) => grid.widget.swapGrid.rowTotals[0]?.[`${id}_1`] ?? "");
  const sums = toNumbers(totals);
  expect(sums).toEqual(sums.toSorted((one, other) => other - one));
  const synced = open(grid);
  expect(synced.isColumnSortHidden).toBe(true);
  synced.toggleSharedSortOrder();
  expect(synced.listSortLines(1)).toMatchObject([{ dataIndex: "" }]);
});

test("a change that the user has reverted doesn't count as unsaved input", async () => {
  const grid = await openGrid("Grids", "Categories by Month (Pinned)", DATA_SET.strict);
  const dialog = open(grid);
  dialog.addSort(0);
  choose(dialog, 0, 1, "period0_1");
  const { draft } = dialog;
  const turn = () => dialog.listSortLines(0).slice(0, 1).forEach(dialog.toggleSortDirection);
  const move = () => dialog.moveSort(0, 0, 1);
  for (const change of [turn, move, dialog.toggleSharedSortOrder]) {
    change();
    expect(dialog.draft).not.toEqual(draft);
    change();
    expect(dialog.draft).toEqual(draft);
  }
});

test("a removed column no longer sorts the grid", async () => {
  const grid = await openGrid("Sales Overview", "Best-Selling Products", DATA_SET.strict);
  const dialog = open(grid);
  choose(dialog, 0, 0, "this_8");
  await apply(dialog, grid);
  const { sorts } = open(grid);
  await grid.handle({ action: "updateWidgetContext", removedColumnDataIndex: "this_8" });
  expect(open(grid).listSortLines(0)).toMatchObject([{ id: "this_1", direction: "descending" }]);

  // Some servers still send the removed column in the sort order.
  const { availableSorts = [] } = Object(grid.widget.swapGrid.sortInfo);
  const stale = new MultiSort({ sortInfo: { availableSorts, sorts } });
  expect(stale.canSave).toBe(false);
  stale.addSort(0);
  choose(stale, 0, 1, "this_1");
  expect(await apply(stale, grid)).toBe(true);
  expect(open(grid).listSortLines(0)).toMatchObject([{ id: "this_1" }]);
});

test("columns without a sort order are sorted by date, even after the dialog is opened again", async () => {
  const grid = await openGrid("Grids", "Categories by Month (Pinned)", DATA_SET.strict);
  const dialog = open(grid);
  const [date] = dialog.listSortLines(1);
  if (date) dialog.deleteSort(date);
  await apply(dialog, grid);
  const again = open(grid);
  expect(again.isColumnSortHidden).toBe(false);
  expect(again.listSortLines(1)).toMatchObject([{ id: "date", direction: "ascending" }]);
});

test("both rows and columns can be sorted by their totals", () => {
  const availableSorts = [0, 1].map((axisIndex) => ({ id: "total", text: "Total", axisIndex }));
  const dialog = new MultiSort({ sortInfo: { availableSorts, hasMultipleAxes: true } });
  for (const axis of [0, 1]) {
    dialog.addSort(axis);
    choose(dialog, axis, 0, "total");
  }
  expect(dialog.sorts).toMatchObject([
    { dataIndex: "total", axisIndex: 0 },
    { dataIndex: "total", axisIndex: 1 },
  ]);
});

const sort = (dataIndex: string, groupId?: string | number) => ({
  id: dataIndex,
  dataIndex,
  direction: "ascending",
  axisIndex: 0,
  ...(groupId && { groupId }),
});

test("rows can't be sorted by a field that is only available for columns", () => {
  const availableSorts = [{ id: "total", text: "Total", axisIndex: 1 }];
  const dialog = new MultiSort({ sortInfo: { availableSorts, sorts: [sort("total")] } });
  expect(dialog.canSave).toBe(false);
});

test("sorts of the same group are shown as one row, and move together", () => {
  const sorts = [sort("a"), sort("b", "g"), sort("c"), sort("d", "g")];
  const dialog = new MultiSort({ sortInfo: { sorts, availableSorts: [{ id: "b" }] } });
  const idsOf = (list: readonly { id: string }[]) => list.map(({ id }) => id).join("");
  expect(idsOf(dialog.listSortLines(0))).toBe("abc");
  dialog.moveSort(0, 1, 0);
  expect(idsOf(dialog.sorts)).toBe("bdac");
  const [group] = dialog.listSortLines(0);
  const [field] = group ? dialog.listSelectableFields(group) : [];
  if (group && field) dialog.setSortField(group, field);
  expect(idsOf(dialog.sorts), "the field is the one that was chosen").toBe("bdac");
  if (group) dialog.toggleSortDirection(group);
  expect(dialog.sorts.map(({ direction }) => direction[0])).toEqual(["d", "d", "a", "a"]);
  if (group) dialog.deleteSort(group);
  expect(idsOf(dialog.sorts)).toBe("ac");
});

test("if the server refuses the sort order, the dialog shows the reason and keeps the order", async () => {
  const grid = await openGrid("Sales Overview", "Best-Selling Products", DATA_SET.strict);
  const sorts = [sort("this_99")];
  const dialog = new MultiSort({ sortInfo: { sorts } });
  expect(await apply(dialog, grid)).toBe(false);
  expect(dialog.exchange.message).toBe("This column is not in the grid any more.");
  expect(dialog.listSortLines(0)).toMatchObject(sorts);
});

test("if the server doesn't support custom sorts, the dialog says so", async () => {
  const grid = await openGrid("Sales Overview", "Best-Selling Products", DATA_SET.strict);
  grid.server.fail("viewer/api/dashboards/*/widgets/*/sorts", { status: 404 });
  const dialog = new MultiSort({ sortInfo: { sorts: [sort("this_1", 7)] } });
  expect(await apply(dialog, grid)).toBe(false);
  expect(dialog.exchange).toMatchObject({ message: "Not offered", isLoading: false });
  // If the server has sent the id of a group as a number, it must get a number back.
  expect(grid.server.requests.at(-1)?.json).toMatchObject({ sorts: [{ groupId: 7 }] });
});

test("unknown fields of a sort are sent back, unless the user selects another field", async () => {
  const grid = await openGrid("Sales Overview", "Best-Selling Products", DATA_SET.strict);
  const sorts = ["this_1", "this_8"].map((id) => ({ ...sort(id), uid: "theirs", nulls: "last" }));
  const availableSorts = ["this_1", "this_5", "this_8"].map((id) => ({ id, axisIndex: 0 }));
  const dialog = new MultiSort({ sortInfo: { sorts, availableSorts } });
  choose(dialog, 0, 1, "this_5");
  await apply(dialog, grid);
  const { sorts: sent } = Object(grid.server.requests.at(-1)?.json);
  expect(sent).toEqual([
    { ...sort("this_1"), isUserSet: false, nulls: "last" },
    { ...sort("this_5"), isUserSet: true },
  ]);
});

test("without a selected field, there is nothing to apply", () => {
  const dialog = new MultiSort({});
  expect(dialog.canSave).toBe(false);
  dialog.addSort(0);
  expect(dialog.canSave).toBe(false);
});

test("if the server doesn't list the sortable fields, the dialog offers the sortable columns", () => {
  const headerMap = {
    sales: { text: "Sales" },
    this_1: { dataIndex: "this_1", text: 2026, sortable: true },
    spark: { dataIndex: "spark", text: "Trend", sortable: false },
  };
  const headerTrees = [{ id: "sales", children: [{ id: "this_1" }, { id: "spark" }] }];
  const dialog = new MultiSort({ columns: { headerTrees, headerMap }, sortInfo: null });
  dialog.addSort(0);
  choose(dialog, 0, 0, "this_1");
  expect(dialog.canSave).toBe(true);
  expect(dialog.availableSorts).toMatchObject([{ text: "2026", groupName: "Sales" }]);
});
