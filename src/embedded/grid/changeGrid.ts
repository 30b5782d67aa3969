import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { GridWidget } from "./GridWidget.ts";
import type { HiddenSums } from "./state/GridStateValue.ts";
import type { Wish } from "./state/Wishes.ts";

interface Options extends Pick<Wish, "explain" | "isOrder"> {
  readonly action?: string;
  /** Sums that are to be hidden, or shown, before the answer has come. */
  readonly hidden?: HiddenSums;
}

/**
 * Has the server change the widget, and the page show what comes of it. Without an answer, the page
 * shows what it did before.
 */
export function changeGrid(
  { host, source, wishes }: GridWidget,
  fields: JsonObject,
  { action = "updateWidgetContext", hidden = {}, explain, isOrder = false }: Options = {},
): Promise<boolean> {
  const { widgetId } = host;
  const isSetting = "properties" in fields || "sort" in fields;
  return wishes.add({
    hidden,
    explain,
    isOrder,
    // Other changes would be undone the second time, or done twice.
    describe: (isRepeated) =>
      isRepeated && !isSetting ? source.describeAll() : { action, widgetId, ...fields },
    isTimeless: ({ swapGrid }) => !isSetting && !toObject(swapGrid).records,
    take: (answer) => host.updateWidget(answer),
    ...(!isSetting && { refuse: wishes.doubt }),
  });
}
