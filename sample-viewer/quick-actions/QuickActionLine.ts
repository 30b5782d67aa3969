import type { DispatchedAction } from "../../src/embedded/quick-actions/QuickAction.ts";
import { observeFields } from "../../src/shared/core/observeFields.ts";

/** What the page knows of the quick actions: whether they are open, and what it wants of them. */
export class QuickActionLine {
  isOpen = false;
  dispatchedAction: DispatchedAction | undefined = undefined;
  /** Where the keyboard goes on afterwards. */
  #goOn = () => {};

  constructor() {
    observeFields(this);
  }

  open(dispatchedAction?: DispatchedAction): void {
    const opener = document.activeElement;
    if (!this.isOpen) this.leadTo(() => opener instanceof HTMLElement && opener.focus());
    this.dispatchedAction = dispatchedAction;
    this.isOpen = true;
  }

  leadTo(goOn: () => void): void {
    this.#goOn = goOn;
  }

  close(): void {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.dispatchedAction = undefined;
    // The dashboard can take the focus only after the page is drawn again.
    setTimeout(this.#goOn);
  }
}
