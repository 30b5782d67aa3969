import type { GridRow } from "../gridData.ts";

/**
 * Returns the rows in the order of their headers, which their `rowId` names. Servers may send rows in another
 * order, or leave out rows without figures, which are added here. If no row has the id of a header, the order
 * doesn't change.
 */
export function alignRowsWithHeaders(
  rows: readonly GridRow[],
  headerIds: readonly string[],
): readonly GridRow[] {
  const left = new Set(rows);
  const placed = headerIds.map((id): GridRow => {
    for (const row of left) {
      if (String(row.rowId) !== id) continue;
      left.delete(row);
      return row;
    }
    return { rowId: id };
  });
  return left.size === rows.length ? rows : [...placed, ...left];
}
