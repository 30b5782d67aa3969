interface Pair {
  readonly x?: number;
  readonly y?: number;
}

/** The grid that holds for all widths above `breakpoint`, up to that of the next. */
export interface BreakpointConfig {
  readonly name?: string;
  readonly breakpoint?: number;
  readonly enabledForMobile?: boolean;
  readonly cols?: number;
  readonly rowHeight?: number;
  /** Between two cells. */
  readonly margin?: Pair;
  /** Around all cells. */
  readonly containerPadding?: Pair;
  readonly maxWidth?: number;
  readonly minWidthBeforeScrolling?: number;
}

/** Those that apply on phones and tablets. */
export function filterBreakpoints(
  configs: readonly BreakpointConfig[],
  layoutMode?: string,
): readonly BreakpointConfig[] {
  return configs.filter((config) => {
    if (!config.enabledForMobile) return false;
    if (config.name !== "desktop") return true;
    // Without one of the two widths there is no limit to exceed.
    const isOutOfReach = (config.breakpoint ?? 0) >= widest(config);
    return !isOutOfReach && layoutMode !== "absolute";
  });
}

/** The one with the largest breakpoint below the width; if there is none, the first. */
export function calculateCurrentBreakpoint(
  configs: readonly BreakpointConfig[],
  width: number,
): BreakpointConfig | undefined {
  const below = configs.filter(({ breakpoint = 0 }) => breakpoint < width);
  const largest = Math.max(...below.map(({ breakpoint = 0 }) => breakpoint));
  return below.find(({ breakpoint = 0 }) => breakpoint === largest) ?? configs[0];
}

/** How wide the whole grid may become. Only desktops have more room than it can use. */
export function maxWidthOf(config: BreakpointConfig): number {
  const limit = config.name === "desktop" ? widest(config) : Number.NaN;
  return limit > 0 ? limit : Number.POSITIVE_INFINITY;
}

/** Not a number if one of the two widths is missing. */
function widest({ maxWidth, minWidthBeforeScrolling }: BreakpointConfig): number {
  return Math.max(maxWidth ?? Number.NaN, minWidthBeforeScrolling ?? Number.NaN);
}
