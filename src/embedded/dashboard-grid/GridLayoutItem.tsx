import { type CSSProperties, memo, type PointerEvent, type ReactNode } from "react";
import { classNames } from "../../ui/classNames.ts";
import type { PixelRect } from "./layout/geometry.ts";
import type { Direction, LayoutItem } from "./layout/layoutItems.ts";
import type { PressCell } from "./useArrangement.ts";

type Props = PixelRect & {
  /** Without a place the cell keeps its elements out of sight. */
  item: LayoutItem | undefined;
  zIndex: number | undefined;
  resizeHandles: readonly Direction[];
  /** What is being done to it. */
  gesture: "drag" | "resize" | undefined;
  onPress: PressCell;
  children: ReactNode;
};

/** Takes its rectangle in single numbers, so that it is drawn again only when one of them changes. */
export const GridLayoutItem = memo(function GridLayoutItem(props: Props) {
  const { item, zIndex, resizeHandles, gesture, onPress, children } = props;
  const isDraggable = item !== undefined && (item.isDraggable ?? !item.static);
  const isResizable = item !== undefined && (item.isResizable ?? !item.static);
  const press = (event: PointerEvent, node: HTMLElement | null, direction?: Direction) => {
    if (!item || !node || !event.isPrimary || event.button !== 0) return;
    // A grid around this one has cells of its own to drag.
    event.stopPropagation();
    onPress(event.nativeEvent, node, item.i, direction);
  };
  const pressContent = (event: PointerEvent<HTMLElement>) => {
    const { target, currentTarget } = event;
    // What floats above the page belongs to the cell in React alone.
    if (!(target instanceof Element) || !currentTarget.contains(target)) return;
    if (!item?.draggableHandle || target.closest(item.draggableHandle)) press(event, currentTarget);
  };
  return (
    <div
      className={classNames(
        "embedded-grid-item",
        item?.static && "static",
        item?.absoluteLayout && "embedded-grid-item-absolute",
        isDraggable && "embedded-draggable",
        gesture === "drag" && "embedded-draggable-dragging",
        gesture === "resize" && "resizing",
        !isResizable && "embedded-resizable-hide",
      )}
      hidden={!item}
      // What is held lies above all others.
      style={{ ...positionStyle(props), zIndex: gesture ? undefined : zIndex }}
      onPointerDown={isDraggable ? pressContent : undefined}
    >
      {children}
      {isResizable &&
        (item.resizeHandles ?? resizeHandles).map((direction) => (
          <div
            key={direction}
            className={`embedded-resizable-handle embedded-resizable-handle-${direction}`}
            onPointerDown={(event) => press(event, event.currentTarget.parentElement, direction)}
          />
        ))}
    </div>
  );
});

/**
 * Margins move a cell to its place. If it were positioned or transformed, what it holds could not
 * leave it to fill the page.
 */
export function positionStyle({ left, top, width, height }: PixelRect): CSSProperties {
  return {
    marginInlineStart: left,
    marginBlockStart: top,
    inlineSize: width,
    blockSize: height,
  };
}
