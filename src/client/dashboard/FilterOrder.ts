import type { Filter } from "../widgets/Filter.ts";

type Filters = readonly Filter[];

/**
 * Decides which filters apply while the server has not answered a change of them, or after it has refused
 * one.
 */
export class FilterOrder {
  /** The current filters. Answers to requests before `since` don't take them into account. */
  #present: { readonly list: Filters; readonly since: number } = { list: [], since: 0 };
  readonly #previousFilters = new WeakMap<Filters, Filters>();
  /**
   * Each answer describes the filters in new objects. This maps them to the filters that its request sent.
   */
  readonly #sentFilters = new WeakMap<Filters, Filters>();

  /** Call with the filters that this request sends. */
  setCurrent(list: Filters, question: number): void {
    if (list !== this.#present.list) this.#present = { list, since: question };
  }

  /** Whether the answer to this request describes the current filters, not earlier ones. */
  hasCurrentFilters(question: number): boolean {
    return question >= this.#present.since;
  }

  /** Whether this request was the first with the current filters. */
  isFirstWithCurrentFilters(question: number): boolean {
    return question === this.#present.since;
  }

  /** Call when the answer to this request has described the filters that the request sent. */
  onAnswered(described: Filters, told: Filters, question: number): void {
    this.#sentFilters.set(described, this.#sentAs(told));
    this.setCurrent(described, question);
  }

  /**
   * Returns the filters that apply after some were refused. The ones before them may have been refused, too.
   */
  revertRefused(refused: Filters, before: Filters, present: Filters): Filters {
    this.#previousFilters.set(refused, before);
    return this.#findAccepted(present);
  }

  #findAccepted(present: Filters): Filters {
    const before = this.#previousFilters.get(this.#sentAs(present));
    return before ? this.#findAccepted(before) : present;
  }

  #sentAs(filters: Filters): Filters {
    return this.#sentFilters.get(filters) ?? filters;
  }
}
