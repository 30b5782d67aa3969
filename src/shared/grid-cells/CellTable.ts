import type { Cell } from "./Cell.ts";

/** Where a column lies in its pane, in pixels. */
export interface PaneColumn {
  readonly left: number;
  readonly width: number;
  /** Of its cells, whatever they show. */
  readonly className: string;
  /** Its cells name their rows. */
  readonly isRowHeader?: boolean;
}

export interface CellLook {
  readonly text: string;
  readonly className: string;
  /** Declarations from the server. */
  readonly style: string;
}

export interface RowLook {
  readonly className: string;
  readonly isSelected: boolean;
  readonly level?: number | undefined;
  /** Undefined for a row that can't be opened. */
  readonly isExpanded?: boolean | undefined;
  /** Undefined for a row without a box. */
  readonly isChecked?: boolean | undefined;
}

/** What a pane shows, and how: panes know neither what a row nor what a column is. */
export interface CellTable<
  Row = unknown,
  Column extends PaneColumn = PaneColumn,
  Look extends CellLook = CellLook,
> {
  readonly rows: readonly Row[];
  readonly columns: readonly Column[];
  /** In pixels, the line below it included. */
  readonly rowHeight: number;
  describeRow(row: Row, previous: Row | undefined): RowLook;
  /** Undefined where the row hides its cells: they keep what they show. */
  describeCell(row: Row, column: Column): Look | undefined;
  makeCell(): Cell<Look>;
  /** What stands before in the whole grid, headers included. */
  readonly rowsBefore: number;
  readonly columnsBefore: number;
  /** The cells stand at the edge of rows that another pane holds. */
  readonly isLead: boolean;
}
