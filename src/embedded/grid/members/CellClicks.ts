import { toObject, withoutNulls } from "../../../shared/core/json.ts";
import { onlyWhileDashboardOpen } from "../../host/page.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import { drillIntoMember } from "./drillIntoMember.ts";
import { selectMember } from "./selectMember.ts";
import { spawnWidgetForCell } from "./spawnWidgetForCell.ts";

/** After a click, the grid waits this long, because a second click could follow. */
const DOUBLE_CLICK_MS = 250;

/**
 * Handles clicks and double clicks on cells. It is created with the state of the grid and not with the view,
 * because there may be a new view between two clicks.
 */
export class CellClicks {
  readonly #grid: GridWidget;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  /** Selects the member or, with Shift, checks all rows from the selected one to this one. */
  handleClick(cell: GridCell, { detail, shiftKey }: MouseEvent): void {
    this.cancelPendingClick();
    // Ignore the second click of a double click. If the user quickly clicks on two different cells, each
    // click has the `detail` 1, so neither is ignored.
    if (detail > 1) return;
    const finish = onlyWhileDashboardOpen(() => {
      if (shiftKey && !cell.isTotal) this.#grid.checkedMembers.checkRange(cell.line);
      else void selectMember(this.#grid, cell);
    });
    this.#timer = setTimeout(finish, DOUBLE_CLICK_MS);
  }

  /**
   * Drills into the member, or adds a widget with details about the cell. A setting of the widget decides
   * which.
   */
  handleDoubleClick(cell: GridCell, event: MouseEvent): void {
    this.cancelPendingClick();
    const actions = toObject(this.#grid.host.widgetRecord.getPath("context.gridActions"));
    const { cell: cellAction, selection: selectionAction } = withoutNulls(actions);
    const action = cellAction === "none" || cellAction === undefined ? selectionAction : cellAction;
    if (action === "drill") drillIntoMember(this.#grid, cell, event);
    else if (action === "spawn") spawnWidgetForCell(this.#grid, cell, event);
  }

  cancelPendingClick(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
