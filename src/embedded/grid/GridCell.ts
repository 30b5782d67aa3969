import type { ColumnDef } from "./columns/ColumnDef.ts";
import type { GridLine } from "./rows/GridLine.ts";

/** A cell of the grid. Rows of totals have lines of their own, which are not in `GridWidget.rows`. */
export interface GridCell {
  readonly line: GridLine;
  readonly def: ColumnDef;
  readonly isTotal: boolean;
}
