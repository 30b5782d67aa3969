import type { PointerEvent as ReactPointerEvent } from "react";
import { TREMBLE_PX } from "../../../shared/core/tremble.ts";
import { isStop, LONG_PRESS_MS } from "../../../shared/ui/input/LongPress.ts";
import { giveUpByEscape } from "../../../shared/ui/input/trackPointer.ts";
import { findPointer, scaleOf } from "../../../shared/ui/scaleOf.ts";
import { watchDashboard } from "../../host/page.ts";
import type { ColumnDef } from "../columns/ColumnDef.ts";
import type { PlacedHeader } from "../columns/GridColumns.ts";
import type { GridWidget } from "../GridWidget.ts";

/** Whoever drags one sees more of what is there, and goes on at the same cell. */
export const COLUMN_EDGE = ".resize-handle";
/** Edges are moved by little. */
const EDGE_TREMBLE_PX = 4;

type Pointer = Pick<PointerEvent, "pointerId">;

/** What can be dragged along the columns: the edge of one, or its header. */
interface Held {
  /** A hand that only clicks still moves this much. */
  readonly tremblePx: number;
  /** A finger that has rested takes it along. */
  readonly isForFingers: boolean;
  /** The pointer is at this place among those that elements tell. */
  follow(x: number, row: Element): void;
  /** It stays where it is. */
  release(): void;
  /** What was not released is as it was. */
  putBack(): void;
}

interface Grip {
  readonly press: PointerEvent;
  readonly held: Held;
  /** Whether the dashboard is still there in which it was taken. */
  readonly isOpen: () => boolean;
}

/** Drags the edges of columns to resize them, and headers to move them among those of their group. */
export class HeaderPointer {
  readonly #grid: GridWidget;
  #grip: Grip | undefined;
  /** From the first step until the header or edge is let go. */
  #dragging: AbortController | undefined;
  /** The click at the end of this press is for the header: not so after a drag, or on an edge. */
  #isClick = true;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  /** `header` is the element of this column, of which an edge may be the target. */
  start(def: ColumnDef, left: number, header: HTMLElement, press: PointerEvent): void {
    if (press.button !== 0 || !(press.target instanceof Element)) return;
    // A hand that slips off the menu button while it clicks has not meant the header.
    this.#isClick = !press.target.closest("button");
    if (!this.#isClick) return;
    // A further finger takes over. What the first one has dragged stays where it is.
    this.#letGo();
    this.#isClick = !press.target.matches(COLUMN_EDGE);
    const held = this.#isClick
      ? holdHeader(this.#grid, def, left, header)
      : holdEdge(this.#grid, def, header, press);
    this.#grip = { press, held, isOpen: watchDashboard() };
    header.setPointerCapture(press.pointerId);
  }

  readonly move = (event: ReactPointerEvent): void => {
    // Its header may have gone meanwhile, and with it the news that it was let go.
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

  /** A finger that moves at once scrolls. One that has rested takes the header along, and asks for no menu. */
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

  /** The browser has taken the pointer away. */
  readonly cancel = (event: Pointer): void => {
    if (this.#isHeldBy(event)) this.drop();
  };

  #letGo(): void {
    if (this.#dragging && this.#grip?.isOpen()) this.#grip.held.release();
    this.drop();
  }

  /** All that was not let go is as it was. */
  readonly drop = (): void => {
    this.#grip?.held.putBack();
    this.#grip = undefined;
    this.#dragging?.abort();
    this.#dragging = undefined;
  };

  /**
   * Whether a click is for the header. Later ones are again. Those that a key makes always are, and have no
   * detail: no click of its own may follow what a finger has dragged.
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
  // A wheel may scroll the columns meanwhile.
  const locate = (x: number) => left + (x - header.getBoundingClientRect().left) / scale;
  /** Shows where it would go: before this one, or behind them all. */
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
