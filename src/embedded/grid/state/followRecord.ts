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
  return buildDefinitions(state, record, {
    rows: isReadAnew && hasRowHeaders,
    columns: hasOtherView || inGrid("columns"),
  });
}
