/** Gives each new request a signal, and aborts the one of the previous request. */
export class LatestRequest {
  #current: AbortController | undefined;

  next(): AbortSignal {
    this.#current?.abort();
    this.#current = new AbortController();
    return this.#current.signal;
  }

  abort(): void {
    this.#current?.abort();
    this.#current = undefined;
  }
}
