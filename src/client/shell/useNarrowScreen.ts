import { useSyncExternalStore } from "react";
import { seenPart } from "../../shared/ui/floating/seenPart.ts";
import { readRemPx } from "../../shared/ui/textScale.ts";

/** Below this width a page's tools do not fit beside its title. Larger text needs more room. */
const NARROW_REM = 625 / 16;

/** Whether the screen has no room for more than a title at the top, at the user's size of text. */
export function useNarrowScreen(): boolean {
  return useSyncExternalStore(watch, isNarrow);
}

function watch(onChange: () => void): () => void {
  addEventListener("resize", onChange);
  return () => removeEventListener("resize", onChange);
}

function isNarrow(): boolean {
  return seenPart().width < NARROW_REM * readRemPx();
}
