import type { GridContainer } from "./GridContainer.ts";
import type { GridPanes } from "./GridPanes.ts";
import type { GridRow } from "./gridData.ts";

const LONG_PRESS_MS = 350;
/** A finger that moves further wants to scroll. */
const TOLERANCE = 10;

interface Press {
  readonly x: number;
  readonly y: number;
  readonly row: GridRow;
  readonly since: number;
  readonly timer: ReturnType<typeof setTimeout>;
}

/** Tells what a tap or a long press on a grid is about. */
export class GridGestures {
  readonly #grid: GridContainer;
  readonly #panes: GridPanes;
  #press: Press | undefined;
  /** The tap that ends a long press is no tap of its own. */
  #isHandled = false;

  constructor(grid: GridContainer, panes: GridPanes) {
    this.#grid = grid;
    this.#panes = panes;
  }

  readonly start = (event: PointerEventLike): void => {
    const { target, clientX, clientY, isPrimary, timeStamp } = event;
    this.cancel();
    this.#isHandled = false;
    const found = isPrimary && target instanceof Element && this.#panes.find(target);
    if (!found) return;
    const timer = setTimeout(this.#hold, LONG_PRESS_MS);
    this.#press = { x: clientX, y: clientY, row: found.row, since: timeStamp, timer };
  };

  /** While the page is busy, the end of a long press can come before its timer. */
  readonly end = ({ timeStamp }: PointerEventLike): void => {
    if (this.#press && timeStamp - this.#press.since >= LONG_PRESS_MS) this.#hold();
    this.cancel();
  };

  readonly move = ({ clientX, clientY }: PointerEventLike): void => {
    const { x, y } = this.#press ?? { x: clientX, y: clientY };
    if (Math.hypot(clientX - x, clientY - y) > TOLERANCE) this.cancel();
  };

  readonly cancel = (): void => {
    clearTimeout(this.#press?.timer);
    this.#press = undefined;
  };

  readonly #hold = (): void => {
    const { row } = this.#press ?? {};
    this.cancel();
    if (row) this.#isHandled = this.#grid.onRowItemTapHold(row);
  };

  readonly tap = ({ target }: { readonly target: EventTarget }): void => {
    if (this.#isHandled || !(target instanceof Element)) return;
    const header = target.closest<HTMLElement>("[data-header-id]");
    const found = this.#panes.find(target);
    if (header) this.#grid.onHeaderTap(header.dataset.headerId ?? "", header);
    else if (found) this.#grid.onTap(found.row, found.cell, arrowAt(target));
  };
}

interface PointerEventLike {
  readonly target: EventTarget;
  readonly clientX: number;
  readonly clientY: number;
  readonly isPrimary: boolean;
  readonly timeStamp: number;
}

function arrowAt(target: Element): "plus" | "minus" | undefined {
  const arrow = target.closest(".expand-collapse-icon");
  if (!arrow) return undefined;
  return arrow.classList.contains("minus") ? "minus" : "plus";
}
