import type { DashboardContent } from "../../dashboards/definition.ts";
import { isDataWidget } from "../../widgets/answer.ts";
import { idOfSetup } from "../../widgets/dates/DateSetup.ts";
import type { ColumnGroup, Columns } from "../../widgets/grids/columns.ts";
import type { WidgetView } from "../../widgets/view.ts";
import type { WidgetChanges } from "../OpenDashboard.ts";
import { indexOfDates, nameDates } from "./dateTexts.ts";
import { writeHeader } from "./headerTexts.ts";
import { orderPeriods } from "./orderPeriods.ts";
import { addSparklines, isTrend, listTrendItems } from "./sparklines.ts";
import { overrideDates } from "./timeFrames.ts";

/** Groups whose columns show how two times differ. */
const COMPARING = ["diff", "change"];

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
  const { columns: settings = {} } = changes;
  const ordered = { ...given, groups: orderPeriods(given, view, changes) };
  const { periods, groups } = addSparklines(overrideDates(ordered, view, settings), view, settings);
  return { periods, groups: groups.map((group) => arrangeGroup(group, view, changes)) };
}

function arrangeGroup(group: ColumnGroup, view: WidgetView, changes: WidgetChanges): ColumnGroup {
  const { columns: settings = {}, properties = {} } = changes;
  const index = indexOfDates(group);
  const dates = index !== undefined && { dateSetupIndex: index, dateSetupId: idOfSetup(index) };
  const text = nameDates(group, view, properties);
  // A grid that is turned over names the dates of each row.
  const isSwapped = view.widget.grid?.isSwapped === true;
  const ofDates = dates ? ["customizeHeader"] : [];
  const ofFigures = [
    ...["customSort", "precision"],
    ...(isSwapped ? ofDates : []),
    ...(COMPARING.includes(group.id) ? ["temporalOverride"] : []),
  ];
  const ofColumns = [...(isTrend(group) ? [] : ofFigures), ...listTrendItems(view)];
  return {
    ...group,
    ...(text !== undefined && {
      text: dates ? writeHeader(view, dates.dateSetupIndex, text, settings.headers) : text,
      header: { ...group.header, ...dates, menuItems: listMenuItems(ofDates) },
    }),
    columns: group.columns.map((column) => ({
      ...column,
      decimals: settings.precisions?.[column.dataIndex] ?? column.decimals,
      header: { ...dates, ...column.header, menuItems: listMenuItems(ofColumns) },
    })),
  };
}

/** What a header offers, to whoever edits the dashboard and to whoever only looks at it. */
function listMenuItems(names: readonly string[]) {
  return names.map((name) => ({ name, editor: true, viewer: true }));
}
