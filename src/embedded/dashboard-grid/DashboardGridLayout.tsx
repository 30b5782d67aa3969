import type { CSSProperties, ReactNode } from "react";
import { GridLayoutItem, positionStyle } from "./GridLayoutItem.tsx";
import { heightOf, type PixelRect, pixelRectOf } from "./layout/geometry.ts";
import { type Direction, layoutBottom } from "./layout/layoutItems.ts";
import { type Arrangeable, useArrangement } from "./useArrangement.ts";
import { useBatches } from "./useBatches.ts";
import "./dashboard-grid.css";

interface GridCell {
  readonly key: string;
  readonly content: ReactNode;
  readonly zIndex?: number | undefined;
  /** It has no place for now, and keeps its elements out of sight. */
  readonly isHidden?: boolean | undefined;
}

type Props = Arrangeable & {
  cells: readonly GridCell[];
  /** For cells that name none of their own. */
  resizeHandles?: readonly Direction[];
  style?: CSSProperties | undefined;
};

const BOTTOM_RIGHT: readonly Direction[] = ["se"];
const NOWHERE: PixelRect = { left: 0, top: 0, width: 0, height: 0 };

/** Cells on a grid of columns and rows, which are dragged and resized as their items allow. */
export function DashboardGridLayout(props: Props) {
  const { cells, shape, resizeHandles = BOTTOM_RIGHT, style } = props;
  const shown = cells.filter(({ isHidden }) => !isHidden).map(({ key }) => key);
  const { layout, gesture, press, gridRef } = useArrangement(props, shown);
  const items = new Map(layout.map((item) => [item.i, item]));
  const heldItem = gesture && items.get(gesture.oldItem.i);
  const drawn = useBatches(cells.length);
  return (
    <div
      ref={gridRef}
      className="embedded-grid-layout"
      style={{
        ...style,
        inlineSize: shape.width,
        blockSize: heightOf(layoutBottom(layout), shape),
      }}
    >
      {cells.slice(0, drawn).map(({ key, content, zIndex }) => {
        const item = items.get(key);
        const isHeld = item !== undefined && item === heldItem;
        const rect = isHeld ? gesture?.rect : item && pixelRectOf(item, shape);
        return (
          <GridLayoutItem
            key={key}
            {...(rect ?? NOWHERE)}
            item={item}
            zIndex={zIndex}
            resizeHandles={resizeHandles}
            gesture={isHeld ? (gesture?.direction ? "resize" : "drag") : undefined}
            onPress={press}
          >
            {content}
          </GridLayoutItem>
        );
      })}
      {heldItem && (gesture?.direction || !heldItem.absoluteLayout) && (
        <div
          className="embedded-grid-placeholder"
          style={positionStyle(pixelRectOf(heldItem, shape))}
        />
      )}
    </div>
  );
}
