import { expect, it, test, vi } from "vitest";
import { makeCompany } from "../company/company.ts";
import { DATA_SET } from "../dataSets.ts";
import { SampleServer } from "../SampleServer.ts";
import type { DataWidget } from "../widgets/definition.ts";
import { openDashboard } from "./openDashboard.ts";
import { makeDashboards } from "./sampleDashboards.ts";
import { makeChartsDashboard } from "./samples/samples.ts";

const company = makeCompany();
const { days, history, dimensions } = company;
const { store, department } = dimensions;
const BENELUX = ["S-05", "S-06", "S-07", "S-08", "S-09"];

/** Adds up the daily figures directly, without the server's queries. */
function sumSales(
  stores: readonly string[],
  { lastDays, ofDepartment }: { lastDays: number; ofDepartment?: string },
): number {
  const length = days.last - days.first + 1;
  let sum = 0;
  store.members.forEach(({ hostCode }, place) => {
    if (!stores.includes(hostCode)) return;
    department.members.forEach((member, position) => {
      if (ofDepartment && member.hostCode !== ofDepartment) return;
      const end = (place * department.members.length + position + 1) * length;
      for (const sales of history.baseFigures.sales.subarray(end - lastDays, end)) sum += sales;
    });
  });
  return sum;
}

interface Point {
  readonly y?: number;
  readonly value?: number;
  readonly parent?: string;
}

interface Chart {
  readonly series: readonly { readonly name: string; readonly data: readonly Point[] }[];
}

function addUp({ type, chart }: { type: string; chart: Chart }): number {
  const points = chart.series
    .filter(({ name }) => !name.endsWith("last year"))
    .flatMap(({ data }) => data)
    .filter(({ parent }) => parent === undefined);
  // The last column of a waterfall is the sum of the others.
  const counted = type === "waterfall" ? points.slice(-1) : points;
  return counted.reduce((sum, { y, value }) => sum + (y ?? value ?? 0), 0);
}

type Fields = Readonly<Record<string, string>>;

/** Signs in to a new server and opens a dashboard. */
async function open(path: string, serverIndex: number = DATA_SET.standard) {
  const server = new SampleServer();
  let instanceId = "";
  const ask = async (fields: Fields) => {
    const request = new Request("http://shop.test/server/mobile.ashx", {
      method: "POST",
      headers: { instanceId },
      body: new URLSearchParams({ resource: "dashboard", ...fields }),
    });
    return (await server.answer(request)).json();
  };
  const login = { resource: "authentication", username: "demo", password: "demo" };
  ({ instanceId } = await ask({ ...login, serverIndex: String(serverIndex) }));
  const opened = await ask({ action: "open", path, lazyLoadWidgets: "true" });
  const { sid } = opened;
  return {
    opened,
    ask,
    apply: (fields: Fields) =>
      ask({ action: "update", subAction: "applyFilters", widgetIds: "[1]", sid, ...fields }),
    page: async (filterItem: object, more: object = {}, fields: Fields = {}) => {
      const params = { filteredRequested: true, filterItem, startIndex: 0, ...more };
      const filterRetrievalParams = JSON.stringify(params);
      return ask({ action: "getKeyDimMembers", sid, filterRetrievalParams, ...fields });
    },
  };
}

const write = (value: unknown) => encodeURIComponent(JSON.stringify(value));
const overview = "/Published/Sales+Overview";
const untidy = "/Published/Samples/Untidy+Answers";

it.each([
  [
    "members with their names",
    DATA_SET.standard,
    "workspaceFilters",
    (value: string) => ({ value, name: "?" }),
  ],
  ["only host codes", DATA_SET.older, "filterSelections", (value: string) => value],
] as const)("filters all widgets for clients that send %s", async (_, index, field, member) => {
  const { apply } = await open("/Published/Samples/Charts", index);
  const widgets = makeChartsDashboard().widgets.filter(
    (widget): widget is DataWidget =>
      "measures" in widget && widget.type !== "geoWidget" && widget.measures.join() === "sales",
  );
  const dimension = { "1 1": [member("R-2")], "1 -1": [member("S-08")] };
  const selections = { dimension, isExcluded: { "1 -1": true }, date: "Last 30 days" };
  const widgetIds = widgets.map(({ id }) => id);
  const expected = sumSales(
    BENELUX.filter((code) => code !== "S-08"),
    { lastDays: 30 },
  );
  const answer = await apply({ widgetIds: JSON.stringify(widgetIds), [field]: write(selections) });
  // Without `lazyLoadWidgets`, the server also sends widgets that were not requested.
  const requestedWidgets = answer.widgets.filter(({ id }: { id: number }) =>
    widgetIds.includes(id),
  );
  expect(requestedWidgets).toHaveLength(widgetIds.length);
  for (const widget of requestedWidgets) expect(addUp(widget) / expected).toBeCloseTo(1, 5);

  // What costs 1.00 in 2026 cost 1 / 1.025² two years before.
  const priced = await apply({
    widgetIds: JSON.stringify(widgetIds),
    [field]: write({ ...selections, equiv: "2024" }),
  });
  expect(addUp(priced.widgets[0]) / expected).toBeCloseTo(1 / 1.025 ** 2, 5);
});

test("the members of a large filter are not created until the user opens it", () => {
  const fresh = makeCompany();
  const members = vi.spyOn(fresh.dimensions.card, "members", "get");
  const found = makeDashboards(fresh).find(({ path }) => path === overview);
  if (!found) throw new Error("There is no overview.");
  for (const privateCollections of [true, false]) {
    openDashboard(fresh, found, { fields: {}, features: { privateCollections }, sid: "s1" });
  }
  expect(members).not.toHaveBeenCalled();
});

test("members are sent in pages, and the selected ones with the first page", async () => {
  const { page } = await open(overview);
  const card = { group: "workspace", keyId: 3, dimId: 2 };
  const workspaceFilters = write({ dimension: { "3 2": [{ value: "K-49999" }] } });
  const first = await page(card, { returnAllSelected: true }, { workspaceFilters });
  expect(first.selectedMembers.records).toMatchObject([{ hostcode: "K-49999" }]);
  expect(first.availableMembers.pagingInfo).toEqual({ pageSize: 1000, totalPages: 50 });
  const last = await page(card, { startIndex: 49_000 }, { workspaceFilters });
  expect(last).not.toHaveProperty("selectedMembers");
  expect(last.availableMembers.records).toHaveLength(1000);
  expect(last.availableMembers.records.at(-1)).toMatchObject({ hostcode: "K-50000" });
});

test("a filter offers only members with figures, unless the client requests all", async () => {
  const { page } = await open(overview);
  const segment = { group: "workspace", keyId: 3, dimId: 1 };
  const customer = { group: "workspace", keyId: 3, dimId: null };
  const workspaceFilters = write({ dimension: { "1 -1": ["S-08"] } });
  const read = async (item: object, more = {}) =>
    (await page(item, more, { workspaceFilters })).availableMembers;
  expect((await read(segment)).records).toHaveLength(5);
  // Each store has 200 customers, and Antwerp is the eighth store.
  const { records } = await read(customer);
  expect([records.length, records[0].hostcode]).toEqual([200, "C-1401"]);
  const all = await read(customer, { filteredRequested: false });
  expect(all.pagingInfo.totalPages).toBe(5);
});

test.each([
  [{ searchText: "AM", descFieldId: 1 }, ["Amsterdam", "Rotterdam", "Hamburg"]],
  [{ searchText: "am", descFieldId: 1, isBeginsWith: true }, ["Amsterdam"]],
  [{ searchText: "am", descFieldId: 1, isBeginsWith: true, isCaseSensitive: true }, []],
  [{ searchText: "s-08", descFieldId: 0 }, ["Antwerp"]],
])(
  "a search for %j finds the same members for old and new clients",
  async (searchParams, names) => {
    const read = (members: { name: string }[]) => members.map(({ name }) => name);
    const { page } = await open(overview);
    const item = { group: "workspace", keyId: 1, dimId: -1 };
    expect(read((await page(item, { searchParams })).availableMembers.records)).toEqual(names);

    const { ask, opened } = await open(overview, DATA_SET.older);
    const { searchText, descFieldId, ...options } = searchParams;
    const { options: found } = await ask({
      action: "listFilterMembers",
      sid: opened.sid,
      filterId: "2",
      memberSearchText: searchText,
      isHostCodeSearch: String(descFieldId === 0),
      ...Object.fromEntries(Object.entries(options).map(([name, value]) => [name, String(value)])),
    });
    expect(read(found)).toEqual(names);
  },
);

test('without `privateCollections`, lists of members start with "All" and end with "more..."', async () => {
  const { ask, opened } = await open(overview, DATA_SET.older);
  const filterSelections = write({ dimension: { "1 -1": ["S-08"] } });
  const list = async (pageSize: string) => {
    const fields = { action: "listFilterMembers", sid: opened.sid, filterId: "2", pageSize };
    return (await ask({ ...fields, filterSelections })).filters[0];
  };
  const short = await list("3");
  expect(short.selectedOptions).toEqual([{ name: "Antwerp", value: "S-08" }]);
  const names = short.options.map(({ name }: { name: string }) => name);
  expect(names).toEqual(["All (25)", "Dublin", "Cork", "Galway", "more..."]);
  expect((await list("25")).options).toHaveLength(26);
});

interface Item {
  readonly group: string;
  readonly identifier: string;
  readonly members: readonly { readonly value: string }[];
}

test("a widget and one of its date ranges can have separate filters", async () => {
  const { apply, page } = await open("/Published/Samples/Charts");
  const filter = async (...entries: object[]) => {
    const steps = entries.map((dimension) => ({ widgetFilters: { dimension }, dateSetupId: null }));
    const widgets = write([{ id: 7, downLevels: steps }]);
    const { widgets: loaded } = await apply({ widgetIds: "[7,17]", widgets });
    const chosen = loaded[0].filters
      .filter(({ group, members }: Item) => group !== "breadcrumb" && members.length > 0)
      .map(({ group, identifier }: Item) => `${group}: ${identifier}`);
    const offered = loaded[0].filters.filter(({ members }: Item) => members?.length === 0);
    return { widgets, chosen, offered, sums: loaded.map(addUp) };
  };
  const yearToDate = { lastDays: 354 };
  const all = store.members.map(({ hostCode }) => hostCode);
  const both = await filter({ "1 -1": [{ value: "S-08" }], "2 1 1": [{ value: "D-01" }] });
  expect(both.chosen).toEqual(["widget: 1 -1", "date: 2 1 1"]);
  const kitchen = sumSales(["S-08"], { ...yearToDate, ofDepartment: "D-01" });
  expect(both.sums[0] / kitchen).toBeCloseTo(1, 5);
  expect(both.sums[1] / sumSales(all, yearToDate)).toBeCloseTo(1, 5);

  const item = { widgetId: 7, group: "date", keyId: 2, dimId: 1 };
  const more = { widgetId: 7, returnAllSelected: true };
  const { selectedMembers } = await page(item, more, { widgets: both.widgets });
  expect(selectedMembers.records).toMatchObject([{ name: "Kitchen" }]);

  // Each entry contains all filters, so it replaces the earlier ones.
  const later = await filter({ "1 -1": ["S-05"] }, { "1 -1": [], "2 1 1": [] });
  expect(later.chosen).toEqual([]);
  expect(later.offered).toMatchObject([{ identifier: "1 -1" }, { identifier: "2 1 1" }]);
  expect(later.sums[0] / sumSales(all, yearToDate)).toBeCloseTo(1, 5);
});

test("a filter for one date range doesn't change the other columns, and can be removed", async () => {
  const { apply } = await open("/Published/Samples/Several+Dates");
  const load = async (dimension: object) => {
    const widgets = write([{ id: 1, downLevels: [{ widgetFilters: { dimension } }] }]);
    const { widgets: loaded } = await apply({ widgetIds: "[1]", widgets });
    const { filters, swapGrid, tooltip, tooltipData } = loaded[0];
    const texts = { columns: JSON.stringify(swapGrid), tooltip, summary: tooltipData.filters };
    return { total: swapGrid.rowTotals[0], filters, texts };
  };
  const all = await load({ "1 -1": [] });
  const kitchen = await load({ "2 1 2": ["D-01"] });
  expect(kitchen.total.this_1).toBe(all.total.this_1);
  expect(kitchen.total.last_1).toBe(all.total.last_1);
  expect(kitchen.total.dates2_1).not.toBe(all.total.dates2_1);
  expect(kitchen.total.dates3_1).toBe(all.total.dates3_1);
  const dates = "21 Nov 2026 - 20 Dec 2026";
  expect(kitchen.texts.columns).toContain(`${dates}, Kitchen`);
  expect(kitchen.texts.tooltip).toContain(`<p>${dates}, Kitchen vs.`);
  expect(kitchen.texts.summary).toMatchObject([
    { keyDim: { keyDescription: `Department (${dates})` }, filters: [{ exclude: false }] },
  ]);
  const { filters } = await load({});
  expect(filters.filter(({ group }: Item) => group !== "breadcrumb")).toEqual([]);
});

test("a linked widget names the widget that filters it", async () => {
  const { apply } = await open("/Published/Samples/Linked+Widgets");
  const focusPath = [{ keyDim: { keyId: 1, dimensionId: 1 }, hostCodes: ["R-2"] }];
  const widgets = write([{ id: 1, downLevels: [{ focusPath }] }]);
  const answer = await apply({ widgetIds: "[2]", widgets });
  expect(answer.widgets[0].filters[0]).toMatchObject({
    group: "widgetLinking",
    widgetLinkingSourceWidgetTitle: "Choose a Region or Store",
    members: [{ name: "Benelux" }],
  });
});

test("a removed filter stays removed, but clients can leave out filters that are not removable", async () => {
  const { apply } = await open(overview);
  const list = async (dimension: object) => {
    const { filterList } = await apply({ workspaceFilters: write({ dimension }) });
    return filterList.map(({ name }: { name: string }) => name);
  };
  const all = ["Region", "Store", "Department", "Customers", "Segment", "Card", "Dates", "Prices"];
  expect(await list({})).toEqual(all);
  expect(await list({ "3 1": [] })).toEqual(all);
  expect(await list({ "1 1": [] })).toEqual(all.filter((name) => name !== "Segment"));
});

test("a filter that excludes all members is refused, and changes nothing", async () => {
  const { apply } = await open(overview);
  const codes = dimensions.region.members.map(({ hostCode }) => hostCode);
  const exclude = (members: string[]) => ({
    workspaceFilters: write({ dimension: { "1 1": members }, isExcluded: { "1 1": true } }),
  });
  await apply(exclude(codes.slice(1)));
  const refused = await apply(exclude(codes));
  expect(refused).toEqual({
    sid: expect.any(String),
    errorMessage: expect.stringMatching("Region"),
  });
  // If the server had applied the refused filter, it would send all other widgets again.
  expect((await apply(exclude(codes.slice(1)))).widgets).toHaveLength(1);
});

test("the server stores the filters that the user has locked for all dashboards", async () => {
  const { apply, ask } = await open(overview);
  await apply({
    globalFilterSetDimensions: JSON.stringify({ "1 1": ['{"value":"R-2","name":"Benelux"}'] }),
    globalFilterExcludeMap: '{"1 1":true}',
    globalFilterSetDate: "Last year",
  });
  expect(await ask({ resource: "home", requestGlobalFilter: "true" })).toEqual({
    globalFilter: {
      dimensionSelections: { "1 1": [{ value: "R-2", name: "Benelux" }] },
      excludeMap: { "1 1": true },
      dateSelection: "Last year",
      equivSelection: "",
    },
    keyDimIdToGlobalFilterInfoMap: { "1 1": { keyDimName: "Region" } },
  });
});

test("an old server encodes host codes, leaves out names and repeats members", async () => {
  const { apply, page } = await open(untidy);
  const { filterList, equivFilter } = await apply({
    workspaceFilters: write({ dimension: { "2 2": ["G-🍬"] } }),
  });
  expect(filterList[0]).toMatchObject({
    name: "Product <em>Category</em>",
    members: [{ name: "Sweets & Gifts", value: "Ry3wn42s" }],
  });
  expect(equivFilter.value).toBe("Keine(s)");
  const customer = { group: "workspace", keyId: 3, dimId: -1 };
  const codes: string[] = [];
  for (const startIndex of [0, 1000, 2000, 3000, 4000]) {
    const { records } = (await page(customer, { startIndex })).availableMembers;
    expect(records[3].name).toBe(" ");
    for (const { hostcode, value } of records) codes.push(hostcode ?? value);
  }
  expect(codes).toHaveLength(5004);
  expect(new Set(codes).size).toBe(5000);
});
