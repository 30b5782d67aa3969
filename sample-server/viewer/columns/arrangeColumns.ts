import type { DashboardContent } from "../../dashboards/definition.ts";
import { isDataWidget } from "../../widgets/answer.ts";
import type { Column, ColumnGroup, Columns } from "../../widgets/grids/columns.ts";
import type { WidgetView } from "../../widgets/view.ts";
import type { WidgetChanges } from "../OpenDashboard.ts";
import { nameDates } from "./dateTexts.ts";
import { orderPeriods } from "./orderPeriods.ts";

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

function arrangeColumns(given: Columns, view: WidgetView, changes: WidgetChanges): Columns {
  const { columns: settings = {}, properties = {} } = changes;
  const arrange = (column: Column): Column => ({
    ...column,
    decimals: settings.precisions?.[column.dataIndex] ?? column.decimals,
    header: { ...column.header, menuItems: listMenuItems() },
  });
  return {
    periods: given.periods,
    groups: orderPeriods(given, view, changes).map(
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
  return ["customSort", "precision"].map((name) => ({ name, editor: true, viewer: true }));
}
