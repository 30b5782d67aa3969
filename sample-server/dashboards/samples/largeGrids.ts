import type { DataWidget } from "../../widgets/definition.ts";
import type { DashboardContent } from "../DashboardContent.ts";

const GRID = { type: "comparative", mode: "grid" } as const;

const GRIDS: readonly DataWidget[] = [
  {
    ...GRID,
    id: 1,
    title: "Customers in Pages",
    measures: ["sales", "units", "marginRate", "returns"],
    by: ["customer", "department"],
    members: { store: ["S-03", "S-08", "S-09"] },
    grid: { pageSize: 100 },
    properties: { ownFigure: "Target" },
  },
  {
    ...GRID,
    id: 2,
    title: "Customers without End",
    measures: ["sales", "units", "marginRate", "returns"],
    by: ["customer", "department"],
    grid: { pageSize: 50 },
    properties: { infiniteGridScrolling: true, ownFigure: "Target" },
  },
  {
    ...GRID,
    id: 3,
    title: "Regions with a Forecast",
    measures: ["sales", "plan", "planRate"],
    by: ["region", "store"],
    isCompared: true,
    properties: { displayTotalsAtTop: true, ownFigure: "Forecast" },
  },
  {
    ...GRID,
    id: 4,
    title: "Products and What Scanners Read",
    measures: ["units", "returns"],
    by: ["product"],
    grid: { hasArticleNumbers: true },
  },
  {
    ...GRID,
    id: 5,
    title: "Measures as Rows",
    measures: ["sales", "units", "marginRate"],
    by: ["region", "store"],
    isCompared: true,
    grid: { isSwapped: true },
  },
  {
    ...GRID,
    id: 6,
    title: "Nothing Sold",
    measures: ["sales"],
    by: ["region"],
    dates: { first: 0, last: 0 },
  },
];

/** One grid of each kind that the web viewer can show. */
export function makeLargeGridsDashboard(): DashboardContent {
  return {
    layout: "l3x2b",
    slots: GRIDS.map(({ id }) => [id]),
    filters: ["region", "department"],
    widgets: GRIDS,
  };
}
