import type { DashboardContent } from "./definition.ts";
import type { OpenedDashboard } from "./open.ts";

/** What a client names when it wants a new dashboard. */
const NEW_DASHBOARD = "00000000-0000-0000-0000-000000000000";

/**
 * A dashboard for exploring that nobody has saved: with one widget of another dashboard, with all of
 * them, or new with a first widget to start from.
 */
export function spawnDashboard(source?: OpenedDashboard, widgetId?: number): OpenedDashboard {
  const content = source?.makeContent() ?? NEW_CONTENT;
  const widget = content.widgets.find(({ id }) => id === widgetId);
  const alone = widget && { layout: "l1" as const, slots: [[widget.id]], widgets: [widget] };
  return {
    id: source?.id ?? NEW_DASHBOARD,
    path: source?.path ?? "",
    makeContent: () => ({ ...content, ...alone, isExploring: true }),
  };
}

const NEW_CONTENT: DashboardContent = {
  layout: "l1",
  slots: [[1]],
  filters: ["region", "store", "department"],
  widgets: [
    {
      id: 1,
      type: "comparative",
      title: "Sales",
      measures: ["sales"],
      by: ["region", "store", "department", "category", "product"],
    },
  ],
};
