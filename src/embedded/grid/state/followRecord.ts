import type { ChangedFields, WidgetRecord } from "../../host/hostPage.ts";
import { createInitialGridState } from "./createInitialGridState.ts";
import type { DrillOrderChange } from "./drillOrder.ts";
import type { GridStateValue } from "./GridStateValue.ts";
import { VIEW_PROPERTIES } from "./readGridState.ts";

/** Fields of the widget's `properties` that decide what is on show. */
export function changesView({ properties }: ChangedFields): boolean {
  if (!properties) return false;
  const names = [...VIEW_PROPERTIES, "infiniteGridScrolling"];
  return properties === true || names.some((name) => properties[name]);
}

/**
 * The grid after an answer, of which `changed` tells what is new: it is read as it would be at first, and all
 * that has not changed stays the same object.
 */
export function followRecord(
  before: GridStateValue,
  record: WidgetRecord,
  changed: ChangedFields,
  drillOrder?: DrillOrderChange,
): GridStateValue {
  const now = createInitialGridState(record, before.needed, drillOrder);
  const { swapGrid } = changed;
  const hasOtherView = changesView(changed);
  const hasRowHeaders = now.gridView.renderHeaders || before.gridView.renderHeaders;
  // The headers of rows are written into the rows, where those of before would stay.
  const isReadAnew = Boolean(swapGrid) || (hasOtherView && hasRowHeaders);
  const hasOtherColumns = hasOtherView || swapGrid === true || Boolean(swapGrid?.columns);
  const { gridRecord, gridData } = isReadAnew ? now : before;
  const { rowColumnDefs } = isReadAnew && hasRowHeaders ? now : before;
  const { dataColumnDefs } = hasOtherColumns ? now : before;
  const isSame = rowColumnDefs === before.rowColumnDefs && dataColumnDefs === before.dataColumnDefs;
  const columnDefs = isSame ? before.gridData.columnDefs : [...rowColumnDefs, ...dataColumnDefs];
  const { numCheckedMembers } = now.gridData;
  return {
    ...now,
    gridRecord,
    gridData: { ...gridData, columnDefs, numCheckedMembers },
    rowColumnDefs,
    dataColumnDefs,
  };
}
