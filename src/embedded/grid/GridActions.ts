import { toObject, withoutNulls } from "../../shared/core/json.ts";
import { changeGrid } from "./changeGrid.ts";
import type { ColumnDef } from "./columns/ColumnDef.ts";
import type { ColumnMove } from "./columns/GridColumns.ts";
import type { GridWidget } from "./GridWidget.ts";
import { CellClicks } from "./members/CellClicks.ts";
import { CheckedMembers } from "./members/CheckedMembers.ts";
import { drillIntoMember } from "./members/drillIntoMember.ts";
import { selectMember } from "./members/selectMember.ts";
import { spawnWidgetForCell } from "./members/spawnWidgetForCell.ts";
import type { GridLine } from "./rows/GridLine.ts";

/** A cell of the grid. Rows of totals have lines of their own, which are not in `GridWidget.rows`. */
export interface GridCell {
  readonly line: GridLine;
  readonly def: ColumnDef;
  readonly isTotal: boolean;
}

/** What the user can do in a grid. `GridWidget` itself has the methods for sorting and expanding rows. */
export interface GridActions {
  readonly openColumnMenu: (def: ColumnDef, button: Element) => void;
  readonly openCellMenu: (cell: GridCell, button: Element) => void;
  readonly handleCellClick: (cell: GridCell, event: MouseEvent) => void;
  readonly handleCellDoubleClick: (cell: GridCell, event: MouseEvent) => void;
  /** With `isRange`, changes all rows from the selected one to this one. */
  readonly setRowChecked: (line: GridLine, isChecked: boolean, isRange: boolean) => void;
  /**
   * Shows the figure in the cell at once, and sends it to the server. `sid` is the handle of the dashboard in
   * which the user entered the figure.
   */
  readonly saveFigure: (cell: GridCell, value: number, sid?: string) => void;
  readonly saveColumnMove: (move: ColumnMove) => void;
  /** Clicks wait for a moment, because they could become double clicks. This cancels such a click. */
  readonly cancelPendingClick: () => void;
}

export function makeGridActions(grid: GridWidget): GridActions {
  const checkedMembers = new CheckedMembers(grid);
  const clicks = new CellClicks(
    (place, { shiftKey }) => {
      if (shiftKey && !place.isTotal) checkedMembers.checkRange(place.line);
      else void selectMember(grid, place);
    },
    (place, event) => handleDoubleClick(grid, place, event),
  );
  return {
    openColumnMenu: (def, button) => grid.menu.openForColumn(def, button),
    openCellMenu: (cell, button) => grid.menu.openForCell(cell, button),
    handleCellClick: clicks.handleClick,
    handleCellDoubleClick: clicks.handleDoubleClick,
    cancelPendingClick: () => clicks.cancelPendingClick(),
    setRowChecked: checkedMembers.check,
    saveFigure: (...edited) => void grid.sentFigures.save(...edited),
    saveColumnMove: (move) => void saveColumnMove(grid, move),
  };
}

/**
 * Drills into the member, or adds a widget with details about the cell. A setting of the widget decides
 * which.
 */
function handleDoubleClick(grid: GridWidget, cell: GridCell, event: MouseEvent): void {
  const actions = toObject(grid.host.widgetRecord.getPath("context.gridActions"));
  const { cell: cellAction, selection: selectionAction } = withoutNulls(actions);
  const action = cellAction === "none" || cellAction === undefined ? selectionAction : cellAction;
  if (action === "drill") drillIntoMember(grid, cell, event);
  else if (action === "spawn") spawnWidgetForCell(grid, cell, event);
}

async function saveColumnMove(grid: GridWidget, { moved, neighbour }: ColumnMove): Promise<void> {
  const { colId: oldIndex, groupType } = moved;
  const fields = { oldIndex, newIndex: neighbour.colId, groupType };
  await changeGrid(grid, fields, { action: "movecolumns" });
  // The server may have refused the move, so show the server's order of columns again.
  grid.columns.returnToServerOrder();
}
