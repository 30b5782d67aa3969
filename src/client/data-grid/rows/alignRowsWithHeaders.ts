import type { GridRow } from "../gridData.ts";

/**
 * Returns the rows in the order of their headers. The `rowId` of a row is the id of its header. Headers
 * without a row get an empty one, because servers may leave out rows without figures. If no row has the id of
 * a header, the rows stay as they are.
 */
export function alignRowsWithHeaders(
  rows: readonly GridRow[],
  headerIds: readonly string[],
): readonly GridRow[] {
  const remaining = new Set(rows);
  const aligned = headerIds.map((id): GridRow => {
    for (const row of remaining) {
      if (String(row.rowId) !== id) continue;
      remaining.delete(row);
      return row;
    }
    return { rowId: id };
  });
  return remaining.size === rows.length ? rows : [...aligned, ...remaining];
}
