import { expect, test } from "vitest";
import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { FilterPanel } from "../../filters/FilterPanel.ts";
import { WidgetCard } from "../../interaction/widget/WidgetCard.ts";
import {
  openWidget,
  requestedParametersOf,
  search,
  tapNode,
  type WidgetToOpen,
} from "../dialogFixture.ts";
import { MeasuresDialog } from "./MeasuresDialog.ts";
import { displayTextOf, type MeasureEntry, readMeasureEntries } from "./measureEntries.ts";

/** Opens the measures of a widget from its card. By default, these are Sales, Plan and Plan reached. */
async function openMeasures(widgetToOpen?: WidgetToOpen) {
  const started = await openWidget(widgetToOpen);
  const { app, dashboard, widget } = started;
  const open = () => {
    dashboard.interaction.openWidgetCard(widget, { x: 0, y: 0 });
    const card = dashboard.interaction.findOpenCard(WidgetCard);
    card?.openMeasuresEditor();
    if (card?.panel.currentPage instanceof MeasuresDialog) return card.panel.currentPage;
    throw new Error("The measures did not open.");
  };
  const rows = (dialog: MeasuresDialog) => dialog.groups.flatMap((group) => group.rows);
  const names = (dialog: MeasuresDialog) =>
    rows(dialog).map((row) => `${row.isHidden ? "-" : ""}${displayTextOf(row, app.texts)}`);
  const find = (dialog: MeasuresDialog, name: string): MeasureEntry => {
    const row = rows(dialog).find((each) => displayTextOf(each, app.texts) === name);
    if (!row) throw new Error(`There is no ${name}.`);
    return row;
  };
  return { ...started, dialog: open(), open, names, find };
}

const toList = (list: unknown) => list as JsonObject[];

test("the user hides and shows measures, and then applies all changes with one request", async () => {
  const { dashboard, dialog, find, names, updates, widget } = await openMeasures();
  expect(names(dialog)).toEqual(["Sales", "Plan", "Plan reached"]);
  expect(updates()).toEqual([]);

  await dialog.toggleMeasureHidden(find(dialog, "Plan"));
  await dialog.toggleMeasureHidden(find(dialog, "Sales"));
  await dialog.toggleMeasureHidden(find(dialog, "Plan"));
  expect(names(dialog)).toEqual(["-Sales", "Plan", "Plan reached"]);
  const previews = updates();
  expect(previews.map((fields) => fields.subAction)).toEqual(Array(3).fill("setMeasures"));
  expect(previews[0]?.newVisibleMeasure).toBe("");
  expect(JSON.parse(previews[2]?.newVisibleMeasure ?? "")).toMatchObject({ measureId: 2 });
  const seriesOf = () => toList(widget.chart?.series).map(({ name }) => name);
  expect(seriesOf()).toEqual(["Sales", "Plan", "Plan reached"]);

  await dialog.panel.applyAndClose();
  expect(seriesOf()).toEqual(["Plan", "Plan reached"]);
  const applied = updates().slice(3);
  expect(applied).toHaveLength(1);
  expect(applied[0]).toMatchObject({ widgetId: "1" });
  expect(applied[0]).not.toHaveProperty("subAction");
  expect(dialog.panel.isOpen).toBe(false);

  await dashboard.update(widget);
  const [step] = toList(requestedParametersOf(updates().at(-1)).downLevels);
  expect(step?.measures).toMatchObject([
    { type: "measure", measureId: 1, isHidden: true },
    { measureId: 2, isHidden: false },
    { measureId: 4 },
  ]);
});

test("a change is applied even if the user closes the dialog before the server has answered", async () => {
  const { dialog, find, names, server, widget } = await openMeasures();
  server.delay("dashboard/update", 20);
  const toggled = dialog.toggleMeasureHidden(find(dialog, "Plan"));
  expect(names(dialog)).toContain("-Plan");
  await dialog.panel.dismiss();
  await toggled;
  expect(dialog.panel.isOpen).toBe(false);
  expect(toList(widget.chart?.series).map(({ name }) => name)).toEqual(["Sales", "Plan reached"]);
});

test("the available measures are loaded only once, and an added measure is the last one in the list", async () => {
  const { dialog, names, updates } = await openMeasures();
  const { lists } = dialog;
  lists.openAdvancedMode();
  await waitForAnswers();
  lists.showTab("selected");
  lists.showTab("available");
  await waitForAnswers();
  expect(updates().map(({ subAction }) => subAction)).toEqual(["getMeasures"]);
  // Folders without measures for this dashboard are left out.
  const folders = ["Sales", "Plan", "Cost and Margin", "Returns"];
  expect(lists.visibleNodes?.map(({ text }) => text)).toEqual(folders);

  await tapNode(lists, "Returns");
  await tapNode(lists, "Returns %");
  expect(lists.visibleNodes?.map(lists.isSelected)).toEqual([false, true]);
  const sent = JSON.parse(updates().at(-1)?.measures ?? "");
  expect(sent.map(({ measureId }: JsonObject) => measureId)).toEqual([1, 2, 4, 10]);
  expect(updates().at(-1)).toMatchObject({ subAction: "setMeasures", newVisibleMeasure: "" });

  // In the list of available measures, "Apply" and a tap beside the card first return to the selected ones.
  const before = updates().length;
  await dialog.panel.dismiss();
  expect([lists.tab, lists.hasTabs, dialog.panel.isOpen]).toEqual(["selected", true, true]);
  expect(names(dialog)).toEqual(["Sales", "Plan", "Plan reached", "Returns %"]);
  expect(updates()).toHaveLength(before);

  lists.showTab("available");
  await tapNode(lists, "Returns");
  await tapNode(lists, "Returns %");
  expect(names(dialog)).toEqual(["Sales", "Plan", "Plan reached"]);
  expect(dialog.isChanged).toBe(false);
});

test("available entries without an id aren't shown as selected", async () => {
  const path = "/Published/Samples/Several+Dates";
  const { dialog, server } = await openMeasures({ path });
  const children = [
    { name: "Failed", type: "exception" },
    { name: "Sales", measureId: 1 },
  ];
  const body = { children: [{ name: "All", children }] };
  server.fail("dashboard/update", { status: 200, body });
  const { lists } = dialog;
  lists.openAdvancedMode();
  await waitForAnswers();
  await tapNode(lists, "All");
  expect(lists.visibleNodes?.map(lists.isSelected)).toEqual([false, true]);
});

test("Cancel first ends a search from basic mode and reverts all changes, and then closes the dialog", async () => {
  const { dialog, find, names } = await openMeasures();
  const { lists, panel } = dialog;
  await dialog.toggleMeasureHidden(find(dialog, "Plan"));
  search(dialog.lists, "MARGIN");
  await waitForAnswers();
  expect(lists.visibleNodes?.map(({ text }) => text)).toEqual(["Margin", "Margin %"]);
  expect(lists.header.title).toBe("Search: MARGIN");
  for (const node of lists.visibleNodes ?? []) lists.openFolderOrToggleNode(node);
  await waitForAnswers();

  panel.cancelPage();
  expect([lists.viewMode, lists.tab, lists.header.title]).toEqual([
    "basic",
    "selected",
    "Measures",
  ]);
  expect(names(dialog)).toEqual(["Sales", "Plan", "Plan reached"]);
  panel.cancelPage();
  expect([panel.currentPage.name, panel.isOpen]).toEqual(["widgetInfo", true]);
});

test("clearing a search leads back to the mode and tab where it was started, and keeps added measures", async () => {
  const { dialog, names } = await openMeasures();
  const { lists } = dialog;
  search(dialog.lists, "visit");
  await waitForAnswers();
  for (const node of lists.visibleNodes ?? []) lists.openFolderOrToggleNode(node);
  await waitForAnswers();
  lists.header.clearSearch();
  expect([lists.viewMode, lists.tab]).toEqual(["basic", "selected"]);
  expect(names(dialog)).toContain("Visitors");

  lists.openAdvancedMode();
  search(dialog.lists, "no such thing");
  await waitForAnswers();
  expect(lists.visibleNodes).toEqual([]);
  lists.header.clearSearch();
  expect([lists.viewMode, lists.tab, lists.hasTabs]).toEqual(["advanced", "available", true]);
});

test("search results with the same name show the folders that contain them", async () => {
  const { dialog, server } = await openMeasures();
  const children = ["Store", "Customer"].map((name, keyId) => ({
    name,
    children: [
      { name, type: "description", keyId },
      { name, children: [{ name: "City", type: "description", keyId }] },
    ],
  }));
  server.fail("dashboard/update", { status: 200, body: { children } });
  const find = async (text: string) => {
    search(dialog.lists, text);
    await waitForAnswers();
    return dialog.lists.visibleNodes?.map((node) => [node.text, node.folderPath]);
  };
  expect(await find("city")).toEqual([
    ["City", "Store"],
    ["City", "Customer"],
  ]);
  expect(await find("store")).toEqual([["Store", ""]]);
});

test("the user can't apply the changes if all measures are hidden", async () => {
  const { app, dialog, updates } = await openMeasures();
  for (const { rows } of dialog.groups)
    for (const row of rows) await dialog.toggleMeasureHidden(row);
  const before = updates().length;
  await dialog.panel.applyAndClose();
  expect(app.messages.box?.message).toBe("At least one data field must be selected");
  expect(updates()).toHaveLength(before);
  expect(dialog.panel.isOpen).toBe(true);
});

test("a refused edit is reverted, and the server's message is shown", async () => {
  const { app, dashboard, dialog, find, names, server, updates, widget } = await openMeasures();
  const refuse = (errorMessage?: string) =>
    server.fail("dashboard/update", { status: 500, body: { errorMessage } });
  refuse("The cube is locked.");
  await dialog.toggleMeasureHidden(find(dialog, "Plan"));
  expect(app.messages.box?.message).toBe("The cube is locked.");
  expect(names(dialog)).toContain("Plan");
  app.messages.box?.resolve("ok");

  await dialog.toggleMeasureHidden(find(dialog, "Plan"));
  refuse("Not now.");
  await dialog.panel.applyAndClose();
  expect(app.messages.box?.message).toBe("Not now.");
  expect([dialog.panel.isOpen, names(dialog)[1]]).toEqual([true, "-Plan"]);
  await dashboard.update(widget);
  expect(requestedParametersOf(updates().at(-1)).downLevels ?? []).toEqual([]);

  await dialog.panel.applyAndClose();
  expect(toList(requestedParametersOf(updates().at(-1)).downLevels)).toHaveLength(1);
});

test("after a failure, the user can load the available measures again, and the search continues", async () => {
  const { dialog, server } = await openMeasures();
  server.fail("dashboard/update", { status: 500, body: {} });
  search(dialog.lists, "stock");
  await waitForAnswers();
  expect(dialog.lists.failureMessage).toBe("An unexpected error occurred. Please try again later.");
  await dialog.lists.retryLoading();
  expect(dialog.lists.visibleNodes?.map(({ text }) => text)).toEqual(["Stock"]);
});

test("servers that can only hide measures get the measure that was shown last at the end of the list", async () => {
  const features = { mobileSupportsSettingMeasures: false };
  const { dialog, find, open, updates } = await openMeasures({ features });
  expect(dialog.lists.hasAdvancedModeButton).toBe(false);
  await dialog.toggleMeasureHidden(find(dialog, "Plan"));
  expect(updates()).toEqual([]);
  await dialog.panel.applyAndClose();
  const isVisible = true;
  expect(requestedParametersOf(updates().at(-1)).viewerMeasures).toEqual([
    { id: 2, isVisible: false },
    { id: 4, isVisible },
    { id: 1, isVisible },
  ]);

  const again = open();
  await again.toggleMeasureHidden(find(again, "Plan"));
  await again.panel.applyAndClose();
  expect(toList(requestedParametersOf(updates().at(-1)).viewerMeasures).at(-1)).toEqual({
    id: 2,
    isVisible,
  });
  expect(updates()).toHaveLength(2);
});

test("servers that can only hide measures get only measures, of which at least one is visible", async () => {
  const features = { mobileSupportsSettingMeasures: false };
  const { app, find, names, open, updates, widget } = await openMeasures({ features });
  const address = { type: "description", keyId: 1, keyDescriptionIndex: 2, description: "Address" };
  const parameterResponses = [address, ...(readMeasureEntries(widget.context?.parameters) ?? [])];
  widget.merge({ context: { ...widget.context, parameters: { parameterResponses } } });
  const dialog = open();
  for (const name of names(dialog)) await dialog.toggleMeasureHidden(find(dialog, name));
  expect(names(dialog)).toEqual(["Address", "-Sales", "-Plan", "-Plan reached"]);
  await dialog.panel.applyAndClose();
  expect(app.messages.box?.message).toBe("At least one data field must be selected");
  expect([dialog.panel.isOpen, updates()]).toEqual([true, []]);
  await dialog.toggleMeasureHidden(find(dialog, "Plan"));
  await dialog.panel.applyAndClose();
  const sentMeasures = toList(requestedParametersOf(updates()[0]).viewerMeasures);
  expect(sentMeasures.map(({ id }) => id)).toEqual([1, 4, 2]);

  // The numbers of passed and failed members aren't measures.
  const path = "/Published/Samples/Charts";
  const counts = await openMeasures({ path, id: 15, features });
  await counts.dialog.toggleMeasureHidden(counts.find(counts.dialog, "Passed"));
  expect(counts.dialog.isChanged).toBe(false);
});

test("a waterfall has exactly one measure, which another one replaces", async () => {
  const path = "/Published/Samples/Charts";
  const { dialog, find, names } = await openMeasures({ path, id: 14 });
  await dialog.toggleMeasureHidden(find(dialog, "Sales"));
  expect(names(dialog)).toEqual(["Sales"]);
  search(dialog.lists, "returns %");
  await waitForAnswers();
  for (const node of dialog.lists.visibleNodes ?? []) dialog.lists.openFolderOrToggleNode(node);
  await waitForAnswers();
  expect(names(dialog)).toEqual(["Returns %"]);
});

test("a widget with several dates lists its measures for each of them, as the server returns them", async () => {
  const path = "/Published/Samples/Several+Dates";
  const { dialog, find, names } = await openMeasures({ path });
  const dates = dialog.groups.map(({ name }) => name);
  expect(dates).toEqual([
    "1 Dec 2026 - 20 Dec 2026",
    "21 Nov 2026 - 20 Dec 2026",
    "1 Jan 2025 - 31 Dec 2025",
  ]);
  const toggled = dialog.toggleMeasureHidden(find(dialog, "Sales"));
  const others = ["Sales", "Margin %"];
  expect(names(dialog)).toEqual(["-Sales", "Margin %", ...others, ...others]);
  await toggled;
  expect(names(dialog)).toEqual(Array(3).fill(["-Sales", "Margin %"]).flat());
});

test("a filter that is opened beside some dates changes only the figures of these dates", async () => {
  const path = "/Published/Samples/Several+Dates";
  const { dashboard, dialog, widget } = await openMeasures({ path });
  const read = () => {
    const [first] = toList(toObject(widget.swapGrid).records);
    return [first?.this_1, first?.dates2_1, first?.dates3_1];
  };
  const [now, before, lastYear] = read();
  const [, second] = dialog.groups;
  if (second) dialog.openDateFilters(second);
  const filters = dashboard.interaction.findOpenCard(FilterPanel);
  const departments = filters?.editors.find(({ title }) => title === "Department");
  if (!filters || !departments) throw new Error("There are no departments.");
  filters.openFilter(departments);
  await waitForAnswers();
  for (const member of departments.picker.list.members.slice(0, 1))
    departments.picker.openOrToggleMember(member);
  await filters.panel.applyAndClose();
  expect(read()).toEqual([now, expect.not.stringMatching(`^${before}$`), lastYear]);
});

test("an exception widget lists passed and failed members, and its measures only in advanced mode", async () => {
  const path = "/Published/Samples/Charts";
  const { dialog, find, names, open, updates, widget } = await openMeasures({ path, id: 15 });
  expect(names(dialog)).toEqual(["Passed", "Failed"]);
  await dialog.toggleMeasureHidden(find(dialog, "Failed"));
  await dialog.panel.applyAndClose();
  expect(toList(widget.chart?.series).map(({ name }) => name)).toEqual(["Passed"]);

  const again = open();
  again.lists.openAdvancedMode();
  again.lists.showTab("selected");
  expect(names(again)).toEqual(["Plan reached"]);
  await again.toggleMeasureHidden(find(again, "Plan reached"));
  expect(JSON.parse(updates().at(-1)?.measures ?? "")).toMatchObject([{ type: "measure" }]);
});

test("a hidden measure stays hidden when the menu of a grid adds another one", async () => {
  const path = "/Published/Samples/Grids";
  const { dashboard, dialog, find, names, open, widget } = await openMeasures({ path });
  expect(names(dialog)).toEqual(["Sales", "Margin", "Margin %", "Returns %"]);
  await dialog.toggleMeasureHidden(find(dialog, "Margin"));
  await dialog.panel.applyAndClose();
  const addedOrRemovedMeasures = [{ dataIndex: "this_5" }];
  const gridSetup = JSON.stringify({ addedOrRemovedMeasures, measureExpansion: null });
  await dashboard.update(widget, { fields: { subAction: "applyGridSetup", gridSetup } });
  expect(names(open())).toEqual(["Sales", "-Margin", "Margin %", "Returns %", "Units"]);
});
