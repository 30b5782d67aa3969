import {
  type CSSProperties,
  cloneElement,
  type KeyboardEvent,
  memo,
  type PointerEvent,
  type ReactNode,
} from "react";
import { classNames } from "../ui/classNames.ts";
import type { PixelRect } from "./layout/geometry.ts";
import type { Direction } from "./layout/layoutItems.ts";
import type { CellElement } from "./settings.ts";
import type { HandleCellKey, HandleCellPress } from "./useEditableLayout.ts";

type Props = PixelRect & {
  /** Whether the layout contains the cell. If not, the cell is hidden, but its elements stay in the page. */
  hasPosition: boolean;
  isStatic: boolean | undefined;
  isAbsolute: boolean | undefined;
  /** Replaces the `zIndex` in the style of the cell. */
  zIndex: number | undefined;
  isDraggable: boolean;
  isResizable: boolean;
  /** A selector for the part by which the user can drag the cell. By default, any part. */
  handleSelector: string | undefined;
  /** A selector for parts of the cell that can't be dragged, such as buttons. */
  cancelSelector: string | undefined;
  resizeHandles: readonly Direction[];
  resizeHandle: ReactNode;
  gesture: "drag" | "resize" | undefined;
  onPress: HandleCellPress;
  onKey: HandleCellKey;
  children: CellElement;
};

const ABSOLUTE_CELL_STYLE: CSSProperties = { zIndex: 300, border: "3px solid green" };

/**
 * Turns an element into a cell of the grid. The props are single values instead of objects, so that the cell
 * is redrawn only when one of them changes.
 */
export const GridLayoutItem = memo(function GridLayoutItem(props: Props) {
  const { hasPosition, isStatic, isAbsolute, zIndex, isDraggable, isResizable, gesture } = props;
  const { resizeHandles, resizeHandle, onPress, onKey, children: cell } = props;
  const { className, style, children, onPointerDown, onPointerOver, onKeyDown } = cell.props;
  const startGesture = (event: PointerEvent, node: HTMLElement | null, direction?: Direction) => {
    if (!node || !event.isPrimary || event.button !== 0) return;
    // If this grid is in a cell of another grid, that cell must not be dragged, too.
    event.stopPropagation();
    onPress(event.nativeEvent, node, String(cell.key), direction);
  };
  const handlePointerDown = (event: PointerEvent<HTMLElement>) => {
    onPointerDown?.(event);
    if (isDraggable && canDragBy(event, props)) startGesture(event, event.currentTarget);
  };
  /**
   * Shows a move cursor while the pointer is over the part by which the cell can be dragged. Elsewhere, the
   * content of the cell determines the cursor.
   */
  const updateCursor = (event: PointerEvent<HTMLElement>) => {
    onPointerOver?.(event);
    event.currentTarget.toggleAttribute("data-grip", isDraggable && canDragBy(event, props));
  };
  const handleKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    onKeyDown?.(event);
    // Arrow keys only move cells with a handle. In others, the content needs these keys.
    if (event.defaultPrevented || !props.handleSelector || !canDragBy(event, props)) return;
    if (event.target instanceof Element && event.target.matches(ARROW_KEY_ELEMENTS)) return;
    if (!onKey(event.nativeEvent, event.currentTarget, String(cell.key))) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return cloneElement(
    cell,
    {
      className: classNames(
        "embedded-grid-item",
        className,
        isStatic && "static",
        isDraggable && "embedded-draggable",
        gesture === "drag" && "embedded-draggable-dragging",
        gesture === "resize" && "resizing",
        !isResizable && "embedded-resizable-hide",
      ),
      hidden: !hasPosition,
      // A held cell gets no `zIndex` here, because the style sheet puts it above all others.
      style: {
        ...(isAbsolute && ABSOLUTE_CELL_STYLE),
        ...style,
        ...positionStyle(props),
        ...(zIndex !== undefined && { zIndex }),
        ...(gesture && { zIndex: undefined }),
      },
      onPointerDown: handlePointerDown,
      onPointerOver: updateCursor,
      onKeyDown: handleKeyDown,
      "data-grid": undefined,
    },
    children,
    isResizable &&
      resizeHandles.map((direction) => (
        <div
          key={direction}
          className={`embedded-resizable-handle embedded-resizable-handle-${direction}`}
          onPointerDown={(event) =>
            startGesture(event, event.currentTarget.parentElement, direction)
          }
        >
          {resizeHandle}
        </div>
      )),
  );
});

/** Elements that need the arrow keys themselves. */
const ARROW_KEY_ELEMENTS = "input, select, textarea, [contenteditable]";

function canDragBy(
  { target, currentTarget }: Pick<PointerEvent<HTMLElement>, "target" | "currentTarget">,
  { handleSelector, cancelSelector }: Pick<Props, "handleSelector" | "cancelSelector">,
): boolean {
  // React also reports events in dialogs and menus that the cell has opened elsewhere in the page. They must
  // not move the cell.
  if (!(target instanceof Element) || !currentTarget.contains(target)) return false;
  const isIn = (selector: string) => {
    const part = target.closest(selector);
    return part !== null && currentTarget.contains(part);
  };
  return !(cancelSelector && isIn(cancelSelector)) && (!handleSelector || isIn(handleSelector));
}

/**
 * Wider than any grid. Multiplied by the top edge of a cell, this orders the cells by row, and then by
 * column.
 */
const MAX_GRID_WIDTH_PX = 10_000;

/**
 * Returns styles that position a cell with margins. In a positioned or transformed cell, a widget could not
 * be enlarged to the whole page. `readingOrder` leads the Tab key and screen readers from cell to cell, row
 * by row.
 */
export function positionStyle({ left, top, width, height }: PixelRect): CSSProperties {
  // This is a text, because React would add "px" to a number.
  const readingOrder = String(Math.round(top) * MAX_GRID_WIDTH_PX + Math.round(left));
  return { marginLeft: left, marginTop: top, inlineSize: width, blockSize: height, readingOrder };
}
