import { type CSSProperties, useMemo, useRef } from "react";
import { classNames } from "../ui/classNames.ts";
import { getPointerPosition } from "../ui/elementScale.ts";
import type { BreakpointConfig } from "./breakpoints.ts";
import { DashboardGridLayout } from "./DashboardGridLayout.tsx";
import type { Direction, GridItems, LayoutItem } from "./layout/layoutItems.ts";
import type { GestureCallback } from "./settings.ts";
import { type DynamicWidgetEntry, layoutItemOf } from "./widgetEntries.ts";

interface WidgetGridProps {
  widgets: readonly DynamicWidgetEntry[];
  /** Whether this is the grid of the dashboard itself, not one in a tab. */
  isRoot?: boolean;
  /** The background of the grid. */
  style?: CSSProperties;
  /** If true, the user can drag widgets only by elements with the class `widget-drag-handle`. */
  useEmbeddedWidgets?: boolean;
}

/** The result when the user has moved or resized a widget. */
export interface LayoutChange {
  readonly layout: GridItems;
  readonly oldItem: LayoutItem;
  /** Undefined if the page has removed the cell during the gesture. */
  readonly layoutItem: LayoutItem | undefined;
  /** The event that ended the drag, such as "pointerup". */
  readonly event: MouseEvent;
  readonly node: HTMLElement;
}

export interface DraggedCell {
  readonly entry: DynamicWidgetEntry;
  readonly item: LayoutItem;
  readonly node: HTMLElement;
  /** The distance from the top left corner of the cell to the pointer, in pixels. */
  readonly grabOffset: { readonly x: number; readonly y: number };
}

type Props = WidgetGridProps & {
  /** The columns, the row height and the gaps of the current breakpoint. */
  config: BreakpointConfig;
  /** In pixels. With 0, the cells are not drawn yet. */
  width: number;
  /** Called when the user has released a moved or resized cell. */
  onChange?: (change: LayoutChange) => void;
  /**
   * Called at each step of a drag, so that pages with several grids can let the user drag the cell to another
   * one.
   */
  onDrag?: (cell: DraggedCell, event: MouseEvent) => void;
  /**
   * Called when the page should show or hide the lines between columns and rows. They are shown while the
   * user moves or resizes a cell.
   */
  onGridLinesChange?: (isShown: boolean, grid: HTMLElement) => void;
};

const RESIZE_HANDLES: readonly Direction[] = ["s", "se", "e"];

/** Shows widgets in a grid, and reports when the user moves or resizes them. */
export function WidgetGrid(props: Props) {
  const { config, width, widgets, isRoot, style, useEmbeddedWidgets } = props;
  const { onChange, onDrag, onGridLinesChange } = props;
  const wrapper = useRef<HTMLDivElement>(null);
  const areLinesShown = useRef(false);
  const showLines = (isShown: boolean) => {
    if (!wrapper.current || areLinesShown.current === isShown) return;
    areLinesShown.current = isShown;
    onGridLinesChange?.(isShown, wrapper.current);
  };
  const reportChange: GestureCallback = (layout, oldItem, layoutItem, _, event, node) => {
    onChange?.({ layout, oldItem, layoutItem, event, node });
    showLines(false);
  };
  const grabOffset = useRef({ x: 0, y: 0 });
  const storeGrabOffset: GestureCallback = (_layout, _old, _item, _placeholder, event, node) => {
    const { left, top } = node.getBoundingClientRect();
    const [x, y] = getPointerPosition(event, node);
    grabOffset.current = { x: x - left, y: y - top };
  };
  const reportDrag: GestureCallback = (_layout, _old, item, _place, event, node) => {
    // The lines appear when the widget moves, not when it is pressed, because that may be a tap.
    showLines(true);
    const entry = widgets.find(({ key }) => key === item?.i);
    if (item && entry) onDrag?.({ entry, item, node, grabOffset: grabOffset.current }, event);
  };
  const { name } = config;
  const layout = useMemo(
    () => widgets.map((entry) => layoutItemOf(entry, name, useEmbeddedWidgets)),
    [widgets, name, useEmbeddedWidgets],
  );
  // Keep the same elements. Otherwise, React would render all widgets again for each new width.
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
      ref={wrapper}
      className={classNames("embedded-grid-layout-parent", isRoot && "root-grid-layout")}
      // Host pages draw the lines between the columns into this element.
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
          onResizeStart={() => showLines(true)}
          onResizeStop={reportChange}
          onDragStart={storeGrabOffset}
          onDrag={reportDrag}
          onDragStop={reportChange}
        >
          {cells}
        </DashboardGridLayout>
      )}
    </div>
  );
}
