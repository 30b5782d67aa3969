import type { DashboardContent } from "../DashboardContent.ts";
import { gridArea, placeOnGrids } from "../layouts.ts";

/** Widgets that show a small chart for each member. */
export function makeSmallChartsDashboard(): DashboardContent {
  return {
    layout: "dl",
    slots: [[1, 2, 3]],
    filters: ["region", "department"],
    widgets: [
      {
        id: 1,
        type: "trend",
        title: "Sales of Each Region",
        measures: ["sales"],
        by: ["region", "store"],
        members: { region: ["R-1", "R-2", "R-3", "R-5", "R-6"] },
        dates: "last12Months",
        isCompared: true,
        trellis: { by: "region", rows: 2, columns: 3, hasBorder: true },
        properties: placeOnGrids(gridArea(0, 0, 4, 5), gridArea(0, 0, 8, 5), gridArea(0, 0, 7, 6)),
      },
      {
        id: 2,
        type: "comparative",
        title: "Sales and Plan by Department in Each Region",
        measures: ["sales", "plan"],
        by: ["department", "category"],
        // Limits the members, so that each small chart has room for all of them.
        members: { department: ["D-01", "D-02", "D-03", "D-04"] },
        trellis: { by: "region", rows: 3, columns: 2 },
        properties: placeOnGrids(gridArea(0, 5, 4, 5), gridArea(0, 5, 8, 5), gridArea(7, 0, 5, 6)),
      },
      {
        id: 3,
        type: "trend",
        title: "Sales of 100 Products",
        measures: ["sales"],
        by: ["product"],
        dates: "last12Months",
        trellis: { by: "product", rows: 10, columns: 10 },
        properties: placeOnGrids(
          gridArea(0, 10, 4, 9),
          gridArea(0, 10, 8, 9),
          gridArea(0, 6, 12, 12),
        ),
      },
    ],
  };
}
