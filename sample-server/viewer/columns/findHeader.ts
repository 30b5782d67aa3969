import { type Fields, toFields } from "../../widgets/json.ts";
import type { OpenDashboard } from "../OpenDashboard.ts";

/** What a grid says of one of its columns or, where it has turned them over, of one of its rows. */
export function findHeader(
  dashboard: OpenDashboard,
  widgetId: number,
  dataIndex: string,
): Fields | undefined {
  const { rows, columns } = toFields(toFields(dashboard.change(widgetId, {})).swapGrid);
  const headers = [rows, columns].map((axis) => toFields(toFields(axis).headerMap));
  const found = headers.find((map) => Object.hasOwn(map, dataIndex));
  return found && toFields(found[dataIndex]);
}
