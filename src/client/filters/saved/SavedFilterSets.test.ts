import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { SampleServer } from "../../../../sample-server/SampleServer.ts";
import { openClient, startClient } from "../../../../tests/startClient.ts";
import { toObject } from "../../../shared/core/json.ts";
import { Features } from "../../connection/Features.ts";
import { waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { startOffline } from "../../offline/offlineFixture.ts";
import { Filter, hasCompleteSelection } from "../../widgets/Filter.ts";
import { FilterPanel } from "../FilterPanel.ts";
import { EMPTY_SET, toSelectionSet } from "../selectionSet.ts";
import { serializeSelections } from "../selections.ts";
import { applySelectionSet } from "./applySelectionSet.ts";
import { readSavedSets } from "./readSavedSets.ts";

const BENELUX = { hostCode: "R-2", name: "Benelux" };
const OVERVIEW = "&dashboard=Sales+Overview";

async function start(options: { server?: SampleServer; dataSet?: number } = {}) {
  const started = await startClient(options);
  const { app, server } = started;
  const { messages } = app;
  const { savedSets } = app.filters;
  const open = async (reference = OVERVIEW) => {
    await app.dashboards.showDashboard(reference, { addsHistoryEntry: true });
    const { current } = app.dashboards;
    if (!current) throw new Error("The dashboard did not open.");
    return current;
  };
  const openPanel = () => {
    const interaction = app.dashboards.current?.interaction;
    interaction?.openFilterPanel();
    const panel = interaction?.findOpenCard(FilterPanel);
    if (!panel) throw new Error("The panel did not open.");
    return panel;
  };
  /**
   * Saves the filters in the panel as a set. Returns the question that the client asks, if any, and closes it
   * with this answer.
   */
  const saveAs = async (name: string, answer?: string) => {
    const panel = openPanel();
    panel.savedSetsTab.openNewSetCard({} as Element);
    panel.savedSetsTab.newSetCard?.setTypedName(name);
    const saving = panel.savedSetsTab.newSetCard?.save();
    await waitForAnswers();
    const question = messages.box?.message;
    if (answer) messages.closeBox(answer);
    await saving;
    return question;
  };
  const names = () => savedSets.list.map(({ name }) => name);
  const requests = (operation: string) =>
    server.requestsFor(`filter/${operation}`).map(({ fields }) => fields);
  return { ...started, saved: savedSets, messages, open, openPanel, saveAs, names, requests };
}

type Started = Awaited<ReturnType<typeof start>>;

test("names of sets are saved in lower case, and a set is overwritten only after a question", async () => {
  const { app, names, open, openPanel, requests, saveAs, saved, server } = await start();
  await open();
  expect(await saveAs(" My SET ")).toBeUndefined();
  expect(names()).toEqual(["benelux", "my set"]);
  openPanel().editors[0]?.picker.openOrToggleMember(BENELUX);
  expect(await saveAs("MY\u00a0set ", "no")).toContain("already exists");
  expect(requests("save")).toHaveLength(1);
  // Without a name, the client overwrites the set that was saved last.
  expect(await saveAs("", "yes")).toContain("already exists");
  expect(requests("save").map(({ filterSetId }) => filterSetId)).toEqual(["-1", "2"]);

  const [first, renamed] = saved.list;
  if (renamed) await saved.rename(renamed, "ours");
  expect(await saveAs("", "no")).toContain("already exists");
  const second = saved.findByName("ours");
  if (first) await saved.delete(first);
  if (second) await saved.delete(second);
  expect(saved.lastUsedName).toBeUndefined();
  app.session.endVisit();
  expect((await start({ server })).names()).toEqual([]);
});

test.each(["standard", "older", "strict"] as const)(
  "a set that was saved on another device is overwritten only after a question (%s server)",
  async (name) => {
    const dataSet = DATA_SET[name];
    const { messages, names, open, requests, saveAs, server } = await start({ dataSet });
    await open();
    const other = await start({ dataSet, server });
    await other.open();
    expect(await other.saveAs("mine")).toBeUndefined();
    expect(names()).toEqual(["benelux"]);
    expect(await saveAs("Mine", "no")).toContain("already exists");
    expect(requests("save")).toHaveLength(1);
    expect([messages.box, server.refusals]).toEqual([undefined, []]);
  },
);

test.each([
  ["an empty set", { status: 200, body: { selections: { dimension: {}, equiv: "", date: "" } } }],
  ["an error page", { status: 500, body: "<html>Server Error</html>" }],
])(
  "a new set is saved without a question, even if the server answers the check of its name with %s",
  async (_, load) => {
    const { names, open, saveAs, server } = await start();
    await open();
    server.fail("filter/load", load);
    expect(await saveAs("mine", "no")).toBeUndefined();
    expect(names()).toEqual(["benelux", "mine"]);
  },
);

test("if the server is too busy to say whether a set exists, nothing is overwritten", async () => {
  const { open, requests, saveAs, server } = await start();
  await open();
  const other = await start({ server });
  await other.open();
  await other.saveAs("mine");
  server.fail("filter/load", { status: 503 });
  expect(await saveAs("mine")).toContain("Could not create the specified filter set.");
  expect(requests("save")).toHaveLength(1);
});

test("the list of sets is updated after changes in other tabs, and after each new sign-in", async () => {
  const { client, device, names, open, saveAs, server } = await start();
  const tab = await openClient({ device: device.openTab(), server });
  await tab.client.appOpened;
  const inTab = () => tab.client.app?.filters.savedSets.list.map(({ name }) => name);
  await open();
  await saveAs("mine");
  expect(inTab()).toEqual(["benelux", "mine"]);

  const elsewhere = await start({ server });
  await elsewhere.open();
  await elsewhere.saveAs("theirs");
  expect(names()).toEqual(["benelux", "mine"]);
  server.expireSessions();
  await client.entrance.guard.checkSession();
  expect(names()).toEqual(["benelux", "mine", "theirs"]);
});

test("a set that was just saved is still listed after the connection was lost", async () => {
  const { device, messages, names, open, saveAs, server } = await start();
  await open();
  await saveAs("mine");
  server.disconnect();
  device.lifecycle.fireEvent("resume");
  await expect.poll(() => messages.box?.title).toBe("Lost Connection");
  server.reconnect();
  device.lifecycle.fireEvent("online");
  await expect.poll(() => messages.box).toBeUndefined();
  expect(names()).toEqual(["benelux", "mine"]);
});

test("a set can be loaded even if the session has expired", async () => {
  const { messages, open, saved, server } = await start();
  await open();
  const [benelux] = saved.list;
  server.expireSessions();
  expect(benelux && (await saved.load(benelux))).toBeDefined();
  expect([saved.lastUsedName, messages.box]).toEqual(["benelux", undefined]);
});

test("a loaded set is applied at once, even to dimensions for which the dashboard has no filter", async () => {
  const { open, openPanel, saveAs } = await start();
  const first = await open();
  const panel = openPanel();
  panel.editors.find(({ title }) => title === "Region")?.picker.openOrToggleMember(BENELUX);
  const garden = { hostCode: "D-02", name: "?" };
  panel.editors.find(({ title }) => title === "Department")?.picker.openOrToggleMember(garden);
  panel.savedSetsTab.openNewSetCard({} as Element);
  panel.savedSetsTab.newSetCard?.setTypedName("both");
  await panel.savedSetsTab.newSetCard?.save();
  panel.panel.cancelPage();
  expect(first.filterSummary).toBe("");

  const second = await open("&dashboard=Store+Manager's+Day");
  const { panel: shown, savedSetsTab: marked, showTab } = openPanel();
  showTab("saved");
  const [, both] = marked.savedSets;
  if (both) marked.selectOrClear(both);
  await shown.applyAndClose();
  expect(shown.isOpen).toBe(false);
  expect(second.filterSummary).toMatch(/^Region: Benelux \| Department: \w+$/);
  // The department is now a filter of this dashboard, and can be cleared.
  const added = openPanel().editors.find(({ title }) => title === "Department");
  expect(added?.canClearSelection).toBe(true);
  expect(await saveAs("", "no")).toContain("already exists");
});

test("a set is deleted only after the user has confirmed it", async () => {
  const { messages, names, open, openPanel, requests } = await start();
  await open();
  const { savedSetsTab } = openPanel();
  for (const [answer, left] of [
    ["no", ["benelux"]],
    ["yes", []],
  ] as const) {
    if (savedSetsTab.selectedSet === undefined && savedSetsTab.savedSets[0])
      savedSetsTab.selectOrClear(savedSetsTab.savedSets[0]);
    const deleting = savedSetsTab.deleteSelectedSet();
    expect(messages.box?.message).toContain("benelux");
    messages.closeBox(answer);
    await deleting;
    expect(names()).toEqual(left);
  }
  expect(requests("delete")).toMatchObject([{ deletedFilterSetId: "1" }]);
});

test.each<[string, (started: Started) => unknown, string[]]>([
  ["saved", ({ saved }) => saved.save("north", EMPTY_SET), ["benelux", "north"]],
  ["renamed", ({ saved }) => saved.list[0] && saved.rename(saved.list[0], "north"), ["benelux"]],
  ["deleted", ({ saved }) => saved.list[0] && saved.delete(saved.list[0]), []],
])(
  "if the user stops waiting while a set is being %s, the list still shows the result",
  async (_, act, expected) => {
    const started = await start();
    const { app, names, open, server } = started;
    await open();
    server.delay("filter", 50);
    // When the user cancels, the client still waits for the answer, except after renaming a set. That can be
    // undone.
    server.delay("filter/rename", 60_000, 1);
    const done = act(started);
    await waitForAnswers();
    app.mask.cancel?.();
    await done;
    expect(names()).toEqual(expected);
    await waitForAnswers();
    app.session.endVisit();
    expect((await start({ server })).names()).toEqual(expected);
  },
);

test.each<[string, (panel: FilterPanel) => unknown, string[], boolean]>([
  ["a tap beside the panel", ({ panel }) => panel.dismiss(), ["north"], true],
  ["opening another tab", ({ showTab }) => showTab("available"), ["north"], true],
  [
    "selecting another set",
    ({ savedSetsTab }) => savedSetsTab.selectOrClear({ name: "other" }),
    ["north"],
    true,
  ],
  ["Cancel", ({ panel }) => panel.cancelPage(), ["benelux"], true],
])(
  "%s ends the renaming of a set, but doesn't close the panel",
  async (_, leave, expected, isOpen) => {
    const { names, open, openPanel, requests } = await start();
    await open();
    const filters = openPanel();
    filters.showTab("saved");
    if (filters.savedSetsTab.savedSets[0])
      filters.savedSetsTab.selectOrClear(filters.savedSetsTab.savedSets[0]);
    filters.savedSetsTab.setNewName("north");
    await leave(filters);
    await waitForAnswers();
    expect([names(), filters.panel.isOpen, requests("load")]).toEqual([expected, isOpen, []]);
    // After the renaming, a tap beside the panel closes it.
    await filters.panel.dismiss();
    expect(filters.panel.isOpen).toBe(false);
  },
);

test("a space that a phone's keyboard has added is removed from the new name of a set", async () => {
  const { names, open, openPanel, saved } = await start();
  await open();
  const { savedSetsTab: marked } = openPanel();
  if (saved.list[0]) marked.selectOrClear(saved.list[0]);
  marked.setNewName("north ");
  await marked.finishRenaming();
  expect(names()).toEqual(["north"]);
});

test('"Apply" first renames the selected set if the user has typed a new name, and then loads it', async () => {
  const { names, open, openPanel, requests } = await start();
  const current = await open();
  const { panel, savedSetsTab: marked, showTab } = openPanel();
  showTab("saved");
  if (marked.savedSets[0]) marked.selectOrClear(marked.savedSets[0]);
  marked.setNewName("north");
  await panel.applyAndClose();
  expect([names(), panel.isOpen, current.filterSummary]).toEqual([
    ["north"],
    false,
    "Region: Benelux",
  ]);
  expect(requests("load")).toMatchObject([{ filterSetName: "north" }]);
});

test("a loaded set still filters after a server has sent the host codes of its members in another format", async () => {
  const { open, openPanel, saved } = await start();
  const current = await open("&dashboard=Untidy+Answers");
  const { panel, savedSetsTab: marked } = openPanel();
  if (saved.list[0]) marked.selectOrClear(saved.list[0]);
  await panel.applyAndClose();
  const { editors, panel: again } = openPanel();
  const dates = editors.find(({ filter }) => filter.isDateFilter);
  dates?.picker.openOrToggleMember({ hostCode: "Last 30 days", name: "Last 30 days" });
  await again.applyAndClose();
  expect(current.filterSummary).toBe("Last 30 days | Region: Benelux");
  expect(current.filters.find(({ name }) => name.includes("Region"))?.chosenMembers).toMatchObject([
    { value: "R-2" },
  ]);
});

test("a member that was renamed after its set was saved is shown with the new name", async () => {
  const { open, openPanel, saved } = await start();
  await open();
  const members = [{ value: "R-2", name: "Low Countries" }];
  const region = { members, isExcluded: false, isComplete: true, keyText: "1 1" } as const;
  await saved.save("mine", { ...EMPTY_SET, selections: { "1 1": region } });
  const { panel, savedSetsTab: marked } = openPanel();
  marked.selectOrClear(saved.findByName("mine"));
  await panel.applyAndClose();
  expect(openPanel().editors[0]?.pillTexts).toEqual(["Benelux"]);
});

test("a set can be saved and loaded on a server that doesn't identify filters by keys", async () => {
  const server = new SampleServer();
  server.setFeatures({ globalFilterSets: false });
  const { open, openPanel, saved } = await start({ dataSet: DATA_SET.older, server });
  const current = await open();
  const region = openPanel().editors.find(({ title }) => title === "Region");
  // Requests to this server can't exclude members, so the user can't, either.
  expect(region?.picker.isExcluded).toBeUndefined();
  region?.picker.openOrToggleMember(BENELUX);
  const panel = current.interaction.findOpenCard(FilterPanel);
  panel?.savedSetsTab.openNewSetCard({} as Element);
  panel?.savedSetsTab.newSetCard?.setTypedName("low");
  await panel?.savedSetsTab.newSetCard?.save();
  panel?.panel.cancelPage();
  const { panel: again, savedSetsTab: marked } = openPanel();
  const low = saved.findByName("low");
  if (low) marked.selectOrClear(low);
  await again.applyAndClose();
  expect(current.filterSummary).toBe("Benelux");
});

test("a set saves excluded members by key and dimension, even if the server identifies filters by ids", async () => {
  const server = new SampleServer();
  server.setFeatures({ globalFilterSets: false });
  const { app, open, requests, saved } = await start({ dataSet: DATA_SET.older, server });
  const region = {
    id: 7,
    type: "dimensionFilter",
    selectedOptions: [{ name: "Benelux", value: "R-2" }],
    dimFilterType: "exclude",
    properties: { keyDim: { keyId: 1, dimensionId: 1 } },
  };
  const body = { id: "1", sid: "s", widgets: [{ id: 1 }], filters: [region] };
  server.fail("dashboard/open", { status: 200, body });
  const { filters } = await open();
  const set = toSelectionSet(filters.filter(hasCompleteSelection), app.features);
  await saved.save("others", set);
  const { excludeMap = "", selections = "" } = requests("save")[0] ?? {};
  expect(JSON.parse(excludeMap)).toEqual({ "1 1": true });
  expect(Object.keys(JSON.parse(selections).dimension)).toEqual(["7"]);
  const [loaded] = applySelectionSet(
    [new Filter({ ...region, dimFilterType: "include" })],
    set,
    app.features,
  );
  expect(loaded?.isExcluded).toBe(true);
});

test.each([
  ["dateWidget", {}, { date: "" }],
  ["equivFilter", {}, { equiv: "" }],
  // In the older format, there is no value for an empty choice of dates.
  ["dateFilter", {}, {}],
  ["dateWidget", { date: "Year" }, { date: "Year" }],
  ["equivWidget", { equiv: "2023" }, { equiv: "2023" }],
])(
  "the selection in a %s is replaced by a loaded set with the values %j",
  (type, chosen, expected) => {
    const options = [{ name: "Old", value: "old", selected: true }];
    const isOld = type.endsWith("Filter");
    const before = new Filter({ type, options, ...(!isOld && { members: options }) });
    const features = new Features();
    const { dimension: _, ...choices } = toObject(
      JSON.parse(
        serializeSelections(
          applySelectionSet([before], { ...EMPTY_SET, ...chosen }, features),
          features,
        ),
      ),
    );
    expect(choices).toEqual(expected);
  },
);

test("a loaded set doesn't change filters that it doesn't contain", () => {
  const members = [{ name: "Benelux", value: "R-2" }];
  const region = new Filter({ type: "filterWidget", identifier: "1 1", members });
  const [loaded] = applySelectionSet([region], EMPTY_SET, new Features());
  expect(loaded?.chosenMembers).toEqual(members);
});

test("a set stays selected when the server sends a new list of sets, and can then be deleted", async () => {
  const { messages, names, open, openPanel, saveAs, server } = await start();
  await open();
  await saveAs("<b>other</b>");
  const { savedSetsTab } = openPanel();
  const [first, other] = savedSetsTab.savedSets;
  if (first) savedSetsTab.selectOrClear(first);
  savedSetsTab.setNewName("north");
  const userFilterSets = { sets: [{ id: 1, name: "north" }, other] };
  server.fail("filter/rename", { status: 200, body: { userFilterSets } });
  if (other) savedSetsTab.selectOrClear(other);
  await waitForAnswers();
  expect(names()).toEqual(["north", "<b>other</b>"]);
  expect(savedSetsTab.selectedSet?.name).toBe("<b>other</b>");
  const deleting = savedSetsTab.deleteSelectedSet();
  expect(messages.box?.message).toContain("&lt;b>other");
  messages.closeBox("yes");
  await deleting;
  expect(names()).toEqual(["north"]);
});

test("a tap beside the panel doesn't load the selected set", async () => {
  const { open, openPanel, requests, saved } = await start();
  await open();
  const { panel, savedSetsTab: marked } = openPanel();
  if (saved.list[0]) marked.selectOrClear(saved.list[0]);
  await panel.dismiss();
  expect([panel.isOpen, requests("load")]).toEqual([false, []]);
});

test("a set gets the name of another one only after a question, and replaces that one", async () => {
  const { messages, names, open, requests, saveAs, saved } = await start();
  await open();
  await saveAs("other");
  const rename = async (answer: string) => {
    const [, other] = saved.list;
    const renaming = other && saved.rename(other, "Benelux");
    await waitForAnswers();
    expect(messages.box?.message).toContain("already exists");
    messages.closeBox(answer);
    await renaming;
  };
  await rename("no");
  expect(names()).toEqual(["benelux", "other"]);
  await rename("yes");
  expect([names(), messages.box]).toEqual([["Benelux"], undefined]);
  expect(requests("rename").map(({ isReplace }) => isReplace)).toEqual([
    undefined,
    undefined,
    "true",
  ]);
});

test("a set that the server could not save is not listed", async () => {
  const { messages, names, open, saveAs, server } = await start();
  await open();
  server.fail("filter/save", { status: 500, body: { errorMessage: "No" } });
  await saveAs("north");
  expect(messages.box?.message).toContain("Could not create the specified filter set.");
  expect(names()).toEqual(["benelux"]);
});

test.each(["load", "delete", "rename"] as const)(
  "a set stays in the list if the request to %s it fails",
  async (name) => {
    const { messages, names, open, saved, server } = await start();
    await open();
    server.fail(`filter/${name}`, { status: 500, body: { errorMessage: "No" } });
    if (saved.list[0]) await saved[name](saved.list[0], "new");
    expect(messages.box?.message).toMatch(
      `Could not ${name} the selected filter set. Please ensure`,
    );
    expect(names()).toEqual(["benelux"]);
  },
);

test.each(["standard", "older", "strict"] as const)(
  "a set that was deleted on another device can also be deleted here (%s server)",
  async (name) => {
    const dataSet = DATA_SET[name];
    const { messages, names, open, saved, server } = await start({ dataSet });
    const other = await start({ dataSet, server });
    await open();
    await other.open();
    const [set] = saved.list;
    const [same] = other.saved.list;
    if (!set || !same) throw new Error("There is no set.");
    await other.saved.delete(same);
    expect(await saved.load(set)).toBeUndefined();
    expect(messages.box?.message).toContain("Could not load");
    messages.closeBox();
    await saved.delete(set);
    expect([messages.box, names()]).toEqual([undefined, []]);
  },
);

test("a set that was deleted on another device can be saved again, and then be loaded", async () => {
  const { messages, open, saveAs, saved, server } = await start();
  await open();
  await saveAs("north");
  const other = await start({ server });
  const [first] = other.saved.list;
  if (first) await other.saved.delete(first);
  await saveAs("benelux", "yes");
  const set = saved.findByName("benelux");
  expect(set && (await saved.load(set))).toBeDefined();
  expect(messages.box).toBeUndefined();
});

test("a set stays in the list if a failing server could not delete it", async () => {
  const { messages, names, open, saved, server } = await start();
  await open();
  const [set] = saved.list;
  server.fail("filter", { status: 500, body: { errorMessage: "Busy" }, times: 2 });
  if (set) await saved.delete(set);
  expect(messages.box?.message).toContain("Could not delete");
  expect(names()).toEqual(["benelux"]);
});

test("a set without an id is overwritten under exactly the name that the server has for it", async () => {
  const { open, requests, saveAs, saved } = await start({ dataSet: DATA_SET.strict });
  await open();
  await saveAs("trip");
  const set = saved.findByName("trip");
  if (set) await saved.rename(set, "Trip 2");
  await saveAs("trip 2", "yes");
  expect(requests("save").map(({ filterSetName }) => filterSetName)).toEqual(["trip", "Trip 2"]);
});

test("sets of older servers can be loaded, although they consist only of names and host codes", async () => {
  const { names, open, openPanel, requests, saved } = await start({ dataSet: DATA_SET.older });
  expect(names()).toEqual(["benelux"]);
  const current = await open();
  const { panel, savedSetsTab: marked } = openPanel();
  if (saved.list[0]) marked.selectOrClear(saved.list[0]);
  await panel.applyAndClose();
  expect(requests("load")).toMatchObject([{ filterSetName: "benelux", filterSetId: "-1" }]);
  expect(current.filterSummary).toBe("Benelux");
});

test.each([
  [
    ["a", null, "b"],
    [{ name: "a" }, { name: "b" }],
  ],
  [{ sets: [{ id: "7", name: "a" }, { id: 8 }, "b"] }, [{ id: 7, name: "a" }, { name: "b" }]],
  [null, undefined],
])("the list of sets can be read from %j", (data, sets) => {
  expect(readSavedSets(data)).toEqual(sets);
});

test("opening a copy on the device doesn't replace the list of sets with an outdated one", async () => {
  const { app, device, look, open, save } = await startOffline();
  await save(await open(), "Shelf", "Copy");
  const { savedSets } = app.filters;
  await savedSets.save("north", { selections: {}, date: "", equiv: "" });
  const { entries, openOrSelect } = await look("Shelf");
  if (entries[0]) openOrSelect(entries[0]);
  await expect.poll(() => app.dashboards.current?.isOffline).toBe(true);
  device.page.back();
  device.page.back();
  await expect.poll(() => app.dashboards.current?.isOffline).toBe(false);
  expect(savedSets.findByName("north")).toBeDefined();
});
