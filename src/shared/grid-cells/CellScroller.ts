import { AriaCellOrder } from "./AriaCellOrder.ts";
import { CellPane, distanceOutsideView, type FoundCell, type Viewport } from "./CellPane.ts";
import type { CellLook, CellTable, PaneColumn } from "./CellTable.ts";
import { fadeCutOffCells, type ScrolledPart } from "./fadeCutOffCells.ts";

export interface ScrollPosition {
  readonly scrollLeft: number;
  readonly scrollTop: number;
}

type Size = Pick<Viewport, "width" | "height">;

export interface PaneContent<Row, Column extends PaneColumn, Look extends CellLook> {
  readonly element: HTMLElement;
  readonly table: CellTable<Row, Column, Look>;
}

/** A grid that consists of several panes in one scrolling element. */
export interface ScrolledGrid<Name extends string> {
  /** The pane that scrolls in both directions. */
  readonly main: Name;
  /** Returns the visible part of each pane at this scroll position. */
  calculateViewports(position: ScrollPosition): Readonly<Record<Name, Viewport>>;
  resize(size: Size): void;
  /** Called when other rows or columns may have become visible. */
  onViewportChange?(views: Readonly<Record<Name, Viewport>>): void;
  /** Figures that are cut off at the edges of this part fade out. */
  getScrolledPart(): ScrolledPart;
  /** Called when the scrolling has ended. The grid must then update the order of cells for screen readers. */
  onScrollEnd(): void;
}

/** Scrolling counts as ended after this time without a scroll event. */
const SCROLL_END_MS = 100;
/** The longer side of an A3 sheet, the largest paper that users print on. */
const PAPER_PX = 1600;

/**
 * Draws and scrolls the cells of a grid. All panes are in one scrolling element, and the headers, names and
 * totals stick to its edges. Therefore, the browser moves them all in the same frame, and the script only
 * draws the cells that become visible.
 */
export class CellScroller<
  Name extends string,
  Row,
  Column extends PaneColumn,
  Look extends CellLook,
> {
  readonly #grid: ScrolledGrid<Name>;
  readonly #panes = new Map<Name, CellPane<Row, Column, Look>>();
  readonly ariaOrder: AriaCellOrder;
  #table: CellTable<Row, Column, Look> | undefined;
  #scrollEndTimer: ReturnType<typeof setTimeout> | undefined;
  /** The scrolling element. Undefined while the grid is not in the page. */
  element: HTMLElement | undefined;
  /**
   * The position at the last scroll event. Reading it from the element each time would force the browser to
   * calculate the layout.
   */
  position: ScrollPosition = { scrollLeft: 0, scrollTop: 0 };
  /**
   * How far the user has scrolled to the right. A wider window may not scroll that far, for example when a
   * phone is turned. When it is turned back, the grid returns to this position.
   */
  #wantedScrollLeft = 0;
  size: Size = { width: 0, height: 0 };
  #isResized = false;
  /** Called after each drawing, because the current cell may then have another element. */
  onDrawn: () => void = () => undefined;

  /** The ids of all elements in the grid start with `id`. */
  constructor(grid: ScrolledGrid<Name>, id: string) {
    this.#grid = grid;
    this.ariaOrder = new AriaCellOrder(id);
  }

  /**
   * Draws the cells for the size and scroll position of this element, until the returned function is called.
   */
  attach(element: HTMLElement): () => void {
    this.element = element;
    this.#measure();
    const observer = new ResizeObserver(this.#measure);
    observer.observe(element);
    element.addEventListener("scroll", this.#onScroll, { passive: true });
    addEventListener("beforeprint", this.#drawForPrint);
    addEventListener("afterprint", this.#restoreAfterPrint);
    return () => {
      removeEventListener("beforeprint", this.#drawForPrint);
      removeEventListener("afterprint", this.#restoreAfterPrint);
      observer.disconnect();
      clearTimeout(this.#scrollEndTimer);
      element.removeEventListener("scroll", this.#onScroll);
      this.element = undefined;
    };
  }

  readonly #measure = (): void => {
    const { clientWidth: width = 0, clientHeight: height = 0 } = this.element ?? {};
    const isSame = width === this.size.width && height === this.size.height;
    // A hidden grid has no width. Keep its last size.
    if (isSame || width === 0) return;
    this.size = { width, height };
    this.#isResized = true;
    this.#grid.resize(this.size);
  };

  /**
   * Called before printing. Draws more cells than the screen shows, because paper may have room for them, and
   * undrawn cells would look empty.
   */
  readonly #drawForPrint = (): void => {
    const views = this.#calculateViewports();
    const size = 2 * PAPER_PX;
    for (const [name, pane] of this.#panes) {
      const { left, top } = views[name];
      pane.redraw({ left: left - PAPER_PX, top: top - PAPER_PX, width: size, height: size });
    }
    // Remove the mask that fades out figures at the edges of the screen, because paper has other edges.
    this.element?.style.removeProperty("-webkit-mask");
  };

  readonly #restoreAfterPrint = (): void => {
    const views = this.#calculateViewports();
    for (const [name, pane] of this.#panes) pane.redraw(views[name]);
    this.drawVisibleCells();
  };

  /** Draws the tables of all panes. Panes without a table are removed. */
  drawPanes(contents: Readonly<Record<Name, PaneContent<Row, Column, Look> | undefined>>): void {
    this.#table = contents[this.#grid.main]?.table;
    this.#readPositionIfGridShrank();
    if (this.#isResized && this.#wantedScrollLeft > this.position.scrollLeft) {
      this.scrollTo({ ...this.position, scrollLeft: this.#wantedScrollLeft });
    }
    this.#isResized = false;
    const views = this.#calculateViewports();
    for (const name of Object.keys(contents) as Name[]) {
      const content = contents[name];
      if (content)
        this.#getOrCreatePane(name, content.element).drawTable(content.table, views[name]);
      else this.#panes.delete(name);
    }
    this.#grid.onViewportChange?.(views);
    this.onDrawn();
    this.#waitForScrollEnd();
  }

  /** Draws the cells that have become visible. `hasScrollEnded` is true for the last call after a scroll. */
  drawVisibleCells(hasScrollEnded = false): void {
    const views = this.#calculateViewports();
    for (const [name, pane] of this.#panes) pane.drawVisibleCells(views[name], hasScrollEnded);
    this.#grid.onViewportChange?.(views);
    if (hasScrollEnded) {
      if (this.element) fadeCutOffCells(this.element, this.#grid.getScrolledPart());
      this.#grid.onScrollEnd();
    } else this.#waitForScrollEnd();
    this.onDrawn();
  }

  getPane(name: Name): CellPane<Row, Column, Look> | undefined {
    return this.#panes.get(name);
  }

  /** Finds the cell that contains an element, and the pane of this cell. */
  findCell(target: Element): (FoundCell<Row, Column, Look> & { readonly pane: Name }) | undefined {
    for (const [name, pane] of this.#panes) {
      const found = pane.findCell(target);
      if (found) return { ...found, pane: name };
    }
    return undefined;
  }

  /** The number of completely visible rows in the main pane. */
  get rowsInView(): number {
    return Math.floor(
      this.#calculateViewports()[this.#grid.main].height / (this.#table?.rowHeight ?? 1),
    );
  }

  /** Scrolls to a cell of the main pane, only as far as necessary, and draws what becomes visible. */
  reveal(row: number, column?: PaneColumn): void {
    this.scrollToCell(row, column);
    this.drawVisibleCells();
  }

  /** Like `reveal`, but doesn't draw the cells. Use it if the grid will be drawn afterwards. */
  scrollToCell(row: number, column?: PaneColumn): void {
    const { rows = [], rowHeight = 0 } = this.#table ?? {};
    const { top, left, width, height } = this.#calculateViewports()[this.#grid.main];
    const { scrollLeft, scrollTop } = this.position;
    const isRow = row >= 0 && row < rows.length;
    const right = column ? distanceOutsideView(column.left, column.width, left, width) : 0;
    const down = isRow ? distanceOutsideView(row * rowHeight, rowHeight, top, height) : 0;
    this.scrollTo({ scrollLeft: scrollLeft + right, scrollTop: scrollTop + down });
  }

  /** Doesn't draw the cells that become visible. */
  scrollTo({ scrollLeft, scrollTop }: ScrollPosition): void {
    const { scrollLeft: left, scrollTop: top } = this.position;
    this.#wantedScrollLeft = scrollLeft;
    if (!this.element || (left === scrollLeft && top === scrollTop)) return;
    this.element.scrollTo(scrollLeft, scrollTop);
    this.#readScrollPosition();
  }

  readonly #onScroll = (): void => {
    const { scrollLeft } = this.position;
    this.#readScrollPosition();
    // Remove the mask that fades out figures at the edges, because other figures are there now. It is only
    // set again when the scrolling has ended, because it slows down each frame.
    if (this.position.scrollLeft !== scrollLeft) this.element?.style.removeProperty("-webkit-mask");
    this.drawVisibleCells();
  };

  #readScrollPosition(): void {
    // A hidden element has no scroll position. Keep the last one.
    if (!this.element?.checkVisibility()) return;
    const { scrollLeft, scrollTop, scrollWidth, clientWidth } = this.element;
    this.position = { scrollLeft, scrollTop };
    const isAtEnd = scrollLeft + clientWidth >= scrollWidth - 1;
    if (!isAtEnd || scrollLeft > this.#wantedScrollLeft) this.#wantedScrollLeft = scrollLeft;
  }

  /** If the grid is smaller now, the browser may have changed the scroll position. */
  #readPositionIfGridShrank(): void {
    const { rows = [], columns = [], rowHeight = 0 } = this.#table ?? {};
    const { top, left, width, height } = this.#calculateViewports()[this.#grid.main];
    const last = columns.at(-1);
    const isPastRows = top > 0 && top + height > rows.length * rowHeight;
    const isPastColumns = left > 0 && left + width > (last ? last.left + last.width : 0);
    if (isPastRows || isPastColumns) this.#readScrollPosition();
    // The grid has fewer or narrower columns now, so it must not return to the previous position later.
    if (isPastColumns && !this.#isResized) this.#wantedScrollLeft = this.position.scrollLeft;
  }

  #waitForScrollEnd(): void {
    clearTimeout(this.#scrollEndTimer);
    const timer = setTimeout(() => {
      // Draw right before the browser calculates the layout, so that the next scroll event isn't delayed.
      requestAnimationFrame(() => {
        if (timer === this.#scrollEndTimer && this.element) this.drawVisibleCells(true);
      });
    }, SCROLL_END_MS);
    this.#scrollEndTimer = timer;
  }

  #calculateViewports(): Readonly<Record<Name, Viewport>> {
    return this.#grid.calculateViewports(this.position);
  }

  #getOrCreatePane(name: Name, element: HTMLElement): CellPane<Row, Column, Look> {
    const existingPane = this.#panes.get(name);
    if (existingPane?.element === element) return existingPane;
    const pane = new CellPane<Row, Column, Look>(element);
    this.#panes.set(name, pane);
    return pane;
  }
}
