import type { PointerEvent as ReactPointerEvent } from "react";
import { TAP_TOLERANCE_PX } from "../../../shared/core/tapTolerance.ts";
import { getElementScale, getPointerPosition } from "../../../shared/ui/elementScale.ts";
import { cancelOnEscape } from "../../../shared/ui/input/dragWithPointer.ts";
import { isTouchStoppingScroll, LONG_PRESS_MS } from "../../../shared/ui/input/LongPress.ts";
import { makeDashboardOpenCheck } from "../../host/page.ts";
import type { ColumnDef } from "../columns/ColumnDef.ts";
import type { PlacedHeader } from "../columns/GridColumns.ts";
import { saveColumnMove } from "../columns/saveColumnMove.ts";
import { saveColumnWidth } from "../columns/saveColumnWidth.ts";
import type { GridWidget } from "../GridWidget.ts";

/**
 * Selects the right edges of headers, with which users resize columns. Pressing one doesn't end the entry of
 * figures, and doesn't move the keyboard cursor.
 */
export const COLUMN_EDGE_SELECTOR = ".resize-handle";
/**
 * A press on the edge of a header becomes a drag after this distance. It is short, because users often move
 * an edge only a little.
 */
const EDGE_TOLERANCE_PX = 4;

type Pointer = Pick<PointerEvent, "pointerId">;

/** What the user drags: the edge of a header, or the header itself. */
interface HeaderDrag {
  /** If the pointer has moved less than this distance, it is a click and not a drag. */
  readonly tolerancePx: number;
  /** Whether a finger must first rest on the header. Otherwise, it scrolls the page. */
  readonly needsLongPress: boolean;
  /** Called while the pointer moves. `x` is its position in the coordinates of `getBoundingClientRect`. */
  moveTo(x: number, row: Element): void;
  /** Called when the user ends the drag. Applies the new width or position. */
  apply(): void;
  /** Removes what was only shown during the drag, such as the line at the new position. */
  revert(): void;
}

interface HeaderPress {
  readonly press: PointerEvent;
  readonly drag: HeaderDrag;
  /** Whether the dashboard in which the press began is still open. */
  readonly isOpen: () => boolean;
}

/**
 * Resizes a column when the user drags its edge, and moves it within its group when the user drags its
 * header.
 */
export class HeaderGestures {
  readonly #grid: GridWidget;
  #pressed: HeaderPress | undefined;
  /** Exists only during a drag. It is aborted at the end, so that Escape no longer cancels the drag. */
  #dragging: AbortController | undefined;
  /**
   * Whether the next click is meant for the header. False after a drag, or after a press on an edge or a
   * button.
   */
  #isClick = true;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  /**
   * `def` and `header` are the pressed column and its element. `left` is the position of the column in
   * pixels.
   */
  handlePointerDown(def: ColumnDef, left: number, header: HTMLElement, press: PointerEvent): void {
    if (press.button !== 0 || !(press.target instanceof Element)) return;
    // If the pointer slips off the menu button during a click, browsers report a click on the header. Ignore
    // it, because the user has meant the button.
    this.#isClick = !press.target.closest("button");
    if (!this.#isClick) return;
    // If a second finger starts another drag, apply the result of the first one.
    this.#applyDrag();
    this.#isClick = !press.target.matches(COLUMN_EDGE_SELECTOR);
    const drag = this.#isClick
      ? makeMoveDrag(this.#grid, def, left, header)
      : makeResizeDrag(this.#grid, def, header, press);
    this.#pressed = { press, drag, isOpen: makeDashboardOpenCheck() };
    header.setPointerCapture(press.pointerId);
  }

  readonly handlePointerMove = (event: ReactPointerEvent): void => {
    // If the header was removed during the drag, there was no event when the user released the mouse button.
    // So end the drag now.
    if (event.buttons === 0) this.handlePointerUp(event);
    if (!this.#pressed || !this.#isPressedPointer(event)) return;
    const { press, drag } = this.#pressed;
    if (!this.#dragging) {
      if (Math.abs(event.clientX - press.clientX) < drag.tolerancePx) return;
      this.#dragging = new AbortController();
      this.#isClick = false;
      cancelOnEscape(this.cancelDrag, this.#dragging.signal);
    }
    const [x] = getPointerPosition(event, event.currentTarget);
    drag.moveTo(x, event.currentTarget);
  };

  /**
   * After a long press on a header, the finger drags the header. So prevent scrolling and the context menu.
   */
  readonly preventScroll = (event: Event): void => {
    if (!this.#pressed) return;
    const { press, drag } = this.#pressed;
    const hasRested =
      event.timeStamp - press.timeStamp >= LONG_PRESS_MS && !isTouchStoppingScroll(press);
    if (drag.needsLongPress && hasRested && event.cancelable) event.preventDefault();
  };

  #isPressedPointer({ pointerId }: Pointer): boolean {
    return this.#pressed?.press.pointerId === pointerId;
  }

  readonly handlePointerUp = (event: Pointer): void => {
    if (this.#isPressedPointer(event)) this.#applyDrag();
  };

  /** Called when the browser takes over the pointer, for example to scroll. */
  readonly handlePointerCancel = (event: Pointer): void => {
    if (this.#isPressedPointer(event)) this.cancelDrag();
  };

  #applyDrag(): void {
    if (this.#dragging && this.#pressed?.isOpen()) this.#pressed.drag.apply();
    this.cancelDrag();
  }

  /** Ends the drag, and reverts what was not applied. */
  readonly cancelDrag = (): void => {
    this.#pressed?.drag.revert();
    this.#pressed = undefined;
    this.#dragging?.abort();
    this.#dragging = undefined;
  };

  /**
   * Whether a click is meant for the header. The click at the end of a drag isn't. After a drag with a
   * finger, there may be no such click, and the next one would be ignored instead. Clicks by keys, whose
   * `detail` is 0, therefore always count.
   */
  isHeaderClick({ detail }: Pick<MouseEvent, "detail">): boolean {
    const isClick = this.#isClick || detail === 0;
    if (detail > 0) this.#isClick = true;
    return isClick;
  }
}

function makeResizeDrag(
  grid: GridWidget,
  def: ColumnDef,
  header: HTMLElement,
  press: PointerEvent,
): HeaderDrag {
  const { columns } = grid;
  const width = header.offsetWidth;
  const scale = getElementScale(header);
  const [start] = getPointerPosition(press, header);
  return {
    tolerancePx: EDGE_TOLERANCE_PX,
    needsLongPress: false,
    moveTo: (x) => columns.resizeColumn(def.colId, width + (x - start) / scale),
    apply: () => saveColumnWidth(grid, def, columns.widthOf(def)),
    revert: columns.endResize,
  };
}

function makeMoveDrag(
  grid: GridWidget,
  def: ColumnDef,
  left: number,
  header: HTMLElement,
): HeaderDrag {
  const { columns } = grid;
  const dropTargets = def.isLocked ? [] : columns.listDropTargets(def);
  const lastTarget = dropTargets.at(-1);
  const scale = getElementScale(header);
  // Converts the pointer's position to pixels from the left edge of the columns. Measures the header again
  // each time, because the mouse wheel can scroll the columns during a drag.
  const toLeft = (x: number) => left + (x - header.getBoundingClientRect().left) / scale;
  /** A line that shows where the column would be dropped. */
  const line = document.createElement("div");
  line.className = "widgetgrid-drop-line";
  let before: PlacedHeader | undefined;
  return {
    tolerancePx: TAP_TOLERANCE_PX,
    needsLongPress: lastTarget !== undefined,
    moveTo(x, row) {
      if (!lastTarget) return;
      before = dropTargets.find((place) => toLeft(x) < place.left + place.width / 2);
      const edge = before?.left ?? lastTarget.left + lastTarget.width;
      row.append(line);
      line.style.left = `${edge - toLeft(row.getBoundingClientRect().left)}px`;
    },
    apply() {
      const move = lastTarget && columns.moveColumn(def, before?.def);
      if (move) void saveColumnMove(grid, move);
    },
    revert: () => line.remove(),
  };
}
