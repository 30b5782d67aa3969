import { observeFields } from "./observeFields.ts";

/**
 * A value that belongs to one owner object, such as a selection among the rows of an answer. It is undefined
 * as soon as another object has replaced the owner.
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
