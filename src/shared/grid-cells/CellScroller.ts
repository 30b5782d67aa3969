import { CellOrder } from "./CellOrder.ts";
import { CellPane, distanceTo, type FoundCell, type View } from "./CellPane.ts";
import type { CellLook, CellTable, PaneColumn } from "./CellTable.ts";

export interface Position {
  readonly scrollLeft: number;
  readonly scrollTop: number;
}

type Size = Pick<View, "width" | "height">;

/** What one pane shows, and in which element. */
export interface PaneContent<Row, Column extends PaneColumn, Look extends CellLook> {
  readonly element: HTMLElement;
  readonly table: CellTable<Row, Column, Look>;
}

/** A grid whose panes lie in one scroller. */
export interface ScrolledGrid<Name extends string> {
  /** The pane that scrolls both ways. */
  readonly main: Name;
  /** What of each pane can be seen while the scroller stands there. */
  makeViews(position: Position): Readonly<Record<Name, View>>;
  resize(size: Size): void;
  /** Other rows may be in view. */
  follow?(views: Readonly<Record<Name, View>>): void;
  /** A movement is over: screen readers are to find everything in its order. */
  onRest(): void;
}

/** After the last step, a scroll movement is taken to be over. */
const REST_MS = 100;
/** Each side of the largest sheet that people print on, which is A3. */
const SHEET_PX = 1600;

/**
 * The cells of a grid. They lie in one scroller, to whose edges headers, names and sums stick: the
 * browser moves all of them in the same frame, and script has only to draw what comes into view.
 */
export class CellScroller<
  Name extends string,
  Row,
  Column extends PaneColumn,
  Look extends CellLook,
> {
  readonly #grid: ScrolledGrid<Name>;
  readonly #panes = new Map<Name, CellPane<Row, Column, Look>>();
  readonly order: CellOrder;
  #table: CellTable<Row, Column, Look> | undefined;
  #restTimer: ReturnType<typeof setTimeout> | undefined;
  /** Undefined while it is not on the page. */
  element: HTMLElement | undefined;
  /** As the last scroll event told: asking the page would have it work out its layout at once. */
  position: Position = { scrollLeft: 0, scrollTop: 0 };
  /** How far its user has gone to the side. A wider screen may not scroll so far until it is turned back. */
  #aside = 0;
  size: Size = { width: 0, height: 0 };
  #isResized = false;
  /** Hears of every drawing, after which other elements may show the same cells. */
  onDrawn: () => void = () => undefined;

  /** The ids of its elements begin with this one. */
  constructor(grid: ScrolledGrid<Name>, id: string) {
    this.#grid = grid;
    this.order = new CellOrder(id);
  }

  /** Follows the size and position of an element until the returned function is called. */
  attach(element: HTMLElement): () => void {
    this.element = element;
    this.#measure();
    const observer = new ResizeObserver(this.#measure);
    observer.observe(element);
    element.addEventListener("scroll", this.#onScroll, { passive: true });
    addEventListener("beforeprint", this.#fillSheet);
    addEventListener("afterprint", this.#leaveSheet);
    return () => {
      removeEventListener("beforeprint", this.#fillSheet);
      removeEventListener("afterprint", this.#leaveSheet);
      observer.disconnect();
      clearTimeout(this.#restTimer);
      element.removeEventListener("scroll", this.#onScroll);
      this.element = undefined;
    };
  }

  readonly #measure = (): void => {
    const { clientWidth: width = 0, clientHeight: height = 0 } = this.element ?? {};
    const isSame = width === this.size.width && height === this.size.height;
    // Behind something else it has no size; what it shows stays as it was.
    if (isSame || width === 0) return;
    this.size = { width, height };
    this.#isResized = true;
    this.#grid.resize(this.size);
  };

  /**
   * Paper may have room for more than the screen, also for what was scrolled past. What isn't drawn
   * would seem to have no figures.
   */
  readonly #fillSheet = (): void => {
    const views = this.#makeViews();
    const size = 2 * SHEET_PX;
    for (const [name, pane] of this.#panes) {
      const { left, top } = views[name];
      pane.resize({ left: left - SHEET_PX, top: top - SHEET_PX, width: size, height: size });
    }
    // It tells what the edges of the screen cut in two.
    this.element?.style.removeProperty("-webkit-mask");
  };

  readonly #leaveSheet = (): void => {
    const views = this.#makeViews();
    for (const [name, pane] of this.#panes) pane.resize(views[name]);
    this.drawInView();
  };

  /** Draws what the grid holds now. Panes without a content are gone. */
  show(contents: Readonly<Record<Name, PaneContent<Row, Column, Look> | undefined>>): void {
    this.#table = contents[this.#grid.main]?.table;
    this.#followEnd();
    if (this.#isResized && this.#aside > this.position.scrollLeft) {
      this.scrollTo({ ...this.position, scrollLeft: this.#aside });
    }
    this.#isResized = false;
    const views = this.#makeViews();
    for (const name of Object.keys(contents) as Name[]) {
      const content = contents[name];
      if (content) this.#paneIn(name, content.element).show(content.table, views[name]);
      else this.#panes.delete(name);
    }
    this.#grid.follow?.(views);
    this.onDrawn();
    this.#waitForRest();
  }

  /** Draws what a step of scrolling has brought into view. */
  drawInView(isResting = false): void {
    const views = this.#makeViews();
    for (const [name, pane] of this.#panes) pane.drawInView(views[name], isResting);
    this.#grid.follow?.(views);
    if (isResting) this.#grid.onRest();
    else this.#waitForRest();
    this.onDrawn();
  }

  pane(name: Name): CellPane<Row, Column, Look> | undefined {
    return this.#panes.get(name);
  }

  /** The cell at an element of the page, and its pane. */
  find(target: Element): (FoundCell<Row, Column, Look> & { readonly pane: Name }) | undefined {
    for (const [name, pane] of this.#panes) {
      const found = pane.find(target);
      if (found) return { ...found, pane: name };
    }
    return undefined;
  }

  /** How many rows of the main pane can be seen as a whole. */
  get rowsInView(): number {
    return Math.floor(this.#makeViews()[this.#grid.main].height / (this.#table?.rowHeight ?? 1));
  }

  /** Scrolls as little as it takes for a row and a column of the main pane to be seen. */
  reveal(row: number, column?: PaneColumn): void {
    this.scrollTowards(row, column);
    this.drawInView();
  }

  /** The same before what the grid holds now is drawn. */
  scrollTowards(row: number, column?: PaneColumn): void {
    const { rows = [], rowHeight = 0 } = this.#table ?? {};
    const { top, left, width, height } = this.#makeViews()[this.#grid.main];
    const { scrollLeft, scrollTop } = this.position;
    const isRow = row >= 0 && row < rows.length;
    const right = column ? distanceTo(column.left, column.width, left, width) : 0;
    const down = isRow ? distanceTo(row * rowHeight, rowHeight, top, height) : 0;
    this.scrollTo({ scrollLeft: scrollLeft + right, scrollTop: scrollTop + down });
  }

  /** What comes into view that way is not drawn yet. */
  scrollTo({ scrollLeft, scrollTop }: Position): void {
    const { scrollLeft: left, scrollTop: top } = this.position;
    this.#aside = scrollLeft;
    if (!this.element || (left === scrollLeft && top === scrollTop)) return;
    this.element.scrollTo(scrollLeft, scrollTop);
    this.#readPosition();
  }

  readonly #onScroll = (): void => {
    const { scrollLeft } = this.position;
    this.#readPosition();
    // Other figures are cut now, and fade once it rests. Until then, a fade would only slow each frame.
    if (this.position.scrollLeft !== scrollLeft) this.element?.style.removeProperty("-webkit-mask");
    this.drawInView();
  };

  #readPosition(): void {
    // Out of sight it has none, and is found later where it was.
    if (!this.element?.checkVisibility()) return;
    const { scrollLeft, scrollTop, scrollWidth, clientWidth } = this.element;
    this.position = { scrollLeft, scrollTop };
    const isAtEnd = scrollLeft + clientWidth >= scrollWidth - 1;
    if (!isAtEnd || scrollLeft > this.#aside) this.#aside = scrollLeft;
  }

  /** Where less is left than was scrolled past, the browser has moved what there is. */
  #followEnd(): void {
    const { rows = [], columns = [], rowHeight = 0 } = this.#table ?? {};
    const { top, left, width, height } = this.#makeViews()[this.#grid.main];
    const last = columns.at(-1);
    const isPastRows = top > 0 && top + height > rows.length * rowHeight;
    const isPastColumns = left > 0 && left + width > (last ? last.left + last.width : 0);
    if (isPastRows || isPastColumns) this.#readPosition();
    // Other columns than those that its user has gone to.
    if (isPastColumns && !this.#isResized) this.#aside = this.position.scrollLeft;
  }

  #waitForRest(): void {
    clearTimeout(this.#restTimer);
    const timer = setTimeout(() => {
      // Right before the page works out its layout, or the next scroll event would have to wait.
      requestAnimationFrame(() => {
        if (timer === this.#restTimer && this.element) this.drawInView(true);
      });
    }, REST_MS);
    this.#restTimer = timer;
  }

  #makeViews(): Readonly<Record<Name, View>> {
    return this.#grid.makeViews(this.position);
  }

  #paneIn(name: Name, element: HTMLElement): CellPane<Row, Column, Look> {
    const known = this.#panes.get(name);
    if (known?.element === element) return known;
    const pane = new CellPane<Row, Column, Look>(element);
    this.#panes.set(name, pane);
    return pane;
  }
}
