import { expect, test } from "vitest";
import { openSample, waitForAnswers, widgetOf } from "../../dashboard/dashboardFixture.ts";
import { ensureFound } from "../../dashboard/walks/userChoiceFixture.ts";
import { FilterPanel } from "../../filters/FilterPanel.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import { HeaderCard } from "./HeaderCard.ts";

const ANCHOR = { x: 0, y: 0 };
/** The ids of three grids in the sample dashboard. */
const REGULAR = 1;
const SWAPPED = 2;
const WITH_DATE_FILTERS = 6;

async function openGrid(id = REGULAR) {
  const { app, server, dashboard } = await openSample("Grids");
  const widget = widgetOf(dashboard, id);
  await dashboard.reloadFailedWidget(widget);
  await waitForAnswers();
  const grid = dashboard.contentOf(widget, GridContent);
  grid.resize({ width: 390, height: 600 });
  server.forgetRequests();
  const openCard = (header: string) => {
    grid.onHeaderTap(header, ANCHOR, id === SWAPPED);
    const card = dashboard.interaction.findOpenCard(HeaderCard);
    if (!card) throw new Error(`${header} has no card.`);
    return card;
  };
  const columns = () => grid.layout.main.columns.map(({ dataIndex }) => dataIndex);
  const updates = () => server.requestsFor("dashboard/update").map(({ fields }) => fields);
  return { app, columns, dashboard, grid, openCard, server, updates, widget };
}

function turn({ switches, toggleSwitch: turnItem }: HeaderCard, text: string): void {
  const item = switches.items.find(({ displayName }) => displayName === text);
  if (!item) throw new Error(`There is no switch ${text}.`);
  turnItem(item);
}

test("closing the card sends all changed switches in one request, and the grid shows the new columns", async () => {
  const { columns, openCard, updates } = await openGrid();
  const card = openCard("this_1");
  expect([card.title, card.isChanged]).toEqual(["Sales", false]);
  turn(card, "Difference");
  turn(card, "Last Year");
  await card.panel.dismiss();
  expect(card.panel.isOpen).toBe(false);
  await waitForAnswers();
  const [sent, ...others] = updates();
  expect(others).toEqual([]);
  expect(sent).toMatchObject({ widgetId: "1", subAction: "applyGridSetup" });
  expect(sent?.gridSetup).toBe(
    '{"addedOrRemovedMeasures":[{"addedColumnType":"measureThis","dataIndex":"this_1",' +
      '"compositeDataFieldDataSubType":"","dataIndex2":"last_1","addDiff":true,' +
      '"addPercentChange":false},{"removedColumnDataIndex":"last_1"}],"measureExpansion":null}',
  );
  expect(columns()).toContain("diff_1");
  expect(columns()).not.toContain("last_1");
  expect(openCard("this_1").isChanged).toBe(false);
});

test("added columns are still there after a reload", async () => {
  const { app, dashboard, openCard } = await openGrid();
  const card = openCard("this_1");
  turn(card, "Difference");
  await card.panel.dismiss();
  await waitForAnswers();
  app.routes.openCurrentRoute();
  await expect.poll(() => app.dashboards.current).not.toBe(dashboard);
  const { current } = app.dashboards;
  const widget = current?.widgets.find(({ id }) => id === REGULAR);
  const grid = widget && current?.contentOf(widget, GridContent);
  expect(grid?.rows.main[0]).toHaveProperty("diff_1");
});

test("if the user cancels a change of columns too late, the grid shows the new columns", async () => {
  const { app, columns, openCard, server } = await openGrid();
  const card = openCard("this_1");
  turn(card, "Last Year");
  server.delay("dashboard/update", 60_000, 1);
  card.apply();
  await waitForAnswers();
  app.mask.cancel?.();
  await expect.poll(columns).not.toContain("last_1");
  expect(app.messages.box).toBeUndefined();
});

test("measures can be added and removed, except for the last one", async () => {
  const { app, columns, openCard } = await openGrid();
  const choose = async (...names: string[]) => {
    const card = openCard("this");
    for (const name of names) turn(card, name);
    await card.panel.applyAndClose();
    await waitForAnswers();
  };
  await choose("Plan", "Sales", "Margin", "Margin %", "Returns %");
  expect(columns()).toEqual(["this_2", "last_2", "change_2"]);
  await choose("Plan");
  expect(app.messages.box?.message).toBe("A widget needs at least one measure.");
  expect(columns()).toEqual(["this_2", "last_2", "change_2"]);
});

test("a switch that is changed back, or a cancelled card, sends no request", async () => {
  const { openCard, updates } = await openGrid();
  const first = openCard("this_1");
  turn(first, "Last Year");
  turn(first, "Last Year");
  await first.panel.dismiss();
  const second = openCard("this_1");
  turn(second, "Last Year");
  second.panel.cancelPage();
  await waitForAnswers();
  expect([first.panel.isOpen, second.panel.isOpen, updates()]).toEqual([false, false, []]);
});

test.each([
  [REGULAR, "this_7"],
  [SWAPPED, "this_5"],
])("the card of a header sorts grid %i in both directions", async (id, header) => {
  const { grid, openCard, updates } = await openGrid(id);
  for (const [text, direction] of [
    ["Sort Descending", "DESC"],
    ["Sort Ascending", "ASC"],
  ]) {
    const card = openCard(header);
    turn(card, "Last Year");
    expect(card.sortItem?.text).toBe(text);
    card.sortGrid();
    await waitForAnswers();
    expect(grid.sortInfo).toEqual({ field: header, direction });
  }
  expect(updates().map(({ subAction }) => subAction)).toEqual([undefined, undefined]);
});

test("the card of a column shows only the filters for its dates, and opens them for editing", async () => {
  const { dashboard, openCard, widget } = await openGrid(WITH_DATE_FILTERS);
  const ofOtherDates = { group: "date", dateSetupId: "2", name: "Other" };
  widget.filters = [...(widget.filters ?? []), ofOtherDates];
  const card = openCard("this_1");
  expect(card.dateFilters.map(({ name }) => name)).toEqual(["Store", "Department", "Segment"]);
  card.openDateFilters();
  expect(card.panel.isOpen).toBe(false);
  const panel = dashboard.interaction.findOpenCard(FilterPanel);
  expect(panel?.context).toMatchObject({ dateSetupId: "1", title: expect.stringMatching(/2026/) });
  expect(panel?.editors.map(({ filter }) => [filter.group, filter.dateSetupId])).toEqual(
    Array(3).fill(["date", "1"]),
  );
});

test("a collection that filters the dates of a column is shown by its name", async () => {
  const { dashboard, openCard } = await openGrid(WITH_DATE_FILTERS);
  openCard("this_1").openDateFilters();
  const filters = dashboard.interaction.findOpenCard(FilterPanel);
  filters?.showTab("collections");
  await waitForAnswers();
  const { browser } = filters?.collections ?? {};
  const find = (name: string) =>
    browser?.navigation.currentNode.children.find(({ text }) => text === name);
  for (const name of ["Store", "Store", "Brindle & Rowe"])
    browser?.openNode(ensureFound(find(name), name));
  browser?.toggleSelected(ensureFound(find("Ports"), "Ports"));
  await browser?.addSelectedAsFilters();
  await filters?.panel.applyAndClose();
  const [ports] = openCard("this_1").dateFilters;
  expect(ports).toMatchObject({ name: "Store", pills: ["Ports [Brindle & Rowe]"] });
});

test("other widgets have no filters for dates, and a group of columns can't be sorted", async () => {
  const { openCard } = await openGrid();
  const { canChangeDateFilters, dateFilters, sortItem } = openCard("this");
  expect({ canChangeFilters: canChangeDateFilters, dateFilters, sortItem }).toEqual({
    canChangeFilters: false,
    dateFilters: [],
    sortItem: undefined,
  });
});

test("in a cross tab with several dates, the title of the card also contains the measure", async () => {
  const { dashboard, widget } = await openGrid();
  const header = { id: "x", text: "2026", measureName: "Sales" };
  const titleWith = (type: string, dates: number) => {
    widget.merge({ type, tooltipData: { dateRanges: Array(dates).fill({}) } });
    dashboard.interaction.openHeaderCard(widget, header, ANCHOR);
    return dashboard.interaction.findOpenCard(HeaderCard)?.title;
  };
  expect([titleWith("CrossTab", 2), titleWith("CrossTab", 1), titleWith("trend", 2)]).toEqual([
    "Sales - 2026",
    "2026",
    "2026",
  ]);
});
