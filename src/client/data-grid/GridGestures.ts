import { LongPress } from "../../shared/ui/input/LongPress.ts";
import type { GridModel } from "./GridModel.ts";
import type { GridPanes } from "./GridPanes.ts";

/** Of a mouse: the right one, unless its user has said otherwise. */
const MENU_BUTTON = 2;

interface Aimed {
  readonly target: EventTarget;
}

type Asked = Parameters<LongPress["askMenu"]>[0] & Aimed & { readonly button: number };

/** Tells what a tap or a long press on a grid is about. */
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

  /** What lies there now; rows may move while a finger stays. */
  #holdOn({ target }: Aimed): () => boolean {
    const found = target instanceof Element ? this.#panes.cells.find(target) : undefined;
    return () => found !== undefined && this.#grid.onRowItemTapHold(found.row);
  }
}

/** The key for menus is pressed on the grid as a whole, and meant for the cell that has the keys. */
function findAsked({ button, target }: Asked): EventTarget {
  if (button === MENU_BUTTON || !(target instanceof Element)) return target;
  return target.querySelector("[data-current]") ?? target;
}

function arrowAt(target: Element): "plus" | "minus" | undefined {
  const arrow = target.closest(".expand-collapse-icon");
  if (!arrow) return undefined;
  return arrow.classList.contains("minus") ? "minus" : "plus";
}
