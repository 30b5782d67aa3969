import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { toObject } from "../../../shared/core/json.ts";
import type { ListPicker } from "../../../shared/ui/choices/ListPicker.ts";
import { slotsOf, waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { DialogCard } from "../DialogCard.ts";
import { DateDialog } from "../dates/DateDialog.ts";
import { openWidget } from "../dialogFixture.ts";
import { SettingsDialog } from "../settings/SettingsDialog.ts";
import { WidgetTypePicker } from "../types/WidgetTypePicker.ts";

const EXPLORED = "/Published/Samples/Explore+Mode";
/** The positions of widgets in the explored dashboard. */
const [SCATTERGRAM, EXCEPTIONS, TREND, MAP] = [1, 2, 3, 4] as const;

/** Opens a dashboard with a ribbon, and shows the widget at this position in its first slot. */
async function openRibbon({ path = EXPLORED, position = 0, dataSet = 0 } = {}) {
  const started = await openWidget({ path, dataSet });
  const { dashboard, server } = started;
  const { ribbon } = dashboard.interaction;
  const turnTo = (newPosition: number) => {
    const { slots, showWidgetInSlot } = slotsOf(dashboard);
    if (slots[0]) showWidgetInSlot(slots[0], newPosition);
  };
  turnTo(position);
  await waitForAnswers();
  server.forgetRequests();
  const open = (id: string) => {
    const button = ribbon.buttons.find((each) => each.id === id);
    if (!button) throw new Error(`There is no ${id}.`);
    // Without a page, the position of the card doesn't matter.
    ribbon.openDialog(button, { x: 0, y: 0 });
    return dashboard.interaction.findOpenCard(DialogCard)?.dialog;
  };
  const openTypes = () => {
    const dialog = open("widgetTypeRibbonButton");
    if (dialog instanceof WidgetTypePicker) return dialog;
    throw new Error("The types did not open.");
  };
  const openSettings = () => {
    const dialog = open("settingsRibbonButton");
    if (dialog instanceof SettingsDialog) return dialog;
    throw new Error("The settings did not open.");
  };
  const ids = (buttons = ribbon.buttons) => buttons.map(({ id }) => id);
  const enabled = () => ids(ribbon.buttons.filter(ribbon.canOpen));
  return { ...started, ribbon, turnTo, open, openTypes, openSettings, ids, enabled };
}

function pick(picker: ListPicker, text: string): void {
  const option = picker.options.find((each) => each.text === text);
  if (!option) throw new Error(`There is no ${text}.`);
  picker.selectOption(option);
}

async function chooseType(dialog: WidgetTypePicker, name: string): Promise<void> {
  const type = dialog.types.find(({ displayName }) => displayName === name);
  if (!type) throw new Error(`There is no ${name}.`);
  await dialog.selectType(type);
}

test("only dashboards in explore mode have a ribbon, whose buttons depend on the visible widget", async () => {
  const { ids, ribbon, turnTo } = await openRibbon();
  expect(ribbon.isVisible).toBe(true);
  const all = ["widgetTypeRibbonButton", "groupBy", "dateRibbonButton", "measures"];
  expect(ids()).toEqual([...all, "settingsRibbonButton"]);
  turnTo(SCATTERGRAM);
  expect(ids()).toEqual([...all.slice(0, -1), "settingsRibbonButton"]);
  turnTo(TREND);
  expect(ids()).not.toContain("groupBy");
  turnTo(MAP);
  expect(ids()).toEqual(["widgetTypeRibbonButton"]);

  const other = await openRibbon({ path: "/Published/Sales+Overview" });
  expect(other.ribbon.isVisible).toBe(false);
});

test("a widget that has failed to load can be changed, except for its unknown measures", async () => {
  const { enabled, ids, openTypes, server, turnTo } = await openRibbon();
  server.fail("dashboard/update", { status: 500 });
  turnTo(TREND);
  await waitForAnswers();
  expect(enabled()).toEqual(ids().filter((id) => id !== "measures"));
  await chooseType(openTypes(), "Waterfall");
  expect(enabled()).toEqual(ids());
});

test("each button opens its dialog for the visible widget, and closes the previous dialog", async () => {
  const { dashboard, enabled, ids, openSettings, ribbon, turnTo } = await openRibbon();
  const first = openSettings();
  expect(ribbon.activeButtonId).toBe("settingsRibbonButton");
  first.panel.cancelPage();
  expect(ribbon.activeButtonId).toBeUndefined();
  turnTo(TREND);
  expect(enabled()).toEqual([]);
  await waitForAnswers();
  expect(enabled()).toEqual(ids());
  const second = openSettings();
  expect([first.panel.isOpen, second.panel.isOpen]).toEqual([false, true]);
  expect(second.widget.id).toBe(dashboard.layout.visibleWidgets[0]?.id);
  expect(second.visiblePickers.map(({ label }) => label)).toEqual(["Equivalent", "Graph View"]);
});

test("the date setups of a widget are listed without a request, and an open one opens again the next time", async () => {
  const { open, openTypes, updates } = await openRibbon();
  await chooseType(openTypes(), "Multi-Comparative");
  const before = updates().length;
  const openDates = async () => {
    const dialog = open("dateRibbonButton");
    await waitForAnswers();
    if (dialog instanceof DateDialog) return dialog;
    throw new Error("The dates did not open.");
  };
  const dialog = await openDates();
  expect([dialog.listedSetups.length, dialog.currentSetup]).toEqual([1, undefined]);
  expect(updates()).toHaveLength(before);

  // If the user closes the dialog without a change, it opens at the same setup again. If a change was
  // applied, it starts with the list.
  await dialog.openSetup(0);
  await dialog.panel.dismiss();
  const again = await openDates();
  expect(again.dateSetupIndex).toBe(0);
  again.currentSetup?.editor.rename("Mine");
  await waitForAnswers();
  await again.panel.applyAndClose();
  expect(again.panel.isOpen).toBe(false);
  expect((await openDates()).dateSetupIndex).toBeUndefined();
});

test("a tap beside the list of a setting applies the settings that were changed before", async () => {
  const { openSettings, updates } = await openRibbon();
  const dialog = openSettings();
  pick(dialog.chartTypePicker, "Bars");
  dialog.gridTypePicker.openList();
  await dialog.panel.dismiss();
  expect([dialog.panel.isOpen, updates().length]).toEqual([false, 1]);
});

test.each([
  ["standard", DATA_SET.standard],
  ["strict", DATA_SET.strict],
])(
  "grid type and chart type are changed with one request, and both remain (%s server)",
  async (_, dataSet) => {
    const { dashboard, openSettings, updates } = await openRibbon({ dataSet });
    const dialog = openSettings();
    const { widget } = dialog;
    const shown = dialog.visiblePickers.map(({ label, selection }) => [label, selection?.text]);
    expect(shown).toEqual([
      ["Equivalent", "None"],
      ["Grid Type", "Standard"],
      ["Graph View", "Columns"],
    ]);
    pick(dialog.gridTypePicker, "Swapped");
    pick(dialog.chartTypePicker, "Bars");
    await dialog.panel.applyAndClose();
    expect(dialog.panel.isOpen).toBe(false);
    const [sent, ...more] = updates();
    expect(more).toEqual([]);
    const axes = { columnsGroupedBy: "firstBy", rowsGroupedBy: "measure" };
    expect(sent).toMatchObject({ widgetId: "1", subAction: "batchUpdate", ...axes });
    expect(JSON.parse(sent?.batchDashboardActionParams ?? "")).toEqual([
      { subAction: "switchGridType", ...axes },
      { subAction: "updateProperties", properties: '{"showChartType":"bar"}' },
    ]);

    await dashboard.update(widget);
    expect(widget.properties).toMatchObject({ ...axes, showChartType: "bar" });
    const again = openSettings();
    expect(again.visiblePickers.map(({ selection }) => selection?.text)).toEqual([
      "None",
      "Swapped",
      "Bars",
    ]);
  },
);

test("the settings open even if the server has sent a number as the chart type", async () => {
  const { openSettings, ribbon } = await openRibbon();
  const { widget } = ribbon;
  widget?.merge({ properties: { ...widget.properties, showChartType: 1 } });
  expect(openSettings().visiblePickers.map(({ selection }) => selection?.text)).toEqual([
    "None",
    "Standard",
    undefined,
  ]);
});

test("a new grid type is shown even if the answer to the change was lost", async () => {
  const { openSettings, server } = await openRibbon();
  const dialog = openSettings();
  pick(dialog.gridTypePicker, "Swapped");
  server.fail("dashboard/update", { status: 0, isDone: true });
  await dialog.panel.applyAndClose();
  await expect.poll(() => dialog.widget.properties?.rowsGroupedBy).toBe("measure");
});

test("selected prices convert the widget's figures, also in later answers", async () => {
  const { dashboard, openSettings, updates } = await openRibbon({ position: TREND });
  const dialog = openSettings();
  const { widget } = dialog;
  const total = () => JSON.stringify(toObject(widget.chart).series);
  const before = total();
  const [, oldest] = dialog.pricePicker.options;
  pick(dialog.pricePicker, oldest?.text ?? "");
  await dialog.panel.applyAndClose();
  expect(updates()[0]).not.toHaveProperty("subAction");
  const converted = total();
  expect(converted).not.toBe(before);
  await dashboard.update(widget);
  expect(total()).toBe(converted);
  expect(openSettings().pricePicker.selection).toEqual(oldest);
});

test("refused settings stay selected in the dialog, but later requests don't contain them", async () => {
  const { app, dashboard, openSettings, server, updates } = await openRibbon();
  const dialog = openSettings();
  pick(dialog.pricePicker, dialog.pricePicker.options[1]?.text ?? "");
  pick(dialog.chartTypePicker, "Bars");
  server.fail("dashboard/update", { status: 500, body: { errorMessage: "Not now." } });
  await dialog.panel.applyAndClose();
  expect(app.messages.box?.message).toBe("Not now.");
  expect([dialog.panel.isOpen, dialog.isChanged]).toEqual([true, true]);
  await dashboard.update(dialog.widget);
  expect(updates().at(-1)?.widgets).not.toMatch(/appliedEquiv|widgetProperties/);
});

test("a tap on the current type closes the list, and a tap on another one changes the widget", async () => {
  const { dashboard, openTypes, ribbon, updates } = await openRibbon();
  const dialog = openTypes();
  await chooseType(dialog, "Comparative");
  expect([dialog.panel.isOpen, updates().length]).toEqual([false, 0]);

  await chooseType(openTypes(), "Share Trend");
  const [sent, ...more] = updates();
  expect(sent).toMatchObject({ subAction: "switchAnalysisType", newWidgetType: "shareTrend" });
  expect(more).toEqual([]);
  expect(dashboard.interaction.findOpenCard(DialogCard)).toBeUndefined();
  expect(ribbon.widget).toMatchObject({ id: 1, type: "sharetrend", isLoaded: true });
  expect(toObject(ribbon.widget?.chart).series).toHaveLength(6);

  if (ribbon.widget) await dashboard.update(ribbon.widget);
  expect(ribbon.widget?.type).toBe("sharetrend");
});

test("the user is asked before leaving a type to which explore mode can't return", async () => {
  const { app, openTypes, ribbon, updates } = await openRibbon({ position: EXCEPTIONS });
  const answer = async (choice: string) => {
    const dialog = openTypes();
    expect(dialog.types.at(-1)).toMatchObject({ displayName: "Exception" });
    const chosen = chooseType(dialog, "Waterfall");
    expect(app.messages.box?.message).toContain("you will not be able to switch back");
    app.messages.closeBox(choice);
    await chosen;
    expect(dialog.panel.isOpen).toBe(false);
  };
  await answer("no");
  expect([updates().length, ribbon.widget?.type]).toEqual([0, "dimensionexception"]);
  await answer("yes");
  expect([updates().length, ribbon.widget?.type]).toEqual([1, "waterfall"]);
});

test("a refused type changes neither the widget nor the list", async () => {
  const { app, openTypes, ribbon, server } = await openRibbon();
  const dialog = openTypes();
  server.fail("dashboard/update", { status: 500, body: { errorMessage: "Not now." } });
  await chooseType(dialog, "Mix");
  expect(app.messages.box?.message).toBe("Not now.");
  expect([dialog.panel.isOpen, dialog.isChanged, ribbon.widget?.type]).toEqual([
    true,
    false,
    "comparative",
  ]);
  await chooseType(dialog, "Mix");
  expect(ribbon.widget?.type).toBe("mix");
});
