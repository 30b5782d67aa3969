import { compactLayout } from "./compactLayout.ts";
import { copyLayout, type GridItems, type GridRules } from "./layoutItems.ts";
import { fitLayoutToColumns } from "./syncLayoutWithCells.ts";

/** The names of the breakpoints, with the width in pixels above which each applies. */
export type Breakpoints = Readonly<Record<string, number>>;

/** The layouts by the names of the breakpoints. Some may be missing. */
export type ResponsiveLayouts = Readonly<Record<string, GridItems | undefined>>;

/** Returns the names, starting with the narrowest breakpoint. */
function sortBreakpoints(breakpoints: Breakpoints): string[] {
  return Object.entries(breakpoints)
    .toSorted(([, one], [, other]) => one - other)
    .map(([name]) => name);
}

/** Returns the name of the widest breakpoint below this width, or of the narrowest one if there is none. */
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
 * Returns the layout of a breakpoint. If it has none, derives one from the next wider breakpoint, or from the
 * previous one if no wider one has a layout.
 */
export function findOrGenerateResponsiveLayout(
  layouts: ResponsiveLayouts,
  breakpoints: Breakpoints,
  breakpoint: string,
  previousBreakpoint: string,
  rules: GridRules,
): GridItems {
  const own = layouts[breakpoint];
  if (own) return copyLayout(own);
  const names = sortBreakpoints(breakpoints);
  const wider = names.slice(names.indexOf(breakpoint)).find((name) => layouts[name]);
  const source = layouts[wider ?? previousBreakpoint] ?? [];
  return compactLayout(fitLayoutToColumns(source, rules), rules);
}
