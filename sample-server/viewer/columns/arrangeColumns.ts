import type { DashboardContent } from "../../dashboards/definition.ts";
import { isDataWidget } from "../../widgets/answer.ts";
import type { Column, ColumnGroup, Columns } from "../../widgets/grids/columns.ts";
import type { WidgetView } from "../../widgets/view.ts";
import type { WidgetChanges } from "../OpenDashboard.ts";
import { nameDates } from "./dateTexts.ts";

/** The widgets of a dashboard, whose grids have the columns that their users have made of them. */
export function arrangeGrids(
  content: DashboardContent,
  changesOf: (widgetId: number) => WidgetChanges,
): DashboardContent {
  const widgets = content.widgets.map((widget) => {
    if (!isDataWidget(widget)) return widget;
    const changes = changesOf(widget.id);
    const arrange = (columns: Columns, view: WidgetView) => arrangeColumns(columns, view, changes);
    return { ...widget, grid: { ...widget.grid, arrange } };
  });
  return { ...content, widgets };
}

function arrangeColumns(
  { periods, groups }: Columns,
  view: WidgetView,
  { columns: settings = {}, properties = {} }: WidgetChanges,
): Columns {
  const arrange = (column: Column): Column => ({
    ...column,
    decimals: settings.precisions?.[column.dataIndex] ?? column.decimals,
    header: { ...column.header, menuItems: listMenuItems() },
  });
  return {
    periods,
    groups: groups.map(
      (group): ColumnGroup => ({
        ...group,
        ...nameDates(group, view, properties),
        columns: group.columns.map(arrange),
      }),
    ),
  };
}

/** What the header of a column offers, to whoever edits the dashboard or only looks at it. */
function listMenuItems() {
  return ["precision"].map((name) => ({ name, editor: true, viewer: true }));
}
