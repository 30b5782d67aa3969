import { observeFields } from "../../shared/core/observeFields.ts";
import type { Layout } from "./Layout.ts";

/** How far a page is scrolled. */
export interface PageScroll {
  /** The page is longer than the screen. */
  readonly isOverflowing: boolean;
  readonly isAtEnd: boolean;
}

/**
 * Pan mode, which users know as "scroll mode". While it is on, drags scroll a long page, even if they start
 * on a widget. Otherwise, drags work on the chart, grid or tab below the finger.
 * Widgets get this state from their host, and style sheets from `--chart-pointers` and `--inner-scrolling`.
 */
export class PanMode {
  readonly #layout: Layout;
  /** The page is longer than the screen. */
  isOverflowing = false;
  isAtEnd = false;
  /** Whether the user wants pan mode. While the whole page fits on the screen, the mode is off anyway. */
  isEnabledByUser = true;

  constructor(layout: Layout) {
    this.#layout = layout;
    observeFields(this);
  }

  /** Whether the user can turn pan mode on or off. */
  get isAvailable(): boolean {
    return this.isOverflowing && this.#layout.pageFillingWidgets.length === 0;
  }

  get isOn(): boolean {
    return this.isAvailable && this.isEnabledByUser;
  }

  /**
   * Whether drags scroll the page instead of the contents of widgets. At the end of the page, they scroll
   * these contents.
   */
  get blocksInnerScrolling(): boolean {
    return this.isOn && !this.isAtEnd;
  }

  toggle(): void {
    this.isEnabledByUser = !this.isEnabledByUser;
  }
}
