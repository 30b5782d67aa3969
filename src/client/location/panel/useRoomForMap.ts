import { useSyncExternalStore } from "react";

/** 400 px for the list, and at least 480 px for the map. */
const ENOUGH = matchMediaOf("(width >= 880px)");

function matchMediaOf(query: string) {
  return typeof matchMedia === "undefined" ? undefined : matchMedia(query);
}

/**
 * Whether the page is wide enough to show the map beside the list. Otherwise, only one of them is visible.
 */
export function useRoomForMap(): boolean {
  return useSyncExternalStore(watch, () => ENOUGH?.matches ?? false);
}

function watch(onChange: () => void): () => void {
  ENOUGH?.addEventListener("change", onChange);
  return () => ENOUGH?.removeEventListener("change", onChange);
}
