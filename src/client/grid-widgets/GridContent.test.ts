import { autorun } from "mobx";
import { beforeAll, describe, expect, it } from "vitest";
import { makeCompany } from "../../../sample-server/company/company.ts";
import type { DataWidget } from "../../../sample-server/widgets/definition.ts";
import { loadTexts, type Texts } from "../../shared/text/texts.ts";
import type { GridRow } from "../data-grid/gridData.ts";
import type { TappedMember } from "../widgets/TappedMember.ts";
import { listDrillLevels } from "./drillLevels.ts";
import { GridContent } from "./GridContent.ts";
import { SampleGrid } from "./gallery/sampleGrid.ts";

const company = makeCompany();
const ANCHOR = { x: 0, y: 0 };
let texts: Texts;

beforeAll(async () => {
  texts = await loadTexts("english");
});

const products: Omit<DataWidget, "id"> = {
  type: "comparative",
  title: "Products",
  measures: ["sales", "units"],
  by: ["department", "category", "product"],
};

function openGrid(more: Partial<DataWidget> = {}, flags = {}) {
  const server = new SampleGrid(texts, { ...products, ...more }, { company, flags });
  const grid = server.host.contentOf(server.widget, GridContent);
  grid.measureText = (text) => 6 * text.length;
  grid.resize({ width: 390, height: 600 });
  return { server, grid };
}

/** Waits for the answers to all requests. */
const settle = () => new Promise((resolve) => setTimeout(resolve));

function rowOf(grid: GridContent, name: string): GridRow {
  const { pinned, main } = grid.rows;
  const isNamed = (row: GridRow) => [row.member_3, row.member_2, row.member].find(Boolean) === name;
  const row = [...pinned, ...main].find(isNamed);
  if (!row) throw new Error(`There is no row ${name}.`);
  return row;
}

async function toggle(grid: GridContent, name: string): Promise<void> {
  const row = rowOf(grid, name);
  grid.onRowTap(row, ANCHOR, row.isExpanded ? "minus" : "plus");
  await settle();
}

const columnsOf = ({ layout }: GridContent) =>
  [...(layout.locked?.columns ?? []), ...layout.main.columns].map(({ dataIndex }) => dataIndex);

describe("sorting a grid", () => {
  it("a first tap on a header sorts the largest values first, and a second tap last", async () => {
    const { server, grid } = openGrid();
    grid.onHeaderTap("this_5", ANCHOR);
    expect(grid.sortInfo).toEqual({ field: "this_5", direction: "DESC" });
    await settle();
    const descending = grid.rows.main.map(({ member }) => member);
    grid.onHeaderTap("this_5", ANCHOR);
    await settle();
    expect(grid.sortInfo).toEqual({ field: "this_5", direction: "ASC" });
    expect(server.requests.map(({ parameter }) => parameter.sort)).toEqual([
      { item1: "DESCENDING", item2: "this_5", item3: "dataIndex" },
      { item1: "ASCENDING", item2: "this_5", item3: "dataIndex" },
    ]);
    const members = descending.slice(0, -2);
    expect(grid.rows.main.map(({ member }) => member).slice(0, -2)).toEqual(members.toReversed());
  });

  it("the previous order is shown again if the server doesn't answer", async () => {
    const { server, grid } = openGrid();
    const before = grid.sortInfo;
    server.isUnreachable = true;
    grid.onHeaderTap("this_5", ANCHOR);
    await settle();
    expect(grid.sortInfo).toEqual(before);
    expect(server.parameters.getWidgetParameter(1, "sort")).toBeUndefined();
  });

  it("offline, headers do nothing, and the arrow of a row opens the member's panel", async () => {
    const { server, grid } = openGrid();
    Object.assign(server.host, { isOffline: true });
    const opened: unknown[] = [];
    server.host.events.on("membertap", (_, focus) => opened.push(focus));
    grid.onHeaderTap("this_5", ANCHOR);
    await toggle(grid, "Garden");
    expect([server.requests, opened.length]).toEqual([[], 1]);
  });

  it('a swapped grid is sorted by the `dataIndex` of a row, or by "member" for its corner', async () => {
    const { server, grid } = openGrid({ grid: { isSwapped: true } });
    grid.onHeaderTap("member", ANCHOR);
    await settle();
    grid.onHeaderTap("this_5", ANCHOR, true);
    await settle();
    expect(server.requests.map(({ parameter }) => parameter.sort)).toEqual([
      { item1: "DESCENDING", item2: "member", item3: "field" },
      { item1: "DESCENDING", item2: "this_5", item3: "dataIndex" },
    ]);
  });

  it("each row is beside its header, even if the server leaves out rows without figures", () => {
    const { server, grid } = openGrid();
    const headerTrees = [
      { id: "sales", children: [{ id: "may" }, { id: "june" }] },
      { id: "stock" },
      { id: "total" },
    ];
    const row = (rowId: string) => ({ rowId, ghent: rowId });
    server.widget.merge({
      swapGrid: {
        columns: [{ dataIndex: "ghent" }],
        rows: { renderHeaders: true, headerTrees },
        records: [row("stock"), row("total"), row("june")],
        pinnedData: { columns: [{ dataIndex: "ghent" }], records: [row("may")] },
      },
    });
    server.widget.merge({ properties: { hideGridSecondaryTotals: true } });
    const { main, pinned } = grid.layout.rows;
    expect(main.map(({ ghent }) => ghent)).toEqual([undefined, "june", "stock"]);
    expect(pinned.map(({ ghent }) => ghent)).toEqual(["may", undefined, undefined]);
  });

  it("the server gets the `type` of a row's header, but not that of a column", async () => {
    const sorted = { dataIndex: "sales", sortable: true, type: "float" };
    const rows = { renderHeaders: true, headerTrees: [{ ...sorted, id: "sales" }] };
    for (const [swapGrid, item3] of [
      [{ columns: [sorted], records: [] }, "dataIndex"],
      [{ columns: [], rows, byName: "Store", records: [] }, "float"],
    ] as const) {
      const { server, grid } = openGrid();
      server.widget.merge({ swapGrid });
      grid.onHeaderTap("sales", ANCHOR, "rows" in swapGrid);
      await settle();
      expect(server.requests[0]?.parameter.sort).toMatchObject({ item2: "sales", item3 });
    }
  });

  it("the grid can't be sorted while something is selected in the dashboard", async () => {
    const { server, grid } = openGrid();
    Object.assign(server.host, { disabledActions: { drilling: true } });
    grid.onHeaderTap("this_5", ANCHOR);
    await settle();
    expect(server.requests).toEqual([]);
  });

  it("the server gets the `seriesId` of a column in a plain `grid`, if there is one", async () => {
    const { server, grid } = openGrid();
    const columns = [{ dataIndex: "sales", seriesId: "S-1" }, { dataIndex: "member" }];
    server.widget.merge({ swapGrid: null, grid: { columns, records: [] } });
    grid.onHeaderTap("sales", ANCHOR);
    await settle();
    grid.onHeaderTap("member", ANCHOR);
    await settle();
    const sorts = server.requests.map(({ parameter }) => parameter.sort);
    expect(sorts).toMatchObject([{ item2: "S-1" }, { item2: "member" }]);
  });

  it("a tap on a header with a menu is reported, and doesn't sort the grid", () => {
    const { server, grid } = openGrid();
    const { swapGrid } = server.widget;
    const columns = [{ dataIndex: "sales", text: "Sales", mobileMenuItems: [{ name: "sort" }] }];
    server.widget.swapGrid = { ...swapGrid, columns };
    const tapped: unknown[] = [];
    server.host.events.on("headertap", (_, column) => tapped.push(column.dataIndex));
    grid.onHeaderTap("sales", ANCHOR);
    expect(tapped).toEqual(["sales"]);
    expect(server.requests).toEqual([]);
  });

  it("a menu doesn't open if its only item can't be used", () => {
    const { server, grid } = openGrid();
    const columns = [{ dataIndex: "sales", text: "Sales", mobileMenuItems: [{ name: "sort" }] }];
    server.widget.swapGrid = { ...server.widget.swapGrid, columns };
    Object.assign(server.host, { disabledActions: { drilling: true } });
    const tapped: unknown[] = [];
    server.host.events.on("headertap", (_, column) => tapped.push(column.dataIndex));
    grid.onHeaderTap("sales", ANCHOR);
    expect(tapped).toEqual([]);
  });

  it.each([[[null, {}]], ["sort"], [[]]])("a tap sorts a column whose menu is %j", async (menu) => {
    const { server, grid } = openGrid();
    const columns = [{ dataIndex: "sales", text: "Sales", mobileMenuItems: menu }];
    server.widget.swapGrid = { ...server.widget.swapGrid, columns };
    grid.onHeaderTap("sales", ANCHOR);
    await settle();
    expect(server.requests).toHaveLength(1);
  });

  it("a group of columns can't be sorted, because it has no values", async () => {
    const { server, grid } = openGrid();
    const headerTrees = [{ id: "year", children: [{ id: "sales" }] }];
    const headerMap = { year: { dataIndex: "year", text: "2026" }, sales: { dataIndex: "sales" } };
    server.widget.merge({ swapGrid: { columns: { headerTrees, headerMap }, records: [] } });
    expect([grid.getNextSortDirection("year"), grid.getNextSortDirection("sales")]).toEqual([
      undefined,
      "DESC",
    ]);
    grid.onHeaderTap("year", ANCHOR);
    await settle();
    expect(server.requests).toEqual([]);
  });

  it("a column of a swapped grid is not confused with a row that has the same id", () => {
    const { server, grid } = openGrid({ grid: { isSwapped: true } });
    const total = { id: "total", dataIndex: "total" };
    const columns = [{ ...total, text: "All stores", headerType: "measureField" }];
    const headerTrees = [{ ...total, text: "Sum", sortable: true }];
    const rows = { renderHeaders: true, headerTrees };
    server.widget.swapGrid = { ...server.widget.swapGrid, columns, rows };
    expect([grid.getNextSortDirection("total"), grid.getNextSortDirection("total", true)]).toEqual([
      undefined,
      "DESC",
    ]);
  });

  it("a row can be sorted by if only its menu says so", () => {
    const { server, grid } = openGrid({ grid: { isSwapped: true } });
    const headerTrees = [
      { id: "plain", sortable: false, mobileMenuItems: [{ name: "last" }] },
      { id: "sorted", sortable: false, mobileMenuItems: [{ name: "sort" }] },
    ];
    const columns = [{ dataIndex: "sales", headerType: "measureField" }];
    const rows = { renderHeaders: true, headerTrees };
    server.widget.swapGrid = { ...server.widget.swapGrid, columns, rows };
    expect([
      grid.getNextSortDirection("plain", true),
      grid.getNextSortDirection("sorted", true),
    ]).toEqual([undefined, "DESC"]);
  });
});

describe("expanding rows", () => {
  it("loads only the new rows, and adds a column for their names", async () => {
    const { server, grid } = openGrid();
    await toggle(grid, "Garden");
    await toggle(grid, "Plants & Pots");
    expect(server.requests.map(({ parameter }) => parameter.expandedHostCodes)).toEqual([
      [rowOf(grid, "Garden").path],
      [rowOf(grid, "Plants & Pots").path],
    ]);
    expect(server.parameters.getWidgetParameter(1, "expandedHostCodes")).toHaveLength(2);
    expect(columnsOf(grid)).toEqual(["member", "member_2", "member_3", "this_1", "this_5"]);
    const rows = grid.rows.main;
    const position = rows.indexOf(rowOf(grid, "Plants & Pots"));
    expect(rows[position + 1]).toMatchObject({
      member: "Garden",
      member_2: "Plants & Pots",
      member_3: expect.any(String),
      groupBy: 3,
    });
  });

  it("collapsing removes the rows and their column without a request", async () => {
    const { server, grid } = openGrid();
    const before = grid.rows.main.map(({ hostcode }) => hostcode);
    await toggle(grid, "Garden");
    await toggle(grid, "Plants & Pots");
    await toggle(grid, "Garden");
    expect(server.requests).toHaveLength(2);
    expect(grid.rows.main.map(({ hostcode }) => hostcode)).toEqual(before);
    expect(columnsOf(grid)).toEqual(["member", "this_1", "this_5"]);
    expect(server.parameters.getWidgetParameter(1, "expandedHostCodes")).toEqual([]);
  });

  it("a column of names stays as long as other rows need it", async () => {
    const { grid } = openGrid();
    await toggle(grid, "Garden");
    await toggle(grid, "Kitchen");
    await toggle(grid, "Garden");
    expect(columnsOf(grid)).toContain("member_2");
  });

  it("the browser's history stores which rows are expanded", async () => {
    const { server, grid } = openGrid();
    await toggle(grid, "Garden");
    const { path } = rowOf(grid, "Garden");
    expect(server.parametersInHistory).toMatchObject([{ expandedHostCodes: [path] }]);
    await toggle(grid, "Garden");
    expect(server.parametersInHistory).toMatchObject([{ expandedHostCodes: [] }]);
  });

  it.each([
    ["a failure", "isUnreachable"],
    ["an answer without rows", "sendsNoData"],
  ] as const)("a second tap expands the row after %s", async (_, fault) => {
    const { server, grid } = openGrid();
    server[fault] = true;
    await toggle(grid, "Garden");
    server[fault] = false;
    await toggle(grid, "Garden");
    expect(server.requests[1]?.parameter).toEqual(server.requests[0]?.parameter);
    expect(rowOf(grid, "Garden").isExpanded).toBe(true);
  });

  it("a row that the server has collapsed can be expanded again", async () => {
    const { server, grid } = openGrid();
    const swapGrid = { ...server.widget.swapGrid };
    await toggle(grid, "Garden");
    server.widget.merge({ swapGrid });
    expect(rowOf(grid, "Garden").isExpanded).toBeFalsy();
    await toggle(grid, "Garden");
    expect(rowOf(grid, "Garden").isExpanded).toBe(true);
  });

  it("two taps on the arrow send one request", async () => {
    const { server, grid } = openGrid();
    const row = rowOf(grid, "Garden");
    grid.onRowTap(row, ANCHOR, "plus");
    grid.onRowTap(row, ANCHOR, "plus");
    await settle();
    expect(server.requests).toHaveLength(1);
  });

  it("the rows below a pinned member are pinned, too", async () => {
    const { grid } = openGrid({ grid: { pinned: ["D-02"] } });
    const [pinned] = grid.rows.pinned;
    await toggle(grid, String(pinned?.member));
    expect(grid.rows.pinned.length).toBeGreaterThan(1);
    expect(grid.rows.main.every(({ groupBy }) => groupBy !== 2)).toBe(true);
  });

  it("rows stay expanded when the server sends the whole grid again", async () => {
    const { grid } = openGrid();
    await toggle(grid, "Garden");
    const children = grid.rows.main.filter(({ groupBy }) => groupBy === 2).length;
    grid.onHeaderTap("this_5", ANCHOR);
    await settle();
    expect(grid.rows.main.filter(({ groupBy }) => groupBy === 2)).toHaveLength(children);
    expect(columnsOf(grid)).toEqual(["member", "member_2", "this_1", "this_5"]);
  });

  it("with `rowStateTracking`, the server gets all actions of the current group-by", async () => {
    const flags = { rowStateTracking: true, usesMemberList: true };
    const { server, grid } = openGrid({}, flags);
    await toggle(grid, "Garden");
    await toggle(grid, "Garden");
    const [actions] = Object.values(
      server.parameters.getWidgetParameter(1, "rowStateActions") ?? {},
    );
    expect(actions).toMatchObject([{ action: "expand" }, { action: "collapse" }]);
    expect(server.requests[0]?.parameter.expandedMembers).toHaveLength(1);
  });
});

describe("loading more rows", () => {
  const customers = { by: ["customer"] } satisfies Partial<DataWidget>;

  it.each([{ rowType: "more" }, { headerId: "more" }])(
    'offline, a tap on "more..." does nothing in a row with %j',
    (mark) => {
      const { server, grid } = openGrid();
      server.widget.merge({
        swapGrid: { columns: [{ dataIndex: "member" }], records: [{ member: "more...", ...mark }] },
      });
      Object.assign(server.host, { isOffline: true });
      const opened: unknown[] = [];
      server.host.events.on("membertap", (_, focus) => opened.push(focus));
      grid.onRowTap(rowOf(grid, "more..."), ANCHOR);
      expect([server.requests, opened]).toEqual([[], []]);
    },
  );

  it("a tap loads 50 more, and keeps the selection", async () => {
    const flags = { drillIntoSelected: true };
    const { server, grid } = openGrid({ ...customers, grid: { pageSize: 100 } }, flags);
    const chosen = grid.rows.main[7];
    const more = grid.rows.main.find(({ rowType }) => rowType === "more");
    if (!chosen || !more) throw new Error("The page is not full.");
    server.widget.context = { ...server.widget.context, isDrillDownAllowed: true };
    grid.onRowLongPress({ ...chosen, leaf: false });
    grid.onRowTap(more, ANCHOR);
    await settle();
    expect(server.requests[0]?.parameter.gridPageSize).toBe(150);
    expect(grid.rows.main.filter(({ hostcode }) => hostcode)).toHaveLength(150);
    expect(grid.getSelectedRows().map(({ hostcode }) => hostcode)).toEqual([chosen.hostcode]);
  });

  it("the server may send the page size as text", async () => {
    const { server, grid } = openGrid();
    const more = { member: "more...", rowType: "more", headerId: null };
    server.widget.merge({
      properties: { ...server.widget.properties, gridPaging: { pageSize: "100" } },
      swapGrid: { columns: [{ dataIndex: "member", text: null }], records: [more] },
    });
    grid.onRowTap(rowOf(grid, "more..."), ANCHOR);
    await settle();
    expect(server.requests[0]?.parameter.gridPageSize).toBe(150);
  });

  it("after a search for a member far down the list, more rows are added below the member", async () => {
    const { server, grid } = openGrid(customers);
    const countMembers = () => grid.rows.main.filter(({ hostcode }) => hostcode).length;
    server.parameters.updateWidgetParameter(1, "goToHostcode", "C-0700");
    await server.host.update(server.widget);
    const before = countMembers();
    expect(before).toBeGreaterThan(100);
    server.parameters.updateWidgetParameter(1, "goToHostcode", undefined);
    await grid.loadMoreRows();
    expect(countMembers()).toBe(before + 50);
  });

  it("each tap loads more, even if the server always sends the size of the first page", async () => {
    const { server, grid } = openGrid(customers);
    const { properties } = server.widget;
    for (let tap = 0; tap < 2; tap++) {
      await grid.loadMoreRows();
      server.widget.merge({ properties });
    }
    expect(server.requests.map(({ parameter }) => parameter.gridPageSize)).toEqual([100, 150]);
  });

  it("after a failure, the next answer contains the additional rows", async () => {
    const { server, grid } = openGrid(customers);
    server.isUnreachable = true;
    await grid.loadMoreRows();
    await grid.loadMoreRows();
    server.isUnreachable = false;
    grid.onHeaderTap("this_5", ANCHOR);
    await settle();
    expect(server.requests.map(({ parameter }) => parameter.gridPageSize)).toEqual([100, 100, 100]);
    expect(grid.rows.main.filter(({ hostcode }) => hostcode)).toHaveLength(100);
  });
});

describe("loading more rows below an expanded member", () => {
  const childrenOf = (grid: GridContent, name: string) =>
    grid.rows.main.filter(({ groupBy, member }) => groupBy === 2 && member === name);

  async function openDepartment() {
    const opened = openGrid({ grid: { maxChildren: 2 } });
    opened.server.host.events.on("membertap", () => expect.unreachable());
    await toggle(opened.grid, "Garden");
    const more = opened.grid.rows.main.find(({ rowType }) => rowType === "expandedMore");
    if (!more) throw new Error("All rows are there.");
    return { ...opened, more };
  }

  it("loads only the missing rows, and adds them after the existing ones", async () => {
    const { server, grid, more } = await openDepartment();
    const [first, second] = childrenOf(grid, "Garden");
    await toggle(grid, String(second?.member_2));
    grid.onRowTap(more, ANCHOR);
    await settle();
    expect(server.requests.at(-1)).toMatchObject({
      fields: { isExpansion: true },
      parameter: { expandedHostCodes: [rowOf(grid, "Garden").path], gridPageSize: 52 },
    });
    const all = openGrid();
    await toggle(all.grid, "Garden");
    const names = (rows: readonly GridRow[]) => rows.map(({ member_2 }) => member_2);
    expect(names(childrenOf(grid, "Garden"))).toEqual(names(childrenOf(all.grid, "Garden")));
    expect(childrenOf(grid, "Garden")[0]).toBe(first);
    // The row that was expanded before stays expanded, and keeps its own "more..." row.
    expect(rowOf(grid, String(second?.member_2)).isExpanded).toBe(true);
    const asking = grid.rows.main.filter(({ rowType }) => rowType === "expandedMore");
    expect(asking.map(({ member_3 }) => member_3)).toEqual(["more..."]);
  });

  it("can be repeated after a failure, but is not possible offline", async () => {
    const { server, grid, more } = await openDepartment();
    server.isUnreachable = true;
    grid.onRowTap(more, ANCHOR);
    await settle();
    expect(grid.rows.main).toContain(more);
    Object.assign(server.host, { isOffline: true });
    const rest = grid.rows.main.find(({ rowType }) => rowType === "rest");
    if (rest) grid.onRowTap(rest, ANCHOR);
    expect([rest?.member_2, server.requests.length]).toEqual(["more...", 2]);
  });
});

describe("the column of names", () => {
  /** Returns the width of the names as `locked` if they stay at the edge, and otherwise as `scrolling`. */
  function lock(width: number, lockColumn: "auto" | "on" | "off" = "auto") {
    const { server, grid } = openGrid();
    const member = "x".repeat(46);
    const records = [{ member, groupBy: 1, leaf: false }];
    server.widget.swapGrid = {
      columns: [{ dataIndex: "member" }, { dataIndex: "sales" }],
      records,
    };
    server.host.user.lockColumn = lockColumn;
    grid.resize({ width, height: 600 });
    const { locked, main } = grid.layout;
    return { locked: locked?.width, scrolling: locked ? undefined : main.columns[0]?.width };
  }

  it("stays at the edge if there is enough room for figures, or if the user wants it", () => {
    const widths = [lock(600), lock(500), lock(600, "off")].map(({ locked }) => locked);
    expect(widths).toEqual([306, undefined, undefined]);
    // Long names are shortened, so that they don't cover the figures.
    expect(lock(500, "on").locked).toBe(300);
  });

  it("leaves room for the first figure on a phone", () => {
    expect(lock(360).scrolling).toBe(285);
    expect(lock(160, "on").locked).toBe(85);
  });

  it("leaves room for figures with long headers", () => {
    const { server, grid } = openGrid();
    const text = "Sales of the whole group, adjusted for currency and calendar, without new stores";
    const columns = [{ dataIndex: "member" }, { dataIndex: "sales", text }];
    server.widget.swapGrid = { columns, records: [{ member: "Ghent", sales: "1,234" }] };
    grid.resize({ width: 360, height: 600 });
    expect(grid.layout.main.columns.map(({ width }) => width)).toEqual([180]);
    // Headers of usual length stay complete, even if they take more than half of the grid.
    grid.resize({ width: 180, height: 600 });
    expect(grid.layout.main.columns.at(-1)?.width).toBe(160);
    grid.resize({ width: 1400, height: 600 });
    expect(grid.layout.main.width).toBeGreaterThan(180);
  });

  it("scrolls with the figures while a row is expanded", async () => {
    const { server, grid } = openGrid();
    server.host.user.lockColumn = "on";
    await toggle(grid, "Garden");
    expect(grid.layout.locked).toBeUndefined();
    await toggle(grid, "Garden");
    expect(grid.layout.locked).toBeDefined();
  });
});

it("pinned rows take at most half of the height below the header", () => {
  const { server, grid } = openGrid();
  const records = Array.from({ length: 30 }, () => ({ member: "x" }));
  server.widget.swapGrid = { columns: [{ dataIndex: "member" }], records, pinnedData: { records } };
  grid.resize({ width: 390, height: 400 });
  expect(grid.layout).toMatchObject({ headerHeight: 40, pinnedExtent: 180 });
  server.widget.swapGrid = {
    ...server.widget.swapGrid,
    pinnedData: { records: records.slice(0, 3) },
  };
  expect(grid.layout.pinnedExtent).toBe(66);
});

it.each([
  ["the widget", { displayAnyGridSummaryRow: true }, {}],
  ["the server", {}, { alwaysShowGridTotalsAndAverages: true }],
])("shows hidden totals if %s requires all summaries, also in a swapped grid", (_, all, flags) => {
  const { server, grid } = openGrid();
  server.host.features.setFlags({ rowTotalsSeparate: true, ...flags }, undefined);
  const total = { rowId: "total" };
  const hidden = { hideGridTotals: true, hideGridSecondaryTotals: true };
  const shownWith = (properties: object, rows: object) => {
    server.widget.merge({ properties, swapGrid: { records: [], rowTotals: [total], rows } });
    return grid.layout.rows.main;
  };
  const swapped = { renderHeaders: true, headerTrees: [{ id: "total" }] };
  for (const rows of [{}, swapped]) expect(shownWith({ ...hidden, ...all }, rows)).toEqual([total]);
});

it("hides the totals of pinned members together with those of the others", () => {
  const { server, grid } = openGrid({ grid: { isSwapped: true } });
  const columns = { headerTrees: [{ id: "G-1" }, { id: "total" }], headerMap: {} };
  const rows = { renderHeaders: true, headerTrees: [] };
  server.widget.swapGrid = { columns, rows, records: [], pinnedData: { columns, records: [] } };
  const shown = () =>
    [grid.layout.pinnedColumns, grid.layout.main].map((band) => band?.columns.map(({ id }) => id));
  expect(shown()).toEqual([
    ["G-1", "total"],
    ["G-1", "total"],
  ]);
  server.widget.properties = { hideGridTotals: true };
  expect(shown()).toEqual([["G-1"], ["G-1"]]);
});

describe("a tap on a row", () => {
  it("reports its member, and all values below the names of their groups", async () => {
    const { server, grid } = openGrid({ isCompared: true, measures: ["sales"] });
    const tapped: TappedMember[] = [];
    server.host.events.on("membertap", (_, member) => tapped.push(member));
    await toggle(grid, "Garden");
    grid.onRowTap(rowOf(grid, "Plants & Pots"), ANCHOR);
    const { keyId, dimId } = company.dimensions.category;
    expect(tapped).toMatchObject([{ name: "Plants & Pots", keyId, dimId }]);
    expect(tapped[0]).toMatchObject({
      dataFields: [
        { fieldName: "Department", fieldValue: "Garden" },
        { groupName: expect.stringContaining("2026") },
        { fieldName: "Sales", columnId: "this_1" },
        { groupName: expect.stringContaining("2025") },
        { fieldName: "Sales", columnId: "last_1" },
        { groupName: "Change" },
        { fieldName: "Sales", columnId: "change_1" },
      ],
    });
  });

  it("reports the value of a column after a group separately from the group", () => {
    const { server, grid } = openGrid();
    const tapped: TappedMember[] = [];
    server.host.events.on("membertap", (_, member) => tapped.push(member));
    const may = { text: "May", columns: [{ dataIndex: "sales" }] };
    const row = { member: "Ghent", hostcode: "1", sales: "5", total: "99" };
    server.widget.merge({ swapGrid: { columns: [may, { dataIndex: "total" }], records: [row] } });
    grid.onRowTap(rowOf(grid, "Ghent"), ANCHOR);
    expect(tapped[0]?.dataFields).toMatchObject([
      { groupName: "May" },
      { fieldValue: "5" },
      { groupName: "" },
      { fieldValue: "99" },
    ]);
  });

  it("reports the path to its member, which drilling needs", async () => {
    const { server, grid } = openGrid();
    const tapped: TappedMember[] = [];
    server.host.events.on("membertap", (_, member) => tapped.push(member));
    const { department, category } = company.dimensions;
    server.widget.selectedBys = [
      { keyId: category.keyId, dimId: category.dimId, drillOrder: 2, collectionId: "C-1" },
      { keyId: department.keyId, dimId: department.dimId, drillOrder: 1 },
      { keyId: 99, drillOrder: 0 },
    ];
    await toggle(grid, "Garden");
    const rows = ["Plants & Pots", "Kitchen", "Average"].map((name) => rowOf(grid, name));
    for (const row of rows) grid.onRowTap(row, ANCHOR);
    const [child, top, average] = tapped;
    expect(child?.path).toEqual([
      {
        keyDim: { keyId: department.keyId, dimensionId: department.dimId, isExpanded: undefined },
        hostCodes: [rowOf(grid, "Garden").hostcode],
        memberDescription: "Garden",
      },
      {
        keyDim: expect.objectContaining({ keyId: category.keyId, collectionId: "C-1" }),
        hostCodes: [child?.hostCode],
        memberDescription: "Plants & Pots",
      },
    ]);
    expect(top).toMatchObject({ hostCode: rows[1]?.hostcode, path: [{}], row: { leaf: false } });
    expect(average).toMatchObject({ hostCode: undefined, row: { rowId: "average" } });
    expect(average).not.toHaveProperty("path");
  });

  it("reports the figures of the pinned members if the row is pinned", () => {
    const [garden] = company.dimensions.department.members;
    const pinned = [garden?.hostCode ?? ""];
    const { server, grid } = openGrid({ grid: { isSwapped: true, pinned } });
    const tapped: TappedMember[] = [];
    server.host.events.on("membertap", (_, member) => tapped.push(member));
    const [line] = grid.layout.rows.pinned;
    if (line) grid.onRowTap(line, ANCHOR);
    expect(tapped.map(({ dataFields }) => dataFields)).toMatchObject([
      [{ fieldName: garden?.name, fieldValue: line?.[pinned[0] ?? ""] }],
    ]);
  });

  it("does nothing if the row is a total", () => {
    const { server, grid } = openGrid();
    server.host.events.on("membertap", () => expect.unreachable());
    grid.onRowTap(rowOf(grid, "Total"), ANCHOR);
  });
});

describe("selecting rows", () => {
  const flags = { drillIntoSelected: true };

  it("starts with a long press, continues with taps, and ends when no row is selected", () => {
    const { server, grid } = openGrid({}, flags);
    const events: unknown[] = [];
    server.host.events.on("gridrowselected", (_, { member }, isSelected) =>
      events.push([member, isSelected]),
    );
    server.host.events.on("membertap", () => expect.unreachable());
    grid.onRowLongPress(rowOf(grid, "Garden"));
    grid.onRowTap(rowOf(grid, "Kitchen"), ANCHOR, "plus");
    grid.onRowTap(rowOf(grid, "Total"), ANCHOR);
    expect(grid.getSelectedRows()).toEqual([rowOf(grid, "Garden"), rowOf(grid, "Kitchen")]);
    grid.onRowTap(rowOf(grid, "Kitchen"), ANCHOR);
    grid.onRowTap(rowOf(grid, "Garden"), ANCHOR);
    expect(grid.selection.isMultiple).toBe(false);
    expect(events).toEqual([
      ["Garden", true],
      ["Kitchen", true],
      ["Kitchen", false],
      ["Garden", false],
    ]);
  });

  it("is not interrupted by loading more rows", async () => {
    const { grid } = openGrid({}, flags);
    grid.onRowLongPress(rowOf(grid, "Garden"));
    const modes = new Set<boolean>();
    const stop = autorun(() => modes.add(grid.selection.isMultiple));
    await grid.loadMoreRows();
    stop();
    expect([...modes, grid.getSelectedRows()]).toEqual([true, [rowOf(grid, "Garden")]]);
  });

  it("is not possible offline, or while something else is selected in the dashboard", () => {
    for (const state of [{ disabledActions: { drilling: true } }, { isOffline: true }]) {
      const { server, grid } = openGrid({}, flags);
      Object.assign(server.host, state);
      expect(grid.onRowLongPress(rowOf(grid, "Garden"))).toBe(false);
    }
  });

  it("finds out whether all selected rows are below the same member", async () => {
    const { server, grid } = openGrid({}, flags);
    await toggle(grid, "Garden");
    const [first, second] = grid.rows.main.filter(({ groupBy }) => groupBy === 2);
    if (!first || !second) throw new Error("There are no rows below.");
    grid.onRowLongPress(first);
    grid.onRowTap(second, ANCHOR);
    expect(grid.haveSelectedRowsSameParent()).toBe(true);
    grid.onRowTap(rowOf(grid, "Kitchen"), ANCHOR);
    expect(grid.haveSelectedRowsSameParent()).toBe(false);
    const { department, category, product } = company.dimensions;
    expect(listDrillLevels(server.widget)).toEqual([
      { keyId: department.keyId, dimensionId: department.dimId },
      { keyId: category.keyId, dimensionId: category.dimId },
      { keyId: product.keyId },
    ]);
  });

  it("is not possible for rows that can't be drilled into", () => {
    const { grid } = openGrid({ by: ["department"] }, flags);
    expect(grid.onRowLongPress(rowOf(grid, "Garden"))).toBe(false);
    expect(grid.onRowLongPress(rowOf(grid, "Total"))).toBe(false);
  });
});

it("focuses the member that the server has found, even if rows above it are expanded", async () => {
  const { server, grid } = openGrid({}, { usesNoFocusMember: true, drillIntoSelected: true });
  await toggle(grid, "Furniture");
  const members = grid.rows.main.filter(({ groupBy }) => groupBy === 1);
  await grid.loadMoreRows();
  expect(grid.getSelectedRows()).toEqual([]);
  server.parameters.updateWidgetParameter(1, "goToHostcode", members[2]?.hostcode);
  await server.host.update(server.widget);
  expect(grid.focusedRow?.member).toBe(members[2]?.member);
  expect(grid.getSelectedRows()).toEqual([grid.focusedRow]);
  const reported: unknown[] = [];
  server.host.events.on("gridrowselected", (_, row, isSelected) =>
    reported.push([row, isSelected]),
  );
  // The view calls this each time the grid is shown, but the row must be reported only once.
  grid.fireFocusedRowEvent();
  grid.fireFocusedRowEvent();
  expect(reported).toEqual([[grid.focusedRow, true]]);
  // The user has not selected the focused row, so a long press on another row doesn't include it.
  const { focusedRow } = grid;
  grid.onRowLongPress(rowOf(grid, "Garden"));
  expect(grid.getSelectedRows()).toEqual([rowOf(grid, "Garden")]);
  grid.selection.clear();
  if (focusedRow) grid.onRowLongPress(focusedRow);
  expect(grid.getSelectedRows()).toEqual([focusedRow]);
});

it("in a swapped grid, focuses the column of a member, and pins the columns of others", async () => {
  const { server, grid } = openGrid({ grid: { isSwapped: true } }, { usesNoFocusMember: true });
  const [, , third = "", fourth = ""] = columnsOf(grid);
  server.parameters.updateWidgetParameter(1, "goToHostcode", fourth);
  await server.host.update(server.widget);
  expect(grid.focusedColumn).toBe(fourth);
  const { keyId, dimId } = company.dimensions.department;
  const pinned = { [`${keyId} ${dimId}`]: [third] };
  server.parameters.updateWidgetParameter(1, "searchedMembersByKeyDimension", pinned);
  await server.host.update(server.widget);
  const { pinnedColumns } = grid.layout;
  expect(pinnedColumns?.columns.map(({ dataIndex }) => dataIndex)).toEqual([third]);
  expect(grid.focusedColumn).toBe(fourth);
});

it.each([3, 1000])(
  "focuses a column of a grid with %i rows, whether or not the names stay at the edge",
  (count) => {
    const { server, grid } = openGrid();
    const records = Array.from({ length: count }, (_, index) => ({ member: `Store ${index}` }));
    const columns = ["member", "jan", "feb", "mar"].map((dataIndex) => ({ dataIndex }));
    const properties = { columnsGroupedBy: "dateTime", rowsGroupedBy: "default" };
    server.widget.merge({ properties, swapGrid: { columns, records, paging: { foundIndex: 2 } } });
    for (const lockColumn of ["on", "off"] as const) {
      server.host.user.lockColumn = lockColumn;
      expect(grid.focusedColumn).toBe("feb");
    }
  },
);

it('a row of a swapped grid is not a total only because its id starts with "total"', () => {
  const { grid } = openGrid({ grid: { isSwapped: true } });
  const rows = ["averageprice", "totalvisits", "total"].map((rowId) => ({ rowId }));
  expect(rows.map(grid.isSummary)).toEqual([false, false, true]);
  const regular = openGrid().grid;
  expect(regular.rows.main.filter(regular.isSummary)).toHaveLength(2);
});
