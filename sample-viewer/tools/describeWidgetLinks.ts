import type { WidgetLinkingData } from "../../src/embedded/widget-linking/WidgetLinking.ts";
import { toList } from "../../src/shared/core/json.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";

/**
 * Describes the links between widgets for the dialog in which users change them. A linked widget shows only
 * the member that is selected in its source.
 */
export function describeWidgetLinks(dashboard: Dashboard): WidgetLinkingData {
  const { widgets } = dashboard;
  const followersOf = (id: number) =>
    new Set(widgets.filter((widget) => sourcesOf(widget).includes(id)).map((widget) => widget.id));
  return {
    items: widgets
      .filter((widget) => widget.tabs.length > 0 || hasMembers(widget))
      .map((widget) => ({
        id: widget.id,
        widgetId: widget.id,
        title: widget.title,
        ...(followersOf(widget.id).size > 0 && { isSource: true }),
        ...(hasMembers(widget) && { canBeSource: true }),
        ...(widget.tabs.length > 0 && { isTab: true }),
        parentId: dashboard.findTabGroup(widget)?.id ?? null,
        subscriptions: sourcesOf(widget),
      })),
    sourceMap: new Map(widgets.map(({ id }) => [id, followersOf(id)])),
  };
}

export function hasMembers({ record }: ViewerWidget): boolean {
  return record.get("selectedBys") !== undefined;
}

function sourcesOf({ record }: ViewerWidget): readonly number[] {
  return toList(record.get("linkedSourceWidgets")).map(Number);
}
