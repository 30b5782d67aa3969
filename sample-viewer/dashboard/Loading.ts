import { observeFields } from "../../src/shared/core/observeFields.ts";

/** The reasons why a dashboard or widget is loading. While there is one, a loading mask covers it. */
export class Loading {
  waiting: ReadonlySet<unknown> = new Set();

  constructor() {
    observeFields(this);
  }

  get isOn(): boolean {
    return this.waiting.size > 0;
  }

  /** Shows the mask until the answer has arrived. */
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
