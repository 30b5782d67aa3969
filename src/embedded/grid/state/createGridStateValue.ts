import type { HostRecord } from "../../host/HostApi.ts";
import type { WidgetRecord } from "../../host/hostPage.ts";
import type { NeededColumns } from "../columns/addHeaders.ts";
import { buildGridColumnDefs, moveDatesToEnd } from "../columns/buildGridColumnDefs.ts";
import {
  buildRowHeaderColumnDefs,
  headerTreeDepth,
  writeRowHeaders,
} from "../columns/rowHeaders.ts";
import { UNCHANGED_DRILL_ORDER } from "./drillOrder.ts";
import type { GridData, GridStateValue, GridViewFlags } from "./GridStateValue.ts";
import {
  hasMembersAsColumns,
  readGridData,
  readGridRecord,
  readGridView,
  readWidgetData,
  widgetTypeOf,
} from "./readGridState.ts";

const NO_COLUMNS: NeededColumns = { headers: {}, widths: {} };

export function createGridStateValue(
  record: WidgetRecord,
  neededColumns = NO_COLUMNS,
  drillOrder = UNCHANGED_DRILL_ORDER,
): GridStateValue {
  const gridView = readGridView(record);
  const gridData = readGridData(record, neededColumns);
  const { rowColumnDefs, ...rows } = buildRowHeaders(gridData, gridView, record);
  const dataColumnDefs = buildColumns(gridData, gridView, record);
  return {
    gridRecord: readGridRecord(record),
    gridView,
    gridData: { ...gridData, ...rows, columnDefs: [...rowColumnDefs, ...dataColumnDefs] },
    widgetData: readWidgetData(record, drillOrder),
    neededColumns,
    rowColumnDefs,
    dataColumnDefs,
  };
}

/** Returns the columns for row headers, and the rows with the texts of these headers. */
function buildRowHeaders(
  gridData: GridData,
  gridView: GridViewFlags,
  record: HostRecord,
): Pick<GridData, "records" | "rowTotals"> & Pick<GridStateValue, "rowColumnDefs"> {
  const { records, rowTotals } = gridData;
  if (!gridView.renderHeaders) return { records, rowTotals, rowColumnDefs: [] };
  const rowView = gridView.displayAnyGridSummaryRow
    ? { ...gridView, hideGridAverages: false, hideGridTotals: false }
    : // If members are columns, the totals in rows have the same flags as in grids without row headers.
      { ...gridView, renderHeaders: !hasMembersAsColumns(record) };
  const rowDefs = buildGridColumnDefs(gridData.rows, { gridView: rowView, isUnsortable: true });
  const depth = headerTreeDepth(rowDefs);
  const grouping = record.getPath("properties.columnsGroupedBySansDefault");
  const { widths, ...rows } = writeRowHeaders(gridData, rowDefs, depth);
  return { ...rows, rowColumnDefs: buildRowHeaderColumnDefs(depth, gridData, grouping, widths) };
}

function buildColumns(gridData: GridData, gridView: GridViewFlags, record: HostRecord) {
  const hasChildRows = !gridView.renderHeaders && gridData.records[0]?.leaf === false;
  const isUnsortable = widgetTypeOf(record) === "crosstab";
  const surroundings = { gridView, hasChildRows, isUnsortable };
  return moveDatesToEnd(buildGridColumnDefs(gridData.columns, surroundings));
}
