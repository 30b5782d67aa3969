import { isEditable } from "../columns/ColumnDef.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import { findHeader } from "../state/findHeader.ts";
import type { ServerRow } from "../state/serverGrid.ts";

/**
 * Whether the user can enter a figure in this cell. This depends on its column or, if the measures are rows,
 * on its row.
 */
export function canEditCell(grid: GridWidget, { line: { row }, def }: GridCell): boolean {
  if (!row || def.kind === "rowHeader") return false;
  if (isEditable(def)) return true;
  return def.header.headerSubType !== "totalData" && isEditableRow(grid, row);
}

export function hasEditableCells(grid: GridWidget): boolean {
  const { columns, rows } = grid;
  if (columns.shownColumns.some(({ def }) => isEditable(def))) return true;
  return rows.lines.some(({ row }) => row && isEditableRow(grid, row));
}

function isEditableRow({ state }: GridWidget, row: ServerRow): boolean {
  const header = findHeader(String(row["member-field"]), state.gridData.rows);
  return header !== undefined && isEditable({ header });
}
