import { describe, expect, it } from "vitest";
import { makeCompany } from "../company/company.ts";
import { makeExploredDashboard } from "./exploredDashboard.ts";
import { countSlots, FIXED_LAYOUTS } from "./layouts.ts";
import { type DashboardRequest, openDashboard, updateDashboard } from "./openDashboard.ts";
import { makeDashboards, type SampleDashboard } from "./sampleDashboards.ts";
import { drawThumbnail } from "./thumbnail.ts";
import { UPLOADED_IMAGES } from "./uploadedImages.ts";

const company = makeCompany();
const dashboards = makeDashboards(company);
const LAZY = { lazyLoadWidgets: "true" };
const NEWER: DashboardRequest["features"] = { lazyLoadWidgets: true };
const RECENT = { ...NEWER, globalFilterSets: true, privateCollections: true };

function find(name: string): SampleDashboard {
  const end = `/${name.replaceAll(" ", "+")}`;
  const found = dashboards.find(({ path }) => path.endsWith(end));
  if (!found) throw new Error(`There is no dashboard ${name}`);
  return found;
}

type Fields = Readonly<Record<string, string>>;

function open(name: string, fields: Fields = LAZY, features = NEWER) {
  return openDashboard(company, find(name), { fields, features, sid: "s1" });
}

function update(name: string, fields: Fields, previousFields?: Fields, features = NEWER) {
  return updateDashboard(company, find(name), { fields, features, sid: "s1", previousFields });
}

function loaded(answer: { widgets?: readonly { id: number; isLoaded: boolean }[] }): number[] {
  return (answer.widgets ?? []).filter(({ isLoaded }) => isLoaded).map(({ id }) => id);
}

const write = (value: unknown) => JSON.stringify(value);
const inWidget = (id: number, ...downLevels: object[]) => write([{ id, downLevels }]);

describe("the sample dashboards", () => {
  it("have unique ids and paths, which are the same each time", () => {
    expect(new Set(dashboards.map(({ id }) => id)).size).toBe(dashboards.length);
    expect(new Set(dashboards.map(({ path }) => path)).size).toBe(dashboards.length);
    expect(dashboards.length).toBeGreaterThan(5040);
    const { id, path } = find("Porto Ramp-Up");
    expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-a[0-9a-f]{3}-[0-9a-f]{12}$/);
    expect(path).toBe("/Private/Weekly+Call/Porto+Ramp-Up");
    expect(makeDashboards(company).find((other) => other.path === path)?.id).toBe(id);
  });

  it("have all widgets in their slots, and a broken one returns an error", () => {
    for (const { makeContent } of dashboards.filter(({ path }) => !path.includes("Cards"))) {
      const { slots, widgets } = makeContent();
      expect(slots.flat().toSorted()).toEqual(widgets.map(({ id }) => id).toSorted());
    }
    expect(open("Agnes Bosman")).toMatchObject({ widgets: [{ isLoaded: true }, {}, {}] });
    expect(open("Broken Dashboard")).toEqual({ errorMessage: expect.stringContaining("cube") });
  });
});

it("draws all slots of each layout in its thumbnail", () => {
  for (const layout of FIXED_LAYOUTS) {
    const image = drawThumbnail(find(`Layout ${layout}`));
    expect(image.match(/rx="4" fill="#fff"/g)).toHaveLength(countSlots(layout));
  }
});

it("has exactly those uploaded images that the dashboards show", () => {
  const names = ["Store Manager's Day", "Returns Desk", "Peak Season", "Plan the Week"];
  const shown = JSON.stringify(names.map((name) => find(name).makeContent()));
  expect(new Set(shown.match(/[\w-]+\.svg/g))).toEqual(new Set(Object.keys(UPLOADED_IMAGES)));
});

describe("opening a dashboard", () => {
  it("loads the front widget of each slot, and lists the others without data", () => {
    const answer = open("Layout l2x1");
    expect(loaded(answer)).toEqual([1, 4, 5]);
    expect(answer).toMatchObject({
      sid: "s1",
      layout: {
        layoutType: "l2x1",
        layoutStructure: {
          orientation: "vertical",
          contains: [
            { orientation: "horizontal", contains: [{ widgetIds: [1, 2, 3] }, { widgetIds: [4] }] },
            { orientation: "horizontal", contains: [{ widgetIds: [5] }] },
          ],
        },
      },
    });
    expect(loaded(open("Layout l2x1", {}))).toHaveLength(5);
  });

  it("loads the widgets that the client had in front, as the chart or grid that they were", () => {
    const widgetStates = write([{ id: 2, isActive: true, mode: "grid" }]);
    const answer = open("Layout l2x1", { ...LAZY, widgetStates });
    expect(loaded(answer)).toEqual([2, 4, 5]);
    expect(answer).toMatchObject({
      mobileWidgets: [{ isActive: false }, { id: 2, isActive: true }, {}, {}, {}],
      widgets: [{}, { swapGrid: expect.anything(), properties: { mode: "grid" } }, {}, {}, {}],
    });
    const requestSingleLayout = "true";
    expect(loaded(open("Layout l2x1", { ...LAZY, widgetStates, requestSingleLayout }))).toEqual([
      2,
    ]);
  });

  it("uses the layout that a user has saved", () => {
    const savedLayout = {
      layoutType: "l2x1v",
      layoutStructure: { contains: [{ widgetIds: [3, 5] }, { widgetIds: [2] }] },
    };
    const request = { fields: LAZY, features: NEWER, sid: "s1", savedLayout };
    const answer = openDashboard(company, find("Layout l2x1"), request);
    expect(answer.layout).toEqual(savedLayout);
    expect(loaded(answer)).toEqual([2, 3]);
  });

  it("describes the filters in the format that the client's features require", () => {
    expect(open("Sales Overview", LAZY, { privateCollections: true })).toMatchObject({
      filterList: [
        { type: "filterWidget", keyId: 1, dimId: 1 },
        { name: "Store" },
        { name: "Department" },
        { type: "customGroup", name: "Customers" },
        { name: "Segment", permissions: { remove: true } },
        { name: "Card" },
        { type: "dateWidget" },
        { type: "equivWidget" },
      ],
      dateFilter: { dateFilter: { dates: expect.arrayContaining(["Last 30 days"]) } },
    });
    expect(open("Sales Overview")).toMatchObject({
      filters: [
        { type: "dimensionFilter", title: "Region" },
        {},
        {},
        {},
        { title: "Card", properties: { availableMembers: 50_000 } },
        { type: "dateFilter" },
        { type: "equivFilter" },
      ],
    });
  });

  it("places widgets without fixed slots on grids, and some of them in tabs", () => {
    expect(open("Store Manager's Day")).toMatchObject({
      layout: { layoutType: "dl" },
      preferences: { breakpointConfigs: [{ name: "mobile", enabledForMobile: true }, {}, {}] },
      widgets: expect.arrayContaining([
        expect.objectContaining({
          type: "tabWidget",
          tabs: [
            expect.objectContaining({ widgets: [{ widgetId: 8, title: "Sales by Department" }] }),
            expect.anything(),
          ],
        }),
        expect.objectContaining({ id: 8, tabWidgetId: 7 }),
      ]),
    });
  });
});

describe("updating a dashboard", () => {
  it("returns the requested widgets, or all if the client names none", () => {
    expect(loaded(update("Sales Overview", { widgetId: "7" }))).toEqual([7]);
    expect(loaded(update("Sales Overview", { widgetIds: "[8,2]" }))).toEqual([2, 8]);
    expect(update("Sales Overview", LAZY)).toMatchObject({ name: "Sales Overview", layout: {} });
  });

  it("drills into a member, and returns the members below it", () => {
    const drilled = { keyId: 1, dimensionId: 1, hostCode: "R-2" };
    const widgets = inWidget(1, drilled);
    expect(update("Sales Overview", { widgetIds: "[1]", widgets })).toMatchObject({
      widgets: [
        {
          context: { selectedFirstBy: { displayText: "Store" }, isDrillUpAllowed: true },
          memberList: { selectedMember: { name: "Benelux" } },
          viewerPath: {
            viewerPathItems: [
              { isByPathItem: false, memberName: "Benelux" },
              { isByPathItem: true, keyDimension: { displayText: "Store" } },
            ],
          },
          filters: [
            { displayText: "Benelux", group: "breadcrumb" },
            { type: "firstBy" },
            { group: "widget", name: "Store", members: [] },
            { group: "widget", name: "Department", members: [] },
            { group: "widget", name: "Segment", members: [] },
          ],
          chart: { xAxis: [{ categories: expect.arrayContaining(["Antwerp", "Ghent"]) }] },
        },
      ],
    });
  });

  it("returns only the new rows when the user expands a row", () => {
    const widgets = write([{ id: 4, expandedHostCodes: [[{ hostCode: "D-01" }]] }]);
    const answer = update("Grids", { widgetId: "4", isExpansion: "true", widgets });
    const [widget] = answer.widgets ?? [];
    expect(widget).toMatchObject({ expandedGrid: { expansions: [{ records: [{}, {}, {}] }] } });
    expect(widget).not.toHaveProperty("swapGrid");
  });

  it.each([
    ["lets clients load the others later", "workspaceFilters", "1 1", 0, RECENT],
    ["sends all of them at once without `lazyLoadWidgets`", "filterSelections", "1", 10, {}],
  ])("filters all widgets, and %s", (_, field, key, count, features) => {
    const before = { widgetIds: "[6]" };
    const filtered = { ...before, [field]: write({ dimension: { [key]: ["R-1"] } }) };
    const answer = update("Sales Overview", filtered, before, features);
    const [grid, ...others] = answer.widgets ?? [];
    expect(grid).toMatchObject({
      id: 6,
      filters: expect.arrayContaining([
        expect.objectContaining({ displayText: "Ireland", group: "workspace" }),
      ]),
    });
    expect(others).toHaveLength(10);
    expect(loaded({ widgets: others })).toHaveLength(count);
    expect(update("Sales Overview", filtered, filtered, features).widgets).toHaveLength(1);
  });

  it("applies the dates and members of a pressed button until it is pressed again", () => {
    const read = (...downLevels: object[]) => {
      const widgets = inWidget(4, ...downLevels);
      const answer = update("Store Manager's Day", { widgetIds: "[4,9]", widgets });
      return JSON.parse(write(answer.widgets));
    };
    const [button, chart] = read({ applyButtonFilters: true });
    expect(button.properties).toMatchObject({
      filtersAreApplied: true,
      appliedFilters: [{ keyId: 1, dimId: -1 }],
    });
    expect(chart.filters[0].displayText).toBe("Antwerp");
    const [released, whole] = read({ applyButtonFilters: true }, { applyButtonFilters: false });
    expect(released.properties.filtersAreApplied).toBe(false);
    expect(whole.chart.series[0].data[0].y).toBeGreaterThan(chart.chart.series[0].data[0].y * 5);
  });

  it("returns an error for a broken widget, and a message for one without figures", () => {
    const name = "Dashboard with Troubled Widgets";
    expect(loaded(open(name))).toEqual([1, 2]);
    expect(update(name, { widgetId: "3" })).toMatchObject({
      errorMessage: expect.stringContaining("rebuilt"),
    });
    expect(update(name, { widgetId: "2" })).toMatchObject({
      widgets: [{ message: expect.stringContaining("no figures") }],
    });
  });
});

it("explores a widget in a separate dashboard, or starts with a new one", () => {
  const request = { fields: LAZY, features: NEWER, sid: "s2" };
  expect(
    openDashboard(company, makeExploredDashboard(find("Sales Overview"), 4), request),
  ).toMatchObject({
    currentMode: "explore",
    widgets: [{ id: 4, isLoaded: true }],
  });
  expect(openDashboard(company, makeExploredDashboard(), request)).toMatchObject({
    id: "00000000-0000-0000-0000-000000000000",
    widgets: [{ isLoaded: true }],
  });
});
