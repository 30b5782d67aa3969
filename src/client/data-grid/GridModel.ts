import type { GridData, GridRow, SortInfo } from "./gridData.ts";
import type { DataGridLayout, Size } from "./layout.ts";
import type { ReadPlaces } from "./ReadPlaces.ts";

/** What something beside a tapped part of a grid is placed by. */
type Anchor = Element | { readonly x: number; readonly y: number };

/** All that the drawing of a grid knows of what it draws. Its fields are observable. */
export interface GridModel {
  /** For screen readers. */
  readonly title: string;
  /** Its rows are points of a chart. */
  readonly isScattergram: boolean;
  /** Another one with each answer: then the grid is read from its start, or from `focusRow`. */
  readonly given: unknown;
  readonly gridData: Pick<GridData, "columns" | "byName" | "sortInfo">;
  readonly layout: DataGridLayout;
  readonly sortInfo: SortInfo | undefined;
  readonly supportsRowExpansion: boolean;
  readonly isSummary: (row: GridRow) => boolean;
  readonly selection: {
    readonly isMultiple: boolean;
    /** It goes on from before an answer that brought more rows: that leads nowhere. */
    readonly isOwn: boolean;
    /** Another choice gives another function. */
    readonly isMarked: (row: GridRow) => boolean;
  };
  readonly focusRow: GridRow | undefined;
  /** By its data index. */
  readonly focusColumn: string | undefined;
  readonly places: ReadPlaces;

  /** The room for all of the grid. Nothing is drawn before `resize` has told it. */
  readonly containerSize: Size;
  resize(size: Size): void;
  /** What a style sheet adds to the width of each column. */
  widenColumns(offset: number): void;

  /** A new answer is on show. */
  selectSelectedRow(): void;
  onHeaderTap(id: string, anchor: Anchor, isOfRow: boolean): void;
  onTap(row: GridRow, anchor: Anchor, arrow?: "plus" | "minus"): void;
  /** Tells whether the long press meant anything. */
  onRowItemTapHold(row: GridRow): boolean;
}
