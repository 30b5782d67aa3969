import type { ScrollPosition } from "../../shared/grid-cells/CellScroller.ts";
import type { GridColumn } from "./columns/arrangeColumns.ts";
import type { GridRow } from "./gridData.ts";
import type { DataGridLayout } from "./layout.ts";
import { ROW_HEIGHT } from "./sizes.ts";

interface FocusedLayout {
  readonly layout: DataGridLayout;
  /**
   * The row that the server has focused, for example after a search. Some grids have a focused column
   * instead.
   */
  readonly focusedRow?: GridRow | undefined;
  readonly focusedColumn?: string | undefined;
}

/** The columns before the server's new answer, and how far they were scrolled. */
interface PreviousColumns {
  readonly columns: readonly GridColumn[];
  readonly scrollLeft: number;
}

/**
 * Returns the scroll position for a new answer of the server: at the focused member or, without one, where
 * the user left this list.
 */
export function findStartPosition(
  { layout, focusedRow, focusedColumn }: FocusedLayout,
  saved: ScrollPosition | undefined,
  previous?: PreviousColumns,
): ScrollPosition {
  const column = layout.main.columns.find(({ dataIndex }) => dataIndex === focusedColumn);
  const showsSameMembers = previous && !showsOtherMembers(layout, previous);
  const sideways = showsSameMembers
    ? keepColumnInPlace(layout, previous)
    : (saved?.scrollLeft ?? 0);
  const row = focusedRow && layout.rows.main.indexOf(focusedRow);
  return {
    scrollLeft: column ? findScrollLeftOf(column, layout) : sideways,
    scrollTop: row !== undefined ? row * ROW_HEIGHT : column ? 0 : (saved?.scrollTop ?? 0),
  };
}

/** Returns the `scrollLeft` that shows this column directly beside the names. */
function findScrollLeftOf({ left }: GridColumn, { leadWidth, stuckWidth }: DataGridLayout): number {
  return left === 0 ? 0 : left + leadWidth - stuckWidth;
}

/**
 * Whether the columns are members, and other ones than before. `keepColumnInPlace` would then scroll to the
 * total, because both lists contain it.
 */
function showsOtherMembers(
  { main, rowHeaders }: DataGridLayout,
  { columns }: PreviousColumns,
): boolean {
  return rowHeaders !== undefined && main.columns[0]?.dataIndex !== columns[0]?.dataIndex;
}

/**
 * Returns the `scrollLeft` at which the column at the edge stays in place, although columns before it were
 * added or removed. If the order has changed, returns 0.
 */
function keepColumnInPlace(
  { main }: DataGridLayout,
  { columns, scrollLeft }: PreviousColumns,
): number {
  const columnsByDataIndex = new Map(
    main.columns.map((column, index) => [column.dataIndex, { column, index }]),
  );
  const remaining = columns.flatMap((old) => {
    const found = columnsByDataIndex.get(old.dataIndex);
    return found ? [{ old, ...found }] : [];
  });
  const isInOrder = remaining.every(
    ({ index }, place) => index > (remaining[place - 1]?.index ?? -1),
  );
  const atEdge = remaining.find(({ old }) => old.left + old.width > scrollLeft);
  if (scrollLeft === 0 || !isInOrder || !atEdge) return 0;
  return Math.max(0, scrollLeft + atEdge.column.left - atEdge.old.left);
}
