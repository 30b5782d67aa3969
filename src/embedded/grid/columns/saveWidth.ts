import type { GridWidget } from "../GridWidget.ts";
import { findHeader } from "../state/findHeader.ts";
import type { ColumnDef } from "./ColumnDef.ts";

/** Has the server keep the width that a user has given a column; 0 for none any more. */
export function saveWidth(
  { columns, host, state, wishes }: GridWidget,
  def: ColumnDef,
  width: number,
) {
  const { colId, kind } = def;
  const findTold = () => findHeader(colId, state.gridData.columns, state.gridData.rows);
  // Those that come and go with opened rows, or that it says nothing of, are as wide as the user wants.
  if (kind === "memberLevel" || !findTold()) return;
  const { widgetId } = host;
  const [action, column] = width
    ? ["userColumnResized", { columnId: colId, newWidth: width }]
    : ["resetUserColumnSize", { columnId: colId }];
  void wishes.add({
    isQuiet: true,
    describe: () => ({ action, widgetId, columns: [column] }),
    take() {
      state.takeHeader(colId, { userWidth: width });
      // The page's record does not know the columns that opened rows have brought along.
      if (findTold()?.userWidth === width) columns.settleWidth(colId, width);
    },
    refuse: () => columns.settleWidth(colId, width),
  });
}
