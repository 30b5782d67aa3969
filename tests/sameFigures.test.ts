import { expect, test } from "vitest";
import { formatBriefly } from "../sample-server/company/measures.ts";
import { DATA_SET } from "../sample-server/dataSets.ts";
import { ChartContent } from "../src/client/chart-widgets/ChartContent.ts";
import type { Dashboard } from "../src/client/dashboard/Dashboard.ts";
import { openSample, waitForAnswers, widgetOf } from "../src/client/dashboard/dashboardFixture.ts";
import { readShownWidgets } from "../src/client/dashboard/shownFixture.ts";
import { ensureFound } from "../src/client/dashboard/walks/deedFixture.ts";
import { openShared } from "../src/client/dashboard/walks/eventsFixture.ts";
import { FilterPanel } from "../src/client/filters/FilterPanel.ts";
import { GridContent } from "../src/client/grid-widgets/GridContent.ts";
import { readRangeGrid } from "../src/client/interaction/dates/readRangeGrid.ts";
import { HeaderCard } from "../src/client/interaction/header/HeaderCard.ts";
import { MemberCard } from "../src/client/interaction/member/MemberCard.ts";
import { WidgetCard } from "../src/client/interaction/widget/WidgetCard.ts";
import { KnowledgePanel } from "../src/client/knowledge/KnowledgePanel.ts";
import { DialogCard } from "../src/client/widget-dialogs/DialogCard.ts";
import { GroupsDialog } from "../src/client/widget-dialogs/groups/GroupsDialog.ts";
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
async function compare(name: string, steps: readonly Step[] = []): Promise<void> {
  const usual = await openSample(name);
  const strict = await openSample(name, { dataSet: DATA_SET.strict });
  const take = async (opened: Opened, step: Step) => {
    const told = await step(ensureFound(opened.app.dashboards.current, "open dashboard"), opened);
    await waitForAnswers();
    return { told, shown: await readShownWidgets(opened.app) };
  };
  let before: unknown;
  for (const step of [() => undefined, ...steps]) {
    const { told, shown } = await take(strict, step);
    expect({ told, shown }, step.name).toEqual(await take(usual, step));
    expect(told ?? shown, `${step.name} has no effect`).not.toEqual(before);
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
  compare(name),
);

/** Returns a figure as grids show it, and in the short formats of charts. */
function waysToWrite(cell: unknown): string[] {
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
  await dashboard.load(widget);
  const { options } = chartOf(dashboard, widget.id);
  const told = (options.series ?? []).flatMap(({ data = [] }) =>
    data.flatMap((point) => Object(point).description?.replace(/^.*: | of \d+$/g, "") ?? []),
  );
  await dashboard.update(widget, { parameters: { mode: "grid" } });
  const { rows } = dashboard.contentOf(dashboard.findCurrentWidget(widget), GridContent);
  const written = new Set(rows.main.flatMap((row) => Object.values(row).flatMap(waysToWrite)));
  expect(told.length).toBeGreaterThan(1);
  expect(told.filter((text) => !written.has(text))).toEqual([]);
});

const REGIONS = 1;
const TREND = 2;
const PRODUCTS = 6;

/** Taps the first member of a chart, and selects this action in its card. */
async function act(dashboard: Dashboard, id: string): Promise<void> {
  const { interaction } = dashboard;
  chartOf(dashboard, REGIONS).tap({ kind: "point", series: 0, index: 0, ...AT }, AT);
  const card = ensureFound(interaction.findOpenCard(MemberCard), "card");
  card.perform(
    ensureFound(
      card.actions.find((each) => each.id === id),
      id,
    ),
  );
  await waitForAnswers();
}

const drillDown: Step = (dashboard) => act(dashboard, "drilldown");
const drillUp: Step = (dashboard) => act(dashboard, "drillup");

const filter: Step = async ({ interaction }) => {
  interaction.openFilters();
  const panel = ensureFound(interaction.findOpenCard(FilterPanel), "panel");
  const region = ensureFound(
    panel.choices.find(({ title }) => title === "Region"),
    "filter",
  );
  panel.open(region);
  await waitForAnswers();
  region.picker.tap({ hostCode: "R-1", name: "Ireland" });
  region.picker.tap({ hostCode: "R-5", name: "France" });
  await panel.panel.apply();
};

const sort: Step = (dashboard) => {
  dashboard.contentOf(widgetOf(dashboard, PRODUCTS), GridContent).onHeaderTap("this_5", AT);
  ensureFound(dashboard.interaction.findOpenCard(HeaderCard), "card").sort();
};

const group: Step = async ({ events, interaction, widgets }) => {
  events.fireEvent("groupbytap", ensureFound(widgets[0], "widget"), AT);
  const dialog = interaction.findOpenCard(DialogCard)?.dialog;
  if (!(dialog instanceof GroupsDialog)) throw new Error("The groups did not open.");
  await waitForAnswers();
  const { rows } = dialog;
  await dialog.makeFirstBy(
    ensureFound(
      rows.find(({ displayText }) => displayText === "Department"),
      "group",
    ),
  );
};

const changeMeasures: Step = async (dashboard) => {
  const { interaction } = dashboard;
  interaction.openWidgetCard(widgetOf(dashboard, REGIONS), AT);
  const card = ensureFound(interaction.findOpenCard(WidgetCard), "card");
  card.openMeasures();
  const dialog = card.panel.page;
  if (!(dialog instanceof MeasuresDialog)) throw new Error("The measures did not open.");
  await waitForAnswers();
  const [first] = dialog.groups.flatMap(({ rows }) => rows);
  await dialog.toggle(ensureFound(first, "measure"));
  await dialog.panel.apply();
};

const compareDates: Step = async (dashboard) => {
  const { dates } = dashboard.interaction;
  const chart = chartOf(dashboard, TREND);
  const times = chart.options.series?.[0]?.data?.map((point) => Object(point).x) ?? [];
  chart.select({ min: times[0], max: times[1] });
  chart.select({ min: times[4], max: times[6] });
  await dates.compare();
  const { rangeGrid } = widgetOf(dashboard, TREND);
  const { fields, headers, rows } = readRangeGrid(ensureFound(rangeGrid, "comparison"));
  dates.closePage();
  dashboard.interaction.selection?.clear();
  return { headers, figures: rows.map(({ record }) => fields.map((field) => record[field])) };
};

const comment: Step = async ({ interaction }) => {
  await interaction.openKnowledge();
  const panel = ensureFound(interaction.findOpenCard(KnowledgePanel), "panel");
  panel.edit("comment");
  const popup = ensureFound(panel.popup, "dialog");
  popup.draft.setText("Look at Ireland");
  await popup.save();
  const { information } = panel.knowledge;
  await information.load();
  return information.items.comments.map(({ text }) => text);
};

const saveAs: Step = async (dashboard, { app }) => {
  app.catalogue.saveAs(dashboard);
  const saving = ensureFound(app.catalogue.saving, "panel");
  await expect.poll(() => saving.online.isLoading).toBe(false);
  saving.setText("My Regions");
  await saving.save();
};

const share: Step = (_, opened) => openShared(opened);

/** Saves a copy of the dashboard on the device, and opens the copy. */
const keepOffline: Step = async (dashboard, { app }) => {
  const place = app.offline.openFolderPicker(dashboard);
  await place.addFolder("Mine");
  await place.save("My Regions");
  const { saved } = app.offline;
  await saved.load();
  saved.tap(ensureFound(saved.entries[0], "copy"));
  await expect.poll(() => app.dashboards.current?.isOffline).toBe(true);
};

test("after each kind of change, a dashboard shows the same figures at a usual and at a strict server", () =>
  compare("Sales Overview", [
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
    keepOffline,
  ]));
