import { expect, test } from "vitest";
import { toObject } from "../../shared/core/json.ts";
import type { ListPicker } from "../../shared/ui/choices/ListPicker.ts";
import { waitForAnswers } from "../dashboard/dashboardFixture.ts";
import { FilterPanel } from "../filters/FilterPanel.ts";
import { readTooltipData } from "../interaction/widget/tooltipData.ts";
import { DateDialog } from "./dates/DateDialog.ts";
import { openWidget, requestedParametersOf } from "./dialogFixture.ts";
import { GroupByDialog } from "./groups/GroupByDialog.ts";
import type { GroupBy } from "./groups/groupBys.ts";
import { MeasuresDialog } from "./measures/MeasuresDialog.ts";
import type { MeasureEntry } from "./measures/measureEntries.ts";
import { SettingsDialog } from "./settings/SettingsDialog.ts";
import { WidgetTypePicker } from "./types/WidgetTypePicker.ts";

/** Opens a dashboard in explore mode. Its first widget compares the sales of regions. */
async function explore() {
  const started = await openWidget({ path: "/Published/Samples/Explore+Mode" });
  const { app, dashboard, widget } = started;
  const names = () => {
    const { series } = toObject(dashboard.widgets.find(({ id }) => id === widget.id)?.chart);
    return Array.isArray(series) ? series.map(({ name }) => name) : [];
  };
  const pick = async (picker: ListPicker, text: string) => {
    const option = picker.options.find((each) => each.text === text);
    if (!option) throw new Error(`There is no ${text}.`);
    picker.selectOption(option);
    await waitForAnswers();
  };
  const setDates = async (thisRange: string, lastRange?: string) => {
    const dialog = new DateDialog(app, dashboard, widget);
    await waitForAnswers();
    const choose = async (name: "currentRange" | "comparedRange", text: string) => {
      dialog.currentSetup?.editor[name]?.preset.open();
      const { currentPage } = dialog.panel;
      await pick(currentPage as ListPicker, text);
    };
    await choose("currentRange", thisRange);
    if (lastRange) await choose("comparedRange", lastRange);
    await dialog.panel.applyAndClose();
  };
  const filter = async (name: string, value: string) => {
    dashboard.interaction.openFilterPanel();
    const panel = dashboard.interaction.findOpenCard(FilterPanel);
    const choice = panel?.editors.find(({ title }) => title === name);
    if (!panel || !choice) throw new Error(`There is no filter ${name}.`);
    choice.picker.openOrToggleMember({ hostCode: value, name: value });
    await panel.panel.applyAndClose();
    // Visible widgets with outdated figures are loaded again.
    await waitForAnswers();
  };
  return { ...started, names, pick, setDates, filter };
}

test('only figures of the same time last year are labelled "last year"', async () => {
  const { names, setDates } = await explore();
  await setDates("Last 30 days", "Time before");
  expect(names().slice(0, 2)).toEqual(["Sales", "Sales, 22 Oct 2026 - 20 Nov 2026"]);
  await setDates("Last 30 days", "Same time last year");
  expect(names().slice(0, 2)).toEqual(["Sales", "Sales, last year"]);
});

test("if dates are selected for the widget and for the dashboard, the later selection applies", async () => {
  const { dashboard, filter, setDates, widget } = await explore();
  const begin = () => readTooltipData(widget.tooltipData)?.dateRanges?.[0]?.startDate;
  await setDates("Last 30 days");
  expect(begin()).toContain("2026-11-21");
  await filter("Dates", "Last year");
  await dashboard.update(widget);
  expect(begin()).toContain("2025-01-01");
  await setDates("Yesterday");
  await dashboard.update(widget);
  expect(begin()).toContain("2026-12-19");
});

test("when settings are applied, the prices of the dashboard become those of the widget", async () => {
  const { app, dashboard, filter, pick, updates, widget } = await explore();
  const open = () => new SettingsDialog(app, dashboard, widget);
  const none = open().pricePicker.selection?.text;
  await filter("Prices", "2023");
  await dashboard.update(widget);
  const dialog = open();
  expect([none, dialog.pricePicker.selection?.value]).toEqual(["None", "2023"]);
  await pick(dialog.chartTypePicker, "Bars");
  await dialog.panel.applyAndClose();
  expect(requestedParametersOf(updates().at(-1))).toMatchObject({ appliedEquiv: "2023" });
  // For this widget alone, the user can turn off the prices.
  const again = open();
  await pick(again.pricePicker, "None");
  await again.panel.applyAndClose();
  expect(open().pricePicker.selection?.text).toBe("None");
  // Another user may have saved this choice in another language.
  widget.context = { ...widget.context, equivLabel: "Keine(s)" };
  expect(open().pricePicker.selection?.text).toBe("None");
});

test("prices aren't confused with others whose name is their description", async () => {
  const { app, dashboard, widget } = await explore();
  const equivs = [
    { name: "EUR", description: "Euro" },
    { name: "Euro", description: "Euro, as planned" },
    { name: "EURO", description: "Euro, as paid" },
  ];
  dashboard.description = { ...dashboard.description, equivs };
  for (const { name } of equivs) {
    widget.context = { ...widget.context, equivLabel: name };
    expect(new SettingsDialog(app, dashboard, widget).pricePicker.selection?.value).toBe(name);
  }
});

test("a widget has all its measures again after its type was changed and changed back", async () => {
  const { app, dashboard, names, updates, widget } = await explore();
  const turnInto = async (name: string) => {
    const current = dashboard.widgets.find(({ id }) => id === widget.id);
    if (!current) throw new Error("The widget is gone.");
    const picker = new WidgetTypePicker(app, dashboard, current);
    const type = picker.types.find(({ displayName }) => displayName === name);
    if (type) await picker.selectType(type);
  };
  const unsaid = { exceptionType: null, groupId: null, seriesId: null, cubeId: null };
  const measure = { type: "measure", isHidden: false, isTemporal: null, isAdded: true, ...unsaid };
  const measures = [1, 2].map((measureId) => ({ ...measure, measureId }));
  await dashboard.update(widget, { downLevel: { measures } });
  const before = names();
  expect(before.length).toBeGreaterThan(1);
  await turnInto("Mix");
  expect(names()).toHaveLength(1);
  await turnInto("Comparative");
  expect(names()).toEqual(before);
  expect(updates().length).toBeGreaterThan(2);
});

test.each(["measures", "groups"])(
  "the user can leave the dialog after removing all %s",
  async (kind) => {
    const { app, dashboard, widget } = await explore();
    const measures = new MeasuresDialog(app, dashboard, widget);
    const groups = new GroupByDialog(app, dashboard, widget);
    const removeFirst = {
      measures: () => measures.removeMeasure(measures.groups[0]?.rows[0] as MeasureEntry),
      groups: () => groups.removeGroupBy(groups.listedGroupBys[0] as GroupBy),
    }[kind];
    const dialog = kind === "measures" ? measures : groups;
    const isLeft = () => (kind === "measures" ? measures.groups : groups.listedGroupBys).length > 0;
    while (isLeft()) await removeFirst?.();
    await dialog.panel.dismiss();
    expect([app.messages.box !== undefined, dialog.panel.isOpen]).toEqual([true, true]);
    app.messages.closeBox();
    await dialog.panel.dismiss();
    expect([app.messages.box, dialog.panel.isOpen]).toEqual([undefined, false]);
  },
);
