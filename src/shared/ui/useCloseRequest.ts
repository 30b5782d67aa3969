import { useEffect, useEffectEvent } from "react";

interface CloseWatcher {
  onclose: (() => void) | null;
  destroy(): void;
}

/** Takes the Escape key and a device's back gesture for something on the page that has a way back. */
export function useCloseRequest(onClose: () => void): void {
  const close = useEffectEvent(onClose);
  useEffect(() => {
    // Not every browser has it. In the others the button is the way back.
    const { CloseWatcher } = window as { CloseWatcher?: new () => CloseWatcher };
    if (!CloseWatcher) return;
    const watcher = new CloseWatcher();
    watcher.onclose = () => close();
    return () => watcher.destroy();
  }, []);
}
