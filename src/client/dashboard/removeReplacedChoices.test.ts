import { expect, test } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { SampleServer } from "../../../sample-server/SampleServer.ts";
import type { ListPicker } from "../../shared/ui/choices/ListPicker.ts";
import { FilterPanel } from "../filters/FilterPanel.ts";
import { listBreadcrumbItems } from "../interaction/path/breadcrumb.ts";
import { readTooltipData } from "../interaction/widget/tooltipData.ts";
import { DateDialog } from "../widget-dialogs/dates/DateDialog.ts";
import { ButtonWidget } from "../widgets/button/ButtonWidget.ts";
import type { Filter } from "../widgets/Filter.ts";
import type { Dashboard } from "./Dashboard.ts";
import { openSample, waitForAnswers, widgetOf } from "./dashboardFixture.ts";

const MARCH = { item1: "2026-03-01T00:00:00", item2: "2026-03-31T00:00:00" };

/** Selects the dates at this position of the filter's list. */
function chooseDates(filters: readonly Filter[], index: number): readonly Filter[] {
  return filters.map((filter) => {
    const option = filter.options?.at(index);
    const { name = "", value } = typeof option === "object" ? option : { name: option };
    return filter.isDateFilter ? filter.withMembers([{ name, value: value ?? name }]) : filter;
  });
}

const DATE_CHANGES: readonly [string, (dashboard: Dashboard) => Promise<unknown>][] = [
  [
    "a choice in the date filter",
    (dashboard) => dashboard.update(undefined, { filters: chooseDates(dashboard.filters, -1) }),
  ],
  [
    "a button",
    (dashboard) => new ButtonWidget(widgetOf(dashboard, 3), dashboard).performButtonAction(),
  ],
];

test.each([
  ["an older server", DATA_SET.older],
  ["a strict server", DATA_SET.strict],
])("new dates for all widgets replace the dates of a single widget, at %s", async (_, dataSet) => {
  const { dashboard, server } = await openSample("Linked Widgets", { dataSet });
  const widget = widgetOf(dashboard, 1);
  const begin = () => readTooltipData(widget.tooltipData)?.dateRanges?.[0]?.startDate;
  const march = { parameters: { thisDateRange: MARCH } };
  await dashboard.update(widget, march);
  expect(begin()).toContain("2026-03-01");
  await dashboard.update(widget, { filters: chooseDates(dashboard.filters, -1) });
  const ofAll = begin();
  expect(ofAll).not.toContain("2026-03-01");
  server.restart();
  await dashboard.update(widget);
  expect(begin()).toBe(ofAll);
  await dashboard.update(widget, march);
  expect(begin()).toContain("2026-03-01");
});

test.each([
  ["before", false],
  ["before the dashboard was shared", true],
])(
  "new prices for all widgets replace those of a widget whose settings were applied %s",
  async (_, isShared) => {
    const { app } = await openSample("Sales Overview");
    const current = () => {
      if (!app.dashboards.current) throw new Error("There is no dashboard.");
      return app.dashboards.current;
    };
    const figures = () => JSON.stringify(widgetOf(current(), 1).chart?.series);
    const choose = (place: number) => {
      const filters = current().filters.map((filter) => {
        const { name = "", value } = Object(filter.options?.[place]);
        return filter.isPriceFilter ? filter.withMembers([{ name, value: value ?? "" }]) : filter;
      });
      return current().update(widgetOf(current(), 1), { filters });
    };
    const before = figures();
    await choose(1);
    expect(figures()).not.toBe(before);
    // The settings dialog always sends its prices, even if the user has not changed them.
    await current().update(widgetOf(current(), 1), { parameters: { appliedEquiv: "2023" } });
    if (isShared) {
      const saved = await current().saveOrShare<{ message: string }>({
        action: "share",
        layout: "{}",
      });
      await app.dashboards.showDashboard((saved.ok && saved.data?.message) || "");
      expect(figures()).not.toBe(before);
    }
    await choose(0);
    expect(figures()).toBe(before);
  },
);

test.each(DATE_CHANGES)("%s replaces the dates of a single widget", async (_, choose) => {
  const { app, dashboard } = await openSample("Store Manager's Day");
  const widget = widgetOf(dashboard, 8);
  const begin = () => readTooltipData(widget.tooltipData)?.dateRanges?.[0]?.startDate;
  const dialog = new DateDialog(app, dashboard, widget);
  await waitForAnswers();
  dialog.currentSetup?.editor.currentRange?.preset.open();
  const picker = dialog.panel.currentPage as ListPicker;
  const yesterday = picker.options.find(({ text }) => text === "Yesterday");
  if (yesterday) picker.selectOption(yesterday);
  await waitForAnswers();
  await dialog.panel.applyAndClose();
  expect(begin()).toContain("2026-12-19");
  await choose(dashboard);
  await dashboard.reloadFailedWidget(widget);
  const later = begin();
  expect(later).not.toContain("2026-12-19");
  app.dashboards.exploreWidget(widget);
  await expect.poll(() => app.dashboards.current).not.toBe(dashboard);
  const [explored] = app.dashboards.current?.widgets ?? [];
  const dates = readTooltipData(explored?.tooltipData)?.dateRanges;
  expect(dates?.[0]?.startDate).toBe(later);
});

test("at an older server, the dates of a button replace those of a single widget", async () => {
  const options = { dataSet: DATA_SET.older };
  const { app, dashboard } = await openSample("Store Manager's Day", options);
  const widget = widgetOf(dashboard, 8);
  const begin = () => readTooltipData(widget.tooltipData)?.dateRanges?.[0]?.startDate;
  await dashboard.update(widget, { parameters: { thisDateRange: MARCH } });
  expect(begin()).toContain("2026-03-01");
  await new ButtonWidget(widgetOf(dashboard, 3), dashboard).performButtonAction();
  await dashboard.reloadFailedWidget(widget);
  expect(begin()).toContain("2026-11-21");
  await dashboard.update(widget, { parameters: { thisDateRange: MARCH } });
  expect(begin()).toContain("2026-03-01");
  app.dashboards.exploreWidget(widget);
  await expect.poll(() => app.dashboards.current).not.toBe(dashboard);
  const [explored] = app.dashboards.current?.widgets ?? [];
  expect(readTooltipData(explored?.tooltipData)?.dateRanges?.[0]?.startDate).toContain(
    "2026-03-01",
  );
});

test.each(DATE_CHANGES)(
  "%s replaces the dates of a widget in a shared dashboard",
  async (_, choose) => {
    const { app, dashboard } = await openSample("Store Manager's Day", { dataSet: DATA_SET.older });
    const begin = async () => {
      const { current = dashboard } = app.dashboards;
      await waitForAnswers();
      return readTooltipData(widgetOf(current, 8).tooltipData)?.dateRanges?.[0]?.startDate;
    };
    await dashboard.update(widgetOf(dashboard, 8), { parameters: { thisDateRange: MARCH } });
    const saved = await dashboard.saveOrShare<{ message: string }>({
      action: "share",
      layout: "{}",
    });
    const key = (saved.ok && saved.data?.message) || "";
    // As if the user had tapped a link. Otherwise, the client would restore its own changes from the browser's
    // history.
    await app.dashboards.showDashboard(key, { addsHistoryEntry: true });
    expect(await begin()).toContain("2026-03-01");
    if (app.dashboards.current) await choose(app.dashboards.current);
    const later = await begin();
    expect(later).not.toContain("2026-03-01");
    const { current = dashboard } = app.dashboards;
    await app.dashboards.exploreWidget(widgetOf(current, 8));
    await expect.poll(() => app.dashboards.current).not.toBe(current);
    expect(await begin()).toBe(later);
  },
);

test("a widget keeps its own dates when the dates for all widgets are removed", async () => {
  const { dashboard } = await openSample("Linked Widgets", { dataSet: DATA_SET.older });
  const widget = widgetOf(dashboard, 1);
  const begin = () => readTooltipData(widget.tooltipData)?.dateRanges?.[0]?.startDate;
  await dashboard.update(widget, { filters: chooseDates(dashboard.filters, -1) });
  await dashboard.update(widget, { parameters: { thisDateRange: MARCH } });
  await dashboard.update(widget, { filters: chooseDates(dashboard.filters, 0) });
  expect(begin()).toContain("2026-03-01");
});

const chooseBenelux = ({ editors }: FilterPanel) =>
  editors[0]?.picker.openOrToggleMember({ hostCode: "R-2", name: "Benelux" });

test.each<[string, (panel: FilterPanel) => void, string, boolean]>([
  ["in the panel", chooseBenelux, "Region: Benelux", true],
  [
    "by a saved set",
    ({ savedSetsTab }) => savedSetsTab.selectOrClear(savedSetsTab.savedSets[0]),
    "Region: Benelux",
    true,
  ],
  ["in the panel of a server with older filters", chooseBenelux, "Benelux", false],
])("a filter that was removed in a widget's path can be set again %s", async (...given) => {
  const [, choose, summary, privateCollections] = given;
  const server = new SampleServer();
  server.setFeatures({ privateCollections });
  const { dashboard } = await openSample("Sales Overview", { dataSet: DATA_SET.strict, server });
  const apply = async () => {
    dashboard.interaction.openFilterPanel();
    const filters = dashboard.interaction.findOpenCard(FilterPanel);
    if (!filters) throw new Error("The panel did not open.");
    choose(filters);
    await filters.panel.applyAndClose();
    await waitForAnswers();
  };
  const widget = widgetOf(dashboard, 1);
  const path = () => listBreadcrumbItems(widget, dashboard);
  await apply();
  expect([path()[0]?.text, dashboard.filterSummary]).toEqual(["Benelux", summary]);
  const remove = path()[0]?.commands.find(({ id }) => id === "remove");
  await dashboard.update(widget, await remove?.createUpdate?.());
  expect([path()[0]?.text, dashboard.filterSummary]).toEqual(["Region", ""]);
  await apply();
  expect([path()[0]?.text, dashboard.filterSummary]).toEqual(["Benelux", summary]);
  expect(server.refusals).toEqual([]);
});
