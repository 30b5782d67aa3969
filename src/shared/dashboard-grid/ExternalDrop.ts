import type { DragEvent } from "react";
import { HeldCell, type HoldCell, type LiveGrid, pointerPositionIn } from "./HeldCell.ts";
import { nearestPlace, pixelRectOf } from "./layout/geometry.ts";
import type { LayoutItem } from "./layout/layoutItems.ts";
import { shapeOf } from "./settings.ts";

/**
 * Handles things that the user drags onto the grid from elsewhere with the browser's drag and drop. While
 * such a thing is over the grid, it takes up room like a cell that is moved.
 */
export class ExternalDrop {
  readonly #getGrid: () => LiveGrid;
  readonly #hold: HoldCell;
  #cell: HeldCell | undefined;
  #item: LayoutItem | undefined;
  /**
   * The number of elements around the pointer. Browsers fire an event for each one that it enters or leaves.
   */
  #depth = 0;

  constructor(look: () => LiveGrid, hold: HoldCell) {
    this.#getGrid = look;
    this.#hold = hold;
  }

  readonly handlers = {
    onDragEnter: (event: DragEvent) => {
      acceptDrop(event);
      this.#depth += 1;
    },
    onDragOver: (event: DragEvent) => {
      acceptDrop(event);
      this.#follow(event.nativeEvent);
    },
    onDragLeave: (event: DragEvent) => {
      acceptDrop(event);
      this.#depth -= 1;
      if (this.#depth <= 0) this.#leave();
    },
    onDrop: (event: DragEvent) => {
      acceptDrop(event);
      this.#follow(event.nativeEvent);
      const { settings } = this.#getGrid();
      const [cell, item] = [this.#cell, this.#item];
      if (cell && item && !cell.hasEnded) {
        cell.release(event.nativeEvent);
        const dropped = cell.layout.find(({ i }) => i === item.i) ?? item;
        settings.onDrop?.(cell.layout, dropped, event.nativeEvent);
      }
      this.#leave();
    },
  };

  #follow(event: globalThis.DragEvent): void {
    if (!this.#cell || this.#cell.hasEnded) this.#cell = this.#begin(event);
    this.#cell?.follow(event);
  }

  #leave(): void {
    this.#depth = 0;
    this.#cell?.putBack();
    this.#cell = undefined;
  }

  #begin(event: globalThis.DragEvent): HeldCell | undefined {
    const grid = this.#getGrid();
    const size = { i: "__dropping-elem__", x: 0, y: 0, w: 1, h: 1, ...grid.settings.droppingItem };
    const shape = shapeOf(grid.settings);
    const { x: left, y: top } = pointerPositionIn(grid, event);
    const place = nearestPlace({ left, top, width: 0, height: 0 }, size, shape);
    const item = { ...size, ...place, static: false, isDraggable: true };
    this.#item = item;
    const look = () => {
      const { settings, layout, ...rest } = this.#getGrid();
      // The end is only reported by `onDrop`, because `onDragStop` is for cells that already exist.
      return {
        ...rest,
        settings: { ...settings, onDragStop: undefined },
        layout: [...layout, item],
      };
    };
    // The pointer holds the top left corner of the item, wherever it has entered the grid.
    const { left: x, top: y } = pixelRectOf(item, shape);
    return this.#hold(() => new HeldCell(look, item, grid.element, event, { from: { x, y } }));
  }
}

/** Allows the user to drop the thing here, and not on a grid around this one. */
function acceptDrop(event: DragEvent): void {
  event.preventDefault();
  event.stopPropagation();
}
