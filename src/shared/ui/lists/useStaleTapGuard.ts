import { type RefObject, useLayoutEffect } from "react";
import { ignoreEarlierTaps } from "../input/taps.ts";

/** For a list that may be reloaded at any time. Ignores taps that were meant for the previous rows. */
export function useStaleTapGuard(list: RefObject<Element | null>, rows: unknown): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when there are new rows.
  useLayoutEffect(() => {
    // Lists on hidden pages may also be reloaded, for example in a new session. The user can't tap there.
    if (list.current?.checkVisibility({ checkVisibilityCSS: true }))
      ignoreEarlierTaps({ hasUserWaited: true });
  }, [rows]);
}
