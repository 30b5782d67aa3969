import type { ChangedFields, WidgetRecord } from "../../host/hostPage.ts";
import { createGridStateValue } from "./createGridStateValue.ts";
import type { GridStateValue } from "./GridStateValue.ts";
import { VIEW_PROPERTIES } from "./readGridState.ts";

/**
 * Whether an answer has changed settings that show or hide parts of the grid, such as totals or the toolbar.
 */
export function haveViewFlagsChanged({ properties }: ChangedFields): boolean {
  if (!properties) return false;
  const names = [...VIEW_PROPERTIES, "infiniteGridScrolling"];
  return properties === true || names.some((name) => properties[name]);
}

/**
 * Returns the state after an answer. `changed` lists the fields that the answer has changed. Unchanged parts
 * of the state stay the same objects.
 */
export function nextGridState(
  before: GridStateValue,
  record: WidgetRecord,
  changed: ChangedFields,
): GridStateValue {
  const now = createGridStateValue(record, before.neededColumns);
  const { swapGrid } = changed;
  const hasOtherView = haveViewFlagsChanged(changed);
  const hasRowHeaders = now.viewFlags.renderHeaders || before.viewFlags.renderHeaders;
  // Each row contains the text of its header. So if the headers may have changed, the rows must be read
  // again.
  const mustReadRows = Boolean(swapGrid) || (hasOtherView && hasRowHeaders);
  const hasOtherColumns = hasOtherView || swapGrid === true || Boolean(swapGrid?.columns);
  const { gridRecord, gridData } = mustReadRows ? now : before;
  const { rowColumnDefs } = mustReadRows && hasRowHeaders ? now : before;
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
