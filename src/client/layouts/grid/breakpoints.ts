import {
  readAmount,
  readFlag,
  readList,
  readObject,
  readText,
} from "../../../shared/core/readers.ts";
import type { BreakpointConfig } from "../../../shared/dashboard-grid/breakpoints.ts";

const readPair = readObject({ x: readAmount, y: readAmount });

export const readBreakpoints = readList(
  readObject<BreakpointConfig>({
    name: readText,
    breakpoint: readAmount,
    enabledForMobile: readFlag,
    cols: readAmount,
    rowHeight: readAmount,
    margin: readPair,
    containerPadding: readPair,
    maxWidth: readAmount,
    minWidthBeforeScrolling: readAmount,
  }),
);

/** Those that apply on phones and tablets. */
export function filterBreakpoints(
  configs: readonly BreakpointConfig[],
  layoutMode?: string,
): readonly BreakpointConfig[] {
  return configs.filter((config) => {
    if (!config.enabledForMobile) return false;
    if (config.name !== "desktop") return true;
    const { breakpoint = 0, maxWidth, minWidthBeforeScrolling } = config;
    // Without one of the two widths there is no limit to exceed.
    const widest = Math.max(maxWidth ?? Number.NaN, minWidthBeforeScrolling ?? Number.NaN);
    return !(breakpoint >= widest) && layoutMode !== "absolute";
  });
}

/** How wide the whole grid may become. Only desktops have more room than it can use. */
export function maxWidthOf(config: BreakpointConfig): number {
  const { name, maxWidth, minWidthBeforeScrolling = 0 } = config;
  if (name !== "desktop" || !maxWidth) return Number.POSITIVE_INFINITY;
  return Math.max(maxWidth, minWidthBeforeScrolling);
}
