type Change<Value> = (value: Value) => Value;

/**
 * Local changes to data that the server stores. An answer that was requested before a change may still hold
 * the old data, so the change is applied to it again. Applying a change twice must have no further effect.
 */
export class LocalChanges<Value> {
  #changes: readonly Change<Value>[] = [];

  add(change: Change<Value>): void {
    this.#changes = [...this.#changes, change];
  }

  /**
   * Call before sending a request. The returned function adds all changes that are made from now on to the
   * answer.
   */
  collectFutureChanges(): Change<Value> {
    const { length } = this.#changes;
    return (answer) => this.#changes.slice(length).reduce((value, change) => change(value), answer);
  }
}
