import { useEffect, useLayoutEffect, useRef, useState } from "react";
import {
  type BreakpointConfig,
  calculateCurrentBreakpoint,
} from "../../shared/dashboard-grid/breakpoints.ts";
import {
  type DraggedCell,
  type LayoutChange,
  WidgetGrid,
} from "../../shared/dashboard-grid/WidgetGrid.tsx";
import type { DynamicWidgetEntry } from "../../shared/dashboard-grid/widgetEntries.ts";
import { useAppState } from "../host/AppState.tsx";
import { useUpdatesFromServer } from "../host/useUpdatesFromServer.ts";
import { CrossGridDrag } from "./CrossGridDrag.ts";
import "./cross-grid-drag.css";
import { type HostedWidget, toWidgetEntry } from "./HostedWidget.tsx";

type ByBreakpoint<Value> = Readonly<Record<string, Value>>;
type Pair = readonly [x: number, y: number];

type Props = ResponsiveGridProps & {
  widgets: readonly HostedWidget[];
};

type ResponsiveGridProps = Spacing & {
  breakpointConfigs: readonly BreakpointConfig[];
  /** In pixels. If there is less room, the grid scrolls. */
  minWidthBeforeScrolling?: number | undefined;
  /** 1 for the grid of the dashboard itself, 2 for one in a tab. */
  levelDetails?: { readonly level?: number } | undefined;
  /** If true, the user drags widgets by their elements with the class `widget-drag-handle`. */
  useEmbeddedWidgets?: boolean | undefined;
  backgroundImage?: string | undefined;
  dashboardBackgroundColor?: string | undefined;
};

/** Settings by the name of the breakpoint. They replace those in `breakpointConfigs`. */
interface Spacing {
  readonly cols?: ByBreakpoint<number> | undefined;
  readonly margin?: ByBreakpoint<Pair> | undefined;
  readonly containerPadding?: ByBreakpoint<Pair> | undefined;
}

/** Shows widgets in a grid, with the breakpoint that fits the available width. */
export function DynamicLayout({ widgets, ...others }: Props) {
  // Not memoised, because the page may change its list and pass the same array again.
  return <ResponsiveGrid entries={widgets.map(toWidgetEntry)} {...others} />;
}

/** A component of its own, so that a new width of the page doesn't render the widgets again. */
function ResponsiveGrid(props: ResponsiveGridProps & { entries: readonly DynamicWidgetEntry[] }) {
  const { breakpointConfigs, minWidthBeforeScrolling = 0, entries, levelDetails } = props;
  const { useEmbeddedWidgets = false, backgroundImage, dashboardBackgroundColor } = props;
  const { cols, margin, containerPadding } = props;
  const { invokeApi } = useAppState();
  // The stream reports changes of the whole dashboard, so grids in tabs don't open their own. Browsers allow
  // only six connections to a server.
  useUpdatesFromServer(levelDetails?.level === 2 ? undefined : invokeApi);
  const container = useRef<HTMLDivElement>(null);
  const [availableSize, setAvailableSize] = useState({ width: 0, height: 0 });
  useEffect(() => {
    if (!container.current) return;
    const observer = new ResizeObserver(([entry]) => {
      const { width = 0, height = 0 } = entry?.contentRect ?? {};
      // A hidden grid has no width. Keep its last size.
      if (width > 0) setAvailableSize({ width, height });
    });
    observer.observe(container.current);
    return () => observer.disconnect();
  }, []);

  useLayoutEffect(() => {
    // The style sheets need this class. Selectors with `:has()` would slow down each change in a view.
    const view = container.current?.parentElement;
    view?.classList.add("holds-page-widgets");
    // Undo what `createViewElement` has set: the page decides whether its own widgets are translated and
    // spell-checked.
    view?.classList.remove("notranslate");
    for (const name of ["translate", "spellcheck"]) view?.removeAttribute(name);
    return () => view?.classList.remove("holds-page-widgets");
  }, []);

  // Choose the breakpoint by the available width, and not by that of the grid. Otherwise, the grid might keep
  // switching between two breakpoints.
  const availableWidth =
    availableSize.width > 0 ? Math.max(availableSize.width, minWidthBeforeScrolling) : 0;
  const config =
    availableWidth > 0 ? calculateCurrentBreakpoint(breakpointConfigs, availableWidth) : undefined;
  const width = config
    ? Math.max(Math.min(availableWidth, maxWidthOf(config)), minWidthBeforeScrolling)
    : 0;
  const { height } = availableSize;
  useEffect(() => {
    if (width > 0) invokeApi("embeddedResize", width, height);
  }, [width, height, invokeApi]);
  const reportedBreakpoint = useRef<string>(undefined);
  useEffect(() => {
    if (!config || config.name === reportedBreakpoint.current) return;
    reportedBreakpoint.current = config.name;
    invokeApi("onBreakpointChanged", config);
  }, [config, invokeApi]);

  const withSpacing = (original: BreakpointConfig) =>
    applySpacing(original, { cols, margin, containerPadding });
  const drag = useRef<CrossGridDrag>(undefined);
  const handleDrag = (cell: DraggedCell, event: MouseEvent) => {
    const configs = breakpointConfigs.map(withSpacing);
    drag.current ??= new CrossGridDrag(cell, configs, invokeApi);
    drag.current.followPointer(event);
  };
  const handleChange = (change: LayoutChange) => {
    const { current } = drag;
    drag.current = undefined;
    if (current) return current.dropCell(change);
    invokeApi("updateWidgetLayout", change);
  };

  return (
    <div ref={container} className="embedded-grid-room">
      {config && (
        <WidgetGrid
          isRoot={levelDetails?.level === 1}
          useEmbeddedWidgets={useEmbeddedWidgets}
          style={{ backgroundImage, backgroundColor: dashboardBackgroundColor }}
          widgets={entries}
          config={withSpacing(config)}
          width={width}
          onChange={handleChange}
          onDrag={handleDrag}
          onGridLinesChange={(isShown, grid) => invokeApi("setGridLines", isShown, grid)}
        />
      )}
    </div>
  );
}

function applySpacing(config: BreakpointConfig, spacing: Spacing): BreakpointConfig {
  const { name = "", cols = 1, containerPadding } = config;
  const read = (pair: Pair | undefined) => pair && { x: pair[0], y: pair[1] };
  const margin = read(spacing.margin?.[name]) ?? config.margin ?? {};
  return {
    ...config,
    cols: spacing.cols?.[name] ?? cols,
    margin,
    containerPadding: read(spacing.containerPadding?.[name]) ?? containerPadding ?? margin,
  };
}

/** Only the desktop layout has a maximum width. */
function maxWidthOf({ name, maxWidth = 0 }: BreakpointConfig): number {
  return name === "desktop" && maxWidth > 0 ? maxWidth : Number.POSITIVE_INFINITY;
}
