import { inThisDashboard } from "../../host/page.ts";
import type { GridPlace } from "../GridActions.ts";

type Handle = (place: GridPlace, event: MouseEvent) => void;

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
    this.drop();
    // The second click of a double click. Clicks at two different places all have the `detail` 1.
    if (event.detail > 1) return;
    const finish = inThisDashboard(() => this.#onClick(place, event));
    this.#timer = setTimeout(finish, DOUBLE_CLICK_MS);
  };

  readonly doubleClick: Handle = (place, event) => {
    this.drop();
    this.#onDoubleClick(place, event);
  };

  /** Forgets a click that is still waiting. */
  drop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
