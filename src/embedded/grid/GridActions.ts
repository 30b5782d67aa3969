import type { ColumnDef } from "./columns/ColumnDef.ts";
import type { ColumnMove } from "./columns/GridColumns.ts";
import type { GridWidget } from "./GridWidget.ts";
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
  readonly openColumnMenu?: (def: ColumnDef, button: Element) => void;
  /** The menu button of a row. */
  readonly openCellMenu?: (place: GridPlace, button: Element) => void;
  readonly onCellClick?: (place: GridPlace, event: MouseEvent) => void;
  readonly onCellDoubleClick?: (place: GridPlace, event: MouseEvent) => void;
  /** The box of a row was ticked; with Shift held, it ends a range. */
  readonly onCheck?: (line: GridLine, isChecked: boolean, isRange: boolean) => void;
  /** The cell keeps its figure until the server has sent another one. */
  readonly onEdited?: (place: GridPlace, value: number) => void;
  /** An edge was dragged, and let go. */
  readonly onColumnResized?: (def: ColumnDef, width: number) => void;
  readonly onColumnMoved?: (move: ColumnMove) => void;
}

export function makeGridActions(_grid: GridWidget): GridActions {
  return {};
}
