import { changeGrid } from "../changeGrid.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { ColumnMove } from "./GridColumns.ts";

/** Sends to the server that the user has moved a column. */
export async function saveColumnMove(
  grid: GridWidget,
  { moved, neighbour }: ColumnMove,
): Promise<void> {
  const { colId: oldIndex, groupType } = moved;
  const fields = { oldIndex, newIndex: neighbour.colId, groupType };
  await changeGrid(grid, fields, { action: "movecolumns" });
  // The server may have refused the move, so show the server's order of columns again.
  grid.columns.returnToServerOrder();
}
