import type { GridWidget } from "../GridWidget.ts";
import { findHeader } from "../state/findHeader.ts";
import type { ColumnDef } from "./ColumnDef.ts";

/** Stores at the server the width that the user has chosen for a column. 0 removes the stored width. */
export function saveColumnWidth(
  { columns, host, state, pendingChanges }: GridWidget,
  def: ColumnDef,
  width: number,
) {
  const { colId, kind } = def;
  const findTold = () => findHeader(colId, state.gridData.columns, state.gridData.rows);
  // The server can't store the widths of columns that it doesn't describe, or that came with expanded rows.
  // These widths stay in `columns.userWidths`.
  if (kind === "memberLevel" || !findTold()) return;
  const { widgetId } = host;
  const [action, column] = width
    ? ["userColumnResized", { columnId: colId, newWidth: width }]
    : ["resetUserColumnSize", { columnId: colId }];
  void pendingChanges.add({
    isQuiet: true,
    describe: () => ({ action, widgetId, columns: [column] }),
    take() {
      state.updateHeader(colId, { userWidth: width });
      // The page's record lacks columns that came with expanded rows, so their width stays in
      // `columns.userWidths`, too.
      if (findTold()?.userWidth === width) columns.settleWidth(colId, width);
    },
    refuse: () => columns.settleWidth(colId, width),
  });
}
