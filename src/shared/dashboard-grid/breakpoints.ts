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

/** The one with the largest breakpoint below the width; if there is none, the first. */
export function calculateCurrentBreakpoint(
  configs: readonly BreakpointConfig[],
  width: number,
): BreakpointConfig | undefined {
  const below = configs.filter(({ breakpoint = 0 }) => breakpoint < width);
  const largest = Math.max(...below.map(({ breakpoint = 0 }) => breakpoint));
  return below.find(({ breakpoint = 0 }) => breakpoint === largest) ?? configs[0];
}
