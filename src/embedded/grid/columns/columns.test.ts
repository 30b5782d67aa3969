import { expect, test } from "vitest";
import type { GridViewFlags } from "../state/GridStateValue.ts";
import type { GridRecord, HeaderInfo, HeaderStructure } from "../state/swapGrid.ts";
import { buildGridColumnDefs, makeColumnDef, putDatesLast } from "./buildGridColumnDefs.ts";
import { type ColumnDef, columnWidthOf, flattenColumns, isEditable } from "./ColumnDef.ts";
import { GridColumns } from "./GridColumns.ts";
import { headerTreeDepth, writeRowHeaders } from "./rowHeaders.ts";

const SHOWN = {} as GridViewFlags;
const build = (headers: HeaderStructure, gridView = SHOWN) =>
  buildGridColumnDefs(headers, { gridView, isUnsortable: false });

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
])("a column described as %o is %i pixels wide", (header, width) => {
  expect(columnWidthOf(header)).toBe(width);
});

test.each([
  ["totalData", "average", "hideGridAverages", "hideGridSecondaryAverages"],
  ["totalData", "total", "hideGridTotals", "hideGridSecondaryTotals"],
  ["secondaryTotalData", "total_2026", "hideGridTotals", "hideGridSecondaryTotals"],
])(
  "%s %s is hidden behind row headers by %s, else by %s",
  (headerSubType, dataIndex, one, other) => {
    const headers = describe([{ dataIndex, headerSubType, locked: true }]);
    const isHidden = (flag: string, renderHeaders: boolean) =>
      build(headers, { ...SHOWN, [flag]: true, renderHeaders }).length === 0;
    expect([isHidden(one, true), isHidden(other, true)]).toEqual([true, false]);
    expect([isHidden(one, false), isHidden(other, false)]).toEqual([false, true]);
    expect(build(headers)[0]?.pinned).toBe("right");
  },
);

test("columns of dates stay behind all others but the sums at the edge", () => {
  const columns = describe([
    { dataIndex: "total", headerSubType: "totalData", locked: true },
    { dataIndex: "june", headerType: "dateTime" },
    { dataIndex: "july", headerType: "dateTime" },
    { dataIndex: "sales" },
  ]);
  const ids = putDatesLast(build(columns)).map(({ colId }) => colId);
  expect(ids).toEqual(["sales", "june", "july", "total"]);
});

test("users enter figures in fields of their own alone", () => {
  const canEdit = (header: HeaderInfo) => isEditable(makeColumnDef("own", header));
  expect(canEdit({ headerSubType: "customField" })).toBe(true);
  expect(canEdit({ headerSubType: "customField", userDefinedVariableName: "" })).toBe(false);
  expect(canEdit({ headerSubType: "none", userDefinedVariableName: "Plan" })).toBe(false);
});

test("the header of a group of rows stands in the first of them and spans them all", () => {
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
  const records: GridRecord[] = [{ rowId: "A1" }, { rowId: "A2" }];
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

test("headers of rows stand beside their own figures, whatever the order of these", () => {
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

test("each of several sums with the same header has its name", () => {
  const defs = build({ headerTrees: [{ id: "A", children: [{ id: "total" }] }] });
  const sums = [{ rowId: "total" }, { rowId: "total" }];
  const { records, rowTotals } = writeRowHeaders({ records: sums, rowTotals: sums }, defs, 2);
  const named = [{ "member-field": "total", "member-span": 1 }, { "member-field": "total" }];
  expect([records, rowTotals]).toMatchObject([named, named]);
});

test("rows are sorted by columns, never by a group, which stays at the edge with its sums", () => {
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

test("a column is asked about the group right above it", () => {
  const months = { id: "months", children: [{ id: "cumulative", children: [{ id: "may" }] }] };
  const defs = build({ headerTrees: [months], headerMap: {} });
  const columns = new GridColumns(
    () => defs,
    () => false,
  );
  expect(columns.groupOf("may")?.colId).toBe("cumulative");
});

test("columns move among those of their group, and tell whose place they take", () => {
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
  expect(columns.move(find("a"), find("d"))?.neighbour.colId).toBe("c");
  expect(order()).toBe("bcade");
  expect(columns.move(find("d"), find("b"))?.neighbour.colId).toBe("b");
  expect(order()).toBe("dbcae");
  expect(columns.move(find("d"), find("b"))).toBeUndefined();
  expect(columns.listDropTargets(find("a")).map(({ def }) => def.colId)).toEqual([
    "d",
    "b",
    "c",
    "a",
  ]);
  expect(columns.move(find("e"), undefined)).toBeUndefined();
});

test("a column that is dragged while an answer describes all anew goes where it is dropped", () => {
  const build = () => ["a", "b", "c"].map((id) => makeColumnDef(id, {}));
  let defs = build();
  const columns = new GridColumns(
    () => defs,
    () => false,
  );
  const [, b, c] = defs;
  defs = build();
  expect(c && columns.move(c, b)?.neighbour).toBe(defs[1]);
});

test("sums stay at the right edge where that leaves other figures in view", () => {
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
  const widths = () => Object.values(columns.bands).map(({ width }) => width);
  columns.setGridWidth(360);
  expect(widths()).toEqual([180, 70, 80]);
  columns.setGridWidth(359);
  expect(widths()).toEqual([180, 150, 0]);
  columns.setGridWidth(250);
  expect(widths()).toEqual([150, 150, 0]);
  // Totals that scroll with the other columns still can't change places with them.
  expect(columns.listDropTargets(defs[1] as ColumnDef).map(({ def }) => def.colId)).toEqual([
    "sales",
  ]);
});

test("a width that is refused while its edge is dragged again doesn't come back", () => {
  const sales = makeColumnDef("sales", { width: 100 });
  const columns = new GridColumns(
    () => [sales],
    () => false,
  );
  columns.resize("sales", 160);
  columns.endResize();
  columns.resize("sales", 200);
  columns.settleWidth("sales", 160);
  expect(columns.widthOf(sales)).toBe(200);
  columns.undoResize();
  expect(columns.widthOf(sales)).toBe(100);
});

test("columns grow with their text, but for those that a user has made so wide", () => {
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

test("a group has a header at each side where it has columns", () => {
  const total = { headerSubType: "secondaryTotalData", locked: true };
  const sales = { id: "sales", children: [{ id: "total" }, { id: "may" }, { id: "june" }] };
  const defs = build({ headerTrees: [{ id: "member" }, sales], headerMap: { total } });
  const columns = new GridColumns(
    () => defs,
    () => false,
  );
  const list = (side: "middle" | "right") =>
    columns.bands[side].headers.map(({ def }) => def.colId).join();
  columns.setGridWidth(350);
  expect([list("middle"), list("right")]).toEqual(["may,june,sales", "total,sales"]);
  const [atEdge] = columns.bands.right.headers.filter(({ def }) => def.children);
  expect(columns.listDropTargets(atEdge?.def as ColumnDef)).toEqual([atEdge]);
  columns.setGridWidth(200);
  expect([list("middle"), list("right")]).toEqual(["total,may,june,sales", ""]);
});
