import { compactLayout } from "./compactLayout.ts";
import { copyLayout, type GridItems, type GridRules } from "./layoutItems.ts";
import { fitLayoutToColumns } from "./syncLayoutWithCells.ts";

/** The width above which each breakpoint holds, in pixels. */
export type Breakpoints = Readonly<Record<string, number>>;

/** Not every breakpoint needs a layout. */
export type ResponsiveLayouts = Readonly<Record<string, GridItems | undefined>>;

/** Their names, the narrowest first. */
function sortBreakpoints(breakpoints: Breakpoints): string[] {
  return Object.entries(breakpoints)
    .toSorted(([, one], [, other]) => one - other)
    .map(([name]) => name);
}

/** The widest one below the width; if there is none, the narrowest. */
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

/** A breakpoint without a layout takes over that of the next wider one, or else the last in force. */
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
