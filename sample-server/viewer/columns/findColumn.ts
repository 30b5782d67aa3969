import { type Column, makeColumns } from "../../widgets/grids/columns.ts";
import type { OpenDashboard } from "../dashboard/OpenDashboard.ts";

export const GONE = "This column is not in the grid any more.";

/** Returns all columns with figures. In a swapped grid, these are its rows. */
export function listColumns(dashboard: OpenDashboard, widgetId: number): readonly Column[] {
  const view = dashboard.lookAt(widgetId);
  return view ? makeColumns(view).groups.flatMap((group) => group.columns) : [];
}

export function findColumn(
  dashboard: OpenDashboard,
  widgetId: number,
  searchedIndex: unknown,
): Column | undefined {
  return listColumns(dashboard, widgetId).find(({ dataIndex }) => dataIndex === searchedIndex);
}
