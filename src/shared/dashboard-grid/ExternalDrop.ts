import type { DragEvent } from "react";
import { HeldCell, type HoldCell, type LiveGrid, pointerPositionIn } from "./HeldCell.ts";
import { nearestPlace, pixelRectOf } from "./layout/geometry.ts";
import type { LayoutItem } from "./layout/layoutItems.ts";
import { shapeOf } from "./settings.ts";

/**
 * Lets the user drop things on the grid that are not cells, such as a link or a file. While such a thing is
 * over the grid, other cells make room for it.
 */
export class ExternalDrop {
  readonly #getGrid: () => LiveGrid;
  readonly #hold: HoldCell;
  #cell: HeldCell | undefined;
  #item: LayoutItem | undefined;
  /**
   * How many nested elements the pointer has entered. Browsers fire an event for each of them, and the
   * pointer has only left the grid when it has left them all.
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
      // `onDragStop` is only for existing cells. For a new one, `onDrop` is called instead.
      return {
        ...rest,
        settings: { ...settings, onDragStop: undefined },
        layout: [...layout, item],
      };
    };
    // The pointer holds the new cell at its top left corner, wherever the pointer has entered the grid.
    const { left: x, top: y } = pixelRectOf(item, shape);
    return this.#hold(() => new HeldCell(look, item, grid.element, event, { from: { x, y } }));
  }
}

/** Accepts the drop. A grid around this one must not get it, too. */
function acceptDrop(event: DragEvent): void {
  event.preventDefault();
  event.stopPropagation();
}
