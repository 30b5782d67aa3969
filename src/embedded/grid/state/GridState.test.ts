import { expect, test } from "vitest";
import { ViewerRecord } from "../../../../sample-viewer/dashboard/ViewerRecord.ts";
import { compareDrillOrders } from "./drillOrder.ts";
import { GridState } from "./GridState.ts";
import type { GridStateValue } from "./GridStateValue.ts";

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
  const leave = state.attach();
  return { record, state, changes, leave };
}

test("what an answer has not changed stays the same object", () => {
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

test("rows stay after an answer about other things, also where the page tells nothing of it", () => {
  const record = new ViewerRecord({ id: 1, type: "comparative", swapGrid: GRID });
  const { apply } = record;
  record.apply = (answer: object) => {
    apply.call(record, answer);
    return null as never;
  };
  const state = new GridState(record, () => undefined);
  state.attach();
  const { records } = state.gridData;
  record.apply({ selectedMember: { index: 0 }, properties: { showGridToolbar: true } });
  expect(state.gridView.showGridToolbar).toBe(true);
  expect(state.gridData.records).toBe(records);
  record.apply({ swapGrid: { ...GRID, records: [] } });
  expect(state.gridData.records).toEqual([]);
});

test("what the grid has asked for itself stands in the page's record, and columns stay", () => {
  const { state, record } = start();
  const { gridRecord, gridData } = state.value;
  state.updateRecord({ records: [], paging: { ...GRID.paging, currentPage: 4 }, sortInfo: null });
  expect(state.gridData).toMatchObject({ records: [], pageData: { currentPage: 4 } });
  expect(record.getPath("swapGrid.paging.currentPage")).toBe(4);
  expect(state.gridData.sortInfo).toEqual(GRID.sortInfo);
  expect(state.value.gridRecord).toBe(gridRecord);
  expect(state.gridData.columnDefs).toBe(gridData.columnDefs);
});

test("menus tick what stands on the chart", () => {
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
  state.attach();
  expect(readSales()).toEqual([{ name: "showGraph", checked: false }]);
});

test("a grid whose sums are switched off has the headers of rows that it would have begun with", () => {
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
  ["those of members are off the grid", { hideGridTotals: true }],
  ["all are wanted", { hideGridSecondaryTotals: true, displayAnyGridSummaryRow: true }],
])("a sum of rows keeps its name while %s", (_, properties) => {
  const total = { ...header("total"), headerSubType: "totalData" };
  const rows = { renderHeaders: true, headerTrees: [{ id: "total" }], headerMap: { total } };
  const { state } = start({
    swapGrid: { ...GRID, rows, records: [] },
    gridProperties: { isSwappedGrid: true },
    properties,
  });
  expect(state.gridData.rowTotals).toMatchObject([{ rowId: "total", member: "total" }]);
});

test("cross tabs can't be sorted, whatever their headers say", () => {
  const sortable = ({ state }: ReturnType<typeof start>) =>
    state.gridData.columnDefs.map((def) => def.sortable);
  expect(sortable(start())).toEqual([true, true]);
  expect(sortable(start({ type: "crossTab" }))).toEqual([false, false]);
});

test("a widget without a grid, or with a torn one, has no columns", () => {
  for (const swapGrid of [null, {}, { columns: null, records: null, rows: [] }]) {
    expect(start({ swapGrid }).state.gridData.columnDefs).toEqual([]);
  }
  const torn = { ...GRID, records: [null, { rowId: "1", checked: null }], rowTotals: [null] };
  const { records, rowTotals } = start({ swapGrid: torn }).state.gridData;
  expect([records, rowTotals]).toEqual([[{ rowId: "1" }], []]);
});

test("figures that a server writes as texts are figures", () => {
  const member = { ...header("member"), width: "120", userWidth: "0", rowIndex: "3" };
  const { gridData, widgetData } = start({
    selectedBys: [{ keyId: 1, drillOrder: "1" }],
    swapGrid: {
      columns: { headerTrees: [{ id: "member" }], headerMap: { member } },
      records: [{ rowId: "1", expanded: true, groupBy: "1" }],
    },
  }).state;
  expect(gridData.columnDefs).toMatchObject([
    { width: 120, header: { userWidth: 0, rowIndex: 3 } },
  ]);
  expect(gridData.records).toEqual([{ rowId: "1", expanded: true, groupBy: 1 }]);
  expect(widgetData.selectedBys).toEqual([{ keyId: 1, drillOrder: 1 }]);
});

const by = (keyId: unknown, dimId: unknown, drillOrder: number) => ({
  keyId,
  dimId,
  drillOrder,
});
const [A, B, C] = [by(1, 1, 1), by(2, 2, 2), by(3, 3, 3)];

test.each([
  ["the same", [A, B, C], [A, B, C], undefined, false],
  ["the same, with texts as ids", [A, B], [by("1", "1", 1), by("2", "2", 2)], undefined, false],
  ["without the last", [A, B, C], [A, B], 3, true],
  ["another one in the middle", [A, B, C], [A, by(9, 2, 2), C], 2, true],
  ["without any before", undefined, [A], undefined, false],
])("levels that are %s", (_, before, now, drillOrderChangeStart, drillOrderChanged) => {
  expect(compareDrillOrders(before, now)).toMatchObject({
    drillOrderChangeStart,
    drillOrderChanged,
  });
});
