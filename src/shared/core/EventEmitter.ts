import { log } from "./log.ts";

/** The names of events, with the arguments that their listeners get. */
export type EventMap = { [name: string]: unknown[] };

type Listener<Arguments extends unknown[]> = (...given: Arguments) => unknown;

/**
 * An object of its own for each call of `on`. If the same function was added twice, only one of them is
 * removed.
 */
interface Entry {
  readonly listener: Listener<never>;
}

/**
 * Typed events. Listeners run synchronously, in the order in which they were added. If one throws, the others
 * still run.
 */
export class EventEmitter<Known extends EventMap> {
  readonly #listeners = new Map<keyof Known, readonly Entry[]>();

  /** Adds a listener. The signal or the returned function removes it. */
  on<Name extends keyof Known>(
    name: Name,
    listener: Listener<Known[Name]>,
    signal?: AbortSignal,
  ): () => void {
    if (signal?.aborted) return () => undefined;
    const entry = { listener };
    this.#listeners.set(name, [...this.#entries(name), entry]);
    const remove = () => this.#remove(name, entry);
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

  /** Returns false if a listener has vetoed the event by returning false. */
  fireEvent<Name extends keyof Known>(name: Name, ...given: Known[Name]): boolean {
    let isVetoed = false;
    for (const entry of this.#entries(name)) {
      // An earlier listener may have removed this one.
      if (!this.#entries(name).includes(entry)) continue;
      const listener = entry.listener as Listener<Known[Name]>;
      if (callListener(() => listener(...given)) === false) isVetoed = true;
    }
    return !isVetoed;
  }

  #entries(name: keyof Known): readonly Entry[] {
    return this.#listeners.get(name) ?? [];
  }

  #remove(name: keyof Known, entry: Entry): void {
    this.#listeners.set(
      name,
      this.#entries(name).filter((other) => other !== entry),
    );
  }
}

function callListener(ask: () => unknown): unknown {
  try {
    return ask();
  } catch (error) {
    log.error("A listener failed", error);
    return undefined;
  }
}
