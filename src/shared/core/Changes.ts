type Change<Value> = (value: Value) => Value;

/**
 * What was changed in something that the server keeps. Answers come late and in any order, so one that was
 * asked for before a change may not tell of it yet: what was done since counts, and is done to it once more.
 * A change that it does tell of comes to nothing.
 */
export class Changes<Value> {
  #all: readonly Change<Value>[] = [];

  add(change: Change<Value>): void {
    this.#all = [...this.#all, change];
  }

  /** Call it before asking. Gives what does all later changes to the answer. */
  fromNow(): Change<Value> {
    const { length } = this.#all;
    return (answer) => this.#all.slice(length).reduce((value, change) => change(value), answer);
  }
}
