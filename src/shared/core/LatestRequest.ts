/**
 * Lets only the latest request continue. `nextSignal` returns the signal for a new request, and aborts the
 * previous one.
 */
export class LatestRequest {
  #current: AbortController | undefined;

  nextSignal(): AbortSignal {
    this.#current?.abort();
    this.#current = new AbortController();
    return this.#current.signal;
  }

  abort(): void {
    this.#current?.abort();
    this.#current = undefined;
  }
}
