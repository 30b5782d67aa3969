import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { GridWidget } from "./GridWidget.ts";
import type { HiddenTotals } from "./state/GridStateValue.ts";
import type { PendingChange } from "./state/PendingChanges.ts";

interface Options extends Pick<PendingChange, "explain" | "isOrder"> {
  readonly action?: string;
  /** Totals and averages that are hidden or shown at once, before the server answers. */
  readonly hiddenTotals?: HiddenTotals;
}

/**
 * Sends a change of the widget to the server, and shows the result. Resolves to false if the server refused
 * the change or didn't answer. The grid then looks as before.
 */
export function changeGrid(
  { host, rowLoader, pendingChanges }: GridWidget,
  fields: JsonObject,
  { action = "updateWidgetContext", hiddenTotals = {}, explain, isOrder = false }: Options = {},
): Promise<boolean> {
  const { widgetId } = host;
  const isSetting = "properties" in fields || "sort" in fields;
  return pendingChanges.add({
    hiddenTotals,
    explain,
    isOrder,
    // If a setting is sent again, the result is the same. Any other change could then be made twice, so load
    // the current state instead.
    buildRequest: (isRepeated) =>
      isRepeated && !isSetting
        ? rowLoader.buildWholeGridRequest()
        : { action, widgetId, ...fields },
    readValidFields: ({ swapGrid }) => (isSetting || toObject(swapGrid).records ? undefined : {}),
    applyAnswer: (answer) => host.updateWidget(answer),
    ...(!isSetting && { handleFailure: pendingChanges.markOutOfSync }),
  });
}
