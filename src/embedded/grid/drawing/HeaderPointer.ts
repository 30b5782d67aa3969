import type { PointerEvent as ReactPointerEvent } from "react";
import { TAP_TOLERANCE_PX } from "../../../shared/core/tremble.ts";
import { isScrollStop, LONG_PRESS_MS } from "../../../shared/ui/input/LongPress.ts";
import { cancelOnEscape } from "../../../shared/ui/input/trackPointer.ts";
import { getPointerPosition, scaleOf } from "../../../shared/ui/scaleOf.ts";
import { dashboardOpenCheck } from "../../host/page.ts";
import type { ColumnDef } from "../columns/ColumnDef.ts";
import type { PlacedHeader } from "../columns/GridColumns.ts";
import type { GridWidget } from "../GridWidget.ts";

/**
 * The edges of headers, which resize columns. A press on one doesn't end the entry of figures, and keeps the
 * marked cell.
 */
export const COLUMN_EDGE = ".resize-handle";
/**
 * The distance at which a press becomes a drag. Less than for headers, because users often move an edge only
 * a little.
 */
const EDGE_TOLERANCE_PX = 4;

type Pointer = Pick<PointerEvent, "pointerId">;

/** The edge or header that the user is pressing, and may drag. */
interface HeaderDrag {
  /** A shorter movement is still a click. */
  readonly tolerancePx: number;
  /** Whether a finger must rest on this before it can drag it. A finger that moves at once scrolls. */
  readonly isForFingers: boolean;
  /** `x` is the position of the pointer, in the coordinates of `getBoundingClientRect`. */
  follow(x: number, row: Element): void;
  /** Applies the result of the drag. */
  apply(): void;
  /** Removes what was only shown during the drag. */
  revert(): void;
}

interface HeaderPress {
  readonly press: PointerEvent;
  readonly held: HeaderDrag;
  /** Whether the dashboard in which the press began is still open. */
  readonly isOpen: () => boolean;
}

/**
 * Resizes a column when the user drags its edge, and moves it within its group when the user drags its
 * header.
 */
export class HeaderPointer {
  readonly #grid: GridWidget;
  #pressed: HeaderPress | undefined;
  /** Exists while an edge or header is being dragged. */
  #dragging: AbortController | undefined;
  /** Whether the click after the current press is for the header. False after a drag, or on an edge. */
  #isClick = true;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  /** `header` is the element of the column. The press may be on a part of it, such as the edge. */
  start(def: ColumnDef, left: number, header: HTMLElement, press: PointerEvent): void {
    if (press.button !== 0 || !(press.target instanceof Element)) return;
    // If the pointer slips off the menu button during a click, the click is not for the header.
    this.#isClick = !press.target.closest("button");
    if (!this.#isClick) return;
    // A second finger takes over. Apply what the first one has dragged.
    this.#applyDrag();
    this.#isClick = !press.target.matches(COLUMN_EDGE);
    const held = this.#isClick
      ? makeMoveDrag(this.#grid, def, left, header)
      : makeResizeDrag(this.#grid, def, header, press);
    this.#pressed = { press, held, isOpen: dashboardOpenCheck() };
    header.setPointerCapture(press.pointerId);
  }

  readonly move = (event: ReactPointerEvent): void => {
    // If the header was removed during the drag, nothing reported that the button was released.
    if (event.buttons === 0) this.end(event);
    if (!this.#pressed || !this.#isSamePointer(event)) return;
    const { press, held } = this.#pressed;
    if (!this.#dragging) {
      if (Math.abs(event.clientX - press.clientX) < held.tolerancePx) return;
      this.#dragging = new AbortController();
      this.#isClick = false;
      cancelOnEscape(this.clearDrag, this.#dragging.signal);
    }
    const [x] = getPointerPosition(event, event.currentTarget);
    held.follow(x, event.currentTarget);
  };

  /**
   * Prevents scrolling and the context menu when a finger has rested on a header, because it then drags the
   * header.
   */
  readonly preventScroll = (event: Event): void => {
    if (!this.#pressed) return;
    const { press, held } = this.#pressed;
    const hasRested = event.timeStamp - press.timeStamp >= LONG_PRESS_MS && !isScrollStop(press);
    if (held.isForFingers && hasRested && event.cancelable) event.preventDefault();
  };

  #isSamePointer({ pointerId }: Pointer): boolean {
    return this.#pressed?.press.pointerId === pointerId;
  }

  readonly end = (event: Pointer): void => {
    if (this.#isSamePointer(event)) this.#applyDrag();
  };

  /** Called when the browser has taken over the pointer, for example to scroll. */
  readonly cancel = (event: Pointer): void => {
    if (this.#isSamePointer(event)) this.clearDrag();
  };

  #applyDrag(): void {
    if (this.#dragging && this.#pressed?.isOpen()) this.#pressed.held.apply();
    this.clearDrag();
  }

  /** Ends the drag. Anything that was not applied is reverted. */
  readonly clearDrag = (): void => {
    this.#pressed?.held.revert();
    this.#pressed = undefined;
    this.#dragging?.abort();
    this.#dragging = undefined;
  };

  /**
   * Whether a click is for the header. The click that ends a drag is not. After a drag with a finger, there
   * may be no such click. So clicks by keys, whose `detail` is 0, always count.
   */
  isHeaderClick({ detail }: Pick<MouseEvent, "detail">): boolean {
    const isClick = this.#isClick || detail === 0;
    if (detail > 0) this.#isClick = true;
    return isClick;
  }
}

function makeResizeDrag(
  { actions, columns }: GridWidget,
  def: ColumnDef,
  header: HTMLElement,
  press: PointerEvent,
): HeaderDrag {
  const width = header.offsetWidth;
  const scale = scaleOf(header);
  const [start] = getPointerPosition(press, header);
  return {
    tolerancePx: EDGE_TOLERANCE_PX,
    isForFingers: false,
    follow: (x) => columns.resize(def.colId, width + (x - start) / scale),
    apply() {
      columns.endResize();
      actions.onColumnResized(def, columns.widthOf(def));
    },
    revert: columns.undoResize,
  };
}

function makeMoveDrag(
  { actions, columns }: GridWidget,
  def: ColumnDef,
  left: number,
  header: HTMLElement,
): HeaderDrag {
  const places = def.isLocked ? [] : columns.listDropTargets(def);
  const last = places.at(-1);
  const scale = scaleOf(header);
  // Measure the header again each time, because the mouse wheel can scroll the columns during a drag.
  const locate = (x: number) => left + (x - header.getBoundingClientRect().left) / scale;
  /** Shows where the column would be placed. */
  const line = document.createElement("div");
  line.className = "widgetgrid-drop-line";
  let before: PlacedHeader | undefined;
  return {
    tolerancePx: TAP_TOLERANCE_PX,
    isForFingers: last !== undefined,
    follow(x, row) {
      if (!last) return;
      before = places.find((place) => locate(x) < place.left + place.width / 2);
      const edge = before?.left ?? last.left + last.width;
      row.append(line);
      line.style.left = `${edge - locate(row.getBoundingClientRect().left)}px`;
    },
    apply() {
      const move = last && columns.move(def, before?.def);
      if (move) actions.onColumnMoved(move);
    },
    revert: () => line.remove(),
  };
}
