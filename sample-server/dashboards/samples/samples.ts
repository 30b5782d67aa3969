import type { DataWidget } from "../../widgets/definition.ts";
import type { DashboardContent } from "../DashboardContent.ts";
import { countSlots, type FixedLayout } from "../layouts.ts";

const STORES = ["region", "store", "department"] as const;
const PRODUCTS = ["department", "category", "product"] as const;

/**
 * Gives each widget its position in the list as its id. Tests use these ids, so add new widgets at the end.
 */
function numberWidgets(widgets: readonly Omit<DataWidget, "id">[]): DataWidget[] {
  return widgets.map((widget, index) => ({ ...widget, id: index + 1 }));
}

export function makeGridsDashboard(): DashboardContent {
  const widgets = numberWidgets([
    {
      type: "comparative",
      title: "Stores (Regular)",
      measures: ["sales", "margin", "marginRate", "returnRate"],
      by: ["store", "department", "category"],
      isCompared: true,
      grid: { hasAllSummaries: true, hasMenus: true },
    },
    {
      type: "comparative",
      title: "Regions (Swapped)",
      measures: ["sales", "units", "marginRate"],
      by: STORES,
      isCompared: true,
      grid: { isSwapped: true, hasMenus: true },
    },
    {
      type: "comparative",
      title: "Categories by Month (Pinned)",
      measures: ["sales", "units"],
      by: ["category", "product"],
      dates: "last12Months",
      unit: "month",
      grid: { pinned: ["G-02", "G-26", "G-29"] },
    },
    {
      type: "comparative",
      title: "Departments, Categories, Products (Expandable)",
      measures: ["sales", "cost", "margin", "marginRate"],
      by: PRODUCTS,
      isCompared: true,
      grid: { maxChildren: 2 },
    },
    {
      type: "comparative",
      title: "All Customers (5,000 Rows)",
      measures: ["sales", "units", "marginRate", "returns"],
      by: ["customer", "department"],
      grid: { pageSize: 5000 },
    },
    {
      type: "multicomparative",
      title: "Regions (Filters by Date)",
      measures: ["sales", "margin"],
      by: STORES,
      isCompared: true,
      grid: { hasMenus: true },
    },
  ]);
  return {
    layout: "l3x2b",
    slots: widgets.map(({ id }) => [id]),
    filters: ["region", "department"],
    widgets: widgets.map((widget) => ({ ...widget, mode: "grid" })),
  };
}

/** A dashboard with one chart of each kind. */
export function makeChartsDashboard(): DashboardContent {
  const widgets = numberWidgets([
    {
      type: "comparative",
      title: "Columns",
      measures: ["sales"],
      by: STORES,
      isCompared: true,
      properties: { enableChartDataLabels: true },
    },
    {
      type: "comparative",
      title: "Bars",
      measures: ["planGap"],
      by: ["store", "department"],
      properties: { graphOrientation: "horizontal", enableChartDataLabels: true },
    },
    {
      type: "comparative",
      title: "Two Axes",
      measures: ["planGap", "marginRate"],
      by: PRODUCTS,
      drawnAs: { marginRate: "line" },
    },
    {
      type: "comparative",
      title: "Stacked Columns",
      measures: ["sales"],
      by: STORES,
      crossBy: "department",
    },
    {
      type: "comparative",
      title: "Stacked to 100%",
      measures: ["sales"],
      by: STORES,
      crossBy: "segment",
      properties: { showPercent: true },
    },
    {
      type: "comparative",
      title: "Markers on a Fixed Scale",
      measures: ["sales", "plan"],
      by: ["category", "product"],
      axisLimits: { min: 0, max: 10_000_000 },
      drawnAs: { plan: "marker" },
      properties: { enableChartDataLabels: true },
    },
    { type: "multicomparative", title: "Grouped Members", measures: ["sales"], by: STORES },
    { type: "trend", title: "Area", measures: ["sales"], dates: "last12Months", isCompared: true },
    {
      type: "comparativetimeseries",
      title: "Lines by Week",
      measures: ["sales"],
      by: STORES,
      dates: "last13Weeks",
      unit: "week",
    },
    {
      type: "comparativetimeseries",
      title: "Days",
      measures: ["visitors"],
      dates: "last30Days",
      unit: "day",
    },
    {
      type: "mmtrend",
      title: "Several Measures by Quarter",
      measures: ["margin", "marginRate", "sales"],
      dates: "allYears",
      unit: "quarter",
    },
    {
      type: "sharetrend",
      title: "Stacked Areas",
      measures: ["sales"],
      by: PRODUCTS,
      dates: "last12Months",
    },
    {
      type: "sharetrend",
      title: "Shares over Time",
      measures: ["sales"],
      by: STORES,
      dates: "allYears",
      properties: { showPercent: true },
    },
    {
      type: "waterfall",
      title: "Waterfall",
      measures: ["sales"],
      by: PRODUCTS,
      isCompared: true,
      grid: { columns: { diff_1: true } },
    },
    {
      type: "dimensionexception",
      title: "Products that Reach Their Plan",
      measures: ["planRate"],
      by: PRODUCTS,
      target: { atLeast: 100, counted: "product" },
    },
    {
      type: "exceptiontimeseries",
      title: "Stores that Reach Their Plan",
      measures: ["planRate"],
      dates: "last12Months",
      target: { atLeast: 100, counted: "store" },
    },
    { type: "mix", title: "Pie", measures: ["sales"], by: PRODUCTS },
    {
      type: "mix",
      title: "Doughnut",
      measures: ["margin"],
      by: STORES,
      properties: { chartSeriesType: "doughnut", enableChartDataLabels: true },
    },
    {
      type: "mix",
      title: "Funnel",
      measures: ["visitors"],
      by: ["segment", "customer"],
      properties: { chartSeriesType: "funnel", enableChartNameLabels: true },
    },
    {
      type: "scattergram",
      title: "Stores by Sales and Margin",
      measures: ["sales", "marginRate", "planRate"],
      by: ["store", "department"],
    },
    {
      type: "scattergram",
      title: "Customers by Sales and Margin",
      measures: ["sales", "marginRate"],
      by: ["customer"],
      properties: { chartSeriesType: "block" },
    },
    {
      type: "crosstab",
      title: "Tree Map, Coloured by Growth",
      measures: ["sales"],
      by: PRODUCTS,
      crossBy: "category",
      isCompared: true,
      properties: { chartSeriesType: "treemap" },
    },
    {
      type: "crosstab",
      title: "Tree Map, Coloured by Size",
      measures: ["sales"],
      by: PRODUCTS,
      crossBy: "category",
      properties: { chartSeriesType: "treemap" },
    },
    {
      type: "crosstab",
      title: "Stripes",
      measures: ["sales"],
      by: STORES,
      crossBy: "department",
      properties: { chartSeriesType: "stripes" },
    },
    {
      type: "crosstab",
      title: "Cross Tab in Columns",
      measures: ["sales"],
      by: STORES,
      crossBy: "segment",
      properties: { chartSeriesType: "column" },
    },
    ...GAUGES,
    { type: "geoWidget", title: "Map", measures: ["sales"], by: ["region", "store"] },
  ]);
  const inEach = Math.ceil(widgets.length / 6);
  const slots = [0, 1, 2, 3, 4, 5].map((slot) =>
    widgets.slice(slot * inEach, (slot + 1) * inEach).map(({ id }) => id),
  );
  return { layout: "l3x2b", slots, filters: ["region", "store", "department"], widgets };
}

const GAUGE = {
  type: "gauge",
  measures: ["marginRate"],
  scale: [20, 33, 37, 50],
} as const satisfies Partial<DataWidget>;

const GAUGES = [
  { ...GAUGE, title: "Dial", properties: { graphOrientation: "semicircle" } },
  { ...GAUGE, title: "Full Dial", properties: { graphOrientation: "circle" } },
  {
    ...GAUGE,
    title: "Ring",
    properties: { chartSeriesType: "solidgauge", graphOrientation: "circle", isSolid: true },
  },
  {
    ...GAUGE,
    title: "Scale",
    properties: { chartSeriesType: "linear", graphOrientation: "horizontal" },
  },
  {
    ...GAUGE,
    title: "Upright Scale",
    properties: { chartSeriesType: "linear", graphOrientation: "vertical" },
  },
  { ...GAUGE, title: "Number", properties: { chartSeriesType: "numeric" } },
] as const;

/** The first slot has three widgets, between which users can swipe. All others have one. */
export function makeLayoutDashboard(layout: FixedLayout): DashboardContent {
  const regions = ["R-1", "R-2", "R-3", "R-4", "R-5", "R-6"];
  const count = countSlots(layout) + 2;
  const widgets = numberWidgets(
    Array.from({ length: count }, (_, index) => {
      const region = regions[index % regions.length] ?? "";
      const isTrend = index % 2 === 1;
      return {
        type: isTrend ? "trend" : "comparative",
        title: `Widget ${index + 1}`,
        measures: ["sales"],
        members: { region: [region] },
        ...(!isTrend && { by: ["store", "department"] }),
      };
    }),
  );
  const [first = 1, second = 2, third = 3, ...others] = widgets.map(({ id }) => id);
  return { layout, slots: [[first, second, third], ...others.map((id) => [id])], widgets };
}

/**
 * One widget works, one has no figures, one can't be loaded, and one contains a page with a faulty script.
 */
export function makeFaultyWidgetsDashboard(): DashboardContent {
  const common = { type: "comparative", measures: ["sales"], by: STORES } as const;
  return {
    layout: "l3x1v",
    slots: [[1, 4], [2], [3]],
    widgets: numberWidgets([
      { ...common, title: "Works" },
      { ...common, title: "Has No Figures", members: { store: ["S-00"] } },
      { ...common, title: "Fails", failure: "The cube “Sales” is being rebuilt." },
      {
        ...common,
        title: "Has a Page with a Fault",
        customPage: {
          name: "Unfinished",
          write: () =>
            "<p>Sales: <b id=sales></b></p><script>sales.textContent = figures[0]</script>",
        },
      },
    ]),
  };
}

export function makeBrokenDashboard(): DashboardContent {
  return {
    layout: "l1",
    slots: [],
    widgets: [],
    errorMessage: "The dashboard refers to the cube “Wholesale”, which no longer exists.",
  };
}
