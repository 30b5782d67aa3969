import { describe, expect, it } from "vitest";
import { toDay } from "../../company/calendar.ts";
import { makeCompany } from "../../company/company.ts";
import { RESOLUTION } from "../dates/periods.ts";
import type { DataWidget } from "../definition.ts";
import type { Fields } from "../json.ts";
import { makeWidgetView } from "../WidgetView.ts";
import { listColumnOrder, makeExpandedRows, makeGrid } from "./grid.ts";
import { makeMarkedDatesGrid } from "./markedDatesGrid.ts";
import { makeSwappedGrid } from "./swappedGrid.ts";

const company = makeCompany();

const stores: DataWidget = {
  id: 1,
  type: "comparative",
  title: "Stores",
  measures: ["sales", "marginRate"],
  by: ["region", "store", "department"],
  isCompared: true,
};

function look(widget: Partial<DataWidget> = {}, parameter: Fields = {}, features = {}) {
  return makeWidgetView({ ...stores, ...widget }, parameter, { company, features, filters: [] });
}

function toNumber(text: unknown): number {
  return Number(String(text).replace(/[,%+]/g, ""));
}

function readColumn(records: readonly Record<string, unknown>[], dataIndex: string): number[] {
  return records.map((record) => toNumber(record[dataIndex]));
}

function sum(values: readonly number[]): number {
  return values.reduce((one, other) => one + other, 0);
}

describe("a regular grid", () => {
  it("has a header for each column, and a value for it in each row", () => {
    const { columns, records, rowTotals } = makeGrid(look({}, {}, { rowTotalsSeparate: true }));
    const leaves = columns.headerTrees.flatMap((tree) =>
      tree.children ? tree.children.map(({ id }) => id) : [tree.id],
    );
    expect(leaves).toEqual(columns.leafHeaders);
    expect(leaves.slice(0, 3)).toEqual(["member", "this_1", "this_8"]);
    expect(Object.keys(columns.headerMap)).toEqual(expect.arrayContaining(leaves));
    for (const record of [...records, ...rowTotals]) {
      for (const leaf of leaves) expect(record[leaf]).toMatch(/./);
    }
    expect(records[0]).toMatchObject({
      member: "Benelux",
      hostcode: "R-2",
      groupBy: 1,
      leaf: false,
      path: [{ hostCode: "R-2", description: "Benelux" }],
    });
  });

  it("ends with a total and an average, in the same list without `rowTotalsSeparate`", () => {
    const { records } = makeGrid(look());
    const rows = records.filter(({ groupBy }) => groupBy === 1);
    const [total, average] = records.slice(rows.length);
    expect([total?.rowId, average?.rowId]).toEqual(["total", "average"]);
    expect(toNumber(total?.this_1) / sum(readColumn(rows, "this_1"))).toBeCloseTo(1, 6);
    expect(toNumber(average?.this_1) * rows.length).toBeCloseTo(toNumber(total?.this_1), -2);
    // The average percentage must be that of the total, not the mean of all percentages.
    expect(average?.this_8).toBe(total?.this_8);
  });

  it.each([
    ["largest first by default", undefined, "this_1", -1],
    ["ascending", { item1: "ASCENDING", item2: "change_1", item3: "dataIndex" }, "change_1", 1],
    ["descending", { item1: "DESCENDING", item2: "change_1" }, "change_1", -1],
  ])("sorts its rows: %s", (_, sort, field, sign) => {
    const { records, sortInfo } = makeGrid(look({ by: ["store"] }, { sort }));
    const values = readColumn(records.slice(0, 25), field);
    expect(values).toEqual(values.toSorted((one, other) => sign * (one - other)));
    expect(sortInfo).toEqual({ field, direction: sign < 0 ? "DESC" : "ASC" });
  });

  it.each(["ASCENDING", "DESCENDING"])(
    "ends with stores that have no earlier figures: %s",
    (item1) => {
      // Porto opened in 2025, so there are no earlier figures to compare with.
      const widget: Partial<DataWidget> = { by: ["store"], dates: "lastYear" };
      const { records } = makeGrid(look(widget, { sort: { item1, item2: "change_1" } }));
      expect(records[24]).toMatchObject({ member: "Porto", change_1: "" });
    },
  );

  it("returns the same rows in a long page as in a short one", () => {
    const widget: Partial<DataWidget> = { by: ["product"], grid: { pageSize: 20 } };
    const short = makeGrid(look(widget)).records;
    const long = makeGrid(look(widget, { gridPageSize: 70 })).records;
    expect(short[20]).toMatchObject({ rowType: "more" });
    expect(long[70]).toMatchObject({ rowType: "more" });
    expect(long.slice(0, 20)).toEqual(short.slice(0, 20));
    const all = makeGrid(look(widget, { gridPageSize: 500 })).records;
    expect(all.filter(({ rowType }) => rowType === "more")).toEqual([]);
    expect(all).toHaveLength(180 + 2);
  });

  it("makes the page long enough for the member that the user has searched for", () => {
    const widget: Partial<DataWidget> = { by: ["product"], grid: { pageSize: 10 } };
    const { hostcode } = makeGrid(look(widget, { gridPageSize: 180 })).records[99] ?? {};
    const { records, paging } = makeGrid(look(widget, { goToHostcode: hostcode }));
    expect(paging.foundIndex).toBe(99);
    expect(records[99]).toMatchObject({ hostcode });
  });

  it("lists pinned members separately, whether the designer or the user has pinned them", () => {
    const widget: Partial<DataWidget> = { by: ["store"], grid: { pinned: ["S-01", "S-08"] } };
    const own = makeGrid(look(widget));
    expect(own.pinnedData?.records.map(({ member }) => member)).toEqual(["Dublin", "Antwerp"]);
    expect(own.records.some(({ member }) => member === "Dublin")).toBe(false);
    const searched = { searchedMembersByKeyDimension: { "1 -1": ["S-02"] } };
    expect(makeGrid(look(widget, searched)).pinnedData?.records).toMatchObject([
      { member: "Cork" },
    ]);
  });

  it("has a column for each period and one for all of them", () => {
    const view = look({ by: ["region"], unit: "month", measures: ["sales"] });
    const { records, columns } = makeGrid(view);
    const months = columns.leafHeaders.filter((leaf) => leaf.startsWith("period"));
    expect(months).toHaveLength(12);
    for (const record of records) {
      const total = sum(months.map((month) => toNumber(record[month])));
      expect(total / toNumber(record.total_1)).toBeCloseTo(1, 5);
    }
  });
});

/** Adds up the sales of all departments and stores on these days. */
function addSales(first: string, last: string, passes: (store: number) => boolean = () => true) {
  const { days, dimensions, history } = company;
  const length = days.last - days.first + 1;
  const departments = dimensions.department.members.length;
  const [start, end] = [toDay(first) - days.first, toDay(last) - days.first];
  return dimensions.store.members.reduce((all, _, store) => {
    if (!passes(store)) return all;
    const from = store * departments * length;
    const own = history.baseFigures.sales.subarray(from, from + departments * length);
    return all + sum([...own].filter((_, at) => at % length >= start && at % length <= end));
  }, 0);
}

describe("the grid of a chart", () => {
  it("shows each period of a trend beside the year before", () => {
    const range = { first: toDay("2026-10-01"), last: toDay("2026-12-31") };
    const setup = { resolution: RESOLUTION.month, weekEnding: 6, preset: 0, isComplete: false };
    const { by: _, ...all } = stores;
    const view = makeWidgetView(
      {
        ...all,
        type: "trend",
        unit: "week",
        measures: ["sales"],
        dateSetups: [{ id: "1", ...setup, range }],
      },
      {},
      { company, features: {}, filters: [] },
    );
    const { columns, records } = makeGrid(view);
    expect(columns.headerTrees.map(({ id }) => columns.headerMap[id])).toMatchObject(
      ["Oct 2026", "Nov 2026", "Dec 2026", "Total"].map((text) => ({ text })),
    );
    expect(records).toHaveLength(1);
    const figures = ["period1_1", "last_period1_1", "total_1", "last_total_1"];
    expect(figures.map((name) => toNumber(records[0]?.[name]))).toEqual(
      [
        addSales("2026-11-01", "2026-11-30"),
        addSales("2025-11-01", "2025-11-30"),
        addSales("2026-10-01", "2026-12-31"),
        addSales("2025-10-01", "2025-12-31"),
      ].map(Math.round),
    );
  });

  it("shows a column for each member of the second dimension", () => {
    const view = look({
      type: "crosstab",
      by: ["department"],
      crossBy: "region",
      measures: ["sales"],
    });
    const { columns, records } = makeGrid(view);
    expect(columns.headerMap["R-2_1"]).toMatchObject({ text: "Benelux" });
    const { members, memberOf } = company.dimensions.region;
    const benelux = members.findIndex(({ hostCode }) => hostCode === "R-2");
    const total = records.find(({ rowId }) => rowId === "total");
    expect(toNumber(total?.["R-2_1"])).toBe(
      Math.round(addSales("2026-01-01", "2026-12-31", (store) => memberOf[store] === benelux)),
    );
    expect(toNumber(total?.total_1)).toBe(Math.round(addSales("2026-01-01", "2026-12-31")));
  });
});

describe("an expanded row", () => {
  const benelux = [{ hostCode: "R-2", description: "Benelux" }];
  const ghent = [...benelux, { hostCode: "S-09", description: "Ghent" }];

  it("has the sum of the rows below it, on each level", () => {
    const { expansions, columns } = makeExpandedRows(
      look({}, { expandedHostCodes: [benelux, ghent] }),
    );
    expect(expansions.map(({ path }) => path)).toEqual([benelux, ghent]);
    expect(columns.map(({ dataIndex, groupBy }) => [dataIndex, groupBy])).toEqual([
      ["member_2", 2],
      ["member_3", 3],
    ]);
    const [regions, inBenelux, inGhent] = [
      makeGrid(look()).records,
      ...expansions.map(({ records }) => records),
    ];
    const parentOf = (records: typeof regions, code: string) =>
      toNumber(records?.find(({ hostcode }) => hostcode === code)?.this_1);
    expect(sum(readColumn(inBenelux ?? [], "this_1")) / parentOf(regions, "R-2")).toBeCloseTo(1, 6);
    expect(
      sum(readColumn(inGhent ?? [], "this_1")) / parentOf(inBenelux ?? [], "S-09"),
    ).toBeCloseTo(1, 6);
    expect(inGhent?.[0]).toMatchObject({
      member: "Benelux",
      member_2: "Ghent",
      parentPath: ghent,
      parentHostCode: "S-09",
      groupBy: 3,
      leaf: true,
    });
  });

  it("stays expanded when the user sorts the grid", () => {
    const sort = { item1: "ASCENDING", item2: "member", item3: "dataIndex" };
    const { records, ...grid } = makeGrid(look({}, { expandedHostCodes: [benelux], sort }));
    expect(records.slice(0, 7).map(({ member, member_2: second }) => second ?? member)).toEqual([
      "Benelux",
      "Amsterdam",
      "Antwerp",
      "Ghent",
      "Rotterdam",
      "Utrecht",
      "France",
    ]);
    expect(records[0]).toMatchObject({ isExpanded: true });
    expect(grid).toMatchObject({
      expandedHostCodes: [benelux],
      expansionColumns: [{ dataIndex: "member_2" }],
    });
  });

  it("has no column while a filter hides it, but stays expanded", () => {
    const view = look({}, { expandedHostCodes: [benelux] });
    const filters = [{ dimension: company.dimensions.store, hostCodes: ["S-01"] }];
    const { expandedHostCodes, ...grid } = makeGrid({ ...view, filters });
    expect(expandedHostCodes).toEqual([benelux]);
    expect(grid).not.toHaveProperty("expansionColumns");
  });

  it("has its path as text for clients with `usesMemberList`", () => {
    const features = { usesMemberList: true };
    const [first] = makeGrid(look({}, {}, features)).records;
    expect(first?.path).toBe(JSON.stringify(benelux));
    const parameter = { expandedMembers: [first?.path] };
    expect(makeExpandedRows(look({}, parameter, features)).expansions[0]?.records).toHaveLength(5);
  });
});

it("returns the order of the columns for clients that add some", () => {
  expect(listColumnOrder(look())).toEqual({
    "": ["member", "this", "last", "change"],
    this: ["this_1", "this_8"],
    last: ["last_1", "last_8"],
    change: ["change_1", "change_8"],
  });
});

it("exchanges the rows and columns of a grid, but keeps the figures", () => {
  const regular = makeGrid(look()).records.filter(({ groupBy }) => groupBy === 1);
  const { records, rows, columns, byName } = makeSwappedGrid(look());
  expect(byName).toBe("Region");
  expect(rows).toMatchObject({
    renderHeaders: true,
    headerTrees: [
      { id: "measure_1", children: [{ id: "this_1" }, { id: "last_1" }, { id: "change_1" }] },
      { id: "measure_8" },
    ],
  });
  expect(columns.leafHeaders).toEqual([
    ...regular.map(({ hostcode }) => hostcode),
    "total",
    "average",
  ]);
  for (const record of records) {
    const cells = regular.map(({ hostcode }) => record[String(hostcode)]);
    expect(cells).toEqual(regular.map((row) => row[String(record.rowId)]));
  }
});

it("colours higher returns red when the user compares dates", () => {
  const selectedDateRanges = ["Oct 2026", "Nov 2026"].map((date, id) => {
    return { id, startDate: date, endDate: date };
  });
  const view = look({ type: "trend", measures: ["sales", "returns"] }, { selectedDateRanges });
  expect(makeMarkedDatesGrid(view)).toMatchObject({
    records: [{ "1_value_color": "green" }, { "1_value_color": "red" }],
  });
});
