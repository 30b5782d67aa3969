import { expect, test } from "vitest";
import { ViewerRecord } from "../../../../sample-viewer/dashboard/ViewerRecord.ts";
import { GridState } from "./GridState.ts";
import type { GridStateValue } from "./GridStateValue.ts";
import { compareGroupings } from "./groupingChange.ts";

const header = (dataIndex: string, menuItems = [{ name: "showGraph", checked: true }]) => ({
  dataIndex,
  text: dataIndex,
  sortable: true,
  menuItems,
});
const GRID = {
  columns: {
    headerTrees: [{ id: "member" }, { id: "sales" }],
    headerMap: { member: header("member"), sales: header("sales") },
  },
  records: [{ rowId: "1", member: "Ghent", leaf: true }],
  paging: { currentPage: 1, totalPages: 5, pageSize: 100, totalRecords: 450 },
  rowTotals: [{ rowId: "total" }],
  sortInfo: { field: "sales", direction: "DESC" },
};

function start(fields: object = {}) {
  const record = new ViewerRecord({ id: 1, type: "comparative", swapGrid: GRID, ...fields });
  const changes: GridStateValue[] = [];
  const state = new GridState(record, (before) => changes.push(before));
  const leave = state.followRecord();
  return { record, state, changes, leave };
}

test("parts of the state that an answer doesn't change stay the same objects", () => {
  const { record, state, changes } = start();
  const before = state.value;
  record.apply({ title: "Other" });
  expect(changes).toHaveLength(0);
  record.apply({ properties: { showGridToolbar: true } });
  expect(state.gridData.columnDefs).not.toBe(before.gridData.columnDefs);
  expect(state.gridData.records).toBe(before.gridData.records);
  expect(state.value.gridRecord).toBe(before.gridRecord);

  const { columnDefs } = state.gridData;
  const records = [{ rowId: "2", member: "Lille", leaf: true }];
  record.apply({ swapGrid: { ...GRID, records, paging: { ...GRID.paging, currentPage: 2 } } });
  expect(state.value.gridRecord).not.toBe(before.gridRecord);
  expect(state.gridData).toMatchObject({ records, pageData: { currentPage: 2 } });
  expect(state.value.dataColumnDefs[0]).toBe(columnDefs[0]);
});

test("rows stay the same objects, even if the page doesn't report which fields an answer has changed", () => {
  const record = new ViewerRecord({ id: 1, type: "comparative", swapGrid: GRID });
  const { apply } = record;
  record.apply = (answer: object) => {
    apply.call(record, answer);
    return null as never;
  };
  const state = new GridState(record, () => undefined);
  state.followRecord();
  const { records } = state.gridData;
  record.apply({ selectedMember: { index: 0 }, properties: { showGridToolbar: true } });
  expect(state.viewFlags.showGridToolbar).toBe(true);
  expect(state.gridData.records).toBe(records);
  record.apply({ swapGrid: { ...GRID, records: [] } });
  expect(state.gridData.records).toEqual([]);
});

test("changes by the grid are written into the page's record, and the columns stay the same objects", () => {
  const { state, record } = start();
  const { gridRecord, gridData } = state.value;
  state.updateRecord({ records: [], paging: { ...GRID.paging, currentPage: 4 }, sortInfo: null });
  expect(state.gridData).toMatchObject({ records: [], pageData: { currentPage: 4 } });
  expect(record.getPath("swapGrid.paging.currentPage")).toBe(4);
  expect(state.gridData.sortInfo).toEqual(GRID.sortInfo);
  expect(state.value.gridRecord).toBe(gridRecord);
  expect(state.gridData.columnDefs).toBe(gridData.columnDefs);
});

test("the menus tick the measures that are shown on the chart", () => {
  const { record, state, leave } = start();
  const marked = { ...GRID, graphIndicators: { sales: false, none: true } };
  record.apply({ swapGrid: marked });
  const { headerMap } = state.gridData.columns ?? {};
  expect(headerMap?.sales?.menuItems).toEqual([{ name: "showGraph", checked: false }]);
  expect(headerMap?.member?.menuItems).toEqual([{ name: "showGraph", checked: true }]);
  // The next page contains the headers again, in which the item is still ticked.
  record.apply({ swapGrid: { ...marked, records: [{ rowId: "2", leaf: true }] } });
  const readSales = () => state.gridData.columns?.headerMap?.sales?.menuItems;
  expect(readSales()).toEqual([{ name: "showGraph", checked: false }]);
  // The user switches to the chart and back.
  leave();
  state.followRecord();
  expect(readSales()).toEqual([{ name: "showGraph", checked: false }]);
});

test("after totals are hidden, rows have the same headers as in a grid that was created without totals", () => {
  const total = { ...header("total"), headerSubType: "totalData" };
  const rows = {
    renderHeaders: true,
    headerTrees: [{ id: "sales", children: [{ id: "total" }, { id: "may" }] }],
    headerMap: { sales: header("sales"), total, may: header("may") },
  };
  const records = [{ rowId: "total" }, { rowId: "may" }];
  const { record, state } = start({ swapGrid: { ...GRID, rows, records } });
  expect(state.gridData.records[0]).toHaveProperty("header-1", "sales");
  record.apply({ properties: { hideGridTotals: true } });
  expect(state.gridData).toEqual(new GridState(record, () => undefined).gridData);
  expect(state.gridData.records[1]).toHaveProperty("header-1", "sales");
});

test.each([
  ["the totals of members are hidden", { hideGridTotals: true }],
  [
    "the widget always shows all totals",
    { hideGridSecondaryTotals: true, displayAnyGridSummaryRow: true },
  ],
])("the total of the rows has its name if %s", (_, properties) => {
  const total = { ...header("total"), headerSubType: "totalData" };
  const rows = { renderHeaders: true, headerTrees: [{ id: "total" }], headerMap: { total } };
  const { state } = start({
    swapGrid: { ...GRID, rows, records: [] },
    gridProperties: { isSwappedGrid: true },
    properties,
  });
  expect(state.gridData.rowTotals).toMatchObject([{ rowId: "total", member: "total" }]);
});

test("cross tabs can't be sorted, even if their headers say so", () => {
  const sortable = ({ state }: ReturnType<typeof start>) =>
    state.gridData.columnDefs.map((def) => def.sortable);
  expect(sortable(start())).toEqual([true, true]);
  expect(sortable(start({ type: "crossTab" }))).toEqual([false, false]);
});

test("a widget without a grid, or with incomplete data, has no columns", () => {
  for (const swapGrid of [null, {}, { columns: null, records: null, rows: [] }]) {
    expect(start({ swapGrid }).state.gridData.columnDefs).toEqual([]);
  }
  const torn = { ...GRID, records: [null, { rowId: "1", checked: null }], rowTotals: [null] };
  const { records, rowTotals } = start({ swapGrid: torn }).state.gridData;
  expect([records, rowTotals]).toEqual([[{ rowId: "1" }], []]);
});

test("numbers that the server sends as texts are read as numbers", () => {
  const member = { ...header("member"), width: "120", userWidth: "0", rowIndex: "3" };
  const { gridData, widgetData } = start({
    selectedBys: [{ keyId: 1, drillOrder: "1" }],
    swapGrid: {
      columns: { headerTrees: [{ id: "member" }], headerMap: { member } },
      records: [{ rowId: "1", expanded: true, groupBy: "1" }],
    },
  }).state;
  expect(gridData.columnDefs).toMatchObject([
    { defaultWidth: 120, header: { userWidth: 0, rowIndex: 3 } },
  ]);
  expect(gridData.records).toEqual([{ rowId: "1", expanded: true, groupBy: 1 }]);
  expect(widgetData.groupingLevels).toEqual([{ keyId: 1, drillOrder: 1 }]);
});

const by = (keyId: unknown, dimId: unknown, drillOrder: number) => ({
  keyId,
  dimId,
  drillOrder,
});
const [A, B, C] = [by(1, 1, 1), by(2, 2, 2), by(3, 3, 3)];

test.each([
  ["no change", [A, B, C], [A, B, C], undefined, false],
  ["only other types of the ids", [A, B], [by("1", "1", 1), by("2", "2", 2)], undefined, false],
  ["the last level removed", [A, B, C], [A, B], 3, true],
  ["a level in the middle replaced", [A, B, C], [A, by(9, 2, 2), C], 2, true],
  ["no previous levels", undefined, [A], undefined, false],
])(
  "compareGroupings finds the first changed level: %s",
  (_, before, now, firstChangedLevel, hasGroupingChanged) => {
    expect(compareGroupings(before, now)).toMatchObject({
      firstChangedLevel,
      hasGroupingChanged,
    });
  },
);
