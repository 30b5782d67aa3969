import { useSyncExternalStore } from "react";

/** 400 for the list, and at least 480 for the map. */
const ENOUGH = matchMediaOf("(width >= 880px)");

function matchMediaOf(query: string) {
  return typeof matchMedia === "undefined" ? undefined : matchMedia(query);
}

/** Whether the map stands beside the list. Otherwise one takes the place of the other. */
export function useRoomForMap(): boolean {
  return useSyncExternalStore(watch, () => ENOUGH?.matches ?? false);
}

function watch(onChange: () => void): () => void {
  ENOUGH?.addEventListener("change", onChange);
  return () => ENOUGH?.removeEventListener("change", onChange);
}
