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
 * Selects the right edges of headers, with which users resize columns. Pressing one doesn't end the entry of
 * figures, and doesn't move the keyboard cursor.
 */
export const COLUMN_EDGE = ".resize-handle";
/**
 * The distance after which a press on an edge becomes a drag. It is shorter than for headers, because users
 * often move an edge only a little.
 */
const EDGE_TOLERANCE_PX = 4;

type Pointer = Pick<PointerEvent, "pointerId">;

/** What happens when the user drags the pressed edge or header. */
interface HeaderDrag {
  /** A shorter movement still counts as a click. */
  readonly tolerancePx: number;
  /** Whether a finger can drag this only after a long press. Without one, it scrolls the page. */
  readonly isForFingers: boolean;
  /** Called while the pointer moves. `x` is its position in the coordinates of `getBoundingClientRect`. */
  follow(x: number, row: Element): void;
  /** Called when the drag ends. Applies its result. */
  apply(): void;
  /** Removes everything that was only shown during the drag. */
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
  /** Exists during a drag. Aborting it stops listening for Escape. */
  #dragging: AbortController | undefined;
  /** Whether the click after the current press is for the header. False after a drag, or on an edge. */
  #isClick = true;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  /** `header` is the element of the column. The press may be on a part of it, such as the edge. */
  start(def: ColumnDef, left: number, header: HTMLElement, press: PointerEvent): void {
    if (press.button !== 0 || !(press.target instanceof Element)) return;
    // If the pointer slips off the menu button during a click, browsers report a click on the header. Ignore
    // it, because the user has meant the button.
    this.#isClick = !press.target.closest("button");
    if (!this.#isClick) return;
    // If a second finger starts another drag, apply the result of the first one.
    this.#applyDrag();
    this.#isClick = !press.target.matches(COLUMN_EDGE);
    const held = this.#isClick
      ? makeMoveDrag(this.#grid, def, left, header)
      : makeResizeDrag(this.#grid, def, header, press);
    this.#pressed = { press, held, isOpen: dashboardOpenCheck() };
    header.setPointerCapture(press.pointerId);
  }

  readonly move = (event: ReactPointerEvent): void => {
    // If the header was removed during the drag, there was no event when the button was released.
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
   * After a long press on a header, the finger drags the header. So prevent scrolling and the context menu.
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

  /** Called when the browser takes over the pointer, for example to scroll. */
  readonly cancel = (event: Pointer): void => {
    if (this.#isSamePointer(event)) this.clearDrag();
  };

  #applyDrag(): void {
    if (this.#dragging && this.#pressed?.isOpen()) this.#pressed.held.apply();
    this.clearDrag();
  }

  /** Ends the drag, and reverts what was not applied. */
  readonly clearDrag = (): void => {
    this.#pressed?.held.revert();
    this.#pressed = undefined;
    this.#dragging?.abort();
    this.#dragging = undefined;
  };

  /**
   * Whether a click is for the header. The click at the end of a drag isn't. After a drag with a finger, this
   * click may be missing, so the next one could be taken for it. Clicks by keys, whose `detail` is 0,
   * therefore always count.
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
  // Converts the pointer's position to pixels from the left edge of the columns. Measures the header again
  // each time, because the mouse wheel can scroll the columns during a drag.
  const locate = (x: number) => left + (x - header.getBoundingClientRect().left) / scale;
  /** A line that shows where the column would be dropped. */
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
