import { distanceOutsideView, type Viewport } from "../../../shared/grid-cells/CellPane.ts";
import {
  CellScroller,
  type ScrolledGrid,
  type ScrollPosition,
} from "../../../shared/grid-cells/CellScroller.ts";
import type { CellTable } from "../../../shared/grid-cells/CellTable.ts";
import { fadeCutOffCells } from "../../../shared/grid-cells/fadeCutOffCells.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import { readTextStyle } from "../../../shared/ui/textScale.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";
import { describeTotalsCell, describeWidgetCell } from "../cells/describeWidgetCell.ts";
import { WidgetCell } from "../cells/WidgetCell.ts";
import type { WidgetCellLook } from "../cells/WidgetCellLook.ts";
import { type GridColumn, SIDES, type Side } from "../columns/GridColumns.ts";
import { formatFigureLike } from "../entering/numericEdit.ts";
import type { GridCell } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { GridLine } from "../rows/GridLine.ts";
import type { TotalsRow } from "../rows/listTotals.ts";
import { type HeaderSpan, listHeaderSpans } from "./listHeaderSpans.ts";
import { SpanPane } from "./SpanPane.ts";

export const ROW_HEIGHT = 24;
/** The text size for which servers calculate the widths of columns. The same as `--text-grid`. */
const FIGURE_PX = 11;

type Part = "rows" | "totals";
type PaneName = `${Side}-${Part}`;
type Table = CellTable<GridLine, GridColumn, WidgetCellLook>;

interface FoundCell extends GridCell {
  readonly cell: HTMLElement;
  readonly look: WidgetCellLook | undefined;
}

interface Shown {
  readonly lines: readonly GridLine[];
  readonly totals: readonly GridLine[];
  readonly headerHeight: number;
  readonly selected: GridLine | undefined;
}

const NOTHING: Shown = { lines: [], totals: [], headerHeight: 0, selected: undefined };

interface Given extends Pick<Shown, "headerHeight" | "selected"> {
  readonly totals: readonly TotalsRow[];
}

/**
 * Draws the cells of a grid in six panes: the columns at the left edge, in the middle and at the right edge,
 * each with a pane for the rows and one for the totals.
 */
export class WidgetPanes implements ScrolledGrid<PaneName> {
  readonly main: PaneName = "middle-rows";
  readonly cells: CellScroller<PaneName, GridLine, GridColumn, WidgetCellLook>;
  readonly #grid: GridWidget;
  #spanPane: SpanPane | undefined;
  #spans: readonly HeaderSpan[] = [];
  #shown = NOTHING;

  /** The ids of all elements start with `id`. */
  constructor(grid: GridWidget, id: string) {
    this.#grid = grid;
    this.cells = new CellScroller(this, id);
  }

  /** Called when the grid has another size, because other cells are then visible. */
  resize({ width }: Pick<Viewport, "width">): void {
    this.#grid.columns.setGridWidth(width, readTextStyle(FIGURE_PX).size / FIGURE_PX);
    if (this.#shown !== NOTHING) this.#draw();
  }

  show({ totals, ...others }: Given): void {
    const { lines: before } = this.#shown;
    const { lines } = this.#grid.rows;
    this.#shown = {
      ...others,
      lines,
      totals: totals.map((row, index) => new GridLine(index, row)),
    };
    this.#keepInView(before, lines);
    this.#draw();
  }

  /**
   * If rows were added or removed above the visible ones, scrolls so that the user still sees the same rows.
   */
  #keepInView(before: readonly GridLine[], lines: readonly GridLine[]): void {
    const { scrollTop, scrollLeft } = this.cells.position;
    const index = Math.floor(scrollTop / ROW_HEIGHT);
    const first = before[index];
    if (scrollTop === 0 || !first || first === lines[index]) return;
    const place = lines.indexOf(first);
    if (place < 0) return;
    this.cells.scrollTo({ scrollLeft, scrollTop: scrollTop + (place - index) * ROW_HEIGHT });
  }

  #draw(): void {
    const { columns, state } = this.#grid;
    const { lines, selected } = this.#shown;
    const { bands } = columns;
    const rowHeaders = state.gridData.rows ?? {};
    const surroundings = { rowHeaders, canOpen: this.#grid.rowExpansion.canOpen };
    const common = { rowHeight: ROW_HEIGHT, makeCell: () => new WidgetCell() };
    const body: Pick<Table, "rows" | "rowsBefore" | "describeRow" | "describeCell"> = {
      rows: lines,
      rowsBefore: 1,
      describeRow: (line) =>
        describeRow(line, line === selected, this.#grid.rowExpansion.canOpen(line)),
      describeCell: (line, column) =>
        this.#withEnteredFigure(describeWidgetCell(line, column, surroundings), line, column),
    };
    const sums: typeof body = {
      rows: this.#shown.totals,
      rowsBefore: 1 + lines.length,
      describeRow: () => ({ className: "grid-row", isSelected: false }),
      describeCell: ({ row = {} }, column) => describeTotalsCell(row, column, rowHeaders),
    };
    const hasSpans = state.gridView.renderHeaders;
    this.#spans = hasSpans ? listHeaderSpans(lines, bands.left.columns, rowHeaders) : [];
    const make = (side: Side, part: Part) => {
      const element = this.#find(`[data-pane=${side}-${part}]`);
      const { columns, columnsBefore } = bands[side];
      const own = { ...common, columns, columnsBefore, isLead: side !== "middle" };
      const rows = side === "left" && hasSpans ? [] : lines;
      const table = part === "rows" ? { ...own, ...body, rows } : { ...own, ...sums };
      return element && { element, table };
    };
    this.cells.show({
      "left-rows": make("left", "rows"),
      "middle-rows": make("middle", "rows"),
      "right-rows": make("right", "rows"),
      "left-totals": make("left", "totals"),
      "middle-totals": make("middle", "totals"),
      "right-totals": make("right", "totals"),
    });
  }

  /** If the user has entered a figure in this cell, shows it before the server has answered. */
  #withEnteredFigure(look: WidgetCellLook | undefined, line: GridLine, { def }: GridColumn) {
    const sent = this.#grid.sentFigures.findUnsaved({ line, def, isTotal: false });
    if (!look || sent === undefined) return look;
    return { ...look, text: formatFigureLike(look.text, sent, getDecimalSign()) };
  }

  #find(selector: string): HTMLElement | undefined {
    return this.cells.element?.querySelector<HTMLElement>(selector) ?? undefined;
  }

  /** Returns the cell that contains this element. */
  find(target: Element): FoundCell | undefined {
    const found = this.cells.findCell(target);
    if (found?.column) {
      const { row: line, column, pane, cell, look } = found;
      return { line, def: column.def, isTotal: pane.endsWith("totals"), cell, look };
    }
    const span = this.#spanPane?.find(target);
    const cell = target.closest<HTMLElement>(".cell-span");
    return span && cell
      ? { line: span.line, def: span.column.def, isTotal: false, cell, look: undefined }
      : undefined;
  }

  /** `row` and `column` are indexes in the whole grid, without headers. */
  elementAt(row: number, column: number): Element | undefined {
    const { lines } = this.#shown;
    const part: Part = row < lines.length ? "rows" : "totals";
    const index = part === "rows" ? row : row - lines.length;
    const { bands } = this.#grid.columns;
    const side = SIDES.findLast((each) => column >= bands[each].columnsBefore) ?? "left";
    const position = column - bands[side].columnsBefore;
    const pane = this.cells.pane(`${side}-${part}`);
    const cell = pane?.rowAt(index)?.cellAt(position)?.element;
    return cell ?? (side === "left" ? this.#spanPane?.elementAt(row, column) : undefined);
  }

  /** Returns the element of a cell, or undefined if less than half of the cell is visible. */
  findVisibleCell(place: GridCell): Element | undefined {
    const { row, column, known, isScrolled } = this.#locate(place);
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
  reveal(place: GridCell): void {
    const { row, known, isScrolled } = this.#locate(place);
    if (row >= 0 && known) this.cells.reveal(row, isScrolled ? known : undefined);
  }

  #locate({ line, def }: GridCell) {
    const { shown, bands } = this.#grid.columns;
    const row = this.#shown.lines.findIndex(({ key }) => key === line.key);
    const column = shown.findIndex((each) => each.def.colId === def.colId);
    const known = shown[column];
    return { row, column, known, isScrolled: known && bands.middle.columns.includes(known) };
  }

  /** Returns the elements of the row that contains `target`, one for each pane. */
  rowsAt(target: Element): readonly Element[] {
    const { pane, index } = this.cells.findCell(target) ?? {};
    if (!pane || index === undefined) return [];
    const part: Part = pane.endsWith("totals") ? "totals" : "rows";
    return SIDES.flatMap((side) => this.cells.pane(`${side}-${part}`)?.rowAt(index)?.element ?? []);
  }

  /** Includes the totals. */
  get rowCount(): number {
    return this.#shown.lines.length + this.#shown.totals.length;
  }

  onScrollEnd(): void {
    // A row may have several headers at the left. For screen readers, only the last one is the header of the
    // row.
    const hasSpans = this.#grid.state.gridView.renderHeaders;
    for (const part of ["rows", "totals"] as const) {
      const cellsOf = (side: Side, index: number) =>
        this.cells.pane(`${side}-${part}`)?.listCellsInRow(index) ?? [];
      const leadOf = (index: number) => {
        if (!hasSpans) return cellsOf("left", index);
        if (part === "rows") return this.#spanPane?.headersOf(index) ?? [];
        return cellsOf("left", index).slice(-1);
      };
      const endOf = (index: number) => cellsOf("right", index);
      this.cells.ariaOrder.setRowsAndCells(this.cells.pane(`middle-${part}`), leadOf, endOf);
    }
    const header = this.#find(".widgetgrid-header");
    if (header) this.#putHeadersInOrder(header, hasSpans);
    const { element, position, size } = this.cells;
    const { left, middle, right } = this.#grid.columns.bands;
    if (element) {
      fadeCutOffCells(element, {
        columns: middle.columns,
        offset: position.scrollLeft,
        start: left.width,
        end: size.width - right.width,
        top: this.#shown.headerHeight,
      });
    }
  }

  #putHeadersInOrder(header: Element, hasSpans: boolean): void {
    for (const side of SIDES) {
      const titles = [...header.querySelectorAll(`.is-${side} [role=columnheader]`)];
      const pane = this.cells.pane(`${side}-rows`);
      this.cells.ariaOrder.hideUndrawnHeaders(titles, (position) =>
        hasSpans && side === "left"
          ? position === titles.length - 1
          : (pane?.isColumnDrawn(position) ?? true),
      );
    }
    const groups = [...header.querySelectorAll("[role=gridcell]")];
    this.cells.ariaOrder.setHeaderGroups(header, [...groups, ...(this.#spanPane?.groups ?? [])]);
  }

  onViewportChange({ "middle-rows": view }: Readonly<Record<PaneName, Viewport>>): void {
    const element = this.#find(".widgetgrid-spans");
    if (!element) this.#spanPane = undefined;
    else this.#spanPane ??= new SpanPane(element);
    this.#spanPane?.drawInView(this.#spans, view, ROW_HEIGHT);
    const { top, height } = view;
    this.#grid.rows.setVisible(
      Math.floor(top / ROW_HEIGHT),
      Math.ceil((top + height) / ROW_HEIGHT),
    );
  }

  calculateViewports({
    scrollTop: top,
    scrollLeft,
  }: ScrollPosition): Readonly<Record<PaneName, Viewport>> {
    const { bands } = this.#grid.columns;
    const { size } = this.cells;
    const { totals, headerHeight } = this.#shown;
    const totalsHeight = totals.length * ROW_HEIGHT;
    const across = {
      left: { left: 0, width: bands.left.width },
      middle: { left: scrollLeft, width: size.width - bands.left.width - bands.right.width },
      right: { left: 0, width: bands.right.width },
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
      line.isOld && "is-old",
    ),
    isSelected,
    level: line.level,
    isExpanded: isGroup ? line.isOpen : undefined,
    isChecked: line.isChecked,
  };
}
