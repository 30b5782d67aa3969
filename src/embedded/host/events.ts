import type { HostEvents } from "./hostPage.ts";

function findBus() {
  return globalThis.orvane?.GlobalEvents ?? globalThis.GlobalEvents;
}

/** Tells the page that something has happened, if it wants to know. */
export function tellPage<Name extends keyof HostEvents>(
  name: Name,
  ...event: HostEvents[Name]
): void {
  findBus()?.fireEvent?.(name, ...event);
}

/** Hears of an event of the page until the returned function is called. */
export function hearPage<Name extends keyof HostEvents>(
  name: Name,
  hear: (...event: HostEvents[Name]) => void,
): () => void {
  const events = findBus();
  events?.on?.(name, hear);
  return () => events?.un?.(name, hear);
}
