import { expect, test } from "vitest";
import type { ViewFlags } from "../state/GridStateValue.ts";
import type { HeaderInfo, HeaderStructure, ServerRow } from "../state/serverGrid.ts";
import { buildGridColumnDefs, makeColumnDef, moveDatesToEnd } from "./buildGridColumnDefs.ts";
import { type ColumnDef, flattenColumns, isEditable } from "./ColumnDef.ts";
import { GridColumns } from "./GridColumns.ts";
import { headerTreeDepth, writeRowHeaders } from "./rowHeaders.ts";

const SHOWN = {} as ViewFlags;
const build = (headers: HeaderStructure, viewFlags = SHOWN) =>
  buildGridColumnDefs(headers, { viewFlags, isUnsortable: false });

function describe(headers: readonly HeaderInfo[]): HeaderStructure {
  return {
    headerTrees: headers.map(({ dataIndex = "" }) => ({ id: dataIndex })),
    headerMap: Object.fromEntries(headers.map((header) => [header.dataIndex, header])),
  };
}

test.each([
  [{ width: 40 }, 70],
  [{ width: 120, userWidth: 0 }, 120],
  [{ width: 120, userWidth: 50 }, 50],
  [{}, 70],
])("a column with the header %o is %i pixels wide", (header, width) => {
  const def = makeColumnDef("sales", header);
  const columns = new GridColumns(
    () => [def],
    () => false,
  );
  expect(columns.widthOf(def)).toBe(width);
});

test.each([
  ["totalData", "average", "hideGridAverages", "hideGridSecondaryAverages"],
  ["totalData", "total", "hideGridTotals", "hideGridSecondaryTotals"],
  ["secondaryTotalData", "total_2026", "hideGridTotals", "hideGridSecondaryTotals"],
])(
  "a column of the type %s, %s is hidden by %s in grids with row headers, and otherwise by %s",
  (headerSubType, dataIndex, one, other) => {
    const headers = describe([{ dataIndex, headerSubType, locked: true }]);
    const isHidden = (flag: string, renderHeaders: boolean) =>
      build(headers, { ...SHOWN, [flag]: true, renderHeaders }).length === 0;
    expect([isHidden(one, true), isHidden(other, true)]).toEqual([true, false]);
    expect([isHidden(one, false), isHidden(other, false)]).toEqual([false, true]);
    expect(build(headers)[0]?.pinned).toBe("right");
  },
);

test("date columns come after all others, except for totals at the right edge", () => {
  const columns = describe([
    { dataIndex: "total", headerSubType: "totalData", locked: true },
    { dataIndex: "june", headerType: "dateTime" },
    { dataIndex: "july", headerType: "dateTime" },
    { dataIndex: "sales" },
  ]);
  const ids = moveDatesToEnd(build(columns)).map(({ colId }) => colId);
  expect(ids).toEqual(["sales", "june", "july", "total"]);
});

test("users can only enter figures in columns with custom fields", () => {
  const canEdit = (header: HeaderInfo) => isEditable(makeColumnDef("own", header));
  expect(canEdit({ headerSubType: "customField" })).toBe(true);
  expect(canEdit({ headerSubType: "customField", userDefinedVariableName: "" })).toBe(false);
  expect(canEdit({ headerSubType: "none", userDefinedVariableName: "Plan" })).toBe(false);
});

test("the header of a row group is written into its first row, and spans all its rows", () => {
  const rows: HeaderStructure = {
    headerTrees: [
      { id: "A", children: [{ id: "A1" }, { id: "A2" }] },
      { id: "B", children: [{ id: "B1" }] },
    ],
    headerMap: Object.fromEntries(
      ["A", "A1", "A2", "B", "B1"].map((id) => [id, { dataIndex: id, text: id }]),
    ),
  };
  const defs = build(rows);
  const records: ServerRow[] = [{ rowId: "A1" }, { rowId: "A2" }];
  const spread = writeRowHeaders({ records, rowTotals: undefined }, defs, headerTreeDepth(defs));
  // B1 has no figures, but gets a row.
  expect(spread.records).toMatchObject([
    { rowId: "A1", "header-1": "A", "header-1-span": 2, member: "A1", "member-span": 1 },
    { rowId: "A2", member: "A2", "member-span": 1 },
    { rowId: "B1", "header-1": "B", "header-1-span": 1, member: "B1", "member-span": 1 },
  ]);
  expect(spread.records[1]).not.toHaveProperty("header-1");
  expect(records[0]).toEqual({ rowId: "A1" });
});

test("row headers are written into their own rows, even if the server sends these in another order", () => {
  const group = (id: string, ...leaves: string[]) => ({
    id,
    children: leaves.map((id) => ({ id })),
  });
  const rows: HeaderStructure = { headerTrees: [group("A", "A1", "A2", "A3"), group("B", "B1")] };
  const defs = build(rows);
  const write = (...rowIds: string[]) => {
    const records = rowIds.map((rowId) => ({ rowId }));
    return writeRowHeaders({ records, rowTotals: undefined }, defs, 2).records.map((row) =>
      [row.rowId, row["header-1-field"], row["header-1-span"]].filter(Boolean).join(" "),
    );
  };
  expect(write("A1", "A3", "B1")).toEqual(["A1 A 3", "A2", "A3", "B1 B 1"]);
  expect(write("B1", "B1")).toEqual(["A1 A 3", "A2", "A3", "B1 B 2", "B1"]);
  expect(write("A1", "B1", "A3", "A2")).toEqual(["A1 A 1", "B1 B 1", "A3 A 2", "A2"]);
});

test("if several rows of totals have the same header, all of them show its name", () => {
  const defs = build({ headerTrees: [{ id: "A", children: [{ id: "total" }] }] });
  const sums = [{ rowId: "total" }, { rowId: "total" }];
  const { records, rowTotals } = writeRowHeaders({ records: sums, rowTotals: sums }, defs, 2);
  const named = [{ "member-field": "total", "member-span": 1 }, { "member-field": "total" }];
  expect([records, rowTotals]).toMatchObject([named, named]);
});

test("rows can't be sorted by a column group, and a group of totals stays at the right edge", () => {
  const sum = { headerSubType: "secondaryTotalData", locked: true, sortable: true };
  const [group] = build({
    headerTrees: [{ id: "all", children: [{ id: "total_1" }, { id: "total_2" }] }],
    headerMap: { all: { text: "Total", sortable: true }, total_1: sum, total_2: sum },
  });
  expect(group).toMatchObject({
    sortable: false,
    pinned: "right",
    children: [{ sortable: true }, {}],
  });
});

test("the group of a column is the innermost one that contains it", () => {
  const months = { id: "months", children: [{ id: "cumulative", children: [{ id: "may" }] }] };
  const defs = build({ headerTrees: [months], headerMap: {} });
  const columns = new GridColumns(
    () => defs,
    () => false,
  );
  expect(columns.findGroupOf("may")?.colId).toBe("cumulative");
});

test("a column can be moved within its group, and the result names the column whose position it takes", () => {
  const names = ["a", "b", "c", "d"];
  const defs = [
    { ...makeColumnDef("group", {}), children: names.map((id) => makeColumnDef(id, {})) },
    makeColumnDef("e", {}),
  ];
  const columns = new GridColumns(
    () => defs,
    () => false,
  );
  const find = (id: string) => {
    const found = flattenColumns(columns.defs).find(({ colId }) => colId === id);
    if (!found) throw new Error(`There is no column ${id}.`);
    return found;
  };
  const order = () =>
    flattenColumns(columns.defs)
      .map(({ colId }) => colId)
      .join("");
  expect(columns.moveColumn(find("a"), find("d"))?.neighbour.colId).toBe("c");
  expect(order()).toBe("bcade");
  expect(columns.moveColumn(find("d"), find("b"))?.neighbour.colId).toBe("b");
  expect(order()).toBe("dbcae");
  expect(columns.moveColumn(find("d"), find("b"))).toBeUndefined();
  expect(columns.listDropTargets(find("a")).map(({ def }) => def.colId)).toEqual([
    "d",
    "b",
    "c",
    "a",
  ]);
  expect(columns.moveColumn(find("e"), undefined)).toBeUndefined();
});

test("a dragged column moves to the right position if an answer replaces all columns during the drag", () => {
  const build = () => ["a", "b", "c"].map((id) => makeColumnDef(id, {}));
  let defs = build();
  const columns = new GridColumns(
    () => defs,
    () => false,
  );
  const [, b, c] = defs;
  defs = build();
  expect(c && columns.moveColumn(c, b)?.neighbour).toBe(defs[1]);
});

test("totals only stay at the right edge if this leaves enough room for other columns", () => {
  const total = { headerSubType: "totalData", locked: true, width: 80 };
  const defs = [
    makeColumnDef("member", { width: 180 }),
    makeColumnDef("sales", {}),
    makeColumnDef("total", total),
  ];
  const columns = new GridColumns(
    () => defs,
    () => false,
  );
  const widths = () => Object.values(columns.sections).map(({ width }) => width);
  columns.setGridWidth(360);
  expect(widths()).toEqual([180, 70, 80]);
  columns.setGridWidth(359);
  expect(widths()).toEqual([180, 150, 0]);
  columns.setGridWidth(250);
  expect(widths()).toEqual([150, 150, 0]);
  // Even if totals scroll with the other columns, the user can't move these behind the totals.
  expect(columns.listDropTargets(defs[1] as ColumnDef).map(({ def }) => def.colId)).toEqual([
    "sales",
  ]);
});

test("a width that the server has refused doesn't return after the user has cancelled another resize", () => {
  const sales = makeColumnDef("sales", { width: 100 });
  const columns = new GridColumns(
    () => [sales],
    () => false,
  );
  columns.setUserWidth("sales", 160);
  columns.resizeColumn("sales", 200);
  columns.returnToServerWidth("sales", 160);
  expect(columns.widthOf(sales)).toBe(200);
  columns.endResize();
  expect(columns.widthOf(sales)).toBe(100);
});

test("columns become wider with the text size, but not if the user has set their width", () => {
  const defs = [{ width: 90 }, { width: 90, userWidth: 100 }].map((header, index) =>
    makeColumnDef(`m${index}`, header),
  );
  const columns = new GridColumns(
    () => defs,
    () => false,
  );
  columns.setGridWidth(1000, 18 / 11);
  expect(defs.map((def) => columns.widthOf(def))).toEqual([148, 100]);
});

test("a group has a header at each side of the grid where it has columns", () => {
  const total = { headerSubType: "secondaryTotalData", locked: true };
  const sales = { id: "sales", children: [{ id: "total" }, { id: "may" }, { id: "june" }] };
  const defs = build({ headerTrees: [{ id: "member" }, sales], headerMap: { total } });
  const columns = new GridColumns(
    () => defs,
    () => false,
  );
  const list = (side: "middle" | "right") =>
    columns.sections[side].headers.map(({ def }) => def.colId).join();
  columns.setGridWidth(350);
  expect([list("middle"), list("right")]).toEqual(["may,june,sales", "total,sales"]);
  const [atEdge] = columns.sections.right.headers.filter(({ def }) => def.children);
  expect(columns.listDropTargets(atEdge?.def as ColumnDef)).toEqual([atEdge]);
  columns.setGridWidth(200);
  expect([list("middle"), list("right")]).toEqual(["total,may,june,sales", ""]);
});
