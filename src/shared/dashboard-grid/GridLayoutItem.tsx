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
import type { PressCell, PushCell } from "./useArrangement.ts";

type Props = PixelRect & {
  /** Without a place the cell keeps its elements out of sight. */
  hasPlace: boolean;
  isStatic: boolean | undefined;
  isAbsolute: boolean | undefined;
  /** In place of the cell's own. */
  zIndex: number | undefined;
  isDraggable: boolean;
  isResizable: boolean;
  /** Finds the part by which the cell is dragged, which otherwise is all of it. */
  handle: string | undefined;
  /** Finds parts by which it is not. */
  cancel: string | undefined;
  resizeHandles: readonly Direction[];
  resizeHandle: ReactNode;
  /** What is being done to it. */
  gesture: "drag" | "resize" | undefined;
  onPress: PressCell;
  onPush: PushCell;
  children: CellElement;
};

const ABOVE_ALL: CSSProperties = { zIndex: 300, border: "3px solid green" };

/**
 * Makes the given element a cell of the grid. Takes all that it needs in single values, so that it is
 * drawn again only when one of them changes.
 */
export const GridLayoutItem = memo(function GridLayoutItem(props: Props) {
  const { hasPlace, isStatic, isAbsolute, zIndex, isDraggable, isResizable, gesture } = props;
  const { resizeHandles, resizeHandle, onPress, onPush, children: cell } = props;
  const { className, style, children, onPointerDown, onPointerOver, onKeyDown } = cell.props;
  const press = (event: PointerEvent, node: HTMLElement | null, direction?: Direction) => {
    if (!node || !event.isPrimary || event.button !== 0) return;
    // A grid around this one has cells of its own to drag.
    event.stopPropagation();
    onPress(event.nativeEvent, node, String(cell.key), direction);
  };
  const pressContent = (event: PointerEvent<HTMLElement>) => {
    onPointerDown?.(event);
    if (isDraggable && canDragBy(event, props)) press(event, event.currentTarget);
  };
  /** The rest of the cell belongs to what it holds, and so does the look of the pointer there. */
  const pointAt = (event: PointerEvent<HTMLElement>) => {
    onPointerOver?.(event);
    event.currentTarget.toggleAttribute("data-grip", isDraggable && canDragBy(event, props));
  };
  const pushContent = (event: KeyboardEvent<HTMLElement>) => {
    onKeyDown?.(event);
    // Without a handle, the keys belong to what the cell holds.
    if (event.defaultPrevented || !props.handle || !canDragBy(event, props)) return;
    if (event.target instanceof Element && event.target.matches(FIELDS)) return;
    if (!onPush(event.nativeEvent, event.currentTarget, String(cell.key))) return;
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
      hidden: !hasPlace,
      // What is held lies above all others.
      style: {
        ...(isAbsolute && ABOVE_ALL),
        ...style,
        ...positionStyle(props),
        ...(zIndex !== undefined && { zIndex }),
        ...(gesture && { zIndex: undefined }),
      },
      onPointerDown: pressContent,
      onPointerOver: pointAt,
      onKeyDown: pushContent,
      "data-grid": undefined,
    },
    children,
    isResizable &&
      resizeHandles.map((direction) => (
        <div
          key={direction}
          className={`embedded-resizable-handle embedded-resizable-handle-${direction}`}
          onPointerDown={(event) => press(event, event.currentTarget.parentElement, direction)}
        >
          {resizeHandle}
        </div>
      )),
  );
});

/** They need the arrow keys themselves. */
const FIELDS = "input, select, textarea, [contenteditable]";

function canDragBy(
  { target, currentTarget }: Pick<PointerEvent<HTMLElement>, "target" | "currentTarget">,
  { handle, cancel }: Pick<Props, "handle" | "cancel">,
): boolean {
  // What floats above the page belongs to the cell in React alone.
  if (!(target instanceof Element) || !currentTarget.contains(target)) return false;
  const isIn = (selector: string) => {
    const part = target.closest(selector);
    return part !== null && currentTarget.contains(part);
  };
  return !(cancel && isIn(cancel)) && (!handle || isIn(handle));
}

/** No grid is as wide. */
const ROW_PX = 10_000;

/**
 * Margins move a cell to its place. If it were positioned or transformed, what it holds could not
 * leave it to fill the page. Keys and screen readers go through the cells row by row.
 */
export function positionStyle({ left, top, width, height }: PixelRect): CSSProperties {
  // React takes a number for pixels.
  const readingOrder = String(Math.round(top) * ROW_PX + Math.round(left));
  return { marginLeft: left, marginTop: top, inlineSize: width, blockSize: height, readingOrder };
}
