import { log } from "./log.ts";

/** What listeners of each event are given. */
export type EventMap = { [name: string]: unknown[] };

type Listener<Arguments extends unknown[]> = (...given: Arguments) => unknown;

/** One listener may be added more than once, and each time is taken away by itself. */
interface Entry {
  readonly listener: Listener<never>;
}

/**
 * Named events with typed arguments. All listeners run, in the order in which they were added,
 * before `fireEvent` returns. One that fails is no reason for the others not to hear.
 */
export class Events<Known extends EventMap> {
  readonly #listeners = new Map<keyof Known, readonly Entry[]>();

  /** Adds a listener, until the signal or the returned function takes it away. */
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

  /** False when a listener returned false, by which it vetoes what the sender would do next. */
  fireEvent<Name extends keyof Known>(name: Name, ...given: Known[Name]): boolean {
    let isVetoed = false;
    for (const entry of this.#entries(name)) {
      // An earlier listener may have taken this one away.
      if (!this.#entries(name).includes(entry)) continue;
      const listener = entry.listener as Listener<Known[Name]>;
      if (answerOf(() => listener(...given)) === false) isVetoed = true;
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

function answerOf(ask: () => unknown): unknown {
  try {
    return ask();
  } catch (error) {
    log.error("A listener failed", error);
    return undefined;
  }
}
