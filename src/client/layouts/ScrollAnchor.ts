import type { UIEvent } from "react";

/** After a pause of this length, the page has stopped scrolling. */
const SCROLL_END_MS = 100;

/** Returns the vertical position on the screen at which the user is probably reading. */
function readingPositionIn(page: Element): number {
  const { top, height } = page.getBoundingClientRect();
  return top + height / 3;
}

interface AnchoredPart {
  readonly page: Element;
  readonly part: Element;
  /** The share of the part's height that is above the user's reading position. */
  readonly shareAbove: number;
  /**
   * Whether the user has scrolled an end of this part out of view, although the whole part would fit on the
   * screen.
   */
  readonly isPartlyVisible: boolean;
}

/**
 * When the size of a page changes, its parts move. This class then scrolls the part that the user was reading
 * back into view.
 */
export class ScrollAnchor {
  readonly #partSelector: string;
  /**
   * The part of the page that must stay in view. Undefined while the page is at its top, and should stay
   * there.
   */
  #anchor: AnchoredPart | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /**
   * The scroll position that `restorePosition` has set. Until the user scrolls, the anchor stays the same, so
   * that turning the device back restores the original position.
   */
  #restoredScrollTop: number | undefined;

  constructor(partSelector: string) {
    this.#partSelector = partSelector;
  }

  /** Call when the page was scrolled, by the user or because its size has changed. */
  readonly onScroll = ({ currentTarget: page }: UIEvent): void => {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#updateAnchor(page), SCROLL_END_MS);
  };

  #updateAnchor(page: Element): void {
    if (page.scrollTop === this.#restoredScrollTop) return;
    this.#restoredScrollTop = undefined;
    this.#anchor = page.scrollTop > 0 ? this.#findAnchor(page) : undefined;
  }

  #findAnchor(page: Element): AnchoredPart | undefined {
    const readingPosition = readingPositionIn(page);
    const partsBelow = [...page.querySelectorAll(this.#partSelector)]
      .map((part) => ({ part, box: part.getBoundingClientRect() }))
      .filter(({ box }) => box.bottom > readingPosition);
    // At the end of the page, the user is probably reading the last part.
    if (page.scrollTop + page.clientHeight >= page.scrollHeight - 1) {
      const end = Math.max(...partsBelow.map(({ box }) => box.bottom));
      const last = partsBelow.find(({ box }) => box.bottom === end);
      return last && { page, part: last.part, shareAbove: 1, isPartlyVisible: false };
    }
    const top = Math.min(...partsBelow.map(({ box }) => box.top));
    const first = partsBelow.find(({ box }) => box.top === top);
    if (!first) return undefined;
    const { part, box } = first;
    const pageBox = page.getBoundingClientRect();
    const isPartlyVisible =
      box.height <= pageBox.height && (top < pageBox.top || box.bottom > pageBox.bottom);
    return { page, part, shareAbove: (readingPosition - top) / box.height, isPartlyVisible };
  }

  /**
   * Call when the parts of the page have moved. Scrolls the part that the user was reading back into view.
   */
  readonly restorePosition = (): void => {
    clearTimeout(this.#timer);
    if (!this.#anchor) return;
    const { page, part, shareAbove, isPartlyVisible } = this.#anchor;
    const { top, height } = part.getBoundingClientRect();
    // Don't scroll to a part that is hidden at this page size, or that fills the page.
    if (height === 0 || !part.matches(this.#partSelector)) return;
    page.scrollTop += top + shareAbove * height - readingPositionIn(page);
    if (!isPartlyVisible) part.scrollIntoView({ block: "nearest" });
    this.#restoredScrollTop = page.scrollTop;
  };
}
