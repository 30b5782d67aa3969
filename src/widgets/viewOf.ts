import type { Widget } from "./Widget.ts";
import { typeOf } from "./widgetTypes.ts";

/**
 * What a widget shows: a view by its name in the table of views, the server's message, or, as long
 * as there is nothing else, what kind of widget it is.
 */
export function viewOf(widget: Widget): { view: string } | "message" | "overview" {
  const { kind, message, properties, chart, grid, swapGrid } = widget;
  if (message !== "") return "message";
  if (typeOf(widget).isSelfContained) return { view: kind };
  if (properties?.mode === "chart" && chart) return { view: kind };
  if (properties?.mode === "grid" && (grid || swapGrid?.records)) return { view: "grid" };
  return "overview";
}
