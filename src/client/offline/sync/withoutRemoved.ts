import { isDynamic } from "../../dashboard/arrange.ts";
import type { DashboardDescription, WidgetAnswer } from "../../dashboard/DashboardResponse.ts";
import { isFilterWidget } from "../../filters/readFilters.ts";
import { readTabs } from "../../layouts/grid/tabs.ts";
import { readLayout } from "../../layouts/slots/layoutTypes.ts";
import { Widget } from "../../widgets/Widget.ts";
import { typeOf } from "../../widgets/widgetTypes.ts";

/**
 * The widgets of a copy without those that have left the dashboard: the server tells nothing of them,
 * nor of a place for them. Of texts and pictures that are still there it may tell nothing either
 * (strict: `leaveOutTexts`).
 */
export function withoutRemoved(
  kept: readonly WidgetAnswer[],
  description: DashboardDescription,
  answered: readonly WidgetAnswer[],
): readonly WidgetAnswer[] {
  const told = answered.map((widget) => new Widget(widget));
  const unplaced = new Map(kept.map((widget) => [widget.id, new Widget(widget)]));
  const inTabs = told.flatMap((widget) => readTabs(widget, unplaced)).flatMap((tab) => tab.widgets);
  const known = new Set([...told, ...inTabs].map(({ id }) => id));
  const { holdsAll, slots } = readLayout(description.layout ?? {});
  // On a free grid the widgets themselves say where they stand. Its slots may be those of years ago.
  const isPlaced = (widget: Widget) =>
    isDynamic(description) || holdsAll
      ? typeOf(widget).isSelfContained && !told.some(({ kind }) => kind === widget.kind)
      : slots.flat().includes(widget.id);
  return kept.filter((given) => {
    const widget = new Widget(given);
    return isFilterWidget(given) || known.has(widget.id) || isPlaced(widget);
  });
}
