import { onlyWhileDashboardOpen } from "../../host/page.ts";
import type { GridCell } from "../GridActions.ts";

type Handle = (place: GridCell, event: MouseEvent) => void;

/** A click waits this long for a second one. */
const DOUBLE_CLICK_MS = 250;

/**
 * Distinguishes clicks from double clicks. This belongs to the state of the grid and not to a view, because
 * the view may be created again between two clicks.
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
    // Ignore the second click of a double click. Two quick clicks on different cells both have the `detail`
    // 1.
    if (event.detail > 1) return;
    const finish = onlyWhileDashboardOpen(() => this.#onClick(place, event));
    this.#timer = setTimeout(finish, DOUBLE_CLICK_MS);
  };

  readonly doubleClick: Handle = (place, event) => {
    this.cancel();
    this.#onDoubleClick(place, event);
  };

  cancel(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
