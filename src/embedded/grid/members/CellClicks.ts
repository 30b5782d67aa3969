import { onlyWhileDashboardOpen } from "../../host/page.ts";
import type { GridCell } from "../GridActions.ts";

type Handle = (place: GridCell, event: MouseEvent) => void;

/** A click waits this long for a second one. */
const DOUBLE_CLICK_MS = 250;

/**
 * Distinguishes clicks from double clicks. This is a part of the grid's state and not of a view, because the
 * grid may be drawn again between two clicks.
 */
export class CellClicks {
  readonly #onClick: Handle;
  readonly #onDoubleClick: Handle;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(onClick: Handle, onDoubleClick: Handle) {
    this.#onClick = onClick;
    this.#onDoubleClick = onDoubleClick;
  }

  readonly click: Handle = (place, event) => {
    this.cancel();
    // The second click of a double click. Clicks at two different places all have the `detail` 1.
    if (event.detail > 1) return;
    const finish = onlyWhileDashboardOpen(() => this.#onClick(place, event));
    this.#timer = setTimeout(finish, DOUBLE_CLICK_MS);
  };

  readonly doubleClick: Handle = (place, event) => {
    this.cancel();
    this.#onDoubleClick(place, event);
  };

  /** Forgets a click that is still waiting. */
  cancel(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
