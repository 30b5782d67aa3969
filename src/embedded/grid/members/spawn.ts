import { firePageEvent } from "../../host/events.ts";
import { findSpawnPlace, spawnWidget } from "../../host/widgets.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { isMemberColumn } from "../columns/ColumnDef.ts";
import type { GridCell } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { widgetTypeOf } from "../state/readGridState.ts";
import { type CellMember, memberOf, memberSideOf } from "./cellMember.ts";

type Describe = (grid: GridWidget, place: GridCell) => object | undefined;

/**
 * For each type of widget, returns the settings of the widget that a double click on a cell adds to the
 * dashboard.
 */
const SPAWNED: Readonly<Record<string, Describe>> = {
  dimensionexception(grid, place) {
    const member = memberOf(grid, place, memberSideOf(grid));
    return {
      sourceWidgetId: grid.host.widgetId,
      keyId: grid.host.widgetRecord.getPath("context.keyList.keyId"),
      keyMemberHostCodes: member.encodedHostcode ?? "useServerHostCodes",
      keyMemberName: member.memberDescription,
    };
  },
  scattergram(grid, place) {
    const { xMin, xMax, yMin, yMax } = memberOf(grid, place, "row");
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
  trend: (grid, place) => ({ startdate: nameDate(dateMemberOf(grid, place)) }),
};

/** Adds a widget with details about the clicked cell to the dashboard. */
export function spawnWidgetForCell(
  grid: GridWidget,
  place: GridCell,
  { pageX, pageY }: MouseEvent,
): void {
  // Totals belong to no member.
  if (place.isTotal) return;
  const { widgetId, widgetRecord } = grid.host;
  const tabWidgetId = widgetRecord.get("tabWidgetId");
  const type = widgetTypeOf(widgetRecord);
  if (type === "exceptiontimeseries") {
    const location = findSpawnPlace([pageX, pageY], tabWidgetId);
    spawnExceptionWidget(grid, place, location);
    return;
  }
  const about = SPAWNED[type]?.(grid, place);
  if (about) spawnWidget(widgetId, [pageX, pageY], tabWidgetId, about);
}

/**
 * The cell contains the number of members with an exception at a certain date. Adds a widget that lists these
 * members.
 */
function spawnExceptionWidget(
  grid: GridWidget,
  place: GridCell,
  location: { readonly x: number; readonly y: number } | undefined,
): void {
  const { widgetId, widgetRecord } = grid.host;
  const { colId } = place.def;
  const isOfAll = grid.columns.groupOf(colId)?.colId.toLowerCase().includes("cumulative");
  if (widgetRecord.getPath("context.keyList.isListOn") || isOfAll) return;
  const member = dateMemberOf(grid, place);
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

function dateMemberOf(grid: GridWidget, place: GridCell): CellMember {
  const grouping = grid.host.widgetRecord.getPath("properties.rowsGroupedBySansDefault");
  return memberOf(grid, place, grouping === "dateTime" ? "row" : "column");
}

function nameDate({ dates = [], memberName }: CellMember): string | undefined {
  const [first = memberName, second] = dates;
  return second === undefined ? first : `${first} ${getResourceText("IDS_DL_VERSUS")} ${second}`;
}
