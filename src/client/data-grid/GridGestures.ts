import { LongPress } from "../../shared/ui/input/LongPress.ts";
import type { GridModel } from "./GridModel.ts";
import type { GridPanes } from "./GridPanes.ts";

/** The `button` of events from the right mouse button. */
const MENU_BUTTON = 2;

interface TargetedEvent {
  readonly target: EventTarget;
}

type MenuEvent = Parameters<LongPress["handleContextMenu"]>[0] &
  TargetedEvent & { readonly button: number };

/** Passes taps and long presses on to the grid, together with the header or row that they hit. */
export class GridGestures {
  readonly #grid: GridModel;
  readonly #panes: GridPanes;
  readonly longPress = new LongPress();

  constructor(grid: GridModel, panes: GridPanes) {
    this.#grid = grid;
    this.#panes = panes;
  }

  readonly handlePointerDown = (
    event: Parameters<LongPress["startWaiting"]>[0] & TargetedEvent,
  ): void => {
    this.longPress.startWaiting(event, this.#createLongPressHandler(event));
  };

  readonly handleContextMenu = (event: MenuEvent): void => {
    this.longPress.handleContextMenu(
      event,
      this.#createLongPressHandler({ target: findMenuTarget(event) }),
    );
  };

  readonly handleClick = ({ target }: TargetedEvent): void => {
    if (!(target instanceof Element)) return;
    const header = target.closest<HTMLElement>("[data-header-id]");
    const found = this.#panes.cells.findCell(target);
    if (header) {
      const isRowHeader = header.closest(".row-headers") !== null;
      this.#grid.onHeaderTap(header.dataset.headerId ?? "", header, isRowHeader);
    } else if (found) this.#grid.onRowTap(found.row, found.cell, findArrow(target));
  };

  /**
   * Returns the function to call after a long press. The row is found when the press starts, because rows may
   * move until it ends.
   */
  #createLongPressHandler({ target }: TargetedEvent): () => boolean {
    const found = target instanceof Element ? this.#panes.cells.findCell(target) : undefined;
    return () => found !== undefined && this.#grid.onRowLongPress(found.row);
  }
}

/**
 * Returns the element whose menu opens. For the menu key, this is the current cell, although the event's
 * target is the whole grid.
 */
function findMenuTarget({ button, target }: MenuEvent): EventTarget {
  if (button === MENU_BUTTON || !(target instanceof Element)) return target;
  return target.querySelector("[data-current]") ?? target;
}

function findArrow(target: Element): "plus" | "minus" | undefined {
  const arrow = target.closest(".expand-collapse-icon");
  if (!arrow) return undefined;
  return arrow.classList.contains("minus") ? "minus" : "plus";
}
