import type { GridData, GridRow, SortInfo } from "./gridData.ts";
import type { DataGridLayout, Size } from "./layout.ts";
import type { SavedScrollPositions } from "./SavedScrollPositions.ts";

/** Where a panel about a tapped part of the grid opens. */
type Anchor = Element | { readonly x: number; readonly y: number };

/** What `GridView` must know to draw a grid. All fields must be observable. */
export interface GridModel {
  /** The name of the grid for screen readers. */
  readonly title: string;
  /** Whether the rows are points of a chart, not members. */
  readonly isScattergram: boolean;
  /**
   * A new object for each answer. When it changes, the grid scrolls to `focusRow`, to where the user left
   * these rows, or to the top.
   */
  readonly given: unknown;
  readonly gridData: Pick<GridData, "columns" | "byName" | "sortInfo">;
  readonly layout: DataGridLayout;
  readonly sortInfo: SortInfo | undefined;
  readonly supportsRowExpansion: boolean;
  readonly isSummary: (row: GridRow) => boolean;
  readonly selection: {
    readonly isMultiple: boolean;
    /**
     * Whether the selection was made by the user, or before an answer that only added rows. The grid then
     * doesn't scroll to `focusRow`.
     */
    readonly isByUser: boolean;
    /** A new function whenever the selection changes. */
    readonly isMarked: (row: GridRow) => boolean;
  };
  readonly focusRow: GridRow | undefined;
  /** The `dataIndex` of the focused column. */
  readonly focusColumn: string | undefined;
  readonly scrollPositions: SavedScrollPositions;

  /** The size of the whole grid. Nothing is drawn until `resize` has set it. */
  readonly containerSize: Size;
  resize(size: Size): void;
  /** Widens each column by this number of pixels, because a style sheet requires it. */
  widenColumns(offset: number): void;

  /** Called when a new answer is shown. */
  reportFocusedRow(): void;
  onHeaderTap(id: string, anchor: Anchor, isOfRow: boolean): void;
  onTap(row: GridRow, anchor: Anchor, arrow?: "plus" | "minus"): void;
  /** Returns whether the long press had an effect. */
  onRowItemTapHold(row: GridRow): boolean;
}
