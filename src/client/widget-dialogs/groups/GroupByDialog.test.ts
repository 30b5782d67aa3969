import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import { waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import { createDrillStep, upLevelStep } from "../../interaction/drill/steps.ts";
import { DialogCard } from "../DialogCard.ts";
import {
  openWidget,
  requestedParametersOf,
  search,
  tapNode,
  type WidgetToOpen,
} from "../dialogFixture.ts";
import { GroupByDialog } from "./GroupByDialog.ts";
import type { GroupBy } from "./groupBys.ts";

const CROSS_TAB = { path: "/Published/Where+We+Grow" };
const OLDER = { modifyGroupBys: false };

/**
 * Opens the dialog from the widget's path. By default, the group-bys are region, store, department, category
 * and product.
 */
async function openGroups(widgetToOpen?: WidgetToOpen) {
  const started = await openWidget(widgetToOpen);
  const { dashboard, widget } = started;
  const open = () => {
    dashboard.events.fireEvent("groupbytap", widget, { x: 0, y: 0 });
    const dialog = dashboard.interaction.findOpenCard(DialogCard)?.dialog;
    if (dialog instanceof GroupByDialog) return dialog;
    throw new Error("The groups did not open.");
  };
  return { ...started, dialog: open(), open };
}

const names = ({ listedGroupBys }: GroupByDialog) =>
  listedGroupBys.map(({ displayText }) => displayText).join(" ");
const tap = (dialog: GroupByDialog, name: string) => dialog.makeFirstBy(find(dialog, name));

function find({ listedGroupBys }: GroupByDialog, name: string): GroupBy {
  const by = listedGroupBys.find(({ displayText }) => displayText === name);
  if (!by) throw new Error(`There is no ${name}.`);
  return by;
}

function lastStep(fields: JsonObject | undefined, id?: number): JsonObject {
  const { downLevels } = requestedParametersOf(fields, id);
  return (Array.isArray(downLevels) ? downLevels.at(-1) : undefined) ?? {};
}

const newOrders = (groupBys: unknown) =>
  (typeof groupBys === "string" ? JSON.parse(groupBys) : groupBys).map(
    ({ newOrder = 0 }: GroupBy) => newOrder,
  );

test("a tap on another group-by applies it with one request", async () => {
  const { dialog, open, updates, widget } = await openGroups();
  expect([names(dialog), dialog.shouldShowBottomBar]).toEqual([
    "Region Store Department Category Product",
    false,
  ]);
  await tap(dialog, "Store");
  const [request, ...others] = updates();
  expect(others).toEqual([]);
  expect(request).not.toHaveProperty("subAction");
  expect(newOrders(lastStep(request).groupBys)).toEqual([0, 1, 0, 0, 0]);
  expect(lastStep(request)).not.toHaveProperty("cubeId");
  expect(dialog.panel.isOpen).toBe(false);
  expect(widget.context?.selectedFirstBy).toMatchObject({ displayText: "Store" });

  const again = open();
  expect(names(again)).toBe("Store Region Department Category Product");
  await tap(again, "Store");
  expect([again.panel.isOpen, updates().length]).toEqual([false, 1]);
});

test.each([
  [true, { keyDimension: { keyId: 2, dimensionId: 1 } }],
  [false, { keyId: 2, dimensionName: "Department" }],
])(
  "without `modifyGroupBys`, only the new group-by is sent (`downlevelParamSupportsKeyDim`: %s)",
  async (isNested, by) => {
    const features = { ...OLDER, downlevelParamSupportsKeyDim: isNested };
    const { dialog, updates, widget } = await openGroups({ features });
    expect([dialog.supportsDragDrop, dialog.lists.hasAdvancedModeButton]).toEqual([false, false]);
    await tap(dialog, "Department");
    expect(updates()).toMatchObject([{ changeBy: "true", widgetId: "1" }]);
    expect(lastStep(updates()[0])).toMatchObject({ isViewBy: true, ...by });
    expect(widget.context?.selectedFirstBy).toMatchObject({ displayText: "Department" });
  },
);

test("group-bys are sent back with the server's nulls, and not at all if the server has sent none", async () => {
  const { open, updates, widget } = await openGroups();
  const sent = () => JSON.parse(updates().at(-1)?.groupBys || "null");
  const load = async () => {
    open().lists.openAdvancedMode();
    await waitForAnswers();
  };
  const department = { keyId: 2, dimId: 1, index: 1, drillOrder: 2 };
  widget.merge({ selectedBys: [{ keyId: 1, dimId: null, index: 0, drillOrder: 1 }, department] });
  await load();
  expect(sent()).toEqual([{ keyId: 1, dimId: null, index: 0, drillOrder: 1 }, department]);
  widget.merge({ selectedBys: undefined });
  await load();
  expect(sent()).toBeNull();
});

test("a new order is a preview until it is applied, and then determines where drills lead", async () => {
  const { dashboard, dialog, updates, widget } = await openGroups();
  await dialog.moveRow(0, 1);
  await dialog.moveRow(3, 1);
  await tap(dialog, "Department");
  const previews = updates();
  expect(previews.map(({ subAction }) => subAction)).toEqual(Array(3).fill("groupBys"));
  expect(previews.map(({ groupBys }) => newOrders(groupBys))).toEqual([
    [2, 0, 0, 0, 0],
    [0, 0, 0, 2, 0],
    [0, 0, 0, 1, 0],
  ]);
  expect(names(dialog)).toBe("Department Store Category Region Product");
  expect(widget.context?.selectedFirstBy).toMatchObject({ displayText: "Region" });

  await dialog.panel.applyAndClose();
  await dashboard.update(widget, { downLevel: { keyId: 2, dimensionId: 1, hostCode: "D-01" } });
  expect(widget.context?.selectedFirstBy).toMatchObject({ displayText: "Store" });
  // A group-by that the user has drilled into no longer has a position in the drill order.
  expect(widget.selectedBys?.map(({ drillOrder }) => drillOrder)).toEqual([0, 1, 2, 3, 4]);
});

test("a group-by that was moved back isn't a change, so leaving the dialog sends nothing", async () => {
  const { dialog, updates } = await openGroups();
  await dialog.moveRow(0, 4);
  expect(dialog.isChanged).toBe(true);
  await dialog.moveRow(4, 0);
  expect(dialog.isChanged).toBe(false);
  await dialog.panel.dismiss();
  expect([dialog.panel.isOpen, updates().length]).toEqual([false, 2]);
});

test("the user can select another cube, even if the widget contains the id of its cube as a text", async () => {
  const { open, widget } = await openGroups();
  widget.context = { ...widget.context, cube: { id: "1" } };
  const { lists } = open();
  lists.openAdvancedMode();
  await waitForAnswers();
  expect(lists.visibleNodes?.[0]).toMatchObject({ text: "Sales", cubeId: 1 });
});

test("if the widget has no cube, no request contains one", async () => {
  const { open, server, updates, widget } = await openGroups({ dataSet: DATA_SET.strict });
  const { cube: _, ...context } = widget.context ?? {};
  widget.context = context;
  const dialog = open();
  dialog.lists.openAdvancedMode();
  await waitForAnswers();
  dialog.lists.showTab("selected");
  await dialog.moveRow(0, 1);
  await dialog.panel.applyAndClose();
  expect([dialog.panel.isOpen, server.refusals]).toEqual([false, []]);
  expect(lastStep(updates().at(-1))).not.toHaveProperty("cubeId");
});

test("group-bys are added at the end and can be removed, and another cube offers others", async () => {
  const { dialog, updates, widget } = await openGroups();
  const { lists } = dialog;
  lists.openAdvancedMode();
  await waitForAnswers();
  expect(updates()).toMatchObject([{ subAction: "groupBys", includeAvailableBys: "true" }]);
  expect([dialog.isChanged, dialog.shouldShowBottomBar]).toEqual([false, true]);
  const folders = () => lists.visibleNodes?.map(({ text }) => text).join(" ");
  expect(folders()).toBe("Sales Store Product Customer");
  await tapNode(lists, "Customer");
  await tapNode(lists, "Segment");
  expect(newOrders(updates().at(-1)?.groupBys)).toEqual([0, 0, 0, 0, 0, 6]);
  expect(names(dialog)).toBe("Region Store Department Category Product Segment");

  // The back gesture first leaves the folder, like the back icon.
  await dialog.panel.handleBackGesture();
  await tapNode(lists, "Sales");
  expect([lists.header.title, dialog.shouldShowBottomBar]).toEqual(["Cube Selection", false]);
  await tapNode(lists, "Stock");
  expect(folders()).toBe("Stock Store Product");
  expect(names(dialog)).toBe("Region Store Department Category Product");

  await dialog.panel.applyAndClose();
  expect(lists.tab).toBe("selected");
  await dialog.removeGroupBy(find(dialog, "Region"));
  const before = updates().length;
  await dialog.panel.applyAndClose();
  expect(updates()).toHaveLength(before + 1);
  expect(lastStep(updates().at(-1))).toMatchObject({ cubeId: 2 });
  expect(widget.context?.cube).toEqual({ id: 2 });
  expect(widget.selectedBys?.[0]).toMatchObject({ displayText: "Store" });
});

test.each([DATA_SET.standard, DATA_SET.strict])(
  "the user can group by a collection, drill into one of its members, and go up again (data set %i)",
  async (dataSet) => {
    const path = "/Published/Samples/Own+Choices+of+Members";
    const { dashboard, dialog, server, widget } = await openGroups({ dataSet, path });
    const { lists } = dialog;
    lists.openAdvancedMode();
    await waitForAnswers();
    await tapNode(lists, "Store");
    await tapNode(lists, "Store");
    await tapNode(lists, "Capital Cities");
    lists.showTab("selected");
    await dialog.removeGroupBy(find(dialog, "Store"));
    await tap(dialog, "Capital Cities");
    expect(names(dialog)).toBe("Capital Cities Category Product");
    await dialog.panel.applyAndClose();

    const members = () =>
      dashboard
        .contentOf(widget, GridContent)
        .rows.main.filter(({ hostcode }) => hostcode)
        .map(({ member }) => member);
    const capitals = ["Berlin", "Dublin", "Paris", "Lisbon", "Madrid", "Amsterdam"];
    expect(members()).toEqual(capitals);
    const paris = { hostCode: "S-18", name: "Paris" };
    const drill = createDrillStep(widget, paris);
    expect(drill).toMatchObject({ drillActions: [{ keyDim: { collectionId: "1" } }] });
    await dashboard.update(widget, { downLevel: drill });
    expect(members()).toContain("Garden Furniture");
    await dashboard.update(widget, { downLevel: upLevelStep });
    expect([members(), server.refusals]).toEqual([capitals, []]);
  },
);

test("a change remains if the user makes it while the available group-bys are loading", async () => {
  const { dialog, server } = await openGroups();
  server.delay("dashboard/update", 50, 1);
  dialog.lists.openAdvancedMode();
  await waitForAnswers();
  await dialog.moveRow(0, 1);
  await dialog.lists.loadAvailableNodes();
  expect(names(dialog)).toBe("Store Region Department Category Product");
});

test("cancelling a search removes the group-bys that were added from its results", async () => {
  const { dialog } = await openGroups();
  const { lists } = dialog;
  search(lists, "SEG");
  await waitForAnswers();
  expect(lists.visibleNodes?.map(({ text }) => text)).toEqual(["Segment"]);
  await tapNode(lists, "Segment");
  expect(names(dialog)).toContain("Segment");
  lists.header.clearSearch();
  expect([lists.viewMode, lists.tab, dialog.isChanged]).toEqual(["basic", "selected", false]);
  expect(names(dialog)).not.toContain("Segment");
});

test("the back gesture leads from search results to all available group-bys, and keeps the added ones", async () => {
  const { dialog } = await openGroups();
  const { lists } = dialog;
  search(lists, "SEG");
  await waitForAnswers();
  await tapNode(lists, "Segment");
  await dialog.panel.handleBackGesture();
  expect(lists.visibleNodes?.map(({ text }) => text)).toContain("Customer");
  expect([lists.header.title, lists.tab]).toEqual(["Group By", "available"]);
  expect(names(dialog)).toContain("Segment");
});

test("cancelling a search keeps the group-bys that were added from an earlier search", async () => {
  const { dialog } = await openGroups();
  const { lists } = dialog;
  search(lists, "segment");
  await waitForAnswers();
  await tapNode(lists, "Segment");
  await dialog.panel.applyAndClose();
  expect([lists.tab, dialog.panel.isOpen]).toEqual(["selected", true]);
  search(lists, "customer");
  await waitForAnswers();
  lists.header.clearSearch();
  expect(lists.viewMode).toBe("advanced");
  expect(names(dialog)).toContain("Segment");
});

test("the second group-by of a cross tab can be swapped with another one", async () => {
  const { dialog, open, updates, widget } = await openGroups(CROSS_TAB);
  const crossBy = () => widget.context?.crossBy;
  expect([names(dialog), dialog.crossBy?.displayText]).toEqual([
    "Department Product Region Store",
    "Category",
  ]);
  await dialog.makeRowCrossBy(2);
  expect(newOrders(updates()[0]?.groupBys)).toEqual([0, 0, -1, 0, 2]);
  expect(names(dialog)).toBe("Department Category Product Store");
  await dialog.panel.applyAndClose();
  expect(crossBy()).toMatchObject({ displayText: "Region" });

  const before = updates().length;
  await open().swapCrossByWithFirst();
  expect(updates()).toHaveLength(before + 1);
  expect(crossBy()).toMatchObject({ displayText: "Department" });
  expect(widget.context?.selectedFirstBy).toMatchObject({ displayText: "Region" });
});

test("a group-by can become the first one, even if no group-by was first", async () => {
  const { open, updates, widget } = await openGroups();
  const selectedBys = widget.selectedBys?.map((by, index) => ({
    ...by,
    drillOrder: index === 0 ? 0 : index + 1,
  }));
  widget.merge({ selectedBys });
  await tap(open(), "Store");
  expect(newOrders(lastStep(updates()[0]).groupBys)).toEqual([0, 1, 0, 0, 0]);
});

test("without `modifyGroupBys`, a new second group-by of a cross tab is sent at once", async () => {
  const { dialog, open, updates, widget } = await openGroups({ ...CROSS_TAB, features: OLDER });
  expect([dialog.supportsDragDrop, dialog.supportsReorder]).toEqual([true, false]);
  await dialog.makeRowCrossBy(3);
  expect(lastStep(updates()[0])).toMatchObject({ isViewBy: false, isCrossBy: true, keyId: 1 });
  expect([dialog.panel.isOpen, updates().length]).toEqual([false, 1]);
  expect(widget.context?.crossBy).toMatchObject({ displayText: "Store" });

  await open().swapCrossByWithFirst();
  expect(updates()).toHaveLength(2);
  expect(widget.context).toMatchObject({
    crossBy: { displayText: "Department" },
    selectedFirstBy: { displayText: "Store" },
  });
});

test("a cross tab needs another group-by beside its second one", async () => {
  const path = "/Published/Samples/Cross+Tabs+and+Dates";
  const { app, dialog, widget } = await openGroups({ path });
  for (const by of dialog.listedGroupBys)
    await dialog.removeGroupBy(find(dialog, by.displayText ?? ""));
  expect([dialog.listedGroupBys, dialog.crossBy?.displayText]).toEqual([[], "Region"]);
  await dialog.panel.applyAndClose();
  expect(app.messages.box?.message).toBe("A widget needs at least one group.");
  expect([dialog.panel.isOpen, widget.firstBy?.displayText]).toEqual([true, "Department"]);
});

test("a refused change shows the server's message, and is reverted", async () => {
  const { app, dialog, server, updates } = await openGroups();
  const refuse = () =>
    server.fail("dashboard/update", { status: 500, body: { errorMessage: "The cube is locked." } });
  const dismissMessage = () => {
    expect(app.messages.box?.message).toBe("The cube is locked.");
    app.messages.box?.resolve("ok");
  };
  const before = names(dialog);
  refuse();
  await dialog.moveRow(0, 2);
  dismissMessage();
  expect(names(dialog)).toBe(before);

  refuse();
  await tap(dialog, "Product");
  dismissMessage();
  expect([names(dialog), dialog.panel.isOpen, dialog.isChanged]).toEqual([before, true, false]);
  await tap(dialog, "Store");
  expect(requestedParametersOf(updates().at(-1)).downLevels).toHaveLength(1);
});
