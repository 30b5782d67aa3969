import { observeFields } from "../core/observeFields.ts";

interface Hold {
  readonly text: string;
  readonly onCancel: (() => void) | undefined;
}

/** Blocks the screen while anyone waits for something that must not be disturbed. */
export class LoadMask {
  holds: readonly Hold[] = [];

  constructor() {
    observeFields(this);
  }

  /** Blocks input until the returned function is called. With `onCancel`, the user may end the wait. */
  show(text = "", onCancel?: () => void): () => void {
    const hold = { text, onCancel };
    this.holds = [...this.holds, hold];
    return () => {
      this.holds = this.holds.filter((other) => other !== hold);
    };
  }

  /** Blocks input until this is done, whatever comes of it. */
  async until<Result>(done: Promise<Result>, text: string): Promise<Result> {
    const release = this.show(text);
    try {
      return await done;
    } finally {
      release();
    }
  }

  /**
   * Blocks input during this work, unless the user gives up: its signal then tells so, and whatever still
   * comes of it is not waited for.
   */
  async during<Result>(
    work: (givenUp: AbortSignal) => Promise<Result>,
    text: string,
  ): Promise<Result | undefined> {
    const waiting = new AbortController();
    const { signal } = waiting;
    const givenUp = new Promise<undefined>((resolve) =>
      signal.addEventListener("abort", () => resolve(undefined)),
    );
    const release = this.show(text, () => waiting.abort());
    return Promise.race([work(signal), givenUp]).finally(release);
  }

  get isBlocking(): boolean {
    return this.holds.length > 0;
  }

  /** Gives up all that the user need not wait for. */
  get cancel(): (() => void) | undefined {
    const given = this.holds.flatMap(({ onCancel = [] }) => onCancel);
    if (given.length === 0) return undefined;
    return () => {
      for (const giveUp of given) giveUp();
    };
  }

  /** What the newest hold says, among those that say something. */
  get text(): string {
    return this.holds.findLast((hold) => hold.text)?.text ?? "";
  }
}
