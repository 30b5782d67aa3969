interface Pair {
  readonly x?: number;
  readonly y?: number;
}

/** How the grid looks if it is wider than `breakpoint`, and no wider breakpoint applies. */
export interface BreakpointConfig {
  readonly name?: string;
  readonly breakpoint?: number;
  readonly enabledForMobile?: boolean;
  readonly cols?: number;
  readonly rowHeight?: number;
  /** Between two cells, in pixels. */
  readonly margin?: Pair;
  /** Around all cells, in pixels. */
  readonly containerPadding?: Pair;
  readonly maxWidth?: number;
  readonly minWidthBeforeScrolling?: number;
}

/** Returns the widest breakpoint below the width, or the first one in the list if there is none. */
export function calculateCurrentBreakpoint(
  configs: readonly BreakpointConfig[],
  width: number,
): BreakpointConfig | undefined {
  const below = configs.filter(({ breakpoint = 0 }) => breakpoint < width);
  const largest = Math.max(...below.map(({ breakpoint = 0 }) => breakpoint));
  return below.find(({ breakpoint = 0 }) => breakpoint === largest) ?? configs[0];
}
