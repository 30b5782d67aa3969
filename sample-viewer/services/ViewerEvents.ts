import type { EventBus, HostEvents } from "../../src/embedded/host/hostPage.ts";

type Listener = (...event: never) => void;

/** Passes events from the embedded views to the page, and back. */
export class ViewerEvents implements EventBus {
  readonly #listeners = new Map<keyof HostEvents, readonly Listener[]>();

  fireEvent<Name extends keyof HostEvents>(name: Name, ...event: HostEvents[Name]): void {
    for (const listener of this.#listeners.get(name) ?? []) {
      (listener as (...event: HostEvents[Name]) => void)(...event);
    }
  }

  on<Name extends keyof HostEvents>(
    name: Name,
    listener: (...event: HostEvents[Name]) => void,
  ): void {
    this.#listeners.set(name, [...(this.#listeners.get(name) ?? []), listener]);
  }

  un<Name extends keyof HostEvents>(
    name: Name,
    listener: (...event: HostEvents[Name]) => void,
  ): void {
    const others = (this.#listeners.get(name) ?? []).filter((other) => other !== listener);
    this.#listeners.set(name, others);
  }
}
