import type { Widget } from "./Widget.ts";
import type { WidgetHost } from "./WidgetHost.ts";

/**
 * Creates the states of widgets' contents, and keeps them as long as their widgets exist. Each widget has one
 * state for each class.
 */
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
