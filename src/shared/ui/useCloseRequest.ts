import { useEffect, useEffectEvent } from "react";

interface CloseWatcher {
  onclose: (() => void) | null;
  destroy(): void;
}

/** Takes the Escape key and a device's back gesture for something on the page that has a way back. */
export function useCloseRequest(onClose: () => void): void {
  const close = useEffectEvent(onClose);
  useEffect(() => watch(() => close()), []);
}

function watch(close: () => void): () => void {
  const { CloseWatcher } = window as { CloseWatcher?: new () => CloseWatcher };
  if (!CloseWatcher) return watchKey(close);
  const watcher = new CloseWatcher();
  watcher.onclose = close;
  return () => watcher.destroy();
}

/** What the key closes in browsers that leave it to the page, such as Safari and Firefox. */
const closers: (() => void)[] = [];

function watchKey(close: () => void): () => void {
  closers.push(close);
  // It is added once, however often.
  addEventListener("keydown", closeLast);
  return () => void closers.splice(closers.indexOf(close), 1);
}

/** What came last goes first. A dialog above takes the key for itself. */
function closeLast({ key, defaultPrevented }: KeyboardEvent): void {
  if (key !== "Escape" || defaultPrevented || document.querySelector("dialog:modal")) return;
  closers.at(-1)?.();
}
