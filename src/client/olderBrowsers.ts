/*
 * Adds functions that the oldest supported browsers lack. `tests/olderBrowsers.test.ts` reports everything
 * else that is too new for them.
 */

// Available since Safari 17.4, Chrome 116 and Firefox 124.
AbortSignal.any ??= (signals) => {
  const end = new AbortController();
  for (const signal of signals) {
    const stop = () => end.abort(signal.reason);
    if (signal.aborted) stop();
    else signal.addEventListener("abort", stop, { signal: end.signal });
  }
  return end.signal;
};

// Available since Safari 17.4.
Element.prototype.checkVisibility ??= function (this: Element, { checkVisibilityCSS } = {}) {
  const isHidden = checkVisibilityCSS && getComputedStyle(this).visibility === "hidden";
  return !isHidden && this.getClientRects().length > 0;
};

/** The copy of each open popover. It is in the open dialog, which would hide the popover itself. */
const copies = new WeakMap<HTMLElement, Element>();

// Available since Safari 17, Chrome 114 and Firefox 125.
HTMLElement.prototype.showPopover ??= function (this: HTMLElement) {
  // Copy the popover later, because the caller positions it right after this call.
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
