import { useSyncExternalStore } from "react";

/** Below this width a page's tools do not fit beside its title. */
const NARROW = "(width < 625px)";

export function useNarrowScreen(): boolean {
  return useSyncExternalStore(
    (onChange) => {
      const query = matchMedia(NARROW);
      query.addEventListener("change", onChange);
      return () => query.removeEventListener("change", onChange);
    },
    () => matchMedia(NARROW).matches,
  );
}
