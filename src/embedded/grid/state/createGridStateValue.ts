import type { HostRecord } from "../../host/HostApi.ts";
import type { WidgetRecord } from "../../host/hostPage.ts";
import type { NeededColumns } from "../columns/addHeaders.ts";
import { buildGridColumnDefs, moveDatesToEnd } from "../columns/buildGridColumnDefs.ts";
import {
  buildRowHeaderColumnDefs,
  headerTreeDepth,
  writeRowHeaders,
} from "../columns/rowHeaders.ts";
import type { GridData, GridStateValue, ViewFlags } from "./GridStateValue.ts";
import {
  hasMembersAsColumns,
  readGridData,
  readGridRecord,
  readViewFlags,
  readWidgetData,
  widgetTypeOf,
} from "./readGridState.ts";

const NO_COLUMNS: NeededColumns = { headers: {}, widths: {} };

export function createGridStateValue(
  record: WidgetRecord,
  neededColumns = NO_COLUMNS,
): GridStateValue {
  const viewFlags = readViewFlags(record);
  const gridData = readGridData(record, neededColumns);
  const { rowColumnDefs, ...rows } = buildRowHeaders(gridData, viewFlags, record);
  const dataColumnDefs = buildColumns(gridData, viewFlags, record);
  return {
    gridRecord: readGridRecord(record),
    viewFlags,
    gridData: { ...gridData, ...rows, columnDefs: [...rowColumnDefs, ...dataColumnDefs] },
    widgetData: readWidgetData(record),
    neededColumns,
    rowColumnDefs,
    dataColumnDefs,
  };
}

/** Returns the columns for row headers, and the rows with the texts of these headers. */
function buildRowHeaders(
  gridData: GridData,
  viewFlags: ViewFlags,
  record: HostRecord,
): Pick<GridData, "records" | "rowTotals"> & Pick<GridStateValue, "rowColumnDefs"> {
  const { records, rowTotals } = gridData;
  if (!viewFlags.renderHeaders) return { records, rowTotals, rowColumnDefs: [] };
  const rowView = viewFlags.displayAnyGridSummaryRow
    ? { ...viewFlags, hideGridAverages: false, hideGridTotals: false }
    : // If members are columns, the totals in rows have the same flags as in grids without row headers.
      { ...viewFlags, renderHeaders: !hasMembersAsColumns(record) };
  const rowDefs = buildGridColumnDefs(gridData.rows, { viewFlags: rowView, isUnsortable: true });
  const depth = headerTreeDepth(rowDefs);
  const grouping = record.getPath("properties.columnsGroupedBySansDefault");
  const { widths, ...rows } = writeRowHeaders(gridData, rowDefs, depth);
  return { ...rows, rowColumnDefs: buildRowHeaderColumnDefs(depth, gridData, grouping, widths) };
}

function buildColumns(gridData: GridData, viewFlags: ViewFlags, record: HostRecord) {
  const hasChildRows = !viewFlags.renderHeaders && gridData.records[0]?.leaf === false;
  const isUnsortable = widgetTypeOf(record) === "crosstab";
  const surroundings = { viewFlags, hasChildRows, isUnsortable };
  return moveDatesToEnd(buildGridColumnDefs(gridData.columns, surroundings));
}
