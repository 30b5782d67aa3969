import type { DataWidget } from "../../widgets/definition.ts";
import type { DashboardContent } from "../DashboardContent.ts";

const GRIDS: readonly DataWidget[] = [
  {
    id: 1,
    type: "crosstab",
    mode: "grid",
    title: "Departments by Region",
    measures: ["sales"],
    by: ["department", "category"],
    crossBy: "region",
  },
  {
    id: 2,
    type: "comparative",
    mode: "grid",
    title: "Stores by Quarter",
    measures: ["sales", "units"],
    by: ["store", "department"],
    dates: "last12Months",
    unit: "quarter",
  },
  {
    id: 3,
    type: "trend",
    mode: "grid",
    title: "Sales Month by Month",
    measures: ["sales"],
    dates: "last12Months",
    unit: "month",
  },
  {
    id: 4,
    type: "comparative",
    mode: "grid",
    title: "Customers, 100 a Page",
    measures: ["sales", "units"],
    by: ["customer", "department"],
    members: { store: ["S-03", "S-08", "S-09"] },
    grid: { pageSize: 100 },
  },
];

/** Grids whose columns are members or dates, and a grid with many rows. */
export function makeCrossedGridsDashboard(): DashboardContent {
  return {
    layout: "l3x2b",
    slots: GRIDS.map(({ id }) => [id]),
    filters: ["region", "department"],
    widgets: GRIDS,
  };
}
