import { isObject } from "../../../shared/core/json.ts";
import type { ChangedFields, WidgetRecord } from "../../host/hostPage.ts";
import { buildDefinitions } from "./createInitialGridState.ts";
import { type DrillOrderChange, UNCHANGED } from "./drillOrder.ts";
import type { GridStateValue } from "./GridStateValue.ts";
import {
  readCheckedCount,
  readGridData,
  readGridRecord,
  readGridView,
  readWidgetData,
  VIEW_PROPERTIES,
} from "./readGridState.ts";
import type { HeaderMap, ServerMenuItem } from "./swapGrid.ts";

/** Fields of the widget's `properties` that decide what is on show. */
export function changesView({ properties }: ChangedFields): boolean {
  if (!properties) return false;
  const names = [...VIEW_PROPERTIES, "infiniteGridScrolling"];
  return properties === true || names.some((name) => properties[name]);
}

/** The grid after an answer, of which `changed` tells what is new. */
export function followRecord(
  before: GridStateValue,
  record: WidgetRecord,
  changed: ChangedFields,
  drillOrder: DrillOrderChange = UNCHANGED,
): GridStateValue {
  const inGrid = (...fields: string[]) => {
    const { swapGrid } = changed;
    return swapGrid === true || fields.some((field) => swapGrid?.[field]);
  };
  const hasOtherView = changesView(changed);
  const gridView = readGridView(record);
  const hasRowHeaders = gridView.renderHeaders || before.gridView.renderHeaders;
  // The headers of rows are written into the rows, where those of before would stay.
  const isReadAnew = Boolean(changed.swapGrid) || (hasOtherView && hasRowHeaders);
  let { gridData, gridRecord } = before;
  if (isReadAnew) {
    gridRecord = readGridRecord(record);
    gridData = { ...readGridData(record, before.needed), columnDefs: gridData.columnDefs };
  }
  const state: GridStateValue = {
    ...before,
    gridRecord,
    gridData: { ...gridData, numCheckedMembers: readCheckedCount(record) },
    gridView,
    widgetData: readWidgetData(record, drillOrder),
  };
  const built = buildDefinitions(state, record, {
    rows: isReadAnew && hasRowHeaders,
    columns: hasOtherView || inGrid("columns"),
  });
  // The headers were read anew, with the ticks of their first answer.
  return isReadAnew ? markOnGraph(built) : built;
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
