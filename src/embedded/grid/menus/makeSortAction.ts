import { changeGrid } from "../changeGrid.ts";
import { isMemberColumn } from "../columns/ColumnDef.ts";
import type { GridWidget } from "../GridWidget.ts";
import { hasMembersAsColumns, widgetTypeOf } from "../state/readGridState.ts";
import type { SortDirection } from "../state/sort.ts";
import type { MenuTarget } from "./MenuTarget.ts";
import type { MenuContext } from "./menuItems.ts";

/**
 * Returns the function that a menu item calls to sort a grid. With `isHostCode`, it sorts by the members'
 * host codes, and not by their names.
 */
export function makeSortAction(direction: SortDirection, isHostCode: boolean) {
  return ({ grid, target }: MenuContext): void => {
    const { dataIndex } = target;
    const { sort, rowLoader } = grid;
    const isSame = sort?.colId === dataIndex && sort.direction === direction;
    if (isSame && sort.isHostCode === isHostCode) return;
    if (sortsOnlyRows(grid, target)) {
      void rowLoader.sort({ colId: dataIndex, direction, isHostCode, isUserSet: true });
      return;
    }
    const property = { property: dataIndex, direction: direction.toUpperCase(), isHostCode };
    void changeGrid(grid, { sort: [property] }, { isOrder: true });
  };
}

/**
 * Whether the menu item changes only the order of the rows. Otherwise, the columns change as well, so the
 * whole grid must be loaded again.
 */
function sortsOnlyRows(
  { host: { widgetRecord } }: GridWidget,
  { cell, dataIndex }: MenuTarget,
): boolean {
  const grouping = widgetRecord.getPath("properties.columnsGroupedBySansDefault");
  const putsColumnsInOrder =
    hasMembersAsColumns(widgetRecord) &&
    isMemberColumn(dataIndex) &&
    (grouping === "firstBy" || grouping === "flatView");
  return !cell && widgetTypeOf(widgetRecord) !== "crosstab" && !putsColumnsInOrder;
}
