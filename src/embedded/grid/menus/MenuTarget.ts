import type { ColumnDef } from "../columns/ColumnDef.ts";
import { readRowHeader } from "../columns/rowHeaders.ts";
import type { GridCell } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { findHeader } from "../state/findHeader.ts";
import type { HeaderInfo, ServerMenuItem } from "../state/swapGrid.ts";

/** The column, group of columns or cell to which a menu belongs. */
export interface MenuTarget {
  readonly def: ColumnDef;
  /** Undefined if the menu belongs to a column header. */
  readonly place: GridCell | undefined;
  /** The id of the column or row in requests. */
  readonly field: string;
  readonly header: HeaderInfo;
  readonly items: readonly ServerMenuItem[];
}

export function columnMenuTarget({ state }: GridWidget, def: ColumnDef): MenuTarget {
  const { columns, rows } = state.gridData;
  const field = def.colId;
  // The header in the state knows whether "Show on Graph" is ticked. The one in `def` may be outdated.
  const header = findHeader(field, columns, rows) ?? def.header;
  const items = header.menuItems ?? def.menuItems ?? [];
  return { def, place: undefined, field, header, items };
}

/** Call for row headers and for the names of totals. */
export function cellMenuTarget({ state }: GridWidget, place: GridCell): MenuTarget {
  const { def, line } = place;
  const { columns, rows } = state.gridData;
  const field = String(readRowHeader(line.row, def.colId, "field") ?? "");
  const found = findHeader(field, rows, columns) ?? {};
  const header = {
    ...found,
    deltaIds: readRowHeader(line.row, def.colId, "delta"),
    coloredRanges: readRowHeader(line.row, def.colId, "coloredRanges"),
  } as HeaderInfo;
  return { def, place, field, header, items: found.menuItems ?? def.menuItems ?? [] };
}
