import { log } from "./log.ts";

/** The names of events, with the arguments that their listeners get. */
export type EventMap = { [name: string]: unknown[] };

type Listener<Arguments extends unknown[]> = (...args: Arguments) => unknown;

/**
 * Each call of `on` creates one. Therefore, if a function was added twice, each of them can be removed
 * separately.
 */
interface Registration {
  readonly listener: Listener<never>;
}

/**
 * Typed events. Listeners run synchronously, in the order in which they were added. If one throws, the others
 * still run.
 */
export class EventEmitter<Events extends EventMap> {
  readonly #listeners = new Map<keyof Events, readonly Registration[]>();

  /** Adds a listener. The signal or the returned function removes it. */
  on<Name extends keyof Events>(
    name: Name,
    listener: Listener<Events[Name]>,
    signal?: AbortSignal,
  ): () => void {
    if (signal?.aborted) return () => undefined;
    const registration = { listener };
    this.#listeners.set(name, [...this.#getRegistrations(name), registration]);
    const remove = () => this.#removeRegistration(name, registration);
    signal?.addEventListener("abort", remove, { once: true });
    return remove;
  }

  once<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): () => void {
    const remove = this.on(name, (...args) => {
      remove();
      return listener(...args);
    });
    return remove;
  }

  /** Returns false if a listener has vetoed the event by returning false. */
  fireEvent<Name extends keyof Events>(name: Name, ...args: Events[Name]): boolean {
    let isVetoed = false;
    for (const registration of this.#getRegistrations(name)) {
      // An earlier listener may have removed this one.
      if (!this.#getRegistrations(name).includes(registration)) continue;
      const listener = registration.listener as Listener<Events[Name]>;
      if (callListener(() => listener(...args)) === false) isVetoed = true;
    }
    return !isVetoed;
  }

  #getRegistrations(name: keyof Events): readonly Registration[] {
    return this.#listeners.get(name) ?? [];
  }

  #removeRegistration(name: keyof Events, registration: Registration): void {
    this.#listeners.set(
      name,
      this.#getRegistrations(name).filter((other) => other !== registration),
    );
  }
}

function callListener(call: () => unknown): unknown {
  try {
    return call();
  } catch (error) {
    log.error("A listener failed", error);
    return undefined;
  }
}
