import { useEffect, useMemo, useRef, useState } from "react";
import {
  type BreakpointConfig,
  calculateCurrentBreakpoint,
} from "../../shared/dashboard-grid/breakpoints.ts";
import {
  type DraggedCell,
  type LayoutChange,
  WidgetGrid,
  type WidgetGridProps,
} from "../../shared/dashboard-grid/WidgetGrid.tsx";
import { useAppState } from "../host/AppState.tsx";
import { useDataStream } from "../host/useDataStream.ts";
import { CrossGridDrag } from "./CrossGridDrag.ts";
import "./cross-grid-drag.css";
import { entryOf, type HostedWidget } from "./HostedWidget.tsx";

type Props = Omit<WidgetGridProps, "widgets"> & {
  widgets: readonly HostedWidget[];
  breakpointConfigs: readonly BreakpointConfig[];
  /** In pixels. Where there is less room, the grid is scrolled. */
  minWidthBeforeScrolling?: number;
};

/** Widgets on the grid that belongs to the room they have, for hosts that leave its choice to us. */
export function DynamicLayout(props: Props) {
  const { breakpointConfigs, minWidthBeforeScrolling = 0, widgets, ...gridProps } = props;
  const entries = useMemo(() => widgets.map(entryOf), [widgets]);
  const { invokeApi } = useAppState();
  useDataStream(invokeApi);
  const room = useRef<HTMLDivElement>(null);
  const [available, setAvailable] = useState(0);
  useEffect(() => {
    if (!room.current) return;
    const observer = new ResizeObserver(([entry]) => {
      const { width = 0, height = 0 } = entry?.contentRect ?? {};
      // Out of sight it has none.
      if (width === 0) return;
      setAvailable(width);
      invokeApi("embeddedResize", width, height);
    });
    observer.observe(room.current);
    return () => observer.disconnect();
  }, [invokeApi]);

  // What the grid makes of its room must not decide about the breakpoint, or it might never rest.
  const width = available > 0 ? Math.max(available, minWidthBeforeScrolling) : 0;
  const config = width > 0 ? calculateCurrentBreakpoint(breakpointConfigs, width) : undefined;
  const reported = useRef<string>(undefined);
  useEffect(() => {
    if (!config || config.name === reported.current) return;
    reported.current = config.name;
    invokeApi("onBreakpointChanged", config);
  }, [config, invokeApi]);

  const drag = useRef<CrossGridDrag>(undefined);
  const follow = (cell: DraggedCell, event: MouseEvent) => {
    drag.current ??= new CrossGridDrag(cell, breakpointConfigs, invokeApi);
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
          {...gridProps}
          widgets={entries}
          config={config}
          width={Math.min(width, limitOf(config))}
          onChange={report}
          onDrag={follow}
          onGridLines={(isShown, grid) => invokeApi("setGridLines", isShown, grid)}
        />
      )}
    </div>
  );
}

/** Only desktops have more room than a grid can use. */
function limitOf({ name, maxWidth = 0 }: BreakpointConfig): number {
  return name === "desktop" && maxWidth > 0 ? maxWidth : Number.POSITIVE_INFINITY;
}
