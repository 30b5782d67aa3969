import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { chart, dashboard, startDashboards } from "../../dashboard/dashboardFixture.ts";
import { createSampleHost } from "../../widgets/createSampleHost.ts";
import { Widget } from "../../widgets/Widget.ts";
import { listBreadcrumbItems } from "./breadcrumb.ts";

const texts = await loadTexts("english");
const item = (group: string, displayText: string, more: object = {}) => ({
  group,
  displayText,
  showInBreadcrumb: 1,
  keyId: 1,
  dimId: 3,
  ...more,
});

function describe(filters: object[], more: object = {}, host = {}, flags = {}) {
  return listBreadcrumbItems(
    new Widget({ id: 1, filters, ...more }),
    createSampleHost(texts, flags, host),
  );
}

test("the path shows the filters in groups, and ends with the widget's grouping", () => {
  const steps = describe([
    item("breadcrumb", "Benelux"),
    item("breadcrumb", "Store", { type: "firstBy", expandedDisplayText: "Store, Region" }),
    item("date", "2026"),
    item("workspace", "Sofas"),
    item("workspace", "Chairs"),
    item("widget", "Hidden", { showInBreadcrumb: 0 }),
    item("workspace", "Custom", { type: "customGroup" }),
  ]);
  expect(steps.map(({ separator, text }) => separator + text)).toEqual([
    "‖Sofas",
    "●Chairs",
    "‖Benelux",
    "❯Store, Region",
  ]);
});

test("a member without a name is shown by its code, and a filter without both is left out", () => {
  const members = [{ name: "", value: "S-00" }];
  const steps = describe([
    item("widget", "", { members }),
    item("widget", "", { members, isExclude: true }),
    item("widget", ""),
  ]);
  expect(steps.map(({ text }) => text)).toEqual(["S-00", "Excluded - S-00"]);
});

test("excluded collections are marked, unless the server's text already says so", () => {
  const collection = { id: 2, categoryId: 1 };
  const steps = describe([
    item("workspace", "Ports", { collection }),
    item("workspace", "Ports", { collection, isExclude: true }),
    item("workspace", "Not Ghent", { collection: null, isExclude: true }),
  ]);
  expect(steps.map(({ text }) => text)).toEqual(["Ports", "Excluded - Ports", "Not Ghent"]);
});

test("menus have the order of the permissions, and filters from linked widgets have no menu", () => {
  const permissions = { clearPath: true, remove: false, uplevelToHere: true, other: true };
  const [own, linked] = describe([
    item("breadcrumb", "Benelux", { permissions }),
    item("widgetLinking", "Benelux", { permissions }),
  ]).toSorted((one, other) => other.commands.length - one.commands.length);
  expect(own?.commands.map(({ id }) => id)).toEqual(["clearPath", "uplevelToHere"]);
  expect(linked?.commands).toEqual([]);
});

test("if the user can edit the members of a filter, the command to view them is left out", () => {
  const commandsFor = (permissions: object) =>
    describe([item("widget", "North", { permissions })])[0]?.commands.map(({ id }) => id);
  expect(commandsFor({ canView: true, edit: true })).toEqual(["edit"]);
  expect(commandsFor({ canView: true, edit: false })).toEqual(["canView"]);
});

test.each([
  [undefined, "North"],
  ["prefix", "N North"],
  ["suffix", "North N"],
  ["hostCodeOnly", "N"],
])("with the display option %s, the path shows a member as %s", (hostCodeDisplayOption, name) => {
  const members = [{ name: "North", hostCode: "N" }];
  const keyDim = { keyId: 1, dimId: 3 };
  const tooltipData = { filters: [{ keyDim, filters: [{ members }] }] };
  const preferences = { hostCodeDisplayOption, hostCodeDisplayDimensions: [keyDim] };
  const textOf = (more: object, flags = {}) =>
    describe([item("widget", "N", more)], { tooltipData }, { preferences }, flags)[0]?.text;
  expect(textOf({})).toBe(name);
  expect(textOf({ isExclude: true })).toBe(`Excluded - ${name}`);
  expect(textOf({ groupByCollection: { collectionId: "C" } })).toBe("N");
  expect(textOf({ dimId: 4 })).toBe("N");
  expect(textOf({ dimId: 4, displayText: "All but N", isExclude: true })).toBe("All but N");
  expect(textOf({}, { filterBreadcrumbMemberNameFix: true })).toBe("N");
});

test("if a dimension has several filters, each shows its own member", () => {
  const [north, south] = ["North", "South"].map((name) => ({ name, hostCode: name[0] }));
  const filters = [{ members: [south] }, { members: [north] }, { members: [north, south] }];
  const steps = describe(
    [
      item("workspace", "S", { members: [{ value: "S" }] }),
      item("breadcrumb", "N", { members: [{ value: "N" }] }),
      item("breadcrumb", "N, S", { members: [{ value: "N" }, { value: "S" }] }),
      item("breadcrumb", "E"),
    ],
    { tooltipData: { filters: [{ keyDim: { keyId: 1, dimId: 3 }, filters }] } },
  );
  expect(steps.map(({ text }) => text)).toEqual(["South", "North", "N, S", "E"]);
});

test("clearing the filters removes their members, and restores them if the server refuses", async () => {
  const { open, prepare, server, updates } = await startDashboards();
  const filter = (id: number, dimId: number, type = "filterWidget") => ({
    id,
    type,
    group: "workspace",
    keyId: 1,
    dimId,
    members: [{ name: "North", value: "N" }],
  });
  const current = await open(
    dashboard({
      widgets: [
        chart(1, {
          filters: [item("breadcrumb", "North", { permissions: { clearFilters: true } })],
          context: { selectedFirstBy: { keyId: 1, dimId: 3 } },
        }),
      ],
      filterList: [filter(1, 3), filter(2, 4), filter(3, 3, "tempCollection")],
    }),
  );
  const [widget] = current.widgets;
  const [step] = widget ? listBreadcrumbItems(widget, current) : [];
  const update = () => step?.commands[0]?.createUpdate?.();
  if (!widget) throw new Error("There is no widget.");
  current.parameters.addDrillStep(1, { keyId: 1, dimensionId: 3, hostCode: "N" });
  const selected = () => current.filters.map(({ id, members }) => [id, members?.length]);
  const before = selected();

  server.fail("dashboard/update", { status: 500 });
  await current.update(widget, await update());
  expect(selected()).toEqual(before);
  expect(current.parameters.toList()).toMatchObject([{ downLevels: [{ hostCode: "N" }] }]);

  prepare("update", { sid: "s1" });
  await current.update(widget, await update());
  expect(selected()).toEqual([
    [1, 0],
    [2, 1],
  ]);
  expect(JSON.parse(decodeURIComponent(updates().at(-1)?.widgets ?? ""))).toMatchObject([
    {
      clearSavedFilterSelections: true,
      downLevels: [{ hostCode: "N" }, { widgetFilters: { dimension: {} }, dateSetupId: null }],
    },
  ]);
});

test("clearing the filters keeps all members of a fixed filter, or changes nothing if they can't be loaded", async () => {
  const { app, open, prepare, server, updates } = await startDashboards();
  const members = (...names: string[]) => names.map((name) => ({ name, value: name }));
  const fixed = {
    type: "filterWidget",
    group: "widget",
    keyId: 2,
    members: members("A", "B"),
    permissions: { edit: false },
  };
  const clearable = item("breadcrumb", "North", { permissions: { clearFilters: true } });
  const current = await open(dashboard({ widgets: [chart(1, { filters: [clearable, fixed] })] }));
  const [widget] = current.widgets;
  const clear = async () =>
    widget && listBreadcrumbItems(widget, current)[0]?.commands[0]?.createUpdate?.();

  server.fail("dashboard/getKeyDimMembers", { status: 500, body: { errorMessage: "Not now" } });
  expect([await clear(), app.messages.box?.message]).toEqual([undefined, "Not now"]);

  prepare("getKeyDimMembers", { selectedMembers: { records: members("A", "B", "C") } });
  const update = await clear();
  const dimension = { "2 -1": members("A", "B", "C") };
  expect(update?.downLevel).toMatchObject({ widgetFilters: { dimension } });
  expect(updates()).toEqual([]);
});

test("clearing the filters doesn't mix up long selections for different dates", async () => {
  const { open, server } = await startDashboards();
  const members = (...names: string[]) => names.map((name) => ({ name, value: name }));
  const ofDates = { type: "filterWidget", group: "date", keyId: 2, permissions: { edit: false } };
  const clearable = item("breadcrumb", "North", { permissions: { clearFilters: true } });
  const filters = [
    clearable,
    { ...ofDates, dateSetupId: "1", identifier: "first", members: members("A"), memberCount: 2 },
    { ...ofDates, dateSetupId: "2", identifier: "second", members: members("C") },
  ];
  const current = await open(dashboard({ widgets: [chart(1, { filters })] }));
  const dimension = { first: members("A", "B"), second: members("C", "D") };
  current.parameters.addDrillStep(1, { widgetFilters: { dimension }, dateSetupId: "2" });
  const [widget] = current.widgets;
  const update = await (widget &&
    listBreadcrumbItems(widget, current)[0]?.commands[0]?.createUpdate?.());
  expect(update?.downLevel).toMatchObject({ widgetFilters: { dimension } });
  expect(server.requestsFor("dashboard/getKeyDimMembers")).toEqual([]);
});
