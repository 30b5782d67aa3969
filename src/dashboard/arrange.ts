import { Layout } from "../layouts/Layout.ts";
import { readLayout } from "../layouts/layoutTypes.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { DashboardDescription, WidgetState } from "./DashboardResponse.ts";

/** Puts the widgets into the slots of the dashboard's layout, the way the user left them. */
export function arrange(
  dashboard: DashboardDescription,
  widgets: readonly Widget[],
  states: readonly WidgetState[],
  isSingleMode: boolean,
): Layout {
  // The widgets in the tabs of a tab widget show by themselves; the tabs have no place in slots.
  const placeable = widgets.filter(({ kind }) => kind !== "tabwidget");
  const isFixed = !isDynamic(dashboard);
  const plan = isFixed
    ? readLayout(dashboard.layout ?? {})
    : readLayout({ layoutStructure: { widgetIds: placeable.map(({ id }) => id) } });
  const layout = new Layout(plan, placeable);
  for (const state of states) {
    const widget = placeable.find(({ id }) => id === state.id);
    if (widget) pinLinks(widget, state);
  }

  const active = new Set(states.filter(({ isActive }) => isActive).map(({ id }) => id));
  for (const slot of layout.slots) {
    const position = slot.widgets.findIndex(({ id, isLoaded }) => isLoaded && active.has(id));
    slot.position = Math.max(0, position);
  }
  const maximized = states.filter(({ isMaximized }) => isMaximized);
  const state = maximized.find(({ isActive }) => isActive) ?? maximized[0];
  const filling =
    layout.widgets.find(({ id }) => id === state?.id) ??
    (isSingleMode && isFixed && !dashboard.isExploreView
      ? (layout.widgets.find(({ isLoaded }) => isLoaded) ?? layout.widgets[0])
      : undefined);
  if (filling) layout.fillPage(filling);
  return layout;
}

/** Shows or hides the list of a widget's links as it was. */
function pinLinks(widget: Widget, { isContentExpanded, isExpanded }: WidgetState): void {
  const isPinned = isExpanded ?? isContentExpanded;
  if (isPinned === undefined) return;
  const { widgetContent } = widget.properties ?? {};
  widget.properties = { ...widget.properties, widgetContent: { ...widgetContent, isPinned } };
}

/** The dashboard is laid out for each width of the screen anew, not in fixed slots. */
function isDynamic({ isExploreView, preferences }: DashboardDescription): boolean {
  const isForPhones = preferences?.breakpointConfigs?.some(
    ({ name, enabledForMobile }) => name === "mobile" && enabledForMobile,
  );
  return isForPhones === true && !isExploreView;
}

/** How the widgets look now, for the server and the history. */
export function describeStates({ maximized, slots }: Layout): readonly WidgetState[] {
  return slots.flatMap((slot) =>
    slot.widgets.map((widget) => {
      const { mode, widgetContent } = widget.properties ?? {};
      return {
        id: widget.id,
        isActive: widget === slot.active,
        isMaximized: slot === maximized,
        ...(widgetContent && { isContentExpanded: widgetContent.isPinned === true }),
        ...(mode && { mode }),
      };
    }),
  );
}
