import { filterMobileBreakpoints, readBreakpoints } from "../layouts/grid/breakpoints.ts";
import { GridLayout } from "../layouts/grid/GridLayout.ts";
import type { Layout } from "../layouts/Layout.ts";
import { readLayoutPlan } from "../layouts/slots/layoutTypes.ts";
import { SlotLayout } from "../layouts/slots/SlotLayout.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetParameters } from "../widgets/WidgetParameters.ts";
import type { DashboardDescription, WidgetState } from "./DashboardResponse.ts";

interface LayoutOptions {
  /** The widget to which the user has followed a link. It is shown first. */
  readonly firstWidgetId: number | undefined;
  /** Whether the user has chosen to see one widget at a time. */
  readonly isSingleMode: boolean;
  /** The width of the page in pixels. */
  readonly width: number;
}

/** Arranges the widgets of a dashboard in its layout. `states` describes how the user left them. */
export function createLayout(
  dashboard: DashboardDescription,
  widgets: readonly Widget[],
  states: readonly WidgetState[],
  { firstWidgetId, isSingleMode, width }: LayoutOptions,
): Layout {
  for (const state of states) {
    const widget = widgets.find(({ id }) => id === state.id);
    const isPinned = state.isExpanded ?? state.isContentExpanded;
    if (widget && isPinned !== undefined) setLinksVisible(widget, isPinned);
  }
  const layout = usesGridLayout(dashboard)
    ? createGridLayout(dashboard, widgets, states, width)
    : createSlotLayout(dashboard, widgets, states, firstWidgetId);
  const maximized = states.filter(({ isMaximized }) => isMaximized);
  const state = maximized.find(({ isActive }) => isActive) ?? maximized[0];
  const first =
    isSingleMode && !dashboard.isExploreView
      ? findWidgetToMaximize(layout, widgets, firstWidgetId)
      : undefined;
  const filling = layout.widgets.find(({ id }) => id === state?.id) ?? first;
  if (filling) layout.maximizeWidget(filling);
  return layout;
}

/**
 * Returns the widget that fills the page when the user has chosen to see one at a time. In a free grid, only
 * a widget from a link fills the page, because the user can scroll to all others.
 */
function findWidgetToMaximize(
  layout: Layout,
  widgets: readonly Widget[],
  firstWidgetId: number | undefined,
): Widget | undefined {
  const placed = layout.widgets;
  const linkedWidget = placed.find(({ id }) => id === firstWidgetId);
  if (linkedWidget || layout instanceof GridLayout) return linkedWidget;
  return widgets.find((widget) => widget.isLoaded && placed.includes(widget)) ?? placed[0];
}

function createSlotLayout(
  { layout: stored }: DashboardDescription,
  widgets: readonly Widget[],
  states: readonly WidgetState[],
  firstWidgetId: number | undefined,
): Layout {
  // Slots show the widgets from the tabs of a tab widget, but not the tab widget itself.
  const placeable = widgets.filter(({ kind }) => kind !== "tabwidget");
  const layout = new SlotLayout(readLayoutPlan(stored ?? {}), placeable);
  const active = new Set(states.filter(({ isActive }) => isActive).map(({ id }) => id));
  for (const slot of layout.slots) {
    const firstWidget = slot.widgets.find(({ id }) => id === firstWidgetId);
    const shown =
      firstWidget ?? slot.widgets.find(({ id, isLoaded }) => isLoaded && active.has(id));
    slot.position = shown ? slot.widgets.indexOf(shown) : 0;
  }
  return layout;
}

function createGridLayout(
  { preferences = {} }: DashboardDescription,
  widgets: readonly Widget[],
  states: readonly WidgetState[],
  width: number,
): Layout {
  const configs = readBreakpoints(preferences.breakpointConfigs) ?? [];
  const layout = new GridLayout(
    filterMobileBreakpoints(configs, preferences.layoutMode),
    widgets,
    width,
  );
  for (const { id, activeTab } of states) {
    if (activeTab !== undefined) layout.activeTabs.set(id, activeTab);
  }
  return layout;
}

/** Shows or hides the list of a widget's links. */
export function setLinksVisible(widget: Widget, isVisible: boolean): void {
  const { widgetContent } = widget.properties ?? {};
  widget.properties = {
    ...widget.properties,
    widgetContent: { ...widgetContent, isPinned: isVisible },
  };
}

/**
 * Whether the dashboard has a free grid instead of fixed slots. A free grid adapts to the width of the
 * screen.
 */
export function usesGridLayout({ isExploreView, preferences }: DashboardDescription): boolean {
  const isForPhones = readBreakpoints(preferences?.breakpointConfigs)?.some(
    ({ name, enabledForMobile }) => name === "mobile" && enabledForMobile,
  );
  return isForPhones === true && !isExploreView;
}

/** Describes how the widgets look now, in the format for the server and the browser's history. */
export function widgetStatesOf(
  layout: Layout,
  parameters: WidgetParameters,
): readonly WidgetState[] {
  return layout.widgets.map((widget) => {
    const { mode: shownMode, widgetContent } = widget.properties ?? {};
    // Prefer the mode that the user has selected. While its figures are loading, the widget still shows the
    // old mode.
    const mode = parameters.getWidgetParameter(widget.id, "mode") ?? shownMode;
    return {
      id: widget.id,
      ...layout.layoutStateOf(widget),
      ...(widgetContent && { isContentExpanded: widgetContent.isPinned === true }),
      ...(mode && { mode }),
    };
  });
}
