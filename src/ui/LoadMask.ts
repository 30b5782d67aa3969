import { makeAutoObservable, observableRef } from "mobx";

type Hold = { readonly text: string; readonly isInvisible: boolean };

/** Blocks the screen while anyone waits for something that must not be disturbed. */
export class LoadMask {
  holds: readonly Hold[] = [];

  constructor() {
    makeAutoObservable(this, { holds: observableRef }, { autoBind: true });
  }

  /** Blocks input until the returned function is called; an invisible hold shows no sign of it. */
  show(text = "", { invisible = false }: { invisible?: boolean } = {}): () => void {
    const hold: Hold = { text, isInvisible: invisible };
    this.holds = [...this.holds, hold];
    return () => this.#release(hold);
  }

  get isBlocking(): boolean {
    return this.holds.length > 0;
  }

  get isVisible(): boolean {
    return this.holds.some((hold) => !hold.isInvisible);
  }

  /** What the newest hold says, among those that say something. */
  get text(): string {
    return this.holds.findLast((hold) => !hold.isInvisible && hold.text)?.text ?? "";
  }

  #release(hold: Hold): void {
    this.holds = this.holds.filter((other) => other !== hold);
  }
}
