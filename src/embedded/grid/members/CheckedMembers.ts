import { toObject } from "../../../shared/core/json.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { GridLine } from "../rows/GridLine.ts";

/**
 * Checks and unchecks members. The grid shows the total of the checked members, and the server stores which
 * members are checked.
 */
export class CheckedMembers {
  readonly #grid: GridWidget;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  readonly check = (line: GridLine, isChecked: boolean, isRange: boolean): void => {
    if (isRange && this.#canCheckRanges) this.checkRange(line);
    else this.#setChecked([line], isChecked);
  };

  /**
   * Checks all rows from the selected one to this one, or unchecks them if this one was checked. Without a
   * selected row, starts at the first one.
   */
  checkRange(line: GridLine): void {
    const { rows, selection } = this.#grid;
    if (!this.#canCheckRanges) return;
    const end = rows.lines.indexOf(line);
    const start = Math.max(0, selection.line ? rows.lines.indexOf(selection.line) : 0);
    const range = rows.lines.slice(Math.min(start, end), Math.max(start, end) + 1);
    const canCheck = ({ row, parent, isChecked }: GridLine) =>
      !parent && row?.hostcode !== undefined && isChecked !== undefined;
    this.#setChecked(range.filter(canCheck), !line.isChecked);
  }

  /** In an endless grid, some rows of a range may not have loaded yet, so ranges can't be checked. */
  get #canCheckRanges(): boolean {
    return !this.#grid.state.gridView.infiniteGridScrolling;
  }

  #setChecked(lines: readonly GridLine[], checked: boolean): void {
    const { host, rows, pendingChanges, updateRows } = this.#grid;
    if (lines.length === 0) return;
    const keys = new Set(lines.map(({ key }) => key));
    const members = JSON.stringify(describeMembers(lines));
    void pendingChanges.add({
      isQuiet: true,
      rowChange: { keys, checked },
      buildRequest: () => ({
        action: "updateWidgetContext",
        widgetId: host.widgetId,
        newlyCheckedMembers: checked ? members : "{}",
        newlyUncheckedMembers: checked ? "{}" : members,
      }),
      applyAnswer({ swapGrid, ...others }) {
        updateRows(keys, { checked }, { rowTotals: toObject(swapGrid).rowTotals });
        host.updateWidget(others);
      },
      handleFailure: pendingChanges.markOutOfSync,
    });
    rows.rebuildLines();
  }
}

/** Returns an object with the encoded host codes as keys, as the server expects it. */
function describeMembers(lines: readonly GridLine[]): Record<string, object> {
  return Object.fromEntries(
    lines.map(({ row = {} }) => {
      const { encodedHostcode = "", member: name, memberDescription = name } = row;
      return [encodedHostcode, { encodedHostCode: encodedHostcode, name, memberDescription }];
    }),
  );
}
