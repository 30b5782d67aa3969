import { observeFields } from "./observeFields.ts";

/**
 * A value that is only valid for its current owner object. For example, the selection in an answer becomes
 * undefined when the next answer replaces it.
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
