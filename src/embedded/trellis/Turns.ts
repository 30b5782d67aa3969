/** Longer would be felt by whoever scrolls or types meanwhile. */
const TURN_MS = 12;

/** Does many small things one after the other, with room between them for the page. */
export class Turns {
  readonly #waiting = new Set<() => void>();
  #timer: ReturnType<typeof setTimeout> | undefined;

  /** Ends with what it returns, if its turn has not come yet. */
  add(work: () => void): () => void {
    this.#waiting.add(work);
    this.#timer ??= setTimeout(this.#take);
    return () => void this.#waiting.delete(work);
  }

  readonly #take = (): void => {
    const end = performance.now() + TURN_MS;
    this.#timer = undefined;
    for (const work of this.#waiting) {
      this.#waiting.delete(work);
      try {
        work();
      } catch (error) {
        // One chart that can't be drawn leaves the others alone.
        reportError(error);
      }
      if (performance.now() >= end) break;
    }
    if (this.#waiting.size > 0) this.#timer = setTimeout(this.#take);
  };
}
