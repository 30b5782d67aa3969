/*
 * What the oldest browsers lack that the client runs in, in a few lines each. Whatever else is younger
 * than they are, `tests/olderBrowsers.test.ts` names when it is used.
 */

// Safari 17.4, Chrome 116, Firefox 124
AbortSignal.any ??= (signals) => {
  const end = new AbortController();
  for (const signal of signals) {
    const stop = () => end.abort(signal.reason);
    if (signal.aborted) stop();
    else signal.addEventListener("abort", stop, { signal: end.signal });
  }
  return end.signal;
};

// Safari 17.4
Element.prototype.checkVisibility ??= function (this: Element, { checkVisibilityCSS } = {}) {
  const isHidden = checkVisibilityCSS && getComputedStyle(this).visibility === "hidden";
  return !isHidden && this.getClientRects().length > 0;
};

/** What stands in for popovers in the dialogs that would hide them. */
const copies = new WeakMap<HTMLElement, Element>();

// Safari 17, Chrome 114, Firefox 125
HTMLElement.prototype.showPopover ??= function (this: HTMLElement) {
  // By then it has its place.
  queueMicrotask(() => {
    const dialog = [...document.querySelectorAll("dialog:modal")].at(-1);
    if (!dialog || !this.isConnected) return;
    const copy = this.cloneNode(true) as Element;
    copies.set(this, copy);
    dialog.append(copy);
  });
};
HTMLElement.prototype.hidePopover ??= function (this: HTMLElement) {
  copies.get(this)?.remove();
};
