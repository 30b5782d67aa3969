/** Gives each new request a signal, and aborts the one of the previous request. */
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
