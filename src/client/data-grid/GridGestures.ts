import { LongPress } from "../../shared/ui/input/LongPress.ts";
import type { GridModel } from "./GridModel.ts";
import type { GridPanes } from "./GridPanes.ts";

/** The secondary mouse button, which usually is the right one. */
const MENU_BUTTON = 2;

interface Aimed {
  readonly target: EventTarget;
}

type Asked = Parameters<LongPress["askMenu"]>[0] & Aimed & { readonly button: number };

/** Finds the header, row or arrow of a tap or a long press, and calls the grid's method for it. */
export class GridGestures {
  readonly #grid: GridModel;
  readonly #panes: GridPanes;
  readonly press = new LongPress();

  constructor(grid: GridModel, panes: GridPanes) {
    this.#grid = grid;
    this.#panes = panes;
  }

  readonly start = (event: Parameters<LongPress["start"]>[0] & Aimed): void => {
    this.press.start(event, this.#holdOn(event));
  };

  readonly askMenu = (event: Asked): void => {
    this.press.askMenu(event, this.#holdOn({ target: findAsked(event) }));
  };

  readonly tap = ({ target }: Aimed): void => {
    if (!(target instanceof Element)) return;
    const header = target.closest<HTMLElement>("[data-header-id]");
    const found = this.#panes.cells.find(target);
    if (header) {
      const isOfRow = header.closest(".row-headers") !== null;
      this.#grid.onHeaderTap(header.dataset.headerId ?? "", header, isOfRow);
    } else if (found) this.#grid.onTap(found.row, found.cell, arrowAt(target));
  };

  /** Finds the row at once, because rows may move during a long press. */
  #holdOn({ target }: Aimed): () => boolean {
    const found = target instanceof Element ? this.#panes.cells.find(target) : undefined;
    return () => found !== undefined && this.#grid.onRowItemTapHold(found.row);
  }
}

/** The menu key fires its event on the grid as a whole, but is meant for the current cell. */
function findAsked({ button, target }: Asked): EventTarget {
  if (button === MENU_BUTTON || !(target instanceof Element)) return target;
  return target.querySelector("[data-current]") ?? target;
}

function arrowAt(target: Element): "plus" | "minus" | undefined {
  const arrow = target.closest(".expand-collapse-icon");
  if (!arrow) return undefined;
  return arrow.classList.contains("minus") ? "minus" : "plus";
}
