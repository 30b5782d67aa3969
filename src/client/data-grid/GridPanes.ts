import { partName } from "../../shared/core/partName.ts";
import type { View } from "../../shared/grid-cells/CellPane.ts";
import {
  CellScroller,
  type Position,
  type ScrolledGrid,
} from "../../shared/grid-cells/CellScroller.ts";
import type { CellTable } from "../../shared/grid-cells/CellTable.ts";
import { fadeCut } from "../../shared/grid-cells/fadeCut.ts";
import { ColumnRest } from "./ColumnRest.ts";
import { describeCell, type MemberLook } from "./cells/describeCell.ts";
import { MemberCell } from "./cells/MemberCell.ts";
import type { ColumnBand, GridColumn } from "./columns/arrangeColumns.ts";
import type { GridModel } from "./GridModel.ts";
import type { GridRow } from "./gridData.ts";
import type { Size } from "./layout.ts";
import { describeRow } from "./rows/describeRow.ts";
import { ROW_HEIGHT } from "./sizes.ts";
import { findStart } from "./startPosition.ts";

export type PaneName = "main" | "locked" | "pinned" | "pinnedLocked";
type PaneTable = CellTable<GridRow, GridColumn, MemberLook>;

/** What each pane shows; undefined for one that the grid does not need. */
export type PaneTables = Readonly<Record<PaneName, PaneTable | undefined>> & {
  readonly main: PaneTable;
};

type Holder = { current: HTMLDivElement | null };

const START: Position = { scrollLeft: 0, scrollTop: 0 };

/** The cells of a grid in all its forms. */
export class GridPanes implements ScrolledGrid<PaneName> {
  readonly main: PaneName = "main";
  readonly cells: CellScroller<PaneName, GridRow, GridColumn, MemberLook>;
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
  readonly #rest = new ColumnRest(() => this.#grid.layout);
  /** The part of the band that was moved by script, and where to. */
  #follower: { readonly element: Element; readonly position: Position } | undefined;
  /** How far the figures were scrolled while the names beside them stayed in view. */
  #lookedAt = 0;
  #shown: Pick<GridModel, "given" | "gridData" | "layout"> | undefined;

  constructor(grid: GridModel, id: string) {
    this.#grid = grid;
    this.cells = new CellScroller(this, id);
  }

  /** Draws in the elements of this scroller until the returned function is called. */
  attach(scroller: HTMLElement): () => void {
    this.#grid.widenColumns(this.widthOffset.current?.offsetWidth ?? 0);
    const end = this.cells.attach(scroller);
    const detached = new AbortController();
    this.#rest.attach(scroller, () => this.cells.drawInView(), detached.signal);
    return () => {
      this.#keepPlace();
      end();
      detached.abort();
    };
  }

  resize(size: Size): void {
    this.#grid.resize(size);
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
        const look = isShortened ? { ...whole, ...partName(whole.text) } : whole;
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
    this.#followNames(tables.locked !== undefined);
    const contentOf = (name: PaneName) => {
      const { current: element } = this.elements[name];
      const table = tables[name];
      return element && table ? { element, table } : undefined;
    };
    this.cells.show({
      main: contentOf("main"),
      locked: contentOf("locked"),
      pinned: contentOf("pinned"),
      pinnedLocked: contentOf("pinnedLocked"),
    });
  }

  /**
   * Names that no longer stay at the edge, as those of an opened row need more room, are not to go out of
   * view. Once they stay there again, so do the figures beside them that were looked at before.
   */
  #followNames(areLocked: boolean): void {
    if (areLocked === (this.cells.pane("locked") !== undefined)) return;
    const { position } = this.cells;
    const scrollLeft = areLocked ? position.scrollLeft || this.#lookedAt : 0;
    if (!areLocked) this.#lookedAt = position.scrollLeft;
    this.cells.scrollTo({ ...position, scrollLeft });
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
    this.cells.drawInView();
  };

  /** Goes to where the newest answer is to be read from. */
  #start(): void {
    const { focusColumn, focusRow, gridData, layout, places, selection } = this.#grid;
    const isSortedAnew = this.#shown && this.#isSortedAnew(this.#shown.gridData);
    const { scrollLeft } = this.cells.position;
    const seen = this.#shown && { columns: this.#shown.layout.main.columns, scrollLeft };
    this.#lookedAt = 0;
    this.#keepPlace();
    if (isSortedAnew) places.forget();
    else places.forgetBelow(layout);
    const left = places.find(layout);
    const hasGoneOn = left?.hasGoneOn === true;
    // Who comes back to a grid may have gone on from where the server leads to, as who asks for more rows has.
    const goesOn = this.#shown ? selection.isOwn : hasGoneOn;
    const isLed = (focusColumn ?? focusRow) !== undefined && !goesOn;
    this.cells.scrollTo(findStart(isLed ? this.#grid : { layout }, left, seen));
    if (isSortedAnew) {
      // The names of other rows may be wider, and have pushed it aside.
      const isSorted = ({ dataIndex }: GridColumn) => dataIndex === gridData.sortInfo?.field;
      this.cells.scrollTowards(-1, layout.main.columns.find(isSorted));
    }
    places.begun = hasGoneOn && !isLed ? undefined : this.cells.position;
    this.#grid.selectSelectedRow();
  }

  #keepPlace(): void {
    if (this.#shown) this.#grid.places.keep(this.#shown.layout, this.cells.position);
  }

  #isSortedAnew({ sortInfo: before }: GridModel["gridData"]): boolean {
    const { sortInfo } = this.#grid.gridData;
    return before?.field !== sortInfo?.field || before?.direction !== sortInfo?.direction;
  }

  onRest(): void {
    const { headerHeight, leadWidth, main, rowHeaders, stuckWidth } = this.#grid.layout;
    const { element, position, size } = this.cells;
    this.#keepPlace();
    if (element) {
      fadeCut(element, {
        columns: main.columns,
        offset: position.scrollLeft - (leadWidth - stuckWidth),
        start: stuckWidth,
        end: size.width,
        top: headerHeight,
      });
    }
    this.#rest.settle();
    const headers = [...(this.rowHeaders.current?.children ?? [])];
    const join = (name: PaneName, lead: PaneName) =>
      this.cells.order.tell(this.cells.pane(name), (row) => [
        ...headers.filter((_, index) => {
          const header = rowHeaders?.headers[index];
          return header?.row === row && !header.isGroup;
        }),
        ...(this.cells.pane(lead)?.cellsOf(row) ?? []),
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
      this.cells.pane(name)?.hasColumn(position) ?? true;
    const titles = [...header.querySelectorAll("[role=columnheader]")];
    const mainTitles = titles.slice(titles.length - main.columns.length);
    this.cells.order.tellHeaders(mainTitles, isDrawnIn("main"));
    if (pinnedColumns) {
      const pinnedTitles = titles.slice(1, 1 + pinnedColumns.columns.length);
      this.cells.order.tellHeaders(pinnedTitles, isDrawnIn("pinned"));
    }
    const groups = this.cells.element?.querySelectorAll(".grid-header-cell[role=gridcell]");
    this.cells.order.tellGroups(header, [...(groups ?? [])]);
  }

  makeViews({ scrollTop: top, scrollLeft }: Position): Readonly<Record<PaneName, View>> {
    const { containerSize, layout } = this.#grid;
    const { leadWidth, stuckWidth, headerHeight, pinnedExtent, rowHeaders } = layout;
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
