import { useEffect, useRef, useState } from "react";
import { DashboardGridLayout } from "./DashboardGridLayout.tsx";
import type { GridItems, GridRules } from "./layout/layoutItems.ts";
import {
  type Breakpoints,
  findOrGenerateResponsiveLayout,
  getBreakpointFromWidth,
  getColsFromBreakpoint,
  type ResponsiveLayouts,
} from "./layout/responsive.ts";
import { type CommonSettings, type GridSettings, getGridRules } from "./settings.ts";

type ByBreakpoint<Value> = Readonly<Record<string, Value>>;

type Props = CommonSettings & {
  breakpoints: Breakpoints;
  cols: ByBreakpoint<number>;
  margin?: ByBreakpoint<NonNullable<GridSettings["margin"]>>;
  containerPadding?: ByBreakpoint<NonNullable<GridSettings["containerPadding"]>>;
  /** The layouts by the names of the breakpoints. A missing one is derived from the others. */
  layouts: ResponsiveLayouts;
  /** Also called when the grid appears. */
  onBreakpointChange?: (breakpoint: string, cols: number) => void;
  /**
   * `layouts` contains the layouts that the page has passed, and those of all other breakpoints that were
   * shown.
   */
  onLayoutChange?: (layout: GridItems, layouts: ResponsiveLayouts) => void;
};

/** A grid whose columns and layout depend on its width. */
export function ResponsiveDashboardGridLayout(props: Props) {
  const { breakpoints, cols, margin, containerPadding, layouts, ...settings } = props;
  const { onBreakpointChange, onLayoutChange, ...common } = settings;
  const breakpoint = getBreakpointFromWidth(breakpoints, props.width);
  const columns = getColsFromBreakpoint(breakpoint, cols);
  const rules = getGridRules({ ...common, cols: columns });
  const [currentLayouts, setLayout] = useLayoutsByBreakpoint(
    layouts,
    breakpoints,
    breakpoint,
    rules,
  );

  const reportedBreakpoint = useRef<string>(undefined);
  useEffect(() => {
    if (reportedBreakpoint.current === breakpoint) return;
    reportedBreakpoint.current = breakpoint;
    onBreakpointChange?.(breakpoint, columns);
  }, [breakpoint, columns, onBreakpointChange]);

  return (
    <DashboardGridLayout
      {...common}
      breakpoint={breakpoint}
      cols={columns}
      margin={margin?.[breakpoint]}
      containerPadding={containerPadding?.[breakpoint]}
      layout={currentLayouts[breakpoint] ?? []}
      onLayoutChange={(layout) => onLayoutChange?.(layout, setLayout(layout))}
    />
  );
}

/**
 * Returns the layouts from the props, with all changes that the user has made. If the page passes other
 * layouts, these changes are dropped.
 */
function useLayoutsByBreakpoint(
  propLayouts: ResponsiveLayouts,
  breakpoints: Breakpoints,
  breakpoint: string,
  rules: GridRules,
): readonly [ResponsiveLayouts, (layout: GridItems) => ResponsiveLayouts] {
  const source = JSON.stringify(propLayouts);
  const [last, setLast] = useState({ source: "", breakpoint, layouts: propLayouts });
  let current = last;
  if (last.source !== source || last.breakpoint !== breakpoint) {
    const layouts = last.source === source ? last.layouts : propLayouts;
    const layout = findOrGenerateResponsiveLayout(
      layouts,
      breakpoints,
      breakpoint,
      last.breakpoint,
      rules,
    );
    current = { source, breakpoint, layouts: { ...layouts, [breakpoint]: layout } };
    setLast(current);
  }
  const setLayout = (layout: GridItems) => {
    const layouts = { ...current.layouts, [breakpoint]: layout };
    setLast({ ...current, layouts });
    return layouts;
  };
  return [current.layouts, setLayout];
}
