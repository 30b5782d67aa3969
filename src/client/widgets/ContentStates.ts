import type { Widget } from "./Widget.ts";
import type { WidgetHost } from "./WidgetHost.ts";

/** Creates and keeps the states of widgets' contents: one per widget and class. */
export class ContentStates {
  readonly #host: WidgetHost;
  readonly #states = new WeakMap<Widget, Map<unknown, unknown>>();

  constructor(host: WidgetHost) {
    this.#host = host;
  }

  readonly getOrCreate: WidgetHost["contentOf"] = (widget, Kind) => {
    const states = this.#states.get(widget) ?? new Map<unknown, unknown>();
    this.#states.set(widget, states);
    const state = states.get(Kind) ?? new Kind(widget, this.#host);
    states.set(Kind, state);
    return state as InstanceType<typeof Kind>;
  };
}
