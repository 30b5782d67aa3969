import type { WidgetRecord } from "../../host/hostPage.ts";
import type { GridState } from "../state/GridState.ts";
import { hasMembersAsColumns } from "../state/readGridState.ts";
import type { ServerRow } from "../state/serverGrid.ts";

/** `showSubtotalIcon` adds an icon with which the user can show the hidden totals of the checked members. */
export interface TotalsRow extends ServerRow {
  readonly showSubtotalIcon?: boolean;
}

type Source = Pick<GridState, "gridData" | "gridView">;

/**
 * Returns the rows of totals that are not hidden. While the server is calculating the totals of the checked
 * members, `pendingText` replaces them.
 */
export function listTotals(
  { gridData, gridView }: Source,
  record: WidgetRecord,
  pendingText?: string,
): readonly TotalsRow[] {
  const swapped = hasMembersAsColumns(record);
  const { hideGridCheckedTotals: hidesChecked } = gridView;
  const hidesAverages = swapped ? gridView.hideGridSecondaryAverages : gridView.hideGridAverages;
  const hidesTotals = swapped ? gridView.hideGridSecondaryTotals : gridView.hideGridTotals;
  const isHidden = ({ rowId = "" }: ServerRow) =>
    (hidesChecked && rowId.includes("selected")) ||
    (hidesAverages && rowId.includes("average")) ||
    (hidesTotals && rowId.includes("total"));
  const allTotals = gridData.rowTotals ?? [];
  const all = pendingText === undefined ? allTotals : replaceCheckedTotals(allTotals, pendingText);
  const shown = gridView.displayAnyGridSummaryRow ? all : all.filter((row) => !isHidden(row));
  if (record.getPath("properties.hideGridCheckedTotalsOption") === true) return shown;
  const showSubtotalIcon = hidesChecked && gridData.numCheckedMembers > 0;
  return shown.map((row, index) =>
    index === shown.length - 1 ? { ...row, showSubtotalIcon } : row,
  );
}

/**
 * Shows this text instead of the totals of the checked members. If the user has just checked the first
 * member, there is no row for these totals yet, so one is added.
 */
function replaceCheckedTotals(rows: readonly ServerRow[], member: string): readonly ServerRow[] {
  const isOfChecked = ({ rowId = "" }: ServerRow) => rowId.includes("selected");
  if (!rows.some(isOfChecked)) return [{ rowId: "selected", member }, ...rows];
  return rows.map((row) => (isOfChecked(row) ? { rowId: row.rowId ?? "", member } : row));
}
