/** The menus and panels that float over the page, so that leaving a page or going back closes them. */
export class FloatingLayers {
  #closers: readonly (() => void)[] = [];

  /** Takes note of an open layer until the returned function is called. */
  add(close: () => void): () => void {
    this.#closers = [...this.#closers, close];
    return () => {
      this.#closers = this.#closers.filter((other) => other !== close);
    };
  }

  /** Closes the layer on top; tells whether there was one. */
  closeLast(): boolean {
    const close = this.#closers.at(-1);
    close?.();
    return close !== undefined;
  }

  closeAll(): void {
    for (const close of this.#closers.toReversed()) close();
  }
}
