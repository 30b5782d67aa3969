import { inThisDashboard } from "../../host/page.ts";
import type { GridPlace } from "../GridActions.ts";

type Handle = (place: GridPlace, event: MouseEvent) => void;

/** A click waits so long for a second one. */
const DOUBLE_CLICK_MS = 250;

/**
 * Tells one click from the first of two. It belongs to the grid and not to what is drawn of it, which
 * may begin anew between the two.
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
    this.drop();
    // The second of two at the same place. One elsewhere is a click of its own.
    if (event.detail > 1) return;
    const finish = inThisDashboard(() => this.#onClick(place, event));
    this.#timer = setTimeout(finish, DOUBLE_CLICK_MS);
  };

  readonly doubleClick: Handle = (place, event) => {
    this.drop();
    this.#onDoubleClick(place, event);
  };

  /** What was clicked has become something else. */
  drop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
