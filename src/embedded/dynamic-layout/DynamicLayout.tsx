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
import { useDataStream } from "../host/useDataStream.ts";
import { CrossGridDrag } from "./CrossGridDrag.ts";
import "./cross-grid-drag.css";
import { entryOf, type HostedWidget } from "./HostedWidget.tsx";

type ByBreakpoint<Value> = Readonly<Record<string, Value>>;
type Pair = readonly [x: number, y: number];

type Props = RoomProps & {
  widgets: readonly HostedWidget[];
};

type RoomProps = Spacing & {
  breakpointConfigs: readonly BreakpointConfig[];
  /** In pixels. Where there is less room, the grid is scrolled. */
  minWidthBeforeScrolling?: number | undefined;
  /** 1 for the grid of the dashboard itself, 2 for one in a tab. */
  levelDetails?: { readonly level?: number } | undefined;
  /** Widgets are dragged by their elements of class `widget-drag-handle`. */
  useEmbeddedWidgets?: boolean | undefined;
  backgroundImage?: string | undefined;
  dashboardBackgroundColor?: string | undefined;
};

/** Counts before what the configurations say of it. */
interface Spacing {
  readonly cols?: ByBreakpoint<number> | undefined;
  readonly margin?: ByBreakpoint<Pair> | undefined;
  readonly containerPadding?: ByBreakpoint<Pair> | undefined;
}

/** Widgets on the grid that belongs to the room they have, for hosts that leave its choice to us. */
export function DynamicLayout({ widgets, ...others }: Props) {
  // Read at each drawing of the page, which may have changed its own list and given the same one again.
  return <Room entries={widgets.map(entryOf)} {...others} />;
}

/** Is drawn at each new width. Its widgets stay the same ones meanwhile. */
function Room(props: RoomProps & { entries: readonly DynamicWidgetEntry[] }) {
  const { breakpointConfigs, minWidthBeforeScrolling = 0, entries, levelDetails } = props;
  const { useEmbeddedWidgets = false, backgroundImage, dashboardBackgroundColor } = props;
  const { cols, margin, containerPadding } = props;
  const { invokeApi } = useAppState();
  // It reports of the whole dashboard. Browsers open only six connections to a server, which must not
  // all be taken by grids in tabs.
  useDataStream(levelDetails?.level === 2 ? undefined : invokeApi);
  const room = useRef<HTMLDivElement>(null);
  const [available, setAvailable] = useState({ width: 0, height: 0 });
  useEffect(() => {
    if (!room.current) return;
    const observer = new ResizeObserver(([entry]) => {
      const { width = 0, height = 0 } = entry?.contentRect ?? {};
      // Out of sight it has none.
      if (width > 0) setAvailable({ width, height });
    });
    observer.observe(room.current);
    return () => observer.disconnect();
  }, []);

  useLayoutEffect(() => {
    // For the styles. If they looked for the grid themselves, each change in any view would cost them.
    const view = room.current?.parentElement;
    view?.classList.add("holds-page-widgets");
    // The page's widgets are translated and checked as it says itself.
    view?.classList.remove("notranslate");
    for (const name of ["translate", "spellcheck"]) view?.removeAttribute(name);
    return () => view?.classList.remove("holds-page-widgets");
  }, []);

  // What the grid makes of its room must not decide about the breakpoint, or it might never rest.
  const widest = available.width > 0 ? Math.max(available.width, minWidthBeforeScrolling) : 0;
  const config = widest > 0 ? calculateCurrentBreakpoint(breakpointConfigs, widest) : undefined;
  const width = config ? Math.max(Math.min(widest, limitOf(config)), minWidthBeforeScrolling) : 0;
  const { height } = available;
  useEffect(() => {
    if (width > 0) invokeApi("embeddedResize", width, height);
  }, [width, height, invokeApi]);
  const reported = useRef<string>(undefined);
  useEffect(() => {
    if (!config || config.name === reported.current) return;
    reported.current = config.name;
    invokeApi("onBreakpointChanged", config);
  }, [config, invokeApi]);

  const withSpacing = (given: BreakpointConfig) =>
    spaceOut(given, { cols, margin, containerPadding });
  const drag = useRef<CrossGridDrag>(undefined);
  const follow = (cell: DraggedCell, event: MouseEvent) => {
    const configs = breakpointConfigs.map(withSpacing);
    drag.current ??= new CrossGridDrag(cell, configs, invokeApi);
    drag.current.follow(event);
  };
  const report = (change: LayoutChange) => {
    const { current } = drag;
    drag.current = undefined;
    if (current) return current.finish(change);
    invokeApi("updateWidgetLayout", change);
  };

  return (
    <div ref={room} className="embedded-grid-room">
      {config && (
        <WidgetGrid
          isRoot={levelDetails?.level === 1}
          useEmbeddedWidgets={useEmbeddedWidgets}
          style={{ backgroundImage, backgroundColor: dashboardBackgroundColor }}
          widgets={entries}
          config={withSpacing(config)}
          width={width}
          onChange={report}
          onDrag={follow}
          onGridLines={(isShown, grid) => invokeApi("setGridLines", isShown, grid)}
        />
      )}
    </div>
  );
}

function spaceOut(config: BreakpointConfig, given: Spacing): BreakpointConfig {
  const { name = "", cols = 1, containerPadding } = config;
  const read = (pair: Pair | undefined) => pair && { x: pair[0], y: pair[1] };
  const margin = read(given.margin?.[name]) ?? config.margin ?? {};
  return {
    ...config,
    cols: given.cols?.[name] ?? cols,
    margin,
    containerPadding: read(given.containerPadding?.[name]) ?? containerPadding ?? margin,
  };
}

/** Only desktops have more room than a grid can use. */
function limitOf({ name, maxWidth = 0 }: BreakpointConfig): number {
  return name === "desktop" && maxWidth > 0 ? maxWidth : Number.POSITIVE_INFINITY;
}
