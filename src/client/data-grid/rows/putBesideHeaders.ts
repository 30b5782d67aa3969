import type { GridRow } from "../gridData.ts";

/**
 * Rows with headers of their own, in the order of these. Each names its header: servers may leave out
 * rows without figures, or send them in another order. Rows that name none stay as they came.
 */
export function putBesideHeaders(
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
