import { useSyncExternalStore } from "react";

/** 400 px for the list, and at least 480 px for the map. */
const WIDE_PAGE = createMediaQuery("(width >= 880px)");

function createMediaQuery(query: string) {
  return typeof matchMedia === "undefined" ? undefined : matchMedia(query);
}

/**
 * Whether the page is wide enough to show the map beside the list. Otherwise, only one of them is visible.
 */
export function useIsMapBesideList(): boolean {
  return useSyncExternalStore(watch, () => WIDE_PAGE?.matches ?? false);
}

function watch(onChange: () => void): () => void {
  WIDE_PAGE?.addEventListener("change", onChange);
  return () => WIDE_PAGE?.removeEventListener("change", onChange);
}
