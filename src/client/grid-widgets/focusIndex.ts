import type { GridRow } from "../data-grid/gridData.ts";
import type { WidgetProperties } from "../widgets/WidgetProperties.ts";

/**
 * Whether the server focuses a column, not a row. This is the case if the members are columns or, in grids
 * without members, the dates.
 */
export function isFocusOnColumn({ columnsGroupedBy, rowsGroupedBy }: WidgetProperties): boolean {
  const kinds = [columnsGroupedBy, rowsGroupedBy];
  const kind = ["firstBy", "dateTime"].find((name) => kinds.includes(name));
  return kind !== undefined && columnsGroupedBy === kind;
}

/**
 * Returns the focused row. If rows can be expanded, the server's index only counts those of the first level.
 */
export function findFocusedRow(
  rows: readonly GridRow[],
  index: number,
  canExpand: boolean,
): GridRow | undefined {
  return canExpand ? rows.filter(({ groupBy = 1 }) => groupBy === 1)[index] : rows[index];
}
