import { makeAutoObservable, observableRef } from "mobx";

/** Blocks the screen while anyone waits for something that must not be disturbed. */
export class LoadMask {
  holds: readonly { readonly text: string }[] = [];

  constructor() {
    makeAutoObservable(this, { holds: observableRef }, { autoBind: true });
  }

  /** Blocks input until the returned function is called. */
  show(text = ""): () => void {
    const hold = { text };
    this.holds = [...this.holds, hold];
    return () => {
      this.holds = this.holds.filter((other) => other !== hold);
    };
  }

  get isBlocking(): boolean {
    return this.holds.length > 0;
  }

  /** What the newest hold says, among those that say something. */
  get text(): string {
    return this.holds.findLast((hold) => hold.text)?.text ?? "";
  }
}
