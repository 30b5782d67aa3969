import { isObject } from "../../../shared/core/json.ts";
import type { ChangedFields, WidgetRecord } from "../../host/hostPage.ts";
import { buildDefinitions } from "./createInitialGridState.ts";
import { type DrillOrderChange, UNCHANGED } from "./drillOrder.ts";
import type { GridData, GridStateValue } from "./GridStateValue.ts";
import {
  readCheckedCount,
  readGridData,
  readGridRecord,
  readGridView,
  readWidgetData,
  VIEW_PROPERTIES,
} from "./readGridState.ts";
import type { GridRecord, HeaderMap, PageData, ServerMenuItem, SortInfo } from "./swapGrid.ts";

export type GridAction =
  | {
      readonly type: "RECORDS_CHANGED";
      readonly data: WidgetRecord;
      /** What an answer has changed. */
      readonly updatedProps: ChangedFields;
      readonly selectedBysData?: DrillOrderChange;
    }
  | {
      readonly type: "UPDATE_GRID_TOTALS";
      readonly data: {
        readonly rowTotals: readonly GridRecord[] | undefined;
        readonly numCheckedMembers: number | undefined;
      };
    }
  | { readonly type: "UPDATE_PAGING_DATA"; readonly data: PageData }
  | { readonly type: "FORCE_RECORDS_UPDATE"; readonly data: readonly GridRecord[] }
  | { readonly type: "UPDATE_SORT_INFO"; readonly data: SortInfo };

export function gridReducer(state: GridStateValue, action: GridAction): GridStateValue {
  const change = (fields: Partial<GridData>) => ({
    ...state,
    gridData: { ...state.gridData, ...fields },
  });
  switch (action.type) {
    case "RECORDS_CHANGED":
      return followRecord(state, action.data, action.updatedProps, action.selectedBysData);
    case "UPDATE_GRID_TOTALS": {
      const { rowTotals = copyRows(state.gridData.rowTotals), numCheckedMembers } = action.data;
      return change({ rowTotals, ...(numCheckedMembers !== undefined && { numCheckedMembers }) });
    }
    case "UPDATE_PAGING_DATA":
      return change({ pageData: action.data });
    case "FORCE_RECORDS_UPDATE":
      return change({ records: action.data });
    case "UPDATE_SORT_INFO":
      return change({ sortInfo: action.data });
  }
}

/** Fields of the widget's `properties` that decide what is on show. */
export function changesView({ properties }: ChangedFields): boolean {
  if (!properties) return false;
  const names = [...VIEW_PROPERTIES, "infiniteGridScrolling"];
  return properties === true || names.some((name) => properties[name]);
}

function followRecord(
  before: GridStateValue,
  record: WidgetRecord,
  changed: ChangedFields,
  drillOrder = UNCHANGED,
): GridStateValue {
  const inGrid = (...fields: string[]) => {
    const { swapGrid } = changed;
    return swapGrid === true || fields.some((field) => swapGrid?.[field]);
  };
  const hasOtherView = changesView(changed);
  let { gridData, gridRecord } = before;
  if (changed.swapGrid) {
    gridRecord = readGridRecord(record);
    const { columnDefs, initialPage } = gridData;
    const read = readGridData(record);
    const page = inGrid("records") ? read.pageData?.currentPage : initialPage;
    gridData = { ...read, columnDefs, initialPage: page };
  }
  const areTotalsStale =
    hasOtherView && changesField(changed, "hideGridCheckedTotals") && !inGrid("rowTotals");
  if (areTotalsStale) gridData = { ...gridData, rowTotals: copyRows(gridData.rowTotals) };
  const state: GridStateValue = {
    ...before,
    gridRecord,
    gridData: { ...gridData, numCheckedMembers: readCheckedCount(record) },
    gridView: readGridView(record),
    widgetData: readWidgetData(record, drillOrder),
  };
  // The headers of rows are written into the rows, which have just been read anew.
  const hasBareRows = state.gridView.renderHeaders && Boolean(changed.swapGrid);
  const rows = inGrid("rows", "records", "sortInfo") || hasOtherView || hasBareRows;
  const built = buildDefinitions(state, record, {
    rows,
    rowColumns: rows || inGrid("rowTotals"),
    columns: inGrid("columns", "sortInfo") || hasOtherView,
  });
  // The headers were read anew, with the ticks of their first answer.
  return changed.swapGrid ? markOnGraph(built) : built;
}

function changesField({ properties }: ChangedFields, name: string): boolean {
  return properties === true || Boolean(properties?.[name]);
}

/** So that they are drawn again. */
function copyRows(rows: readonly GridRecord[] | undefined): readonly GridRecord[] | undefined {
  return rows?.map((row) => ({ ...row }));
}

/** Ticks in the menus of the columns which of them stand on the chart. */
function markOnGraph(state: GridStateValue): GridStateValue {
  const { gridData, gridView } = state;
  const indicators = gridData.graphIndicators;
  if (!isObject(indicators)) return state;
  const side = gridView.renderHeaders ? "rows" : "columns";
  const headers = Object.entries(gridData[side]?.headerMap ?? {}).map(([id, header]) => {
    const { dataIndex = "", menuItems } = header;
    if (!(dataIndex in indicators) || !menuItems) return [id, header] as const;
    const checked = Boolean(indicators[dataIndex]);
    const mark = (item: ServerMenuItem) =>
      item.name === "showGraph" ? { ...item, checked } : item;
    return [id, { ...header, menuItems: menuItems.map(mark) }] as const;
  });
  const headerMap: HeaderMap = Object.fromEntries(headers);
  return { ...state, gridData: { ...gridData, [side]: { ...gridData[side], headerMap } } };
}
