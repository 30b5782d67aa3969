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

  /** With `isRange`, changes all rows from the selected one to this one. */
  check(line: GridLine, isChecked: boolean, isRange: boolean): void {
    if (isRange && this.#canCheckRanges) this.checkRange(line);
    else this.#setChecked([line], isChecked);
  }

  /**
   * Checks all rows between the selected one and this one. If this one is already checked, unchecks them
   * instead. Without a selected row, starts at the first row.
   */
  checkRange(line: GridLine): void {
    const { rows, selection } = this.#grid;
    if (!this.#canCheckRanges) return;
    const end = rows.lines.indexOf(line);
    const start = Math.max(
      0,
      selection.selectedLine ? rows.lines.indexOf(selection.selectedLine) : 0,
    );
    const range = rows.lines.slice(Math.min(start, end), Math.max(start, end) + 1);
    const canCheck = ({ row, parent, isChecked }: GridLine) =>
      !parent && row?.hostcode !== undefined && isChecked !== undefined;
    this.#setChecked(range.filter(canCheck), !line.isChecked);
  }

  /**
   * In an endless grid, the user can't check several rows at once, because some rows between them may not
   * have loaded yet.
   */
  get #canCheckRanges(): boolean {
    return !this.#grid.state.viewFlags.infiniteGridScrolling;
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

/** Returns what the server needs to know about the members, by their encoded host codes. */
function describeMembers(lines: readonly GridLine[]): Record<string, object> {
  return Object.fromEntries(
    lines.map(({ row = {} }) => {
      const { encodedHostcode = "", member: name, memberDescription = name } = row;
      return [encodedHostcode, { encodedHostCode: encodedHostcode, name, memberDescription }];
    }),
  );
}
