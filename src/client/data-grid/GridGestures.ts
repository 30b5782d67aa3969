import { LongPress } from "../../shared/ui/input/LongPress.ts";
import type { GridModel } from "./GridModel.ts";
import type { GridPanes } from "./GridPanes.ts";

/** The secondary mouse button, which usually is the right one. */
const MENU_BUTTON = 2;

interface TargetedEvent {
  readonly target: EventTarget;
}

type MenuEvent = Parameters<LongPress["handleContextMenu"]>[0] &
  TargetedEvent & { readonly button: number };

/** Finds the header, row or arrow of a tap or a long press, and calls the grid's method for it. */
export class GridGestures {
  readonly #grid: GridModel;
  readonly #panes: GridPanes;
  readonly press = new LongPress();

  constructor(grid: GridModel, panes: GridPanes) {
    this.#grid = grid;
    this.#panes = panes;
  }

  readonly start = (event: Parameters<LongPress["start"]>[0] & TargetedEvent): void => {
    this.press.start(event, this.#holdHandlerFor(event));
  };

  readonly askMenu = (event: MenuEvent): void => {
    this.press.handleContextMenu(event, this.#holdHandlerFor({ target: findMenuTarget(event) }));
  };

  readonly tap = ({ target }: TargetedEvent): void => {
    if (!(target instanceof Element)) return;
    const header = target.closest<HTMLElement>("[data-header-id]");
    const found = this.#panes.cells.findCell(target);
    if (header) {
      const isOfRow = header.closest(".row-headers") !== null;
      this.#grid.onHeaderTap(header.dataset.headerId ?? "", header, isOfRow);
    } else if (found) this.#grid.onTap(found.row, found.cell, arrowAt(target));
  };

  /** Finds the row at once, because rows may move during a long press. */
  #holdHandlerFor({ target }: TargetedEvent): () => boolean {
    const found = target instanceof Element ? this.#panes.cells.findCell(target) : undefined;
    return () => found !== undefined && this.#grid.onRowItemTapHold(found.row);
  }
}

/** The menu key fires its event on the grid as a whole, but is meant for the current cell. */
function findMenuTarget({ button, target }: MenuEvent): EventTarget {
  if (button === MENU_BUTTON || !(target instanceof Element)) return target;
  return target.querySelector("[data-current]") ?? target;
}

function arrowAt(target: Element): "plus" | "minus" | undefined {
  const arrow = target.closest(".expand-collapse-icon");
  if (!arrow) return undefined;
  return arrow.classList.contains("minus") ? "minus" : "plus";
}
