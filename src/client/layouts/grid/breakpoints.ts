import {
  readBoolean,
  readList,
  readNumber,
  readObject,
  readText,
} from "../../../shared/core/readers.ts";
import type { BreakpointConfig } from "../../../shared/dashboard-grid/breakpoints.ts";

const readPair = readObject({ x: readNumber, y: readNumber });

export const readBreakpoints = readList(
  readObject<BreakpointConfig>({
    name: readText,
    breakpoint: readNumber,
    enabledForMobile: readBoolean,
    cols: readNumber,
    rowHeight: readNumber,
    margin: readPair,
    containerPadding: readPair,
    maxWidth: readNumber,
    minWidthBeforeScrolling: readNumber,
  }),
);

/** Returns the breakpoints that apply on phones and tablets. */
export function filterMobileBreakpoints(
  configs: readonly BreakpointConfig[],
  layoutMode?: string,
): readonly BreakpointConfig[] {
  return configs.filter((config) => {
    if (!config.enabledForMobile) return false;
    if (config.name !== "desktop") return true;
    const { breakpoint = 0, maxWidth, minWidthBeforeScrolling } = config;
    // If one of the widths is missing, this is NaN. The comparison below is then false, so the breakpoint
    // applies.
    const largestWidth = Math.max(maxWidth ?? Number.NaN, minWidthBeforeScrolling ?? Number.NaN);
    return !(breakpoint >= largestWidth) && layoutMode !== "absolute";
  });
}

/** Returns infinity for all grids except the one for desktops, because only that has a limit. */
export function maxGridWidthOf(config: BreakpointConfig): number {
  const { name, maxWidth, minWidthBeforeScrolling = 0 } = config;
  if (name !== "desktop" || !maxWidth) return Number.POSITIVE_INFINITY;
  return Math.max(maxWidth, minWidthBeforeScrolling);
}
