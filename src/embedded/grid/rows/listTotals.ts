import type { WidgetRecord } from "../../host/hostPage.ts";
import type { GridState } from "../state/GridState.ts";
import { isSwapped } from "../state/readGridState.ts";
import type { GridRecord } from "../state/swapGrid.ts";

/** A row of totals. The last one may offer to show those of the checked members again. */
export interface TotalsRow extends GridRecord {
  readonly showSubtotalIcon?: boolean;
}

type Source = Pick<GridState, "gridData" | "gridView">;

/** Those totals that are not switched off. `pendingText` stands in for a sum that is being made. */
export function listTotals(
  { gridData, gridView }: Source,
  record: WidgetRecord,
  pendingText?: string,
): readonly TotalsRow[] {
  const swapped = isSwapped(record);
  const { hideGridCheckedTotals: hidesChecked } = gridView;
  const hidesAverages = swapped ? gridView.hideGridSecondaryAverages : gridView.hideGridAverages;
  const hidesTotals = swapped ? gridView.hideGridSecondaryTotals : gridView.hideGridTotals;
  const isShown = ({ rowId = "" }: GridRecord) =>
    gridView.displayAnyGridSummaryRow ||
    !(
      (hidesChecked && rowId.includes("selected")) ||
      (hidesAverages && rowId.includes("average")) ||
      (hidesTotals && rowId.includes("total"))
    );
  const shown = (gridData.rowTotals ?? []).filter(isShown).map((row) => {
    if (pendingText === undefined || !row.rowId?.includes("selected")) return row;
    return { rowId: row.rowId, member: pendingText };
  });
  if (record.getPath("properties.hideGridCheckedTotalsOption") === true) return shown;
  const showSubtotalIcon = hidesChecked && gridData.numCheckedMembers > 0;
  return shown.map((row, index) =>
    index === shown.length - 1 ? { ...row, showSubtotalIcon } : row,
  );
}
