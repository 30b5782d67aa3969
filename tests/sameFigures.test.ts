import { expect, test } from "vitest";
import { formatBriefly } from "../sample-server/company/measures.ts";
import { DATA_SET } from "../sample-server/dataSets.ts";
import { ChartContent } from "../src/client/chart-widgets/ChartContent.ts";
import type { Dashboard } from "../src/client/dashboard/Dashboard.ts";
import { openSample, waitForAnswers, widgetOf } from "../src/client/dashboard/dashboardFixture.ts";
import { readShownWidgets } from "../src/client/dashboard/shownWidgetsFixture.ts";
import { openShared } from "../src/client/dashboard/walks/eventsFixture.ts";
import { ensureFound } from "../src/client/dashboard/walks/userChoiceFixture.ts";
import { FilterPanel } from "../src/client/filters/FilterPanel.ts";
import { GridContent } from "../src/client/grid-widgets/GridContent.ts";
import { readComparisonTable } from "../src/client/interaction/dates/readComparisonTable.ts";
import { HeaderCard } from "../src/client/interaction/header/HeaderCard.ts";
import { MemberCard } from "../src/client/interaction/member/MemberCard.ts";
import { WidgetCard } from "../src/client/interaction/widget/WidgetCard.ts";
import { KnowledgePanel } from "../src/client/knowledge/KnowledgePanel.ts";
import { DialogCard } from "../src/client/widget-dialogs/DialogCard.ts";
import { GroupByDialog } from "../src/client/widget-dialogs/groups/GroupByDialog.ts";
import { MeasuresDialog } from "../src/client/widget-dialogs/measures/MeasuresDialog.ts";

type Opened = Awaited<ReturnType<typeof openSample>>;

const AT = { x: 0, y: 0 };

function chartOf(dashboard: Dashboard, id: number): ChartContent {
  return dashboard.contentOf(widgetOf(dashboard, id), ChartContent);
}

type Step = (dashboard: Dashboard, opened: Opened) => unknown;

/**
 * Makes the same changes at the usual sample server and at a strict one, which sends as little as possible.
 * After each of them, the client must show the same.
 */
async function compareServers(name: string, steps: readonly Step[] = []): Promise<void> {
  const usual = await openSample(name);
  const strict = await openSample(name, { dataSet: DATA_SET.strict });
  const runStep = async (opened: Opened, step: Step) => {
    const result = await step(ensureFound(opened.app.dashboards.current, "open dashboard"), opened);
    await waitForAnswers();
    return { result, shown: await readShownWidgets(opened.app) };
  };
  let before: unknown;
  for (const step of [() => undefined, ...steps]) {
    const { result, shown } = await runStep(strict, step);
    expect({ result, shown }, step.name).toEqual(await runStep(usual, step));
    expect(result ?? shown, `${step.name} has no effect`).not.toEqual(before);
    before = shown;
    expect(strict.server.refusals).toEqual([]);
    expect(strict.app.messages.box).toBeUndefined();
  }
}

test.each([
  "Returns Desk",
  "Targets at a Glance",
  "Where We Grow",
  "Peak Season",
  "Charts",
  "Grids",
  "Several Dates",
  "Untidy Answers",
  "Cross Tabs and Dates",
  "Exceptions",
])('the dashboard "%s" shows the same figures at a usual and at a strict server', (name) =>
  compareServers(name),
);

/** Returns a figure as grids show it, and in the short formats of charts. */
function formatInAllWays(cell: unknown): string[] {
  const text = String(cell);
  const value = Number(text.replaceAll(",", ""));
  const units = ["money", "number"] as const;
  return [text, ...units.map((unit) => formatBriefly(value, { unit }))];
}

test.each([
  "Columns",
  "Bars",
  "Two Axes",
  "Markers on a Fixed Scale",
  "Area",
  "Lines by Week",
  "Days",
  "Several Measures by Quarter",
  "Waterfall",
  "Products that Reach Their Plan",
  "Stores that Reach Their Plan",
  "Pie",
  "Doughnut",
  "Funnel",
  "Stripes",
  "Cross Tab in Columns",
])('the chart "%s" has the same figures when it is shown as a grid', async (title) => {
  const { dashboard } = await openSample("Charts");
  const widget = ensureFound(
    dashboard.widgets.find((each) => each.title === title),
    title,
  );
  await dashboard.reloadFailedWidget(widget);
  const { chartOptions } = chartOf(dashboard, widget.id);
  const chartFigures = (chartOptions.series ?? []).flatMap(({ data = [] }) =>
    data.flatMap((point) => Object(point).description?.replace(/^.*: | of \d+$/g, "") ?? []),
  );
  await dashboard.update(widget, { parameters: { mode: "grid" } });
  const { rows } = dashboard.contentOf(dashboard.findCurrentWidget(widget), GridContent);
  const written = new Set(rows.main.flatMap((row) => Object.values(row).flatMap(formatInAllWays)));
  expect(chartFigures.length).toBeGreaterThan(1);
  expect(chartFigures.filter((text) => !written.has(text))).toEqual([]);
});

const REGIONS = 1;
const TREND = 2;
const PRODUCTS = 6;

/** Taps the first member of a chart, and selects this action in its card. */
async function performMemberAction(dashboard: Dashboard, id: string): Promise<void> {
  const { interaction } = dashboard;
  chartOf(dashboard, REGIONS).handleTap({ kind: "point", series: 0, index: 0, ...AT }, AT);
  const card = ensureFound(interaction.findOpenCard(MemberCard), "card");
  card.runAction(
    ensureFound(
      card.actions.find((each) => each.id === id),
      id,
    ),
  );
  await waitForAnswers();
}

const drillDown: Step = (dashboard) => performMemberAction(dashboard, "drilldown");
const drillUp: Step = (dashboard) => performMemberAction(dashboard, "drillup");

const filter: Step = async ({ interaction }) => {
  interaction.openFilterPanel();
  const panel = ensureFound(interaction.findOpenCard(FilterPanel), "panel");
  const region = ensureFound(
    panel.editors.find(({ title }) => title === "Region"),
    "filter",
  );
  panel.openFilter(region);
  await waitForAnswers();
  region.picker.openOrToggleMember({ hostCode: "R-1", name: "Ireland" });
  region.picker.openOrToggleMember({ hostCode: "R-5", name: "France" });
  await panel.panel.applyAndClose();
};

const sort: Step = (dashboard) => {
  dashboard.contentOf(widgetOf(dashboard, PRODUCTS), GridContent).onHeaderTap("this_5", AT);
  ensureFound(dashboard.interaction.findOpenCard(HeaderCard), "card").sortGrid();
};

const group: Step = async ({ events, interaction, widgets }) => {
  events.fireEvent("groupbytap", ensureFound(widgets[0], "widget"), AT);
  const dialog = interaction.findOpenCard(DialogCard)?.dialog;
  if (!(dialog instanceof GroupByDialog)) throw new Error("The groups did not open.");
  await waitForAnswers();
  const { listedGroupBys } = dialog;
  await dialog.makeFirstBy(
    ensureFound(
      listedGroupBys.find(({ displayText }) => displayText === "Department"),
      "group",
    ),
  );
};

const changeMeasures: Step = async (dashboard) => {
  const { interaction } = dashboard;
  interaction.openWidgetCard(widgetOf(dashboard, REGIONS), AT);
  const card = ensureFound(interaction.findOpenCard(WidgetCard), "card");
  card.openMeasuresEditor();
  const dialog = card.panel.currentPage;
  if (!(dialog instanceof MeasuresDialog)) throw new Error("The measures did not open.");
  await waitForAnswers();
  const [first] = dialog.groups.flatMap(({ rows }) => rows);
  await dialog.toggleMeasureHidden(ensureFound(first, "measure"));
  await dialog.panel.applyAndClose();
};

const compareDates: Step = async (dashboard) => {
  const { selectedDates } = dashboard.interaction;
  const chart = chartOf(dashboard, TREND);
  const times = chart.chartOptions.series?.[0]?.data?.map((point) => Object(point).x) ?? [];
  chart.selectDatesOrArea({ min: times[0], max: times[1] });
  chart.selectDatesOrArea({ min: times[4], max: times[6] });
  await selectedDates.requestComparison();
  const { rangeGrid } = widgetOf(dashboard, TREND);
  const { fields, headers, rows } = readComparisonTable(ensureFound(rangeGrid, "comparison"));
  selectedDates.closeComparison();
  dashboard.interaction.selection?.clear();
  return { headers, figures: rows.map(({ record }) => fields.map((field) => record[field])) };
};

const comment: Step = async ({ interaction }) => {
  await interaction.openKnowledgePanel();
  const panel = ensureFound(interaction.findOpenCard(KnowledgePanel), "panel");
  panel.openEditPopup("comment");
  const popup = ensureFound(panel.popup, "dialog");
  popup.draft.setText("Look at Ireland");
  await popup.save();
  const { dashboardInformation } = panel.knowledge;
  await dashboardInformation.load();
  return dashboardInformation.items.comments.map(({ text }) => text);
};

const saveAs: Step = async (dashboard, { app }) => {
  app.catalogue.openSaveAsPanel(dashboard);
  const saving = ensureFound(app.catalogue.saveAs, "panel");
  await expect.poll(() => saving.serverPicker.isLoading).toBe(false);
  saving.setNewDashboardName("My Regions");
  await saving.saveAtServer();
};

const share: Step = (_, opened) => openShared(opened);

/** Saves a copy of the dashboard on the device, and opens the copy. */
const saveOffline: Step = async (dashboard, { app }) => {
  const place = app.offline.createFolderPicker(dashboard);
  await place.addFolder("Mine");
  await place.saveDashboard("My Regions");
  const { copies } = app.offline;
  await copies.loadFolders();
  copies.openOrSelect(ensureFound(copies.entries[0], "copy"));
  await expect.poll(() => app.dashboards.current?.isOffline).toBe(true);
};

test("after each kind of change, a dashboard shows the same figures at a usual and at a strict server", () =>
  compareServers("Sales Overview", [
    drillDown,
    filter,
    sort,
    drillUp,
    changeMeasures,
    compareDates,
    group,
    comment,
    saveAs,
    share,
    saveOffline,
  ]));
