import { firePageEvent } from "../../host/events.ts";
import { spawnWidget, toDashboardPosition } from "../../host/widgets.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { isMemberColumn } from "../columns/ColumnDef.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import { widgetTypeOf } from "../state/readGridState.ts";
import { type CellMember, findCellMember, memberSideOf } from "./cellMember.ts";

type Describe = (grid: GridWidget, cell: GridCell) => object | undefined;

/**
 * A double click on a cell can add a widget to the dashboard. For each type of the clicked widget, this
 * returns the settings of the new one.
 */
const NEW_WIDGET_SETTINGS: Readonly<Record<string, Describe>> = {
  dimensionexception(grid, cell) {
    const member = findCellMember(grid, cell, memberSideOf(grid));
    return {
      sourceWidgetId: grid.host.widgetId,
      keyId: grid.host.widgetRecord.getPath("context.keyList.keyId"),
      keyMemberHostCodes: member.encodedHostcode ?? "useServerHostCodes",
      keyMemberName: member.memberDescription,
    };
  },
  scattergram(grid, cell) {
    const { xMin, xMax, yMin, yMax } = findCellMember(grid, cell, "row");
    return {
      newWidgetType: "comparative",
      isScatterSelectAction: true,
      shouldWidgetOpenInGridMode: true,
      xMin,
      xMax,
      yMin,
      yMax,
    };
  },
  trend: (grid, cell) => ({ startdate: nameDate(dateMemberOf(grid, cell)) }),
};

/** Adds a widget with details about the clicked cell to the dashboard. */
export function spawnWidgetForCell(
  grid: GridWidget,
  cell: GridCell,
  { pageX, pageY }: MouseEvent,
): void {
  // A total belongs to no member, so there are no details.
  if (cell.isTotal) return;
  const { widgetId, widgetRecord } = grid.host;
  const tabWidgetId = widgetRecord.get("tabWidgetId");
  const type = widgetTypeOf(widgetRecord);
  if (type === "exceptiontimeseries") {
    const location = toDashboardPosition([pageX, pageY], tabWidgetId);
    spawnExceptionWidget(grid, cell, location);
    return;
  }
  const about = NEW_WIDGET_SETTINGS[type]?.(grid, cell);
  if (about) spawnWidget(widgetId, [pageX, pageY], tabWidgetId, about);
}

/**
 * Adds a widget with the members that have an exception at a certain date. The clicked cell contains their
 * number.
 */
function spawnExceptionWidget(
  grid: GridWidget,
  cell: GridCell,
  location: { readonly x: number; readonly y: number } | undefined,
): void {
  const { widgetId, widgetRecord } = grid.host;
  const { colId } = cell.def;
  const isOfAll = grid.columns.findGroupOf(colId)?.colId.toLowerCase().includes("cumulative");
  if (widgetRecord.getPath("context.keyList.isListOn") || isOfAll) return;
  const member = dateMemberOf(grid, cell);
  firePageEvent("updateDashboardContext", {
    updateParams: {
      action: "updateDashboardContext",
      newWidgetType: "dimensionException",
      sourceWidgetId: widgetId,
      x: location?.x,
      y: location?.y,
      startdate: nameDate(member),
      ...(!isMemberColumn(colId) && {
        shouldWidgetOpenInGridMode: true,
        exceptionColumnType: member.seriesId,
      }),
    },
  });
}

function dateMemberOf(grid: GridWidget, cell: GridCell): CellMember {
  const grouping = grid.host.widgetRecord.getPath("properties.rowsGroupedBySansDefault");
  return findCellMember(grid, cell, grouping === "dateTime" ? "row" : "column");
}

function nameDate({ dates = [], memberName }: CellMember): string | undefined {
  const [first = memberName, second] = dates;
  return second === undefined ? first : `${first} ${getResourceText("IDS_DL_VERSUS")} ${second}`;
}
