import { createContext, useContext, useEffect } from "react";
import type { HostEvents, PageEvents } from "./hostPage.ts";

function findEventBus() {
  return globalThis.orvane?.GlobalEvents ?? globalThis.GlobalEvents;
}

/** Fires an event of the host page. Does nothing if the page has no event bus. */
export function firePageEvent<Name extends keyof HostEvents>(
  name: Name,
  ...event: HostEvents[Name]
): void {
  callPageSafely(() => findEventBus()?.fireEvent?.(name, ...event));
}

/** Calls a function of the host page. Errors are only reported, so that they can't break the view. */
export function callPageSafely(call: () => void): void {
  try {
    call();
  } catch (error) {
    reportError(error);
  }
}

/** The last event of each kind that the host page fired before the view had loaded. */
export const MissedEvents = createContext<Partial<PageEvents>>({});

/**
 * Calls `listener` for each event of this name until the view is unmounted. `listener` must not change
 * between renders.
 */
export function usePageEvent<Name extends keyof PageEvents>(
  name: Name,
  listener: (...event: PageEvents[Name]) => void,
): void {
  const missed = useContext(MissedEvents)[name];
  useEffect(() => {
    if (missed) listener(...missed);
  }, [missed, listener]);
  useEffect(() => {
    const bus = findEventBus();
    bus?.on?.(name, listener);
    return () => bus?.un?.(name, listener);
  }, [name, listener]);
}
