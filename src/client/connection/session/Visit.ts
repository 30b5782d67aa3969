/**
 * One person's time at one data set of one server, from the sign-in until he or she leaves. It goes
 * on through lost connections. Whatever the client makes for this person ends with it.
 */
export class Visit {
  /** Names the person and the place, and is the same when he or she comes again. */
  name: string;
  #formerNames: readonly string[] = [];
  readonly #ending = new AbortController();

  constructor(name: string) {
    this.name = name;
  }

  /** The server has the data set at another place by now. What was named after the old one stays its own. */
  move(from: string, to: string): void {
    this.#formerNames = [...this.#formerNames, this.name];
    this.name = this.name.replace(from, to);
  }

  isNamed(name: string): boolean {
    return name === this.name || this.#formerNames.includes(name);
  }

  get ended(): AbortSignal {
    return this.#ending.signal;
  }

  end(): void {
    this.#ending.abort();
  }
}
