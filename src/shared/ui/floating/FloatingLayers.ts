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
  readonly #isPageCovered: () => boolean;
  #closeHandlers: readonly ((cause: CloseCause) => void)[] = [];

  /**
   * `isPageCovered` returns whether something else is above the page, such as the help. New panels wait until
   * it is closed.
   */
  constructor(isPageCovered = () => false) {
    this.#isPageCovered = isPageCovered;
  }

  get isPageCovered(): boolean {
    return this.#isPageCovered();
  }

  /** Registers an open layer. The returned function removes it again. */
  registerLayer(close: (cause: CloseCause) => void): () => void {
    this.#closeHandlers = [...this.#closeHandlers, close];
    return () => {
      this.#closeHandlers = this.#closeHandlers.filter((other) => other !== close);
    };
  }

  closeAll(): void {
    for (const close of this.#closeHandlers.toReversed()) close("left");
  }

  /** Closes the topmost layer. Undefined if no layer is open. */
  get dismissTopLayer(): (() => void) | undefined {
    const closeTopmost = this.#closeHandlers.at(-1);
    return closeTopmost && (() => closeTopmost("back"));
  }
}
