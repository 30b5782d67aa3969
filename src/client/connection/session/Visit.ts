/**
 * A user's time at one data set, from the sign-in until they leave. Lost connections don't end it. Everything
 * that the client creates for this user ends with it.
 */
export class Visit {
  /**
   * Identifies the user and the data set, such as "demo 0 https://dashboards.example.com". The same at each
   * visit.
   */
  name: string;
  #formerNames: readonly string[] = [];
  readonly #ending = new AbortController();

  constructor(name: string) {
    this.name = name;
  }

  /**
   * Call when the key of the data set has changed, which is part of the visit's name. Data stored under the
   * old name still belongs to this visit.
   */
  changeDataSetKey(from: string, to: string): void {
    this.#formerNames = [...this.#formerNames, this.name];
    this.name = this.name.replace(from, to);
  }

  hasName(name: string): boolean {
    return name === this.name || this.#formerNames.includes(name);
  }

  get ended(): AbortSignal {
    return this.#ending.signal;
  }

  end(): void {
    this.#ending.abort();
  }
}
