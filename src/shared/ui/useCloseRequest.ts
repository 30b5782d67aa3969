import { useEffect, useEffectEvent } from "react";

interface CloseWatcher {
  onclose: (() => void) | null;
  destroy(): void;
}

/**
 * Calls `onClose` when the user presses Escape or uses the device's back gesture. For parts of the page that
 * can be closed.
 */
export function useCloseRequest(onClose: () => void): void {
  const close = useEffectEvent(onClose);
  useEffect(() => watchCloseRequest(() => close()), []);
}

function watchCloseRequest(close: () => void): () => void {
  const { CloseWatcher } = window as { CloseWatcher?: new () => CloseWatcher };
  if (!CloseWatcher) return watchEscapeKey(close);
  const watcher = new CloseWatcher();
  watcher.onclose = close;
  return () => watcher.destroy();
}

/** For browsers without a `CloseWatcher`, such as Safari and Firefox. Escape calls the last handler. */
const closeHandlers: (() => void)[] = [];

function watchEscapeKey(close: () => void): () => void {
  closeHandlers.push(close);
  // Adding the same listener again has no effect.
  addEventListener("keydown", handleEscape);
  return () => void closeHandlers.splice(closeHandlers.indexOf(close), 1);
}

/** If a dialog is open, does nothing, because Escape then closes the dialog. */
function handleEscape({ key, defaultPrevented }: KeyboardEvent): void {
  if (key !== "Escape" || defaultPrevented || document.querySelector("dialog:modal")) return;
  closeHandlers.at(-1)?.();
}
