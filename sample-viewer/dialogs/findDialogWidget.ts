import type { Dashboard } from "../dashboard/Dashboard.ts";
import { ViewerRecord } from "../dashboard/ViewerRecord.ts";
import type { DialogConfiguration } from "../windows/ViewerWindow.ts";

/** Returns the widget that a dialog is about. Undefined means the whole dashboard. */
export function findDialogWidget(
  dashboard: Dashboard | undefined,
  { widgetRecord }: DialogConfiguration,
) {
  return widgetRecord instanceof ViewerRecord
    ? dashboard?.findWidget(widgetRecord.get("id"))
    : undefined;
}
