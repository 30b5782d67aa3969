import { usesGridLayout } from "../../dashboard/createLayout.ts";
import type { DashboardDescription, WidgetAnswer } from "../../dashboard/DashboardResponse.ts";
import { isFilterSentAsWidget } from "../../filters/readFilters.ts";
import { readTabs } from "../../layouts/grid/tabs.ts";
import { readLayoutPlan } from "../../layouts/slots/layoutTypes.ts";
import { Widget } from "../../widgets/Widget.ts";
import { widgetTypeOf } from "../../widgets/widgetTypes.ts";

/**
 * Leaves out the widgets that were removed from the dashboard: those that are neither in the answers nor in
 * the layout. Texts and images may be missing in the answers although they still exist (strict:
 * `leaveOutWidgetsWithoutFigures`).
 */
export function omitRemovedWidgets(
  stored: readonly WidgetAnswer[],
  description: DashboardDescription,
  answered: readonly WidgetAnswer[],
): readonly WidgetAnswer[] {
  const answeredWidgets = answered.map((widget) => new Widget(widget));
  const unplaced = new Map(stored.map((widget) => [widget.id, new Widget(widget)]));
  const inTabs = answeredWidgets
    .flatMap((widget) => readTabs(widget, unplaced))
    .flatMap((tab) => tab.widgets);
  const known = new Set([...answeredWidgets, ...inTabs].map(({ id }) => id));
  const { containsAllWidgets, slots } = readLayoutPlan(description.layout ?? {});
  // On a free grid, each widget contains its position. The layout may still have slots from an earlier
  // arrangement, so ignore them.
  const isPlaced = (widget: Widget) =>
    usesGridLayout(description) || containsAllWidgets
      ? widgetTypeOf(widget).showsNoFigures &&
        !answeredWidgets.some(({ kind }) => kind === widget.kind)
      : slots.flat().includes(widget.id);
  return stored.filter((storedWidget) => {
    const widget = new Widget(storedWidget);
    return isFilterSentAsWidget(storedWidget) || known.has(widget.id) || isPlaced(widget);
  });
}
