import type { Cell } from "./Cell.ts";

/** The position of a column in its pane, in pixels. */
export interface PaneColumn {
  readonly left: number;
  readonly width: number;
  /** The CSS class of all cells in this column. */
  readonly className: string;
  /** Whether the cells of this column are the headers of their rows. */
  readonly isRowHeader?: boolean;
}

export interface CellLook {
  readonly text: string;
  readonly className: string;
  /** CSS declarations from the server. */
  readonly style: string;
}

export interface RowLook {
  readonly className: string;
  readonly isSelected: boolean;
  readonly level?: number | undefined;
  /** Undefined for a row that can't be expanded. */
  readonly isExpanded?: boolean | undefined;
  /** Undefined for a row without a checkbox. */
  readonly isChecked?: boolean | undefined;
}

/**
 * The rows and columns of a pane, and the functions that describe how they look. `CellPane` doesn't know what
 * they contain.
 */
export interface CellTable<
  Row = unknown,
  Column extends PaneColumn = PaneColumn,
  Look extends CellLook = CellLook,
> {
  readonly rows: readonly Row[];
  readonly columns: readonly Column[];
  /** In pixels, including the line below the row. */
  readonly rowHeight: number;
  describeRow(row: Row, previous: Row | undefined): RowLook;
  /** Returns undefined if the row hides this cell. Its element then keeps the previous content. */
  describeCell(row: Row, column: Column): Look | undefined;
  makeCell(): Cell<Look>;
  /** How many rows of the whole grid are above this table, including headers. */
  readonly rowsBefore: number;
  readonly columnsBefore: number;
  /** Whether this table only adds cells to the rows of another pane, such as names that stay at the edge. */
  readonly hasRowsInOtherPane: boolean;
}
