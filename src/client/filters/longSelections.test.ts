import { expect, test } from "vitest";
import { countMonthsSinceYearZero } from "../../../sample-server/company/calendar.ts";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { ServerState } from "../../../sample-server/ServerState.ts";
import { toObjects } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import { ChartContent } from "../chart-widgets/ChartContent.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import { openSample, waitForAnswers, widgetOf } from "../dashboard/dashboardFixture.ts";
import { createFilterSearchPurpose } from "../interaction/search/SearchPurpose.ts";
import { startOffline } from "../offline/offlineFixture.ts";
import { Filter, hasCompleteSelection } from "../widgets/Filter.ts";
import { filtersOfWidget, restoreCompleteSelections } from "./completeSelections.ts";
import { FilterPanel } from "./FilterPanel.ts";
import { isWidgetFilter } from "./selections.ts";

const LEFT_OUT = "S-01";
const DEPARTMENTS = 8;

const { days, dimensions, history } = new ServerState().company;

/**
 * This year's sales of each department in all stores except `LEFT_OUT`, calculated from the figures of each
 * day.
 */
const EXPECTED = Object.fromEntries(
  dimensions.department.members.map(({ name }, department) => {
    const length = days.last - days.first + 1;
    const yearOf = (day: number) => Math.floor(countMonthsSinceYearZero(day) / 12);
    let sum = 0;
    dimensions.store.members.forEach(({ hostCode }, store) => {
      const start = (store * dimensions.department.members.length + department) * length;
      for (let day = days.first; day <= days.last; day++) {
        const isCounted = hostCode !== LEFT_OUT && yearOf(day) === yearOf(days.last);
        if (isCounted) sum += history.baseFigures.sales[start + day - days.first] ?? 0;
      }
    });
    return [name, Math.round(sum)];
  }),
);

/** Opens a dashboard, and selects all stores except one in the filter panel. */
async function start(dataSet: number) {
  const started = await startOffline(dataSet);
  const { app, server } = started;
  const current = () => {
    if (!app.dashboards.current) throw new Error("There is no dashboard.");
    return app.dashboards.current;
  };
  const choose = async (title: string, isWanted: (hostCode: string) => boolean) => {
    current().interaction.openFilterPanel();
    const filters = current().interaction.findOpenCard(FilterPanel);
    const choice = filters?.editors.find((each) => each.title === title);
    if (!filters || !choice) throw new Error(`There is no filter ${title}.`);
    filters.openFilter(choice);
    await waitForAnswers();
    const { list, selection, openOrToggleMember } = choice.picker;
    const before = selection.hostCodes;
    const changed = list.members.filter(
      ({ hostCode }) => isWanted(hostCode) !== before.has(hostCode),
    );
    for (const member of changed) openOrToggleMember(member);
    await filters.panel.applyAndClose();
    await waitForAnswers();
  };
  /** Returns the figures of a widget. Reloads them first, unless the dashboard is a copy on the device. */
  const figures = async (dashboard: Dashboard = current()) => {
    const widget = widgetOf(dashboard, DEPARTMENTS);
    if (!dashboard.isOffline) await dashboard.reloadFailedWidget(widget);
    await waitForAnswers();
    const { series, xAxis } = dashboard.contentOf(widget, ChartContent).chartOptions;
    const names = xAxis?.[0]?.categories ?? [];
    const points = series?.[0]?.data ?? [];
    return Object.fromEntries(
      names.map((name, index) => [name, Math.round((points[index] as { y: number }).y)]),
    );
  };
  await app.dashboards.showDashboard("&dashboard=Store Manager's Day", { addsHistoryEntry: true });
  await waitForAnswers();
  await choose("Store", (hostCode) => hostCode !== LEFT_OUT);
  const check = async (when: string) => {
    expect(await figures(), when).toEqual(EXPECTED);
    expect(server.refusals).toEqual([]);
    expect(app.messages.box).toBeUndefined();
  };
  /** Restarts the server. The client then has to sign in again. */
  const restart = async () => {
    server.restart();
    expect(await current().update(undefined)).toBe(true);
    await waitForAnswers();
  };
  return { ...started, check, choose, current, restart };
}

async function saveAs(app: App, name: string): Promise<string> {
  const { current } = app.dashboards;
  if (current) app.catalogue.openSaveAsPanel(current);
  const { saveAs } = app.catalogue;
  await expect.poll(() => saveAs?.serverPicker.isLoading).toBe(false);
  await saveAs?.serverPicker.open("/Private/");
  saveAs?.setNewDashboardName(name);
  await saveAs?.saveAtServer();
  return current?.description.id ?? "";
}

test.each(["standard", "strict", "older"] as const)(
  "a selection of 24 stores stays complete in explored widgets, after restarts and in copies (%s server)",
  async (name) => {
    const { app, check, choose, current, device, look, restart, save, server } = await start(
      DATA_SET[name],
    );
    await check("once they are chosen");

    const source = current();
    if (name !== "older") {
      await app.dashboards.exploreWidget(widgetOf(source, DEPARTMENTS));
      await expect.poll(() => app.dashboards.current).not.toBe(source);
      expect(server.requestsFor("dashboard/spawn")[0]?.fields.sid).toBe(source.sid);
      await check("in a widget that is explored");
      device.page.back();
      await waitForAnswers();
      await expect.poll(() => app.dashboards.current?.openedId).toBe(source.openedId);
      await check("back from there");
    }

    await restart();
    await check("after the server has started anew");
    await choose("Region", (hostCode) => hostCode === "R-2");
    await choose("Region", () => false);
    await check("after another filter was cleared");

    expect(await save(current(), "Cellar", "Mine")).toBe(true);
    await restart();
    const saved = await look("Cellar");
    saved.startSelecting("sync");
    saved.selectAll();
    await saved.runTaskOnSelection();
    await app.offline.openCopy(saved.entries[0]?.id ?? "");
    await check("in a copy that was renewed");
  },
);

test.each([
  ["is completed from the previous answer", false],
  ["stays incomplete if it excludes the members now", true],
])("a selection of which the server lists only some members %s", (_, isExclude) => {
  const members = dimensions.store.members.map(({ hostCode }) => ({ value: hostCode }));
  const about = { type: "filterWidget", group: "workspace", keyId: 1, dimId: -1 };
  const before = new Filter({ ...about, members });
  before.setCompleteMembers(members);
  const listed = new Filter({ ...about, members: members.slice(0, 10), isExclude });
  restoreCompleteSelections([listed], [before], true);
  expect(listed.chosenMembers).toHaveLength(isExclude ? 10 : members.length);
});

test("the user can stop waiting for the members of a long selection", async () => {
  const { app, dashboard, server } = await openSample("Sales Overview");
  const about = { type: "filterWidget", group: "workspace", keyId: 1, dimId: -1 };
  server.delay("*", 60_000);
  const pendingFilters = dashboard.loadCompleteFilters([
    new Filter({ ...about, members: [{ value: LEFT_OUT }] }),
  ]);
  await waitForAnswers();
  app.mask.cancel?.();
  expect(await pendingFilters).toBeUndefined();
  expect([app.mask.isBlocking, app.messages.box]).toEqual([false, undefined]);
});

test("a long selection in a saved dashboard stays complete after the server has restarted, and in copies", async () => {
  const { app, check, current, restart, save } = await start(DATA_SET.strict);
  const id = await saveAs(app, "All but One");
  const saved = current();
  await app.dashboards.exploreWidget(widgetOf(saved, DEPARTMENTS));
  await expect.poll(() => app.dashboards.current).not.toBe(saved);
  await check("in a widget that is explored after saving");

  await app.dashboards.showDashboard(id, { addsHistoryEntry: true });
  await waitForAnswers();
  await restart();
  await check("in the saved dashboard");
  expect(await save(current(), "Cellar", "Mine")).toBe(true);
});

test("when a dashboard opens, the members of its long selections are requested one after the other", async () => {
  const { app, choose, current, server } = await start(DATA_SET.standard);
  await choose("Region", (hostCode) => hostCode !== "R-6");
  const id = await saveAs(app, "Two Long Ones");
  const path = "dashboard/getKeyDimMembers";
  server.forgetRequests();
  server.delay(path, 500);
  await app.dashboards.showDashboard(id, { addsHistoryEntry: true });
  await expect.poll(() => server.requestsFor(path)).not.toEqual([]);
  const requestedPages = server.requestsFor(path).map((each) => each.fields.filterRetrievalParams);
  expect(new Set(requestedPages).size).toBe(1);
  await expect.poll(() => current().filters.every(hasCompleteSelection)).toBe(true);
});

test("a change to a long selection in the path of a widget isn't reverted", async () => {
  const { dashboard, server } = await openSample("Sales Overview", { dataSet: DATA_SET.strict });
  const widget = () => widgetOf(dashboard, 1);
  const find = () => toObjects(widget().filters).find(({ title }) => title === "Store") ?? {};
  const key = String(find().identifier);
  const codes = dimensions.store.members.map(({ hostCode }) => hostCode).slice(0, 21);
  const [before, after] = [codes.slice(0, 20), codes.toSpliced(19, 1)];
  const dimension = { [key]: before.map((value) => ({ value })) };
  await dashboard.update(widget(), {
    downLevel: { widgetFilters: { dimension }, dateSetupId: null },
  });
  const members = after.map((hostCode) => ({ hostCode, name: hostCode }));
  await dashboard.update(
    widget(),
    createFilterSearchPurpose(find(), dashboard, false).createUpdate(members),
  );
  const [whole] =
    (await dashboard.loadCompleteFilters(filtersOfWidget(dashboard, widget()), widget())) ?? [];
  expect(whole?.chosenMembers.map(({ value }) => value)).toEqual(after);
  expect(server.refusals).toEqual([]);
});

const UNNAMED = ["collection_1_null_null_one", "collection_1_null_null_other"];

test.each<[string, string[], boolean]>([
  ["for two date setups of a widget", ["1 -1 1", "1 -1 2"], true],
  ["in a widget, without a saved collection", UNNAMED, true],
  ["without a saved collection", UNNAMED, false],
])(
  "two long selections of stores %s stay separate in a saved dashboard",
  async (_, keys, isOwn) => {
    const dataSet = DATA_SET.strict;
    const { app, dashboard, server } = await openSample("Several Dates", { dataSet });
    const stores = dimensions.store.members.map(({ hostCode: value, name }) => ({ value, name }));
    const choices = [stores.slice(0, 18), stores.slice(4)];
    const dimension = Object.fromEntries(keys.map((key, index) => [key, choices[index]]));
    const about = { type: "tempCollection", group: "workspace", keyId: 1, knowsAll: true };
    const added = keys.map(
      (identifier) => new Filter({ ...about, identifier, members: dimension[identifier] }),
    );
    const isDone = isOwn
      ? dashboard.update(widgetOf(dashboard, 1), {
          downLevel: { widgetFilters: { dimension }, dateSetupId: null },
        })
      : dashboard.update(undefined, { filters: [...dashboard.filters, ...added] });
    expect(await isDone).toBe(true);

    await app.dashboards.showDashboard(await saveAs(app, "Two"), { addsHistoryEntry: true });
    await waitForAnswers();
    const { current: opened = dashboard } = app.dashboards;
    const widget = widgetOf(opened, 1);
    const whole = isOwn
      ? await opened.loadCompleteFilters(
          filtersOfWidget(opened, widget).filter(isWidgetFilter),
          widget,
        )
      : await opened.loadCompleteFilters(opened.filters);
    const chosen = whole?.filter(({ keyId }) => keyId === 1).map((filter) => filter.chosenMembers);
    expect(chosen?.filter(({ length }) => length > 0)).toMatchObject(choices);
    expect(server.refusals).toEqual([]);
  },
);
