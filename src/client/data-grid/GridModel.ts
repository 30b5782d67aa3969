import type { GridData, GridRow, SortInfo } from "./gridData.ts";
import type { DataGridLayout, Size } from "./layout.ts";
import type { SavedScrollPositions } from "./SavedScrollPositions.ts";

/** The element or the point beside which a panel opens. */
type Anchor = Element | { readonly x: number; readonly y: number };

/** The state of a grid, which `GridView` draws. All fields must be observable. */
export interface GridModel {
  /** The name of the grid for screen readers. */
  readonly title: string;
  /** Whether the rows are points of a chart, not members. */
  readonly isScattergram: boolean;
  /**
   * The grid as the server has sent it, which must be a new object after each answer. The grid then scrolls
   * to `focusedRow` or, without one, to where the user left this list.
   */
  readonly serverGrid: unknown;
  readonly gridData: Pick<GridData, "columns" | "byName" | "sortInfo">;
  readonly layout: DataGridLayout;
  readonly sortInfo: SortInfo | undefined;
  readonly supportsRowExpansion: boolean;
  readonly isSummary: (row: GridRow) => boolean;
  readonly selection: {
    readonly isMultiple: boolean;
    /**
     * Whether the user has selected rows. If not, only `focusedRow` is selected, and the grid scrolls to it
     * after each answer.
     */
    readonly isMadeByUser: boolean;
    /** Must be a new function whenever the selection changes. Otherwise, the grid isn't redrawn. */
    readonly looksSelected: (row: GridRow) => boolean;
  };
  readonly focusedRow: GridRow | undefined;
  /** The `dataIndex` of the column that the server has focused, for example after a search. */
  readonly focusedColumn: string | undefined;
  readonly scrollPositions: SavedScrollPositions;

  /** The visible size of the grid. Nothing is drawn before the first call of `resize`. */
  readonly containerSize: Size;
  resize(size: Size): void;
  /** Widens each column by this number of pixels, which can come from a server's style sheet. */
  setExtraColumnWidth(extraWidth: number): void;

  /**
   * Fires an event for the row that the server has focused. Called when the grid shows a new answer of the
   * server.
   */
  fireFocusedRowEvent(): void;
  onHeaderTap(id: string, anchor: Anchor, isRowHeader: boolean): void;
  onRowTap(row: GridRow, anchor: Anchor, arrow?: "plus" | "minus"): void;
  /** Returns whether the long press had an effect. */
  onRowLongPress(row: GridRow): boolean;
}
