interface Trace {
  readonly traceId: string;
  readonly operationName: string;
  /** In milliseconds. */
  readonly duration: number;
}

const MAX_TRACES = 200;

/** The durations of the web viewer's latest requests, with the newest first. */
export class Traces {
  #newest: readonly Trace[] = [];

  add(operationName: string, duration: number): void {
    const rounded = Math.round(duration * 10) / 10;
    const trace = { traceId: crypto.randomUUID(), operationName, duration: rounded };
    this.#newest = [trace, ...this.#newest].slice(0, MAX_TRACES);
  }

  toJSON(): readonly Trace[] {
    return this.#newest;
  }
}
