import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { ListPicker } from "../../../shared/ui/choices/ListPicker.ts";
import type { App } from "../../app/App.ts";
import { waitForAnswers, widgetOf } from "../../dashboard/dashboardFixture.ts";
import { FilterPanel } from "../../filters/FilterPanel.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import { WidgetCard } from "../../interaction/widget/WidgetCard.ts";
import { openWidget, requestedParametersOf } from "../dialogFixture.ts";
import { DateDialog } from "./DateDialog.ts";
import type { DateSetupField } from "./DateSetupEditor.ts";
import { DayPicker } from "./DayPicker.ts";
import { PeriodPicker } from "./PeriodPicker.ts";

/** The ids of the widgets in the sample dashboard. The first two share their three date setups. */
const [GRID, SHARING, TREND, DEPARTMENTS] = [1, 2, 3, 4] as const;

afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

async function openDashboard(features = {}, dataSet: number = DATA_SET.standard) {
  const path = "/Published/Samples/Several+Dates";
  const started = await openWidget({ path, features, dataSet });
  const { app, dashboard, updates } = started;
  const find = (id: number) => widgetOf(dashboard, id);
  const asked = () => updates().map(({ dateSetup = "{}" }) => JSON.parse(dateSetup));
  const open = async (id: number) => {
    const dialog = new DateDialog(app, dashboard, find(id));
    dashboard.interaction.openDialogCard(dialog, { x: 0, y: 0 });
    await waitForAnswers();
    return dialog;
  };
  const lastParameterOf = (id: number) => requestedParametersOf(updates().at(-1), id);
  return { ...started, find, asked, open, lastParameterOf };
}

function editorOf({ currentSetup }: DateDialog) {
  if (!currentSetup) throw new Error("No setup is open.");
  return currentSetup.editor;
}

/** Removes a date setup, and confirms this. */
async function remove({ app }: { app: App }, dialog: DateDialog, place: number) {
  const setup = dialog.listedSetups[place];
  if (!setup) throw new Error(`There is no setup ${place}.`);
  const removed = dialog.removeSetup(setup);
  app.messages.closeBox("yes");
  await removed;
}

async function choose(dialog: DateDialog, field: DateSetupField | undefined, text: string) {
  field?.open();
  const { currentPage } = dialog.panel;
  const option =
    currentPage instanceof ListPicker
      ? currentPage.options.find((each) => each.text === text)
      : undefined;
  if (!option || !(currentPage instanceof ListPicker)) throw new Error(`There is no ${text}.`);
  currentPage.selectOption(option);
  await waitForAnswers();
}

/** Opens the start or end of a range, and picks these parts of the date. */
function pick(
  dialog: DateDialog,
  field: DateSetupField | undefined,
  parts: Record<string, number>,
) {
  field?.open();
  const { currentPage } = dialog.panel;
  if (!(currentPage instanceof DayPicker || currentPage instanceof PeriodPicker))
    throw new Error("No picker.");
  for (const part of currentPage.parts) {
    const value = parts[part.name];
    if (value !== undefined) currentPage.pickPart(part.name, String(value));
  }
  return currentPage;
}

test.each(["America/Los_Angeles", "Pacific/Auckland", "Asia/Kathmandu"])(
  "a picked day is sent as the user sees it, in the time zone %s",
  async (zone) => {
    vi.stubEnv("TZ", zone);
    const { asked, open } = await openDashboard();
    const dialog = await open(TREND);
    expect(asked()).toEqual([{ isInitial: true, dateSetupIndex: 0 }]);
    const picker = pick(dialog, editorOf(dialog).currentRange?.start, {
      year: 2026,
      month: 3,
      day: 29,
    });
    picker.finishPicking();
    await waitForAnswers();
    expect(asked().at(-1)).toMatchObject({
      updateAction: "thisRange",
      dateSetup: { thisSetup: { range: { startDate: "2026-03-29T00:00:00" } } },
    });
    expect(editorOf(dialog).currentRange?.start.value).toBe("03/29/2026");
  },
);

test("the last selected dates apply, even if the device's clock was set back before", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const { app } = await openDashboard();
  const open = async () => {
    const { current } = app.dashboards;
    if (!current) throw new Error("No dashboard is open.");
    const dialog = new DateDialog(app, current, widgetOf(current, TREND));
    current.interaction.openDialogCard(dialog, { x: 0, y: 0 });
    await waitForAnswers();
    return dialog;
  };
  const take = async (preset: string) => {
    const dialog = await open();
    await choose(dialog, editorOf(dialog).currentRange?.preset, preset);
    await dialog.apply();
    expect(editorOf(await open()).currentRange?.preset.value).toBe(preset);
  };
  await take("Yesterday");
  app.routes.go("home");
  await waitForAnswers();
  vi.setSystemTime(Date.now() - 3 * 3_600_000);
  app.pages.goBack();
  await waitForAnswers();
  await take("Last 30 days");
});

test("for weeks, the user can only pick days on which a week begins or ends", async () => {
  const { open } = await openDashboard();
  const dialog = await open(TREND);
  await choose(dialog, editorOf(dialog).dateUnitField, "Week");
  const { weekEndingField, currentRange } = editorOf(dialog);
  expect(weekEndingField?.value).toBe("Sunday");
  const march = { year: 2024, month: 3 };
  const daysOf = (field: DateSetupField | undefined) => {
    const picker = pick(dialog, field, march);
    const days = picker.parts.find(({ name }) => name === "day")?.options;
    dialog.panel.showPreviousPage();
    return days?.map(({ text }) => text);
  };
  expect(daysOf(currentRange?.end)).toEqual(["3", "10", "17", "24", "31"]);
  expect(daysOf(currentRange?.start)).toEqual(["4", "11", "18", "25"]);
});

test("a chart divides its dates into weeks that end on the selected day", async () => {
  const { find, open } = await openDashboard();
  const dialog = await open(TREND);
  await choose(dialog, editorOf(dialog).dateUnitField, "Week");
  await choose(dialog, editorOf(dialog).weekEndingField, "Saturday");
  await choose(dialog, editorOf(dialog).currentRange?.preset, "Last week");
  await dialog.apply();
  expect(find(TREND).chart?.series).toMatchObject([{ data: [{ dateString: "13 Dec 2026" }] }]);
});

test("an earlier year can be replaced with the current one, even if the device's clock is years behind", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  vi.setSystemTime("2019-06-15");
  const { open } = await openDashboard();
  const dialog = await open(TREND);
  const picker = pick(dialog, editorOf(dialog).currentRange?.start, { year: 2018 });
  const years = picker.parts.find(({ name }) => name === "year")?.options;
  expect(years?.at(-1)?.value).toBe("2026");
});

test("if a month doesn't have the picked day, the user must pick another day", async () => {
  const { asked, open } = await openDashboard();
  const dialog = await open(TREND);
  const { currentRange } = editorOf(dialog);
  const picker = pick(dialog, currentRange?.end, { year: 2024, month: 1, day: 31 });
  expect(picker.isComplete).toBe(true);
  picker.pickPart("month", "2");
  const days = picker.parts.find(({ name }) => name === "day");
  expect([days?.value, days?.options.length]).toEqual(["", 29]);
  expect(days?.options[0]?.text).toBe("1 (Thurs)");
  picker.finishPicking();
  expect(asked()).toHaveLength(1);
});

test.each([
  [DATA_SET.standard, " 2025"],
  [DATA_SET.strict, ""],
])(
  "periods that the company has defined are picked by year (data set %i)",
  async (dataSet, year) => {
    const { asked, open } = await openDashboard({}, dataSet);
    const dialog = await open(TREND);
    await choose(dialog, editorOf(dialog).dateUnitField, "Quarter");
    expect(editorOf(dialog).weekEndingField).toBeUndefined();
    const picker = pick(dialog, editorOf(dialog).currentRange?.start, { year: 2025 });
    const periods = picker.parts.find(({ name }) => name === "period");
    expect(periods?.options.map(({ text }) => text)).toEqual(
      [1, 2, 3, 4].map((q) => `Q${q}${year}`),
    );
    expect(picker.isComplete).toBe(false);
    picker.pickPart("period", periods?.options[1]?.value ?? "");
    picker.finishPicking();
    await waitForAnswers();
    const { range } = asked().at(-1).dateSetup.thisSetup;
    expect(range.startDate).toBe("2025-04-01T00:00:00");
    // The field always shows the year.
    expect(editorOf(dialog).currentRange?.start.value).toBe("Q2 2025");
  },
);

test("quarters before the first figures have names, too", async () => {
  const { open } = await openDashboard();
  const dialog = await open(TREND);
  await choose(dialog, editorOf(dialog).dateUnitField, "Quarter");
  const picker = pick(dialog, editorOf(dialog).currentRange?.start, {});
  const years = picker.parts.find(({ name }) => name === "year")?.options ?? [];
  const first = Number(years[0]?.value);
  picker.pickPart("year", String(first));
  picker.pickPart("period", picker.parts[0]?.options[0]?.value ?? "");
  picker.finishPicking();
  await waitForAnswers();
  editorOf(dialog).addComparedRange();
  await waitForAnswers();
  expect(editorOf(dialog).currentRange?.start.value).toBe(`Q1 ${first}`);
  expect(editorOf(dialog).comparedRange?.start.value).toBe(`Q1 ${first - 1}`);
});

test("a refused edit shows the server's message, and isn't repeated with the next edit", async () => {
  const { app, asked, open } = await openDashboard();
  const dialog = await open(TREND);
  const { currentRange } = editorOf(dialog);
  pick(dialog, currentRange?.start, { year: 2028 }).finishPicking();
  await waitForAnswers();
  expect(app.messages.box?.message).toMatch(/^There are only figures for/);
  expect([dialog.isChanged, editorOf(dialog).currentRange?.start.value]).toEqual([
    false,
    currentRange?.start.value,
  ]);
  await choose(dialog, editorOf(dialog).weekEndingField, "Friday");
  const { startDate } = asked().at(-1).dateSetup.thisSetup.range;
  expect(startDate).not.toContain("2028");
  expect(dialog.isChanged).toBe(true);
});

test("the user can add dates for a comparison, and for complete periods the type of comparison is fixed", async () => {
  const { open } = await openDashboard();
  const dialog = await open(TREND);
  expect([editorOf(dialog).comparedRange, editorOf(dialog).comparisonField]).toEqual([
    undefined,
    undefined,
  ]);
  editorOf(dialog).addComparedRange();
  await waitForAnswers();
  expect(editorOf(dialog).comparedRange?.preset.value).toBe("Same time last year");
  await choose(dialog, editorOf(dialog).comparisonField, "Complete last period");
  expect(editorOf(dialog).comparisonField?.value).toBe("Complete last period");
  editorOf(dialog).setUsesLatestCompletePeriod(true);
  await waitForAnswers();
  expect(editorOf(dialog).comparisonField).toBeUndefined();
  editorOf(dialog).removeComparedRange();
  await waitForAnswers();
  expect(editorOf(dialog).comparedRange).toBeUndefined();
});

test("several date setups are listed without a request, and can be changed and removed separately", async () => {
  const started = await openDashboard();
  const { asked, find, open, lastParameterOf, updates } = started;
  const dialog = await open(GRID);
  expect([updates().length, dialog.listedSetups.length]).toEqual([0, 3]);
  await remove(started, dialog, 1);
  const { widgetIds } = updates().at(-1) ?? {};
  expect(JSON.parse(widgetIds ?? "[]")).toEqual([1, 2, 3, 4]);
  expect([GRID, SHARING].map((id) => find(id).dateSetups?.length)).toEqual([2, 2]);
  expect(dialog.listedSetups.map(({ index }) => index)).toEqual([0, 1]);
  // The removal is already applied.
  expect(dialog.isChanged).toBe(false);

  await dialog.openSetup(1);
  void editorOf(dialog).rename("Mine");
  await waitForAnswers();
  dialog.returnToList();
  await dialog.panel.applyAndClose();
  expect(dialog.panel.isOpen).toBe(false);
  expect(asked().at(-1)).toMatchObject({ isSave: true, appliedDateSetups: find(GRID).dateSetups });
  expect(asked().at(-1)).not.toHaveProperty("dateSetupIndex");
  expect(lastParameterOf(SHARING).downLevels).toHaveLength(1);
});

test.each([
  [true, "downLevels"],
  [false, "dateSetups"],
])(
  "with `exploreMode` %s, later requests repeat the applied dates in %s",
  async (exploreMode, field) => {
    const { dashboard, find, open, lastParameterOf } = await openDashboard({ exploreMode });
    const dialog = await open(TREND);
    await choose(dialog, editorOf(dialog).currentRange?.preset, "Yesterday");
    await dialog.panel.applyAndClose();
    const { dateSetups } = find(TREND);
    expect(dateSetups).toHaveLength(1);
    await dashboard.update(find(TREND));
    const repeated = exploreMode
      ? [{ dateSetup: dateSetups, dateSetupIndex: 0, measures: [{ measureId: 1 }] }]
      : dateSetups;
    expect(lastParameterOf(TREND)).toMatchObject({ [field]: repeated });
    expect(find(TREND).tooltip).toContain(">19 Dec 2026<");
  },
);

test.each([true, false])(
  "after a removal, the other setups keep the names of their measures (with `exploreMode` %s)",
  async (exploreMode) => {
    const started = await openDashboard({ exploreMode });
    const { dashboard, find, open, lastParameterOf, server } = started;
    const dialog = await open(TREND);
    const measure = { type: "measure", measureId: 1, customFieldName: "Mine", dateSetupIndex: 1 };
    const context = { parameters: { parameterResponses: [measure] } };
    const dateSetups = [{ resolution: -1 }, { resolution: -2 }];
    const body = { sid: dashboard.sid, widgets: [{ id: TREND, dateSetups, context }] };
    server.fail("dashboard/update", { status: 200, body });
    const removed = dialog.removeSetup({ index: 0, label: "Old" });
    started.app.messages.closeBox("yes");
    await removed;
    await dashboard.update(find(TREND));
    const { downLevels, dateSetups: sentSetups } = lastParameterOf(TREND);
    const named = [{ resolution: -1 }, { resolution: -2, name: "Mine" }];
    if (exploreMode) expect(downLevels).toMatchObject([{ dateSetup: named }]);
    else expect(sentSetups).toEqual(named);
  },
);

test("if the answer to a removal contains no widget, no date setup is lost", async () => {
  const started = await openDashboard();
  const { asked, dashboard, open, server } = started;
  const dialog = await open(GRID);
  await dialog.openSetup(0);
  void editorOf(dialog).rename("First");
  await waitForAnswers();
  dialog.returnToList();
  server.fail("dashboard/update", { status: 200, body: { sid: dashboard.sid, widgets: [] } });
  await remove(started, dialog, 1);
  await dialog.panel.applyAndClose();
  expect(asked().at(-1)).toMatchObject({ isSave: true, appliedDateSetups: { length: 3 } });
});

test("dates without figures are applied, even if the answer leaves out the widget", async () => {
  const started = await openDashboard({}, DATA_SET.strict);
  const { app, dashboard, find, lastParameterOf, open } = started;
  // This store has no figures for June 2023, because it opened later.
  const porto = { keyId: 1, dimId: -1, memberHostCodes: ["S-23"] };
  dashboard.parameters.addDrillStep(DEPARTMENTS, {
    action: "applyselections",
    filterItem: porto,
  });
  const dialog = await open(DEPARTMENTS);
  const then = { year: 2023, month: 6, day: 15 };
  pick(dialog, editorOf(dialog).currentRange?.start, then).finishPicking();
  await waitForAnswers();
  pick(dialog, editorOf(dialog).currentRange?.end, then).finishPicking();
  await waitForAnswers();
  await dialog.panel.applyAndClose();
  await waitForAnswers();
  const failure = app.texts.NO_DATA_AVAILABLE;
  expect(dashboard.loadStateOf(find(DEPARTMENTS))).toEqual({ failure });
  const range = { startDate: "2023-06-15T00:00:00", endDate: "2023-06-15T00:00:00" };
  expect(lastParameterOf(DEPARTMENTS).downLevels).toMatchObject([
    { filterItem: porto },
    { dateSetup: [{ thisSetup: { range } }] },
  ]);
});

test("an edited setup isn't saved if the server hasn't sent the widget's other setups", async () => {
  const { asked, open, server } = await openDashboard();
  const setupData = { resolution: -1, thisSetup: { range: { selectedPreset: { key: 1 } } } };
  const body = { dateSetup: { setupData, setupDataList: {} } };
  server.fail("dashboard/update", { status: 200, body });
  const dialog = await open(TREND);
  server.fail("dashboard/update", { status: 200, body });
  void editorOf(dialog).rename("Mine");
  await waitForAnswers();
  await dialog.panel.applyAndClose();
  expect([dialog.panel.isOpen, asked().some(({ isSave }) => isSave)]).toEqual([false, false]);
});

test("the server may send the key of a resolution as a text", async () => {
  const { open, server } = await openDashboard();
  const range = { selectedPreset: { key: "1" }, startDate: "2026-03-01T00:00:00" };
  const setupData = { resolution: "-2", weekEnding: "sunday", thisSetup: { range } };
  const setupDataList = {
    resolutions: [
      { key: -2, value: "Week" },
      { key: "-4", value: "Never" },
    ],
    thisDateRangePreConfiguredSetups: [{ key: 1, value: "Yesterday" }],
  };
  server.fail("dashboard/update", {
    status: 200,
    body: { dateSetup: { setupData, setupDataList } },
  });
  const { dateUnitField, currentRange, weekEndingField } = editorOf(await open(TREND));
  const fields = [dateUnitField, weekEndingField, currentRange?.preset, currentRange?.start];
  expect(fields.map((field) => field?.value)).toEqual([
    "Week",
    "Sunday",
    "Yesterday",
    "03/01/2026",
  ]);
});

test("a refused change keeps the dialog open, and isn't repeated by later requests", async () => {
  const { dashboard, find, open, lastParameterOf, server } = await openDashboard();
  const dialog = await open(TREND);
  await choose(dialog, editorOf(dialog).currentRange?.preset, "Yesterday");
  server.fail("dashboard/update", { status: 500 });
  await dialog.panel.applyAndClose();
  expect([dialog.panel.isOpen, dialog.isChanged]).toEqual([true, true]);
  await dashboard.update(find(TREND));
  expect(lastParameterOf(TREND).downLevels ?? []).toEqual([]);
});

test("changes to one setup stay in the list while the user edits another one", async () => {
  const { find, open } = await openDashboard();
  const dialog = await open(GRID);
  const rename = async (index: number, name: string) => {
    await dialog.openSetup(index);
    void editorOf(dialog).rename(name);
    await waitForAnswers();
  };
  await rename(0, "First");
  await dialog.panel.handleBackGesture();
  expect([dialog.panel.isOpen, dialog.currentSetup]).toEqual([true, undefined]);
  await rename(2, "Third");
  dialog.returnToList();
  await rename(2, "Given up");
  dialog.panel.cancelPage();
  for (const name of ["Fourth", "Fifth"]) {
    dialog.addSetup();
    await waitForAnswers();
    void editorOf(dialog).rename(name);
    await waitForAnswers();
    dialog.returnToList();
  }
  const names = dialog.listedSetups.map(({ label }) => label);
  expect(names).toEqual(["First", "21 Nov 2026 - 20 Dec 2026", "Third", "Fourth", "Fifth"]);
  await dialog.openSetup(3);
  expect([editorOf(dialog).customName, dialog.isChanged]).toEqual(["Fourth", true]);
  await dialog.panel.applyAndClose();
  const applied = find(GRID).dateSetups?.map(({ name }) => name);
  expect(applied).toEqual(["First", undefined, "Third", "Fourth", "Fifth"]);
});

test("a change is applied even if the user closes the dialog before the server has answered", async () => {
  const { find, open, server } = await openDashboard();
  const dialog = await open(TREND);
  server.delay("dashboard/update", 20);
  void editorOf(dialog).rename("Mine");
  await dialog.panel.dismiss();
  expect(find(TREND).dateSetups).toMatchObject([{ name: "Mine" }]);
});

test("a name that the user is still typing is applied with the other changes, unless the server refuses it", async () => {
  const { find, open, server } = await openDashboard();
  const dialog = await open(GRID);
  await dialog.openSetup(0);
  dialog.setNewSetupName("Mine");
  server.fail("dashboard/update", { status: 500 });
  await dialog.panel.applyAndClose();
  expect([dialog.panel.isOpen, dialog.newSetupName]).toEqual([true, "Mine"]);
  await dialog.panel.applyAndClose();
  expect(dialog.panel.isOpen).toBe(false);
  expect(find(GRID).dateSetups?.[0]).toMatchObject({ name: "Mine" });
});

test("a setup whose index at the server is higher than its position in the list isn't a new one", async () => {
  const { asked, find, open } = await openDashboard();
  const { context } = find(GRID);
  const labels = Array.isArray(context?.dateSetupLabels) ? context.dateSetupLabels : [];
  find(GRID).merge({ context: { ...context, dateSetupLabels: labels.toSpliced(1, 1) } });
  const dialog = await open(GRID);
  await dialog.openSetup(2);
  expect(dialog.isChanged).toBe(false);
  dialog.panel.cancelPage();
  dialog.addSetup();
  await waitForAnswers();
  expect(asked().at(-1)).toMatchObject({ dateSetupIndex: 3 });
});

test("a new setup can be applied without further changes", async () => {
  const { find, open } = await openDashboard();
  const dialog = await open(GRID);
  dialog.addSetup();
  await waitForAnswers();
  expect(dialog.isChanged).toBe(true);
  await dialog.panel.applyAndClose();
  expect(find(GRID).dateSetups).toHaveLength(4);
});

test("if the user goes back before a new setup has loaded, none is added", async () => {
  const { open, updates } = await openDashboard();
  const dialog = await open(GRID);
  dialog.addSetup();
  dialog.returnToList();
  await expect.poll(() => updates().length).toBe(1);
  await waitForAnswers();
  expect([dialog.currentSetup, dialog.isChanged]).toEqual([undefined, false]);
});

test("after a failure, the user can load the setup again", async () => {
  const { open, server } = await openDashboard();
  server.fail("dashboard/update", { status: 500, body: { errorMessage: "No dates today." } });
  const dialog = await open(TREND);
  expect([dialog.failureMessage, dialog.currentSetup]).toEqual(["No dates today.", undefined]);
  dialog.retryLoading();
  await waitForAnswers();
  expect([dialog.failureMessage, editorOf(dialog).dateUnitField.value]).toEqual([undefined, "Day"]);
});

test("the widget's card opens each date setup separately", async () => {
  const { asked, dashboard, find, updates } = await openDashboard();
  dashboard.interaction.openWidgetCard(find(GRID), { x: 0, y: 0 });
  const card = dashboard.interaction.findOpenCard(WidgetCard);
  if (!card) throw new Error("The card did not open.");
  card.createDateEditorOpener({ index: 1, label: "" })?.();
  await waitForAnswers();
  expect(asked()).toEqual([{ isInitial: true, dateSetupIndex: 1 }]);
  expect(updates()[0]?.widgetId).toBe(String(GRID));
  card.panel.cancelPage();
  expect(card.panel.currentPage).toBe(card);
});

test("widgets that share their dates are all updated, even if the server answers for only one of them", async () => {
  const started = await openDashboard({ hasLazyLoadingLinkedDatePatch: false });
  const { find, open } = started;
  const dialog = await open(GRID);
  await remove(started, dialog, 0);
  await remove(started, dialog, 0);
  await waitForAnswers();
  expect(dialog.listedSetups.map(({ label }) => label)).toEqual(["1 Jan 2025 - 31 Dec 2025"]);
  expect(find(SHARING).tooltip).toContain(">1 Jan 2025 - 31 Dec 2025");
});

test("a filter for one date setup stays with it while others are removed and added", async () => {
  const started = await openDashboard();
  const { dashboard, find, open } = started;
  dashboard.interaction.openFilterPanel({ widget: find(GRID), dateSetupId: "2" });
  const panel = dashboard.interaction.findOpenCard(FilterPanel);
  const stores = panel?.editors.find(({ titleWithoutMarkup }) => titleWithoutMarkup === "Store");
  if (!panel || !stores) throw new Error("There is no such filter.");
  panel.openFilter(stores);
  await waitForAnswers();
  const paris = stores.picker.list.members.find(({ name }) => name === "Paris");
  if (paris) stores.picker.openOrToggleMember(paris);
  await panel.panel.applyAndClose();

  const listDates = () => {
    const { layout } = dashboard.contentOf(find(GRID), GridContent);
    return new Set(layout.main.columns.map(({ group }) => group?.text));
  };
  const dialog = await open(GRID);
  await remove(started, dialog, 0);
  expect(listDates()).toContain("21 Nov 2026 - 20 Dec 2026, Paris");
  expect(listDates()).toContain("1 Jan 2025 - 31 Dec 2025");

  await remove(started, dialog, 0);
  dialog.addSetup();
  await waitForAnswers();
  await dialog.panel.applyAndClose();
  expect([...listDates()]).toContain("1 Dec 2026 - 20 Dec 2026");
});
