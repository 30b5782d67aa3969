/** If the page were blocked for longer, users would notice it while they scroll or type. */
const MAX_BATCH_MS = 12;

/** Runs many small tasks one after the other, with pauses in which the page can react to the user. */
export class TaskQueue {
  readonly #waiting = new Set<() => void>();
  #timer: ReturnType<typeof setTimeout> | undefined;

  /** Adds a task. The returned function cancels it, unless it has already run. */
  add(work: () => void): () => void {
    this.#waiting.add(work);
    this.#timer ??= setTimeout(this.#runBatch);
    return () => void this.#waiting.delete(work);
  }

  readonly #runBatch = (): void => {
    const end = performance.now() + MAX_BATCH_MS;
    this.#timer = undefined;
    for (const work of this.#waiting) {
      this.#waiting.delete(work);
      try {
        work();
      } catch (error) {
        // If one chart can't be drawn, the others must still appear.
        reportError(error);
      }
      if (performance.now() >= end) break;
    }
    if (this.#waiting.size > 0) this.#timer = setTimeout(this.#runBatch);
  };
}
