import { distanceOutsideView, type Viewport } from "../../../shared/grid-cells/CellPane.ts";
import {
  CellScroller,
  type ScrolledGrid,
  type ScrollPosition,
} from "../../../shared/grid-cells/CellScroller.ts";
import type { CellTable } from "../../../shared/grid-cells/CellTable.ts";
import type { ScrolledPart } from "../../../shared/grid-cells/fadeCutOffCells.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import { getEffectiveTextStyle } from "../../../shared/ui/textScale.ts";
import { getDecimalSeparator } from "../../text/pageTexts.ts";
import { describeTotalsCell, describeWidgetCell } from "../cells/describeWidgetCell.ts";
import { WidgetCell } from "../cells/WidgetCell.ts";
import type { WidgetCellLook } from "../cells/WidgetCellLook.ts";
import { type GridColumn, SIDES, type Side } from "../columns/GridColumns.ts";
import { formatWithUnitOf } from "../entering/numericEdit.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import { GridLine } from "../rows/GridLine.ts";
import type { TotalsRow } from "../rows/listTotals.ts";
import { type HeaderSpan, listHeaderSpans } from "./listHeaderSpans.ts";
import { RowHeaderPane } from "./RowHeaderPane.ts";

export const ROW_HEIGHT = 24;
/** The text size for which servers calculate the widths of columns. The same as `--text-grid`. */
const SERVER_TEXT_PX = 11;

type Part = "rows" | "totals";
type PaneName = `${Side}-${Part}`;
type Table = CellTable<GridLine, GridColumn, WidgetCellLook>;

interface FoundCell extends GridCell {
  readonly cell: HTMLElement;
  readonly look: WidgetCellLook | undefined;
}

interface DrawnContent {
  readonly lines: readonly GridLine[];
  readonly totals: readonly GridLine[];
  readonly headerHeight: number;
  readonly selected: GridLine | undefined;
}

const NOTHING_DRAWN: DrawnContent = { lines: [], totals: [], headerHeight: 0, selected: undefined };

interface ContentToDraw extends Pick<DrawnContent, "headerHeight" | "selected"> {
  readonly totals: readonly TotalsRow[];
}

/**
 * Draws the cells of a grid in six panes: the columns at the left edge, in the middle and at the right edge,
 * each with a pane for the rows and one for the totals.
 */
export class GridPanes implements ScrolledGrid<PaneName> {
  readonly main: PaneName = "middle-rows";
  readonly cells: CellScroller<PaneName, GridLine, GridColumn, WidgetCellLook>;
  readonly #grid: GridWidget;
  #spanPane: RowHeaderPane | undefined;
  #spans: readonly HeaderSpan[] = [];
  #drawnContent = NOTHING_DRAWN;

  /** The ids of all elements start with `id`. */
  constructor(grid: GridWidget, id: string) {
    this.#grid = grid;
    this.cells = new CellScroller(this, id);
  }

  /** Called when the size of the grid has changed. Other cells may then be visible. */
  resize({ width }: Pick<Viewport, "width">): void {
    this.#grid.columns.setGridWidth(
      width,
      getEffectiveTextStyle(SERVER_TEXT_PX).size / SERVER_TEXT_PX,
    );
    if (this.#drawnContent !== NOTHING_DRAWN) this.#draw();
  }

  show({ totals, ...others }: ContentToDraw): void {
    const { lines: before } = this.#drawnContent;
    const { lines } = this.#grid.rows;
    this.#drawnContent = {
      ...others,
      lines,
      totals: totals.map((row, index) => new GridLine(index, row)),
    };
    this.#keepRowsInView(before, lines);
    this.#draw();
  }

  /**
   * If rows were added or removed above the visible ones, scrolls so that the user still sees the same rows.
   */
  #keepRowsInView(before: readonly GridLine[], lines: readonly GridLine[]): void {
    const { scrollTop, scrollLeft } = this.cells.position;
    const index = Math.floor(scrollTop / ROW_HEIGHT);
    const firstVisible = before[index];
    if (scrollTop === 0 || !firstVisible || firstVisible === lines[index]) return;
    const newIndex = lines.indexOf(firstVisible);
    if (newIndex < 0) return;
    this.cells.scrollTo({ scrollLeft, scrollTop: scrollTop + (newIndex - index) * ROW_HEIGHT });
  }

  #draw(): void {
    const { columns, state } = this.#grid;
    const { lines, selected } = this.#drawnContent;
    const { sections } = columns;
    const rowHeaders = state.gridData.rows ?? {};
    const surroundings = { rowHeaders, canOpen: this.#grid.rowExpansion.canExpand };
    const common = { rowHeight: ROW_HEIGHT, makeCell: () => new WidgetCell() };
    const body: Pick<Table, "rows" | "rowsBefore" | "describeRow" | "describeCell"> = {
      rows: lines,
      rowsBefore: 1,
      describeRow: (line) =>
        describeRow(line, line === selected, this.#grid.rowExpansion.canExpand(line)),
      describeCell: (line, column) =>
        this.#addEnteredFigure(describeWidgetCell(line, column, surroundings), line, column),
    };
    const totalsBody: typeof body = {
      rows: this.#drawnContent.totals,
      rowsBefore: 1 + lines.length,
      describeRow: () => ({ className: "grid-row", isSelected: false }),
      describeCell: ({ row = {} }, column) => describeTotalsCell(row, column, rowHeaders),
    };
    const hasSpans = state.viewFlags.renderHeaders;
    this.#spans = hasSpans ? listHeaderSpans(lines, sections.left.columns, rowHeaders) : [];
    const createPane = (side: Side, part: Part) => {
      const element = this.#findElement(`[data-pane=${side}-${part}]`);
      const { columns, columnsBefore } = sections[side];
      const own = { ...common, columns, columnsBefore, hasRowsInOtherPane: side !== "middle" };
      const rows = side === "left" && hasSpans ? [] : lines;
      const table = part === "rows" ? { ...own, ...body, rows } : { ...own, ...totalsBody };
      return element && { element, table };
    };
    this.cells.drawPanes({
      "left-rows": createPane("left", "rows"),
      "middle-rows": createPane("middle", "rows"),
      "right-rows": createPane("right", "rows"),
      "left-totals": createPane("left", "totals"),
      "middle-totals": createPane("middle", "totals"),
      "right-totals": createPane("right", "totals"),
    });
  }

  /**
   * If the user has entered a figure in this cell and the server has not answered yet, shows the entered
   * figure.
   */
  #addEnteredFigure(look: WidgetCellLook | undefined, line: GridLine, { def }: GridColumn) {
    const enteredFigure = this.#grid.sentFigures.findPendingValue({ line, def, isTotal: false });
    if (!look || enteredFigure === undefined) return look;
    return { ...look, text: formatWithUnitOf(look.text, enteredFigure, getDecimalSeparator()) };
  }

  #findElement(selector: string): HTMLElement | undefined {
    return this.cells.element?.querySelector<HTMLElement>(selector) ?? undefined;
  }

  /** Returns the cell that contains this element. */
  findCell(target: Element): FoundCell | undefined {
    const found = this.cells.findCell(target);
    if (found?.column) {
      const { row: line, column, pane, cell, look } = found;
      return { line, def: column.def, isTotal: pane.endsWith("totals"), cell, look };
    }
    const span = this.#spanPane?.findSpan(target);
    const cell = target.closest<HTMLElement>(".cell-span");
    return span && cell
      ? { line: span.line, def: span.column.def, isTotal: false, cell, look: undefined }
      : undefined;
  }

  /** `row` and `column` are indexes in the whole grid, not in one pane. Headers don't count. */
  elementAt(row: number, column: number): Element | undefined {
    const { lines } = this.#drawnContent;
    const part: Part = row < lines.length ? "rows" : "totals";
    const index = part === "rows" ? row : row - lines.length;
    const { sections } = this.#grid.columns;
    const side = SIDES.findLast((each) => column >= sections[each].columnsBefore) ?? "left";
    const position = column - sections[side].columnsBefore;
    const pane = this.cells.getPane(`${side}-${part}`);
    const cell = pane?.rowAt(index)?.cellAt(position)?.element;
    return cell ?? (side === "left" ? this.#spanPane?.elementAt(row, column) : undefined);
  }

  /** Returns the element of a cell, or undefined if less than half of the cell is visible. */
  findVisibleElement(cell: GridCell): Element | undefined {
    const { row, column, known, isScrolled } = this.#locateCell(cell);
    if (row < 0 || !known) return undefined;
    const { top, height, left, width } = this.calculateViewports(this.cells.position)[
      "middle-rows"
    ];
    const down = distanceOutsideView(row * ROW_HEIGHT, ROW_HEIGHT, top, height);
    const right = isScrolled ? distanceOutsideView(known.left, known.width, left, width) : 0;
    const isSeen = Math.abs(down) <= ROW_HEIGHT / 2 && Math.abs(right) <= known.width / 2;
    return isSeen ? this.elementAt(row, column) : undefined;
  }

  /** Scrolls just far enough to show the cell. Does nothing if the cell no longer exists. */
  scrollToCell(cell: GridCell): void {
    const { row, known, isScrolled } = this.#locateCell(cell);
    if (row >= 0 && known) this.cells.reveal(row, isScrolled ? known : undefined);
  }

  #locateCell({ line, def }: GridCell) {
    const { shownColumns, sections } = this.#grid.columns;
    const row = this.#drawnContent.lines.findIndex(({ key }) => key === line.key);
    const column = shownColumns.findIndex((each) => each.def.colId === def.colId);
    const known = shownColumns[column];
    return { row, column, known, isScrolled: known && sections.middle.columns.includes(known) };
  }

  /** Returns the elements of the row that contains `target`, one for each pane. */
  listRowElements(target: Element): readonly Element[] {
    const { pane, index } = this.cells.findCell(target) ?? {};
    if (!pane || index === undefined) return [];
    const part: Part = pane.endsWith("totals") ? "totals" : "rows";
    return SIDES.flatMap(
      (side) => this.cells.getPane(`${side}-${part}`)?.rowAt(index)?.element ?? [],
    );
  }

  /** The number of rows, including the totals. */
  get rowCount(): number {
    return this.#drawnContent.lines.length + this.#drawnContent.totals.length;
  }

  getScrolledPart(): ScrolledPart {
    const { position, size } = this.cells;
    const { left, middle, right } = this.#grid.columns.sections;
    return {
      columns: middle.columns,
      offset: position.scrollLeft,
      start: left.width,
      end: size.width - right.width,
      top: this.#drawnContent.headerHeight,
    };
  }

  onScrollEnd(): void {
    // If the grid has row headers, a row can have several. Screen readers get only the last one as the header
    // of the row.
    const hasSpans = this.#grid.state.viewFlags.renderHeaders;
    for (const part of ["rows", "totals"] as const) {
      const cellsOf = (side: Side, index: number) =>
        this.cells.getPane(`${side}-${part}`)?.listCellsInRow(index) ?? [];
      const leadOf = (index: number) => {
        if (!hasSpans) return cellsOf("left", index);
        if (part === "rows") return this.#spanPane?.listHeadersOfRow(index) ?? [];
        return cellsOf("left", index).slice(-1);
      };
      const endOf = (index: number) => cellsOf("right", index);
      this.cells.ariaOrder.setRowAndCellOrder(this.cells.getPane(`middle-${part}`), leadOf, endOf);
    }
    const header = this.#findElement(".widgetgrid-header");
    if (header) this.#updateAriaHeaderOrder(header, hasSpans);
  }

  #updateAriaHeaderOrder(header: Element, hasSpans: boolean): void {
    for (const side of SIDES) {
      const titles = [...header.querySelectorAll(`.is-${side} [role=columnheader]`)];
      const pane = this.cells.getPane(`${side}-rows`);
      this.cells.ariaOrder.hideUndrawnHeaders(titles, (position) =>
        hasSpans && side === "left"
          ? position === titles.length - 1
          : (pane?.isColumnDrawn(position) ?? true),
      );
    }
    const groups = [...header.querySelectorAll("[role=gridcell]")];
    this.cells.ariaOrder.appendHeaderGroups(header, [
      ...groups,
      ...(this.#spanPane?.groupHeaders ?? []),
    ]);
  }

  onViewportChange({ "middle-rows": view }: Readonly<Record<PaneName, Viewport>>): void {
    const element = this.#findElement(".widgetgrid-spans");
    if (!element) this.#spanPane = undefined;
    else this.#spanPane ??= new RowHeaderPane(element);
    this.#spanPane?.drawVisibleHeaders(this.#spans, view, ROW_HEIGHT);
    const { top, height } = view;
    this.#grid.rows.setVisibleRange(
      Math.floor(top / ROW_HEIGHT),
      Math.ceil((top + height) / ROW_HEIGHT),
    );
  }

  calculateViewports({
    scrollTop: top,
    scrollLeft,
  }: ScrollPosition): Readonly<Record<PaneName, Viewport>> {
    const { sections } = this.#grid.columns;
    const { size } = this.cells;
    const { totals, headerHeight } = this.#drawnContent;
    const totalsHeight = totals.length * ROW_HEIGHT;
    const across = {
      left: { left: 0, width: sections.left.width },
      middle: { left: scrollLeft, width: size.width - sections.left.width - sections.right.width },
      right: { left: 0, width: sections.right.width },
    };
    const rows = { top, height: Math.max(0, size.height - headerHeight - totalsHeight) };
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

function describeRow(line: GridLine, isSelected: boolean, isGroup: boolean) {
  return {
    className: classNames(
      "grid-row",
      isSelected && "is-selected",
      !line.row && "is-waiting",
      line.hasOutdatedFigures && "is-old",
    ),
    isSelected,
    level: line.level,
    isExpanded: isGroup ? line.isExpanded : undefined,
    isChecked: line.isChecked,
  };
}
