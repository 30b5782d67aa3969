import type { Cell } from "./Cell.ts";

/** The position of a column in its pane, in pixels. */
export interface PaneColumn {
  readonly left: number;
  readonly width: number;
  /** The class of all cells in this column. */
  readonly className: string;
  /** The cells of this column are the headers of their rows. */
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

/** The content of a pane, and how to draw it. The pane itself doesn't know what rows and columns contain. */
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
  /** Returns undefined if the row hides this cell. The cell then keeps its previous content. */
  describeCell(row: Row, column: Column): Look | undefined;
  makeCell(): Cell<Look>;
  /** How many rows and columns of the whole grid come before this table, including the headers. */
  readonly rowsBefore: number;
  readonly columnsBefore: number;
  /** The cells are at the edge of the grid, and the rows that they belong to are in another pane. */
  readonly isLead: boolean;
}
