import { observeFields } from "../../../shared/core/observeFields.ts";
import type { PaneColumn } from "../../../shared/grid-cells/CellTable.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import { type ColumnDef, flattenColumns } from "./ColumnDef.ts";

export interface GridColumn extends PaneColumn {
  readonly def: ColumnDef;
}

export interface PlacedHeader {
  readonly def: ColumnDef;
  /** The name of the header, followed by the names of the groups that contain it. */
  readonly label: string;
  /** The number of columns before this header, in the whole grid. */
  readonly position: number;
  /**
   * The row of the header, from 0 at the top. A header without others below it also fills the rows below it.
   */
  readonly level: number;
  readonly left: number;
  readonly width: number;
  readonly startsGroup: boolean;
}

/** The columns at the left edge, in the middle, or at the right edge of a grid. */
export interface ColumnSection {
  readonly headers: readonly PlacedHeader[];
  readonly columns: readonly GridColumn[];
  readonly columnsBefore: number;
  readonly width: number;
}

/** Columns at the left and right edge stay visible. Those in the middle scroll. */
export const SIDES = ["left", "middle", "right"] as const;
export type Side = (typeof SIDES)[number];

/** The result of dragging a header to another position, as the server expects it. */
export interface ColumnMove {
  readonly moved: ColumnDef;
  /** The column whose position the moved one has taken. */
  readonly neighbour: ColumnDef;
}

const MIN_WIDTH = 20;
/** The minimum width that must remain for the columns that scroll, in pixels. */
const MIN_MIDDLE_WIDTH = 100;

/**
 * The columns of a grid: their order, widths, and which of them are visible. Users can resize columns, and
 * move them within their group.
 */
export class GridColumns {
  readonly #listDefs: () => readonly ColumnDef[];
  readonly #hasFigures: (colId: string) => boolean;
  /**
   * The order after the user has moved a column. It applies until the server sends columns again.
   * `basedOn` contains the server's columns from the time of the move.
   */
  userOrder:
    | { readonly basedOn: readonly ColumnDef[]; readonly defs: readonly ColumnDef[] }
    | undefined;
  /**
   * The columns when the user began to enter figures. They stay where they are until the user has finished,
   * even if the server sends others. Only their headers are updated.
   */
  frozenDefs: readonly ColumnDef[] | undefined = undefined;
  /**
   * Widths that the user has changed and the server has not stored yet, by column id. 0 means the default
   * width.
   */
  userWidths: ReadonlyMap<string, number | undefined> = new Map();
  /** In pixels. */
  gridWidth = Number.POSITIVE_INFINITY;
  /**
   * The text size in relation to the default size. It is larger than 1 if the user has set a minimum font
   * size in the browser.
   */
  textScale = 1;
  resized:
    | { readonly colId: string; readonly width: number; readonly wasTooNarrowForTotals: boolean }
    | undefined;

  /**
   * `listDefs` returns the server's columns. `hasFigures` tells whether a hidden column appears, because some
   * rows have figures for it.
   */
  constructor(listDefs: () => readonly ColumnDef[], hasFigures: (colId: string) => boolean) {
    this.#listDefs = listDefs;
    this.#hasFigures = hasFigures;
    observeFields(this, { isShown: false, widthOf: false });
  }

  get defs(): readonly ColumnDef[] {
    const known = this.#listDefs();
    if (this.frozenDefs) return updateDefs(this.frozenDefs, known);
    return this.userOrder?.basedOn === known ? this.userOrder.defs : known;
  }

  get sections(): Readonly<Record<Side, ColumnSection>> {
    const shown = this.#filterShownColumns(this.defs);
    const makeSide = (side: Side, columnsBefore: number, most = Number.POSITIVE_INFINITY) =>
      makeSection(
        listColumnsAt(side, shown, (def) => this.#sideOf(def)),
        columnsBefore,
        (def) => Math.min(this.widthOf(def), most),
      );
    const left = makeSide("left", 0, this.maxPinnedColumnWidth);
    const middle = makeSide("middle", left.columns.length);
    const right = makeSide("right", left.columns.length + middle.columns.length);
    return { left, middle, right };
  }

  /** Whether the grid is too narrow to keep totals at its right edge. */
  get isTooNarrowForTotals(): boolean {
    // While the user is resizing a column, keep the result from before. Otherwise, the header could move to
    // another side, which would end the drag.
    return (
      this.resized?.wasTooNarrowForTotals ??
      !this.#leavesRoomForScrolling([...this.#listPinned("left"), ...this.#listPinned("right")])
    );
  }

  /**
   * The maximum width of a column at the left edge. These columns never scroll away, so they must not cover
   * the whole grid.
   */
  get maxPinnedColumnWidth(): number {
    const columns = this.#listPinned("left");
    if (this.#leavesRoomForScrolling(columns)) return Number.POSITIVE_INFINITY;
    return Math.max(MIN_WIDTH, Math.floor((this.gridWidth - MIN_MIDDLE_WIDTH) / columns.length));
  }

  #listPinned(edge: "left" | "right"): readonly ColumnDef[] {
    const sideOf = ({ pinned }: ColumnDef): Side => pinned ?? "middle";
    return flattenColumns(listColumnsAt(edge, this.#filterShownColumns(this.defs), sideOf));
  }

  #leavesRoomForScrolling(columns: readonly ColumnDef[]): boolean {
    const width = columns.reduce((sum, def) => sum + this.widthOf(def), 0);
    return width + MIN_MIDDLE_WIDTH <= this.gridWidth;
  }

  setGridWidth(width: number, textScale = 1): void {
    this.gridWidth = width;
    this.textScale = textScale;
  }

  #sideOf({ pinned }: ColumnDef): Side {
    return pinned === undefined || (pinned === "right" && this.isTooNarrowForTotals)
      ? "middle"
      : pinned;
  }

  /** The visible columns, from left to right. */
  get shownColumns(): readonly GridColumn[] {
    return SIDES.flatMap((side) => this.sections[side].columns);
  }

  get headerRowCount(): number {
    const { left, middle, right } = this.sections;
    const headers = [...left.headers, ...middle.headers, ...right.headers];
    return Math.max(0, ...headers.map(({ level }) => level)) + 1;
  }

  widthOf(def: ColumnDef): number {
    return this.#userWidthOf(def) || Math.ceil(def.defaultWidth * this.textScale);
  }

  hasUserWidth(def: ColumnDef): boolean {
    return this.#userWidthOf(def) > 0;
  }

  isShown({ colId, hidden }: ColumnDef): boolean {
    return !hidden || this.#hasFigures(colId);
  }

  /** Call while the user is dragging the edge of a column header. */
  resizeColumn(colId: string, width: number): void {
    const { isTooNarrowForTotals } = this;
    this.resized = {
      colId,
      width: Math.max(MIN_WIDTH, Math.round(width)),
      wasTooNarrowForTotals: isTooNarrowForTotals,
    };
  }

  /** Call when the drag has ended. The column then has its previous width, unless a new one was saved. */
  endResize(): void {
    this.resized = undefined;
  }

  /**
   * Call when the server has stored or refused a width. The column then has the server's width again, unless
   * the user has resized it since.
   */
  returnToServerWidth(colId: string, answeredWidth: number): void {
    if (this.userWidths.get(colId) === answeredWidth) this.setUserWidth(colId, undefined);
  }

  /** Use `saveColumnWidth` to also send the width to the server. */
  setUserWidth(colId: string, width: number | undefined): void {
    this.userWidths = new Map(this.userWidths).set(colId, width);
  }

  /** Returns the innermost group that contains the column, or undefined if there is none. */
  findGroupOf(colId: string): ColumnDef | undefined {
    return findGroup(this.defs, colId);
  }

  /**
   * Returns the headers before which the user can drop this one: those in the same group. It can also be
   * dropped after the last of them.
   */
  listDropTargets(def: ColumnDef): readonly PlacedHeader[] {
    const siblings = this.findGroupOf(def.colId)?.children ?? this.defs;
    const { headers } = this.sections[this.#sideOf(def)];
    const isBeside = (other: ColumnDef) => !other.isLocked && other.pinned === def.pinned;
    return headers.filter(({ def }) => isBeside(def) && findColumn(siblings, def.colId));
  }

  /**
   * Moves a column or group before another one, or to the end. Returns undefined if its position doesn't
   * change.
   */
  moveColumn(moved: ColumnDef, before: ColumnDef | undefined): ColumnMove | undefined {
    const siblings = this.listDropTargets(moved).map(({ def }) => def);
    // An answer may have replaced the column objects during the drag, so compare their ids.
    const find = (def: ColumnDef) => siblings.findIndex(({ colId }) => colId === def.colId);
    const from = find(moved);
    const end = before ? find(before) : siblings.length;
    const isBehind = end > from;
    const passed = siblings[isBehind ? end - 1 : end];
    if (from < 0 || !passed || passed.colId === moved.colId) return undefined;
    const defs = moveDef(this.defs, moved.colId, passed.colId, isBehind);
    this.userOrder = { basedOn: this.#listDefs(), defs };
    const neighbour = flattenColumns([passed]).at(isBehind ? -1 : 0) ?? passed;
    return { moved, neighbour };
  }

  /** Call when the server has stored or refused a move. The columns are then in the server's order again. */
  returnToServerOrder(): void {
    this.userOrder = undefined;
  }

  #userWidthOf({ colId, header }: ColumnDef): number {
    if (this.resized?.colId === colId) return this.resized.width;
    return this.userWidths.get(colId) ?? header.userWidth ?? 0;
  }

  #filterShownColumns(defs: readonly ColumnDef[]): readonly ColumnDef[] {
    return defs.flatMap((def) => {
      if (!def.children) return this.isShown(def) ? [def] : [];
      const children = this.#filterShownColumns(def.children);
      return children.length > 0 ? [{ ...def, children }] : [];
    });
  }
}

/**
 * Returns the columns at one side. If a group has columns at several sides, it gets a header at each of them.
 */
function listColumnsAt(
  side: Side,
  defs: readonly ColumnDef[],
  sideOf: (def: ColumnDef) => Side,
): readonly ColumnDef[] {
  return defs.flatMap((def) => {
    if (!def.children || def.pinned) return sideOf(def) === side ? [def] : [];
    const children = listColumnsAt(side, def.children, sideOf);
    const pinned = side === "middle" ? undefined : side;
    return children.length > 0 ? [{ ...def, pinned, children }] : [];
  });
}

function makeSection(
  defs: readonly ColumnDef[],
  columnsBefore: number,
  widthOf: (def: ColumnDef) => number,
): ColumnSection {
  const headers: PlacedHeader[] = [];
  const columns: GridColumn[] = [];
  let left = 0;
  const addHeader = (def: ColumnDef, groups: readonly string[], startsGroup: boolean) => {
    const start = left;
    const position = columnsBefore + columns.length;
    const names = [def.headerName, ...groups];
    for (const child of def.children ?? []) addHeader(child, names, child === def.children?.[0]);
    if (!def.children) {
      const width = widthOf(def);
      const className = classNames(
        def.align === "right" && "align-right",
        `is-${def.kind}`,
        startsGroup && "starts-group",
      );
      columns.push({ def, left, width, className, isRowHeader: def.kind === "member" });
      left += width;
    }
    const label = names.filter(Boolean).join(", ");
    const level = groups.length;
    const width = left - start;
    headers.push({ def, label, position, level, left: start, width, startsGroup });
  };
  for (const def of defs) addHeader(def, [], Boolean(def.children));
  return { headers, columns, columnsBefore, width: left };
}

function findColumn(defs: readonly ColumnDef[], id: string): ColumnDef | undefined {
  return defs.find(({ colId }) => colId === id);
}

function findGroup(defs: readonly ColumnDef[], id: string): ColumnDef | undefined {
  for (const def of defs) {
    const { children = [] } = def;
    const found = findColumn(children, id) ? def : findGroup(children, id);
    if (found) return found;
  }
  return undefined;
}

/**
 * Returns the columns of `defs` in their order, but with the content that the server sends now. Columns that
 * it no longer sends stay as they are.
 */
function updateDefs(
  defs: readonly ColumnDef[],
  serverDefs: readonly ColumnDef[],
): readonly ColumnDef[] {
  return defs.map((def) => {
    const now = findColumn(serverDefs, def.colId) ?? def;
    const { children } = now;
    return children ? { ...now, children: updateDefs(def.children ?? children, children) } : now;
  });
}

function moveDef(
  defs: readonly ColumnDef[],
  id: string,
  neighbourId: string,
  isBehind: boolean,
): readonly ColumnDef[] {
  const moved = findColumn(defs, id);
  if (!moved) {
    return defs.map((def) =>
      def.children ? { ...def, children: moveDef(def.children, id, neighbourId, isBehind) } : def,
    );
  }
  const others = defs.filter((def) => def !== moved);
  const index = others.findIndex(({ colId }) => colId === neighbourId);
  return others.toSpliced(index + (isBehind ? 1 : 0), 0, moved);
}
