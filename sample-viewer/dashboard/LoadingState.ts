import { observeFields } from "../../src/shared/core/observeFields.ts";

/** The reasons why a dashboard or widget is loading. While there is one, a loading mask covers it. */
export class LoadingState {
  reasons: ReadonlySet<unknown> = new Set();

  constructor() {
    observeFields(this);
  }

  get isLoading(): boolean {
    return this.reasons.size > 0;
  }

  /** Shows the mask until the answer has arrived. */
  async trackPromise<Answer>(promise: Promise<Answer>): Promise<Answer> {
    this.begin(promise);
    try {
      return await promise;
    } finally {
      this.end(promise);
    }
  }

  begin(reason: unknown): void {
    this.reasons = new Set([...this.reasons, reason]);
  }

  end(reason: unknown): void {
    this.reasons = new Set([...this.reasons].filter((other) => other !== reason));
  }
}
