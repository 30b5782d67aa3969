import { type Fields, toFields } from "../../widgets/json.ts";
import type { OpenDashboard } from "../OpenDashboard.ts";

/** What a grid says of its columns and, where it has turned them over, of its rows, by their ids. */
export function headersOf(dashboard: OpenDashboard, widgetId: number): Fields {
  const { rows, columns } = toFields(toFields(dashboard.change(widgetId, {})).swapGrid);
  return { ...toFields(toFields(columns).headerMap), ...toFields(toFields(rows).headerMap) };
}

export const GONE = "This column is not in the grid any more.";
