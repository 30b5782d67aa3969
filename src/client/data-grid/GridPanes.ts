import { CellOrder } from "../../shared/grid-cells/CellOrder.ts";
import { CellPane, distanceTo, type View } from "../../shared/grid-cells/CellPane.ts";
import type { CellTable } from "../../shared/grid-cells/CellTable.ts";
import { describeCell, keepEnd, type MemberLook } from "./cells/describeCell.ts";
import { MemberCell } from "./cells/MemberCell.ts";
import type { ColumnBand, GridColumn } from "./columns/arrangeColumns.ts";
import type { GridModel } from "./GridModel.ts";
import type { GridRow } from "./gridData.ts";
import { describeRow } from "./rows/describeRow.ts";
import { settleColumns } from "./settleColumns.ts";
import { ROW_HEIGHT } from "./sizes.ts";
import { findStart, type Position } from "./startPosition.ts";

type PaneName = "main" | "locked" | "pinned" | "pinnedLocked";

type Pane = CellPane<GridRow, GridColumn, MemberLook>;
type PaneTable = CellTable<GridRow, GridColumn, MemberLook>;

/** What each pane shows; undefined for one that the grid does not need. */
export type PaneTables = Readonly<Record<PaneName, PaneTable | undefined>> & {
  readonly main: PaneTable;
};

type Holder = { current: HTMLDivElement | null };

/** After the last step, a scroll movement is taken to be over. */
const REST_MS = 100;
const START: Position = { scrollLeft: 0, scrollTop: 0 };
const PANES: readonly PaneName[] = ["main", "locked", "pinned", "pinnedLocked"];

/**
 * The cells of a grid. They lie in one scroller, where the header, the names and the pinned rows
 * stick to its edges: the browser moves all of them in the same frame, and script has only to draw
 * what comes into view.
 */
export class GridPanes {
  readonly scroller: Holder = { current: null };
  /** A server's style sheet gives it the width by which all columns are to grow. */
  readonly widthOffset: Holder = { current: null };
  /** The pinned band scrolls by itself where there is no room for all; then its parts keep step. */
  readonly band: Holder = { current: null };
  readonly bandPartner: Holder = { current: null };
  readonly header: Holder = { current: null };
  readonly rowHeaders: Holder = { current: null };
  readonly elements: Readonly<Record<PaneName, Holder>> = {
    main: { current: null },
    locked: { current: null },
    pinned: { current: null },
    pinnedLocked: { current: null },
  };
  readonly #grid: GridModel;
  readonly #order: CellOrder;
  readonly #panes = new Map<PaneName, Pane>();
  /** As the last scroll event told: asking the page would have it work out its layout at once. */
  #position = START;
  /** The part of the band that was moved by script, and where to. */
  #follower: { readonly element: Element; readonly position: Position } | undefined;
  #shown: Pick<GridModel, "given" | "gridData" | "layout"> | undefined;
  #restTimer: ReturnType<typeof setTimeout> | undefined;
  /** Hears of every drawing, after which other elements may show the same cells. */
  onDrawn: () => void = () => undefined;

  constructor(grid: GridModel, id: string) {
    this.#grid = grid;
    this.#order = new CellOrder(id);
  }

  /** Follows the scroller's size and position until the returned function is called. */
  attach(): () => void {
    const scroller = this.scroller.current;
    if (!scroller) return () => undefined;
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = scroller;
      // Behind another card it has no size; what it shows stays as it was.
      if (width > 0) this.#grid.resize({ width, height });
    };
    this.#grid.widenColumns(this.widthOffset.current?.offsetWidth ?? 0);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(scroller);
    scroller.addEventListener("scroll", this.#onScroll, { passive: true });
    const detached = new AbortController();
    settleColumns(scroller, () => this.#grid.layout, detached.signal);
    return () => {
      observer.disconnect();
      detached.abort();
      clearTimeout(this.#restTimer);
      scroller.removeEventListener("scroll", this.#onScroll);
    };
  }

  makeTables(): PaneTables {
    const { layout, selection, focusColumn, isSummary, supportsRowExpansion } = this.#grid;
    const surroundings = {
      canExpand: supportsRowExpansion,
      isMarked: selection.isMarked,
      isSummary,
    };
    const { rows, main, locked, pinnedColumns, rowHeaders } = layout;
    const common: Pick<PaneTable, "rowHeight" | "describeRow" | "describeCell" | "makeCell"> = {
      rowHeight: ROW_HEIGHT,
      describeRow: (row, previous) => describeRow(row, previous, surroundings),
      describeCell(row, { header, dataIndex, isShortened }) {
        const whole = describeCell(row, header, supportsRowExpansion);
        const look = isShortened ? keepEnd(whole) : whole;
        const isFocused = dataIndex === focusColumn;
        if (!isFocused && !(look.style && selection.isMarked(row))) return look;
        // The server's colours are made for the ground of other cells.
        const className = isFocused ? `col-selected ${look.className}` : look.className;
        return { ...look, className, style: "" };
      },
      makeCell: () => new MemberCell(),
    };
    const mainRows = { rows: rows.main, rowsBefore: rowHeaders ? 1 : 1 + rows.pinned.length };
    const pinnedRows = { rows: rows.pinned, rowsBefore: 1 };
    const lead = (columns: ColumnBand | undefined, columnsBefore = 0) =>
      columns && { ...common, columns: columns.columns, columnsBefore, isLead: true };
    const names = lead(locked);
    const columnsBefore = (rowHeaders ? 1 : 0) + ((locked ?? pinnedColumns)?.columns.length ?? 0);
    const figures = { ...common, columns: main.columns, columnsBefore, isLead: false };
    return {
      main: { ...figures, ...mainRows },
      locked: names && { ...names, ...mainRows },
      pinned: { ...(lead(pinnedColumns, 1) ?? figures), ...pinnedRows },
      pinnedLocked: names && { ...names, ...pinnedRows },
    };
  }

  /** Draws what the grid holds now. */
  show(tables: PaneTables): void {
    // Before its size is known it has no rows, and nothing to scroll to.
    if (!this.elements.main.current) return;
    const { given, gridData, layout } = this.#grid;
    if (!this.#shown || this.#shown.given !== given) this.#start();
    this.#shown = { given, gridData, layout };
    // Names that no longer stay at the edge are not to go out of view.
    const isUnlocked = this.#panes.has("locked") && !tables.locked;
    if (isUnlocked) this.#scrollTo({ ...this.#position, scrollLeft: 0 });
    const views = this.#makeViews();
    for (const name of PANES) {
      const element = this.elements[name].current;
      const table = tables[name];
      if (!element || !table) this.#panes.delete(name);
      else this.#paneIn(name, element).show(table, views[name]);
    }
    this.#waitForRest();
    this.onDrawn();
  }

  readonly onBandScroll = ({ currentTarget }: { readonly currentTarget: Element }): void => {
    const { scrollLeft, scrollTop } = currentTarget;
    const { element, position = START } = this.#follower ?? {};
    const isEcho =
      element === currentTarget &&
      Math.abs(position.scrollLeft - scrollLeft) < 1 &&
      Math.abs(position.scrollTop - scrollTop) < 1;
    if (isEcho) return;
    const isFirst = currentTarget === this.band.current;
    const partner = isFirst ? this.bandPartner.current : this.band.current;
    if (partner) {
      this.#follower = { element: partner, position: { scrollLeft, scrollTop } };
      partner.scrollTo(scrollLeft, scrollTop);
    }
    this.#draw();
  };

  /** The row that an element belongs to, and the cell in it. */
  find(target: Element): { readonly row: GridRow; readonly cell: HTMLElement } | undefined {
    for (const pane of this.#panes.values()) {
      const found = pane.find(target);
      if (found) return found;
    }
    return undefined;
  }

  cellAt(name: PaneName, row: number, column: number): Element | undefined {
    return this.#panes.get(name)?.rowAt(row)?.cellAt(column)?.element;
  }

  findHeader(of: "row" | "column", id: string): Element | undefined {
    const selector = `[role=${of}header][data-header-id="${CSS.escape(id)}"]`;
    return this.scroller.current?.querySelector(selector) ?? undefined;
  }

  /** How many rows of the main pane can be seen as a whole. */
  get rowsInView(): number {
    return Math.floor(this.#makeViews().main.height / ROW_HEIGHT);
  }

  /** Scrolls as little as it takes for a row and a column of the main pane to be seen. */
  reveal(row: number, column: GridColumn | undefined): void {
    this.#scrollTowards(row, column);
    this.#draw();
  }

  #scrollTowards(row: number, column: GridColumn | undefined): void {
    const { top, left, width, height } = this.#makeViews().main;
    const { scrollLeft, scrollTop } = this.#position;
    const right = column ? distanceTo(column.left, column.width, left, width) : 0;
    const down = row < 0 ? 0 : distanceTo(row * ROW_HEIGHT, ROW_HEIGHT, top, height);
    this.#scrollTo({ scrollLeft: scrollLeft + right, scrollTop: scrollTop + down });
  }

  /** Goes to where the newest answer is to be read from. */
  #start(): void {
    this.#scrollTo(findStart(this.#grid, this.#shown?.layout, this.#position));
    if (this.#shown && this.#isSortedAnew(this.#shown.gridData)) {
      // The names of other rows may be wider, and have pushed it aside.
      const { gridData, layout } = this.#grid;
      const isSorted = ({ dataIndex }: GridColumn) => dataIndex === gridData.sortInfo?.field;
      this.#scrollTowards(-1, layout.main.columns.find(isSorted));
    }
    this.#grid.selectSelectedRow();
  }

  #isSortedAnew({ sortInfo: before }: GridModel["gridData"]): boolean {
    const { sortInfo } = this.#grid.gridData;
    return before?.field !== sortInfo?.field || before?.direction !== sortInfo?.direction;
  }

  #scrollTo({ scrollLeft, scrollTop }: Position): void {
    const { scrollLeft: left, scrollTop: top } = this.#position;
    if (!this.scroller.current || (left === scrollLeft && top === scrollTop)) return;
    this.scroller.current.scrollTo(scrollLeft, scrollTop);
    this.#readPosition();
  }

  readonly #onScroll = (): void => {
    this.#readPosition();
    this.#draw();
  };

  #readPosition(): void {
    const { scrollLeft, scrollTop } = this.scroller.current ?? START;
    this.#position = { scrollLeft, scrollTop };
  }

  /** Draws what a step of scrolling has brought into view. */
  #draw(isResting = false): void {
    const views = this.#makeViews();
    for (const [name, pane] of this.#panes) pane.look(views[name], isResting);
    if (isResting) this.#putInOrder();
    else this.#waitForRest();
    this.onDrawn();
  }

  #waitForRest(): void {
    clearTimeout(this.#restTimer);
    const timer = setTimeout(() => {
      // Right before the page works out its layout, or the next scroll event would have to wait.
      requestAnimationFrame(() => {
        if (timer === this.#restTimer) this.#draw(true);
      });
    }, REST_MS);
    this.#restTimer = timer;
  }

  #putInOrder(): void {
    const { rowHeaders } = this.#grid.layout;
    const headers = [...(this.rowHeaders.current?.children ?? [])];
    const join = (name: PaneName, lead: PaneName) =>
      this.#order.tell(this.#panes.get(name), (row) => [
        ...headers.filter((_, index) => {
          const header = rowHeaders?.headers[index];
          return header?.row === row && !header.isGroup;
        }),
        ...(this.#panes.get(lead)?.cellsOf(row) ?? []),
      ]);
    if (rowHeaders) join("main", "pinned");
    else {
      join("main", "locked");
      join("pinned", "pinnedLocked");
    }
    if (this.header.current) this.#putHeadersInOrder(this.header.current);
  }

  #putHeadersInOrder(header: Element): void {
    const { main, pinnedColumns } = this.#grid.layout;
    const isDrawnIn = (name: PaneName) => (position: number) =>
      this.#panes.get(name)?.hasColumn(position) ?? true;
    const titles = [...header.querySelectorAll("[role=columnheader]")];
    const mainTitles = titles.slice(titles.length - main.columns.length);
    this.#order.tellHeaders(mainTitles, isDrawnIn("main"));
    if (pinnedColumns) {
      const pinnedTitles = titles.slice(1, 1 + pinnedColumns.columns.length);
      this.#order.tellHeaders(pinnedTitles, isDrawnIn("pinned"));
    }
    const groups = this.scroller.current?.querySelectorAll(".grid-header-cell[role=gridcell]");
    this.#order.tellGroups(header, [...(groups ?? [])]);
  }

  idOf(element: Element): string {
    return this.#order.idOf(element);
  }

  #paneIn(name: PaneName, element: HTMLElement): Pane {
    const known = this.#panes.get(name);
    if (known?.element === element) return known;
    const pane: Pane = new CellPane(element);
    this.#panes.set(name, pane);
    return pane;
  }

  #makeViews(): Readonly<Record<PaneName, View>> {
    const { containerSize, layout } = this.#grid;
    const { leadWidth, stuckWidth, headerHeight, pinnedExtent, rowHeaders } = layout;
    const { scrollTop: top, scrollLeft } = this.#position;
    const { scrollTop: bandTop, scrollLeft: bandLeft } = this.band.current ?? START;
    const pinnedHeight = rowHeaders ? 0 : pinnedExtent;
    const left = Math.max(0, scrollLeft - (leadWidth - stuckWidth));
    const width = containerSize.width - stuckWidth;
    const height = containerSize.height - headerHeight - pinnedHeight;
    return {
      main: { top, left, width, height },
      locked: { top, left: 0, width: leadWidth, height },
      pinned: rowHeaders
        ? { top, left: bandLeft, width: pinnedExtent, height }
        : { top: bandTop, left, width, height: pinnedHeight },
      pinnedLocked: { top: bandTop, left: 0, width: leadWidth, height: pinnedHeight },
    };
  }
}
