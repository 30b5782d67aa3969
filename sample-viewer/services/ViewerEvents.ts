import type { EventBus, HostEvents } from "../../src/embedded/host/hostPage.ts";

type Hear = (...event: never) => void;

/** Passes events from the embedded views to the page, and back. */
export class ViewerEvents implements EventBus {
  readonly #listeners = new Map<keyof HostEvents, readonly Hear[]>();

  fireEvent<Name extends keyof HostEvents>(name: Name, ...event: HostEvents[Name]): void {
    for (const hear of this.#listeners.get(name) ?? []) {
      (hear as (...event: HostEvents[Name]) => void)(...event);
    }
  }

  on<Name extends keyof HostEvents>(name: Name, hear: (...event: HostEvents[Name]) => void): void {
    this.#listeners.set(name, [...(this.#listeners.get(name) ?? []), hear]);
  }

  un<Name extends keyof HostEvents>(name: Name, hear: (...event: HostEvents[Name]) => void): void {
    const others = (this.#listeners.get(name) ?? []).filter((listener) => listener !== hear);
    this.#listeners.set(name, others);
  }
}
