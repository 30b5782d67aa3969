import { autorun, computed } from "mobx";
import { expect, onTestFinished, test } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { openClient, startClient } from "../../../tests/startClient.ts";
import { FilterPanel } from "../filters/FilterPanel.ts";
import { LocationList } from "./panel/LocationList.ts";

const ANTWERP = { latitude: 51.2, longitude: 4.4 };
const IRELAND = { value: "R-1", name: "Ireland" };
const EUROPE = {
  southWest: { latitude: 35, longitude: -12 },
  northEast: { latitude: 58, longitude: 20 },
};

async function startAt(position: typeof ANTWERP | undefined, features = {}, dataSet = 0) {
  const started = await startClient({ dataSet });
  const { app, device, server } = started;
  device.locate = async () => position;
  app.features.flags = { ...app.features.flags, ...features };
  app.user.enableLocationService = true;
  const open = async () => {
    app.locations.openPanelForAllDashboards();
    const { panel } = app.locations;
    if (!panel) throw new Error("The panel did not open.");
    panel.map?.setDrawnMap({ visibleArea: EUROPE, moveTo: async () => {} });
    await expect.poll(() => panel.phase).not.toBe("waiting");
    return panel;
  };
  const names = () => app.locations.panel?.list.sortedLocations.map(({ name }) => name) ?? [];
  const searches = () =>
    server.requestsFor("location/getLocations").map(({ fields }) => ({
      includeFilters: fields.includeFilters,
      ...JSON.parse(fields.searchOptions ?? "{}"),
    }));
  return { ...started, open, names, searches };
}

test("selected locations stay on top when the distance changes, and filter the next dashboard", async () => {
  const { app, client, names, open, searches, server } = await startAt(ANTWERP);
  const { list, searchWithinDistance, panel } = await open();
  expect(names().slice(0, 3)).toEqual(["Antwerp", "Ghent", "Rotterdam"]);
  expect(searches()).toMatchObject([{ includeFilters: "true", distance: 0, ...ANTWERP }]);
  for (const name of ["Ghent", "Amsterdam"]) {
    const place = list.locations.find((each) => each.name === name);
    if (place) list.toggleSelected(place);
  }
  const places = app.locations.panel;
  await places?.showTab("filters");
  expect(places?.canApply).toBe(true);
  await places?.showTab("locations");
  await searchWithinDistance(100);
  expect(searches()[1]).toEqual({ includeFilters: "false", distance: 100, ...ANTWERP });
  expect(names()).toEqual(["Ghent", "Amsterdam", "Antwerp", "Rotterdam"]);
  await panel.applyAndClose();
  expect(app.locations.selectionLabel).toBe("2 locations");

  client.entrance.session.logOut();
  client.login.password = "demo";
  await client.login.signIn();
  await client.appOpened;
  expect(client.app?.locations.selectionLabel).toBe("2 locations");
  await client.app?.dashboards.showDashboard('{"dashboard":"Sales Overview"}');
  const [opened] = server.requestsFor("dashboard/open");
  expect(opened?.fields.locationSelections).toBe('["S-09","S-05"]');
  expect(client.app?.dashboards.current?.filterSummary).toBe("Store (2)");
});

test("if the user's position can't be found, previously selected locations can still be deselected", async () => {
  const { app, open } = await startAt(undefined);
  app.locations.storeSelection([{ hostCode: "S-08", name: "Antwerp" }, { hostCode: "S 9/1" }]);
  const { failureMessage, list, panel, phase } = await open();
  expect(phase).toBe("failed");
  expect(failureMessage).toBe(app.texts.LOCATION_TRACKING_ERROR_MESSAGE);
  const [first] = list.sortedLocations;
  if (first) list.toggleSelected(first);
  await panel.applyAndClose();
  expect(app.locations.selectionLabel).toBe("[S 9/1]");
});

test("turning the location service off clears the selected locations only after a question", async () => {
  const { app } = await startAt(ANTWERP);
  const { locations, messages } = app;
  locations.storeSelection([{ hostCode: "S-09", name: "Ghent" }]);
  for (const [answer, expected] of [
    ["no", { isLocationServiceOn: true, selectionLabel: "Ghent" }],
    ["yes", { isLocationServiceOn: false, selectionLabel: "" }],
  ] as const) {
    const turning = locations.setLocationServiceOn(false);
    expect(messages.box?.message).toBe(app.texts.CLEAR_LOCATION_FILTERS_MESSAGE);
    messages.closeBox(answer);
    await turning;
    expect(locations).toMatchObject(expected);
  }
  await locations.setLocationServiceOn(true);
  await locations.setLocationServiceOn(false);
  expect([messages.box, locations.isLocationServiceOn]).toEqual([undefined, false]);
});

test("applying before the search is answered keeps the selected locations, and saves the new distance", async () => {
  const { app, open, server } = await startAt(ANTWERP);
  app.locations.storeSelection([{ hostCode: "S-09", name: "Ghent" }]);
  server.delay("location/getLocations", 50);
  app.locations.openPanelForAllDashboards();
  const { panel } = app.locations;
  await expect.poll(() => panel?.distance).toBeDefined();
  const isChanged = computed(() => panel?.isChanged);
  const changes: unknown[] = [];
  onTestFinished(autorun(() => changes.push(isChanged.get())));
  void panel?.searchWithinDistance(250);
  expect(changes).toEqual([false, true]);
  await panel?.panel.applyAndClose();
  expect(app.locations.selectionLabel).toBe("Ghent");
  expect((await open()).distance?.value).toBe(250);
});

test("a selected location that a new search doesn't find shows no outdated figures", async () => {
  const { app, device, open } = await startAt(ANTWERP);
  const first = await open();
  const ghent = first.list.locations.find(({ name }) => name === "Ghent");
  if (ghent) first.list.toggleSelected(ghent);
  expect(ghent?.fields).not.toEqual([]);
  await first.searchWithinDistance(100);
  await first.panel.applyAndClose();
  device.locate = async () => ({ latitude: 38.7, longitude: -9.1 });
  const later = await open();
  const { latitude, longitude, hostCode, name } = ghent ?? {};
  expect(later.list.sortedLocations[0]).toEqual({ latitude, longitude, hostCode, name });
  expect(app.locations.selectionLabel).toBe("Ghent");
});

test("if the map can't be loaded, locations are searched by their distance", async () => {
  const { app, names } = await startAt(ANTWERP);
  app.locations.openPanelForAllDashboards();
  const { panel } = app.locations;
  panel?.map?.setDrawnMap(undefined);
  await expect.poll(() => panel?.phase).toBe("found");
  expect(names()).toEqual(["Antwerp"]);
  expect(panel?.selectableDistances.map(({ value }) => value)).toEqual([50, 100, 250, 500, 1000]);
  await panel?.searchAroundUser();
  expect(panel?.phase).toBe("found");
});

test("each time the panel opens, the map first shows all locations, and then stays where the user moves it", async () => {
  const { open } = await startAt(ANTWERP);
  for (const _ of [1, 2]) {
    const { map, searchAgain } = await open();
    expect(map?.mustShowAllLocations).toBe(true);
    await searchAgain();
    expect(map?.mustShowAllLocations).toBe(false);
  }
});

test("the sort order of locations stays the same when the panel opens again", async () => {
  const { names, open } = await startAt(ANTWERP);
  const { list } = await open();
  list.setSorting({ field: "Store", isDescending: true });
  const sorted = names();
  await open();
  expect(names()).toEqual(sorted);
});

test.each([
  { isDescending: false, codes: ["C", "A", "B", "E", "D"] },
  { isDescending: true, codes: ["B", "A", "C", "E", "D"] },
])(
  "locations are sorted by numbers, even if the server sends them as texts (descending: $isDescending)",
  ({ isDescending, codes }) => {
    const list = new LocationList([], { field: "Sales", isDescending });
    const values = { A: "900", B: "1000", C: -5, D: undefined, E: "closed" };
    const places = Object.entries(values).map(([hostCode, value]) => ({
      hostCode,
      fields: [{ name: "Sales", ...(value !== undefined && { value }) }],
    }));
    list.setResults(places);
    expect(list.sortedLocations.map(({ hostCode }) => hostCode)).toEqual(codes);
  },
);

test("locations whose names start with letters such as “É” are sorted where users expect them", () => {
  const list = new LocationList([], { field: "Store", isDescending: false });
  const names = ["Zürich", "Évora 10", "Évora 9", "Oslo", "Łódź"];
  list.setResults(names.map((value) => ({ hostCode: value, fields: [{ name: "Store", value }] })));
  const sorted = list.sortedLocations.map(({ hostCode }) => hostCode);
  expect(sorted).toEqual(["Évora 9", "Évora 10", "Łódź", "Oslo", "Zürich"]);
});

test("a slow search doesn't replace the results of a later one", async () => {
  const { names, open, server } = await startAt(ANTWERP);
  const { searchWithinDistance } = await open();
  server.delay("location/getLocations", 80, 1);
  const slow = searchWithinDistance(1000);
  await expect.poll(() => server.requestsFor("location/getLocations").length).toBe(2);
  await Promise.all([searchWithinDistance(50), slow]);
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(names()).toEqual(["Antwerp"]);
});

test("a failed search shows the reason, and keeps the selected locations", async () => {
  const { open, server } = await startAt(ANTWERP);
  const panel = await open();
  const [first] = panel.list.sortedLocations;
  if (first) panel.list.toggleSelected(first);
  server.fail("location/getLocations");
  await panel.searchWithinDistance(100);
  expect(panel.phase).toBe("failed");
  expect(panel.failureMessage).not.toBe("");
  expect(panel.list.sortedSelection.map(({ name }) => name)).toEqual(["Antwerp"]);
});

test("finding the position, searching and loading the filters can be repeated after a failure", async () => {
  const { app, device, names, open, searches, server } = await startAt(undefined);
  const panel = await open();
  expect(panel.failureMessage).toBe(app.texts.LOCATION_TRACKING_ERROR_MESSAGE);
  device.locate = async () => ANTWERP;
  server.fail("location/getLocations");
  await panel.searchAgain();
  expect([panel.phase, panel.filters.editors]).toEqual(["failed", []]);
  await panel.searchAgain();
  expect(names()).toContain("Antwerp");
  // The search that failed could not load the filters.
  expect(panel.filters.editors).not.toEqual([]);
  expect(searches()).toHaveLength(2);
});

test.each([true, false])(
  "after a failure, a new text or distance starts another search (by the server: %s)",
  async (locationServerSearch) => {
    const { names, open, server } = await startAt(ANTWERP, { locationServerSearch });
    const { searchWithinDistance, header, list } = await open();
    const ghent = list.locations.find(({ name }) => name === "Ghent");
    if (ghent) list.toggleSelected(ghent);
    const search = (text: string) => {
      header.openOrSubmitSearch();
      header.searchText = text;
      header.openOrSubmitSearch();
    };
    server.fail("location/getLocations");
    await searchWithinDistance(100);
    server.fail("location/getLocations");
    search("ant");
    // Selected locations are listed even if they don't match the search.
    await expect.poll(() => server.requestsFor("location/getLocations")).toHaveLength(3);
    expect(names()).toEqual(["Ghent"]);
    search("rot");
    await expect.poll(names).toEqual(["Rotterdam"]);
    server.fail("location/getLocations");
    await searchWithinDistance(50);
    header.clearSearch();
    await expect.poll(names).toEqual(["Ghent", "Antwerp"]);
  },
);

test("if the server can't search for texts, the client searches the list, within the same distance", async () => {
  const { names, open, searches } = await startAt(ANTWERP, { locationServerSearch: false });
  const { searchWithinDistance, header, panel, showTab } = await open();
  await searchWithinDistance(100);
  header.openOrSubmitSearch();
  // Japanese keyboards can write Latin letters like this.
  header.searchText = "ＧＨ";
  header.openOrSubmitSearch();
  expect(names()).toEqual(["Ghent"]);
  await showTab("filters");
  expect(header.title).toBe("Location");
  await showTab("locations");
  expect(header.title).toBe("Search: ＧＨ");
  await panel.handleBackGesture();
  expect(names()).toEqual(["Antwerp", "Ghent", "Rotterdam"]);
  expect(searches()).toHaveLength(2);
});

test.each(["standard", "strict"] as const)(
  "members that are selected in a filter narrow the next search, and are stored (%s server)",
  async (kind) => {
    const { app, names, open } = await startAt(ANTWERP, {}, DATA_SET[kind]);
    const panel = await open();
    const [region] = panel.filters.editors;
    if (!region) throw new Error("No filter is offered.");
    panel.openFilter(region);
    app.pages.goBack();
    expect([panel.panel.isOpen, panel.panel.currentPage === panel]).toEqual([true, true]);
    panel.openFilter(region);
    await expect.poll(() => region.picker.list.members.length).toBe(6);
    const ireland = region.picker.list.members.find(({ name }) => name === "Ireland");
    if (ireland) region.picker.toggleSelected(ireland);
    app.pages.goBack();
    expect(panel.filters.activeCount).toBe(1);
    await panel.showTab("locations");
    expect(names()).toEqual(["Dublin", "Cork", "Limerick", "Galway"]);
    expect(app.user.locationFilters).toEqual({ "1 1": [IRELAND] });
    expect(panel.filters.activeCount).toBe(1);
  },
);

test.each([
  [
    "a strict server",
    {},
    DATA_SET.strict,
    { dimension: { "1 1": [IRELAND], "2 1": [] }, isExcluded: { "1 1": false, "2 1": false } },
  ],
  [
    "a server without keys for filters",
    { globalFilterSets: false },
    DATA_SET.standard,
    { dimension: { 1: [IRELAND], 2: [] } },
  ],
])(
  "the available members of a location filter depend on the other location filters, at %s",
  async (...given) => {
    const [, features, dataSet, selections] = given;
    const { app, open, server } = await startAt(ANTWERP, features, dataSet);
    app.user.locationFilters = { "1 1": [IRELAND] };
    const panel = await open();
    const [, department] = panel.filters.editors;
    if (department) panel.openFilter(department);
    await expect.poll(() => department?.picker.list.members).not.toEqual([]);
    const [membersRequest] = server.requestsFor("dashboard/listFilterMembers");
    expect(JSON.parse(decodeURIComponent(membersRequest?.fields.filterSelections ?? ""))).toEqual(
      selections,
    );
    expect(membersRequest?.fields).not.toHaveProperty("workspaceFilters");
    expect(server.refusals).toEqual([]);
  },
);

test("a filter that the server no longer offers hides no locations, and other filters stay as they are", async () => {
  const { app, names, open } = await startAt(ANTWERP);
  app.user.locationFilters = {
    "1 1": [{ value: "R-2", name: "Benelux" }],
    "1 -1": [{ value: "S-08", name: "Antwerp" }],
  };
  const panel = await open();
  expect(names()).toContain("Ghent");
  expect(panel.filters.activeCount).toBe(1);
  expect(Object.keys(app.user.locationFilters)).toEqual(["1 1"]);
});

test("if the server offers no filters any more, no location is hidden", async () => {
  const { app, names, open, server } = await startAt(ANTWERP);
  app.user.locationFilters = { "1 1": [IRELAND] };
  server.fail("location/getLocations", { status: 200, body: { members: [] } });
  await open();
  expect(names()).toContain("Ghent");
  expect(app.user.locationFilters).toEqual({});
});

test("only member filters in the older format can narrow a search for locations", async () => {
  const { open } = await startAt(ANTWERP);
  const { filters } = await open();
  const types = ["filterWidget", "dateFilter", "dimensionFilter"];
  filters.setFilters(types.map((type, id) => ({ id, type, title: type })));
  expect(filters.editors.map(({ title }) => title)).toEqual(["dimensionFilter"]);
});

test("after the session has expired, locations and their filters load without an error", async () => {
  const { app, names, open, server } = await startAt(ANTWERP);
  server.expireSessions();
  const panel = await open();
  expect(names()).toContain("Antwerp");
  const [region] = panel.filters.editors;
  if (!region) throw new Error("No filter is offered.");
  server.expireSessions();
  panel.openFilter(region);
  await expect.poll(() => region.picker.list.members.map(({ name }) => name)).toContain("Ireland");
  expect(app.messages.box).toBeUndefined();
});

test("after a location filter is cleared, the search allows all members again", async () => {
  const { app, open, server } = await startAt(ANTWERP);
  app.user.locationFilters = { "1 1": [IRELAND] };
  const panel = await open();
  const [region] = panel.filters.editors;
  if (!region) throw new Error("No filter is offered.");
  panel.openFilter(region);
  region.clearSelection();
  panel.storeAndCloseFilter(region);
  expect(panel.filters.activeCount).toBe(0);
  await panel.showTab("locations");
  const { selections = "" } = server.requestsFor("location/getLocations").at(-1)?.fields ?? {};
  expect(JSON.parse(selections)).toEqual({ dimension: { "1 1": ["*****ALL MEMBERS*****"] } });
});

test('"Cancel" reverts the selection in a location filter, and the panel stays open', async () => {
  const { app, open } = await startAt(ANTWERP);
  app.user.locationFilters = { "1 1": [IRELAND] };
  const { filters, openFilter, panel } = await open();
  const [region] = filters.editors;
  if (!region) throw new Error("No filter is offered.");
  openFilter(region);
  region.picker.openOrToggleMember({ hostCode: "R-2", name: "Benelux" });
  expect(region.pillTexts).toEqual(["Benelux", "Ireland"]);
  panel.cancelPage();
  expect([region.pillTexts, panel.isOpen]).toEqual([["Ireland"], true]);
});

test("locations are applied together with a dashboard's filters, and stored only if that succeeds", async () => {
  const { app, server } = await startAt(ANTWERP);
  app.locations.storeSelection([{ hostCode: "S-08", name: "Antwerp" }]);
  await app.dashboards.showDashboard('{"dashboard":"Sales Overview"}');
  const { current } = app.dashboards;
  if (!current) throw new Error("The dashboard did not open.");
  const filters = new FilterPanel(app, current);
  const [place] = filters.locations?.selected ?? [];
  if (place) filters.locations?.deselect(place);
  server.fail("dashboard/update");
  expect(await filters.apply()).toBe(false);
  expect(app.locations.appliedLocations).toHaveLength(1);
  expect(await filters.apply()).toBe(true);
  expect(app.locations.appliedLocations).toEqual([]);
  const sent = server.requestsFor("dashboard/update").at(-1);
  expect(sent?.fields.locationSelections).toBe("[]");
});

test("a link can select a location without the user's position, but only if the service is supported", async () => {
  const { app, client, device, server } = await startAt(ANTWERP);
  device.locate = () => Promise.reject(new Error("Nobody asked for a position."));
  app.user.enableLocationService = false;
  const link = "orvane://?dashboard=Sales%20Overview&locationSelectionHostCode=S-08";
  await client.links.openUrl(link);
  await expect.poll(() => server.requestsFor("dashboard/open")).toHaveLength(1);
  expect(server.requestsFor("dashboard/open")[0]?.fields.locationSelections).toBe('["S-08"]');
  expect(app.locations.isLocationServiceOn).toBe(true);
  expect(app.locations.selectionLabel).toBe("[S-08]");
  client.links.openIntent({ locationSelectionHostCode: "S-01" });
  expect(app.locations.selectionLabel).toBe("[S-01]");

  app.features.flags = { ...app.features.flags, locationService: false };
  await app.dashboards.showDashboard('{"dashboard":"Sales Overview"}');
  expect(server.requestsFor("dashboard/update").at(-1)?.fields.locationSelections).toBe("[]");
});

test("a location in a link that was opened before the sign-in is selected after it", async () => {
  const { client, device, server } = await startAt(ANTWERP);
  client.entrance.session.logOut();
  await client.links.openUrl("orvane://?dashboard=Sales%20Overview&locationSelectionHostCode=S-08");
  // The page is reloaded, for example because the user has chosen another language before signing in.
  const again = await openClient({ device, server });
  again.client.login.password = "demo";
  await again.client.login.signIn();
  await expect.poll(() => server.requestsFor("dashboard/open")).toHaveLength(1);
  expect(server.requestsFor("dashboard/open")[0]?.fields.locationSelections).toBe('["S-08"]');
});
