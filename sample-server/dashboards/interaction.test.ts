import { describe, expect, it } from "vitest";
import { makeCompany } from "../company/company.ts";
import { MEASURES } from "../company/measures.ts";
import { calculateMeasure, type Filter, queryFigures } from "../company/query.ts";
import { makeExploredDashboard } from "./exploredDashboard.ts";
import { type DashboardRequest, openDashboard, updateDashboard } from "./openDashboard.ts";
import { makeDashboards } from "./sampleDashboards.ts";

const company = makeCompany();
const dashboards = makeDashboards(company);
const findByPath = (path: string) => dashboards.find((dashboard) => dashboard.path === path);
const overview = "/Published/Sales+Overview";
const linked = "/Published/Samples/Linked+Widgets";
const NEWER: DashboardRequest["features"] = {
  lazyLoadWidgets: true,
  newBreadcrumb: true,
  filterBreadcrumbMemberNameFix: true,
  widgetLinking: true,
};

type Fields = Readonly<Record<string, string>>;

function findDashboard(path: string) {
  const found = findByPath(path);
  if (!found) throw new Error(`There is no ${path}`);
  return found;
}

// Converts the answer to JSON and back, because that is how clients get it.
function update(path: string, fields: Fields, previousFields?: Fields, features = NEWER) {
  const request = { fields, features, sid: "s1", previousFields, findByPath };
  return JSON.parse(JSON.stringify(updateDashboard(company, findDashboard(path), request)));
}

const inWidget = (id: number, parameter: object) => JSON.stringify([{ id, ...parameter }]);

function salesOf(range: { first: string; last: string }, filters: Filter[] = []): number {
  const toDay = (date: string) => Date.parse(date) / 86_400_000;
  const periods = [{ first: toDay(range.first), last: toDay(range.last) }];
  const [row = new Float64Array()] = queryFigures(company, {
    measures: [MEASURES.sales],
    periods,
    filters,
  });
  return calculateMeasure(row, MEASURES.sales);
}

function addUp(series: { data: { y: number }[] } | undefined): number {
  return (series?.data ?? []).reduce((sum, { y }) => sum + y, 0);
}

describe("the chart type and mode of a widget", () => {
  const chooseType = (showChartType: string) => {
    const properties = JSON.stringify({ showChartType });
    return JSON.stringify([{ subAction: "updateProperties", properties }]);
  };

  it("shows the chart type that the user has selected, also when the client later sends it as a step", () => {
    const batch = { subAction: "batchUpdate", batchDashboardActionParams: chooseType("bar") };
    const [changed] = update(overview, { widgetId: "11", ...batch }).widgets;
    expect(changed).toMatchObject({
      properties: { showChartType: "bar" },
      chart: { chart: { inverted: true } },
    });
    const { showChartType } = changed.properties;
    const downLevels = [{ widgetProperties: JSON.stringify({ showChartType }) }];
    const widgets = inWidget(11, { downLevels });
    expect(update(overview, { widgetId: "11", widgets }).widgets).toEqual([changed]);
  });

  it("shows grouped members as bars", () => {
    const batch = { subAction: "batchUpdate", batchDashboardActionParams: chooseType("bar") };
    const fields = { widgetId: "1", widgets: inWidget(1, { mode: "chart" }), ...batch };
    const [changed] = update("/Published/Samples/Several+Dates", fields).widgets;
    expect(changed.chart.xAxis[0].groupedCategories).toBeDefined();
    expect(changed.chart.chart).toMatchObject({ inverted: true });
  });

  it("keeps the chart type if the selected one doesn't exist", () => {
    const downLevels = [{ widgetProperties: '{"showChartType":"pie"}' }, { widgetProperties: "{" }];
    const widgets = inWidget(11, { downLevels });
    const [widget] = update(overview, { widgetId: "11", widgets }).widgets;
    expect(widget.properties.showChartType).toBe("column");
  });

  it("sends the data after a switch to the grid or chart, and doesn't mark the other one as outdated", () => {
    const turn = (mode: string, fullWidgetRefresh: string) => {
      const widgets = inWidget(1, { mode });
      return update(overview, { widgetId: "1", widgets, fullWidgetRefresh }).widgets[0];
    };
    const grid = turn("grid", "true");
    expect(grid).toMatchObject({ swapGrid: { records: expect.anything() }, gridDirty: false });
    expect(grid).not.toHaveProperty("chartDirty");
    expect(turn("chart", "true")).toMatchObject({ chart: expect.anything(), chartDirty: false });
    expect(turn("grid", "false")).toMatchObject({ gridDirty: false, chartDirty: true });
  });
});

describe("the dates of a widget", () => {
  const range = { first: "2026-03-02", last: "2026-04-12" };
  const thisDateRange = { item1: "2026-03-02T00:00:00", item2: "2026-04-12T00:00:00.000Z" };
  const ask = (features = NEWER, parameter = {}) => {
    const widgets = inWidget(2, { thisDateRange, ...parameter });
    return update(overview, { widgetId: "2", widgets }, undefined, features).widgets[0];
  };

  it("shows the figures of the dates that the user has set", () => {
    const [now, before] = ask().chart.series;
    expect(addUp(now) / salesOf(range)).toBeCloseTo(1, 5);
    const lastYear = { first: "2025-03-02", last: "2025-04-12" };
    expect(addUp(before) / salesOf(lastYear)).toBeCloseTo(1, 5);
    const lastDateRange = { item1: "2024-01-01", item2: "2024-02-12" };
    expect(ask(NEWER, { lastDateRange }).tooltipData.dateRanges).toMatchObject([
      { startString: "2 Mar 2026", endString: "12 Apr 2026", unitString: "42 days" },
      { startDate: "2024-01-01T00:00:00", endDate: "2024-02-12T00:00:00" },
    ]);
  });

  it("writes the dates into the tooltip as clients expect them with and without `newBreadcrumb`", () => {
    const dates = ["2 Mar 2026 - 12 Apr 2026", "vs. 2 Mar 2025 - 12 Apr 2025"];
    expect(ask().tooltip).toContain(`"toolTipText-DateRange">${dates.join(" ")}</div>`);
    const older = {
      newBreadcrumb: false,
      filterBreadcrumbMemberNameFix: false,
      widgetLinking: false,
    };
    expect(ask(older).tooltip.split("<br />")).toEqual([
      "Measures: Sales",
      `Date Range: ${dates[0]}`,
      dates[1],
    ]);
  });
});

describe("the description of a widget", () => {
  it("contains the user's group-by, sort order and filters", () => {
    const sort = { item1: "ASCENDING", item2: "change_5", item3: "dataIndex" };
    const downLevels = [{ keyId: 2, dimensionId: null, hostCode: "P-007" }];
    const widgets = inWidget(6, { sort, downLevels });
    const workspaceFilters = JSON.stringify({
      dimension: { "1 -1": ["S-01", "S-02"] },
      isExcluded: { "1 -1": true },
    });
    const [{ tooltipData }] = update(overview, {
      widgetId: "6",
      widgets,
      workspaceFilters,
    }).widgets;
    expect(tooltipData).toMatchObject({
      title: "Best-Selling Products",
      groupBys: [{ displayText: "Region" }],
      sortInfo: "Units (Change), ascending",
      filters: [
        {
          keyDim: { keyDescription: "Store" },
          filters: [{ members: [{ name: "Dublin" }, { name: "Cork" }], exclude: true }],
        },
        { filters: [{ members: [{ hostCode: "P-007", name: "Air Fryer Duo" }], exclude: false }] },
      ],
    });
    expect(tooltipData).not.toHaveProperty("conversionTables");
  });

  it("says that the dashboard's dates and filters don't apply, and ignores them", () => {
    const workspaceFilters = JSON.stringify({
      dimension: { "1 1": ["R-1"] },
      date: "Last 30 days",
    });
    const [widget] = update(linked, { widgetId: "4", workspaceFilters }).widgets;
    expect(widget.tooltipData).toMatchObject({
      dateSelectorInactive: true,
      filtersInactive: true,
      conversionTables: [expect.stringContaining("VAT"), expect.stringContaining("planned")],
    });
    const total = widget.swapGrid.records.find(({ rowId }: { rowId: string }) => rowId === "total");
    const expected = salesOf({ first: "2026-01-01", last: "2026-12-20" }) / 1.21 / 1.04;
    expect(Number(total.this_1.replaceAll(",", "")) / expected).toBeCloseTo(1, 5);
  });
});

it("a member search respects the user's drill, but for a filter it offers all members", () => {
  const intoBenelux = { keyId: 1, dimensionId: 1, hostCode: "R-2" };
  const widgets = inWidget(1, { downLevels: [intoBenelux] });
  const search = (memberSearchText: string, options = {}) => {
    const answer = update(overview, { widgetId: "1", widgets, memberSearchText, ...options });
    const names = (members: { name: string }[]) => members.map(({ name }) => name).join(", ");
    return [names(answer.memberSearchResults), names(answer.selectedMemberResults)];
  };
  expect(search("")[0]).toBe("Amsterdam, Rotterdam, Utrecht, Antwerp, Ghent");
  expect(search("AM")[0]).toBe("Amsterdam, Rotterdam");
  expect(search("am", { isBeginsWith: "true" })[0]).toBe("Amsterdam");
  expect(search("am", { isBeginsWith: "true", isCaseSensitive: "true" })[0]).toBe("");
  expect(search("s-08", { isHostCodeSearch: "true" })[0]).toBe("Antwerp");
  const filterItem = JSON.stringify({ keyId: 1, dimId: 1 });
  expect(search("ger", { filterItem })).toEqual(["Germany North, Germany South", "Benelux"]);
});

describe("linked widgets", () => {
  const focus = { focusPath: [{ keyDim: { keyId: 1, dimensionId: 1 }, hostCodes: ["R-2"] }] };
  const ask = (downLevels: object[], previous: object[] = []) => {
    const fieldsOf = (steps: object[]) => ({
      widgetIds: "[1,2]",
      widgets: inWidget(1, { downLevels: steps }),
    });
    return update(linked, fieldsOf(downLevels), fieldsOf(previous)).widgets;
  };

  it("follow the focused member, also if they are not visible", () => {
    const [source, trend, ...others] = ask([focus]);
    const focused = source.swapGrid.records.filter((row: object) => "isFocused" in row);
    expect(focused).toMatchObject([{ member: "Benelux", isFocused: true }]);
    expect(trend.linkedSourceWidgets).toEqual([1]);
    expect(trend.filters[0]).toMatchObject({ displayText: "Benelux", group: "widgetLinking" });
    const benelux = { dimension: company.dimensions.region, hostCodes: ["R-2"] };
    const year = { first: "2026-01-01", last: "2026-12-20" };
    expect(addUp(trend.chart.series[0]) / salesOf(year, [benelux])).toBeCloseTo(1, 5);
    expect(others).toEqual([
      { id: 3, type: "mix", isLoaded: false },
      { id: 5, type: "crosstab", isLoaded: false },
    ]);
  });

  it("show all members again after the same step, or after a drill", () => {
    const none = JSON.stringify(ask([])[1]);
    const asInCharts = { keyId: 1, dimId: 1, keyDim: { keyId: 1, dimId: 1 }, hostCode: "R-2" };
    expect(JSON.stringify(ask([focus, { focusPath: [asInCharts] }])[1])).toBe(none);
    expect(JSON.stringify(ask([focus, { keyId: 1, dimensionId: 1, hostCode: "R-1" }])[1])).toBe(
      none,
    );
  });
});

it("explores a widget with its sort order, drills and filters", () => {
  const storeDay = findDashboard("/Published/Store+Manager's+Day");
  const sort = { item1: "ASCENDING", item2: "member", item3: "dataIndex" };
  const widgets = JSON.stringify([
    { id: 4, downLevels: [{ applyButtonFilters: true }] },
    { id: 8, mode: "grid", sort, downLevels: [{ keyId: 2, dimensionId: 1, hostCode: "D-01" }] },
  ]);
  // Clients also send the members that a button has set as a filter of the dashboard.
  const dimension = { "1 1": ["R-2"], "1 -1": ["S-08"] };
  const workspaceFilters = JSON.stringify({ dimension });
  const spawned = makeExploredDashboard(storeDay, 8, widgets);
  const request = { features: NEWER, sid: "s2" };
  const open = (fields: Fields) =>
    JSON.parse(JSON.stringify(openDashboard(company, spawned, { ...request, fields }))).widgets[0];
  const readTexts = (filters: { displayText: string; showInBreadcrumb: number }[]) =>
    filters
      .filter(({ showInBreadcrumb }) => showInBreadcrumb)
      .map(({ displayText }) => displayText);
  const widget = open({ workspaceFilters });
  expect(readTexts(widget.filters)).toEqual(["Benelux", "Antwerp", "Kitchen", "Category"]);
  const cleared = open({ widgets: inWidget(8, { clearSavedDownlevels: true }) });
  expect(readTexts(cleared.filters)).toEqual(["Department"]);
  const names = widget.swapGrid.records.map(({ member }: { member: string }) => member);
  expect(names.slice(0, 3)).toEqual(["Appliances", "Cookware", "Knives & Boards"]);
});

it("links a widget to other dashboards, and marks links to missing ones", () => {
  const links = [
    { title: "Benelux in detail", url: expect.stringMatching(/^&id=/), isInvalid: false },
    { title: "", name: "Store Manager's Day", isInvalid: false },
    { name: "Wholesale", isInvalid: true },
  ];
  const fields = { widgetId: "1" };
  expect(update(overview, fields).widgets).toMatchObject([{ dashboardLinks: links }]);
  const older = {
    newBreadcrumb: false,
    filterBreadcrumbMemberNameFix: false,
    widgetLinking: false,
  };
  expect(update(overview, fields, undefined, older).widgets).toMatchObject([
    { properties: { widgetContent: { dashboardLinks: links } } },
  ]);
});
