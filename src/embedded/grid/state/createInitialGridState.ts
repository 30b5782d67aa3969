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
  const { gridView } = state;
  let { gridData, rowColumnDefs, dataColumnDefs } = state;
  const common = { gridView, isUnsortable: typeOf(record) === "crosstab" };
  if (wanted.rows) {
    rowColumnDefs = [];
    if (gridView.renderHeaders) {
      // Where members are columns, the switches for their sums are not those for sums of rows.
      const ofRows = isSwapped(record) ? { ...gridView, renderHeaders: false } : gridView;
      const rowDefs = buildGridColumnDefs(gridData.rows, { ...common, gridView: ofRows });
      const depth = headerTreeDepth(rowDefs);
      const grouping = record.getPath("properties.columnsGroupedBySansDefault");
      const spread = spreadRowHeaders(gridData, rowDefs, depth);
      gridData = { ...gridData, records: spread.records, rowTotals: spread.rowTotals };
      rowColumnDefs = buildRowHeaderColumnDefs(depth, gridData, grouping, spread.widths);
    }
  }
  if (wanted.columns) {
    const hasChildRows = !gridView.renderHeaders && gridData.records[0]?.leaf === false;
    const defs = buildGridColumnDefs(gridData.columns, { ...common, hasChildRows });
    dataColumnDefs = putDatesLast(defs);
  }
  const columnDefs = [...rowColumnDefs, ...dataColumnDefs];
  return {
    ...state,
    rowColumnDefs,
    dataColumnDefs,
    gridData: { ...gridData, columnDefs },
  };
}
