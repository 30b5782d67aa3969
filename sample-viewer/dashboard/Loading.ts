import { makeAutoObservable, observableRef } from "mobx";

/** What the figures of the dashboard or of one widget still wait for. */
export class Loading {
  waiting: ReadonlySet<unknown> = new Set();

  constructor() {
    makeAutoObservable(this, { waiting: observableRef }, { autoBind: true });
  }

  get isOn(): boolean {
    return this.waiting.size > 0;
  }

  begin(reason: unknown): void {
    this.waiting = new Set([...this.waiting, reason]);
  }

  end(reason: unknown): void {
    this.waiting = new Set([...this.waiting].filter((other) => other !== reason));
  }
}
