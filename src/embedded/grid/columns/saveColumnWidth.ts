import type { GridWidget } from "../GridWidget.ts";
import { findHeader } from "../state/findHeader.ts";
import type { ColumnDef } from "./ColumnDef.ts";

/** Changes the width of a column, and sends it to the server. 0 restores the default width. */
export function saveColumnWidth(
  { columns, host, state, pendingChanges }: GridWidget,
  def: ColumnDef,
  width: number,
) {
  const { colId, kind } = def;
  columns.setUserWidth(colId, width);
  const findTold = () => findHeader(colId, state.gridData.columns, state.gridData.rows);
  // The server can't store the widths of columns that it doesn't describe, or that were added for expanded
  // rows. These widths stay in `columns.userWidths`.
  if (kind === "memberLevel" || !findTold()) return;
  const { widgetId } = host;
  const [action, column] = width
    ? ["userColumnResized", { columnId: colId, newWidth: width }]
    : ["resetUserColumnSize", { columnId: colId }];
  void pendingChanges.add({
    isQuiet: true,
    acceptsAnyAnswer: true,
    buildRequest: () => ({ action, widgetId, columns: [column] }),
    applyAnswer() {
      state.updateHeader(colId, { userWidth: width });
      // If the column was added for expanded rows, the host page has no header that can store its width. The
      // width then stays in `columns.userWidths`, too.
      if (findTold()?.userWidth === width) columns.returnToServerWidth(colId, width);
    },
    handleFailure: () => columns.returnToServerWidth(colId, width),
  });
}
