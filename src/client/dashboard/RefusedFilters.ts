import type { Filter } from "../widgets/Filter.ts";

type Filters = readonly Filter[];

/** Finds the filters that hold when the server has not taken the present ones. */
export class RefusedFilters {
  readonly #before = new WeakMap<Filters, Filters>();
  /** Answers describe the filters anew: here stand the ones that they repeat. */
  readonly #repeated = new WeakMap<Filters, Filters>();

  /** An answer has described these filters, of which its question told. */
  noteAnswer(described: Filters, told: Filters): void {
    this.#repeated.set(described, this.#chosenAs(told));
  }

  refuse(refused: Filters, before: Filters): void {
    this.#before.set(refused, before);
  }

  /** Those before may have been refused as well by now. */
  find(present: Filters): Filters {
    const before = this.#before.get(this.#chosenAs(present));
    return before ? this.find(before) : present;
  }

  #chosenAs(filters: Filters): Filters {
    return this.#repeated.get(filters) ?? filters;
  }
}
