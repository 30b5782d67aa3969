import { CurrentCell } from "../../../shared/grid-cells/CurrentCell.ts";
import { clampPlace, moveByKey, type Place } from "../../../shared/grid-cells/moveByKey.ts";
import type { GridColumn } from "../columns/GridColumns.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { WidgetPanes } from "./WidgetPanes.ts";

type KeyPress = Pick<
  KeyboardEvent,
  "key" | "ctrlKey" | "altKey" | "metaKey" | "shiftKey" | "target" | "preventDefault"
>;

/** Leads the keys of a grid, which has the focus as a whole and tells which of its cells is meant. */
export class GridCursor {
  readonly #grid: GridWidget;
  readonly #panes: WidgetPanes;
  readonly #edit: (place: GridPlace, cell: Element, key: string) => boolean;
  #place: Place = { row: 1, column: 0 };
  readonly #current = new CurrentCell();
  #hasFocus = false;

  /** `edit` tells whether a key begins to change a cell. */
  constructor(
    grid: GridWidget,
    panes: WidgetPanes,
    edit: (place: GridPlace, cell: Element, key: string) => boolean,
  ) {
    this.#grid = grid;
    this.#panes = panes;
    this.#edit = edit;
    panes.onDrawn = this.#mark;
  }

  /**
   * Follows the focus until the returned function is called. The view library would not tell of the
   * focus that comes back from a closing menu.
   */
  attach(scroller: HTMLElement): () => void {
    const follow = ({ type, target }: FocusEvent) => {
      this.#hasFocus = type === "focusin";
      // What was clicked in the grid would keep the keys for itself.
      if (this.#hasFocus && target !== scroller) scroller.focus({ preventScroll: true });
      else this.#mark();
    };
    const end = new AbortController();
    const { signal } = end;
    scroller.addEventListener("focusin", follow, { signal });
    scroller.addEventListener("focusout", follow, { signal });
    scroller.addEventListener("pointerdown", this.#point, { signal });
    return () => end.abort();
  }

  /** Keys go on from where the pointer was, also after a menu that it has opened. */
  readonly #point = ({ target }: PointerEvent): void => {
    this.#panes.scroller?.removeAttribute("data-keys");
    const place = target instanceof Element ? this.#placeOf(target) : undefined;
    if (!place || place.column < 0) return;
    this.#place = place;
    this.#mark();
  };

  #placeOf(target: Element): Place | undefined {
    const columnOf = (id?: string) => this.#columns.findIndex(({ def }) => def.colId === id);
    const header = target.closest<HTMLElement>("[data-header-id]");
    if (header) return { row: 0, column: columnOf(header.dataset.headerId) };
    const found = this.#panes.find(target);
    if (!found) return undefined;
    const { line, def, isTotal } = found;
    const { lines } = this.#grid.rows;
    const index = isTotal ? lines.length + line.index : lines.indexOf(line);
    return { row: 1 + index, column: columnOf(def.colId) };
  }

  readonly onKeyDown = (event: KeyPress): void => {
    if (event.target !== this.#panes.scroller || event.metaKey) return;
    // Not every browser takes a focus that a pointer has set for a visible one once keys are used.
    this.#panes.scroller?.setAttribute("data-keys", "");
    if (this.#openMenu(event) || (!event.altKey && (this.#act(event) || this.#move(event)))) {
      event.preventDefault();
    }
  };

  #openMenu({ key, altKey, shiftKey }: KeyPress): boolean {
    if (!(altKey && key === "ArrowDown") && !(shiftKey && key === "F10")) return false;
    click(this.#current.element?.querySelector(".group-menu-icon"));
    return true;
  }

  /** What a key does to the cell that it is meant for. */
  #act({ key, shiftKey, ctrlKey }: KeyPress): boolean {
    const cell = this.#current.element;
    if (!cell || ctrlKey) return false;
    const place = this.#panes.find(cell);
    const { line } = place ?? {};
    const isName = place?.def.kind === "member";
    if (key === "Enter") click(cell);
    else if (key === " ") click(cell.querySelector("input"), shiftKey);
    else if (key === "ArrowRight" && isName && line && this.#canOpen(line))
      this.#grid.openRows.toggle(line);
    else if (key === "ArrowLeft" && isName && line?.isOpen) this.#grid.openRows.toggle(line);
    else return place !== undefined && this.#edit(place, cell, key);
    return true;
  }

  #canOpen(line: GridPlace["line"]): boolean {
    return this.#grid.openRows.canOpen(line) && !line.isOpen;
  }

  #move(event: KeyPress): boolean {
    const place = moveByKey(this.#place, event, this.#panes.rowsInView);
    if (!place) return false;
    this.#place = this.#clamp(place);
    const column = this.#columns[this.#place.column];
    const isScrolled = column && this.#grid.columns.bands.middle.columns.includes(column);
    this.#panes.reveal(this.#place.row - 1, isScrolled ? column : undefined);
    this.#mark();
    return true;
  }

  get #columns(): readonly GridColumn[] {
    return this.#grid.columns.shown;
  }

  #clamp(place: Place): Place {
    return clampPlace(place, { row: this.#panes.rowCount, column: this.#columns.length - 1 });
  }

  /** Its row or column may have gone. Then the last one stands for it. */
  #find(): Element | undefined {
    const { row, column } = this.#clamp(this.#place);
    if (row > 0) return this.#panes.elementAt(row - 1, column);
    const id = CSS.escape(this.#columns[column]?.def.colId ?? "");
    return this.#panes.scroller?.querySelector(`[data-header-id="${id}"]`) ?? undefined;
  }

  readonly #mark = (): void => {
    const scroller = this.#panes.scroller;
    if (scroller)
      this.#current.mark(scroller, this.#hasFocus ? this.#find() : undefined, this.#panes);
  };
}

function click(element: Element | null | undefined, shiftKey = false): void {
  element?.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, shiftKey }));
}
