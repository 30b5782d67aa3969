import { observeFields } from "./observeFields.ts";

/**
 * A value that is only valid for its current owner object. For example, the selection in an answer becomes
 * undefined when the next answer replaces it.
 */
export class OwnedValue<Value> {
  readonly #owner: () => unknown;
  held: { readonly by: unknown; readonly value: Value } | undefined = undefined;

  constructor(owner: () => unknown) {
    this.#owner = owner;
    observeFields(this);
  }

  get value(): Value | undefined {
    return this.held?.by === this.#owner() ? this.held?.value : undefined;
  }

  set value(value: Value | undefined) {
    this.held = value === undefined ? undefined : { by: this.#owner(), value };
  }
}
