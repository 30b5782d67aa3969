import type { DashboardContent } from "../DashboardContent.ts";

/** A map, and widgets that show what is sold in the area that the user selects on it. */
export function makeStoreMapDashboard(): DashboardContent {
  return {
    layout: "l2x1v",
    slots: [[1], [2, 3]],
    filters: ["region", "store", "department"],
    widgets: [
      {
        id: 1,
        type: "geoWidget",
        title: "Sales on the Map",
        measures: ["sales"],
        by: ["region", "store"],
      },
      {
        id: 2,
        type: "comparative",
        title: "Sales by Store",
        measures: ["sales"],
        by: ["store", "department", "category"],
      },
      {
        id: 3,
        type: "comparative",
        title: "What They Sell",
        measures: ["sales", "marginRate"],
        by: ["department", "category", "product"],
        mode: "grid",
      },
    ],
  };
}
