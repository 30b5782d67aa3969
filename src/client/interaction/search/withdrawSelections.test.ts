import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { openSample, settle, widgetOf } from "../../dashboard/dashboardFixture.ts";
import { FilterPanel } from "../../filters/FilterPanel.ts";
import { describeBreadcrumb } from "../path/breadcrumb.ts";

test.each<[string, (panel: FilterPanel) => void]>([
  ["in the panel", ({ choices }) => choices[0]?.picker.tap({ hostCode: "R-2", name: "Benelux" })],
  ["by a saved set", ({ saved }) => saved.choose(saved.list[0])],
])("a filter that was removed in a widget's path can be set again %s", async (_, choose) => {
  const { dashboard, server } = await openSample("Sales Overview", { dataSet: DATA_SET.strict });
  const apply = async () => {
    dashboard.interaction.openFilters();
    const filters = dashboard.interaction.cardOf(FilterPanel);
    if (!filters) throw new Error("The panel did not open.");
    choose(filters);
    await filters.panel.apply();
    await settle();
  };
  const widget = widgetOf(dashboard, 1);
  const path = () => describeBreadcrumb(widget, dashboard);
  await apply();
  expect([path()[0]?.text, dashboard.filterSummary]).toEqual(["Benelux", "Region: Benelux"]);
  const remove = path()[0]?.commands.find(({ id }) => id === "remove");
  await dashboard.update(widget, await remove?.update?.());
  expect([path()[0]?.text, dashboard.filterSummary]).toEqual(["Region", ""]);
  await apply();
  expect([path()[0]?.text, dashboard.filterSummary]).toEqual(["Benelux", "Region: Benelux"]);
  expect(server.refusals).toEqual([]);
});
