import type { Filter } from "../widgets/Filter.ts";

type Filters = readonly Filter[];

/** Keeps track of the dashboard's filters while changes of them wait for their answers or are refused. */
export class FilterOrder {
  /** The current filters, and the number of the first request that has sent them. */
  #current: { readonly list: Filters; readonly since: number } = { list: [], since: 0 };
  readonly #previousFilters = new WeakMap<Filters, Filters>();
  /**
   * Each answer describes the filters in new objects. This maps these objects to the filters that the request
   * has sent.
   */
  readonly #sentFilters = new WeakMap<Filters, Filters>();

  /** Call when a request sends these filters. */
  setCurrentFilters(filters: Filters, requestNumber: number): void {
    if (filters !== this.#current.list) this.#current = { list: filters, since: requestNumber };
  }

  /** Whether the request with this number has sent the current filters, not earlier ones. */
  wasSentWithCurrentFilters(requestNumber: number): boolean {
    return requestNumber >= this.#current.since;
  }

  /** Whether the request with this number was the first that has sent the current filters. */
  wasFirstWithCurrentFilters(requestNumber: number): boolean {
    return requestNumber === this.#current.since;
  }

  /**
   * Call when an answer contains the filters. `answerFilters` are new objects for the same filters as
   * `sentFilters`.
   */
  setFiltersFromAnswer(answerFilters: Filters, sentFilters: Filters, requestNumber: number): void {
    this.#sentFilters.set(answerFilters, this.#toSentFilters(sentFilters));
    this.setCurrentFilters(answerFilters, requestNumber);
  }

  /**
   * Call when the server has refused a change of the filters. Returns the newest filters that it has not
   * refused.
   */
  findFiltersAfterRefusal(
    refusedFilters: Filters,
    previousFilters: Filters,
    currentFilters: Filters,
  ): Filters {
    this.#previousFilters.set(refusedFilters, previousFilters);
    return this.#findAcceptedFilters(currentFilters);
  }

  #findAcceptedFilters(filters: Filters): Filters {
    const previousFilters = this.#previousFilters.get(this.#toSentFilters(filters));
    return previousFilters ? this.#findAcceptedFilters(previousFilters) : filters;
  }

  #toSentFilters(filters: Filters): Filters {
    return this.#sentFilters.get(filters) ?? filters;
  }
}
