import type { DashboardContent } from "../../dashboards/DashboardContent.ts";
import type { ContentWidget, WidgetDefinition } from "../../widgets/definition.ts";

/** Texts that users have written into widgets, by the ids of the widgets. */
export type Contents = ReadonlyMap<number, string>;

/** Whether the widget shows a text or a page that a user can write. */
export function hasText(widget: WidgetDefinition): widget is ContentWidget {
  return widget.type === "content" || widget.type === "html";
}

/** Returns the dashboard with these texts in its widgets. */
export function fillIn(dashboard: DashboardContent, contents: Contents): DashboardContent {
  const widgets = dashboard.widgets.map((widget) => {
    const content = contents.get(widget.id);
    return content === undefined || !hasText(widget) ? widget : { ...widget, content };
  });
  return { ...dashboard, widgets };
}
