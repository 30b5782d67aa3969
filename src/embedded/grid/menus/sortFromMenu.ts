import { changeGrid } from "../changeGrid.ts";
import { isMemberColumn } from "../columns/ColumnDef.ts";
import type { GridWidget } from "../GridWidget.ts";
import { isSwapped, typeOf } from "../state/readGridState.ts";
import type { SortDirection } from "../state/sort.ts";
import type { MenuTarget } from "./MenuTarget.ts";
import type { MenuCall } from "./menuItems.ts";

/** By what is shown, or by the codes of the members. */
export function sortFromMenu(direction: SortDirection, isHostCode: boolean) {
  return ({ grid, target }: MenuCall): void => {
    const { field } = target;
    const { sort, source } = grid;
    const isSame = sort?.colId === field && sort.direction === direction;
    if (isSame && sort.isHostCode === isHostCode) return;
    if (sortsRows(grid, target)) {
      void source.sort({ colId: field, direction, isHostCode, isUserSet: true });
      return;
    }
    const property = { property: field, direction: direction.toUpperCase(), isHostCode };
    void changeGrid(grid, { sort: [property] }, { isOrder: true });
  };
}

/** Elsewhere the columns change their places as well, so that all has to come anew. */
function sortsRows({ host: { widgetRecord } }: GridWidget, { place, field }: MenuTarget): boolean {
  const grouping = widgetRecord.getPath("properties.columnsGroupedBySansDefault");
  const putsColumnsInOrder =
    isSwapped(widgetRecord) &&
    isMemberColumn(field) &&
    (grouping === "firstBy" || grouping === "flatView");
  return !place && typeOf(widgetRecord) !== "crosstab" && !putsColumnsInOrder;
}
