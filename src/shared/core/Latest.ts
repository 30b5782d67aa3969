/** Lets only the newest of several like questions be answered: asking again ends the one before. */
export class Latest {
  #current: AbortController | undefined;

  next(): AbortSignal {
    this.#current?.abort();
    this.#current = new AbortController();
    return this.#current.signal;
  }

  end(): void {
    this.#current?.abort();
    this.#current = undefined;
  }
}
