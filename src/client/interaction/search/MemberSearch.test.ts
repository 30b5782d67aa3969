import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { ChartContent } from "../../chart-widgets/ChartContent.ts";
import { openSample, waitForAnswers, widgetOf } from "../../dashboard/dashboardFixture.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import type { MemberPicker } from "../../member-picker/MemberPicker.ts";
import { Filter } from "../../widgets/Filter.ts";
import { viewOf } from "../../widgets/viewOf.ts";
import { Widget } from "../../widgets/Widget.ts";
import { MemberCard } from "../member/MemberCard.ts";
import { listBreadcrumbItems } from "../path/breadcrumb.ts";
import { WidgetCard } from "../widget/WidgetCard.ts";
import { MemberSearch } from "./MemberSearch.ts";
import { createFilterSearchPurpose, createWidgetSearchPurpose } from "./SearchPurpose.ts";

const AT = { x: 0, y: 0 };
/** The ids of two widgets: a chart of regions, and a grid of products. */
const [REGIONS, PRODUCTS] = [1, 6];

async function open(id: number, dataSet: number = DATA_SET.standard, name = "Sales Overview") {
  const { app, server, dashboard } = await openSample(name, { dataSet });
  const widget = widgetOf(dashboard, id);
  await dashboard.reloadFailedWidget(widget);
  const updates = () => server.requestsFor("dashboard/update").map(({ fields }) => fields);
  return {
    app,
    server,
    dashboard,
    widget,
    updates,
    /** Opens the search from the widget's card, where it is a page. */
    search: async () => {
      dashboard.events.fireEvent("widgettap", widget, AT);
      const card = dashboard.interaction.findOpenCard(WidgetCard);
      card?.openMemberSearch();
      await waitForAnswers();
      if (!(card?.panel.currentPage instanceof MemberSearch)) throw new Error("No search opened.");
      return card.panel.currentPage;
    },
    /** Opens the search from the first filter in the widget's path. */
    editFilter: () => {
      const [step] = listBreadcrumbItems(widget, dashboard);
      const edit = step?.commands.find(({ id: command }) => command === "edit");
      dashboard.events.fireEvent("membersearch", widget, AT, edit?.searchOptions?.filter);
      const search = dashboard.interaction.findOpenCard(MemberSearch);
      if (!search) throw new Error("No search opened.");
      return search;
    },
    parameters: (fields = updates().at(-1)) => {
      const all: { id: number }[] = JSON.parse(decodeURIComponent(fields?.widgets ?? "[]"));
      return all.find((entry) => entry.id === id);
    },
  };
}

type Opened = Awaited<ReturnType<typeof open>>;

const namesIn = ({ list }: MemberPicker) => list.members.map(({ name }) => name);

async function enter({ picker }: MemberSearch, text: string): Promise<readonly string[]> {
  const { header } = picker;
  if (!header.isFieldOpen) header.openOrSubmitSearch();
  header.searchText = text;
  header.openOrSubmitSearch();
  await waitForAnswers();
  return namesIn(picker);
}

/** Returns the names that are highlighted in a widget's chart. */
function markedIn({ dashboard, widget }: Pick<Opened, "dashboard" | "widget">): readonly unknown[] {
  const content = dashboard.contentOf(widget, ChartContent);
  content.resize(400, 300);
  const [axis] = content.drawingInput?.options.xAxis ?? [];
  return (axis?.pinnedMembers ?? []).map((index) => axis?.categories?.[index]);
}

const memberIn = ({ picker }: MemberSearch, name: string) => {
  const member = picker.list.members.find((each) => each.name === name);
  if (!member) throw new Error(`${name} was not found.`);
  return member;
};

test("tapping a found member scrolls the widget to it, and later requests don't repeat that", async () => {
  const { dashboard, parameters, search, widget } = await open(PRODUCTS);
  await dashboard.update(widget);
  const opened = await search();
  await enter(opened, "hand tow");
  opened.picker.openOrToggleMember(memberIn(opened, "Hand Towel"));
  await waitForAnswers();
  expect(opened.panel.isOpen).toBe(false);
  expect(parameters()).toMatchObject({
    goToHostcode: "P-092",
    goToKeyDimension: { keyId: 2 },
  });
  const { focusedRow } = dashboard.contentOf(widget, GridContent);
  expect(focusedRow).toMatchObject({ hostcode: "P-092", member: "Hand Towel" });
  await dashboard.update(widget);
  expect(parameters()).not.toHaveProperty("goToHostcode");
  expect(parameters()).not.toHaveProperty("goToKeyDimension");
});

test.each([
  { id: REGIONS, name: "Sales Overview", expected: ["France"] },
  // This chart can only highlight the names of stores.
  { id: 7, name: "Charts", expected: [] },
])(
  "in a chart, the tapped member is highlighted until the next change (%o)",
  async ({ id, name, expected }) => {
    const opened = await open(id, DATA_SET.standard, name);
    const search = await opened.search();
    search.picker.openOrToggleMember(memberIn(search, "France"));
    await waitForAnswers();
    expect(markedIn(opened)).toEqual(expected);
    await opened.dashboard.update(opened.widget);
    expect(markedIn(opened)).toEqual([]);
  },
);

test("a chart that was scrolled to a member starts with the largest ones when it is shown again", async () => {
  const { dashboard, search, widget } = await open(PRODUCTS);
  const turn = async (mode: "grid" | "chart") => {
    dashboard.events.fireEvent("widgettap", widget, AT);
    await dashboard.interaction.findOpenCard(WidgetCard)?.runMenuItem(mode);
  };
  const shown = () => dashboard.contentOf(widget, ChartContent).chartOptions.xAxis?.[0]?.categories;
  await turn("chart");
  const largest = shown();
  const opened = await search();
  await enter(opened, "nougat");
  opened.picker.openOrToggleMember(memberIn(opened, "Nougat"));
  await waitForAnswers();
  expect(shown()).toContain("Nougat");
  await turn("grid");
  await turn("chart");
  expect(shown()).toEqual(largest);
});

test("on a map, tapping a found member opens its card, and the map can still be switched to a grid", async () => {
  const { dashboard, search, widget } = await open(1, DATA_SET.standard, "Map of the Stores");
  const opened = await search();
  await enter(opened, "benelux");
  opened.picker.openOrToggleMember(memberIn(opened, "Benelux"));
  await waitForAnswers();
  const card = dashboard.interaction.findOpenCard(MemberCard);
  expect(card?.figureGroups[0]?.figures[0]).toMatchObject({ value: "Benelux", isMain: true });
  expect(card?.actions.map(({ id }) => id)).toContain("drilldown");

  dashboard.events.fireEvent("widgettap", widget, AT);
  const menu = () => dashboard.interaction.findOpenCard(WidgetCard)?.menu;
  expect(menu()?.items.map(({ id }) => id)).not.toContain("chart");
  await menu()?.runItem("grid");
  expect(viewOf(widget)).toEqual({ view: "grid" });
  expect(widget.swapGrid).toMatchObject({ records: expect.arrayContaining([expect.anything()]) });
  await menu()?.runItem("chart");
  expect(viewOf(widget)).toEqual({ view: "geowidget" });
});

test.each([
  ["a scattergram", 2, "Cork", ["5,694,560", "36.0%", "101.0%"]],
  ["a tree map", 1, "Garden", ["Sales: €26.82M (+4.8%)"]],
])(
  "%s can't scroll to a found member, so a tap opens the member's card",
  async (_, id, name, figures) => {
    const { dashboard, search } = await open(id, DATA_SET.standard, "Where We Grow");
    const opened = await search();
    await enter(opened, name);
    opened.picker.openOrToggleMember(memberIn(opened, name));
    await waitForAnswers();
    const shownFigures = dashboard.interaction
      .findOpenCard(MemberCard)
      ?.figureGroups.flatMap((group) => group.figures);
    expect(shownFigures?.map(({ value }) => value)).toEqual(
      expect.arrayContaining([name, ...figures]),
    );
  },
);

test("members stay pinned until the user unpins all", async () => {
  const opened = await open(REGIONS);
  const { parameters, search } = opened;
  const first = await search();
  for (const name of ["Benelux", "France"]) first.picker.toggleSelected(memberIn(first, name));
  expect(first.applyButtonText).toBe("Pin");
  await first.panel.applyAndClose();
  expect(parameters()).toMatchObject({ searchedMembersByKeyDimension: { "1 1": ["R-2", "R-5"] } });
  expect(markedIn(opened).toSorted()).toEqual(["Benelux", "France"]);

  const second = await search();
  expect(second.picker.selection.members.map(({ name }) => name)).toEqual(["Benelux", "France"]);
  second.picker.selection.clear();
  expect(second.applyButtonText).toBe("Unpin All");
  await second.panel.applyAndClose();
  expect(parameters()).toMatchObject({ searchedMembersByKeyDimension: {} });
});

test("if the server refuses a selection, the search stays open with it, and it isn't sent later", async () => {
  const { app, dashboard, parameters, search, server, widget } = await open(REGIONS);
  const opened = await search();
  opened.picker.toggleSelected(memberIn(opened, "Benelux"));
  server.fail("dashboard/update", { status: 500 });
  await opened.panel.applyAndClose();
  expect([opened.panel.isOpen, opened.isChanged]).toEqual([true, true]);
  app.messages.closeBox("ok");
  await dashboard.update(widget);
  expect(parameters()).toEqual({ id: REGIONS });
});

test("a search finds special characters, and can be repeated after a failure", async () => {
  const { app, search, server, updates } = await open(PRODUCTS);
  const opened = await search();
  expect(await enter(opened, "<b>")).toEqual(["Sticker Book <b>New!</b>"]);
  expect(await enter(opened, "%")).not.toContain("Hand Towel");
  // Phones add a space after a word that they suggest.
  expect(await enter(opened, "hand towel ")).toEqual(["Hand Towel"]);
  const spaced = await enter(opened, " ");
  expect(spaced).toContain("Hand Towel");
  expect(spaced.every((name) => name.includes(" "))).toBe(true);

  server.fail("dashboard/update", { status: 500 });
  expect(await enter(opened, "towel")).toEqual([]);
  const { list } = opened.picker;
  expect([list.isLoading, list.failureMessage, app.messages.box]).toEqual([
    false,
    expect.any(String),
    undefined,
  ]);
  await opened.picker.retryLoading();
  expect(namesIn(opened.picker)).toContain("Hand Towel");

  opened.picker.header.setSearchSettings({ viewBy: "1", searchType: "start", caseSensitive: true });
  await enter(opened, "P-092");
  expect(updates().at(-1)).toMatchObject({
    memberSearchText: "P-092",
    maxResults: "1000",
    mode: "Grid",
    widgetId: "6",
    isHostCodeSearch: "true",
    isBeginsWith: "true",
    isCaseSensitive: "true",
  });
  expect(opened.picker.list.members.map(opened.picker.displayNameOf)).toEqual(["P-092"]);
});

test("the user can select other members for a filter in the path", async () => {
  const { dashboard, editFilter, parameters, widget } = await open(REGIONS);
  const drill = { keyId: 1, dimensionId: 1, hostCode: "R-2" };
  await dashboard.update(widget, { downLevel: drill });
  const search = editFilter();
  await waitForAnswers();
  const { picker } = search;
  expect([picker.title, picker.selection.members]).toMatchObject(["Region", [{ name: "Benelux" }]]);
  picker.openOrToggleMember(memberIn(search, "Benelux"));
  picker.openOrToggleMember(memberIn(search, "France"));
  await search.panel.applyAndClose();
  expect(parameters()).toMatchObject({
    downLevels: [drill, { action: "applyselections", filterItem: { memberHostCodes: ["R-5"] } }],
  });
  expect(listBreadcrumbItems(widget, dashboard)[0]?.text).toBe("France");
});

test.each(["Avg", "Durchschn.", "平均"])(
  "a filter recognises the average of all members, which the server calls %s",
  async (hostCode) => {
    const { dashboard } = await open(REGIONS);
    const { downLevel } = createFilterSearchPurpose({}, dashboard, false).createUpdate([
      { hostCode, name: "" },
    ]);
    expect(downLevel).toMatchObject({
      filterItem: { members: [{ value: "*****AVERAGE ALL*****" }] },
    });
  },
);

test("a search in a widget for single members starts with the visible one, or with none if it shows all", async () => {
  const { dashboard } = await open(REGIONS);
  const selectedOf = (hostCode: string) => {
    const viewerPath = { viewerPathItems: [{ isByPathItem: true, hostCodes: [hostCode] }] };
    const chartProperties = { isSingleMemberWidget: true };
    const widget = new Widget({ id: 1, chartProperties, gridProperties: {}, viewerPath });
    return createWidgetSearchPurpose(widget, dashboard, {}).selected?.map(
      (member) => member.hostCode,
    );
  };
  expect(selectedOf("R-2")).toEqual(["R-2"]);
  expect(selectedOf("*****ALL MEMBERS*****")).toEqual([]);
});

test("if several filters are for the same key, the path changes the one that it shows", async () => {
  const { dashboard } = await open(REGIONS);
  const about = { type: "tempCollection", group: "workspace", keyId: 1 };
  const members = [{ value: "S-01" }];
  const items = ["one", "other"].map((identifier) => ({ ...about, identifier, members }));
  dashboard.filters = items.map((item) => new Filter(item));
  const cork = { hostCode: "S-02", name: "Cork" };
  const { filters = [] } = createFilterSearchPurpose(items[1] ?? {}, dashboard, false).createUpdate(
    [cork],
  );
  expect(filters.map(({ chosenMembers }) => chosenMembers[0]?.value)).toEqual(["S-01", "S-02"]);
});

test("members selected before the search has loaded are added to those of the filter", async () => {
  const { app, dashboard, editFilter, server, widget } = await open(REGIONS, DATA_SET.strict);
  const drill = { keyId: 1, dimensionId: 1, hostCode: "R-2" };
  await dashboard.update(widget, { downLevel: drill });
  const search = editFilter();
  await enter(search, "france");
  search.picker.openOrToggleMember(memberIn(search, "France"));
  server.fail("dashboard/update");
  await search.panel.applyAndClose();
  expect([search.panel.isOpen, app.messages.box !== undefined]).toEqual([true, true]);
  await search.panel.applyAndClose();
  expect(search.picker.selection.members.map(({ name }) => name)).toEqual(["Benelux", "France"]);
  expect(listBreadcrumbItems(widget, dashboard)[0]?.text).toContain("Benelux");
});

test("pinning members in a grid doesn't switch it to a chart, even if the server expects one", async () => {
  const { search, server, widget } = await open(REGIONS, DATA_SET.strict);
  widget.properties = { ...widget.properties, mode: "grid" };
  const opened = await search();
  const [first] = opened.picker.list.members;
  if (first) opened.picker.toggleSelected(first);
  const { chart, id } = widget;
  const body = { widgets: [{ id, chart, properties: { mode: "chart" } }] };
  server.fail("dashboard/update", { status: 200, body });
  await opened.panel.applyAndClose();
  expect(widget.properties.mode).toBe("grid");
});
