import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { loadTexts } from "../../../shared/text/texts.ts";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
import {
  chart,
  dashboard,
  openSample,
  startDashboards,
  waitForAnswers,
  widgetOf,
} from "../../dashboard/dashboardFixture.ts";
import { DialogCard } from "../../widget-dialogs/DialogCard.ts";
import { GroupByDialog } from "../../widget-dialogs/groups/GroupByDialog.ts";
import { createSampleHost } from "../../widgets/createSampleHost.ts";
import { Widget } from "../../widgets/Widget.ts";
import { listDrillPathItems } from "./drillPath.ts";
import type { PathCommand } from "./PathItem.ts";

const texts = await loadTexts("english");
const region = { keyId: 1, keyName: "Store", dimId: 3, dimName: "Region", displayText: "Region" };
const department = {
  keyId: 2,
  keyName: "Product",
  dimName: "Department",
  displayText: "Department",
};

function commandsOf(item: object, more: object = {}): readonly PathCommand[] {
  const widget = new Widget({
    id: 1,
    context: { selectedFirstBy: region },
    viewerPath: { viewerPathItems: [{ keyDimension: region, ...item }] },
    ...more,
  });
  return listDrillPathItems(widget, createSampleHost(texts))[0]?.commands ?? [];
}

const byItem = {
  isByPathItem: true,
  hostCodes: ["N"],
  secondByMembersList: [department],
  menuOptions: { clearMember: true, drillIntoSelected: true, viewBy: true },
};

test.each<[string, object, object, string[]]>([
  [
    "a member that the user has drilled into",
    { isByPathItem: false, menuOptions: { clearPath: true, focusOn: true } },
    {},
    ["Uplevel to Here", "Clear Path"],
  ],
  [
    "a widget with one selected member",
    byItem,
    {},
    ["View By", "Drill into Region", "Remove Filter"],
  ],
  [
    "a widget with several selected members",
    { ...byItem, hostCodes: ["N", "S"] },
    {},
    ["View By", "Drill into Checked", "Remove Filter"],
  ],
  [
    "a widget that doesn't highlight members",
    byItem,
    { properties: { disableFocusHighlighting: true } },
    ["View By", "Remove Filter"],
  ],
  ["a widget without a selection", { ...byItem, menuOptions: { viewBy: true } }, {}, ["View By"]],
  ["an unknown part of the path", { menuOptions: { clearPath: true } }, {}, []],
])("the menu for %s has only the commands that apply", (_, item, more, expected) => {
  expect(commandsOf(item, more).map(({ text }) => text)).toEqual(expected);
});

test("drilling into the selected member and changing the grouping is a single update", () => {
  const drillInto = (memberList: object) =>
    commandsOf(byItem, { memberList })[1]?.submenu?.[0]?.createUpdate?.();
  expect(drillInto({ selectedMember: { hostCode: "N" } })).toMatchObject({
    downLevel: [
      { keyId: 1, dimensionId: 3, hostCode: "N" },
      { keyName: "Product", dimensionName: "Department", isViewBy: true, refreshSecondBy: true },
    ],
    fields: { changeBy: "true" },
  });
  expect(drillInto({})).toBeUndefined();
});

test("the menus of the path go up to a member, remove its filter, and change the grouping", async () => {
  const { dashboard } = await openSample("Sales Overview", { dataSet: DATA_SET.older });
  const widget = () => widgetOf(dashboard, 1);
  const path = () => listDrillPathItems(widget(), dashboard).map((step) => step.text);
  const members = () =>
    dashboard.contentOf(widget(), ChartContent).chartOptions.xAxis?.[0]?.categories;
  const run = async (text: string) => {
    const [first] = listDrillPathItems(widget(), dashboard);
    const update = await first?.commands.find((command) => command.text === text)?.createUpdate?.();
    expect(await dashboard.update(widget(), update)).toBe(true);
  };
  for (const downLevel of [
    { keyId: 1, dimensionId: 1, hostCode: "R-2" },
    { keyId: 1, dimensionId: -1, hostCode: "S-06" },
    { keyId: 2, dimensionId: 1, hostCode: "D-03" },
  ]) {
    await dashboard.update(widget(), { downLevel });
  }
  expect(path()).toEqual(["Benelux", "Rotterdam", "Furniture", "Category"]);
  await run("Uplevel to Here");
  expect([path(), members()]).toEqual([["Benelux", "Store"], expect.arrayContaining(["Ghent"])]);
  expect(members()).not.toContain("Berlin");
  await run("Remove Filter");
  expect([path(), members()]).toEqual([["Store"], expect.arrayContaining(["Ghent", "Berlin"])]);

  const bys = listDrillPathItems(widget(), dashboard)[0]?.commands[0]?.groupByDialogOptions
    ?.groupBys;
  dashboard.interaction.openGroupByDialog(widget(), { x: 0, y: 0 }, bys);
  const { dialog } = dashboard.interaction.findOpenCard(DialogCard) ?? {};
  if (!(dialog instanceof GroupByDialog)) throw new Error("The groups did not open.");
  await waitForAnswers();
  const region = dialog.listedGroupBys.find(({ displayText }) => displayText === "Region");
  if (region) await dialog.makeFirstBy(region);
  expect([path(), members()]).toEqual([["Region"], expect.arrayContaining(["Benelux"])]);
});

test("clearing the path clears the dashboard's filters, even if the answer doesn't contain them", async () => {
  const { open, prepare, updates } = await startDashboards({ dataSet: DATA_SET.older });
  const filter = {
    id: 7,
    type: "dimensionFilter",
    selectedOptions: [{ name: "North", value: "N" }],
  };
  const viewerPath = {
    viewerPathItems: [
      { isByPathItem: false, menuOptions: { clearPath: true }, memberName: "Rome" },
    ],
  };
  const sales = await open(dashboard({ filters: [filter], widgets: [chart(1, { viewerPath })] }));
  const [member] = listDrillPathItems(widgetOf(sales, 1), sales);
  prepare("update", { sid: "s1", widgets: [chart(1)] });
  await sales.update(widgetOf(sales, 1), await member?.commands[0]?.createUpdate?.());
  expect(updates()[0]?.filterSelections).toBe("{}");
  expect(sales.filters.map(({ chosenMembers }) => chosenMembers)).toEqual([[]]);
});
