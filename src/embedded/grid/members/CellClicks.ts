import { onlyWhileDashboardOpen } from "../../host/page.ts";
import type { GridCell } from "../GridActions.ts";

type ClickHandler = (cell: GridCell, event: MouseEvent) => void;

/** A click waits this long for a second one. */
const DOUBLE_CLICK_MS = 250;

/**
 * Distinguishes clicks from double clicks. This belongs to the state of the grid and not to a view, because
 * the view may be created again between two clicks.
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
    // Ignore the second click of a double click. Two quick clicks on different cells both have the `detail`
    // 1.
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
