import type { Position } from "../../shared/grid-cells/CellScroller.ts";
import type { GridColumn } from "./columns/arrangeColumns.ts";
import type { GridRow } from "./gridData.ts";
import type { DataGridLayout } from "./layout.ts";
import { ROW_HEIGHT } from "./sizes.ts";

interface Answer {
  readonly layout: DataGridLayout;
  /** The row or the column that the server leads to, if it does. */
  readonly focusRow?: GridRow | undefined;
  readonly focusColumn?: string | undefined;
}

/** The columns that are on show, and how far they are scrolled. */
interface SeenColumns {
  readonly columns: readonly GridColumn[];
  readonly scrollLeft: number;
}

/** Where a new answer is to be read from: where the server leads to, or else where it was left. */
export function findStart(
  { layout, focusRow, focusColumn }: Answer,
  left: Position | undefined,
  seen?: SeenColumns,
): Position {
  const column = layout.main.columns.find(({ dataIndex }) => dataIndex === focusColumn);
  const isFollowed = seen && !showsOthers(layout, seen);
  const sideways = isFollowed ? followColumn(layout, seen) : (left?.scrollLeft ?? 0);
  const row = focusRow && layout.rows.main.indexOf(focusRow);
  return {
    scrollLeft: column ? leadTo(column, layout) : sideways,
    scrollTop: row !== undefined ? row * ROW_HEIGHT : column ? 0 : (left?.scrollTop ?? 0),
  };
}

/** To the edge of what stays in view. The first one is there already. */
function leadTo({ left }: GridColumn, { leadWidth, stuckWidth }: DataGridLayout): number {
  return left === 0 ? 0 : left + leadWidth - stuckWidth;
}

/** In a swapped grid, the columns are members. Beside others, the total would lead to their end. */
function showsOthers({ main, rowHeaders }: DataGridLayout, { columns }: SeenColumns): boolean {
  return rowHeaders !== undefined && main.columns[0]?.dataIndex !== columns[0]?.dataIndex;
}

/** Others may have come or gone beside the column at the edge. In another order all begins anew. */
function followColumn({ main }: DataGridLayout, { columns, scrollLeft }: SeenColumns): number {
  const places = new Map(
    main.columns.map((column, index) => [column.dataIndex, { column, index }]),
  );
  const kept = columns.flatMap((old) => {
    const found = places.get(old.dataIndex);
    return found ? [{ old, ...found }] : [];
  });
  const isInOrder = kept.every(({ index }, place) => index > (kept[place - 1]?.index ?? -1));
  const atEdge = kept.find(({ old }) => old.left + old.width > scrollLeft);
  if (scrollLeft === 0 || !isInOrder || !atEdge) return 0;
  return Math.max(0, scrollLeft + atEdge.column.left - atEdge.old.left);
}
