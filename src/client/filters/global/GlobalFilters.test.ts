import { expect, test } from "vitest";
import type { SampleServer } from "../../../../sample-server/SampleServer.ts";
import { startClient } from "../../../../tests/startClient.ts";
import { loadTexts } from "../../../shared/text/texts.ts";
import { Features } from "../../connection/Features.ts";
import { waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { Filter, hasCompleteSelection } from "../../widgets/Filter.ts";
import { FilterPanel } from "../FilterPanel.ts";
import { EMPTY_SET, readSelectionSet, toSelectionSet } from "../selectionSet.ts";
import { globalFilterFields } from "./GlobalFilters.ts";
import { readFilterNames, toGlobalFilterRows } from "./globalFilterRows.ts";

const OVERVIEW = "&dashboard=Sales+Overview";
const OTHER = "&dashboard=Store+Manager's+Day";
const ROUTE = `dashboards/${encodeURIComponent('{"path":"/Published/Sales+Overview"}')}`;
const BENELUX = { hostCode: "R-2", name: "Benelux" };

async function start(server?: SampleServer) {
  const started = await startClient(server && { server });
  const { app } = started;
  const { global } = app.filters;
  const { messages } = app;
  /**
   * Opens a dashboard. If the client asks whether to apply the locked filters, closes the question with this
   * answer.
   */
  const open = async (reference: string, answer?: string) => {
    const opening = app.dashboards.showDashboard(reference, { addsHistoryEntry: true });
    await waitForAnswers();
    const question = messages.box?.message;
    if (question) messages.closeBox(answer);
    await opening;
    return { question, summary: app.dashboards.current?.filterSummary };
  };
  const openPanel = () => {
    const interaction = app.dashboards.current?.interaction;
    interaction?.openFilterPanel();
    const panel = interaction?.findOpenCard(FilterPanel);
    if (!panel?.locks) throw new Error("There is nothing to lock.");
    const find = (name: string) => {
      const choice = panel.editors.find(({ title }) => title === name);
      if (!choice) throw new Error(`There is no filter ${name}.`);
      return choice;
    };
    return { filters: panel, panel: panel.panel, locks: panel.locks, find };
  };
  const lock = (name: string) => {
    const { find, locks } = openPanel();
    return locks.toggleLock(find(name).filter);
  };
  /** Returns the locked filters that the server has stored: the names of their members, by key. */
  const kept = async () => {
    const answer = await app.connection.requestData<{ globalFilter: object }>({
      resource: "home",
      requestGlobalFilter: true,
    });
    const set = readSelectionSet(answer.ok && answer.data?.globalFilter);
    const { selections, date } = set ?? EMPTY_SET;
    const names = Object.entries(selections).map(([key, { members }]) => [
      key,
      members.map(({ name }) => name),
    ]);
    return { ...Object.fromEntries(names), ...(date && { date }) };
  };
  return { ...started, global, messages, open, openPanel, lock, kept };
}

/** Starts with one locked filter, which selects the region Benelux. */
async function startLocked(server?: SampleServer) {
  const started = await start(server);
  const { open, openPanel } = started;
  await open(OVERVIEW);
  const { find, locks, panel } = openPanel();
  find("Region").picker.openOrToggleMember(BENELUX);
  await locks.toggleLock(find("Region").filter);
  await panel.applyAndClose();
  return started;
}

test("a locked filter is listed on the home page, and applies to other dashboards after a question", async () => {
  const { app, global, open, server } = await startLocked();
  expect(global.rows).toMatchObject([{ dim: "Region", members: [{ name: "Benelux" }] }]);
  const opened = await open(OTHER, "yes");
  expect(opened).toEqual({
    question: "Do you want to apply your global filters to this dashboard?",
    summary: "Region: Benelux",
  });
  // "Don't ask me again" is ticked by default.
  expect(app.user.showGlobalFilterPrompt).toBe(false);
  expect(await open(OVERVIEW)).toEqual({ question: undefined, summary: "Region: Benelux" });
  const sent = server.requestsFor("dashboard/open").map(({ fields }) => fields.useGlobalFilterSet);
  expect(sent).toEqual(["false", "true", "true"]);
});

test('"No" turns the locked filters off on this device only, and the user can turn them on again', async () => {
  const { app, global, kept, open, server } = await startLocked();
  expect(await open(OTHER, "no")).toMatchObject({ summary: "" });
  expect(await open(OVERVIEW)).toEqual({ question: undefined, summary: "" });
  expect([await kept(), app.user.useGlobalFilters]).toEqual([{ "1 1": ["Benelux"] }, false]);
  const other = await start(server);
  expect((await other.open(OVERVIEW, "yes")).summary).toBe("Region: Benelux");
  await global.turnOn();
  expect((await open(OTHER)).summary).toBe("Region: Benelux");
});

test("after a pause, dashboards open with the filters that the user has locked on another device", async () => {
  const { app, device, open, server } = await start();
  app.user.showGlobalFilterPrompt = false;
  await startLocked(server);
  server.delay("home/globalFilters", 100);
  device.lifecycle.fireEvent("pause");
  device.lifecycle.fireEvent("resume");
  expect((await open(OTHER)).summary).toBe("Region: Benelux");
});

test("the client doesn't ask about locked filters that allow all members", async () => {
  const { open, openPanel } = await startLocked();
  const { find, panel } = openPanel();
  find("Region").clearSelection();
  await panel.applyAndClose();
  expect(await open(OTHER)).toEqual({ question: undefined, summary: "" });
});

test("if the user closes the question or opens another page, the dashboard doesn't open", async () => {
  const { app, messages, open } = await startLocked();
  const { current } = app.dashboards;
  await open(OTHER, undefined);
  expect(app.dashboards.current).toBe(current);
  const opening = app.dashboards.showDashboard(OTHER, { addsHistoryEntry: true });
  await waitForAnswers();
  app.routes.go("settings");
  await opening;
  expect([messages.box, app.pages.tab]).toEqual([undefined, "settingsTab"]);
});

test("the back button closes the question and returns to the previous page", async () => {
  const { app, messages } = await startLocked();
  app.routes.go("home");
  const opening = app.dashboards.showDashboard(OTHER, { addsHistoryEntry: true });
  await waitForAnswers();
  app.device.page.back();
  await opening;
  expect([messages.box, app.pages.shown, app.routes.route]).toEqual([undefined, "homeTab", "home"]);
  app.routes.go(ROUTE);
  await waitForAnswers();
  app.device.page.back();
  await waitForAnswers();
  expect([messages.box, app.pages.shown, app.routes.route]).toEqual([undefined, "homeTab", "home"]);
});

test("if the user closes the question, the address of the dashboard can be opened again later", async () => {
  const { app, messages } = await startLocked();
  app.routes.go("settings");
  app.routes.go(ROUTE);
  await waitForAnswers();
  messages.closeBox();
  await waitForAnswers();
  expect([app.pages.shown, app.routes.route]).toEqual(["settingsTab", "settings"]);
  app.routes.go(ROUTE);
  await waitForAnswers();
  messages.closeBox("yes");
  await expect.poll(() => app.dashboards.current?.filterSummary).toBe("Region: Benelux");
});

test("if the client was started by a link and the user closes the question, the home page opens", async () => {
  const before = await startLocked();
  before.app.session.endVisit();
  const { app, messages } = await start(before.server);
  app.routes.redirect(ROUTE);
  await waitForAnswers();
  expect(messages.box?.message).toContain("global filters");
  messages.closeBox();
  await waitForAnswers();
  expect([app.pages.shown, app.routes.route]).toEqual(["homeTab", "home"]);
});

test("a lost session is renewed before the client asks about locked filters", async () => {
  const { app, server } = await startLocked();
  app.session.endVisit();
  const other = await start(server);
  server.expireSessions();
  other.app.routes.go(ROUTE);
  await expect.poll(() => other.messages.box?.message).toContain("global filters");
  other.messages.closeBox("yes");
  await expect.poll(() => other.app.dashboards.current?.filterSummary).toBe("Region: Benelux");
});

test("if the session is lost while the user answers the question, the answer still counts", async () => {
  const { app, messages, server } = await startLocked();
  app.routes.go(ROUTE);
  await waitForAnswers();
  const { current } = app.dashboards;
  server.expireSessions();
  messages.closeBox("no");
  await expect
    .poll(() => app.dashboards.current !== current && app.pages.shown)
    .toBe("dashboardView");
  expect(app.dashboards.current?.filterSummary).toBe("");
});

test("if the locked filters can't be loaded, dashboards still open with them, and they can't be replaced", async () => {
  const before = await startLocked();
  before.app.session.endVisit();
  const { server } = before;
  server.fail("home/globalFilters", { status: 500, times: 3 });
  const { app, kept, lock, messages, open } = await start(server);
  await waitForAnswers();
  expect(await open(OVERVIEW)).toEqual({ question: undefined, summary: "Region: Benelux" });
  // The client doesn't know which filters are already locked, so it must not replace them.
  await lock("Store");
  expect(messages.box?.message).toBe("Unexpected server error");
  expect(await kept()).toEqual({ "1 1": ["Benelux"] });
  expect(app.user.useGlobalFilters).toBe(true);
  await lock("Store");
  expect(await kept()).toEqual({ "1 1": ["Benelux"], "1 -1": [] });
});

test("after a reload, a changed locked filter updates its lock although the panel couldn't load the locks", async () => {
  const before = await startLocked();
  before.app.session.endVisit();
  const { server } = before;
  // The first request is sent when the dashboard opens, and the second one when the panel opens.
  server.fail("home/globalFilters", { status: 500, times: 2 });
  const { kept, open, openPanel } = await start(server);
  await open(OVERVIEW);
  const { find, panel } = openPanel();
  await waitForAnswers();
  find("Region").picker.openOrToggleMember({ hostCode: "R-1", name: "Ireland" });
  await panel.applyAndClose();
  expect(await kept()).toEqual({ "1 1": ["Benelux", "Ireland"] });
});

test("applying a locked filter updates its lock, and locks that the dashboard doesn't show stay", async () => {
  const { global, kept, lock, open, openPanel } = await startLocked();
  await lock("Department");
  await open(OTHER, "yes");
  const { find, panel } = openPanel();
  find("Region").picker.openOrToggleMember({ hostCode: "R-1", name: "Ireland" });
  find("Dates").picker.openOrToggleMember({ hostCode: "Last year", name: "Last year" });
  await panel.applyAndClose();
  expect(await kept()).toEqual({ "1 1": ["Benelux", "Ireland"], "2 1": [], date: "Last year" });
  // The list also shows the dates that were locked with the filters.
  expect(global.rows.at(-1)?.members).toMatchObject([{ name: "Last year" }]);
  expect((await open(OVERVIEW)).summary).toBe("Last year | Region: Ireland, Benelux");
});

test("one tap locks all filters with the selected dates, and a second tap unlocks them", async () => {
  const { app, global, kept, open, openPanel, server } = await start();
  await open(OTHER);
  const { find, locks } = openPanel();
  find("Dates").picker.openOrToggleMember({ hostCode: "Last year", name: "Last year" });
  await locks.toggleAllLocks();
  expect([Object.keys(await kept()), locks.isAnyLocked]).toEqual([["1 1", "1 -1", "date"], true]);
  await locks.toggleAllLocks();
  expect([await kept(), app.user.useGlobalFilters, global.rows]).toEqual([{}, false, []]);
  const saved = server.requestsFor("filter/save").map(({ fields }) => fields.isGlobal);
  expect(saved).toEqual(["true", "true"]);
});

test("locked dates and prices stay locked in a dashboard that has no filters for them", async () => {
  const { app, global, open } = await start();
  await open(OVERVIEW);
  const region = app.dashboards.current?.filters.filter(({ title }) => title === "Region") ?? [];
  const choices = { date: "Last Month", equiv: "2024" };
  await global.lock(region.filter(hasCompleteSelection), choices);
  const changed = region.map((filter) => filter.withMembers([{ name: "Benelux", value: "R-2" }]));
  expect(await global.lockedSetAfterChange(region, changed)).toMatchObject(choices);
});

test("a changed locked filter only adds the dates to the lock if the user has just selected them", async () => {
  const { app, global } = await startLocked();
  const [region] = app.dashboards.current?.filters ?? [];
  const march = new Filter({ type: "dateWidget", members: [{ name: "March", value: "3" }] });
  if (!region) throw new Error("There is no filter.");
  const before = [region, march];
  const others = region.withMembers([{ name: "Ireland", value: "R-3" }]);
  expect((await global.lockedSetAfterChange(before, [others, march]))?.date).toBe("");
  const february = march.withMembers([{ name: "February", value: "2" }]);
  expect((await global.lockedSetAfterChange(before, [others, february]))?.date).toBe("2");
});

test("default dates are not locked together with all filters", async () => {
  const { global, open, openPanel } = await start();
  await open(OTHER);
  await openPanel().locks.toggleAllLocks();
  expect([global.rows.map(({ dim }) => dim), global.hasEffect]).toEqual([
    ["Region", "Store"],
    false,
  ]);
});

test("locking a filter keeps the filters that were locked on another device", async () => {
  const { global, kept, lock, openPanel, server } = await startLocked();
  await global.turnOff();
  const other = await start(server);
  await other.open(OVERVIEW, "yes");
  await other.lock("Store");
  await lock("Department");
  expect(await kept()).toEqual({ "1 1": ["Benelux"], "1 -1": [], "2 1": [] });

  await other.lock("Card");
  const { find, panel } = openPanel();
  await waitForAnswers();
  find("Store").picker.openOrToggleMember({ hostCode: "S-001", name: "?" });
  await panel.applyAndClose();
  expect(Object.keys(await kept()).sort()).toEqual(["1 -1", "1 1", "2 1", "3 2"]);
});

test.each<[string, (server: SampleServer) => void, string[]]>([
  ["arrives late", (server) => server.delay("home/globalFilters", 100), ["Ireland"]],
  [
    "loads only at the second attempt",
    (server) => server.fail("home/globalFilters", { status: 500 }),
    ["Ireland"],
  ],
  [
    "can't be loaded",
    (server) => server.fail("home/globalFilters", { status: 500, times: 2 }),
    ["Benelux"],
  ],
])(
  '"Apply" keeps the locks from another device, even if the list of locks %s',
  async (_, hinder, left) => {
    const { app, kept, openPanel, server } = await startLocked();
    const other = await start(server);
    await other.open(OVERVIEW, "yes");
    await other.lock("Store");
    hinder(server);
    const { find, panel } = openPanel();
    await waitForAnswers();
    find("Region").clearSelection();
    find("Region").picker.openOrToggleMember({ hostCode: "R-1", name: "Ireland" });
    await panel.applyAndClose();
    expect(app.dashboards.current?.filterSummary).toBe("Region: Ireland");
    server.delay("home/globalFilters", 0);
    expect(await kept()).toEqual({ "1 1": left, "1 -1": [] });
  },
);

test("clearing the locks needs a confirmation, and turning them on loads those from another device", async () => {
  const { global, kept, messages, server } = await startLocked();
  const clear = async (answer: string) => {
    const clearing = global.unlockAllAfterConfirmation();
    messages.closeBox(answer);
    await clearing;
    return [global.isTurnedOn, Object.keys(await kept())];
  };
  expect(await clear("no")).toEqual([true, ["1 1"]]);
  expect(await clear("yes")).toEqual([false, []]);
  const other = await start(server);
  await other.open(OVERVIEW);
  await other.lock("Store");
  await global.turnOn();
  expect([global.isTurnedOn, global.rows.map(({ dim }) => dim)]).toEqual([true, ["Store"]]);
  expect(await kept()).toEqual({ "1 -1": [] });
});

test("the locked filters stay off if the locks from another device can't be loaded", async () => {
  const { global, kept, messages, server } = await startLocked();
  await global.turnOff();
  const other = await start(server);
  await other.open(OVERVIEW, "yes");
  await other.lock("Store");
  server.fail("home/globalFilters", { status: 500 });
  await global.turnOn();
  expect([global.isTurnedOn, messages.box]).toEqual([false, expect.anything()]);
  expect(await kept()).toEqual({ "1 1": ["Benelux"], "1 -1": [] });
});

test("a collection can be locked and saved in a filter set, and filters dashboards in both cases", async () => {
  const { app, global, open, openPanel } = await start();
  await open("&dashboard=Own+Choices+of+Members");
  const { filters } = openPanel();
  const collection = { id: 2, categoryId: 1, keyDimension: { keyId: 1, dimId: -1 } };
  const ports = new Filter({ type: "collection", group: "workspace", keyId: 1, collection });
  ports.identifier = "collection_1_null_2";
  const { filter } = filters.addFilter(ports);
  filters.savedSetsTab.openNewSetCard({} as Element);
  filters.savedSetsTab.newSetCard?.setTypedName("harbours");
  await filters.savedSetsTab.newSetCard?.save();
  await filters.locks?.toggleLock(filter);
  filters.panel.cancelPage();
  await global.load();
  expect(global.rows).toMatchObject([{ dim: "Store", collectionName: "Ports" }]);
  expect((await open(OVERVIEW, "yes")).summary).toBe("Ports [Brindle & Rowe]");

  await global.turnOff();
  expect((await open(OVERVIEW)).summary).toBe("");
  const again = openPanel().filters;
  const harbours = app.filters.savedSets.findByName("harbours");
  if (harbours) again.savedSetsTab.selectOrClear(harbours);
  await again.panel.applyAndClose();
  expect(app.dashboards.current?.filterSummary).toBe("Ports [Brindle & Rowe]");
  const { editors, panel } = openPanel().filters;
  const dates = editors.find(({ filter }) => filter.isDateFilter);
  dates?.picker.openOrToggleMember({ hostCode: "Last year", name: "Last year" });
  await panel.applyAndClose();
  expect(app.dashboards.current?.filterSummary).toBe("Last year | Ports [Brindle & Rowe]");
});

test("the summary shows locked filters even if the server sends only some of their names", async () => {
  const texts = await loadTexts("english");
  const globalFilter = {
    dimensionSelections: {
      "1 2": [{ name: "a", value: "A" }],
      "3 4": [{ name: "All", value: "*****ALL MEMBERS*****" }],
      "1 2 7 1": [],
      collection_1_2_8: [],
      "5 6": null,
    },
    excludeMap: { "1 2": true, "1 2 7 1": true },
    equivSelection: "2024",
    dateSelection: "",
  };
  const keyDimIdToGlobalFilterInfoMap = {
    "1 2": { keyDimName: "Store.Region" },
    "1 2 7 1": { keyDimName: "Store.Reg. No.", collectionDisplayText: "Harbours" },
  };
  const set = readSelectionSet(globalFilter);
  const names = readFilterNames({ keyDimIdToGlobalFilterInfoMap });
  expect(set && toGlobalFilterRows(set, names, texts)).toEqual([
    { filterId: "1 2", dim: "Region", members: [{ name: "a", value: "A" }], isExcluded: true },
    { filterId: "3 4", dim: "4", members: [], isExcluded: false },
    { filterId: "1 2 7 1", dim: "Reg. No.", collectionName: "Harbours", isExcluded: true },
    {
      filterId: "equiv",
      dim: "Equiv",
      members: [{ name: "2024", value: "2024" }],
      isExcluded: false,
    },
  ]);
});

test("excluded members are sent by key and dimension, even if the server identifies filters by ids", () => {
  const filter = new Filter({
    id: 7,
    type: "dimensionFilter",
    dimFilterType: "exclude",
    properties: { keyDim: { keyId: 1 } },
    selectedOptions: [{ value: "R-2" }],
  });
  const set = toSelectionSet([filter].filter(hasCompleteSelection), new Features());
  expect(globalFilterFields(set)).toMatchObject({
    globalFilterSetDimensions: JSON.stringify({
      7: [JSON.stringify({ value: "R-2", name: "R-2" })],
    }),
    globalFilterExcludeMap: JSON.stringify({ "1 -1": true }),
  });
});
