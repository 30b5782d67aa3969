import { toObject, withoutNulls } from "../../shared/core/json.ts";
import { changeGrid } from "./changeGrid.ts";
import type { ColumnDef } from "./columns/ColumnDef.ts";
import type { ColumnMove } from "./columns/GridColumns.ts";
import { saveWidth } from "./columns/saveWidth.ts";
import type { GridWidget } from "./GridWidget.ts";
import { CellClicks } from "./members/CellClicks.ts";
import { CheckedMembers } from "./members/CheckedMembers.ts";
import { drillFrom } from "./members/drill.ts";
import { selectMember } from "./members/selectMember.ts";
import { spawnFrom } from "./members/spawn.ts";
import type { GridLine } from "./rows/GridLine.ts";

/** A cell of the grid; of a row of totals, the line stands in no list. */
export interface GridPlace {
  readonly line: GridLine;
  readonly def: ColumnDef;
  readonly isTotal: boolean;
}

/** What users can do in a grid beyond reading, sorting and opening it. */
export interface GridActions {
  /** The menu button of a header, or of a group of columns. */
  readonly openColumnMenu: (def: ColumnDef, button: Element) => void;
  /** The menu button of a row. */
  readonly openCellMenu: (place: GridPlace, button: Element) => void;
  readonly onCellClick: (place: GridPlace, event: MouseEvent) => void;
  readonly onCellDoubleClick: (place: GridPlace, event: MouseEvent) => void;
  /** The box of a row was ticked; with Shift held, it ends a range. */
  readonly onCheck: (line: GridLine, isChecked: boolean, isRange: boolean) => void;
  /** The cell shows it until the server has settled it. `sid` names its dashboard. */
  readonly onEdited: (place: GridPlace, value: number, sid?: string) => void;
  /** An edge was dragged, and let go. */
  readonly onColumnResized: (def: ColumnDef, width: number) => void;
  readonly onColumnMoved: (move: ColumnMove) => void;
  /** The grid is not on show any more. */
  readonly end: () => void;
}

export function makeGridActions(grid: GridWidget): GridActions {
  const checked = new CheckedMembers(grid);
  const clicks = new CellClicks(
    (place, { shiftKey }) => {
      if (shiftKey && !place.isTotal) checked.checkRange(place.line);
      else void selectMember(grid, place);
    },
    (place, event) => actOn(grid, place, event),
  );
  return {
    openColumnMenu: (def, button) => grid.menu.openForColumn(def, button),
    openCellMenu: (place, button) => grid.menu.openForCell(place, button),
    onCellClick: clicks.click,
    onCellDoubleClick: clicks.doubleClick,
    end: () => clicks.drop(),
    onCheck: checked.check,
    onEdited: (...edited) => void grid.sentFigures.save(...edited),
    onColumnResized: (def, width) => saveWidth(grid, def, width),
    onColumnMoved: (move) => void saveMove(grid, move),
  };
}

/** What a double click does is set for each widget. */
function actOn(grid: GridWidget, place: GridPlace, event: MouseEvent): void {
  const actions = toObject(grid.host.widgetRecord.getPath("context.gridActions"));
  const { cell, selection } = withoutNulls(actions);
  const action = cell === "none" || cell === undefined ? selection : cell;
  if (action === "drill") drillFrom(grid, place, event);
  else if (action === "spawn") spawnFrom(grid, place, event);
}

async function saveMove(grid: GridWidget, { moved, neighbour }: ColumnMove): Promise<void> {
  const { colId: oldIndex, groupType } = moved;
  const fields = { oldIndex, newIndex: neighbour.colId, groupType };
  await changeGrid(grid, fields, { action: "movecolumns" });
  // The server may have refused it, or the page taken it back meanwhile.
  grid.columns.settleMove();
}
