import type { DataWidget } from "../../widgets/definition.ts";
import type { DashboardContent } from "../DashboardContent.ts";
import { gridArea, placeOnGrids } from "../layouts.ts";

const IN_TAB = {
  type: "comparative",
  mode: "grid",
  isCompared: true,
  properties: placeOnGrids(gridArea(0, 0, 4, 6), gridArea(0, 0, 8, 6), gridArea(0, 0, 12, 6)),
} as const;

const GRIDS: readonly DataWidget[] = [
  {
    ...IN_TAB,
    id: 4,
    title: "Regions",
    measures: ["sales", "plan", "planRate", "units", "marginRate"],
    by: ["region", "store", "department"],
  },
  {
    ...IN_TAB,
    id: 5,
    title: "Departments",
    measures: ["sales", "units", "marginRate", "returnRate"],
    by: ["department", "category", "product"],
  },
];

/** Tabs that contain a grid each, and charts that users can move into the tabs. */
export function makeGridsInTabsDashboard(): DashboardContent {
  return {
    layout: "dl",
    slots: [[1, 2, 3, 4, 5]],
    filters: ["region", "department"],
    widgets: [
      {
        id: 1,
        type: "comparative",
        title: "Sales and Plan by Region",
        measures: ["sales", "plan"],
        by: ["region", "store", "department"],
        properties: placeOnGrids(gridArea(0, 0, 4, 4), gridArea(0, 0, 4, 4), gridArea(0, 0, 6, 4)),
      },
      {
        id: 2,
        type: "trend",
        title: "Sales against Last Year",
        measures: ["sales"],
        dates: "last12Months",
        isCompared: true,
        properties: placeOnGrids(gridArea(0, 4, 4, 4), gridArea(4, 0, 4, 4), gridArea(6, 0, 6, 4)),
      },
      {
        id: 3,
        type: "tabWidget",
        title: "In Detail",
        tabs: GRIDS.map(({ id, title }) => ({ tabName: title, widgets: [id] })),
        properties: {
          ...placeOnGrids(gridArea(0, 8, 4, 7), gridArea(0, 4, 8, 7), gridArea(0, 4, 12, 8)),
          singleWidget: false,
          breakpoints: [{ name: "mobile", tabType: "tabs", tabStyle: "", showBorder: true }],
        },
      },
      ...GRIDS,
    ],
  };
}
