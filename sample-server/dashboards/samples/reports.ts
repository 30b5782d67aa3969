import type { DimensionId } from "../../company/dimensions.ts";
import type { DataWidget } from "../../widgets/definition.ts";
import type { DashboardContent } from "../DashboardContent.ts";

const STORES = ["region", "store", "department", "category", "product"] as const;
const PRODUCTS = ["department", "category", "product", "region", "store"] as const;

/** A dashboard with the figures that the chain's management needs first every morning. */
export function makeSalesOverviewDashboard(): DashboardContent {
  return {
    layout: "l3x2b",
    slots: [[1, 7], [2, 8], [3, 9, 10], [4], [5, 11], [6]],
    filters: ["region", "store", "department", "segment", "card"],
    removableFilters: ["segment"],
    filterGroupTitles: { segment: "Customers", card: "Customers" },
    widgets: [
      {
        id: 1,
        type: "comparative",
        title: "Sales and Plan by Region",
        measures: ["sales", "plan", "planRate"],
        by: STORES,
        drawnAs: { planRate: "marker" },
        dashboardLinks: [
          { title: "Benelux in detail", path: "/Published/Sales+Reports/Regions/Benelux" },
          { title: "", path: "/Published/Store+Manager's+Day" },
          { title: "Wholesale (closed)", path: "/Published/Wholesale" },
        ],
      },
      {
        id: 2,
        type: "trend",
        title: "Sales against Last Year",
        measures: ["sales"],
        by: STORES,
        dates: "last12Months",
        isCompared: true,
      },
      {
        id: 3,
        type: "gauge",
        title: "Margin",
        measures: ["marginRate"],
        by: STORES,
        scale: [20, 33, 37, 50],
        properties: { chartSeriesType: "angular", graphOrientation: "semicircle" },
      },
      {
        id: 4,
        type: "waterfall",
        title: "What Changed since Last Year",
        measures: ["sales"],
        by: PRODUCTS,
        isCompared: true,
        grid: { columns: { diff_1: true } },
      },
      {
        id: 5,
        type: "dimensionexception",
        title: "Stores that Reach Their Plan",
        measures: ["planRate"],
        by: STORES,
        target: { atLeast: 100, counted: "store" },
      },
      {
        id: 6,
        type: "comparative",
        title: "Best-Selling Products",
        measures: ["sales", "units", "marginRate"],
        by: ["product", "region", "store"],
        mode: "grid",
        isCompared: true,
        grid: { hasMenus: true },
        dashboardLinks: [{ title: "Kitchen", path: "/Published/Departments/Kitchen" }],
      },
      {
        id: 7,
        type: "comparative",
        title: "Stores above and below Plan",
        measures: ["planGap"],
        by: ["store", "department", "category", "product"],
        properties: { graphOrientation: "horizontal", enableChartDataLabels: true },
      },
      {
        id: 8,
        type: "sharetrend",
        title: "Departments' Share of Sales",
        measures: ["sales"],
        by: PRODUCTS,
        dates: "last12Months",
        properties: { showPercent: true },
      },
      {
        id: 9,
        type: "gauge",
        title: "Plan Reached",
        measures: ["planRate"],
        scale: [80, 95, 100, 110],
        properties: { chartSeriesType: "solidgauge", graphOrientation: "circle", isSolid: true },
      },
      {
        id: 10,
        type: "gauge",
        title: "Sales This Year",
        measures: ["sales"],
        properties: { chartSeriesType: "numeric" },
      },
      {
        id: 11,
        type: "comparative",
        title: "Returns by Store",
        measures: ["returnRate"],
        by: ["store", "department", "category", "product"],
        isCompared: true,
      },
    ],
  };
}

/** Creates the same report for different parts of the chain, such as a region, a department or a quarter. */
export function makeReportDashboard(
  by: readonly [DimensionId, ...DimensionId[]],
  widgetSettings: Pick<DataWidget, "members" | "dates"> = {},
): DashboardContent {
  return {
    layout: "l2x2",
    slots: [[1], [2, 5], [3], [4]],
    filters: ["region", "store", "department"],
    widgets: [
      {
        ...widgetSettings,
        id: 1,
        type: "comparative",
        title: "Sales against Last Year",
        measures: ["sales"],
        by,
        isCompared: true,
      },
      {
        ...widgetSettings,
        id: 2,
        type: "mmtrend",
        title: "Sales and Margin",
        measures: ["marginRate", "sales"],
        unit: "week",
      },
      {
        ...widgetSettings,
        id: 3,
        type: "mix",
        title: "What Was Sold",
        measures: ["sales"],
        by: PRODUCTS.filter((dimension) => by.includes(dimension)),
        properties: { chartSeriesType: "doughnut", doughnutHoleSize: 55 },
      },
      {
        ...widgetSettings,
        id: 4,
        type: "comparative",
        title: "Figures in Detail",
        measures: ["sales", "units", "marginRate", "returnRate"],
        by,
        mode: "grid",
        isCompared: true,
      },
      {
        ...widgetSettings,
        id: 5,
        type: "exceptiontimeseries",
        title: "Stores that Reach Their Plan",
        measures: ["planRate"],
        unit: "month",
        target: { atLeast: 100, counted: "store" },
      },
    ],
  };
}

export function makeCustomerDashboard(hostCode: string): DashboardContent {
  const members = { customer: [hostCode] };
  return {
    layout: "l2x1h",
    slots: [[1], [2, 3]],
    widgets: [
      {
        id: 1,
        type: "trend",
        title: "Sales by Month",
        measures: ["sales"],
        dates: "allYears",
        members,
      },
      {
        id: 2,
        type: "mix",
        title: "What They Buy",
        measures: ["sales"],
        by: PRODUCTS.slice(0, 3),
        members,
      },
      {
        id: 3,
        type: "comparative",
        title: "Favourite Products",
        measures: ["sales", "units"],
        by: ["product"],
        mode: "grid",
        members,
      },
    ],
  };
}
