import type { GridRow } from "../data-grid/gridData.ts";
import type { WidgetProperties } from "../widgets/WidgetProperties.ts";

/** Whether the members, or else the dates, stand side by side and not one below the other. */
export function focusesOnColumns({ columnsGroupedBy, rowsGroupedBy }: WidgetProperties): boolean {
  const kinds = [columnsGroupedBy, rowsGroupedBy];
  const kind = ["firstBy", "dateTime"].find((name) => kinds.includes(name));
  return kind !== undefined && columnsGroupedBy === kind;
}

/** The server counts only the rows of the first level where others can stand between them. */
export function findFocusRow(
  rows: readonly GridRow[],
  index: number,
  canExpand: boolean,
): GridRow | undefined {
  return canExpand ? rows.filter(({ groupBy = 1 }) => groupBy === 1)[index] : rows[index];
}
