import type { DragEvent } from "react";
import { HeldCell, type LiveGrid, pointerPositionIn, type StartHolding } from "./HeldCell.ts";
import { nearestPosition, pixelRectOf } from "./layout/geometry.ts";
import type { LayoutItem } from "./layout/layoutItems.ts";
import { getGridMetrics } from "./settings.ts";

/**
 * Lets the user drop things on the grid that are not cells, such as a link or a file. While such a thing is
 * over the grid, other cells make room for it.
 */
export class ExternalDrop {
  readonly #getGrid: () => LiveGrid;
  readonly #startHolding: StartHolding;
  #heldCell: HeldCell | undefined;
  #item: LayoutItem | undefined;
  /**
   * How many nested elements the pointer has entered. Browsers fire an event for each of them, and the
   * pointer has only left the grid when it has left them all.
   */
  #enteredElementCount = 0;

  constructor(getGrid: () => LiveGrid, startHolding: StartHolding) {
    this.#getGrid = getGrid;
    this.#startHolding = startHolding;
  }

  readonly handlers = {
    onDragEnter: (event: DragEvent) => {
      acceptDrop(event);
      this.#enteredElementCount += 1;
    },
    onDragOver: (event: DragEvent) => {
      acceptDrop(event);
      this.#moveCell(event.nativeEvent);
    },
    onDragLeave: (event: DragEvent) => {
      acceptDrop(event);
      this.#enteredElementCount -= 1;
      if (this.#enteredElementCount <= 0) this.#removeCell();
    },
    onDrop: (event: DragEvent) => {
      acceptDrop(event);
      this.#moveCell(event.nativeEvent);
      const { settings } = this.#getGrid();
      const [cell, item] = [this.#heldCell, this.#item];
      if (cell && item && !cell.hasEnded) {
        cell.drop(event.nativeEvent);
        const dropped = cell.layout.find(({ i }) => i === item.i) ?? item;
        settings.onDrop?.(cell.layout, dropped, event.nativeEvent);
      }
      this.#removeCell();
    },
  };

  #moveCell(event: globalThis.DragEvent): void {
    if (!this.#heldCell || this.#heldCell.hasEnded) this.#heldCell = this.#holdNewCell(event);
    this.#heldCell?.followPointer(event);
  }

  #removeCell(): void {
    this.#enteredElementCount = 0;
    this.#heldCell?.putBack();
    this.#heldCell = undefined;
  }

  #holdNewCell(event: globalThis.DragEvent): HeldCell | undefined {
    const grid = this.#getGrid();
    const template = {
      i: "__dropping-elem__",
      x: 0,
      y: 0,
      w: 1,
      h: 1,
      ...grid.settings.droppingItem,
    };
    const metrics = getGridMetrics(grid.settings);
    const { x: left, y: top } = pointerPositionIn(grid, event);
    const position = nearestPosition({ left, top, width: 0, height: 0 }, template, metrics);
    const item = { ...template, ...position, static: false, isDraggable: true };
    this.#item = item;
    const getGridWithItem = () => {
      const { settings, layout, ...rest } = this.#getGrid();
      // `HeldCell` must not call `onDragStop`, which is only for existing cells. For a new one, `onDrop` is
      // called.
      return {
        ...rest,
        settings: { ...settings, onDragStop: undefined },
        layout: [...layout, item],
      };
    };
    // The user holds the new cell at its top left corner, wherever the pointer has entered the grid.
    const { left: x, top: y } = pixelRectOf(item, metrics);
    return this.#startHolding(
      () => new HeldCell(getGridWithItem, item, grid.element, event, { heldPoint: { x, y } }),
    );
  }
}

/** Accepts the drop. A grid around this one must not get it, too. */
function acceptDrop(event: DragEvent): void {
  event.preventDefault();
  event.stopPropagation();
}
