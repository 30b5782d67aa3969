import type { DispatchedAction } from "../../src/embedded/quick-actions/QuickAction.ts";
import { observeFields } from "../../src/shared/core/observeFields.ts";

/** The state of the quick actions: whether they are open, and the action with which they start. */
export class QuickActions {
  isOpen = false;
  dispatchedAction: DispatchedAction | undefined = undefined;
  /** Sets the focus after the quick actions have closed. */
  #moveFocus = () => {};

  constructor() {
    observeFields(this);
  }

  open(dispatchedAction?: DispatchedAction): void {
    const opener = document.activeElement;
    if (!this.isOpen)
      this.setFocusAfterClose(() => opener instanceof HTMLElement && opener.focus());
    this.dispatchedAction = dispatchedAction;
    this.isOpen = true;
  }

  setFocusAfterClose(moveFocus: () => void): void {
    this.#moveFocus = moveFocus;
  }

  close(): void {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.dispatchedAction = undefined;
    // The dashboard can only get the focus after the page has been redrawn.
    setTimeout(this.#moveFocus);
  }
}
