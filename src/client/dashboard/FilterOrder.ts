import type { Filter } from "../widgets/Filter.ts";

type Filters = readonly Filter[];

/** Keeps track of the dashboard's filters while changes of them wait for their answers or are refused. */
export class FilterOrder {
  /** The current filters. Requests before the one with the number `since` were sent with other filters. */
  #present: { readonly list: Filters; readonly since: number } = { list: [], since: 0 };
  readonly #previousFilters = new WeakMap<Filters, Filters>();
  /**
   * Each answer describes the filters in new objects. This maps these objects to the filters that the request
   * has sent.
   */
  readonly #sentFilters = new WeakMap<Filters, Filters>();

  /** Call with the filters that this request sends. */
  setCurrent(list: Filters, question: number): void {
    if (list !== this.#present.list) this.#present = { list, since: question };
  }

  /** Whether the request with this number has sent the current filters, not earlier ones. */
  hasCurrentFilters(question: number): boolean {
    return question >= this.#present.since;
  }

  /** Whether the request with this number was the first that has sent the current filters. */
  isFirstWithCurrentFilters(question: number): boolean {
    return question === this.#present.since;
  }

  /**
   * Call when an answer contains the filters. `answerFilters` are new objects for the same filters as
   * `sentFilters`.
   */
  onAnswered(described: Filters, told: Filters, question: number): void {
    this.#sentFilters.set(described, this.#sentAs(told));
    this.setCurrent(described, question);
  }

  /**
   * Returns the filters that apply after a change of them was refused. If the filters before this change were
   * refused as well, goes back further.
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
