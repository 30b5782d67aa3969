/** What listeners of each event are given. */
export type EventMap = { [name: string]: unknown[] };

type Listener<Arguments extends unknown[]> = (...given: Arguments) => unknown;

/**
 * Named events with typed arguments. All listeners run, in the order in which they were added,
 * before `fireEvent` returns.
 */
export class Events<Known extends EventMap> {
  readonly #listeners = new Map<keyof Known, Listener<never>[]>();

  /** Adds a listener, until the signal or the returned function takes it away. */
  on<Name extends keyof Known>(
    name: Name,
    listener: Listener<Known[Name]>,
    signal?: AbortSignal,
  ): () => void {
    if (signal?.aborted) return () => undefined;
    this.#listeners.set(name, [...(this.#listeners.get(name) ?? []), listener]);
    const remove = () => this.#remove(name, listener);
    signal?.addEventListener("abort", remove, { once: true });
    return remove;
  }

  once<Name extends keyof Known>(name: Name, listener: Listener<Known[Name]>): () => void {
    const remove = this.on(name, (...given) => {
      remove();
      return listener(...given);
    });
    return remove;
  }

  /** False when a listener returned false, by which it vetoes what the sender would do next. */
  fireEvent<Name extends keyof Known>(name: Name, ...given: Known[Name]): boolean {
    const listeners = (this.#listeners.get(name) ?? []) as Listener<Known[Name]>[];
    const answers = listeners.map((listener) => listener(...given));
    return !answers.includes(false);
  }

  #remove<Name extends keyof Known>(name: Name, listener: Listener<Known[Name]>): void {
    const listeners = this.#listeners.get(name) ?? [];
    const index = listeners.indexOf(listener);
    if (index >= 0) this.#listeners.set(name, listeners.toSpliced(index, 1));
  }
}
