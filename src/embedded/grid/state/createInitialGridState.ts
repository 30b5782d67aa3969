import type { HostRecord } from "../../host/HostApi.ts";
import type { WidgetRecord } from "../../host/hostPage.ts";
import type { Needed } from "../columns/addHeaders.ts";
import { buildGridColumnDefs, putDatesLast } from "../columns/buildGridColumnDefs.ts";
import {
  buildRowHeaderColumnDefs,
  headerTreeDepth,
  spreadRowHeaders,
} from "../columns/rowHeaders.ts";
import { UNCHANGED } from "./drillOrder.ts";
import type { GridStateValue } from "./GridStateValue.ts";
import {
  isSwapped,
  readGridData,
  readGridRecord,
  readGridView,
  readWidgetData,
  typeOf,
} from "./readGridState.ts";

const NOTHING: Needed = { headers: {}, widths: {} };

export function createInitialGridState(record: WidgetRecord, needed = NOTHING): GridStateValue {
  const state = {
    gridRecord: readGridRecord(record),
    gridView: readGridView(record),
    gridData: readGridData(record, needed),
    widgetData: readWidgetData(record, UNCHANGED),
    needed,
    rowColumnDefs: [],
    dataColumnDefs: [],
  };
  return buildDefinitions(state, record, { rows: true, columns: true });
}

interface Wanted {
  readonly rows: boolean;
  readonly columns: boolean;
}

/** Builds anew those definitions of columns for which something has changed. */
export function buildDefinitions(
  state: GridStateValue,
  record: HostRecord,
  wanted: Wanted,
): GridStateValue {
  if (!wanted.rows && !wanted.columns) return state;
  const { gridData, rowColumnDefs } = wanted.rows ? buildRowHeaders(state, record) : state;
  const dataColumnDefs = wanted.columns ? buildColumns(state, record) : state.dataColumnDefs;
  const columnDefs = [...rowColumnDefs, ...dataColumnDefs];
  return { ...state, rowColumnDefs, dataColumnDefs, gridData: { ...gridData, columnDefs } };
}

/** The columns of headers that stand before the rows. What these say is written into the rows. */
function buildRowHeaders(
  { gridData, gridView }: GridStateValue,
  record: HostRecord,
): Pick<GridStateValue, "gridData" | "rowColumnDefs"> {
  if (!gridView.renderHeaders) return { gridData, rowColumnDefs: [] };
  const ofRows = gridView.displayAnyGridSummaryRow
    ? { ...gridView, hideGridAverages: false, hideGridTotals: false }
    : // Where members are columns, the switches for their sums are not those for sums of rows.
      { ...gridView, renderHeaders: !isSwapped(record) };
  const rowDefs = buildGridColumnDefs(gridData.rows, { gridView: ofRows, isUnsortable: true });
  const depth = headerTreeDepth(rowDefs);
  const grouping = record.getPath("properties.columnsGroupedBySansDefault");
  const { widths, ...rows } = spreadRowHeaders(gridData, rowDefs, depth);
  return {
    gridData: { ...gridData, ...rows },
    rowColumnDefs: buildRowHeaderColumnDefs(depth, gridData, grouping, widths),
  };
}

function buildColumns({ gridData, gridView }: GridStateValue, record: HostRecord) {
  const hasChildRows = !gridView.renderHeaders && gridData.records[0]?.leaf === false;
  const isUnsortable = typeOf(record) === "crosstab";
  const surroundings = { gridView, hasChildRows, isUnsortable };
  return putDatesLast(buildGridColumnDefs(gridData.columns, surroundings));
}
