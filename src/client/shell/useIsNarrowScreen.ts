import { useSyncExternalStore } from "react";
import { getVisibleArea } from "../../shared/ui/floating/visibleArea.ts";
import { getRootFontSizePx } from "../../shared/ui/textScale.ts";

/**
 * On narrower screens, a page's tools don't fit beside its title. In `rem`, because larger text needs more
 * space.
 */
const NARROW_REM = 625 / 16;

/**
 * Whether only the title of a page fits at the top, and its tools must be at the bottom. Depends on the
 * user's text size.
 */
export function useIsNarrowScreen(): boolean {
  return useSyncExternalStore(subscribeToResize, isNarrow);
}

function subscribeToResize(onChange: () => void): () => void {
  addEventListener("resize", onChange);
  return () => removeEventListener("resize", onChange);
}

function isNarrow(): boolean {
  return getVisibleArea().width < NARROW_REM * getRootFontSizePx();
}
