import type { DashboardContent } from "../DashboardContent.ts";

/** Two widgets that share several date ranges, and two with their own dates. */
export function makeSeveralDatesDashboard(): DashboardContent {
  return {
    layout: "l2x2",
    slots: [[1], [2], [3], [4]],
    filters: ["region", "department"],
    widgets: [
      {
        id: 1,
        type: "multicomparative",
        title: "Regions, at Three Times",
        measures: ["sales", "marginRate"],
        by: ["region", "store", "department"],
        dates: "monthToDate",
        moreDates: ["last30Days", "lastYear"],
        isCompared: true,
        sharesDates: true,
        mode: "grid",
      },
      {
        id: 2,
        type: "multicomparative",
        title: "Departments, at the Same Times",
        measures: ["sales"],
        by: ["department"],
        dates: "monthToDate",
        moreDates: ["last30Days", "lastYear"],
        isCompared: true,
        sharesDates: true,
      },
      {
        id: 3,
        type: "trend",
        title: "Sales Day by Day",
        measures: ["sales"],
        dates: "last13Weeks",
        unit: "day",
      },
      {
        id: 4,
        type: "comparative",
        title: "Departments This Year",
        measures: ["sales", "plan"],
        by: ["department", "category", "product"],
        isCompared: true,
      },
    ],
  };
}
