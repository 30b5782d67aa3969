import type { CSSProperties } from "react";
import type { BreakpointConfig } from "./breakpoints.ts";
import { type GridShape, heightOf, pixelRectOf } from "./geometry.ts";
import { layoutBottom } from "./layoutItems.ts";
import { type DynamicWidgetEntry, layoutItemOf } from "./widgetEntries.ts";
import "./dashboard-grid.css";

type Props = {
  /** The breakpoint in force. */
  config: BreakpointConfig;
  /** Of the grid. Before it is known, nothing is drawn at a wrong one. */
  width: number;
  widgets: readonly DynamicWidgetEntry[];
  /** The background of the grid. */
  style?: CSSProperties;
};

/**
 * Widgets in their places on a free grid, where they may also lie over each other. Nothing here is
 * positioned while nothing is dragged, so a widget can leave its cell to fill the page.
 */
export function WidgetGrid({ config, width, widgets, style }: Props) {
  if (width === 0) return null;
  const shape = shapeOf(config, width);
  const shown = widgets.filter(({ isHidden }) => !isHidden);
  const bottom = layoutBottom(shown.map((entry) => layoutItemOf(entry, config.name)));
  return (
    <div
      className="embedded-grid-layout"
      style={{ ...style, inlineSize: width, blockSize: heightOf(bottom, shape) }}
    >
      {widgets.map((entry) => {
        const rect = pixelRectOf(layoutItemOf(entry, config.name), shape);
        return (
          <div
            key={entry.key}
            className="embedded-grid-item"
            hidden={entry.isHidden}
            style={{
              marginInlineStart: rect.left,
              marginBlockStart: rect.top,
              inlineSize: rect.width,
              blockSize: rect.height,
              zIndex: entry.zIndex,
            }}
          >
            {entry.renderable}
          </div>
        );
      })}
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
