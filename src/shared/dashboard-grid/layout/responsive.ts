import { compactLayout } from "./compactLayout.ts";
import { copyLayout, type GridItems, type GridRules } from "./layoutItems.ts";
import { fitLayoutToColumns } from "./syncLayoutWithCells.ts";

/** The width in pixels above which each breakpoint applies. */
export type Breakpoints = Readonly<Record<string, number>>;

/** Some breakpoints may have no layout. */
export type ResponsiveLayouts = Readonly<Record<string, GridItems | undefined>>;

/** Returns the names of the breakpoints. The narrowest is the first. */
function sortBreakpoints(breakpoints: Breakpoints): string[] {
  return Object.entries(breakpoints)
    .toSorted(([, one], [, other]) => one - other)
    .map(([name]) => name);
}

/** Returns the widest breakpoint below this width, or the narrowest one if there is none. */
export function getBreakpointFromWidth(breakpoints: Breakpoints, width: number): string {
  const names = sortBreakpoints(breakpoints);
  return names.findLast((name) => width > (breakpoints[name] ?? 0)) ?? names[0] ?? "";
}

export function getColsFromBreakpoint(
  breakpoint: string,
  cols: Readonly<Record<string, number>>,
): number {
  const count = cols[breakpoint];
  if (count) return count;
  throw new Error(
    `ResponsiveDashboardGridLayout: \`cols\` entry for breakpoint ${breakpoint} is missing!`,
  );
}

/**
 * If a breakpoint has no layout, it gets that of the next wider one. If there is none, it gets that of the
 * last breakpoint.
 */
export function findOrGenerateResponsiveLayout(
  layouts: ResponsiveLayouts,
  breakpoints: Breakpoints,
  breakpoint: string,
  lastBreakpoint: string,
  rules: GridRules,
): GridItems {
  const own = layouts[breakpoint];
  if (own) return copyLayout(own);
  const names = sortBreakpoints(breakpoints);
  const wider = names.slice(names.indexOf(breakpoint)).find((name) => layouts[name]);
  const source = layouts[wider ?? lastBreakpoint] ?? [];
  return compactLayout(fitLayoutToColumns(source, rules), rules);
}
