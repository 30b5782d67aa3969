import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import type { FilterUpdateProxy } from "../dynamic-filters/FilterHost.ts";
import type { FilterItem } from "../dynamic-filters/filterItems.ts";
import { openGrid } from "../host/viewerFixture.ts";
import { applyAnonymousFilter } from "./anonymousFilters.ts";
import { canClearFilterItem, canRemoveFilterItem } from "./permissions.ts";
import { RecipientFilters } from "./RecipientFilters.ts";

afterEach(() => vi.unstubAllGlobals());

const north = { collectionSubType: "anonymous", keyId: 1, dimId: 1, name: "North", members: [{}] };
const south = { ...north, name: "South" };

/** A page without any filters. */
const describePage = () => ({
  sid: "",
  requestUrl: "",
  instanceId: "",
  filterItems: [],
  setFilterItems: () => undefined,
});

function open(items: readonly FilterItem[], filterItemsCallback = vi.fn()) {
  const opened: Record<string, unknown>[] = [];
  const addDialog = (configuration: Record<string, unknown>) => opened.push(configuration);
  const hostContainer = { addDialog, getEl: () => undefined, onCalloutCancel: vi.fn() } as never;
  const getMainPanel = () => ({ addDialog, getViewModel: () => ({ get: () => false }) });
  vi.stubGlobal("References", { getMainPanel, getDashboardRecord: () => ({ get: () => ({}) }) });
  const filters = new RecipientFilters({
    hostContainer,
    filterItemsCallback,
    initialFilterItemsArray: items,
    widgetId: 4,
    dashboardId: "7",
  });
  return { filters, opened, filterItemsCallback, close: filters.exchange.open() };
}

test("clearing or removing a filter changes neither the other one for its dimension nor the page's list", async () => {
  const initialFilters = [north, south];
  const before = structuredClone(initialFilters);
  const { filters, filterItemsCallback } = open(initialFilters);
  filters.clearMembers(south);
  const [, cleared] = filters.items;
  expect(cleared).toMatchObject({ name: "South", members: [], isExclude: false });
  if (cleared) filters.remove(cleared);
  expect(filters.items).toEqual([north]);
  expect(initialFilters).toEqual(before);
  expect(filterItemsCallback).not.toHaveBeenCalled();
  await filters.apply();
  expect(filterItemsCallback).toHaveBeenCalledExactlyOnceWith([north]);
});

test("filters for the same dimension are sorted by the names that the user sees", () => {
  const strong = { collectionSubType: "savedCollection", collection: { name: "Strong" }, name: "" };
  const { filters } = open([strong, south, north]);
  expect(filters.sortedItems).toEqual([north, south, strong]);
});

test("a filter that the user changes in a dialog of the page replaces the previous one", () => {
  const saved = { collectionSubType: "savedCollection", collection: { id: 3 }, name: "Ports" };
  const unsaved = { collectionSubType: "dynamicFilter", filterTreeFilter: { filterId: "" } };
  const { filters, opened } = open([north, south, saved, unsaved]);
  void filters.openFilterDialog(south);
  const proxy = opened[0]?.filterUpdateProxy as FilterUpdateProxy;
  proxy.setFilters([{ ...south, name: "South Coast" }]);
  proxy.setFilters([{ ...north }, { ...south, name: "Coast" }, saved, unsaved]);
  filters.openCollectionsDialog();
  const load = opened[1]?.setIncludeInDynamicFilters as FilterUpdateProxy["setFilters"];
  load([
    { ...saved, selected: false },
    { ...unsaved, filterTreeFilter: { filterId: "" }, name: "Rules" },
  ]);
  expect(filters.items.map(({ name }) => name)).toEqual(["North", "Coast", undefined, "Rules"]);
});

test.each<[string, FilterItem, FilterItem]>([
  [
    "collections in two categories",
    { collection: { id: 3, categoryId: 1 }, keyId: 1 },
    { collection: { id: "3", categoryId: -1 }, keyId: 1 },
  ],
  [
    "collections of two dimensions",
    { collection: { id: 3, categoryId: 1 }, keyId: 1, dimId: 1 },
    { collection: { id: 3, categoryId: 1 }, keyId: 1, dimId: 2 },
  ],
  [
    "dynamic filters in two categories",
    { filterTreeFilter: { filterId: 3, categoryId: 1 } },
    { filterTreeFilter: { filterId: 3, categoryId: 2 } },
  ],
])("%s with the same id are different filters", (_, before, added) => {
  const { filters, opened } = open([before]);
  filters.openCollectionsDialog();
  const load = opened[0]?.setIncludeInDynamicFilters as FilterUpdateProxy["setFilters"];
  load([{ ...added, selected: true }]);
  expect(filters.items).toMatchObject([before, added]);
  load([{ ...added, selected: false }]);
  expect(filters.items).toEqual([before]);
});

test("a saved dynamic filter opens with the server's rules, unless the user has closed the dialog", async () => {
  const { server } = await openGrid("Grids", "Stores (Regular)", DATA_SET.strict);
  const rules = (filterId: number) => ({ filterTreeFilter: { filterId, categoryId: 1 } });
  const { filters, opened, close } = open([]);
  await filters.openFilterDialog(rules(1));
  expect(opened).toMatchObject([
    {
      type: "dynamicfilterbuilderdialog",
      widgetId: 4,
      dashboardId: "7",
      existingDynamicFilter: { filterId: "1", criteria: { nodeType: "or" } },
    },
  ]);
  await filters.openFilterDialog(rules(99));
  expect(filters.exchange.message).toBe("This filter no longer exists.");
  server.delay("viewer/api/filters/get/dynamic", 20);
  const late = filters.openFilterDialog(rules(2));
  close();
  await late;
  expect(opened).toHaveLength(1);
});

test("a dynamic filter that was never saved opens with its own rules", async () => {
  const { filters, opened } = open([]);
  const criteriaFormula = { nodeType: "Or", operands: [] };
  await filters.openFilterDialog({ dateSetupId: 5, filterTreeFilter: { criteriaFormula } });
  expect(opened[0]?.existingDynamicFilter).toMatchObject({
    dateSetupId: 5,
    criteria: criteriaFormula,
  });
});

test("filters with selected members are created, changed and applied together", async () => {
  const page = await openGrid("Grids", "Stores (Regular)", DATA_SET.strict);
  const ireland = { members: [{ value: "R-1" }], memberHostCodes: ["R-1"] };
  let filterItems: readonly FilterItem[] = [{ keyId: 1, dimId: 1, ...ireland }];
  const inject = () => ({
    sid: page.sid,
    requestUrl: "DataHandler.ashx",
    instanceId: "",
    filterItems,
    setFilterItems: (items: readonly FilterItem[]) => {
      filterItems = items;
    },
  });
  const choose = (appliedFilterItem: FilterItem, isExclude: boolean, ...codes: string[]) =>
    applyAnonymousFilter({
      appliedFilterItem,
      isExclude,
      inject,
      hooks: {},
      selectedHostCodes: codes.map((hostCode) => ({ hostCode })),
    });
  expect(await choose({ keyId: 1, dimId: 1 }, false, "R-2")).toBe(true);
  expect(await choose({ keyId: 1 }, true, "S-08")).toBe(true);
  expect(filterItems).toMatchObject([
    { collectionListDisplayText: "Region", members: [{ value: "R-2", name: "Benelux" }] },
    { collectionListDisplayText: "Store", isExclude: true },
  ]);
  page.server.fail("viewer/DataHandler.ashx", { status: 0 });
  expect(await choose({ keyId: 2 }, false, "P-1")).toBe(false);
  expect(filterItems).toHaveLength(2);

  const apply = async (items: readonly FilterItem[]) => {
    const address = `api/dashboards/${page.sid}/recipient-filters`;
    const headers = { "Content-Type": "application/json" };
    const body = JSON.stringify({ filterItems: items });
    const { widgets } = await (await fetch(address, { method: "POST", headers, body })).json();
    const { swapGrid } = widgets.find(({ id }: { id: number }) => id === page.widgetId);
    return swapGrid.records.map(({ member }: { member: string }) => member);
  };
  const [region] = filterItems;
  const cities = await apply([{ ...region }]);
  const others = await apply(filterItems);
  expect(cities).toHaveLength(5);
  expect(others).toHaveLength(4);
  expect(cities).toEqual(expect.arrayContaining(others));
  const ports = { collection: { id: 2 }, keyId: 1 };
  expect(await apply([{ ...region }, ports])).toEqual(["Rotterdam", "Antwerp"]);
});

test("the request for a changed filter contains only the new members, also in the list of all filters", async () => {
  const ask = vi.fn(async (_address: string, _question: { body: URLSearchParams }) =>
    Response.error(),
  );
  vi.stubGlobal("fetch", ask);
  const region = { keyId: 1, dimId: 1, memberHostCodes: ["R-1"] };
  const store = { keyId: 1, memberHostCodes: ["S-08"] };
  await applyAnonymousFilter({
    appliedFilterItem: region,
    appliedFilterItems: [region, store],
    selectedHostCodes: [{ hostCode: "R-2" }],
    isExclude: true,
    hooks: {},
    inject: describePage,
  });
  const body = ask.mock.calls[0]?.[1].body;
  const changed = { ...region, memberHostCodes: ["R-2"], isExclude: true };
  expect(JSON.parse(body?.get("filterItem") ?? "")).toEqual(changed);
  expect(JSON.parse(body?.get("filterItems") ?? "")).toEqual([changed, store]);
});

test("if the connection is lost during the answer, the page learns that no filter was created", async () => {
  const cut = new ReadableStream({
    start(answer) {
      answer.enqueue(new TextEncoder().encode('{"keyDim":'));
    },
    pull: () => Promise.reject(new TypeError("network error")),
  });
  vi.stubGlobal("fetch", async () => new Response(cut));
  const onFailureStart = vi.fn();
  const isMade = await applyAnonymousFilter({
    appliedFilterItem: { keyId: 1, dimId: 1 },
    selectedHostCodes: [{ hostCode: "R-2" }],
    isExclude: false,
    hooks: { onFailureStart },
    inject: describePage,
  });
  expect(isMade).toBe(false);
  expect(onFailureStart).toHaveBeenCalledOnce();
});

test("the rules of a filter apply to the dashboard's dates, even after these have changed", async () => {
  const { sid } = await openGrid("Grids", "Stores (Regular)", DATA_SET.strict);
  const send = async (path: string, fields: object) => {
    const headers = { "Content-Type": "application/json" };
    const request = { method: "POST", headers, body: JSON.stringify(fields) };
    const { widgets } = await (await fetch(`api/dashboards/${sid}/${path}`, request)).json();
    const { swapGrid } = widgets.find(({ title }: { title: string }) => title.startsWith("Stores"));
    return swapGrid.records.map(({ member }: { member: string }) => member);
  };
  const behindPlan = { filterItems: [{ filterTreeFilter: { filterId: 2 } }] };
  expect(await send("recipient-filters", behindPlan)).not.toContain("Rotterdam");
  const later = await send("filters", { date: "Last 13 weeks" });
  expect(later).toContain("Rotterdam");
  expect(await send("recipient-filters", behindPlan)).toEqual(later);

  const left = { nodeType: "variable", id: "{{<:Sales:><:1:><:this:><:this:>}}" };
  const right = { nodeType: "number", value: "2,500,000" };
  const criteria = { nodeType: "And", operands: [{ nodeType: "greaterThan", left, right }] };
  const large = { filterTreeFilter: { keyDimension: { keyId: 1 }, criteria } };
  expect(await send("recipient-filters", { filterItems: [large] })).toContain("Rotterdam");
  expect(await send("filters", { date: "Last 30 days" })).toEqual([]);
});

const hidden = {
  preferences: {
    overrideCollectionCategoryVisibility: true,
    collectionCategoryVisibility: { 2: true },
  },
};
const collection = { categoryId: 1 };

test.each([
  ["a filter with members can only be cleared", { ...north }, {}, "clear"],
  ["a filter without members can be removed", { ...north, members: [] }, {}, "remove"],
  ["a filter whose members are null can be removed", { ...north, members: null }, {}, "remove"],
  [
    "a filter that can't be edited can be removed with its members",
    { ...north, permissions: { remove: true } },
    {},
    "remove",
  ],
  [
    "a filter whose permissions are null can be removed",
    { members: [], permissions: { remove: null, edit: null } },
    {},
    "remove",
  ],
  [
    "a filter without the permission to remove it stays",
    { members: [], permissions: { remove: false, edit: true } },
    {},
    "",
  ],
  ["a collection can be removed", { collection }, {}, "remove"],
  ["a collection in a hidden category can't be removed", { collection }, hidden, ""],
  [
    "a collection in a visible category can be removed",
    { collection: { categoryId: 2 } },
    hidden,
    "remove",
  ],
  [
    "while the dashboard is being edited, a collection in a hidden category can be removed",
    { collection },
    { ...hidden, isEditing: true },
    "remove",
  ],
])("%s", (_, item, page: Record<string, unknown>, allowed) => {
  const record = { get: (name: string) => page[name] };
  vi.stubGlobal("References", {
    getDashboardRecord: () => record,
    getMainPanel: () => ({ getViewModel: () => record }),
  });
  const offers = [canClearFilterItem(item) && "clear", canRemoveFilterItem(item) && "remove"];
  expect(offers.filter(Boolean).join()).toBe(allowed);
});
