import { expect, it } from "vitest";
import { withoutHiddenSummaries } from "./columns/arrangeColumns.ts";
import { type GridRow, readExpandedRows, readGridData, readHeaders } from "./gridData.ts";
import { expandRows } from "./rows/expandRows.ts";

const EMPTY = { rowId: null, rowType: null, headerId: null, leaf: null, groupBy: null };

it("treats null as missing in the fields of a row, but as empty in its cells", () => {
  const row = { member: "Ghent", hostcode: "S-09", sales: "12" };
  const rowWithNull = { ...row, sales: null };
  const { records, pinned } = readGridData({
    records: [row, { ...rowWithNull, ...EMPTY }],
    pinnedData: { records: [{ ...rowWithNull, ...EMPTY }], rowTotals: null, columns: null },
  });
  expect(records).toEqual([row, rowWithNull]);
  expect(records[0]).toBe(row);
  expect(pinned).toEqual({ records: [rowWithNull], rowTotals: [], columns: [] });
});

it("reads the texts of headers from the tree or the header map, even if they are numbers", () => {
  const [year, plain] = readHeaders({
    headerTrees: [{ id: "sales", text: null, children: null }, { id: "units" }],
    headerMap: { sales: { dataIndex: "sales", text: 2024 }, units: { text: null, groupBy: null } },
  });
  expect(year?.header).toEqual({ dataIndex: "sales", text: "2024" });
  expect(plain?.header).toEqual({});
});

it("reads levels that the server sends as text", () => {
  const rows = [{ member_2: "Ghent", groupBy: "2", children: [{ groupBy: "3" }] }];
  const header = { dataIndex: "member_2", groupBy: "2" };
  const { columns, expansions } = readExpandedRows({
    columns: [header],
    expansions: [{ records: rows }],
  });
  const { records } = readGridData({ records: [{ groupBy: "2" }] });
  const levels = [columns[0], expansions[0]?.records[0], expansions[0]?.records[0]?.children?.[0]];
  expect([...levels, records[0]].map((each) => each?.groupBy)).toEqual([2, 2, 3, 2]);
});

it("hides summary columns by their server id, not by their `dataIndex`", () => {
  const choice = { hidesAverages: true, hidesTotals: true };
  const columns = readHeaders([{ dataIndex: "total_1" }, { id: "total_2" }, { id: "average" }]);
  expect(withoutHiddenSummaries(columns, choice).map(({ id }) => id)).toEqual(["total_1"]);
});

it("without an order of columns, adds the names of expanded rows beside those of their parents", () => {
  const region = { dataIndex: "member", text: "Region", groupBy: 1 };
  const sales = { dataIndex: "sales", text: "Sales", groupBy: null };
  const store = { dataIndex: "member_2", text: "Store", groupBy: 2 };
  const north: GridRow = { member: "North", path: ["N"], leaf: false };
  const data = readGridData({ columns: [region, sales], records: [north] });
  const child = { member: null, member_2: "Ghent", path: ["N", "S-09"], children: null };
  const expansion = readExpandedRows({
    columns: {
      headerMap: { member: region, sales, member_2: store },
      leafHeaders: ["member", "member_2", "sales"],
    },
    expansions: [{ path: ["N"], records: [child] }],
  });
  const { columns, records } = expandRows(data, expansion, undefined);
  expect(columns.map(({ header }) => header.text)).toEqual(["Region", "Store", "Sales"]);
  expect(records[1]).toEqual({ member: "North", member_2: "Ghent", path: ["N", "S-09"] });
});

it("expands a row that arrives in the same answer as the rows below it", () => {
  const data = readGridData({ columns: [], records: [{ member: "North", path: ["N"] }] });
  const below = (path: string[]) => ({ path, records: [{ path: [...path, "x"], leaf: false }] });
  const expansion = readExpandedRows({ expansions: [below(["N"]), below(["N", "x"])] });
  const { records } = expandRows(data, expansion, undefined);
  expect(records.map(({ path, isExpanded }) => [path, isExpanded])).toEqual([
    [["N"], true],
    [["N", "x"], true],
    [["N", "x", "x"], undefined],
  ]);
});
