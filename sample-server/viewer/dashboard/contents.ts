import type { DashboardContent } from "../../dashboards/definition.ts";
import type { ContentWidget, WidgetDefinition } from "../../widgets/definition.ts";

/** What users have written into widgets, by the ids of these. */
export type Contents = ReadonlyMap<number, string>;

/** Whether it shows a text or a page that somebody wrote for the dashboard. */
export function hasText(widget: WidgetDefinition): widget is ContentWidget {
  return widget.type === "content" || widget.type === "html";
}

/** The dashboard with what was written into it. */
export function fillIn(dashboard: DashboardContent, contents: Contents): DashboardContent {
  const widgets = dashboard.widgets.map((widget) => {
    const content = contents.get(widget.id);
    return content === undefined || !hasText(widget) ? widget : { ...widget, content };
  });
  return { ...dashboard, widgets };
}
