import type { WidgetRecord } from "../../host/hostPage.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import type { GridState } from "../state/GridState.ts";
import { hasMembersAsColumns } from "../state/readGridState.ts";
import type { ServerRow } from "../state/serverGrid.ts";

/**
 * A row of totals. `showSubtotalIcon` adds an icon that shows the hidden totals of the checked members again.
 */
export interface TotalsRow extends ServerRow {
  readonly showSubtotalIcon?: boolean;
}

type Source = Pick<GridState, "gridData" | "viewFlags">;

/**
 * Returns the visible rows of totals. While the totals of the checked members are loading, "Loading" replaces
 * them.
 */
export function listTotals(
  { gridData, viewFlags }: Source,
  record: WidgetRecord,
  areCheckedTotalsLoading: boolean,
): readonly TotalsRow[] {
  const swapped = hasMembersAsColumns(record);
  const { hideGridCheckedTotals: hidesChecked } = viewFlags;
  const hidesAverages = swapped ? viewFlags.hideGridSecondaryAverages : viewFlags.hideGridAverages;
  const hidesTotals = swapped ? viewFlags.hideGridSecondaryTotals : viewFlags.hideGridTotals;
  const isHidden = ({ rowId = "" }: ServerRow) =>
    (hidesChecked && rowId.includes("selected")) ||
    (hidesAverages && rowId.includes("average")) ||
    (hidesTotals && rowId.includes("total"));
  const allTotals = gridData.rowTotals ?? [];
  const all = areCheckedTotalsLoading ? replaceCheckedTotals(allTotals) : allTotals;
  const shown = viewFlags.displayAnyGridSummaryRow ? all : all.filter((row) => !isHidden(row));
  if (record.getPath("properties.hideGridCheckedTotalsOption") === true) return shown;
  const showSubtotalIcon = hidesChecked && gridData.numCheckedMembers > 0;
  return shown.map((row, index) =>
    index === shown.length - 1 ? { ...row, showSubtotalIcon } : row,
  );
}

/**
 * Shows "Loading" instead of the totals of the checked members. If there is no row for these totals yet,
 * because the user has just checked the first member, adds one.
 */
function replaceCheckedTotals(rows: readonly ServerRow[]): readonly ServerRow[] {
  const member = getResourceText("LOADING");
  const isOfChecked = ({ rowId = "" }: ServerRow) => rowId.includes("selected");
  if (!rows.some(isOfChecked)) return [{ rowId: "selected", member }, ...rows];
  return rows.map((row) => (isOfChecked(row) ? { rowId: row.rowId ?? "", member } : row));
}
