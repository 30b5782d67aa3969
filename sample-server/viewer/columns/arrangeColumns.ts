import type { DashboardContent } from "../../dashboards/DashboardContent.ts";
import type { ColumnGroup, Columns } from "../../widgets/grids/columns.ts";
import { isDataWidget } from "../../widgets/WidgetAnswer.ts";
import type { WidgetView } from "../../widgets/WidgetView.ts";
import type { WidgetChanges } from "../dashboard/changes.ts";
import { addColumns } from "./addedColumns.ts";
import { indexOfDates, nameDates } from "./dateTexts.ts";
import { writeHeader } from "./headerTexts.ts";
import { listColumnItems, listDateItems, listDeltas } from "./menuItems.ts";
import { moveColumns, removeColumns } from "./moveColumns.ts";
import { orderPeriods } from "./orderPeriods.ts";
import { addSparklines } from "./sparklines.ts";
import { overrideDates } from "./timeFrames.ts";

/** Applies the users' column settings to all grids of the dashboard. */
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

function arrangeColumns(columns: Columns, view: WidgetView, changes: WidgetChanges): Columns {
  // Exception widgets count members. No other columns can be calculated from these counts.
  if (columns.listRows) return columns;
  const { columns: settings = {} } = changes;
  const ordered = { ...columns, groups: orderPeriods(columns, view, changes) };
  const dated = overrideDates(ordered, view, settings);
  const added = addSparklines(addColumns(dated, view, settings), view, settings);
  const groups = moveColumns(removeColumns(added.groups, settings), settings);
  return {
    periods: added.periods,
    groups: groups.map((group) => arrangeGroup(group, groups, view, changes)),
  };
}

function arrangeGroup(
  group: ColumnGroup,
  all: readonly ColumnGroup[],
  view: WidgetView,
  changes: WidgetChanges,
): ColumnGroup {
  const { columns: settings = {}, properties = {} } = changes;
  const index = indexOfDates(group);
  const dates = index !== undefined && {
    dateSetupIndex: index,
    dateSetupId: view.setups[index]?.id,
  };
  const text = nameDates(group, view, properties);
  const sums = group.id.startsWith("total") && { headerSubType: "secondaryTotalData" };
  return {
    ...group,
    ...(text !== undefined && {
      text: dates ? writeHeader(view, dates.dateSetupIndex, text, settings.headers) : text,
      header: { ...group.header, ...dates, ...sums, menuItems: listDateItems(group, view) },
    }),
    columns: group.columns.map((column) => ({
      ...column,
      decimals: settings.precisions?.[column.dataIndex] ?? column.decimals,
      header: {
        headerSubType: "none",
        ...dates,
        ...sums,
        ...column.header,
        isExpanded: view.widget.grid?.expanded?.includes(column.dataIndex),
        deltaIds: listDeltas(column, all),
        menuItems: listColumnItems(column, group, view, settings),
      },
    })),
  };
}
