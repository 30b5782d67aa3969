import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { startClient } from "../../../../tests/startClient.ts";
import type { PanelPage } from "../../../shared/ui/panel/Panel.ts";
import { waitForAnswers, widgetOf } from "../../dashboard/dashboardFixture.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import { listBreadcrumbItems } from "../../interaction/path/breadcrumb.ts";
import type { FilterContext } from "../FilterPanel.ts";
import { FilterPanel } from "../FilterPanel.ts";
import { CollectionMembers } from "./CollectionMembers.ts";
import { NewCollection } from "./saving/NewCollection.ts";
import { SaveCollection } from "./saving/SaveCollection.ts";
import { deleteNode } from "./tree/changeNodes.ts";
import type { TreeNavigation } from "./tree/TreeNavigation.ts";

const PATH = "/Published/Samples/Own+Choices+of+Members";

async function start(dataSet: number = DATA_SET.standard) {
  const started = await startClient({ dataSet });
  const { app, server } = started;
  await app.dashboards.showDashboard(JSON.stringify({ path: PATH }), { addsHistoryEntry: true });
  const { current } = app.dashboards;
  if (!current) throw new Error("The dashboard did not open.");
  const openPanel = async (context: FilterContext = {}) => {
    current.interaction.openFilterPanel(context);
    const filters = current.interaction.findOpenCard(FilterPanel);
    if (!filters) throw new Error("The panel did not open.");
    filters.showTab("collections");
    await waitForAnswers();
    const { browser } = filters.collections;
    const page = <Page extends PanelPage>(kind: new (...args: never[]) => Page): Page => {
      if (!(filters.panel.currentPage instanceof kind)) throw new Error(`This is no ${kind.name}.`);
      return filters.panel.currentPage;
    };
    /** Selects stores on the page for a new collection, and returns that page. */
    const choose = async (...names: string[]) => {
      filters.collections.openNewCollection();
      await waitForAnswers();
      const { openMembersPage: open, navigation } = page(NewCollection);
      follow(navigation, "Store");
      open(find(navigation, "Store"));
      await waitForAnswers();
      const { picker } = page(CollectionMembers);
      for (const member of picker.list.members)
        if (names.includes(member.name)) picker.openOrToggleMember(member);
      return page(CollectionMembers);
    };
    const goTo = (...names: string[]) => {
      browser.navigation.goToTop();
      for (const name of names) browser.openNode(find(browser.navigation, name));
    };
    const select = (name: string) => browser.toggleSelected(find(browser.navigation, name));
    /** Opens the page of the first filter that uses a collection. */
    const openCollection = async () => {
      const choice = filters.editors.find(({ filter }) => filter.collection);
      if (!choice) throw new Error("No filter is a collection.");
      filters.openFilter(choice);
      await waitForAnswers();
      return choice;
    };
    const pills = () =>
      filters.editors.flatMap((choice) => (choice.isRemoved ? [] : (choice.pillTexts ?? [])));
    return { filters, browser, page, choose, goTo, select, openCollection, pills };
  };
  /** Returns the names of the stores in the dashboard's grid. */
  const stores = () => {
    const widget = current.widgets.find(({ id }) => id === 1);
    const rows = widget && current.contentOf(widget, GridContent).rows.main;
    const names = rows?.map(({ member }) => String(member)) ?? [];
    return names.filter((name) => name !== "Total" && name !== "Average").sort();
  };
  const paramsOf = (action: string) =>
    server
      .requestsFor(`collections/${action}`)
      .map(({ fields }) => JSON.parse(fields.collectionParams ?? ""));
  const { messages } = app;
  return { ...started, current, messages, openPanel, stores, paramsOf };
}

function find({ currentNode }: TreeNavigation, name: string) {
  const node = currentNode.children.find(({ text }) => text === name);
  if (!node) throw new Error(`There is no ${name} in ${currentNode.text}.`);
  return node;
}

function follow(walk: TreeNavigation, ...names: string[]) {
  for (const name of names) walk.openNode(find(walk, name));
}

const textsIn = (walk: TreeNavigation) => walk.currentNode.children.map(({ text }) => text);
const SHELF = ["Store", "Store", "Brindle & Rowe"];

test("a collection is listed under the name of its dimension, even if the server doesn't send that name", async () => {
  const { filters } = await (await start()).openPanel();
  const { addCollectionFilters, tree } = filters.collections;
  const saved = tree.root.descendants.find(({ text }) => text === "Ports");
  const { keyDimText, ...fields } = saved?.fields ?? {};
  await addCollectionFilters([fields]);
  expect([keyDimText, filters.editors.at(-1)?.title]).toEqual(["Store", "Store"]);
});

test("members can be saved as a collection in a new folder, applied as a filter, and found again", async () => {
  const { openPanel, stores } = await start();
  const { choose, filters, page, pills } = await openPanel();
  await (await choose("Ghent", "Antwerp")).openSavePage();
  const saving = page(SaveCollection);
  // The page starts in the private category, where every user may save. Nothing can be saved above the
  // categories.
  expect([saving.title, saving.canSave]).toEqual(["/Private/", true]);
  saving.navigation.goBack();
  expect([saving.title, saving.canSave, saving.canAddFolder]).toEqual(["/", false, false]);
  follow(saving.navigation, "Brindle & Rowe");
  expect(await saving.addFolder("Belgium")).toBe(true);
  follow(saving.navigation, "Belgium");
  expect(saving.title).toBe("/Brindle & Rowe/Belgium/");
  saving.setCollectionName("Flemish");
  saving.setAppliesAfterSaving(true);
  await saving.save();
  expect([filters.tab, filters.panel.currentPage === filters, pills()]).toEqual([
    "available",
    true,
    expect.arrayContaining(["Flemish"]),
  ]);
  await filters.panel.applyAndClose();
  expect(stores()).toEqual(["Antwerp", "Ghent"]);

  const again = await openPanel();
  expect(again.pills()).toContain("Flemish [Brindle & Rowe]");
  again.goTo(...SHELF, "Belgium");
  expect(textsIn(again.browser.navigation)).toEqual(["Flemish"]);
});

test("the back gesture first goes up in the tree of collections, and then closes the panel", async () => {
  const { openPanel } = await start();
  const { browser, filters, goTo, page } = await openPanel();
  goTo("Store");
  filters.collections.openNewCollection();
  await waitForAnswers();
  const { navigation } = page(NewCollection);
  follow(navigation, "Store");
  const seen: unknown[] = [];
  while (filters.panel.isOpen) {
    seen.push([
      filters.panel.currentPage.name,
      navigation.path.length,
      browser.navigation.path.length,
    ]);
    await filters.panel.handleBackGesture();
  }
  const { name } = filters;
  expect(seen).toEqual([
    ["collectionsmemberdialog", 1, 1],
    ["collectionsmemberdialog", 0, 1],
    [name, 0, 1],
    [name, 0, 0],
  ]);
});

test("the back gesture first leaves the folder, and then asks before it discards a new collection", async () => {
  const { messages, openPanel } = await start();
  const { choose, filters, page } = await openPanel();
  await (await choose("Ghent")).openSavePage();
  const saving = page(SaveCollection);
  await saving.addFolder("Belgium");
  follow(saving.navigation, "Belgium");
  await filters.panel.handleBackGesture();
  expect([saving.title, messages.box]).toEqual(["/Private/", undefined]);
  void filters.panel.handleBackGesture();
  expect(messages.box).toBeDefined();
});

test('"Cancel" removes a collection from the list of filters, but doesn\'t delete it', async () => {
  const { openPanel, stores } = await start();
  const all = stores();
  const { browser, filters, goTo, select, pills } = await openPanel();
  goTo(...SHELF);
  select("Ports");
  await browser.addSelectedAsFilters();
  expect(pills()).toContain("Ports [Brindle & Rowe]");
  filters.panel.cancelPage();
  const again = await openPanel();
  expect(again.pills()).not.toContain("Ports [Brindle & Rowe]");
  again.goTo(...SHELF);
  expect(textsIn(again.browser.navigation)).toContain("Ports");
  expect(stores()).toEqual(all);
});

test("the page of an applied collection lists its members, and shows whether they are excluded", async () => {
  const { current, openPanel, stores } = await start();
  const all = stores();
  const { choose, page } = await openPanel();
  const members = await choose("Ghent", "Porto");
  members.picker.setExcluded(true);
  await members.openSavePage();
  const filters = () => {
    const panel = current.interaction.findOpenCard(FilterPanel);
    if (!panel) throw new Error("The panel is closed.");
    return panel;
  };
  const saving = page(SaveCollection);
  saving.setCollectionName("Far Away");
  saving.setAppliesAfterSaving(true);
  await saving.save();
  const find = () => {
    const found = filters().editors.find(({ filter }) => filter.collection);
    if (!found) throw new Error("There is no collection.");
    return found;
  };
  expect(find().pillTexts).toEqual(["Far Away"]);
  // The server knows that this collection excludes its members. If the client asked for this again, a server
  // could include them.
  expect(find().filter.isExcluded).toBe(false);
  await filters().panel.applyAndClose();
  expect(stores()).toEqual(all.filter((name) => name !== "Ghent" && name !== "Porto"));
  expect(current.filterSummary).toBe("Excluded - Far Away [Private]");

  await openPanel();
  filters().openFilter(find());
  await waitForAnswers();
  const { isChanged, isExcluded, pillTexts, picker } = find();
  expect(picker.selection.members.map(({ name }) => name).sort()).toEqual(["Ghent", "Porto"]);
  expect([picker.title, pillTexts, isExcluded, isChanged]).toEqual([
    "Far Away [Private]",
    ["Far Away [Private]"],
    true,
    false,
  ]);
});

test("the page for a new collection starts with the members that the dashboard already excludes", async () => {
  const { current, openPanel, stores } = await start();
  const panel = await openPanel();
  const choice = panel.filters.editors.find(({ title }) => title === "Store");
  if (!choice) throw new Error("There is no filter for stores.");
  panel.filters.openFilter(choice);
  await waitForAnswers();
  for (const member of choice.picker.list.members) {
    if (member.name === "Ghent") choice.picker.openOrToggleMember(member);
  }
  choice.picker.setExcluded(true);
  await panel.filters.panel.applyAndClose();
  const shown = stores();
  const { picker, applyAsFilter } = await (await openPanel()).choose();
  expect([picker.selection.members.length, picker.isExcluded]).toEqual([1, true]);
  // The user's setting stays when the list is loaded again.
  picker.setExcluded(false);
  await picker.retryLoading();
  expect(picker.isExcluded).toBe(false);
  picker.setExcluded(true);
  await applyAsFilter();
  expect([stores(), current.interaction.findOpenCard(FilterPanel)]).toEqual([shown, undefined]);
});

test("the request for the members of a new collection identifies them only by their key", async () => {
  const { openPanel, server } = await start();
  await (await openPanel()).choose();
  const requestFields = server.requestsFor("dashboard/getKeyDimMembers").at(-1)?.fields;
  const { filterItem } = JSON.parse(requestFields?.filterRetrievalParams ?? "{}");
  expect(filterItem).toEqual({ widgetId: null, keyId: 1 });
});

test("after quick taps or failed requests, the list of keys still matches the check box for all keys", async () => {
  const { openPanel, server } = await start();
  const { filters, page } = await openPanel();
  filters.collections.openNewCollection();
  await waitForAnswers();
  const listing = page(NewCollection);
  const listed = () => [listing.showsAllKeys, textsIn(listing.navigation)];
  const before = listed();
  expect(before).toEqual([false, ["Store", "Product"]]);
  const changeMind = () =>
    Promise.all([listing.setShowsAllKeys(true), listing.setShowsAllKeys(false)]);
  server.delay("dashboard/getKeyDimMembers", 50, 1);
  await changeMind();
  expect(listed()).toEqual(before);
  server.fail("dashboard/getKeyDimMembers", { times: 2 });
  await changeMind();
  expect(listed()).toEqual(before);
  await listing.setShowsAllKeys(true);
  expect(textsIn(listing.navigation)).not.toEqual(before[1]);
});

test("members without a saved collection are applied at once, in addition to other filters for their dimension", async () => {
  const { openPanel, stores } = await start();
  await (await (await openPanel()).choose("Ghent", "Antwerp", "Porto")).applyAsFilter();
  expect(stores()).toEqual(["Antwerp", "Ghent", "Porto"]);
  const excluding = await (await openPanel()).choose("Ghent");
  excluding.picker.setExcluded(true);
  await excluding.applyAsFilter();
  expect(stores()).toEqual(["Antwerp", "Porto"]);
  expect((await openPanel()).pills()).toEqual(expect.arrayContaining(["Antwerp", "Porto"]));
});

test("members of a dimension that no widget uses can be saved, even after they were applied as a filter", async () => {
  const { openPanel } = await start();
  const { filters, page } = await openPanel();
  filters.collections.openNewCollection();
  await waitForAnswers();
  const { openMembersPage, setShowsAllKeys, navigation } = page(NewCollection);
  await setShowsAllKeys(true);
  follow(navigation, "Product");
  openMembersPage(find(navigation, "Department"));
  await waitForAnswers();
  const { applyAsFilter, picker } = page(CollectionMembers);
  const [member] = picker.list.members;
  if (member) picker.openOrToggleMember(member);
  await applyAsFilter();

  const again = await openPanel();
  const added = again.filters.editors.find(
    ({ titleWithoutMarkup }) => titleWithoutMarkup === "Department",
  );
  if (!added) throw new Error("Nothing filters by departments.");
  await again.filters.collections.openSavePageForFilter(added);
  const { canSave, title } = again.page(SaveCollection);
  expect([canSave, title]).toEqual([true, "/Private/"]);
});

test("two filters for stores still have their own members after the dashboard is reopened", async () => {
  const { app, openPanel, stores } = await start();
  await (await (await openPanel()).choose("Ghent", "Antwerp")).applyAsFilter();
  await (await (await openPanel()).choose("Antwerp", "Porto")).applyAsFilter();
  expect(stores()).toEqual(["Antwerp"]);
  await app.dashboards.showDashboard(JSON.stringify({ path: PATH }));
  app.dashboards.current?.interaction.openFilterPanel();
  const filters = app.dashboards.current?.interaction.findOpenCard(FilterPanel);
  const choices = filters?.editors.filter(({ filter }) => filter.type === "tempCollection") ?? [];
  for (const choice of choices) choice.resetAndLoadMembers();
  await waitForAnswers();
  expect(choices.map(({ pillTexts }) => pillTexts)).toEqual([
    ["Antwerp", "Ghent"],
    ["Antwerp", "Porto"],
  ]);
});

test("a new filter replaces the one for which the server has the same identifier", async () => {
  const { openPanel, server, stores } = await start();
  const body = JSON.stringify("collection_1_null_null");
  server.fail("api/filters/data-index", { status: 200, body, times: 3 });
  await (await (await openPanel()).choose("Ghent", "Antwerp")).applyAsFilter();
  const { choose, pills } = await openPanel();
  const others = await choose("Porto");
  server.fail("dashboard/update", { status: 500 });
  await others.applyAsFilter();
  expect([stores(), pills()]).toEqual([
    ["Antwerp", "Ghent"],
    expect.arrayContaining(["Antwerp", "Ghent"]),
  ]);
  await others.applyAsFilter();
  expect(stores()).toEqual(["Porto"]);
});

test("members that were applied as a filter can be saved, and the collection replaces that filter", async () => {
  const { openPanel, stores } = await start();
  await (await (await openPanel()).choose("Ghent", "Antwerp")).applyAsFilter();
  const { filters, page, pills } = await openPanel();
  const origin = filters.editors.find(({ filter }) => filter.type === "tempCollection");
  if (!origin) throw new Error("The filter is not listed.");
  const place = filters.editors.indexOf(origin);
  filters.openFilter(origin);
  await waitForAnswers();
  for (const member of origin.picker.list.members) {
    if (member.name === "Porto") origin.picker.openOrToggleMember(member);
  }
  await filters.collections.openSavePageForFilter(origin);
  const saving = page(SaveCollection);
  saving.setCollectionName("Mine");
  saving.setAppliesAfterSaving(true);
  await saving.save();
  expect(filters.editors[place]?.pillTexts).toEqual(["Mine"]);
  await filters.panel.applyAndClose();
  expect(stores()).toEqual(["Antwerp", "Ghent", "Porto"]);
  expect(pills()).not.toContain("Ghent");
});

test("an applied collection can be saved under another name with all its members", async () => {
  const { openPanel, paramsOf, stores } = await start();
  const first = await openPanel();
  first.goTo(...SHELF);
  first.select("Ports");
  await first.browser.addSelectedAsFilters();
  await first.filters.panel.applyAndClose();
  const { filters, openCollection, page } = await openPanel();
  await filters.collections.openSavePageForFilter(await openCollection());
  page(SaveCollection).setCollectionName("Harbours");
  await page(SaveCollection).save();
  const names = paramsOf("addCollection")[0].selections.map(
    ({ description }: { description: string }) => description,
  );
  expect(names.sort()).toEqual(stores());
});

test.each([
  ["Ports", "standard", 0],
  ["Ports", "strict", DATA_SET.strict],
  ["Not Rebuilt", "standard", 0],
  ["Not Rebuilt", "strict", DATA_SET.strict],
])(
  "the members of the collection “%s” can be excluded and included again (%s server)",
  async (name, _, dataSet) => {
    const { openPanel, stores } = await start(dataSet);
    const all = stores();
    const { browser, filters, goTo, openCollection, select } = await openPanel();
    goTo(...(name === "Ports" ? SHELF : ["Store", "Store", "Head Office", "Comparable"]));
    select(name);
    await browser.addSelectedAsFilters();
    const { isExcluded, picker } = await openCollection();
    const members = picker.selection.members.map((member) => member.name).sort();
    const others = all.filter((store) => !members.includes(store));
    expect([members.length, isExcluded]).toEqual(name === "Ports" ? [5, false] : [2, true]);
    await filters.panel.applyAndClose();
    expect(stores()).toEqual(isExcluded ? others : members);
    for (const isTurned of [!isExcluded, isExcluded]) {
      const again = await openPanel();
      (await again.openCollection()).picker.setExcluded(isTurned);
      await again.filters.panel.applyAndClose();
      expect(stores()).toEqual(isTurned ? others : members);
    }
  },
);

test("a collection that excludes its members is shown like this before it is applied, and the user can change it", async () => {
  const { openPanel, paramsOf } = await start();
  const { browser, filters, goTo, openCollection, page, select } = await openPanel();
  goTo("Store", "Store", "Head Office", "Comparable");
  select("Not Rebuilt");
  await browser.addSelectedAsFilters();
  await waitForAnswers();
  const choice = filters.editors.find(({ filter }) => filter.collection);
  // The server knows that this collection excludes its members, so the client doesn't send it.
  expect([choice?.isExcluded, filters.editedFilters.at(-1)?.isExcluded]).toEqual([true, false]);
  await filters.collections.openSavePageForFilter(await openCollection());
  page(SaveCollection).setCollectionName("Rebuilt");
  await page(SaveCollection).save();
  expect(paramsOf("addCollection")).toMatchObject([{ isExclude: true }]);
  choice?.picker.setExcluded(false);
  expect((await openCollection()).isExcluded).toBe(false);
});

test.each([
  ["at once", "standard", DATA_SET.standard, false],
  ["at once", "strict", DATA_SET.strict, false],
  ["after a refused request", "standard", DATA_SET.standard, true],
])(
  "the members of a newly added, excluding collection can be included %s (%s server)",
  async (_, __, dataSet, isRefused) => {
    const { openPanel, server, stores } = await start(dataSet);
    const { browser, filters, goTo, openCollection, select } = await openPanel();
    goTo("Store", "Store", "Head Office", "Comparable");
    select("Not Rebuilt");
    await browser.addSelectedAsFilters();
    const { picker } = await openCollection();
    const members = picker.selection.members.map(({ name }) => name).sort();
    picker.setExcluded(false);
    if (isRefused) {
      server.forgetRequests();
      server.delay("dashboard/update", 50, 1);
      const applied = filters.panel.applyAndClose();
      await expect.poll(() => server.requestsFor("dashboard/update").length).toBe(1);
      server.fail("dashboard/update");
      await applied;
      expect([filters.panel.currentPage === filters, filters.isChanged]).toEqual([true, true]);
    }
    await filters.panel.applyAndClose();
    expect([filters.panel.isOpen, stores()]).toEqual([false, members]);
  },
);

test("a collection that is saved with excluded members also excludes them when it is applied", async () => {
  const { messages, openPanel, stores } = await start();
  const all = stores();
  const first = await openPanel();
  first.goTo(...SHELF);
  first.select("Ports");
  await first.browser.addSelectedAsFilters();
  await first.filters.panel.applyAndClose();
  const members = stores();
  for (const name of ["Ports", "Harbours"]) {
    const { filters, openCollection, page } = await openPanel();
    const choice = await openCollection();
    choice.picker.setExcluded(true);
    await filters.collections.openSavePageForFilter(choice);
    const saving = page(SaveCollection);
    saving.navigation.goBack();
    follow(saving.navigation, "Brindle & Rowe");
    saving.setCollectionName(name);
    saving.setAppliesAfterSaving(true);
    const saved = saving.save();
    await waitForAnswers();
    messages.closeBox("yes");
    await saved;
    await filters.panel.applyAndClose();
    expect(stores()).toEqual(all.filter((store) => !members.includes(store)));
  }
});

test("a dashboard that was saved with an excluded collection opens with the same filters", async () => {
  const { app, current, openPanel } = await start();
  const { browser, filters, goTo, openCollection, select } = await openPanel();
  goTo(...SHELF);
  select("Ports");
  await browser.addSelectedAsFilters();
  (await openCollection()).picker.setExcluded(true);
  await filters.panel.applyAndClose();
  const { filterSummary } = current;
  app.catalogue.openSaveAsPanel(current);
  const { saveAs } = app.catalogue;
  await expect.poll(() => saveAs?.serverPicker.isLoading).toBe(false);
  await saveAs?.serverPicker.open("/Private/");
  saveAs?.setNewDashboardName("Inland");
  await saveAs?.saveAtServer();
  await app.dashboards.showDashboard('{"path":"/Private/Inland"}', { addsHistoryEntry: true });
  expect(app.dashboards.current).toMatchObject({ title: "Inland", filterSummary });
});

test("a new collection stays locked after the server has given it an identifier", async () => {
  const { app, openPanel } = await start(DATA_SET.strict);
  const { choose, filters, openCollection, page } = await openPanel();
  await (await choose("Ghent")).openSavePage();
  page(SaveCollection).setCollectionName("Mine");
  page(SaveCollection).setAppliesAfterSaving(true);
  await page(SaveCollection).save();
  await filters.locks?.toggleLock((await openCollection()).filter);
  await filters.panel.applyAndClose();

  const again = await openPanel();
  const { filter, picker } = await again.openCollection();
  expect(again.filters.locks?.isLocked(filter)).toBe(true);
  picker.setExcluded(true);
  await again.filters.panel.applyAndClose();
  const { global } = app.filters;
  expect(global.rows).toMatchObject([{ collectionName: "Mine", isExcluded: true }]);
  const last = await openPanel();
  await last.filters.locks?.toggleLock((await last.openCollection()).filter);
  expect(global.lockedSet?.selections).toEqual({});
});

test("a newly added, excluding collection can be locked, and then applies to all dashboards", async () => {
  const { app, openPanel } = await start();
  const { browser, filters, goTo, openCollection, select } = await openPanel();
  goTo("Store", "Store", "Head Office", "Comparable");
  select("Not Rebuilt");
  await browser.addSelectedAsFilters();
  await filters.locks?.toggleLock((await openCollection()).filter);
  await filters.panel.applyAndClose();
  app.user.showGlobalFilterPrompt = false;
  await app.dashboards.showDashboard("&dashboard=Sales+Overview", { addsHistoryEntry: true });
  const { filterSummary, title } = app.dashboards.current ?? {};
  expect([title, filterSummary]).toEqual([
    "Sales Overview",
    "Excluded - Not Rebuilt [Head Office]",
  ]);
});

test("after a collection was overwritten, its filter shows the new members", async () => {
  const { messages, openPanel } = await start();
  const { browser, choose, goTo, openCollection, page, select } = await openPanel();
  goTo(...SHELF);
  select("Ports");
  await browser.addSelectedAsFilters();
  const { picker } = await openCollection();
  await (await choose("Ghent")).openSavePage();
  const saving = page(SaveCollection);
  saving.navigation.goBack();
  follow(saving.navigation, "Brindle & Rowe");
  saving.setCollectionName("Ports");
  const saved = saving.save();
  await waitForAnswers();
  messages.closeBox("yes");
  await saved;
  await openCollection();
  expect(picker.selection.members.map(({ name }) => name)).toEqual(["Ghent"]);
});

test.each([
  ["has no identifier for them", "api/filters/data-index"],
  ["refuses the filter", "dashboard/update"],
])("members stay selected on their page if the server %s", async (_, operation) => {
  const { messages, openPanel, server, stores } = await start();
  const { choose, filters, page } = await openPanel();
  const members = await choose("Ghent");
  server.fail(operation, { status: 500, body: { errorMessage: "Out of order" } });
  await members.applyAsFilter();
  expect(messages.box?.message).toBe("Out of order");
  expect(page(CollectionMembers).picker.selection.members).toHaveLength(1);
  expect(filters.isChanged).toBe(false);
  await members.applyAsFilter();
  expect(stores()).toEqual(["Ghent"]);
});

test("a collection is listed only once if it is applied again, and can be renamed", async () => {
  const { messages, openPanel, paramsOf } = await start();
  const { browser, filters, goTo, select, pills } = await openPanel();
  for (const _ of ["once", "twice"]) {
    filters.showTab("collections");
    goTo(...SHELF);
    select("Ports");
    await browser.addSelectedAsFilters();
  }
  await filters.panel.applyAndClose();
  const again = await openPanel();
  again.goTo(...SHELF);
  again.select("Ports");
  await again.browser.addSelectedAsFilters();
  const isPorts = (pill = "") => pill.startsWith("Ports");
  expect([pills().filter(isPorts), again.pills().filter(isPorts)]).toEqual([
    ["Ports [Brindle & Rowe]"],
    ["Ports [Brindle & Rowe]"],
  ]);

  again.goTo(...SHELF);
  again.browser.openRenamePrompt(find(again.browser.navigation, "Ports"));
  const { renamePrompt } = again.browser;
  renamePrompt?.setText("Capital Cities");
  const renamed = renamePrompt?.submit();
  await waitForAnswers();
  messages.closeBox("yes");
  await renamed;
  expect(paramsOf("renamecollection")).toMatchObject([
    { originalCollectionName: "Ports", collectionName: "Capital Cities", isReplace: false },
    { originalCollectionName: "Ports", collectionName: "Capital Cities", isReplace: true },
  ]);
  expect(renamePrompt?.panel.isOpen).toBe(false);
  const left = ["Under Review", "Capital Cities"];
  expect(textsIn(again.browser.navigation)).toEqual(left);
  await again.browser.refresh();
  expect(textsIn(again.browser.navigation)).toEqual(left);
});

test.each([
  ["stays if the server accepts both", [{}], ["Year"]],
  [
    "disappears if the user has agreed to replace it",
    [{ alreadyExists: true, message: "Replace?" }, {}],
    [],
  ],
])("after a folder was renamed, another folder with the same name %s", async (_, answers, left) => {
  const { messages, openPanel, server } = await start();
  const { browser } = await openPanel();
  const ids = { type: "folder", keyId: 1, dimId: -1, categoryId: 1 };
  const year = { ...ids, engineId: 2, text: "Year" };
  const others = { ...ids, engineId: 3, text: "Others", children: [year] };
  const folders = [{ ...ids, engineId: 4, text: "Yeer" }, others];
  const category = { ...ids, type: "category", text: "Shared", children: folders };
  server.fail("collections/retrieveCollectionTree", { status: 200, body: { keys: [category] } });
  await browser.refresh();
  follow(browser.navigation, "Shared");
  browser.openRenamePrompt(find(browser.navigation, "Yeer"));
  for (const body of answers) server.fail("collections/renamefolder", { status: 200, body });
  browser.renamePrompt?.setText("Year");
  const renamed = browser.renamePrompt?.submit();
  await waitForAnswers();
  messages.closeBox("yes");
  await renamed;
  expect(textsIn(browser.navigation)).toEqual(["Year", "Others"]);
  follow(browser.navigation, "Others");
  expect(textsIn(browser.navigation)).toEqual(left);
});

test.each([
  ["", "Error, name must not be blank"],
  ["a/b", "Folder name contains invalid character(s): /"],
])("a folder can't have the name %j", async (name, message) => {
  const { messages, openPanel, paramsOf } = await start();
  const { browser, choose, goTo, page } = await openPanel();
  await (await choose("Ghent")).openSavePage();
  expect(await page(SaveCollection).addFolder(name)).toBe(false);
  expect([messages.box?.message, paramsOf("addfolder")]).toEqual([message, []]);
  messages.closeBox();
  goTo(...SHELF);
  browser.openRenamePrompt(find(browser.navigation, "Under Review"));
  browser.renamePrompt?.setText(name);
  await browser.renamePrompt?.submit();
  expect([messages.box?.message, browser.renamePrompt?.panel.isOpen]).toEqual([message, true]);
  expect(paramsOf("renamefolder")).toEqual([]);
});

test.each([
  { status: 200, body: { success: false, infoMessage: "It is in use." }, told: "It is in use." },
  { status: 500, told: undefined },
])(
  "if the server refuses a new name with the status $status, the user can correct it",
  async (refusal) => {
    const { messages, openPanel, server } = await start();
    const { browser, goTo } = await openPanel();
    goTo(...SHELF);
    server.fail("collections/renamefolder", refusal);
    browser.openRenamePrompt(find(browser.navigation, "Under Review"));
    browser.renamePrompt?.setText("Reviewed");
    await browser.renamePrompt?.submit();
    expect([messages.box?.message, browser.renamePrompt?.panel.isOpen]).toEqual([
      refusal.told,
      true,
    ]);
    expect(textsIn(browser.navigation)).toContain("Under Review");
  },
);

test("a folder is deleted only after the user has confirmed it", async () => {
  const { messages, openPanel } = await start();
  const { browser, goTo } = await openPanel();
  goTo(...SHELF);
  for (const answer of ["no", "yes"]) {
    const removed = browser.deleteAfterConfirmation(find(browser.navigation, "Under Review"));
    messages.closeBox(answer);
    await removed;
    await browser.refresh();
    expect(textsIn(browser.navigation).includes("Under Review")).toBe(answer === "no");
  }
  expect(messages.box).toBeUndefined();
});

test("if the answer to a deletion was lost, deleting the folder again removes it from the list", async () => {
  const { messages, openPanel, server } = await start();
  const { browser, goTo } = await openPanel();
  goTo(...SHELF);
  server.fail("collections/deletefolder", { status: 504, body: "<html>", isDone: true });
  for (const isThere of [true, false]) {
    const removed = browser.deleteAfterConfirmation(find(browser.navigation, "Under Review"));
    messages.closeBox("yes");
    await removed;
    expect(textsIn(browser.navigation).includes("Under Review")).toBe(isThere);
  }
  expect(messages.box?.message).toBe("This no longer exists.");
});

test("if the user stops waiting while a collection is being deleted, it still disappears from the list", async () => {
  const { app, openPanel, server } = await start();
  const { browser, filters, goTo } = await openPanel();
  goTo(...SHELF);
  server.delay("collections", 50, 1);
  const deleting = deleteNode(
    app,
    filters.collections.tree,
    find(browser.navigation, "Capital Cities"),
  );
  app.messages.closeBox("yes");
  await waitForAnswers();
  app.mask.cancel?.();
  expect(app.mask.isBlocking).toBe(false);
  await deleting;
  expect(textsIn(browser.navigation)).toEqual(["Under Review", "Ports"]);
});

test("a second tap on a collection deselects only this one", async () => {
  const { openPanel } = await start();
  const { browser, goTo, select } = await openPanel();
  goTo(...SHELF);
  for (const name of ["Ports", "Capital Cities", "Ports"]) select(name);
  expect(browser.selected.map(({ text }) => text)).toEqual(["Capital Cities"]);
});

test("a collection that is saved without applying it doesn't become a filter", async () => {
  const { openPanel } = await start();
  const { choose, filters, page } = await openPanel();
  await (await choose("Ghent")).openSavePage();
  page(SaveCollection).setCollectionName("Flemish");
  await page(SaveCollection).save();
  expect([filters.panel.currentPage === filters, filters.isChanged]).toEqual([true, false]);
});

test("a collection with the same name is replaced only after the user has confirmed it", async () => {
  const { messages, openPanel, paramsOf } = await start();
  const { browser, choose, filters, goTo, page } = await openPanel();
  await (await choose("Ghent")).openSavePage();
  const saving = page(SaveCollection);
  saving.navigation.goBack();
  follow(saving.navigation, "Brindle & Rowe", "Under Review");
  // Phones add a space after a word that they suggest.
  saving.setCollectionName("Ports ");
  for (const answer of ["no", "yes"]) {
    const saved = saving.save();
    await waitForAnswers();
    messages.closeBox(answer);
    await saved;
    expect(filters.panel.currentPage === filters).toBe(answer === "yes");
  }
  const [first, , last] = paramsOf("addCollection");
  expect(first).toMatchObject({ collectionId: null, isReplace: false });
  expect(last).toMatchObject({ collectionId: expect.any(Number), isReplace: true });
  goTo(...SHELF);
  expect(textsIn(browser.navigation)).toEqual(["Under Review", "Capital Cities"]);
  goTo(...SHELF, "Under Review");
  expect(textsIn(browser.navigation)).toContain("Ports");
});

test("a collection that was just saved in a folder can be renamed at once", async () => {
  const { messages, openPanel } = await start(DATA_SET.strict);
  const { browser, choose, goTo, page } = await openPanel();
  await (await choose("Ghent")).openSavePage();
  const saving = page(SaveCollection);
  saving.navigation.goBack();
  follow(saving.navigation, "Brindle & Rowe", "Under Review");
  saving.setCollectionName("Flemish");
  await saving.save();
  goTo(...SHELF, "Under Review");
  browser.openRenamePrompt(find(browser.navigation, "Flemish"));
  browser.renamePrompt?.setText("Belgian");
  await browser.renamePrompt?.submit();
  expect([messages.box, textsIn(browser.navigation).at(-1)]).toEqual([undefined, "Belgian"]);
});

test("a folder that another user has created appears as soon as the server refuses its name", async () => {
  const { messages, openPanel } = await start();
  const { choose, filters, page } = await openPanel();
  await (await choose("Ghent")).openSavePage();
  const saving = page(SaveCollection);
  const { categoryId, dimId, keyId } = saving.navigation.currentNode.fields;
  const place = { keyDimension: { keyId, dimId }, categoryId, parentFolderId: 0 };
  await filters.collections.tree.sendRequest("addfolder", { folderName: "Trips", ...place });
  expect(await saving.addFolder("Trips")).toBe(false);
  expect(messages.box?.message).toContain("already");
  expect([saving.title, textsIn(saving.navigation)]).toEqual(["/Private/", ["Trips"]]);
});

test("after a lost session, the page still has the typed name of the collection, and can save it", async () => {
  const { messages, openPanel, paramsOf, server } = await start();
  const { choose, page } = await openPanel();
  await (await choose("Ghent")).openSavePage();
  const saving = page(SaveCollection);
  saving.setCollectionName("Flemish");
  server.expireSessions();
  await saving.save();
  await expect.poll(() => messages.box?.message).toContain("please try again");
  messages.closeBox();
  await page(SaveCollection).save();
  expect(paramsOf("addCollection").at(-1)).toMatchObject({ collectionName: "Flemish" });
});

test.each([
  ["the server is overloaded", { status: 503 }],
  ["a firewall blocks the request", { status: 403, body: "<html>" }],
])("the typed name of a collection is not lost if %s", async (_, failure) => {
  const { messages, openPanel, server } = await start();
  const { choose, page } = await openPanel();
  await (await choose("Ghent")).openSavePage();
  page(SaveCollection).setCollectionName("Tom's shops");
  server.fail("collections/addCollection", failure);
  await page(SaveCollection).save();
  expect(messages.box).toBeDefined();
  expect(page(SaveCollection).collectionName).toBe("Tom's shops");
});

test("after the session has expired, collections load and members are applied without an error", async () => {
  const { messages, openPanel, server, stores } = await start();
  server.expireSessions();
  const { browser, choose } = await openPanel();
  await expect.poll(() => textsIn(browser.navigation)).toEqual(["Store", "Product"]);
  const members = await choose("Ghent");
  server.expireSessions();
  await members.applyAsFilter();
  expect(stores()).toEqual(["Ghent"]);
  expect(messages.box).toBeUndefined();
});

test("the user can only change collections and folders for which the server grants the rights", async () => {
  const { openPanel } = await start();
  const { browser, filters, goTo } = await openPanel();
  const rightsOf = (name: string) =>
    filters.collections.tree.rightsOf(find(browser.navigation, name));
  goTo("Store", "Store");
  expect(rightsOf("Head Office").canAddFolder).toBe(false);
  expect(rightsOf("Private").canAddFolder).toBe(true);
  goTo("Store", "Store", "Head Office");
  const none = { canAddFolder: false, canRename: false, canDelete: false };
  expect(rightsOf("Reporting to the Board")).toEqual(none);
  goTo(...SHELF);
  expect(rightsOf("Ports")).toEqual({ canAddFolder: false, canRename: true, canDelete: true });
  expect(rightsOf("Under Review").canAddFolder).toBe(true);
});

test("if the tree of collections can't be loaded, the reason is shown, and the user can load it again", async () => {
  const { openPanel, server } = await start();
  server.fail("collections/retrieveCollectionTree", { body: { errorMessage: "Not now." } });
  const { browser, filters } = await openPanel();
  expect(filters.collections.tree.failureMessage).toBe("Not now.");
  await browser.refresh();
  expect(filters.collections.tree.failureMessage).toBeUndefined();
  expect(textsIn(browser.navigation)).toEqual(["Store", "Product"]);
});

test("if the tree of collections can't be reloaded, the previous one stays", async () => {
  const { openPanel, server } = await start();
  const { browser, filters } = await openPanel();
  server.fail("collections/retrieveCollectionTree", { times: 2 });
  await browser.refresh();
  await browser.setShowsAllKeys(true);
  expect([browser.showsAllKeys, filters.collections.tree.failureMessage]).toEqual([
    false,
    undefined,
  ]);
  expect(textsIn(browser.navigation)).toEqual(["Store", "Product"]);
});

test("a search lists only collections, up to 500 in the order of the tree", async () => {
  const { openPanel, server } = await start();
  const { browser, filters } = await openPanel();
  const search = (text: string) => {
    browser.header.events.fireEvent("searchentered", browser.header, text);
    return browser.searchResults?.map((hit) => hit.text);
  };
  expect(search("SPRING")).toEqual(["In Spring", "Spring & Garden"]);
  await filters.panel.handleBackGesture();
  expect([filters.panel.isOpen, browser.searchResults]).toEqual([true, undefined]);
  expect(search("under")).toEqual([]);
  const many = Array.from({ length: 600 }, (_, index) => ({
    type: "collection",
    text: `${index}`,
  }));
  const folder = { type: "folder", text: "1", children: [null, null, ...many] };
  server.fail("collections/retrieveCollectionTree", { status: 200, body: { keys: [folder] } });
  await browser.refresh();
  expect(search("")).toEqual(many.slice(0, 500).map(({ text }) => text));
});

test("an open search also covers collections that are loaded later", async () => {
  const { openPanel, server } = await start();
  const { browser } = await openPanel();
  const { header } = browser;
  header.openOrSubmitSearch();
  header.searchText = "coast";
  header.openOrSubmitSearch();
  const found = () => [header.title, browser.searchResults?.map((hit) => hit.text)];
  expect(found()).toEqual(["Search: coast", []]);
  for (const [text, list] of [
    ["South Coast", () => browser.setShowsAllKeys(true)],
    ["North Coast", browser.refresh],
  ] as const) {
    const body = { keys: [{ type: "collection", text }] };
    server.fail("collections/retrieveCollectionTree", { status: 200, body });
    await list();
    expect(found()).toEqual(["Search: coast", [text]]);
  }
});

test.each([
  ["one widget", {}, "collection_1_null_2"],
  ["one date setup of a widget", { dateSetupId: "1" }, "collection_1_null_2_date-1"],
])("a collection can filter only %s", async (_, dates, identifier) => {
  const { current, openPanel, stores } = await start();
  const [widget] = current.widgets;
  const { browser, filters, goTo, select } = await openPanel(widget && { widget, ...dates });
  goTo(...SHELF);
  select("Ports");
  await browser.addSelectedAsFilters();
  await filters.panel.applyAndClose();
  expect(stores()).toEqual(["Antwerp", "Bremen", "Hamburg", "Porto", "Rotterdam"]);
  expect(current.filterSummary).toBe("");
  const [step] = current.parameters.toList()[0]?.downLevels ?? [];
  expect(step).toMatchObject({ widgetFilters: { dimension: { [identifier]: [] } } });
});

test("if one of several collections can't be added to a date setup, none of them is added", async () => {
  const { current, openPanel, server } = await start();
  const [widget] = current.widgets;
  const { browser, filters, goTo, select } = await openPanel(
    widget && { widget, dateSetupId: "1" },
  );
  goTo(...SHELF);
  select("Ports");
  select("Under Review");
  server.fail("api/filters/data-index", { status: 200, body: JSON.stringify("first") });
  server.fail("api/filters/data-index", { status: 500 });
  await browser.addSelectedAsFilters();
  expect(filters.isChanged).toBe(false);
});

test("removing a collection in the path of a widget keeps the other filters, and it can be applied again", async () => {
  const { current, openPanel } = await start(DATA_SET.strict);
  const widget = widgetOf(current, 1);
  const apply = async () => {
    const { browser, filters, goTo, select } = await openPanel();
    goTo(...SHELF);
    select("Ports");
    await browser.addSelectedAsFilters();
    await filters.panel.applyAndClose();
  };
  const { filters } = await openPanel();
  const stores = filters.editors.find(({ titleWithoutMarkup }) => titleWithoutMarkup === "Store");
  stores?.picker.openOrToggleMember({ hostCode: "S-08", name: "Antwerp" });
  await filters.panel.applyAndClose();
  const before = current.filterSummary;
  await apply();
  const both = current.filterSummary;
  expect(both).toContain("Ports");
  const step = listBreadcrumbItems(widget, current).find(({ text }) => text.startsWith("Ports"));
  const update = await step?.commands.find(({ id }) => id === "remove")?.createUpdate?.();
  if (update) await current.update(widget, update);
  expect(current.filterSummary).toBe(before);
  await apply();
  expect(current.filterSummary).toBe(both);
});
