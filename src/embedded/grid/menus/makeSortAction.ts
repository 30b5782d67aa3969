import { changeGrid } from "../changeGrid.ts";
import { isMemberColumn } from "../columns/ColumnDef.ts";
import type { GridWidget } from "../GridWidget.ts";
import { isSwapped, widgetTypeOf } from "../state/readGridState.ts";
import type { SortDirection } from "../state/sort.ts";
import type { MenuTarget } from "./MenuTarget.ts";
import type { MenuCall } from "./menuItems.ts";

/**
 * Returns the action of a menu item. With `isHostCode`, it sorts by the members' host codes instead of the
 * displayed text.
 */
export function makeSortAction(direction: SortDirection, isHostCode: boolean) {
  return ({ grid, target }: MenuCall): void => {
    const { field } = target;
    const { sort, source } = grid;
    const isSame = sort?.colId === field && sort.direction === direction;
    if (isSame && sort.isHostCode === isHostCode) return;
    if (sortsOnlyRows(grid, target)) {
      void source.sort({ colId: field, direction, isHostCode, isUserSet: true });
      return;
    }
    const property = { property: field, direction: direction.toUpperCase(), isHostCode };
    void changeGrid(grid, { sort: [property] }, { isOrder: true });
  };
}

/**
 * Whether this changes only the order of the rows. Otherwise, the columns change as well, and the whole grid
 * must be loaded again.
 */
function sortsOnlyRows(
  { host: { widgetRecord } }: GridWidget,
  { place, field }: MenuTarget,
): boolean {
  const grouping = widgetRecord.getPath("properties.columnsGroupedBySansDefault");
  const putsColumnsInOrder =
    isSwapped(widgetRecord) &&
    isMemberColumn(field) &&
    (grouping === "firstBy" || grouping === "flatView");
  return !place && widgetTypeOf(widgetRecord) !== "crosstab" && !putsColumnsInOrder;
}
