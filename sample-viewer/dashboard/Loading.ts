import { observeFields } from "../../src/shared/core/observeFields.ts";

/** What the figures of the dashboard or of one widget still wait for. */
export class Loading {
  waiting: ReadonlySet<unknown> = new Set();

  constructor() {
    observeFields(this);
  }

  get isOn(): boolean {
    return this.waiting.size > 0;
  }

  /** Waits for an answer. */
  async until<Answer>(answer: Promise<Answer>): Promise<Answer> {
    this.begin(answer);
    try {
      return await answer;
    } finally {
      this.end(answer);
    }
  }

  begin(reason: unknown): void {
    this.waiting = new Set([...this.waiting, reason]);
  }

  end(reason: unknown): void {
    this.waiting = new Set([...this.waiting].filter((other) => other !== reason));
  }
}
