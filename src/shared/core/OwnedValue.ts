import { observeFields } from "./observeFields.ts";

/**
 * A value that belongs to another object, and becomes undefined when that object is replaced. For example,
 * what the user has selected in an answer is forgotten when the next answer arrives.
 */
export class OwnedValue<Value> {
  readonly #getOwner: () => unknown;
  owned: { readonly owner: unknown; readonly value: Value } | undefined = undefined;

  constructor(getOwner: () => unknown) {
    this.#getOwner = getOwner;
    observeFields(this);
  }

  get value(): Value | undefined {
    return this.owned?.owner === this.#getOwner() ? this.owned?.value : undefined;
  }

  set value(value: Value | undefined) {
    this.owned = value === undefined ? undefined : { owner: this.#getOwner(), value };
  }
}
