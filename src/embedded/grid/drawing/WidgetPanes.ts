import { CellOrder } from "../../../shared/grid-cells/CellOrder.ts";
import { CellPane, distanceTo, type View } from "../../../shared/grid-cells/CellPane.ts";
import type { CellTable } from "../../../shared/grid-cells/CellTable.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import { describeTotalsCell, describeWidgetCell } from "../cells/describeWidgetCell.ts";
import { WidgetCell } from "../cells/WidgetCell.ts";
import type { WidgetCellLook } from "../cells/WidgetCellLook.ts";
import { type GridColumn, SIDES, type Side } from "../columns/GridColumns.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { GridLine } from "../rows/GridLine.ts";
import type { TotalsRow } from "../rows/listTotals.ts";
import { listSpans, type Span } from "./listSpans.ts";
import { SpanPane } from "./SpanPane.ts";

export const ROW_HEIGHT = 24;
/** After the last step, a scroll movement is taken to be over. */
const REST_MS = 100;

type Part = "rows" | "totals";
type PaneName = `${Side}-${Part}`;
type Table = CellTable<GridLine, GridColumn, WidgetCellLook>;
type Pane = CellPane<GridLine, GridColumn, WidgetCellLook>;

interface FoundCell extends GridPlace {
  readonly cell: HTMLElement;
  readonly look: WidgetCellLook | undefined;
}

/** What the grid showed when it was last drawn. */
interface Shown {
  readonly lines: readonly GridLine[];
  readonly totals: readonly GridLine[];
  readonly headerHeight: number;
  readonly selected: GridLine | undefined;
}

const NOTHING: Shown = { lines: [], totals: [], headerHeight: 0, selected: undefined };

/** What whoever draws the grid has read of it. */
interface Given extends Pick<Shown, "headerHeight" | "selected"> {
  readonly totals: readonly TotalsRow[];
}

/**
 * The cells of a grid. They lie in one scroller, to whose edges headers, totals and some columns
 * stick: the browser moves all of them together, and script draws only what comes into view.
 */
export class WidgetPanes {
  readonly #grid: GridWidget;
  readonly #order: CellOrder;
  readonly #panes = new Map<PaneName, Pane>();
  #spanPane: SpanPane | undefined;
  #spans: readonly Span[] = [];
  #scroller: HTMLElement | undefined;
  #shown = NOTHING;
  #size = "";
  #restTimer: ReturnType<typeof setTimeout> | undefined;
  /** Hears of every drawing, after which other elements may show the same cells. */
  onDrawn: () => void = () => undefined;

  /** The ids of its elements begin with this one. */
  constructor(grid: GridWidget, id: string) {
    this.#grid = grid;
    this.#order = new CellOrder(id);
  }

  get scroller(): HTMLElement | undefined {
    return this.#scroller;
  }

  /** Draws in the elements of this scroller until the returned function is called. */
  attach(scroller: HTMLElement): () => void {
    this.#scroller = scroller;
    // Another size takes another number of elements.
    const { columns } = this.#grid;
    const observer = new ResizeObserver(() => {
      columns.setRoom(scroller.clientWidth);
      if (sizeOf(scroller) !== this.#size) this.#draw();
    });
    columns.setRoom(scroller.clientWidth);
    observer.observe(scroller);
    scroller.addEventListener("scroll", this.#onScroll, { passive: true });
    return () => {
      observer.disconnect();
      clearTimeout(this.#restTimer);
      scroller.removeEventListener("scroll", this.#onScroll);
    };
  }

  /** Draws what the grid holds now. */
  show({ totals, ...others }: Given): void {
    this.#shown = {
      ...others,
      lines: this.#grid.rows.lines,
      totals: totals.map((row, index) => new GridLine(index, row)),
    };
    this.#draw();
  }

  #draw(): void {
    this.#size = sizeOf(this.#scroller);
    const { columns, state } = this.#grid;
    const { lines, selected } = this.#shown;
    const { bands } = columns;
    const views = this.#makeViews();
    const rowHeaders = state.gridData.rows?.headerMap ?? {};
    const surroundings = { rowHeaders, canOpen: this.#grid.openRows.canOpen };
    const common = { rowHeight: ROW_HEIGHT, makeCell: () => new WidgetCell() };
    const body: Pick<Table, "rows" | "rowsBefore" | "describeRow" | "describeCell"> = {
      rows: lines,
      rowsBefore: 1,
      describeRow: (line) =>
        describeRow(line, line === selected, this.#grid.openRows.canOpen(line)),
      describeCell: (line, column) => describeWidgetCell(line, column, surroundings),
    };
    const sums: typeof body = {
      rows: this.#shown.totals,
      rowsBefore: 1 + lines.length,
      describeRow: () => ({ className: "grid-row", isSelected: false }),
      describeCell: ({ row = {} }, column) => describeTotalsCell(row, column, rowHeaders),
    };
    const hasSpans = state.gridView.renderHeaders;
    this.#spans = hasSpans ? listSpans(lines, bands.left.columns, rowHeaders) : [];
    let columnsBefore = 0;
    for (const side of SIDES) {
      const own = { ...common, columns: bands[side].columns, columnsBefore };
      const isLead = side !== "middle";
      const rows = side === "left" && hasSpans ? [] : lines;
      this.#paneOf(`${side}-rows`)?.show({ ...own, ...body, rows, isLead }, views[`${side}-rows`]);
      this.#paneOf(`${side}-totals`)?.show({ ...own, ...sums, isLead }, views[`${side}-totals`]);
      columnsBefore += own.columns.length;
    }
    this.#follow(views["middle-rows"]);
    this.#waitForRest();
  }

  /** The cell at an element of the page. */
  find(target: Element): FoundCell | undefined {
    for (const [name, pane] of this.#panes) {
      const { row: line, column, look, cell } = pane.find(target) ?? {};
      if (line && column && cell) {
        return { line, def: column.def, isTotal: name.endsWith("totals"), cell, look };
      }
    }
    const span = this.#spanPane?.find(target);
    const cell = target.closest<HTMLElement>(".cell-span");
    return span && cell
      ? { line: span.line, def: span.column.def, isTotal: false, cell, look: undefined }
      : undefined;
  }

  /** By its place in the whole grid, headers not counted. */
  elementAt(row: number, column: number): Element | undefined {
    const { lines } = this.#shown;
    const part: Part = row < lines.length ? "rows" : "totals";
    const index = part === "rows" ? row : row - lines.length;
    const side = SIDES.findLast((each) => column >= this.#columnsBefore(each)) ?? "left";
    const position = column - this.#columnsBefore(side);
    const pane = this.#panes.get(`${side}-${part}`);
    const cell = pane?.rowAt(index)?.cellAt(position)?.element;
    return cell ?? (side === "left" ? this.#spanPane?.elementAt(row, column) : undefined);
  }

  /** Where a cell stands by now; nothing if it can't be seen. */
  cellOf({ line, def }: GridPlace): Element | undefined {
    const row = this.#shown.lines.findIndex(({ key }) => key === line.key);
    const column = this.#grid.columns.shown.findIndex((each) => each.def.colId === def.colId);
    const { top, height } = this.#makeViews()["middle-rows"];
    const isSeen = Math.abs(distanceTo(row * ROW_HEIGHT, ROW_HEIGHT, top, height)) < ROW_HEIGHT;
    return row >= 0 && column >= 0 && isSeen ? this.elementAt(row, column) : undefined;
  }

  /** The parts of the row at an element: one for each pane. */
  rowsAt(target: Element): readonly Element[] {
    const [name, pane] = [...this.#panes].find(([, each]) => each.element.contains(target)) ?? [];
    if (!name || !pane) return [];
    const part: Part = name.endsWith("totals") ? "totals" : "rows";
    const index = pane.indexOf(target);
    return SIDES.flatMap((side) => this.#panes.get(`${side}-${part}`)?.rowAt(index)?.element ?? []);
  }

  /** Totals count too. */
  get rowCount(): number {
    return this.#shown.lines.length + this.#shown.totals.length;
  }

  get rowsInView(): number {
    return Math.floor(this.#makeViews()["middle-rows"].height / ROW_HEIGHT);
  }

  /** Scrolls as little as it takes for a cell to be seen. Columns at the edges always are. */
  reveal(row: number, column?: GridColumn): void {
    const { top, left, width, height } = this.#makeViews()["middle-rows"];
    const isRow = row >= 0 && row < this.#shown.lines.length;
    const down = isRow ? distanceTo(row * ROW_HEIGHT, ROW_HEIGHT, top, height) : 0;
    const right = column ? distanceTo(column.left, column.width, left, width) : 0;
    if (down === 0 && right === 0) return;
    this.#scroller?.scrollBy(right, down);
    this.#look(false);
  }

  scrollToTop(): void {
    this.#scroller?.scrollTo({ top: 0 });
  }

  #columnsBefore(side: Side): number {
    const { left, middle } = this.#grid.columns.bands;
    if (side === "left") return 0;
    return left.columns.length + (side === "right" ? middle.columns.length : 0);
  }

  idOf(element: Element): string {
    return this.#order.idOf(element);
  }

  readonly #onScroll = (): void => {
    this.#look(false);
    this.#waitForRest();
  };

  #waitForRest(): void {
    clearTimeout(this.#restTimer);
    this.#restTimer = setTimeout(() => {
      this.#look(true);
      this.#putInOrder();
    }, REST_MS);
  }

  #putInOrder(): void {
    // However many headers stand before a row, it has one for screen readers.
    const hasSpans = this.#grid.state.gridView.renderHeaders;
    for (const part of ["rows", "totals"] as const) {
      const cellsOf = (side: Side, index: number) =>
        this.#panes.get(`${side}-${part}`)?.cellsOf(index) ?? [];
      const leadOf = (index: number) => {
        if (!hasSpans) return cellsOf("left", index);
        if (part === "rows") return this.#spanPane?.headersOf(index) ?? [];
        return cellsOf("left", index).slice(-1);
      };
      const endOf = (index: number) => cellsOf("right", index);
      this.#order.tell(this.#panes.get(`middle-${part}`), leadOf, endOf);
    }
    const header = this.#scroller?.querySelector(".widgetgrid-header");
    if (header) this.#putHeadersInOrder(header, hasSpans);
  }

  #putHeadersInOrder(header: Element, hasSpans: boolean): void {
    for (const side of SIDES) {
      const titles = [...header.querySelectorAll(`.is-${side} [role=columnheader]`)];
      const pane = this.#panes.get(`${side}-rows`);
      this.#order.tellHeaders(titles, (position) =>
        hasSpans && side === "left"
          ? position === titles.length - 1
          : (pane?.hasColumn(position) ?? true),
      );
    }
    const groups = [...header.querySelectorAll("[role=gridcell]")];
    this.#order.tellGroups(header, [...groups, ...(this.#spanPane?.groups ?? [])]);
  }

  #look(isResting: boolean): void {
    const views = this.#makeViews();
    for (const [name, pane] of this.#panes) pane.look(views[name], isResting);
    this.#follow(views["middle-rows"]);
  }

  #follow(view: View): void {
    const element = this.#scroller?.querySelector<HTMLElement>(".widgetgrid-spans");
    if (!element) this.#spanPane = undefined;
    else this.#spanPane ??= new SpanPane(element);
    this.#spanPane?.look(this.#spans, view, ROW_HEIGHT);
    const { top, height } = view;
    this.#grid.rows.see(Math.floor(top / ROW_HEIGHT), Math.ceil((top + height) / ROW_HEIGHT));
    this.onDrawn();
  }

  /** The panes' elements come and go with what there is to show. */
  #paneOf(name: PaneName): Pane | undefined {
    const element = this.#scroller?.querySelector<HTMLElement>(`[data-pane=${name}]`);
    const known = this.#panes.get(name);
    if (known && known.element === element) return known;
    this.#panes.delete(name);
    if (!element) return undefined;
    const pane: Pane = new CellPane(element);
    this.#panes.set(name, pane);
    return pane;
  }

  #makeViews(): Readonly<Record<PaneName, View>> {
    const { bands } = this.#grid.columns;
    const { scrollTop: top = 0, scrollLeft = 0 } = this.#scroller ?? {};
    const { clientWidth = 0, clientHeight = 0 } = this.#scroller ?? {};
    const { totals, headerHeight } = this.#shown;
    const totalsHeight = totals.length * ROW_HEIGHT;
    const across = {
      left: { left: 0, width: bands.left.width },
      middle: { left: scrollLeft, width: clientWidth - bands.left.width - bands.right.width },
      right: { left: 0, width: bands.right.width },
    };
    const rows = { top, height: Math.max(0, clientHeight - headerHeight - totalsHeight) };
    const sums = { top: 0, height: totalsHeight };
    return {
      "left-rows": { ...across.left, ...rows },
      "middle-rows": { ...across.middle, ...rows },
      "right-rows": { ...across.right, ...rows },
      "left-totals": { ...across.left, ...sums },
      "middle-totals": { ...across.middle, ...sums },
      "right-totals": { ...across.right, ...sums },
    };
  }
}

function sizeOf(element: Element | undefined): string {
  return `${element?.clientWidth} ${element?.clientHeight}`;
}

function describeRow(line: GridLine, isSelected: boolean, isGroup: boolean) {
  return {
    className: classNames("grid-row", isSelected && "is-selected", !line.row && "is-waiting"),
    isSelected,
    level: line.level,
    isExpanded: isGroup ? line.isOpen : undefined,
  };
}
