import type { Texts } from "../../../shared/text/texts.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DisabledActions } from "../../widgets/WidgetHost.ts";
import { widgetTypeOf } from "../../widgets/widgetTypes.ts";

/** All items that the menu of a widget can have, in their order. */
const ITEMS = [
  { id: "grid", icon: "dataviewg.svg", text: "GRID_VIEW" },
  { id: "chart", icon: "graphviewg.svg", text: "GRAPH_VIEW" },
  { id: "customview", icon: "graphviewg.svg", text: "CUSTOM_VIEW" },
  { id: "customviewgrid", icon: "graphviewg.svg", text: "GRID_VIEW" },
  { id: "restore", icon: "ming.svg", text: "IDS_BTN_RESTORE_R" },
  { id: "maximize", icon: "maxg.svg", text: "MAXIMIZE" },
  { id: "explore", icon: "exploreg.svg", text: "EXPLORE" },
] as const satisfies readonly { id: string; icon: string; text: keyof Texts }[];

export type MenuItemId = (typeof ITEMS)[number]["id"];
type MenuItem = (typeof ITEMS)[number] & { readonly isDisabled: boolean };

/** Everything that affects the menu of a widget, except for the widget itself. */
export interface MenuContext {
  readonly isReadOnly: boolean;
  /**
   * Whether the server, the user's rights and the type of the widget allow exploring. False if the dashboard
   * is already explored.
   */
  readonly canExplore: boolean;
  /** Whether the layout has several cells, one of which can fill the page. */
  readonly canMaximize: boolean;
  readonly isMaximized: boolean;
  /** What the user can't do while rows or dates are selected in the dashboard. */
  readonly disabled: DisabledActions;
}

export function listMenuItems(widget: Widget, context: MenuContext): readonly MenuItem[] {
  const { canMaximize, isMaximized, isReadOnly } = context;
  const customView = getCustomView(widget);
  const mode = customView ?? getMode(widget);
  const canToggle = !customView && widget.message === "" && canToggleMode(widget);
  const isShown: Record<MenuItemId, boolean> = {
    grid: canToggle && mode !== "grid",
    chart: canToggle && mode !== "chart" && hasChart(widget),
    // A custom widget can have two views, but the server calculates only one of them at a time. Switching
    // needs a request, which is impossible if the dashboard is read-only.
    customview: !isReadOnly && customView === "customviewgrid",
    customviewgrid: !isReadOnly && customView === "customview",
    restore: canMaximize && isMaximized,
    maximize: canMaximize && !isMaximized,
    explore: context.canExplore && !isReadOnly,
  };
  const isDisabled: Partial<Record<MenuItemId, boolean | undefined>> = {
    grid: context.disabled.gridView,
    chart: context.disabled.chartView,
  };
  return ITEMS.filter(({ id }) => isShown[id]).map((item) => ({
    ...item,
    isDisabled: isDisabled[item.id] ?? false,
  }));
}

/**
 * Returns which view is visible in a widget that a designer has programmed. Undefined for all other widgets.
 */
function getCustomView({ properties = {} }: Widget): "customview" | "customviewgrid" | undefined {
  const { customVisualizationOptions: options } = properties;
  const { customVisualizationModeEnabled: isEnabled, customVisualizationTPL: script } = properties;
  if (!options || isEnabled !== true || !script) return undefined;
  return options.showGrid === true ? "customviewgrid" : "customview";
}

/**
 * Returns "chart" or "grid". A map counts as a chart. Some servers send no mode for it (strict:
 * `leaveOutMode`).
 */
function getMode(widget: Widget): string | undefined {
  const { mode } = widget.properties ?? {};
  return widgetTypeOf(widget).isMap && mode !== "grid" ? "chart" : mode;
}

function canToggleMode(widget: Widget): boolean {
  const { canToggleWidget, properties } = widget;
  if (widgetTypeOf(widget).showsNoFigures || canToggleWidget === false) return false;
  return canToggleWidget !== true || properties?.allowViewerWidgetModeToggling !== false;
}

/**
 * Whether a widget can be shown as a chart. Some servers don't send `canToggleWidget`, so the client must
 * know which widgets have no chart.
 */
function hasChart(widget: Widget): boolean {
  const { canToggleWidget, kind, properties } = widget;
  if (typeof canToggleWidget === "boolean") return true;
  if (kind === "advancedcomp") return false;
  const showsAmounts = kind === "sharetrend" && !properties?.showPercent;
  return !widget.showsKeyMembers || kind === "comparative" || showsAmounts;
}
