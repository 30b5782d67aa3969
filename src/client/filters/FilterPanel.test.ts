import { expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { SampleServer } from "../../../sample-server/SampleServer.ts";
import { type JsonObject, toList } from "../../shared/core/json.ts";
import {
  chart,
  dashboard,
  openSample,
  startDashboards,
  waitForAnswers,
  widgetOf,
} from "../dashboard/dashboardFixture.ts";
import type { Member } from "../member-picker/MemberList.ts";
import { SaveCollection } from "./collections/saving/SaveCollection.ts";
import type { FilterEditor } from "./FilterEditor.ts";
import type { FilterContext } from "./FilterPanel.ts";
import { FilterPanel } from "./FilterPanel.ts";

const members = (...names: string[]) => names.map((name) => ({ name, value: `${name}-1` }));
const permissions = { edit: true, remove: true };
const own = { type: "filterWidget", group: "workspace", dimId: 1, permissions };
const region = { ...own, keyId: 1, name: "Region", members: members("North") };
const store = { ...own, keyId: 2, name: "<em>Store</em> of today", members: [] };
const dates = { type: "dateWidget", group: "workspace", name: "Dates" };
const dateFilter = { value: "Year", dateFilter: { dates: ["Month", "Year"] } };
const answered = { sid: "s1", widgets: [] };

const pick = (...names: string[]): Member[] =>
  names.map((name) => ({ name, hostCode: `${name}-1` }));

async function start(response = {}, options = {}, context: FilterContext = {}) {
  const started = await startDashboards(options);
  const list = { filterList: [region, store, dates], dateFilter };
  const current = await started.open(dashboard({ ...list, ...response }));
  started.server.forgetRequests();
  const openPanel = (of = context) => {
    current.interaction.openFilterPanel(of);
    const panel = current.interaction.findOpenCard(FilterPanel);
    if (!panel) throw new Error("The panel did not open.");
    const find = (name: string) => {
      const choice = panel.editors.find(({ title }) => title.includes(name));
      if (!choice) throw new Error(`There is no filter ${name}.`);
      return choice;
    };
    return { filters: panel, panel: panel.panel, find };
  };
  const sent = () =>
    started
      .updates()
      .map(({ workspaceFilters, filterSelections }) =>
        JSON.parse(decodeURIComponent(workspaceFilters ?? filterSelections ?? "")),
      );
  return { ...started, current, openPanel, sent };
}

function choose(choice: FilterEditor, ...names: string[]) {
  for (const member of pick(...names)) choice.picker.openOrToggleMember(member);
}

test.each(["standard", "strict"] as const)(
  "a long selection stays complete if the user changes it before all its members are loaded (%s server)",
  async (dataSet) => {
    const { dashboard, server } = await openSample("Store Manager's Day", {
      dataSet: DATA_SET[dataSet],
    });
    const openStores = () => {
      dashboard.interaction.openFilterPanel();
      const filters = dashboard.interaction.findOpenCard(FilterPanel);
      const stores = filters?.editors.find(({ title }) => title === "Store");
      if (!filters || !stores) throw new Error("There are no stores.");
      filters.openFilter(stores);
      return { panel: filters.panel, stores };
    };
    const first = openStores();
    await waitForAnswers();
    const { members } = first.stores.picker.list;
    const [early, listed, ...others] = members;
    if (!early || !listed) throw new Error("There are no members.");
    for (const member of [listed, ...others]) first.stores.picker.openOrToggleMember(member);
    await first.panel.applyAndClose();

    server.delay("dashboard/getKeyDimMembers", 20);
    const second = openStores();
    for (const member of [early, listed]) second.stores.picker.openOrToggleMember(member);
    await second.panel.applyAndClose();
    server.delay("dashboard/getKeyDimMembers", 0);
    const third = openStores();
    await waitForAnswers();
    const names = third.stores.picker.selection.members.map(({ name }) => name);
    expect(names.sort()).toEqual([early, ...others].map(({ name }) => name).sort());
    expect(names.length).toBeGreaterThan(20);
  },
);

test.each(["standard", "strict", "older"] as const)(
  "the search for members follows its settings, and members stay selected after it (%s server)",
  async (dataSet) => {
    const { dashboard } = await openSample("Sales Overview", { dataSet: DATA_SET[dataSet] });
    dashboard.interaction.openFilterPanel();
    const filters = dashboard.interaction.findOpenCard(FilterPanel);
    const stores = filters?.editors.find(({ title }) => title === "Store");
    if (!stores) throw new Error("There are no stores.");
    filters?.openFilter(stores);
    await waitForAnswers();
    const { header, list, selection, openOrToggleMember } = stores.picker;
    const search = async (text: string, settings = {}) => {
      header.setSearchSettings({ ...header.searchSettings, ...settings });
      if (!header.isFieldOpen) header.openOrSubmitSearch();
      header.searchText = text;
      header.openOrSubmitSearch();
      await waitForAnswers();
      return list.members.map(({ name }) => name);
    };
    expect(await search("BERL")).toEqual(["Berlin"]);
    for (const member of list.members) openOrToggleMember(member);
    expect(await search("BERL", { caseSensitive: true })).toEqual([]);
    expect(await search("B", { searchType: "start" })).toEqual(["Berlin", "Bremen", "Bordeaux"]);
    expect(await search("S-11", { viewBy: "1" })).toEqual(["Berlin"]);
    header.clearSearch();
    await waitForAnswers();
    expect(list.members.length).toBeGreaterThan(20);
    await filters?.panel.applyAndClose();
    expect(selection.members.map(({ name }) => name)).toEqual(["Berlin"]);
  },
);

test("filters are read-only in the preview of a layout", async () => {
  const { current, openPanel } = await start({ isAdvancedViewer: true });
  current.editor.state = "preview";
  const { filters, find } = openPanel();
  const { canClearSelection, isRemovable } = find("Region");
  expect([filters.tabs, filters.locks, canClearSelection, isRemovable]).toEqual([
    ["available"],
    undefined,
    false,
    false,
  ]);
});

test('"Apply" sends the selected members of all filters with their names in one request', async () => {
  const { prepare, openPanel, sent, updates, current } = await start();
  const { filters, panel, find } = openPanel();
  expect(panel.isChanged).toBe(false);
  filters.openFilter(find("Store"));
  choose(find("Store"), "Ghent", "Antwerp");
  panel.showPreviousPage();
  expect(find("Store").pillTexts).toEqual(["Antwerp", "Ghent"]);
  prepare("update", { ...answered, filterList: [{ ...region, displayText: "Region: North" }] });
  await panel.applyAndClose();
  expect(updates()).toHaveLength(1);
  expect(updates()[0]).toMatchObject({ subAction: "applyFilters" });
  expect(updates()[0]).not.toHaveProperty("widgetId");
  expect(sent()[0]).toEqual({
    dimension: { "1 1": members("North"), "2 1": members("Antwerp", "Ghent") },
    date: "Year",
    isExcluded: { "1 1": false, "2 1": false },
  });
  expect([panel.isOpen, current.filterSummary]).toEqual([false, "Region: North"]);
});

test("the summary below the title shows new members only when the new figures have arrived", async () => {
  const ofAll = { ...store, displayText: "Store:" };
  const { current, openPanel, prepare, server, updates } = await start({ filterList: [ofAll] });
  const { panel, find } = openPanel();
  choose(find("Store"), "Ghent");
  server.delay("dashboard/update", 100);
  const chosen = { ...store, members: members("Ghent"), displayText: "Store: Ghent" };
  prepare("update", { ...answered, filterList: [chosen] });
  const applying = panel.applyAndClose();
  await expect.poll(updates).toHaveLength(1);
  expect(current.filterSummary).toBe("");
  await applying;
  expect(current.filterSummary).toBe("Store: Ghent");
});

test('opening a filter deselects members that no longer exist, and "Apply" sends this change', async () => {
  const { prepare, openPanel, sent } = await start();
  const { filters, panel, find } = openPanel();
  prepare("getKeyDimMembers", { selectedMembers: { records: [] } });
  filters.openFilter(find("Region"));
  await waitForAnswers();
  panel.showPreviousPage();
  expect([find("Region").pillTexts, panel.isChanged]).toEqual([[], true]);
  prepare("update", answered);
  await panel.applyAndClose();
  expect(sent()[0].dimension["1 1"]).toEqual([]);
});

test('a tap beside the panel applies the changes, and "Cancel" discards them', async () => {
  const { prepare, openPanel, sent } = await start();
  const cancelled = openPanel();
  cancelled.find("Region").clearSelection();
  cancelled.find("Region").removeFromDashboard();
  expect(cancelled.filters.filterGroups[0]?.editors).toHaveLength(2);
  cancelled.panel.cancelPage();
  const { filters, panel, find } = openPanel();
  expect([panel.isChanged, filters.filterGroups[0]?.editors.length]).toEqual([false, 3]);
  expect(find("Region").pillTexts).toEqual(["North"]);
  filters.openFilter(find("Dates"));
  await waitForAnswers();
  expect(find("Dates").picker.list.members.map(({ name }) => name)).toEqual(["Month", "Year"]);
  find("Dates").picker.openOrToggleMember({ hostCode: "Month", name: "Month" });
  prepare("update", answered);
  await panel.dismiss();
  expect(sent().map(({ date }) => date)).toEqual(["Month"]);
  expect(panel.isOpen).toBe(false);
});

test("without the permission to clear a filter, the user can still select members and remove the filter", async () => {
  const { openPanel } = await start({
    filterList: [{ ...region, permissions: { edit: false, remove: true } }],
  });
  const { find } = openPanel();
  const { canClearSelection, canOpenMembersPage, hasRemoveButton, isRemovable } = find("Region");
  expect([canOpenMembersPage, canClearSelection, hasRemoveButton, isRemovable]).toEqual([
    true,
    false,
    false,
    true,
  ]);
  choose(find("Region"), "South");
  expect(find("Region").pillTexts).toEqual(["North", "South"]);
});

test("a date filter without a value doesn't show an empty name", async () => {
  const { openPanel } = await start({ dateFilter: { ...dateFilter, value: "" } });
  expect(openPanel().find("Dates").pillTexts).toBeUndefined();
});

test("the applied dates are listed as an option, even if the server no longer offers them", async () => {
  const { openPanel } = await start({ dateFilter: { ...dateFilter, value: "Own dates" } });
  const { filters, find, panel } = openPanel();
  filters.openFilter(find("Dates"));
  await waitForAnswers();
  const { list, openOrToggleMember } = find("Dates").picker;
  expect(list.members.map(({ name }) => name)).toEqual(["Own dates", "Month", "Year"]);
  for (const member of list.members.slice(0, 2).reverse()) openOrToggleMember(member);
  expect([find("Dates").pillTexts, panel.isChanged]).toEqual([["Own dates"], false]);
});

test('"Apply" also sends selected members that only the filter\'s own page has listed', async () => {
  const { prepare, openPanel, sent } = await start();
  const { filters, panel, find } = openPanel();
  const records = ["North", "West"].map((name) => ({ name, hostcode: `${name}-1` }));
  prepare("getKeyDimMembers", { selectedMembers: { records }, availableMembers: { records } });
  filters.openFilter(find("Region"));
  await waitForAnswers();
  expect(panel.isChanged).toBe(false);
  choose(find("Region"), "South");
  prepare("update", answered);
  await panel.applyAndClose();
  expect(sent()[0].dimension["1 1"]).toEqual(members("North", "South", "West"));
});

test("filters are read-only if the server can't identify them in requests", async () => {
  const server = new SampleServer();
  server.setFeatures({ globalFilterSets: false });
  const { openPanel } = await start({}, { server });
  const { filters, find } = openPanel();
  expect([filters.tabs, filters.canSaveFilterSet, filters.locations?.isReadOnly]).toEqual([
    ["available"],
    false,
    true,
  ]);
  choose(find("Region"), "South");
  expect([find("Region").pillTexts, find("Region").canClearSelection]).toEqual([["North"], false]);
});

test("after a refused change, the panel keeps the new selection, but other requests send the applied one", async () => {
  const { app, prepare, openPanel, sent, current } = await start();
  const { panel, find } = openPanel();
  find("Region").clearSelection();
  prepare("update", { errorMessage: "Too much" }, answered);
  await panel.applyAndClose();
  expect(app.messages.box?.message).toBe("Too much");
  expect([panel.isOpen, find("Region").pillTexts]).toEqual([true, []]);
  await current.update(undefined);
  expect(sent()[1].dimension["1 1"]).toEqual(members("North"));
});

test("a host code that looks like base64 is unchanged after the server has sent it back", async () => {
  const { prepare, openPanel, sent, current } = await start();
  const { panel, find } = openPanel();
  find("Store").picker.openOrToggleMember({ hostCode: "S045", name: "Ghent" });
  const chosen = [{ name: "Ghent", value: "S045" }];
  prepare("update", { ...answered, filterList: [region, { ...store, members: chosen }] }, answered);
  await panel.applyAndClose();
  await current.update(undefined);
  expect(sent().map(({ dimension }) => dimension["2 1"])).toEqual([chosen, chosen]);
});

test("applying a filter keeps a change of another filter that arrived while the panel was open", async () => {
  const { prepare, openPanel, sent, current } = await start();
  const { panel, find } = openPanel();
  choose(find("Store"), "Ghent");
  prepare("update", { ...answered, filterList: [{ ...region, members: members("South") }, store] });
  await current.update(undefined);
  prepare("update", answered);
  await panel.applyAndClose();
  expect(sent()[1].dimension).toEqual({ "1 1": members("South"), "2 1": members("Ghent") });
});

test("unlisted selected members are counted, and if they can't be loaded, nothing is sent", async () => {
  const filterList = [{ ...region, memberCount: 40 }];
  const { app, openPanel, server, updates } = await start({ filterList });
  const { panel, find } = openPanel();
  expect(find("Region").picker.selectedLabel).toContain("40");
  choose(find("Region"), "South");
  server.fail("dashboard/getKeyDimMembers", { status: 500, body: { errorMessage: "Not now" } });
  await panel.applyAndClose();
  expect([panel.isOpen, app.messages.box?.message]).toEqual([true, "Not now"]);
  expect(updates()).toEqual([]);
});

test("excluded members and the removal of a filter are applied together", async () => {
  const { prepare, openPanel, sent } = await start();
  const { panel, filters, find } = openPanel();
  expect(
    [find("Region"), find("Store")].map(({ canClearSelection, hasRemoveButton }) => [
      canClearSelection,
      hasRemoveButton,
    ]),
  ).toEqual([
    [true, false],
    [false, true],
  ]);
  // False instead of undefined means that the user can exclude the members.
  expect(find("Region").picker.isExcluded).toBe(false);
  find("Region").picker.setExcluded(true);
  expect([panel.isChanged, find("Region").isExcluded]).toEqual([true, true]);
  filters.openFilter(find("Store"));
  filters.removeOpenFilter(find("Store"));
  prepare("update", answered);
  await panel.applyAndClose();
  expect(sent()[0]).toMatchObject({ isExcluded: { "1 1": true } });
  expect(sent()[0].dimension).toEqual({ "1 1": members("North") });
});

test.each<[string, FilterContext, string[], object]>([
  ["a widget", {}, ["Own", "Followed"], { "5 1": members("x") }],
  ["a date setup", { dateSetupId: "d2" }, ["Second"], { "7 1": members("x") }],
])("changing a filter of %s sends all filters of the widget in one step", async (...given) => {
  const [, context, titles, changed] = given;
  const inWidget = { ...own, members: [] };
  const widget = chart(1, {
    filters: [
      { ...inWidget, keyId: 5, group: "widget", name: "Own" },
      { ...inWidget, keyId: 6, group: "widgetLinking", name: "Followed" },
      { ...inWidget, keyId: 7, group: "date", dateSetupId: "d2", name: "Second" },
      {
        ...inWidget,
        keyId: 8,
        group: "date",
        dateSetupId: "d1",
        name: "First",
        members: members("y"),
      },
    ],
  });
  const { prepare, openPanel, sent, updates, current } = await start({ widgets: [widget] });
  const [opened] = current.widgets;
  const { filters, panel } = openPanel({ ...context, ...(opened && { widget: opened }) });
  expect(filters.editors.map(({ title }) => title)).toEqual(titles);
  filters.editors[0]?.picker.openOrToggleMember({ hostCode: "x-1", name: "x" });
  prepare("update", answered);
  await panel.applyAndClose();
  const [entry] = JSON.parse(decodeURIComponent(updates()[0]?.widgets ?? ""));
  // The step replaces all filters of the widget, so it must contain the others, too.
  const dimension = { "5 1": [], "7 1": [], "8 1": members("y"), ...changed };
  expect(entry.downLevels[0].widgetFilters.dimension).toEqual(dimension);
  expect(entry.downLevels[0].dateSetupId).toBe(context.dateSetupId ?? null);
  expect(sent()[0].dimension["1 1"]).toEqual(members("North"));
  expect(updates()[0]).not.toHaveProperty("globalFilterSetDimensions");
});

test.each([
  ["few", "standard", 1],
  ["many", "strict", 20],
] as const)(
  "each date setup of a widget can have its own selection of %s members in the same filter",
  async (...given) => {
    const [, dataSet, count] = given;
    const { dashboard, server } = await openSample("Several Dates", { dataSet: DATA_SET[dataSet] });
    const widget = () => widgetOf(dashboard, 1);
    const choose = async (dateSetupId: string, title: string, first: number, end: number) => {
      dashboard.interaction.openFilterPanel({ widget: widget(), dateSetupId });
      const filters = dashboard.interaction.findOpenCard(FilterPanel);
      const choice = filters?.editors.find((each) => each.title === title);
      if (!filters || !choice) throw new Error(`There is no ${title}.`);
      filters.openFilter(choice);
      await waitForAnswers();
      for (const member of choice.picker.list.members.slice(first, end))
        choice.picker.openOrToggleMember(member);
      await filters.panel.applyAndClose();
    };
    await choose("1", "Store", 0, count);
    await choose("2", "Store", count - 1, count + 1);
    await choose("1", "Department", 0, 1);
    const chosen = toList<JsonObject>(widget().filters).filter(({ memberCount }) => memberCount);
    expect(chosen.map((each) => [each.dateSetupId, each.name, each.memberCount])).toEqual([
      ["1", "Store", count],
      ["2", "Store", 2],
      ["1", "Department", 1],
    ]);
    expect(server.refusals).toEqual([]);
  },
);

test("a filter for one date setup doesn't get the selected members of another date setup", async () => {
  const filters = ["Cork", "Ghent"].map((name) => ({
    ...own,
    group: "date",
    dateSetupId: name,
    identifier: name,
    keyId: 1,
    name: "Store",
    members: members(name),
    memberCount: 1,
  }));
  const started = await start({ widgets: [chart(1, { filters })] });
  const [widget] = started.current.widgets;
  const panel = started.openPanel({ dateSetupId: "Ghent", ...(widget && { widget }) });
  started.prepare("getKeyDimMembers", { selectedMembers: { records: members("Cork", "Ghent") } });
  panel.filters.openFilter(panel.find("Store"));
  await waitForAnswers();
  expect(panel.find("Store").pillTexts).toEqual(["Ghent"]);
});

test("removing a collection from one date setup keeps it in the others", async () => {
  const collection = { id: 45, categoryId: 7, keyDimension: { keyId: 1, dimId: 1 } };
  const ports = { ...own, type: "collection", group: "date", keyId: 1, name: "Ports", collection };
  const filters = ["d1", "d2"].map((dateSetupId) => ({
    ...ports,
    dateSetupId,
    identifier: `collection_1_1_45_${dateSetupId}`,
  }));
  const { current, openPanel, prepare, updates } = await start({
    widgets: [chart(1, { filters })],
  });
  const [widget] = current.widgets;
  const { find, panel } = openPanel({ dateSetupId: "d2", ...(widget && { widget }) });
  find("Ports").removeFromDashboard();
  prepare("update", answered);
  await panel.applyAndClose();
  const [entry] = JSON.parse(decodeURIComponent(updates()[0]?.widgets ?? ""));
  expect(entry.downLevels[0].widgetFilters.dimension).toEqual({ collection_1_1_45_d1: [] });
});

test.each<[string, (filters: FilterPanel) => unknown]>([
  ["a step of the widget", ({ panel }) => panel.applyAndClose()],
  ["a lock", ({ editors, locks }) => editors[0] && locks?.toggleLock(editors[0].filter)],
  [
    "a saved set",
    ({ savedSetsTab }) => {
      savedSetsTab.openNewSetCard({} as Element);
      savedSetsTab.newSetCard?.setTypedName("mine");
      return savedSetsTab.newSetCard?.save();
    },
  ],
])(
  "%s contains all selected members of a filter, even those that the server had not listed",
  async (keeper, keep) => {
    const inWidget = { ...own, group: "widget", keyId: 5, name: "Own" };
    const widget = chart(1, { filters: [{ ...region, group: "widget" }, inWidget] });
    const { current, openPanel, prepare, server } = await start({ widgets: [widget] });
    const [opened] = current.widgets;
    const { filters } = openPanel(keeper.includes("widget") && opened ? { widget: opened } : {});
    filters.editors[1]?.picker.openOrToggleMember({ hostCode: "x-1", name: "x" });
    const records = members("North", "South");
    prepare("getKeyDimMembers", { selectedMembers: { records } }, { selectedMembers: { records } });
    prepare("update", answered);
    await keep(filters);
    const [saveRequest] = server.requests.filter(({ operation }) => /save|update/.test(operation));
    const fields = decodeURIComponent(JSON.stringify(saveRequest?.fields)).replaceAll("\\", "");
    expect(fields).toMatch(/"1 1":\[[^\]]*North-1[^\]]*South-1/);
  },
);

test("a new collection contains all selected members, even if the filter's page has not loaded them", async () => {
  const { openPanel, prepare, server } = await start();
  const { filters, find, panel } = openPanel();
  const ids = { keyId: 1, dimId: 1 };
  const category = { ...ids, type: "category", categoryId: -1, text: "Private" };
  const children = [{ keyId: 1, children: [{ ...ids, children: [category] }] }];
  prepare("getKeyDimMembers", { selectedMembers: { records: members("North", "South") } });
  prepare("retrieveCollectionTree", { children });
  await filters.collections.openSavePageForFilter(find("Region"));
  if (!(panel.currentPage instanceof SaveCollection)) throw new Error("Nobody asks for a name.");
  panel.currentPage.setCollectionName("Mine");
  await panel.currentPage.save();
  const [saveRequest] = server.requestsFor("collections/addCollection");
  expect(JSON.parse(saveRequest?.fields.collectionParams ?? "").selections).toEqual([
    { description: "North", hostCode: "North-1" },
    { description: "South", hostCode: "South-1" },
  ]);
});

test("members load page by page, and a page that failed is requested again", async () => {
  const { prepare, openPanel, server } = await start();
  const { filters, find } = openPanel();
  choose(find("Region"), "South");
  const pageOf = (...names: string[]) => ({
    availableMembers: {
      records: names.map((name) => ({ name, hostcode: `${name}-1` })),
      pagingInfo: { pageSize: 2, totalPages: 3 },
    },
  });
  prepare("getKeyDimMembers", pageOf("a", " "));
  const { picker } = find("Store");
  filters.openFilter(find("Store"));
  await waitForAnswers();
  server.fail("dashboard/getKeyDimMembers", { status: 500 });
  await picker.loadMore();
  prepare("getKeyDimMembers", pageOf("c", "d"), pageOf("e"));
  await picker.loadMore();
  expect(picker.list.hasMore).toBe(true);
  await picker.loadMore();
  expect(picker.list.hasMore).toBe(false);
  expect(picker.list.members.map(({ name }) => name)).toEqual(["a", " -1", "c", "d", "e"]);
  const requestedFields = server
    .requestsFor("dashboard/getKeyDimMembers")
    .map(({ fields }) => fields);
  const starts = requestedFields.map(
    (fields) => JSON.parse(fields.filterRetrievalParams ?? "").startIndex,
  );
  expect(starts).toEqual([0, 2, 2, 4]);
  // The available stores depend on the selected region, even before it is applied.
  expect(decodeURIComponent(requestedFields[0]?.workspaceFilters ?? "")).toContain("South-1");
});

const oldRegion = {
  id: 1,
  type: "dimensionFilter",
  title: "Region",
  filterType: "selectMany",
  selectedOptions: [{ value: "N" }],
  selectedMembers: [{ hostCode: "N", name: "North" }],
  properties: { keyDim: { keyId: 1, dimensionId: 1 }, availableMembers: 6 },
};

test("filters that the server sends only as widgets can be changed and applied", async () => {
  const server = new SampleServer();
  server.changeDataSet(DATA_SET.older, { isStrict: true });
  const options = { dataSet: DATA_SET.older, server };
  const { dashboard: opened } = await openSample("Sales Overview", options);
  opened.interaction.openFilterPanel();
  const filters = opened.interaction.findOpenCard(FilterPanel);
  expect(filters?.editors.map(({ title }) => title).slice(0, 3)).toEqual([
    "Region",
    "Store",
    "Department",
  ]);
  filters?.editors[0]?.picker.openOrToggleMember({ name: "France", hostCode: "R-5" });
  await filters?.panel.applyAndClose();
  expect([opened.filterSummary, server.refusals]).toEqual(["France", []]);
});

test("for older servers, the list has a row for all members, and requests contain only host codes", async () => {
  const { current, prepare, openPanel, sent, server } = await start(
    { filters: [oldRegion] },
    { dataSet: DATA_SET.older },
  );
  expect(current.filterSummary).toBe("North");
  const { filters, panel, find } = openPanel();
  const { picker } = find("Region");
  expect([find("Region").pillTexts, picker.allMembersLabel]).toEqual([["North"], "All (6)"]);
  const options = members("a", "b").concat({ name: "mehr ...", value: "mehr ..." });
  const all = { name: "Alle (7)", value: "*****ALL MEMBERS*****" };
  prepare("listFilterMembers", { filters: [{ options: [all, ...options] }] });
  filters.openFilter(find("Region"));
  await waitForAnswers();
  expect([picker.allMembersLabel, picker.list.members.length, picker.list.hasMore]).toEqual([
    "All (7)",
    2,
    true,
  ]);
  prepare("listFilterMembers", { filters: [{ options: members("a", "b", "c") }] });
  await picker.loadMore();
  const sizes = server
    .requestsFor("dashboard/listFilterMembers")
    .map(({ fields }) => fields.pageSize);
  expect([sizes, picker.list.members.length]).toEqual([["1000", "104"], 3]);

  picker.openOrToggleMember({ hostCode: "N", name: "North" });
  expect(picker.selectedLabel).toBe("Selected (All)");
  prepare("update", answered, answered);
  await panel.applyAndClose();
  const again = openPanel();
  expect(again.find("Region").pillTexts).toEqual([]);
  choose(again.find("Region"), "b");
  await again.panel.applyAndClose();
  const codes = sent().map(({ dimension }) => Object.values(dimension)[0]);
  expect(codes).toEqual([["*****ALL MEMBERS*****"], ["b-1"]]);
});

test("applying filters updates the browser's history only once, because thousands of members make this slow", async () => {
  const { device, openPanel, prepare } = await start();
  const { panel, find } = openPanel();
  choose(find("Store"), "Ghent");
  const replace = vi.spyOn(device.page, "replace");
  const filterList = [region, { ...store, members: members("Ghent") }];
  prepare("update", { ...answered, filterList });
  await panel.applyAndClose();
  await waitForAnswers();
  expect(replace).toHaveBeenCalledTimes(1);
});
