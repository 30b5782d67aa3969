/** If the page were blocked for longer, users would notice it while they scroll or type. */
const MAX_BATCH_MS = 12;

/** Runs many small tasks one after the other, with pauses in which the page can react to the user. */
export class TaskQueue {
  readonly #tasks = new Set<() => void>();
  #timer: ReturnType<typeof setTimeout> | undefined;

  /** Adds a task. The returned function cancels it, unless it has already run. */
  add(task: () => void): () => void {
    this.#tasks.add(task);
    this.#timer ??= setTimeout(this.#runBatch);
    return () => void this.#tasks.delete(task);
  }

  readonly #runBatch = (): void => {
    const end = performance.now() + MAX_BATCH_MS;
    this.#timer = undefined;
    for (const task of this.#tasks) {
      this.#tasks.delete(task);
      try {
        task();
      } catch (error) {
        // If one chart can't be drawn, the others must still appear.
        reportError(error);
      }
      if (performance.now() >= end) break;
    }
    if (this.#tasks.size > 0) this.#timer = setTimeout(this.#runBatch);
  };
}
