import type { GridColumn } from "../columns/GridColumns.ts";
import type { GridLine } from "../rows/GridLine.ts";

/** The header of one or several rows. */
export interface Span {
  readonly column: GridColumn;
  readonly line: GridLine;
  readonly first: number;
  readonly count: number;
  readonly text: string;
}

/** From the first row to the last, the outer headers before those that they span. */
export function listSpans(
  lines: readonly GridLine[],
  columns: readonly GridColumn[],
): readonly Span[] {
  const ends = new Map<GridColumn, number>();
  return lines.flatMap((line, first) =>
    columns.flatMap((column) => {
      const { colId } = column.def;
      const text = line.row?.[colId];
      if (text === undefined || first < (ends.get(column) ?? 0)) return [];
      const count = Number(line.row?.[`${colId}-span`] ?? 1);
      ends.set(column, first + count);
      return [{ column, line, first, count, text: String(text) }];
    }),
  );
}
