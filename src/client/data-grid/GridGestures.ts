import { LongPress } from "../../shared/ui/input/LongPress.ts";
import type { GridModel } from "./GridModel.ts";
import type { GridPanes } from "./GridPanes.ts";

/** Tells what a tap or a long press on a grid is about. */
export class GridGestures {
  readonly #grid: GridModel;
  readonly #panes: GridPanes;
  readonly press = new LongPress();

  constructor(grid: GridModel, panes: GridPanes) {
    this.#grid = grid;
    this.#panes = panes;
  }

  readonly start = (event: Parameters<LongPress["start"]>[0] & { target: EventTarget }): void => {
    this.press.cancel();
    const { target } = event;
    const found = target instanceof Element && this.#panes.cells.find(target);
    if (found) this.press.start(event, () => this.#grid.onRowItemTapHold(found.row));
  };

  readonly tap = ({ target }: { readonly target: EventTarget }): void => {
    if (!(target instanceof Element)) return;
    const header = target.closest<HTMLElement>("[data-header-id]");
    const found = this.#panes.cells.find(target);
    if (header) {
      const isOfRow = header.closest(".row-headers") !== null;
      this.#grid.onHeaderTap(header.dataset.headerId ?? "", header, isOfRow);
    } else if (found) this.#grid.onTap(found.row, found.cell, arrowAt(target));
  };
}

function arrowAt(target: Element): "plus" | "minus" | undefined {
  const arrow = target.closest(".expand-collapse-icon");
  if (!arrow) return undefined;
  return arrow.classList.contains("minus") ? "minus" : "plus";
}
