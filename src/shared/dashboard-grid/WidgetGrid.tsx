import { type CSSProperties, useMemo, useRef } from "react";
import { classNames } from "../ui/classNames.ts";
import { findPointer } from "../ui/scaleOf.ts";
import type { BreakpointConfig } from "./breakpoints.ts";
import { DashboardGridLayout } from "./DashboardGridLayout.tsx";
import type { Direction, GridItems, LayoutItem } from "./layout/layoutItems.ts";
import type { GestureCallback } from "./settings.ts";
import { type DynamicWidgetEntry, layoutItemOf } from "./widgetEntries.ts";

interface WidgetGridProps {
  widgets: readonly DynamicWidgetEntry[];
  /** The grid of the dashboard itself, not one in a tab. */
  isRoot?: boolean;
  /** The background of the grid. */
  style?: CSSProperties;
  /** Widgets are dragged by their elements of class `widget-drag-handle`. */
  useEmbeddedWidgets?: boolean;
}

/** What a gesture has done to a widget's cell. */
export interface LayoutChange {
  readonly layout: GridItems;
  readonly oldItem: LayoutItem;
  /** There is none when the cell has gone meanwhile. */
  readonly layoutItem: LayoutItem | undefined;
  /** What ended the gesture. */
  readonly event: MouseEvent;
  readonly node: HTMLElement;
}

/** A cell on its way. */
export interface DraggedCell {
  readonly entry: DynamicWidgetEntry;
  readonly item: LayoutItem;
  readonly node: HTMLElement;
  /** Where the pointer holds it, from its top left corner. */
  readonly grab: { readonly x: number; readonly y: number };
}

type Props = WidgetGridProps & {
  /** The breakpoint in force. */
  config: BreakpointConfig;
  /** Of the grid. Before it is known, nothing is drawn at a wrong one. */
  width: number;
  /** A cell has been moved or resized. */
  onChange?: (change: LayoutChange) => void;
  /** Each step of a dragged cell, for hosts on which it may go to another grid. */
  onDrag?: (cell: DraggedCell, event: MouseEvent) => void;
  /** While a cell is moved or resized, the columns and rows of this grid are to be seen. */
  onGridLines?: (isShown: boolean, grid: HTMLElement) => void;
};

const RESIZE_HANDLES: readonly Direction[] = ["s", "se", "e"];

/** Widgets in their places on a free grid, whose changes the host is told of. */
export function WidgetGrid(props: Props) {
  const { config, width, widgets, isRoot, style, useEmbeddedWidgets } = props;
  const { onChange, onDrag, onGridLines } = props;
  const outer = useRef<HTMLDivElement>(null);
  const hasLines = useRef(false);
  const showLines = (isShown: boolean) => {
    if (!outer.current || hasLines.current === isShown) return;
    hasLines.current = isShown;
    onGridLines?.(isShown, outer.current);
  };
  const report: GestureCallback = (layout, oldItem, layoutItem, _, event, node) => {
    onChange?.({ layout, oldItem, layoutItem, event, node });
    showLines(false);
  };
  const grab = useRef({ x: 0, y: 0 });
  const press: GestureCallback = (_layout, _old, _item, _place, event, node) => {
    const { left, top } = node.getBoundingClientRect();
    const [x, y] = findPointer(event, node);
    grab.current = { x: x - left, y: y - top };
  };
  const step: GestureCallback = (_layout, _old, item, _place, event, node) => {
    // Not when a drag starts: it may still be a tap.
    showLines(true);
    const entry = widgets.find(({ key }) => key === item?.i);
    if (item && entry) onDrag?.({ entry, item, node, grab: grab.current }, event);
  };
  const { name } = config;
  const layout = useMemo(
    () => widgets.map((entry) => layoutItemOf(entry, name, useEmbeddedWidgets)),
    [widgets, name, useEmbeddedWidgets],
  );
  // The same elements, or each width would draw all that the cells hold.
  const cells = useMemo(
    () =>
      widgets.map(({ key, renderable, zIndex, isHidden }) => (
        <div key={key} hidden={isHidden} style={{ zIndex }}>
          {renderable}
        </div>
      )),
    [widgets],
  );
  const { cols = 1, rowHeight = 1, margin } = config;
  const padding = config.containerPadding ?? margin;
  return (
    <div
      ref={outer}
      className={classNames("embedded-grid-layout-parent", isRoot && "root-grid-layout")}
      // Pages draw the lines of the columns in it.
      style={{ inlineSize: width }}
    >
      {width > 0 && (
        <DashboardGridLayout
          className="layout"
          style={style}
          breakpoint={name}
          layout={layout}
          cols={cols}
          rowHeight={rowHeight}
          margin={[margin?.x ?? 0, margin?.y ?? 0]}
          containerPadding={[padding?.x ?? 0, padding?.y ?? 0]}
          width={width}
          resizeHandles={RESIZE_HANDLES}
          preventCollision
          onResizeStart={() => showLines(true)}
          onResizeStop={report}
          onDragStart={press}
          onDrag={step}
          onDragStop={report}
        >
          {cells}
        </DashboardGridLayout>
      )}
    </div>
  );
}
