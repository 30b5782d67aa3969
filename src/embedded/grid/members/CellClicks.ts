import { onlyWhileDashboardOpen } from "../../host/page.ts";
import type { GridCell } from "../GridActions.ts";

type ClickHandler = (cell: GridCell, event: MouseEvent) => void;

/** After a click, the grid waits this long, because a second click could follow. */
const DOUBLE_CLICK_MS = 250;

/**
 * Tells clicks from double clicks. It is created with the state of the grid and not with the view, because
 * there may be a new view between two clicks.
 */
export class CellClicks {
  readonly #onClick: ClickHandler;
  readonly #onDoubleClick: ClickHandler;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(onClick: ClickHandler, onDoubleClick: ClickHandler) {
    this.#onClick = onClick;
    this.#onDoubleClick = onDoubleClick;
  }

  readonly handleClick: ClickHandler = (cell, event) => {
    this.cancelPendingClick();
    // Ignore the second click of a double click. If the user quickly clicks on two different cells, each
    // click has the `detail` 1, so neither is ignored.
    if (event.detail > 1) return;
    const finish = onlyWhileDashboardOpen(() => this.#onClick(cell, event));
    this.#timer = setTimeout(finish, DOUBLE_CLICK_MS);
  };

  readonly handleDoubleClick: ClickHandler = (cell, event) => {
    this.cancelPendingClick();
    this.#onDoubleClick(cell, event);
  };

  cancelPendingClick(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
