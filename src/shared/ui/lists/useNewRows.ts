import { type RefObject, useLayoutEffect } from "react";
import { ignoreEarlierTaps } from "../input/taps.ts";

/** For a list that may come anew at any time: others lie under the finger then. */
export function useNewRows(list: RefObject<Element | null>, rows: unknown): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: they tell when that is.
  useLayoutEffect(() => {
    // Lists of other pages come too, such as after a renewed session. Nobody taps there.
    if (list.current?.checkVisibility({ checkVisibilityCSS: true }))
      ignoreEarlierTaps({ wasAwaited: true });
  }, [rows]);
}
