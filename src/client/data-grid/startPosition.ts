import type { Position } from "../../shared/grid-cells/CellScroller.ts";
import type { GridColumn } from "./columns/arrangeColumns.ts";
import type { GridRow } from "./gridData.ts";
import type { DataGridLayout } from "./layout.ts";
import { isSummaryRow, MORE_ROWS } from "./rows/listRows.ts";
import { ROW_HEIGHT } from "./sizes.ts";

interface Answer {
  readonly layout: DataGridLayout;
  /** The row or the column that the server leads to, if it does. */
  readonly focusRow?: GridRow | undefined;
  readonly focusColumn?: string | undefined;
}

/** Where the user has scrolled to, and in what. */
export interface ReadPlace extends Position {
  readonly columns: readonly GridColumn[];
  readonly members: readonly PlacedMember[];
}

interface PlacedMember {
  readonly code: string | undefined;
  readonly top: number;
}

export function placeIn(layout: DataGridLayout, position: Position): ReadPlace {
  return { ...position, columns: layout.main.columns, members: listMembers(layout) };
}

/**
 * Where a new answer is to be read from: where the server leads to, or else where the user has
 * scrolled to, if what stood there before still does.
 */
export function findStart(
  { layout, focusRow, focusColumn }: Answer,
  before: ReadPlace | undefined,
): Position {
  const column = layout.main.columns.find(({ dataIndex }) => dataIndex === focusColumn);
  const keepsRows = before && !column && hasStill(layout, before);
  const row = focusRow && layout.rows.main.indexOf(focusRow);
  return {
    scrollLeft: column ? leadTo(column, layout) : followColumn(layout, before),
    scrollTop: row !== undefined ? row * ROW_HEIGHT : keepsRows ? followRow(layout, before) : 0,
  };
}

/** All members that stood there come first, in the same order. */
export function hasStill(layout: DataGridLayout, { members }: ReadPlace): boolean {
  const present = listMembers(layout);
  return members.every(({ code }, index) => code === present[index]?.code);
}

/** Rows that stood open below others may be closed by now, or the other way round. */
function followRow(layout: DataGridLayout, { members, scrollTop }: ReadPlace): number {
  const present = listMembers(layout);
  const atEdge = members.findLastIndex(({ top }) => top <= scrollTop);
  const [old, now, next] = [members[atEdge], present[atEdge], present[atEdge + 1]];
  if (!old || !now) return scrollTop;
  return Math.min(scrollTop + now.top - old.top, next?.top ?? Number.POSITIVE_INFINITY);
}

/** To the edge of what stays in view. The first one is there already. */
function leadTo({ left }: GridColumn, { leadWidth, stuckWidth }: DataGridLayout): number {
  return left === 0 ? 0 : left + leadWidth - stuckWidth;
}

/** Others may have come or gone beside the column at the edge. In another order all begins anew. */
function followColumn({ main }: DataGridLayout, before: ReadPlace | undefined): number {
  if (!before) return 0;
  const { columns, scrollLeft } = before;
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

/** Those of the first level. Rows that sum up the others or ask for more of them give way to those. */
function listMembers({ rows }: DataGridLayout): readonly PlacedMember[] {
  return rows.main.flatMap((row, index) => {
    const { groupBy = 1, hostcode, member, rowId, rowType = "" } = row;
    if (groupBy > 1 || MORE_ROWS.includes(rowType) || isSummaryRow(row)) return [];
    return [{ code: hostcode ?? rowId ?? member, top: index * ROW_HEIGHT }];
  });
}
