import { createContext, useContext, useEffect } from "react";
import type { HostEvents, PageEvents } from "./hostPage.ts";

function findBus() {
  return globalThis.orvane?.GlobalEvents ?? globalThis.GlobalEvents;
}

/** Tells the page that something has happened, if it wants to know. */
export function tellPage<Name extends keyof HostEvents>(
  name: Name,
  ...event: HostEvents[Name]
): void {
  callPage(() => findBus()?.fireEvent?.(name, ...event));
}

/** What fails in the page costs neither a view nor what the server has saved. */
export function callPage(call: () => void): void {
  try {
    call();
  } catch (error) {
    reportError(error);
  }
}

/** What the page has told this view last, before that was there to hear of it. */
export const MissedEvents = createContext<Partial<PageEvents>>({});

/** Hears of an event of the page as long as the view is there. `hear` stays the same. */
export function usePageEvent<Name extends keyof PageEvents>(
  name: Name,
  hear: (...event: PageEvents[Name]) => void,
): void {
  const missed = useContext(MissedEvents)[name];
  useEffect(() => {
    if (missed) hear(...missed);
  }, [missed, hear]);
  useEffect(() => {
    const bus = findBus();
    bus?.on?.(name, hear);
    return () => bus?.un?.(name, hear);
  }, [name, hear]);
}
