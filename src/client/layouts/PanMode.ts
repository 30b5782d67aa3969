import { observeFields } from "../../shared/core/observeFields.ts";
import type { Layout } from "./Layout.ts";

/** How far a page has got on the screen. */
export interface PageScroll {
  /** It is longer than the screen. */
  readonly isOverflowing: boolean;
  /** It can't be moved any further. */
  readonly isAtEnd: boolean;
}

/**
 * On a page that is longer than the screen, a finger either moves the page, wherever it lies, or
 * works on the chart, grid or tab beneath it. Widgets learn it from their host, and style sheets from
 * `--chart-pointers` and `--inner-scrolling`.
 */
export class PanMode {
  readonly #layout: Layout;
  /** The page is longer than the screen. */
  isOverflowing = false;
  isAtEnd = false;
  /** The user's last choice. It counts again when the page has become too long once more. */
  isWanted = true;

  constructor(layout: Layout) {
    this.#layout = layout;
    observeFields(this);
  }

  /** There is something to choose between. */
  get isOffered(): boolean {
    return this.isOverflowing && this.#layout.filling.length === 0;
  }

  get isOn(): boolean {
    return this.isOffered && this.isWanted;
  }

  /** Nothing inside the page scrolls: a finger moves the page first, as far as it goes. */
  get isHolding(): boolean {
    return this.isOn && !this.isAtEnd;
  }

  toggle(): void {
    this.isWanted = !this.isWanted;
  }
}
