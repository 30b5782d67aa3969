import { observeFields } from "../../shared/core/observeFields.ts";
import type { Layout } from "./Layout.ts";

/** How far a page is scrolled. */
export interface PageScroll {
  /** The page is longer than the screen. */
  readonly isOverflowing: boolean;
  /** The page is scrolled to its end. */
  readonly isAtEnd: boolean;
}

/**
 * Scroll mode, for a page that is longer than the screen. While it is on, drags scroll the page, even if they
 * start on a widget. Otherwise, they work on the chart, grid or tab below the finger. Widgets get this state
 * from their host, and style sheets from `--chart-pointers` and `--inner-scrolling`.
 */
export class PanMode {
  readonly #layout: Layout;
  /** The page is longer than the screen. */
  isOverflowing = false;
  isAtEnd = false;
  /** The user's last choice. It is kept while the page is not longer than the screen. */
  isWanted = true;

  constructor(layout: Layout) {
    this.#layout = layout;
    observeFields(this);
  }

  /** Whether the user can turn scroll mode on or off. */
  get isOffered(): boolean {
    return this.isOverflowing && this.#layout.filling.length === 0;
  }

  get isOn(): boolean {
    return this.isOffered && this.isWanted;
  }

  /** Whether the contents of widgets can't scroll, because the page itself can still scroll. */
  get blocksInnerScrolling(): boolean {
    return this.isOn && !this.isAtEnd;
  }

  toggle(): void {
    this.isWanted = !this.isWanted;
  }
}
