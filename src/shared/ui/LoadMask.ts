import { observeFields } from "../core/observeFields.ts";

interface Blocker {
  readonly text: string;
  readonly onCancel: (() => void) | undefined;
}

/** Blocks the screen while the user must wait. */
export class LoadMask {
  blockers: readonly Blocker[] = [];

  constructor() {
    observeFields(this);
  }

  /** Blocks input until the returned function is called. With `onCancel`, the user can cancel the wait. */
  show(text = "", onCancel?: () => void): () => void {
    const blocker = { text, onCancel };
    this.blockers = [...this.blockers, blocker];
    return () => {
      this.blockers = this.blockers.filter((other) => other !== blocker);
    };
  }

  /** Blocks input until the promise settles. */
  async showUntil<Result>(promise: Promise<Result>, text: string): Promise<Result> {
    const release = this.show(text);
    try {
      return await promise;
    } finally {
      release();
    }
  }

  /**
   * Blocks input until the work is done. If the user cancels, aborts the signal and returns undefined at
   * once.
   */
  async runCancellable<Result>(
    work: (cancelSignal: AbortSignal) => Promise<Result>,
    text: string,
  ): Promise<Result | undefined> {
    const controller = new AbortController();
    const { signal } = controller;
    const cancelled = new Promise<undefined>((resolve) =>
      signal.addEventListener("abort", () => resolve(undefined)),
    );
    const release = this.show(text, () => controller.abort());
    return Promise.race([work(signal), cancelled]).finally(release);
  }

  get isBlocking(): boolean {
    return this.blockers.length > 0;
  }

  /** Cancels all work that the user can cancel. Undefined if there is none. */
  get cancel(): (() => void) | undefined {
    const cancelHandlers = this.blockers.flatMap(({ onCancel = [] }) => onCancel);
    if (cancelHandlers.length === 0) return undefined;
    return () => {
      for (const handler of cancelHandlers) handler();
    };
  }

  /**
   * The text on the mask. If several calls of `show` are active, this is the latest text that is not empty.
   */
  get text(): string {
    return this.blockers.findLast((blocker) => blocker.text)?.text ?? "";
  }
}
