import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { startClient } from "../../../../tests/startClient.ts";
import { startDashboards, waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { removeReplacedChoices } from "../../dashboard/removeReplacedChoices.ts";
import { FilterPanel } from "../../filters/FilterPanel.ts";
import { EMPTY_SELECTION, Filter } from "../Filter.ts";
import { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import { WidgetParameters } from "../WidgetParameters.ts";
import { ButtonWidget } from "./ButtonWidget.ts";
import { syncButtonSteps } from "./buttonSteps.ts";

const ANTWERP = { name: "Antwerp", value: "S-08", selected: true };

async function openStoreDay(dataSet: number = DATA_SET.standard) {
  const { app, server } = await startClient({ dataSet });
  const reference = JSON.stringify({ path: "/Published/Store+Manager's+Day" });
  await app.dashboards.showDashboard(encodeURIComponent(reference));
  await waitForAnswers();
  const { current } = app.dashboards;
  if (!current) throw new Error("The dashboard did not open.");
  const find = (title: string) => {
    const widget = current.widgets.find((each) => each.title === title);
    if (!widget) throw new Error(`There is no ${title}.`);
    return { widget, button: current.contentOf(widget, ButtonWidget) };
  };
  server.forgetRequests();
  /** The drill steps of this button in the last request. */
  const sentSteps = ({ widget }: ReturnType<typeof find>) => {
    const { fields } = server.requestsFor("dashboard/update").at(-1) ?? {};
    const entries: { id: number; downLevels: object[] }[] = JSON.parse(fields?.widgets ?? "[]");
    return entries.find(({ id }) => id === widget.id)?.downLevels;
  };
  const storesIn = (filters = current.filters) =>
    filters.find(({ title }) => title === "Store")?.chosenMembers ?? [];
  return { app, current, find, sentSteps, server, storesIn };
}

test("a filter button is released by a second tap, and all requests contain its state", async () => {
  const { current, find, sentSteps, storesIn } = await openStoreDay();
  const antwerp = find("Only Antwerp");
  await antwerp.button.performButtonAction();
  expect(sentSteps(antwerp)?.at(-1)).toMatchObject({ applyButtonFilters: true });
  expect(antwerp.button.isPressed).toBe(true);
  expect(storesIn()).toEqual([ANTWERP]);

  await current.update(find("Sales by Day").widget);
  expect(sentSteps(antwerp)?.at(-1)).toMatchObject({
    applyButtonFilters: true,
    appliedFiltersMap: { "1 -1": true },
  });

  await antwerp.button.performButtonAction();
  expect(sentSteps(antwerp)?.at(-1)).toMatchObject({ applyButtonFilters: false });
  expect([antwerp.button.isPressed, storesIn()]).toEqual([false, []]);
  await current.update(find("Sales by Day").widget);
  expect(sentSteps(antwerp)).toMatchObject([{ applyButtonFilters: false }]);
  expect(sentSteps(antwerp)).toHaveLength(1);
});

test("after a failed tap, the button is not pressed and requests don't contain the step", async () => {
  const { app, current, find, sentSteps, server } = await openStoreDay();
  const antwerp = find("Only Antwerp");
  const before = current.parameters.getWidgetParameter(antwerp.widget.id, "downLevels");
  server.fail("dashboard/update", { status: 500 });
  await antwerp.button.performButtonAction();
  expect(antwerp.button.isPressed).toBe(false);
  expect(app.messages.box).toBeDefined();
  await current.update(find("Sales by Day").widget);
  expect(sentSteps(antwerp)).toEqual(before);
});

test("if the answer to a tap was lost, the next tap applies the button's filters", async () => {
  const { app, find, server, storesIn } = await openStoreDay();
  const antwerp = find("Only Antwerp");
  server.fail("dashboard/update", { status: 0, isDone: true });
  await antwerp.button.performButtonAction();
  await waitForAnswers();
  app.messages.closeBox();
  await antwerp.button.performButtonAction();
  expect([antwerp.button.isPressed, storesIn()]).toEqual([true, [ANTWERP]]);
});

test("an answer to an earlier request doesn't revert a tap on a button", async () => {
  const { current, find, sentSteps, server, storesIn } = await openStoreDay();
  const antwerp = find("Only Antwerp");
  server.delay("dashboard/update", 30);
  const late = current.update(antwerp.widget);
  await waitForAnswers();
  server.delay("dashboard/update", 60);
  await Promise.all([late, antwerp.button.performButtonAction()]);
  server.delay("dashboard/update", 0);
  await current.update(find("Sales by Day").widget);
  expect(storesIn()).toEqual([ANTWERP]);
  expect(sentSteps(antwerp)?.at(-1)).toMatchObject({ applyButtonFilters: true });
});

test.each([
  ["", DATA_SET.standard],
  [" at an older server", DATA_SET.older],
])(
  "a choice in the filter panel replaces the filters that a button has set%s",
  async (_, dataSet) => {
    const { current, find, sentSteps, server, storesIn } = await openStoreDay(dataSet);
    const antwerp = find("Only Antwerp");
    const days = find("Last 30 Days");
    await antwerp.button.performButtonAction();
    await days.button.performButtonAction();
    expect([antwerp.button.isPressed, days.button.isPressed]).toEqual([true, true]);

    const choose = async (title: string, hostCode: string, name: string) => {
      current.interaction.openFilterPanel();
      const panel = current.interaction.findOpenCard(FilterPanel);
      const choice = panel?.editors.find((each) => each.title === title);
      choice?.picker.openOrToggleMember({ hostCode, name });
      return panel?.panel.applyAndClose();
    };
    server.fail("dashboard/update", { status: 500 });
    await choose("Store", "S-09", "Ghent");
    await current.update(find("Sales by Day").widget);
    expect(sentSteps(antwerp)?.at(-1)).toMatchObject({ applyButtonFilters: true });

    await choose("Store", "S-09", "Ghent");
    expect(sentSteps(antwerp)).not.toContainEqual(
      expect.objectContaining({ applyButtonFilters: true }),
    );
    expect(storesIn().map(({ name }) => name)).toEqual(["Antwerp", "Ghent"]);
    expect([antwerp.button.isPressed, days.button.isPressed]).toEqual([false, true]);

    await choose("Dates", "Year to date", "Year to date");
    expect(days.button.isPressed).toBe(false);
  },
);

test("filters that a button had set before the dashboard was shared can be changed", async () => {
  const { app, current, find } = await openStoreDay();
  const figures = () => {
    const shown = app.dashboards.current?.widgets.find(({ title }) => title === "Sales by Day");
    return JSON.stringify(shown?.chart?.series);
  };
  const before = figures();
  await find("Only Antwerp").button.performButtonAction();
  await find("Last 30 Days").button.performButtonAction();
  const saved = await current.saveOrShare<{ message: string }>({ action: "share", layout: "{}" });
  const path = (saved.ok && saved.data?.message) || "";
  await app.dashboards.showDashboard(path, { addsHistoryEntry: true });
  await waitForAnswers();
  const shared = app.dashboards.current;
  expect(shared?.filterSummary).toBe("Last 30 days | Store: Antwerp");
  expect(figures()).not.toBe(before);
  const filters = shared?.filters.map((filter) =>
    filter.isMemberFilter ? filter.withSelection(EMPTY_SELECTION) : filter.withMembers([]),
  );
  await shared?.update(undefined, { filters: filters ?? [] });
  await waitForAnswers();
  expect(shared?.filterSummary).toBe("");
  expect(figures()).toBe(before);
});

test("a changed filter is removed from both buttons that have set it", () => {
  const pressed = { applyButtonFilters: true, appliedFiltersMap: { "1 1": true } };
  const parameters = new WidgetParameters(
    [7, 8].map((id) => ({ id, downLevels: [{ ...pressed }] })),
  );
  // The filter only names the button that was pressed last.
  const filter = new Filter({ type: "filterWidget", widgetId: 8, keyId: 1, dimId: 1 });
  removeReplacedChoices({ filters: [], parameters, widgets: [] }, { filters: [filter] });
  expect(parameters.toList().flatMap(({ downLevels }) => downLevels)).toEqual([]);
});

test.each([
  ["with its own identifier", { identifier: "collection_1_1_null", keyId: 1, dimId: 1 }, 1],
  ["without a dimension", { keyId: 1 }, undefined],
])(
  "a filter that the server sends %s is recognised as the one that a button has set",
  (_, given, dimId) => {
    const parameters = new WidgetParameters([
      { id: 7, downLevels: [{ applyButtonFilters: true }] },
    ]);
    const appliedFilters = [{ keyId: 1, dimId }];
    const properties = { actionType: "filter", filtersAreApplied: true, appliedFilters };
    const button = new Widget({ id: 7, type: "button", properties });
    const steps = () => parameters.getWidgetParameter(7, "downLevels") ?? [];
    syncButtonSteps(button, steps(), parameters);
    const filter = (more: object) => new Filter({ type: "filterWidget", widgetId: 7, ...more });
    const dashboard = { filters: [], parameters, widgets: [button] };
    removeReplacedChoices(dashboard, { filters: [filter({ keyId: 1, dimId: 2 })] });
    expect(steps()).toHaveLength(1);
    removeReplacedChoices(dashboard, { filters: [filter(given)] });
    expect(steps()).toEqual([]);
  },
);

const ID = "5a3e0000-0000-4000-a000-000000000000";

test.each<[string, object, string, string[]]>([
  ["a web address", { actionType: "url" }, "https://example.com/", ["https://example.com/"]],
  [
    "a web address without a protocol",
    { actionType: "url" },
    "www.example.com",
    ["http://www.example.com/"],
  ],
  [
    "a file on the server",
    { actionType: "url" },
    "UploadedImages/rota.pdf",
    ["https://server.test/server/UploadedImages/rota.pdf"],
  ],
  ["a script", { actionType: "url" }, "javascript:alert(1)", []],
  ["a file on the device", {}, "file:///etc/passwd", []],
  [
    "a dashboard without a path",
    { actionType: "dashboard" },
    `id=${ID}`,
    [`https://server.test/server/viewer?id=${ID}&ds=Brindle+%26+Rowe`],
  ],
])(
  "a button for %s opens it outside the client, if it is safe",
  async (_, properties, navigationUrl, opened) => {
    const { open, device } = await startDashboards();
    const host: WidgetHost = await open();
    const widget = new Widget({ type: "button", properties, navigationUrl });
    await new ButtonWidget(widget, host).performButtonAction();
    expect(device.openedLinks).toEqual(opened);
  },
);

test("a button for a dashboard with a path opens it in the client", async () => {
  const { app, device, open } = await startDashboards();
  const sales = await open();
  const properties = { actionType: "dashboard", dashboardPath: "/Published/Sales Overview" };
  const widget = new Widget({ type: "button", properties, navigationUrl: `id=${ID}` });
  await new ButtonWidget(widget, sales).performButtonAction();
  await waitForAnswers();
  expect(app.dashboards.current?.title).toBe("Sales Overview");
  expect(device.openedLinks).toEqual([]);
});
