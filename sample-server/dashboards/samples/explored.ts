import type { DashboardContent } from "../DashboardContent.ts";

const STORES = ["region", "store", "department", "category"] as const;

/**
 * A dashboard that was saved in explore mode. All widgets are in the same slot, and each has a different
 * type.
 */
export function makeExploreModeDashboard(): DashboardContent {
  return {
    layout: "l1",
    slots: [[1, 2, 3, 4, 5]],
    filters: ["region", "department"],
    isExploring: true,
    widgets: [
      {
        id: 1,
        type: "comparative",
        title: "Sales by Region",
        measures: ["sales", "plan"],
        by: STORES,
        isCompared: true,
      },
      {
        id: 2,
        type: "scattergram",
        title: "Sales and Margin of Stores",
        measures: ["sales", "marginRate"],
        by: ["store", "department"],
      },
      {
        id: 3,
        type: "dimensionexception",
        title: "Stores That Reach Their Plan",
        measures: ["planRate"],
        by: ["region", "store"],
        target: { atLeast: 100, counted: "store" },
      },
      { id: 4, type: "trend", title: "Sales by Month", measures: ["sales"], dates: "last12Months" },
      { id: 5, type: "geoWidget", title: "Where We Sell", measures: ["sales"], by: ["store"] },
    ],
  };
}
