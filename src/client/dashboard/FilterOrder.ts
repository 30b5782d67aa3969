import type { Filter } from "../widgets/Filter.ts";

type Filters = readonly Filter[];

/**
 * Decides which filters apply while the server has not answered a change of them, or after it has refused
 * one.
 */
export class FilterOrder {
  /** The current filters. Answers to requests before `since` don't take them into account. */
  #present: { readonly list: Filters; readonly since: number } = { list: [], since: 0 };
  readonly #before = new WeakMap<Filters, Filters>();
  /**
   * Each answer describes the filters in new objects. This maps them to the filters that its request sent.
   */
  readonly #repeated = new WeakMap<Filters, Filters>();

  /** Call with the filters that this request sends. */
  tell(list: Filters, question: number): void {
    if (list !== this.#present.list) this.#present = { list, since: question };
  }

  /** Whether the answer to this request describes the current filters, not earlier ones. */
  isKnownTo(question: number): boolean {
    return question >= this.#present.since;
  }

  /** Whether this request was the first with the current filters. */
  isFirstToldBy(question: number): boolean {
    return question === this.#present.since;
  }

  /** Call when the answer to this request has described the filters that the request sent. */
  noteAnswer(described: Filters, told: Filters, question: number): void {
    this.#repeated.set(described, this.#chosenAs(told));
    this.tell(described, question);
  }

  /**
   * Returns the filters that apply after some were refused. The ones before them may have been refused, too.
   */
  refuse(refused: Filters, before: Filters, present: Filters): Filters {
    this.#before.set(refused, before);
    return this.#find(present);
  }

  #find(present: Filters): Filters {
    const before = this.#before.get(this.#chosenAs(present));
    return before ? this.#find(before) : present;
  }

  #chosenAs(filters: Filters): Filters {
    return this.#repeated.get(filters) ?? filters;
  }
}
