import type { DashboardContent } from "../DashboardContent.ts";

/** A dashboard for users who save the stores and products that they often need as collections. */
export function makeCollectionsDashboard(): DashboardContent {
  return {
    layout: "l2x2",
    slots: [[1, 5], [2], [3], [4]],
    filters: ["region", "store", "category"],
    widgets: [
      {
        id: 1,
        type: "comparative",
        title: "Sales by Store",
        measures: ["sales", "plan"],
        by: ["store", "category", "product"],
        mode: "grid",
      },
      {
        id: 2,
        type: "mix",
        title: "What They Sell",
        measures: ["sales"],
        by: ["category", "product"],
      },
      {
        id: 3,
        type: "trend",
        title: "Sales by Month",
        measures: ["sales"],
        by: ["store"],
        dates: "last12Months",
        isCompared: true,
      },
      {
        id: 4,
        type: "gauge",
        title: "Margin",
        measures: ["marginRate"],
        by: ["store"],
        scale: [20, 33, 37, 50],
      },
      {
        id: 5,
        type: "comparative",
        title: "Sales and Units by Store",
        measures: ["sales", "units"],
        by: ["store", "category", "product"],
        collection: "Capital Cities",
      },
    ],
  };
}
