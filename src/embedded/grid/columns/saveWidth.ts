import type { GridWidget } from "../GridWidget.ts";
import type { ColumnDef } from "./ColumnDef.ts";

/** Has the server keep the width that a user has given a column; 0 for none any more. */
export function saveWidth(
  { columns, host, state, wishes }: GridWidget,
  def: ColumnDef,
  width: number,
) {
  const { colId, kind } = def;
  // Columns that come and go with opened rows, and the headers of rows, have none of their own.
  if (kind === "memberLevel" || colId.startsWith("header-")) return;
  const { widgetId } = host;
  const [action, column] = width
    ? ["userColumnResized", { columnId: colId, newWidth: width }]
    : ["resetUserColumnSize", { columnId: colId }];
  void wishes.add({
    isQuiet: true,
    describe: () => ({ action, widgetId, columns: [column] }),
    take() {
      state.takeHeader(colId, { userWidth: width });
      columns.settleWidth(colId, width);
    },
    refuse: () => columns.settleWidth(colId, width),
  });
}
