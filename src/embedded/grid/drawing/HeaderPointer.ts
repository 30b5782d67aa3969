import type { PointerEvent as ReactPointerEvent } from "react";
import { TREMBLE_PX } from "../../../shared/core/tremble.ts";
import { isStop, LONG_PRESS_MS } from "../../../shared/ui/input/LongPress.ts";
import { giveUpByEscape } from "../../../shared/ui/input/trackPointer.ts";
import { findPointer, scaleOf } from "../../../shared/ui/scaleOf.ts";
import { watchDashboard } from "../../host/page.ts";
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
const EDGE_TREMBLE_PX = 4;

type Pointer = Pick<PointerEvent, "pointerId">;

/** The edge or header that the user is pressing, and may drag. */
interface Held {
  /** A shorter movement is still a click. */
  readonly tremblePx: number;
  /** Whether a finger must rest on this before it can drag it. A finger that moves at once scrolls. */
  readonly isForFingers: boolean;
  /** `x` is the position of the pointer, in the coordinates of `getBoundingClientRect`. */
  follow(x: number, row: Element): void;
  /** Applies the result of the drag. */
  release(): void;
  /** Removes what was only shown during the drag. */
  putBack(): void;
}

interface Grip {
  readonly press: PointerEvent;
  readonly held: Held;
  /** Whether the dashboard in which the press began is still open. */
  readonly isOpen: () => boolean;
}

/**
 * Resizes a column when the user drags its edge, and moves it within its group when the user drags its
 * header.
 */
export class HeaderPointer {
  readonly #grid: GridWidget;
  #grip: Grip | undefined;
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
    this.#letGo();
    this.#isClick = !press.target.matches(COLUMN_EDGE);
    const held = this.#isClick
      ? holdHeader(this.#grid, def, left, header)
      : holdEdge(this.#grid, def, header, press);
    this.#grip = { press, held, isOpen: watchDashboard() };
    header.setPointerCapture(press.pointerId);
  }

  readonly move = (event: ReactPointerEvent): void => {
    // If the header was removed during the drag, nothing reported that the button was released.
    if (event.buttons === 0) this.end(event);
    if (!this.#grip || !this.#isHeldBy(event)) return;
    const { press, held } = this.#grip;
    if (!this.#dragging) {
      if (Math.abs(event.clientX - press.clientX) < held.tremblePx) return;
      this.#dragging = new AbortController();
      this.#isClick = false;
      giveUpByEscape(this.drop, this.#dragging.signal);
    }
    const [x] = findPointer(event, event.currentTarget);
    held.follow(x, event.currentTarget);
  };

  /**
   * Prevents scrolling and the context menu when a finger has rested on a header, because it then drags the
   * header.
   */
  readonly keepStill = (event: Event): void => {
    if (!this.#grip) return;
    const { press, held } = this.#grip;
    const hasRested = event.timeStamp - press.timeStamp >= LONG_PRESS_MS && !isStop(press);
    if (held.isForFingers && hasRested && event.cancelable) event.preventDefault();
  };

  #isHeldBy({ pointerId }: Pointer): boolean {
    return this.#grip?.press.pointerId === pointerId;
  }

  readonly end = (event: Pointer): void => {
    if (this.#isHeldBy(event)) this.#letGo();
  };

  /** Called when the browser has taken over the pointer, for example to scroll. */
  readonly cancel = (event: Pointer): void => {
    if (this.#isHeldBy(event)) this.drop();
  };

  #letGo(): void {
    if (this.#dragging && this.#grip?.isOpen()) this.#grip.held.release();
    this.drop();
  }

  /** Ends the drag. Anything that was not applied is reverted. */
  readonly drop = (): void => {
    this.#grip?.held.putBack();
    this.#grip = undefined;
    this.#dragging?.abort();
    this.#dragging = undefined;
  };

  /**
   * Whether a click is for the header. The click that ends a drag is not. After a drag with a finger, there
   * may be no such click. So clicks by keys, whose `detail` is 0, always count.
   */
  takeClick({ detail }: Pick<MouseEvent, "detail">): boolean {
    const isClick = this.#isClick || detail === 0;
    if (detail > 0) this.#isClick = true;
    return isClick;
  }
}

function holdEdge(
  { actions, columns }: GridWidget,
  def: ColumnDef,
  header: HTMLElement,
  press: PointerEvent,
): Held {
  const width = header.offsetWidth;
  const scale = scaleOf(header);
  const [start] = findPointer(press, header);
  return {
    tremblePx: EDGE_TREMBLE_PX,
    isForFingers: false,
    follow: (x) => columns.resize(def.colId, width + (x - start) / scale),
    release() {
      columns.endResize();
      actions.onColumnResized(def, columns.widthOf(def));
    },
    putBack: columns.undoResize,
  };
}

function holdHeader(
  { actions, columns }: GridWidget,
  def: ColumnDef,
  left: number,
  header: HTMLElement,
): Held {
  const places = def.isLocked ? [] : columns.listPlaces(def);
  const last = places.at(-1);
  const scale = scaleOf(header);
  // Measure the header again each time, because the mouse wheel can scroll the columns during a drag.
  const locate = (x: number) => left + (x - header.getBoundingClientRect().left) / scale;
  /** Shows where the column would be placed. */
  const line = document.createElement("div");
  line.className = "widgetgrid-drop-line";
  let before: PlacedHeader | undefined;
  return {
    tremblePx: TREMBLE_PX,
    isForFingers: last !== undefined,
    follow(x, row) {
      if (!last) return;
      before = places.find((place) => locate(x) < place.left + place.width / 2);
      const edge = before?.left ?? last.left + last.width;
      row.append(line);
      line.style.left = `${edge - locate(row.getBoundingClientRect().left)}px`;
    },
    release() {
      const move = last && columns.move(def, before?.def);
      if (move) actions.onColumnMoved(move);
    },
    putBack: () => line.remove(),
  };
}
