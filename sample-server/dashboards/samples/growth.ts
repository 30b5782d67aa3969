import type { DashboardContent } from "../DashboardContent.ts";

const STORES = ["region", "store", "department", "category", "product"] as const;
const PRODUCTS = ["department", "category", "product", "region", "store"] as const;

/** Shows which products and stores are growing, for the quarterly review. */
export function makeGrowthDashboard(): DashboardContent {
  return {
    layout: "l2x2",
    slots: [[1], [2], [3, 5], [4]],
    filters: ["region", "store", "department", "segment"],
    widgets: [
      {
        id: 1,
        type: "crosstab",
        title: "Growth of the Range",
        measures: ["sales"],
        by: PRODUCTS,
        crossBy: "category",
        isCompared: true,
        properties: { chartSeriesType: "treemap" },
      },
      {
        id: 2,
        type: "scattergram",
        title: "Stores by Sales and Margin",
        measures: ["sales", "marginRate", "planRate"],
        by: ["store", "department", "category", "product"],
        properties: { enableChartNameLabels: true },
      },
      {
        id: 3,
        type: "crosstab",
        title: "What Each Region Sells",
        measures: ["sales"],
        by: STORES,
        crossBy: "department",
        properties: { chartSeriesType: "stripes" },
      },
      {
        id: 4,
        type: "scattergram",
        title: "Customers by Sales and Margin",
        measures: ["sales", "marginRate"],
        by: ["customer"],
        members: { segment: ["M-2", "M-3", "M-4", "M-5"] },
        properties: { chartSeriesType: "block" },
      },
      {
        id: 5,
        type: "crosstab",
        title: "Who Buys Where",
        measures: ["sales"],
        by: STORES,
        crossBy: "segment",
        properties: { chartSeriesType: "column" },
      },
    ],
  };
}
