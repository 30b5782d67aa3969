import { type Column, makeColumns } from "../../widgets/grids/columns.ts";
import type { OpenDashboard } from "../OpenDashboard.ts";

export const GONE = "This column is not in the grid any more.";

/** A column of figures or, where a grid is turned over, a row of them. */
export function findColumn(
  dashboard: OpenDashboard,
  widgetId: number,
  dataIndex: unknown,
): Column | undefined {
  const view = dashboard.lookAt(widgetId);
  if (!view) return undefined;
  const columns = makeColumns(view).groups.flatMap((group) => group.columns);
  return columns.find((column) => column.dataIndex === dataIndex);
}
