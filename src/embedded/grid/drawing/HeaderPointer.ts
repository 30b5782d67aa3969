import type { PointerEvent as ReactPointerEvent } from "react";
import { TREMBLE_PX } from "../../../shared/core/tremble.ts";
import { isStop, LONG_PRESS_MS } from "../../../shared/ui/input/LongPress.ts";
import { giveUpByEscape } from "../../../shared/ui/input/trackPointer.ts";
import { scaleOf, untoldZoomOf } from "../../../shared/ui/scaleOf.ts";
import { watchDashboard } from "../../host/page.ts";
import type { ColumnDef } from "../columns/ColumnDef.ts";
import type { PlacedHeader } from "../columns/GridColumns.ts";
import type { GridWidget } from "../GridWidget.ts";

/** Whoever drags one sees more of what is there, and goes on at the same cell. */
export const COLUMN_EDGE = ".resize-handle";
/** Edges are moved by little. */
const EDGE_TREMBLE_PX = 4;

type Pointer = Pick<PointerEvent, "pointerId">;

interface Grip extends Pointer {
  readonly def: ColumnDef;
  readonly press: PointerEvent;
  /** Where it was taken, along the columns. */
  readonly start: number;
  /** The width at the start while an edge is dragged; else the whole header moves. */
  readonly width: number | undefined;
  readonly places: readonly PlacedHeader[];
  /** Whether the dashboard is still there in which it was taken. */
  readonly isOpen: () => boolean;
  /** Where a place that an element tells lies along the columns, in their own pixels. */
  readonly locate: (x: number) => number;
  /** How much larger the places of the pointer are than those. */
  readonly zoom: number;
}

/** Drags the edges of columns to resize them, and headers to move them among those of their group. */
export class HeaderPointer {
  readonly #grid: GridWidget;
  readonly #line = document.createElement("div");
  #grip: Grip | undefined;
  /** From the first step until the header or edge is let go. */
  #dragging: AbortController | undefined;
  #before: PlacedHeader | undefined;
  /** The click at the end of this press is for the header: not so after a drag, or on an edge. */
  #isClick = true;

  constructor(grid: GridWidget) {
    this.#grid = grid;
    this.#line.className = "widgetgrid-drop-line";
  }

  /** `header` is the element of this column, of which an edge may be the target. */
  start(def: ColumnDef, left: number, header: HTMLElement, event: PointerEvent): void {
    if (event.button !== 0 || !(event.target instanceof Element)) return;
    // A hand that slips off the menu button while it clicks has not meant the header.
    this.#isClick = !event.target.closest("button");
    if (!this.#isClick) return;
    // A further finger takes over. What the first one has dragged stays where it is.
    this.#letGo();
    const isEdge = event.target.matches(COLUMN_EDGE);
    const { columns } = this.#grid;
    this.#isClick = !isEdge;
    const scale = scaleOf(header);
    const findLeft = () => header.getBoundingClientRect().left;
    const headerX = findLeft();
    // A wheel may scroll the columns meanwhile. Those that are resized also move by themselves.
    const locate = (x: number) => left + (x - (isEdge ? headerX : findLeft())) / scale;
    const zoom = untoldZoomOf(header);
    this.#grip = {
      pointerId: event.pointerId,
      def,
      press: event,
      start: locate(event.clientX / zoom),
      width: isEdge ? header.offsetWidth : undefined,
      places: isEdge || def.isLocked ? [] : columns.listPlaces(def),
      isOpen: watchDashboard(),
      locate,
      zoom,
    };
    header.setPointerCapture(event.pointerId);
  }

  readonly move = (event: ReactPointerEvent): void => {
    // Its header may have gone meanwhile, and with it the news that it was let go.
    if (event.buttons === 0) this.end(event);
    if (!this.#grip || !this.#isHeldBy(event)) return;
    const { def, start, width, places, locate, zoom } = this.#grip;
    const x = locate(event.clientX / zoom);
    if (!this.#dragging) {
      const tolerance = width === undefined ? TREMBLE_PX : EDGE_TREMBLE_PX;
      if (Math.abs(x - start) < tolerance) return;
      this.#dragging = new AbortController();
      this.#isClick = false;
      giveUpByEscape(this.#giveUp, this.#dragging.signal);
    }
    if (width !== undefined) {
      this.#grid.columns.resize(def.colId, width + x - start);
      return;
    }
    const last = places.at(-1);
    if (!last) return;
    this.#before = places.find((place) => x < place.left + place.width / 2);
    const edge = this.#before?.left ?? last.left + last.width;
    event.currentTarget.append(this.#line);
    const { left } = event.currentTarget.getBoundingClientRect();
    this.#line.style.left = `${edge - locate(left)}px`;
  };

  /** A finger that moves at once scrolls. One that has rested takes the header along, and asks for no menu. */
  readonly keepStill = (event: Event): void => {
    if (!this.#grip) return;
    const { press, places } = this.#grip;
    const hasRested = event.timeStamp - press.timeStamp >= LONG_PRESS_MS && !isStop(press);
    if (places.length > 0 && hasRested && event.cancelable) event.preventDefault();
  };

  #isHeldBy({ pointerId }: Pointer): boolean {
    return this.#grip?.pointerId === pointerId;
  }

  readonly end = (event: Pointer): void => {
    if (this.#isHeldBy(event)) this.#letGo();
  };

  /** What was dragged stays where it is. */
  #letGo(): void {
    const grip = this.#grip;
    const hasMoved = this.#dragging !== undefined;
    this.#clear();
    if (!grip || !hasMoved) return;
    const { columns, actions } = this.#grid;
    if (!grip.isOpen()) {
      columns.undoResize();
      return;
    }
    if (grip.width !== undefined) {
      columns.endResize();
      actions.onColumnResized(grip.def, columns.widthOf(grip.def));
      return;
    }
    if (grip.places.length === 0) return;
    const move = columns.move(grip.def, this.#before?.def);
    if (move) actions.onColumnMoved(move);
  }

  /** Nothing is held any more. */
  #clear(): void {
    this.#grip = undefined;
    this.#dragging?.abort();
    this.#dragging = undefined;
    this.#line.remove();
  }

  readonly #giveUp = (): void => {
    this.drop();
    // The click at its release is still to come.
    this.#isClick = false;
  };

  /** The browser has taken the pointer away. */
  readonly cancel = (event: Pointer): void => {
    if (this.#isHeldBy(event)) this.drop();
  };

  /** All is as it was. */
  readonly drop = (): void => {
    this.#clear();
    this.#grid.columns.undoResize();
    this.#isClick = true;
  };

  /**
   * Whether a click is for the header. Later ones are again. Those that a key makes always are, and have no
   * detail: no click of its own may follow what a finger has dragged.
   */
  takeClick({ detail }: Pick<MouseEvent, "detail">): boolean {
    const isClick = this.#isClick || detail === 0;
    this.#isClick = true;
    return isClick;
  }
}
