import type { DataWidget } from "../../widgets/definition.ts";
import type { DashboardContent } from "../DashboardContent.ts";

const COUNTED = {
  type: "dimensionexception",
  measures: ["planRate"],
  by: ["region", "store", "department"],
  target: { atLeast: 100, counted: "store" },
} as const satisfies Partial<DataWidget>;

/** Shows how many stores reach their plan, as a chart and as a grid. */
export function makeExceptionsDashboard(): DashboardContent {
  return {
    layout: "l2x1h",
    slots: [[1], [2]],
    filters: ["region", "department"],
    widgets: [
      { ...COUNTED, id: 1, title: "Stores that Reach Their Plan" },
      { ...COUNTED, id: 2, title: "The Same in Figures", mode: "grid" },
    ],
  };
}
