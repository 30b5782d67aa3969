import {
  Children,
  isValidElement,
  type ReactNode,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { classNames } from "../ui/classNames.ts";
import { GridLayoutItem, positionStyle } from "./GridLayoutItem.tsx";
import { gridHeight, type PixelRect, pixelRectOf } from "./layout/geometry.ts";
import { countLayoutRows, type Direction } from "./layout/layoutItems.ts";
import {
  type CellElement,
  type GridSettings,
  getGridMetrics,
  isDraggable,
  isResizable,
} from "./settings.ts";
import { useBatchedRects } from "./useBatchedRects.ts";
import { useEditableLayout } from "./useEditableLayout.ts";
import "./dashboard-grid.css";

const BOTTOM_RIGHT: readonly Direction[] = ["se"];
const EMPTY_RECT: PixelRect = { left: 0, top: 0, width: 0, height: 0 };

/**
 * Arranges cells in columns and rows. The user can drag and resize them if the settings allow it. A cell that
 * can't be resized has no CSS `position`. Otherwise, a widget in the cell could not be enlarged to the whole
 * page.
 */
export function DashboardGridLayout(settings: GridSettings) {
  const { className, style, innerRef, autoSize = true, isDroppable, children } = settings;
  const { resizeHandles = BOTTOM_RIGHT, resizeHandle, draggableCancel } = settings;
  const grid = useRef<HTMLDivElement>(null);
  useImperativeHandle(innerRef, () => grid.current as HTMLDivElement);
  const cells = cellsOf(children);
  const { layout, gesture, handleCellPress, handleCellKey, announcement, externalDrop } =
    useEditableLayout(grid, settings, cells);
  const metrics = getGridMetrics(settings);
  const items = new Map(layout.map((item) => [item.i, item]));
  const heldItem = gesture && items.get(gesture.oldItem.i);
  const [movedKeys, setMovedKeys] = useState<readonly string[]>([]);
  if (heldItem && movedKeys.at(-1) !== heldItem.i) {
    setMovedKeys([...movedKeys.filter((key) => key !== heldItem.i), heldItem.i]);
  }
  const maxZIndex = Math.max(0, ...cells.map(({ props }) => Number(props.style?.zIndex) || 0));
  /** The cell that was moved last is on top. Otherwise, the user could lose it behind a larger one. */
  const zIndexOf = ({ key }: CellElement) => maxZIndex + 1 + movedKeys.indexOf(String(key));
  const rectOf = ({ key }: CellElement) => {
    const item = items.get(String(key));
    if (item && item === heldItem) return gesture?.rect ?? EMPTY_RECT;
    return item ? pixelRectOf(item, metrics) : EMPTY_RECT;
  };
  const targetRects = new Map(cells.map((cell) => [String(cell.key), rectOf(cell)]));
  const drawnRects = useBatchedRects(grid, targetRects);
  return (
    <div
      ref={grid}
      className={classNames("embedded-grid-layout", className)}
      style={{
        ...style,
        inlineSize: metrics.width,
        // Don't let the browser scroll the page along with cells that move during a drag. Scrolling would
        // make them move again.
        ...(gesture && { overflowAnchor: "none" }),
        // While only some cells have moved to their new positions, the others may be outside of the grid.
        // They must not make the page scroll sideways.
        ...(drawnRects !== targetRects && { overflowX: "clip" }),
        ...(autoSize && { blockSize: gridHeight(countLayoutRows(layout), metrics) }),
      }}
      {...(isDroppable && externalDrop.handlers)}
    >
      {cells.map((cell) => {
        const item = items.get(String(cell.key));
        const isHeld = item !== undefined && item === heldItem;
        const rect = isHeld ? gesture?.rect : drawnRects.get(String(cell.key));
        if (!rect) return null;
        return (
          <GridLayoutItem
            key={cell.key}
            {...rect}
            hasPosition={item !== undefined}
            isStatic={item?.static}
            isAbsolute={item?.absoluteLayout}
            zIndex={movedKeys.includes(String(cell.key)) ? zIndexOf(cell) : undefined}
            isDraggable={item !== undefined && isDraggable(item, settings)}
            isResizable={item !== undefined && isResizable(item, settings)}
            handleSelector={item?.draggableHandle}
            cancelSelector={draggableCancel}
            resizeHandles={item?.resizeHandles ?? resizeHandles}
            resizeHandle={resizeHandle}
            gesture={isHeld ? (gesture?.direction ? "resize" : "drag") : undefined}
            onPress={handleCellPress}
            onKey={handleCellKey}
          >
            {cell}
          </GridLayoutItem>
        );
      })}
      {layout.some((item) => isDraggable(item, settings)) && (
        <MoveAnnouncement text={announcement} />
      )}
      {heldItem && (gesture?.direction || !heldItem.absoluteLayout) && (
        <div
          className="embedded-grid-placeholder"
          style={positionStyle(pixelRectOf(heldItem, metrics))}
        />
      )}
    </div>
  );
}

/**
 * Screen readers announce a new position only after this delay, because the page may still rearrange all
 * cells.
 */
const ANNOUNCE_DELAY_MS = 400;

/** Tells screen readers the new position of a cell that the user has moved with keys. */
function MoveAnnouncement({ text }: { text: string }) {
  const [announced, setAnnounced] = useState(text);
  useEffect(() => {
    const timer = setTimeout(() => setAnnounced(text), ANNOUNCE_DELAY_MS);
    return () => clearTimeout(timer);
  }, [text]);
  useEffect(() => {
    // The moved cell has the focus, and may be out of view now.
    if (announced) document.activeElement?.scrollIntoView({ block: "nearest" });
  }, [announced]);
  return (
    <span className="unseen" role="status">
      {announced}
    </span>
  );
}

function cellsOf(children: ReactNode): CellElement[] {
  const cells: CellElement[] = [];
  // `Children.toArray` would change the keys.
  Children.forEach(children, (child) => {
    if (isValidElement(child) && child.key !== null) cells.push(child as CellElement);
  });
  return cells;
}
