import { joinLines } from "../cells/describeWidgetCell.ts";
import type { GridColumn } from "../columns/GridColumns.ts";
import { readRowHeader } from "../columns/rowHeaders.ts";
import { menuButtonClassFor } from "../menus/menuItems.ts";
import type { GridLine } from "../rows/GridLine.ts";
import { findHeader } from "../state/findHeader.ts";
import type { HeaderStructure } from "../state/serverGrid.ts";

/** A row header, which can span several rows. */
export interface HeaderSpan {
  readonly column: GridColumn;
  readonly line: GridLine;
  readonly first: number;
  readonly count: number;
  readonly text: string;
  /** The text for screen readers. It also contains the names of the groups around the header. */
  readonly label: string;
  /** Whether the header contains further headers, which are to its right. */
  readonly isGroup: boolean;
  readonly menuClass: string | undefined;
}

/**
 * Returns the row headers in the order of their first rows. Groups come before the headers that they contain.
 */
export function listHeaderSpans(
  lines: readonly GridLine[],
  columns: readonly GridColumn[],
  headers: HeaderStructure,
): readonly HeaderSpan[] {
  const ends = new Map<GridColumn, number>();
  const names = new Map<GridColumn, string>();
  return lines.flatMap((line, first) =>
    columns.flatMap((column) => {
      const { colId } = column.def;
      const text = readRowHeader(line.row, colId);
      if (text === undefined || first < (ends.get(column) ?? 0)) return [];
      const count = Number(readRowHeader(line.row, colId, "span") ?? 1);
      ends.set(column, first + count);
      names.set(column, String(text));
      const isAbove = (other: GridColumn) =>
        other.left <= column.left && first < (ends.get(other) ?? 0);
      const label = columns
        .filter(isAbove)
        .reverse()
        .map((other) => names.get(other));
      const header = findHeader(String(readRowHeader(line.row, colId, "field")), headers);
      const menuClass = menuButtonClassFor(header?.menuItems);
      const isGroup = column !== columns.at(-1);
      const shown = count === 1 ? joinLines(text) : String(text);
      const own = { text: shown, label: label.join(", "), isGroup, menuClass };
      return [{ column, line, first, count, ...own }];
    }),
  );
}
