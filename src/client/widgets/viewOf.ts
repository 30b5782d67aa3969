import { hasField } from "./classifyAnswer.ts";
import type { Widget } from "./Widget.ts";
import { widgetTypeOf } from "./widgetTypes.ts";

/**
 * Returns what a widget shows: a view from `WidgetViews`, the server's message, or only its type and title
 * ("overview") as long as there is nothing else.
 */
export function viewOf(widget: Widget): { view: string } | "message" | "overview" {
  const { kind, message, properties, chart, geoData } = widget;
  const { isMap, showsNoFigures } = widgetTypeOf(widget);
  const hasCustomView = isCustomViewAvailable(widget);
  if (hasCustomView && isCustomViewOn(widget)) return { view: CUSTOM_VIEW };
  if (message !== "") return "message";
  const isGridWanted = properties?.mode === "grid" && hasGrid(widget);
  if (showsNoFigures || (isMap && geoData && !isGridWanted)) return { view: kind };
  const mode = hasCustomView || isMap ? "grid" : properties?.mode;
  if (mode === "chart" && chart) return { view: kind };
  if (mode === "grid" && hasGrid(widget)) return { view: "grid" };
  return "overview";
}

export function hasGrid({ grid, swapGrid }: Widget): boolean {
  return ["grid", "swapGrid"].some((form) => hasField({ grid, swapGrid }, form));
}

/**
 * The name in `WidgetViews` of the view that shows designers' own pages. Most other names there are widget
 * types.
 */
const CUSTOM_VIEW = "customView";

/**
 * Whether the designer has written a page, or there is a message in its place. An empty page counts, too,
 * because the view then says that the page is missing.
 */
function isCustomViewAvailable(widget: Widget): boolean {
  const { customVisualizationHTML: markup, customVisualizationMessage: reason } = widget;
  return markup !== undefined || reason !== undefined;
}

/** Whether the custom view is visible. False if the user has switched to a grid with the same figures. */
function isCustomViewOn({ properties = {} }: Widget): boolean {
  const { customVisualizationModeEnabled, customVisualizationOptions } = properties;
  return customVisualizationModeEnabled === true && customVisualizationOptions?.showGrid !== true;
}
