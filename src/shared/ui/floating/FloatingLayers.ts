/**
 * Why a layer must close:
 *
 * - "dismissed": the user has tapped beside it.
 * - "back": the user has pressed Escape or gone back. The layer may first go back to its own previous page.
 * - "left": the user has left the page below. The layer must not send anything.
 */
export type CloseCause = "dismissed" | "back" | "left";

/** The open menus and panels above a page. They close when the user goes back or leaves the page. */
export class FloatingLayers {
  readonly #isCovered: () => boolean;
  #closers: readonly ((cause: CloseCause) => void)[] = [];

  /**
   * `isPageCovered` returns whether something else is above the page, such as the help. New panels wait until
   * it is closed.
   */
  constructor(isCovered = () => false) {
    this.#isCovered = isCovered;
  }

  get isCovered(): boolean {
    return this.#isCovered();
  }

  /** Registers an open layer. The returned function removes it again. */
  add(close: (cause: CloseCause) => void): () => void {
    this.#closers = [...this.#closers, close];
    return () => {
      this.#closers = this.#closers.filter((other) => other !== close);
    };
  }

  closeAll(): void {
    for (const close of this.#closers.toReversed()) close("left");
  }

  /** Closes the topmost layer. Undefined if no layer is open. */
  get dismissUppermost(): (() => void) | undefined {
    const uppermost = this.#closers.at(-1);
    return uppermost && (() => uppermost("back"));
  }
}
