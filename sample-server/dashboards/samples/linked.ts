import type { DashboardContent } from "../DashboardContent.ts";

/** Widgets that follow the focused member of another one, and a widget that ignores filters and dates. */
export function makeLinkedWidgetsDashboard(): DashboardContent {
  return {
    layout: "l2x2",
    slots: [[1], [2], [3, 5], [4]],
    filters: ["region", "department"],
    widgets: [
      {
        id: 1,
        type: "comparative",
        title: "Choose a Region or Store",
        measures: ["sales", "marginRate"],
        by: ["region", "store", "department"],
        mode: "grid",
      },
      {
        id: 2,
        type: "trend",
        title: "Its Sales by Month",
        measures: ["sales"],
        by: ["region", "store"],
        dates: "last12Months",
        isCompared: true,
        linkedTo: [1],
      },
      {
        id: 3,
        type: "mix",
        title: "What It Sells",
        measures: ["sales"],
        by: ["department", "category", "product"],
        linkedTo: [1],
      },
      {
        id: 4,
        type: "comparative",
        title: "The Whole Chain, Whatever Is Filtered",
        measures: ["sales", "price"],
        by: ["category", "product"],
        ignoresDates: true,
        ignoresFilters: true,
        conversions: ["netOfTax", "plannedRate"],
        mode: "grid",
      },
      {
        id: 5,
        type: "crosstab",
        title: "Its Departments by Customer",
        measures: ["sales"],
        by: ["department", "category", "product"],
        crossBy: "segment",
        linkedTo: [1, 3],
        properties: { chartSeriesType: "column" },
      },
    ],
  };
}
