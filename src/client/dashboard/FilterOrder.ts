import type { Filter } from "../widgets/Filter.ts";

type Filters = readonly Filter[];

/** Tells which filters hold, while questions that tell of others are on their way or were refused. */
export class FilterOrder {
  /** The present filters, and the question by which they came: older ones know nothing of them. */
  #present: { readonly list: Filters; readonly since: number } = { list: [], since: 0 };
  readonly #before = new WeakMap<Filters, Filters>();
  /** Answers describe the filters anew: here stand the ones that they repeat. */
  readonly #repeated = new WeakMap<Filters, Filters>();

  /** This question tells of these filters. */
  tell(list: Filters, question: number): void {
    if (list !== this.#present.list) this.#present = { list, since: question };
  }

  /** What the answer to this question says of filters is about the present ones. */
  isKnownTo(question: number): boolean {
    return question >= this.#present.since;
  }

  /** The user has chosen them just before this question. */
  isFirstToldBy(question: number): boolean {
    return question === this.#present.since;
  }

  /** The answer to this question has described the filters, of which the question told. */
  noteAnswer(described: Filters, told: Filters, question: number): void {
    this.#repeated.set(described, this.#chosenAs(told));
    this.tell(described, question);
  }

  /** Gives those that hold after some were refused. Those before may have been refused as well. */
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
