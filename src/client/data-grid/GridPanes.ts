import { splitForTruncation } from "../../shared/core/splitForTruncation.ts";
import type { Viewport } from "../../shared/grid-cells/CellPane.ts";
import {
  CellScroller,
  type ScrolledGrid,
  type ScrollPosition,
} from "../../shared/grid-cells/CellScroller.ts";
import type { CellTable } from "../../shared/grid-cells/CellTable.ts";
import type { ScrolledPart } from "../../shared/grid-cells/fadeCutOffCells.ts";
import { ColumnSnap } from "./ColumnSnap.ts";
import { describeCell, type MemberLook } from "./cells/describeCell.ts";
import { MemberCell } from "./cells/MemberCell.ts";
import type { ColumnBand, GridColumn } from "./columns/arrangeColumns.ts";
import type { GridModel } from "./GridModel.ts";
import type { GridRow } from "./gridData.ts";
import type { Size } from "./layout.ts";
import { describeRow } from "./rows/describeRow.ts";
import { ROW_HEIGHT } from "./sizes.ts";
import { findStartPosition } from "./startPosition.ts";

export type PaneName = "main" | "locked" | "pinned" | "pinnedLocked";
type PaneTable = CellTable<GridRow, GridColumn, MemberLook>;

/** The content of each pane. Undefined for panes that the grid doesn't need. */
export type PaneTables = Readonly<Record<PaneName, PaneTable | undefined>> & {
  readonly main: PaneTable;
};

type ElementRef = { current: HTMLDivElement | null };

const START: ScrollPosition = { scrollLeft: 0, scrollTop: 0 };

/**
 * Draws the cells of a grid. Names and pinned rows have their own panes, because they don't scroll with the
 * rest. This class keeps all panes aligned.
 */
export class GridPanes implements ScrolledGrid<PaneName> {
  readonly main: PaneName = "main";
  readonly cells: CellScroller<PaneName, GridRow, GridColumn, MemberLook>;
  /**
   * An invisible element. If a server's style sheet gives it a width, each column becomes wider by that
   * width.
   */
  readonly widthOffsetElement: ElementRef = { current: null };
  /**
   * The cells of pinned members. If there are too many, they scroll separately, together with their names or
   * headers in `pinnedBandPartner`.
   */
  readonly pinnedBand: ElementRef = { current: null };
  readonly pinnedBandPartner: ElementRef = { current: null };
  readonly header: ElementRef = { current: null };
  readonly rowHeaders: ElementRef = { current: null };
  readonly elements: Readonly<Record<PaneName, ElementRef>> = {
    main: { current: null },
    locked: { current: null },
    pinned: { current: null },
    pinnedLocked: { current: null },
  };
  readonly #grid: GridModel;
  readonly #columnSnap = new ColumnSnap(() => this.#grid.layout);
  /**
   * The element that was last scrolled by script, and its new position. The scroll event that this causes
   * must be ignored.
   */
  #scrolledByScript: { readonly element: Element; readonly position: ScrollPosition } | undefined;
  /** The `scrollLeft` to restore when all rows are collapsed, and the names stay at the left edge again. */
  #savedScrollLeft = 0;
  #shown: Pick<GridModel, "serverGrid" | "gridData" | "layout"> | undefined;

  constructor(grid: GridModel, id: string) {
    this.#grid = grid;
    this.cells = new CellScroller(this, id);
  }

  /** Observes the size and the scroll position of the element until the returned function is called. */
  attach(scroller: HTMLElement): () => void {
    this.#grid.setExtraColumnWidth(this.widthOffsetElement.current?.offsetWidth ?? 0);
    const end = this.cells.attach(scroller);
    const detached = new AbortController();
    this.#columnSnap.attach(scroller, () => this.cells.drawVisibleCells(), detached.signal);
    return () => {
      this.#saveScrollPosition();
      end();
      detached.abort();
    };
  }

  resize(size: Size): void {
    this.#grid.resize(size);
  }

  createTables(): PaneTables {
    const { layout, selection, focusedColumn, isSummary, supportsRowExpansion } = this.#grid;
    const surroundings = {
      canExpand: supportsRowExpansion,
      looksSelected: selection.looksSelected,
      isSummary,
    };
    const { rows, main, locked, pinnedColumns, rowHeaders } = layout;
    const common: Pick<PaneTable, "rowHeight" | "describeRow" | "describeCell" | "makeCell"> = {
      rowHeight: ROW_HEIGHT,
      describeRow: (row, previous) => describeRow(row, previous, surroundings),
      describeCell(row, { header, dataIndex, hasShortenedNames }) {
        const fullLook = describeCell(row, header, supportsRowExpansion);
        const look = hasShortenedNames
          ? { ...fullLook, ...splitForTruncation(fullLook.text) }
          : fullLook;
        const isFocused = dataIndex === focusedColumn;
        if (!isFocused && !(look.style && selection.looksSelected(row))) return look;
        // Leave out the server's text colours, which may be hard to read on the background of selected cells.
        const className = isFocused ? `col-selected ${look.className}` : look.className;
        return { ...look, className, style: "" };
      },
      makeCell: () => new MemberCell(),
    };
    const mainRows = { rows: rows.main, rowsBefore: rowHeaders ? 1 : 1 + rows.pinned.length };
    const pinnedRows = { rows: rows.pinned, rowsBefore: 1 };
    const lead = (columns: ColumnBand | undefined, columnsBefore = 0) =>
      columns && { ...common, columns: columns.columns, columnsBefore, hasRowsInOtherPane: true };
    const names = lead(locked);
    const columnsBefore = (rowHeaders ? 1 : 0) + ((locked ?? pinnedColumns)?.columns.length ?? 0);
    const figures = { ...common, columns: main.columns, columnsBefore, hasRowsInOtherPane: false };
    return {
      main: { ...figures, ...mainRows },
      locked: names && { ...names, ...mainRows },
      pinned: { ...(lead(pinnedColumns, 1) ?? figures), ...pinnedRows },
      pinnedLocked: names && { ...names, ...pinnedRows },
    };
  }

  show(tables: PaneTables): void {
    // The panes are only on the page when the size of the grid is known.
    if (!this.elements.main.current) return;
    const { serverGrid, gridData, layout } = this.#grid;
    if (!this.#shown || this.#shown.serverGrid !== serverGrid) this.#scrollToStartPosition();
    this.#shown = { serverGrid, gridData, layout };
    this.#keepNamesInView(tables.locked !== undefined);
    const contentOf = (name: PaneName) => {
      const { current: element } = this.elements[name];
      const table = tables[name];
      return element && table ? { element, table } : undefined;
    };
    this.cells.drawPanes({
      main: contentOf("main"),
      locked: contentOf("locked"),
      pinned: contentOf("pinned"),
      pinnedLocked: contentOf("pinnedLocked"),
    });
  }

  /**
   * When a row is expanded, the names scroll together with the figures, so the grid scrolls to its start to
   * show them. When all rows are collapsed again, the previous scroll position is restored.
   */
  #keepNamesInView(areLocked: boolean): void {
    if (areLocked === (this.cells.getPane("locked") !== undefined)) return;
    const { position } = this.cells;
    const scrollLeft = areLocked ? position.scrollLeft || this.#savedScrollLeft : 0;
    if (!areLocked) this.#savedScrollLeft = position.scrollLeft;
    this.cells.scrollTo({ ...position, scrollLeft });
  }

  readonly syncPinnedBands = ({ currentTarget }: { readonly currentTarget: Element }): void => {
    const { scrollLeft, scrollTop } = currentTarget;
    const { element, position = START } = this.#scrolledByScript ?? {};
    const isEcho =
      element === currentTarget &&
      Math.abs(position.scrollLeft - scrollLeft) < 1 &&
      Math.abs(position.scrollTop - scrollTop) < 1;
    if (isEcho) return;
    const isFirst = currentTarget === this.pinnedBand.current;
    const partner = isFirst ? this.pinnedBandPartner.current : this.pinnedBand.current;
    if (partner) {
      this.#scrolledByScript = { element: partner, position: { scrollLeft, scrollTop } };
      partner.scrollTo(scrollLeft, scrollTop);
    }
    this.cells.drawVisibleCells();
  };

  /** Called once for each new answer of the server. */
  #scrollToStartPosition(): void {
    const { focusedColumn, focusedRow, gridData, layout, scrollPositions, selection } = this.#grid;
    const isSortOrderNew = this.#shown && this.#hasNewSortOrder(this.#shown.gridData);
    const { scrollLeft } = this.cells.position;
    const previous = this.#shown && { columns: this.#shown.layout.main.columns, scrollLeft };
    this.#savedScrollLeft = 0;
    this.#saveScrollPosition();
    if (isSortOrderNew) scrollPositions.clear();
    else scrollPositions.clearListsOpenedAfter(layout);
    const saved = scrollPositions.find(layout);
    const hasGoneOn = saved?.hasGoneOn === true;
    // Don't scroll to the focused member if the user has already scrolled away from it, or has only requested
    // more rows.
    const ignoresFocus = this.#shown ? selection.isMadeByUser : hasGoneOn;
    const isFocusShown = (focusedColumn ?? focusedRow) !== undefined && !ignoresFocus;
    this.cells.scrollTo(findStartPosition(isFocusShown ? this.#grid : { layout }, saved, previous));
    if (isSortOrderNew) {
      // The new rows may have longer names, which push the sorted column out of view. Scroll to it.
      const isSorted = ({ dataIndex }: GridColumn) => dataIndex === gridData.sortInfo?.field;
      this.cells.scrollToCell(-1, layout.main.columns.find(isSorted));
    }
    scrollPositions.startPosition = hasGoneOn && !isFocusShown ? undefined : this.cells.position;
    this.#grid.fireFocusedRowEvent();
  }

  #saveScrollPosition(): void {
    if (this.#shown) this.#grid.scrollPositions.save(this.#shown.layout, this.cells.position);
  }

  #hasNewSortOrder({ sortInfo: before }: GridModel["gridData"]): boolean {
    const { sortInfo } = this.#grid.gridData;
    return before?.field !== sortInfo?.field || before?.direction !== sortInfo?.direction;
  }

  getScrolledPart(): ScrolledPart {
    const { headerHeight, leadWidth, main, stuckWidth } = this.#grid.layout;
    const { position, size } = this.cells;
    return {
      columns: main.columns,
      offset: position.scrollLeft - (leadWidth - stuckWidth),
      start: stuckWidth,
      end: size.width,
      top: headerHeight,
    };
  }

  onScrollEnd(): void {
    const { rowHeaders } = this.#grid.layout;
    this.#saveScrollPosition();
    this.#columnSnap.snapToColumn();
    const headers = [...(this.rowHeaders.current?.children ?? [])];
    const setCellOrder = (name: PaneName, lead: PaneName) =>
      this.cells.ariaOrder.setRowAndCellOrder(this.cells.getPane(name), (row) => [
        ...headers.filter((_, index) => {
          const header = rowHeaders?.headers[index];
          return header?.row === row && !header.isGroup;
        }),
        ...(this.cells.getPane(lead)?.listCellsInRow(row) ?? []),
      ]);
    if (rowHeaders) setCellOrder("main", "pinned");
    else {
      setCellOrder("main", "locked");
      setCellOrder("pinned", "pinnedLocked");
    }
    if (this.header.current) this.#setAriaHeaderOrder(this.header.current);
  }

  #setAriaHeaderOrder(header: Element): void {
    const { main, pinnedColumns } = this.#grid.layout;
    const isDrawnIn = (name: PaneName) => (position: number) =>
      this.cells.getPane(name)?.isColumnDrawn(position) ?? true;
    const titles = [...header.querySelectorAll("[role=columnheader]")];
    const mainTitles = titles.slice(titles.length - main.columns.length);
    this.cells.ariaOrder.hideUndrawnHeaders(mainTitles, isDrawnIn("main"));
    if (pinnedColumns) {
      const pinnedTitles = titles.slice(1, 1 + pinnedColumns.columns.length);
      this.cells.ariaOrder.hideUndrawnHeaders(pinnedTitles, isDrawnIn("pinned"));
    }
    const groups = this.cells.element?.querySelectorAll(".grid-header-cell[role=gridcell]");
    this.cells.ariaOrder.appendHeaderGroups(header, [...(groups ?? [])]);
  }

  calculateViewports({
    scrollTop: top,
    scrollLeft,
  }: ScrollPosition): Readonly<Record<PaneName, Viewport>> {
    const { containerSize, layout } = this.#grid;
    const { leadWidth, stuckWidth, headerHeight, pinnedExtent, rowHeaders } = layout;
    const { scrollTop: bandTop, scrollLeft: bandLeft } = this.pinnedBand.current ?? START;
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
