import type { JsonObject } from "../../shared/core/json.ts";
import type { GridHost } from "./GridHost.ts";

/**
 * Has the server change the widget, and the page show what comes of it. Without an answer the user
 * has been told, and nothing has changed.
 */
export async function changeGrid(
  host: GridHost,
  fields: JsonObject,
  action = "updateWidgetContext",
): Promise<boolean> {
  const { widgetId } = host;
  const answer = await host.getDataHandlerData({ action, widgetId, ...fields });
  if (answer) host.updateWidget(answer);
  return answer !== undefined;
}
