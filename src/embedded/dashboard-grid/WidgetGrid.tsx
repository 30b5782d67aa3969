import { type CSSProperties, useRef } from "react";
import { classNames } from "../../ui/classNames.ts";
import { useInvokeApi } from "../host/AppState.tsx";
import type { BreakpointConfig } from "./breakpoints.ts";
import { DashboardGridLayout } from "./DashboardGridLayout.tsx";
import type { GridShape } from "./layout/geometry.ts";
import type { Direction, GridRules } from "./layout/layoutItems.ts";
import type { LayoutChange } from "./useArrangement.ts";
import { type DynamicWidgetEntry, layoutItemOf } from "./widgetEntries.ts";

export interface WidgetGridProps {
  widgets: readonly DynamicWidgetEntry[];
  /** The grid of the dashboard itself, not one in a tab. */
  isRoot?: boolean;
  /** The background of the grid. */
  style?: CSSProperties;
  /** Without them, widgets may lie over each other. */
  rules?: Partial<GridRules>;
}

type Props = WidgetGridProps & {
  /** The breakpoint in force. */
  config: BreakpointConfig;
  /** Of the grid. Before it is known, nothing is drawn at a wrong one. */
  width: number;
};

const RESIZE_HANDLES: readonly Direction[] = ["s", "se", "e"];

/**
 * Widgets in their places on a free grid. Nothing here is positioned where nothing can be resized,
 * so a widget can leave its cell to fill the page.
 */
export function WidgetGrid({ config, width, widgets, isRoot, style, rules }: Props) {
  const invokeApi = useInvokeApi();
  const outer = useRef<HTMLDivElement>(null);
  const showLines = (isShown: boolean) => {
    if (outer.current) invokeApi("setGridLines", isShown, outer.current);
  };
  const report = (change: LayoutChange) => {
    invokeApi("updateWidgetLayout", change);
    showLines(false);
  };
  const shape = shapeOf(config, width);
  return (
    <div
      ref={outer}
      className={classNames("embedded-grid-layout-parent", isRoot && "root-grid-layout")}
    >
      {width > 0 && (
        <DashboardGridLayout
          layout={widgets.map((entry) => layoutItemOf(entry, config.name))}
          cells={widgets.map(({ renderable, ...entry }) => ({ ...entry, content: renderable }))}
          shape={shape}
          rules={{
            cols: shape.cols,
            overlappingWidgets: true,
            compactType: "vertical",
            preventCollision: true,
            ...rules,
          }}
          resizeHandles={RESIZE_HANDLES}
          style={style}
          onGestureStart={() => showLines(true)}
          onGestureStop={report}
        />
      )}
    </div>
  );
}

function shapeOf(config: BreakpointConfig, width: number): GridShape {
  const { cols = 1, rowHeight = 1, margin, containerPadding } = config;
  return {
    width,
    cols,
    rowHeight,
    margin: [margin?.x ?? 0, margin?.y ?? 0],
    containerPadding: [containerPadding?.x ?? 0, containerPadding?.y ?? 0],
  };
}
