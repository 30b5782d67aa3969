import type { ColumnDef } from "../columns/ColumnDef.ts";
import { readRowHeader } from "../columns/rowHeaders.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import { findHeader } from "../state/findHeader.ts";
import type { HeaderInfo, ServerMenuItem } from "../state/serverGrid.ts";

/** The column, group of columns or cell to which a menu belongs. */
export interface MenuTarget {
  readonly def: ColumnDef;
  /** The cell with the menu. Undefined if a column header has the menu. */
  readonly cell: GridCell | undefined;
  /** The id of the column or row in requests. */
  readonly dataIndex: string;
  readonly header: HeaderInfo;
  readonly items: readonly ServerMenuItem[];
}

export function buildColumnMenuTarget({ state }: GridWidget, def: ColumnDef): MenuTarget {
  const { columns, rows } = state.gridData;
  const dataIndex = def.colId;
  // Prefer the header in the state. The one in `def` may be outdated, and not know whether "Show on Graph" is
  // ticked.
  const header = findHeader(dataIndex, columns, rows) ?? def.header;
  const items = header.menuItems ?? def.menuItems ?? [];
  return { def, cell: undefined, dataIndex, header, items };
}

/** Returns what the menu in a cell belongs to. Only row headers and the names of totals have a menu. */
export function buildCellMenuTarget({ state }: GridWidget, cell: GridCell): MenuTarget {
  const { def, line } = cell;
  const { columns, rows } = state.gridData;
  const dataIndex = String(readRowHeader(line.row, def.colId, "field") ?? "");
  const header = findHeader(dataIndex, rows, columns) ?? {};
  return { def, cell, dataIndex, header, items: header.menuItems ?? def.menuItems ?? [] };
}
