import { type RefObject, useLayoutEffect } from "react";
import { ignoreEarlierTaps } from "../input/taps.ts";

/** For a list that may be reloaded at any time. Ignores taps that were meant for the previous rows. */
export function useStaleTapGuard(list: RefObject<Element | null>, rows: unknown): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when there are new rows.
  useLayoutEffect(() => {
    // Not for lists on hidden pages, where the user can't tap. They may also be reloaded, for example in a
    // new session.
    if (list.current?.checkVisibility({ checkVisibilityCSS: true }))
      ignoreEarlierTaps({ hasUserWaited: true });
  }, [rows]);
}
