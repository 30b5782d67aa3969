import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
import { findExplodedSlice } from "../../chart-widgets/preparation/createPieOptions.ts";
import { openSample, waitForAnswers, widgetOf } from "../../dashboard/dashboardFixture.ts";
import { FilterPanel } from "../../filters/FilterPanel.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { MemberCard } from "../member/MemberCard.ts";
import { listBreadcrumbItems } from "../path/breadcrumb.ts";
import { listDrillPathItems } from "../path/drillPath.ts";
import type { ListPathItems, PathCommand } from "../path/PathItem.ts";
import { createFilterSearchPurpose, createWidgetSearchPurpose } from "../search/SearchPurpose.ts";

const AT = { x: 0, y: 0 };

/** Opens a sample dashboard, and returns functions for what a user can do with one of its widgets. */
async function openWidget(name: string, id: number, dataSet: number = DATA_SET.standard) {
  const { app, server, dashboard } = await openSample(name, { dataSet });
  const widget = widgetOf(dashboard, id);
  const isOlder = dataSet === DATA_SET.older;
  const describe: ListPathItems = isOlder ? listDrillPathItems : listBreadcrumbItems;
  const steps = () => describe(widget, dashboard);
  const run = async ({ createUpdate }: PathCommand) => {
    const update = await createUpdate?.();
    if (update) await dashboard.update(widget, update);
  };
  return {
    app,
    server,
    dashboard,
    widget,
    path: () => steps().map(({ text }) => text),
    tapPoint: (name: string) => {
      const { chartOptions, handleTap } = dashboard.contentOf(widget, ChartContent);
      const index = chartOptions.xAxis?.[0]?.categories?.indexOf(name) ?? -1;
      handleTap({ kind: "point", series: 0, index, ...AT }, AT);
    },
    tapRow: (name: string) => {
      const grid = dashboard.contentOf(widget, GridContent);
      const row = grid.rows.main.find((each) => Object.values(each).includes(name));
      if (!row) throw new Error(`There is no row ${name}.`);
      grid.onRowTap(row, AT);
    },
    actions: () => dashboard.interaction.findOpenCard(MemberCard)?.actions.map(({ id }) => id),
    choose: async (actionId: string) => {
      const card = dashboard.interaction.findOpenCard(MemberCard);
      const action = card?.actions.find((each) => each.id === actionId);
      if (!card || !action) throw new Error(`There is no ${actionId}.`);
      card.runAction(action);
      await waitForAnswers();
    },
    runCommand: async (stepText: string, commandId: string) => {
      const step = steps().find(({ text }) => text === stepText);
      const command = step?.commands.find((each) => each.id === commandId);
      if (!command) throw new Error(`${stepText} has no ${commandId}.`);
      await run(command);
    },
    commandsOf: (stepText: string) =>
      steps()
        .find(({ text }) => text === stepText)
        ?.commands.map((each) => each.id),
    lastRequest: () => {
      const fields = server.requestsFor("dashboard/update").at(-1)?.fields ?? {};
      const parameters = JSON.parse(decodeURIComponent(fields.widgets ?? "[]"));
      const own = parameters.find((entry: { id: number }) => entry.id === id);
      return { ...fields, own, downLevels: own?.downLevels ?? [] };
    },
  };
}

/** The sales in a widget's chart, by the names of its members. */
function salesIn({ chart }: Widget): ReadonlyMap<string, number> {
  const { xAxis, series } = chart as {
    xAxis: { categories: string[] }[];
    series: { data: { y: number }[] }[];
  };
  const values = series[0]?.data ?? [];
  return new Map(xAxis[0]?.categories.map((name, index) => [name, values[index]?.y ?? 0]));
}

const addUp = (sales: ReadonlyMap<string, number>) =>
  [...sales.values()].reduce((sum, value) => sum + value, 0);

test("drilling into a point shows its members, and going up restores the chart", async () => {
  const opened = await openWidget("Sales Overview", 1);
  const { choose, lastRequest, path, tapPoint, widget } = opened;
  const before = salesIn(widget);
  tapPoint("Benelux");
  await choose("drilldown");
  expect(path()).toEqual(["Benelux", "Store"]);
  // The server rounds each figure, so the sums can differ slightly.
  expect(Math.abs(addUp(salesIn(widget)) - (before.get("Benelux") ?? 0))).toBeLessThan(5);
  expect(lastRequest()).toMatchObject({ changeBy: "true" });
  expect(lastRequest()).not.toHaveProperty("widgetId");
  expect(lastRequest().downLevels).toEqual([
    {
      drillActions: [{ keyId: 1, dimId: 1, hostCode: "R-2", memberDescription: "Benelux" }],
      applyDownlevelTime: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/),
      widgetMode: "chart",
    },
  ]);

  tapPoint("Antwerp");
  await choose("drillup");
  expect([path(), salesIn(widget)]).toEqual([["Region"], before]);
});

test("a refused drill changes neither the figures nor the path, and isn't sent again", async () => {
  const opened = await openWidget("Sales Overview", 1);
  const { app, choose, lastRequest, path, server, tapPoint, widget } = opened;
  const before = [widget.chart, path()];
  server.fail("dashboard/update", { status: 500 });
  tapPoint("Benelux");
  await choose("drilldown");
  expect([widget.chart, path()]).toEqual(before);
  app.messages.closeBox("ok");
  tapPoint("France");
  await choose("drilldown");
  expect(lastRequest().downLevels).toMatchObject([{ drillActions: [{ hostCode: "R-5" }] }]);
});

test("the user can go up again even if the server has sent no figures for the member", async () => {
  const opened = await openWidget("Sales Overview", 1);
  const { actions, choose, dashboard, path, server, tapPoint, widget } = opened;
  const before = salesIn(widget);
  // The server leaves out the widget twice: in the answer to the step, and when the client requests only this
  // widget.
  const body = { sid: dashboard.sid, widgets: [] };
  server.fail("dashboard/update", { status: 200, body, times: 2 });
  tapPoint("Benelux");
  await choose("drilldown");
  expect(dashboard.loadStateOf(widget)).toHaveProperty("failure");
  tapPoint("Benelux");
  expect(actions()).toContain("drillup");
  await choose("drillup");
  expect([path(), salesIn(widget)]).toEqual([["Region"], before]);
  tapPoint("Benelux");
  expect(actions()).not.toContain("drillup");
});

test("drilling into a row sends its whole path, and averages can't be drilled into", async () => {
  const opened = await openWidget("Linked Widgets", 1);
  const { actions, choose, lastRequest, path, tapRow } = opened;
  tapRow("Average");
  expect(actions()).toEqual([]);
  tapRow("Benelux");
  expect(actions()).toEqual(["drilldown", "expand", "focus"]);
  await choose("expand");
  tapRow("Antwerp");
  await choose("expand");
  tapRow("Garden");
  // In this widget, departments are the lowest level.
  expect(actions()).toEqual(["focus"]);
  tapRow("Antwerp");
  await choose("drilldown");
  expect(lastRequest().downLevels).toMatchObject([
    { path: [{ hostCodes: ["R-2"] }, { hostCodes: ["S-08"], memberDescription: "Antwerp" }] },
  ]);
  expect(path()).toEqual(["Benelux", "Antwerp", "Department"]);
});

test("members can be focused even if the server sends linked widgets as objects", async () => {
  const { actions, tapRow } = await openWidget("Linked Widgets", 1, DATA_SET.strict);
  tapRow("Benelux");
  expect(actions()).toContain("focus");
});

test("the slice of the focused member is pulled out of the pie", async () => {
  const { choose, dashboard, widget } = await openWidget("Linked Widgets", 3);
  const pie = dashboard.contentOf(widget, ChartContent);
  expect(findExplodedSlice(pie.chartOptions)).toBeUndefined();
  pie.handleTap({ kind: "point", series: 0, index: 2, ...AT }, AT);
  await choose("focus");
  expect(findExplodedSlice(pie.chartOptions)).toBe(2);
});

test("clearing the path leaves only the step for the grouping", async () => {
  const opened = await openWidget("Linked Widgets", 1);
  const { choose, commandsOf, lastRequest, runCommand, tapRow } = opened;
  tapRow("Benelux");
  await choose("drilldown");
  expect(commandsOf("Benelux")).toEqual(["edit", "remove", "clearPath"]);
  await runCommand("Benelux", "clearPath");
  expect(lastRequest().own).toMatchObject({
    clearSavedDownlevels: true,
    downLevels: [{ isViewBy: true, keyId: 1, keyName: "Store" }],
  });
  expect(lastRequest().downLevels).toHaveLength(1);
});

test("clearing the filters removes their members, but keeps the level that the user has drilled to", async () => {
  const opened = await openWidget("Linked Widgets", 1);
  const { app, choose, dashboard, path, runCommand, tapRow, widget } = opened;
  const totals = () => dashboard.contentOf(widget, GridContent).rows.main.at(-1);
  tapRow("Benelux");
  await choose("drilldown");
  const unfiltered = totals();
  const filterBy = async (name: string) => {
    dashboard.interaction.openFilterPanel({ widget });
    const panel = dashboard.interaction.findOpenCard(FilterPanel);
    const choice = panel?.editors.find(({ title }) => title === "Department");
    choice?.resetAndLoadMembers();
    await waitForAnswers();
    const member = choice?.picker.list.members.find((each) => each.name === name);
    if (member) choice?.picker.openOrToggleMember(member);
    await panel?.panel.applyAndClose();
  };
  await filterBy("Garden");
  expect(path()).toEqual(["Garden", "Benelux", "Store"]);
  expect(app.messages.box).toBeUndefined();
  await runCommand("Garden", "clearFilters");
  expect([path(), totals()]).toEqual([["Benelux", "Store"], unfiltered]);

  // When the user has edited a member of the path, it becomes a filter.
  const item = widget.filters?.find(({ displayText }) => displayText === "Benelux") ?? {};
  const france = { hostCode: "R-5", name: "France" };
  await dashboard.update(
    widget,
    createFilterSearchPurpose(item, dashboard, false).createUpdate([france]),
  );
  expect(path()).toEqual(["France", "Store"]);
  await runCommand("France", "clearFilters");
  expect(path()).toEqual(["Store"]);
});

test("on an older server, clearing the path sends two steps and no selection", async () => {
  const opened = await openWidget("Sales Overview", 1, DATA_SET.older);
  const { choose, lastRequest, path, runCommand, tapPoint } = opened;
  tapPoint("Benelux");
  await choose("drilldown");
  expect(path()).toEqual(["Benelux", "Store"]);
  await runCommand("Benelux", "clearPath");
  expect(lastRequest()).toMatchObject({
    filterSelections: "{}",
    downLevels: [{ keyName: "Store", isViewBy: true }, { isClearAll: true }],
  });
  expect(path()).toEqual(["Store"]);
});

test.each(["the card", "the path"])(
  "if a widget shows several members, %s drills into all of them",
  async (from) => {
    const opened = await openWidget("Sales Overview", 2, DATA_SET.older);
    const { choose, dashboard, lastRequest, path, tapPoint, widget } = opened;
    const purpose = createWidgetSearchPurpose(widget, dashboard, widget.firstBy ?? {});
    const members = ["R-2", "R-5"].map((hostCode) => ({ hostCode, name: hostCode }));
    await dashboard.update(widget, purpose.createUpdate(members));
    const sales = () => dashboard.contentOf(widget, ChartContent).serverChart.series?.[0]?.data;
    const before = sales();
    if (from === "the card") {
      tapPoint("Jan 2026");
      await choose("drilldown");
    } else {
      const drill = listDrillPathItems(widget, dashboard)
        .flatMap(({ commands }) => commands)
        .find(({ id }) => id === "drillIntoFocus");
      const update = await drill?.submenu?.[0]?.createUpdate?.();
      if (update) await dashboard.update(widget, update);
      expect(lastRequest().downLevels).toMatchObject([{ hostCodes: ["R-2", "R-5"] }, {}]);
    }
    expect(path()).toEqual(["2 members", "Store"]);
    expect(sales()).toEqual(before);
  },
);

test.each(["Knives & Boards", "Sweets & Gifts", "Coffee & Tea"])(
  "drilling into %s works, although its code contains special characters",
  async (name) => {
    const { choose, path, tapPoint } = await openWidget("Untidy Answers", 1);
    tapPoint(name);
    await choose("drilldown");
    expect(path().slice(-2)).toEqual([name, "Product"]);
  },
);
