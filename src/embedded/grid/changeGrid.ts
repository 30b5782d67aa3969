import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { GridWidget } from "./GridWidget.ts";
import type { HiddenSums } from "./state/GridStateValue.ts";
import type { PendingChange } from "./state/PendingChanges.ts";

interface Options extends Pick<PendingChange, "explain" | "isOrder"> {
  readonly action?: string;
  /** Totals and averages that are hidden or shown at once, before the server answers. */
  readonly hidden?: HiddenSums;
}

/**
 * Sends a change of the widget to the server, and shows the result. Resolves to false if the server refused
 * the change or didn't answer. The grid then looks as before.
 */
export function changeGrid(
  { host, source, pendingChanges }: GridWidget,
  fields: JsonObject,
  { action = "updateWidgetContext", hidden = {}, explain, isOrder = false }: Options = {},
): Promise<boolean> {
  const { widgetId } = host;
  const isSetting = "properties" in fields || "sort" in fields;
  return pendingChanges.add({
    hidden,
    explain,
    isOrder,
    // A setting can safely be sent again. Any other change might then be made twice, so load the current
    // state instead.
    describe: (isRepeated) =>
      isRepeated && !isSetting ? source.buildFullRequest() : { action, widgetId, ...fields },
    isAlwaysValid: ({ swapGrid }) => !isSetting && !toObject(swapGrid).records,
    take: (answer) => host.updateWidget(answer),
    ...(!isSetting && { refuse: pendingChanges.markUnsure }),
  });
}
