/**
 * Why a layer is to close: the user dismissed it by a tap beside it, or went back by a gesture or the
 * Escape key, which may lead back within the layer first. Or the page beneath was left: then nothing
 * may be sent for it any more.
 */
export type CloseCause = "dismissed" | "back" | "left";

/** The menus and panels that float over the page, so that leaving a page or going back closes them. */
export class FloatingLayers {
  readonly #isCovered: () => boolean;
  #closers: readonly ((cause: CloseCause) => void)[] = [];

  /** `isCovered` tells whether something else lies over the page, until which is closed panels wait. */
  constructor(isCovered = () => false) {
    this.#isCovered = isCovered;
  }

  get isCovered(): boolean {
    return this.#isCovered();
  }

  /** Takes note of an open layer until the returned function is called. */
  add(close: (cause: CloseCause) => void): () => void {
    this.#closers = [...this.#closers, close];
    return () => {
      this.#closers = this.#closers.filter((other) => other !== close);
    };
  }

  closeAll(): void {
    for (const close of this.#closers.toReversed()) close("left");
  }

  /** For going back, which closes a layer before it leaves the page. */
  get dismissUppermost(): (() => void) | undefined {
    const uppermost = this.#closers.at(-1);
    return uppermost && (() => uppermost("back"));
  }
}
