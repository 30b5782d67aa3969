import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { openGrid } from "../host/viewerFixture.ts";
import { areAllSelected, ImportState } from "./ImportState.ts";

const fired = vi.fn();
let page: Awaited<ReturnType<typeof openGrid>>;

beforeEach(async () => {
  page = await openGrid("Sales Overview", "Sales and Plan by Region", DATA_SET.strict);
  vi.stubGlobal("GlobalEvents", { fireEvent: fired });
  fired.mockClear();
});
afterEach(() => vi.unstubAllGlobals());

const findId = async (name: string): Promise<string> => {
  const entries = await (await fetch("api/dashboards")).json();
  return entries.find((entry: { name: string }) => entry.name === name).id;
};

async function turnTo(name: string) {
  const state = new ImportState(await findId(name));
  await state.reloadDashboardContent();
  page.server.forgetRequests();
  return state;
}

const sent = () => page.server.requests.map(({ json }) => json);
const events = () => fired.mock.calls.map(([name]) => name);

test("only the selected parts are imported into the open dashboard", async () => {
  const state = await turnTo("Peak Season");
  const [first, second] = state.widgets;
  if (first && second) {
    state.toggleWidget(first);
    state.toggleWidget(second);
  }
  const [group] = state.groupedSettings;
  const background = group?.settings?.find(({ key }) => key === "background");
  if (group && background) state.toggleSetting(group, background);
  await state.importSelected();
  expect(sent()).toEqual([
    {
      widgetIdsToImport: [first?.id, second?.id],
      settingsToImport: ["background"],
      filterItems: [],
      sourceDashboardId: state.dashboardId,
      destinationDashboardSID: page.sid,
    },
  ]);
  expect(events()).toEqual(["importdashboardfinished", "processDashboardContext"]);
  const { widgets, preferences } = fired.mock.calls[1]?.[1] ?? {};
  const titles: string[] = widgets.map(({ title }: { title: string }) => title);
  expect(titles).toContain("Sales and Plan by Region");
  expect(titles).toEqual(expect.arrayContaining([first?.title, second?.title]));
  const ids = widgets.map(({ id }: { id: number }) => id);
  expect(new Set(ids).size).toBe(ids.length);
  expect(preferences.dashboardBackgroundColor).toBe("#E8EEF4");
});

test("late answers about a previously selected source are ignored", async () => {
  const state = await turnTo("Peak Season");
  const { widgets } = state;
  page.server.delay("viewer/api/importfromdashboard/details", 50, 1);
  const late = state.changeSourceDashboard(await findId("Grids"));
  await state.changeSourceDashboard(await findId("Peak Season"));
  await late;
  expect(state.widgets).toEqual(widgets);
});

test("the import goes to the dashboard in which the user made the selection, and the next one doesn't change", async () => {
  const state = await turnTo("Peak Season");
  state.setAllSelected(true);
  let confirm = () => {};
  state.importWhenResolved(
    new Promise<void>((resolve) => {
      confirm = resolve;
    }),
  );
  vi.stubGlobal("RuntimeConfig", { ...globalThis.RuntimeConfig, getSID: () => "next" });
  confirm();
  await vi.waitFor(() => expect(events()).toEqual(["importdashboardfinished"]));
  expect(sent()).toMatchObject([{ destinationDashboardSID: page.sid }]);
});

test("if an import is refused, the page shows the reason, even if another dashboard is open now", async () => {
  const state = await turnTo("Peak Season");
  state.setAllSelected(true);
  page.server.fail("viewer/api/importfromdashboard", {
    status: 409,
    body: { errorMessage: "Gone." },
  });
  vi.stubGlobal("RuntimeConfig", { ...globalThis.RuntimeConfig, getSID: () => "next" });
  await state.importSelected(page.sid);
  expect(fired.mock.calls).toEqual([["error", { msg: "Gone." }], ["importdashboardfinished"]]);
});

test("if the source dashboard has been deleted, the import fails with this reason", async () => {
  vi.stubGlobal("RESOURCES", { KMAN_DASHBOARD_NOT_FOUND: "It is gone." });
  const state = await turnTo("Peak Season");
  state.setAllSelected(true);
  page.server.fail("viewer/api/importfromdashboard", { status: 404, body: "" });
  await state.importSelected();
  expect(fired.mock.calls).toEqual([
    ["error", { msg: "It is gone." }],
    ["importdashboardfinished"],
  ]);
});

test("after a lost answer, the message warns that a second import could duplicate widgets", async () => {
  vi.stubGlobal("RESOURCES", { IMPORT_UNCERTAIN: "Look first." });
  const state = await turnTo("Peak Season");
  state.setAllSelected(true);
  page.server.fail("viewer/api/importfromdashboard", { status: 504, body: "<html>" });
  await state.importSelected();
  expect(fired.mock.calls).toEqual([
    ["error", { msg: "Look first." }],
    ["importdashboardfinished"],
  ]);
});

test("imported filters apply to the open dashboard", async () => {
  const address = `api/importfromdashboard/details/${await findId("Grids")}`;
  const { filterItems } = await (await fetch(address)).json();
  const state = await turnTo("Grids");
  const [item] = state.filterItems;
  if (item) state.toggleFilterItem(item);
  await state.importSelected();
  // The filter is sent back as it came, because the server also needs fields that the dialog doesn't show.
  expect(sent()).toMatchObject([{ filterItems: [{ ...filterItems[0], selected: true }] }]);
  const { filterList } = fired.mock.calls[1]?.[1] ?? {};
  expect(filterList.map(({ name }: { name: string }) => name)).toContain(item?.name);
});

test("settings are sent with the server's own keys, which may be numbers", async () => {
  const groupedSettings = [{ group: "Look", settings: [{ key: 3 }, { key: "theme" }] }];
  const state = await turnTo("Grids");
  page.server.fail("viewer/api/importfromdashboard/details", {
    status: 200,
    body: { groupedSettings, widgets: null },
  });
  await state.reloadDashboardContent();
  page.server.forgetRequests();
  state.setAllSelected(true);
  await state.importSelected();
  expect(sent()).toMatchObject([{ settingsToImport: [3, "theme"] }]);
});

test("if nothing is selected, no request is sent, and the same promise counts only once", async () => {
  const state = await turnTo("Peak Season");
  const promise = Promise.resolve();
  state.importWhenResolved(promise);
  state.importWhenResolved(promise);
  await vi.waitFor(() => expect(events()).toEqual(["importdashboardfinished"]));
  expect(sent()).toEqual([]);
});

test("if the page passes a new promise for each render, the selection is only imported once", async () => {
  const state = await turnTo("Peak Season");
  state.setAllSelected(true);
  const confirmed = Promise.resolve();
  const draw = () => state.importWhenResolved(confirmed.then());
  draw();
  draw();
  await vi.waitFor(() => expect(events()).toContain("processDashboardContext"));
  draw();
  await vi.waitFor(() => expect(events()).toHaveLength(3));
  expect(sent()).toHaveLength(1);
});

test.each([500, 200])(
  "a failed import shows the reason and keeps the selection: status %i",
  async (status) => {
    const state = await turnTo("Peak Season");
    state.setAllSelected(true);
    const body = { errorMessage: "It is full." };
    page.server.fail("viewer/api/importfromdashboard", { status, body });
    await state.importSelected();
    expect(fired.mock.calls).toEqual([
      ["error", { msg: "It is full." }],
      ["importdashboardfinished"],
    ]);
    expect(state.isEverythingSelected).toBe(true);
    expect(state.isImporting).toBe(false);
  },
);

test("if the import starts before the lists have loaded, the user must first select something", async () => {
  vi.stubGlobal("RESOURCES", { CHOOSE_WHAT_TO_IMPORT: "Choose." });
  const state = new ImportState(await findId("Peak Season"));
  void state.reloadDashboardContent();
  await state.importSelected();
  expect(state.widgets).not.toEqual([]);
  expect(fired.mock.calls).toEqual([["error", { msg: "Choose." }], ["importdashboardfinished"]]);
});

test.each([
  { name: "the result is shown", status: undefined, told: ["processDashboardContext"] },
  { name: "a refusal is reported", status: 500, told: ["error"] },
  { name: "another dashboard doesn't change", status: undefined, other: "7", told: [] },
])("if the user leaves during an import, $name", async ({ status, other, told }) => {
  const state = await turnTo("Peak Season");
  state.setAllSelected(true);
  if (status) page.server.fail("viewer/api/importfromdashboard", { status });
  const importing = state.importSelected();
  state.close();
  if (other) vi.stubGlobal("RuntimeConfig", { ...globalThis.RuntimeConfig, getSID: () => other });
  await importing;
  expect(events()).toEqual(told);
});

test("after the page has replaced the import state, only the new one imports", async () => {
  const [replaced, next] = [await turnTo("Peak Season"), await turnTo("Peak Season")];
  replaced.close();
  next.setAllSelected(true);
  const promise = Promise.resolve();
  replaced.importWhenResolved(promise);
  next.importWhenResolved(promise);
  await vi.waitFor(() => expect(events()).toContain("processDashboardContext"));
  expect(events()).toEqual(["importdashboardfinished", "processDashboardContext"]);
});

test("a section is checked while everything in it is selected", async () => {
  const state = await turnTo("Grids");
  const checked = () => [
    state.isEverythingSelected,
    areAllSelected(state.widgets),
    areAllSelected(state.filterItems),
  ];
  state.setAllSelected(true);
  expect(checked()).toEqual([true, true, true]);
  const [widget] = state.widgets;
  if (widget) state.toggleWidget(widget);
  expect(checked()).toEqual([false, false, true]);
  state.toggleAllWidgets();
  expect(checked()).toEqual([true, true, true]);
  state.toggleAllWidgets();
  expect(checked()).toEqual([false, false, true]);
});

test("a deleted source dashboard shows an error, and only the last selected source is loaded", async () => {
  vi.stubGlobal("RESOURCES", { KMAN_DASHBOARD_NOT_FOUND: "Not found" });
  const state = await turnTo("Peak Season");
  await state.changeSourceDashboard("gone");
  expect(state.errorText).toBe("Not found");
  expect(state.isEverythingSelected).toBe(false);
  const [grids, charts] = [await findId("Grids"), await findId("Charts")];
  await Promise.all([state.changeSourceDashboard(charts), state.changeSourceDashboard(grids)]);
  expect(state.errorText).toBeUndefined();
  expect(state.widgets.map(({ title }) => title)).toContain("Stores (Regular)");
  expect(state.widgets.map(({ title }) => title)).not.toContain("Doughnut");
});

test("each group of settings has its own checkbox, and empty groups are hidden", async () => {
  const settings = [{ key: 1 }, { key: 2 }];
  const groupedSettings = [{ group: "Maps", settings: [] }, { settings }, { group: 7, settings }];
  const widgets = [{ id: 1, title: 2026 }];
  vi.stubGlobal("fetch", async () => Response.json({ widgets, groupedSettings }));
  const state = new ImportState("7");
  await state.reloadDashboardContent();
  expect(state.widgets.map(({ title }) => title)).toEqual(["2026"]);
  expect(state.groupedSettings.map(({ group }) => group)).toEqual([undefined, "7"]);
  const checked = () => state.groupedSettings.map(({ settings }) => areAllSelected(settings));
  const toggle = (index: number) => {
    const group = state.groupedSettings[index];
    if (group) state.toggleSettingGroup(group);
    return checked();
  };
  expect([toggle(1), toggle(0), toggle(1)]).toEqual([
    [false, true],
    [true, true],
    [true, false],
  ]);
});
