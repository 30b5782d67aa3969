import { observeFields } from "../../../shared/core/observeFields.ts";
import type { PaneColumn } from "../../../shared/grid-cells/CellTable.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import { type ColumnDef, columnWidthOf, listColumns } from "./ColumnDef.ts";

export interface GridColumn extends PaneColumn {
  readonly def: ColumnDef;
}

export interface PlacedHeader {
  readonly def: ColumnDef;
  /** Its name with those of the groups that it stands in. */
  readonly label: string;
  /** How many columns of the grid stand before it. */
  readonly position: number;
  /** From the top; a header without others below it reaches down to the cells. */
  readonly level: number;
  readonly left: number;
  readonly width: number;
  readonly startsGroup: boolean;
}

/** Columns that stand side by side and scroll together. */
export interface ColumnBand {
  readonly headers: readonly PlacedHeader[];
  readonly columns: readonly GridColumn[];
  readonly columnsBefore: number;
  readonly width: number;
}

/** Those that stay at one of the edges, and those between. */
export const SIDES = ["left", "middle", "right"] as const;
export type Side = (typeof SIDES)[number];

/** Where a header was dropped, as the server wants to know it. */
export interface ColumnMove {
  readonly moved: ColumnDef;
  /** The column that stood where the moved one stands now. */
  readonly neighbour: ColumnDef;
}

const NARROWEST = 20;
/** So much stays between the columns at the edges, for those that scroll. */
const LEAST_ROOM = 100;

/** Which columns stand where. Users resize and move them; those of a group stay together. */
export class GridColumns {
  readonly #listDefs: () => readonly ColumnDef[];
  readonly #hasFigures: (colId: string) => boolean;
  /** In the order of their user, until the server describes them anew. */
  moved: { readonly from: readonly ColumnDef[]; readonly defs: readonly ColumnDef[] } | undefined;
  /** They stay where they are, with what is told of them. Others wait. */
  held: readonly ColumnDef[] | undefined = undefined;
  /** As the user has set them and the server has not kept them yet; 0 for none any more. */
  userWidths: ReadonlyMap<string, number | undefined> = new Map();
  /** How wide the grid is. */
  room = Number.POSITIVE_INFINITY;
  /** How much larger than usual the browser writes, for users who have it show no small text. */
  textScale = 1;
  /** The column whose edge is being dragged. */
  resized:
    | { readonly colId: string; readonly width: number; readonly isNarrow: boolean }
    | undefined;

  /** `listDefs` gives them as the server has them. Some show only if there are figures in them. */
  constructor(listDefs: () => readonly ColumnDef[], hasFigures: (colId: string) => boolean) {
    this.#listDefs = listDefs;
    this.#hasFigures = hasFigures;
    observeFields(this, { isShown: false, widthOf: false });
  }

  get defs(): readonly ColumnDef[] {
    const known = this.#listDefs();
    if (this.held) return renewDefs(this.held, known);
    return this.moved?.from === known ? this.moved.defs : known;
  }

  get bands(): Readonly<Record<Side, ColumnBand>> {
    const shown = this.#choose(this.defs);
    const place = (side: Side, columnsBefore: number, most = Number.POSITIVE_INFINITY) =>
      placeBand(
        standingAt(side, shown, (def) => this.#sideOf(def)),
        columnsBefore,
        (def) => Math.min(this.widthOf(def), most),
      );
    const left = place("left", 0, this.mostAtLeft);
    const middle = place("middle", left.columns.length);
    const right = place("right", left.columns.length + middle.columns.length);
    return { left, middle, right };
  }

  /** Sums stay at the right edge only where that leaves other figures in view. */
  get isNarrow(): boolean {
    // A header that changed its side while it is dragged would lose the pointer.
    return (
      this.resized?.isNarrow ??
      !this.#leavesRoom([...this.#listAt("left"), ...this.#listAt("right")])
    );
  }

  /** How wide a column at the left edge can be there, as it never scrolls away. */
  get mostAtLeft(): number {
    const columns = this.#listAt("left");
    if (this.#leavesRoom(columns)) return Number.POSITIVE_INFINITY;
    return Math.max(NARROWEST, Math.floor((this.room - LEAST_ROOM) / columns.length));
  }

  #listAt(edge: "left" | "right"): readonly ColumnDef[] {
    const sideOf = ({ pinned }: ColumnDef): Side => pinned ?? "middle";
    return listColumns(standingAt(edge, this.#choose(this.defs), sideOf));
  }

  #leavesRoom(columns: readonly ColumnDef[]): boolean {
    const width = columns.reduce((sum, def) => sum + this.widthOf(def), 0);
    return width + LEAST_ROOM <= this.room;
  }

  setRoom(width: number, textScale = 1): void {
    this.room = width;
    this.textScale = textScale;
  }

  #sideOf({ pinned }: ColumnDef): Side {
    return pinned === undefined || (pinned === "right" && this.isNarrow) ? "middle" : pinned;
  }

  /** From the left edge to the right. */
  get shown(): readonly GridColumn[] {
    return SIDES.flatMap((side) => this.bands[side].columns);
  }

  /** The rows of headers. */
  get depth(): number {
    const { left, middle, right } = this.bands;
    const headers = [...left.headers, ...middle.headers, ...right.headers];
    return Math.max(0, ...headers.map(({ level }) => level)) + 1;
  }

  widthOf(def: ColumnDef): number {
    const { header, width } = def;
    const own = this.#userWidthOf(def);
    if (own) return own;
    const usual = header.userWidth ? columnWidthOf({ ...header, userWidth: 0 }) : width;
    return Math.ceil(usual * this.textScale);
  }

  hasUserWidth(def: ColumnDef): boolean {
    return this.#userWidthOf(def) > 0;
  }

  isShown({ colId, hidden }: ColumnDef): boolean {
    return !hidden || this.#hasFigures(colId);
  }

  /** Follows an edge until it is let go. */
  resize(colId: string, width: number): void {
    const { isNarrow } = this;
    this.resized = { colId, width: Math.max(NARROWEST, Math.round(width)), isNarrow };
  }

  endResize(): void {
    if (this.resized) this.#keepWidth(this.resized.colId, this.resized.width);
    this.resized = undefined;
  }

  undoResize(): void {
    this.resized = undefined;
  }

  /** Back to what the server finds right. */
  resetWidth({ colId }: ColumnDef): void {
    this.#keepWidth(colId, 0);
  }

  /** What the server says of the column holds again, unless the user has changed it since. */
  settleWidth(colId: string, width: number): void {
    if (this.userWidths.get(colId) === width) this.#keepWidth(colId, undefined);
  }

  #keepWidth(colId: string, width: number | undefined): void {
    this.userWidths = new Map(this.userWidths).set(colId, width);
  }

  /** The group right above it. Nothing for a column that stands alone. */
  groupOf(colId: string): ColumnDef | undefined {
    return findGroup(this.defs, colId);
  }

  /** Where a header may go: before one of its own group, or behind them all. */
  listPlaces(def: ColumnDef): readonly PlacedHeader[] {
    const siblings = this.groupOf(def.colId)?.children ?? this.defs;
    const { headers } = this.bands[this.#sideOf(def)];
    const isBeside = (other: ColumnDef) => !other.isLocked && other.pinned === def.pinned;
    return headers.filter(({ def }) => isBeside(def) && findColumn(siblings, def.colId));
  }

  /** Tells nothing if the header stays where it is. */
  move(moved: ColumnDef, before: ColumnDef | undefined): ColumnMove | undefined {
    const siblings = this.listPlaces(moved).map(({ def }) => def);
    // An answer may have described them anew during the drag.
    const find = (def: ColumnDef) => siblings.findIndex(({ colId }) => colId === def.colId);
    const from = find(moved);
    const end = before ? find(before) : siblings.length;
    const isBehind = end > from;
    const passed = siblings[isBehind ? end - 1 : end];
    if (from < 0 || !passed || passed.colId === moved.colId) return undefined;
    const defs = moveDef(this.defs, moved.colId, passed.colId, isBehind);
    this.moved = { from: this.#listDefs(), defs };
    const neighbour = listColumns([passed]).at(isBehind ? -1 : 0) ?? passed;
    return { moved, neighbour };
  }

  /** What the server says of their order holds again. */
  settleMove(): void {
    this.moved = undefined;
  }

  #userWidthOf({ colId, header }: ColumnDef): number {
    if (this.resized?.colId === colId) return this.resized.width;
    return this.userWidths.get(colId) ?? header.userWidth ?? 0;
  }

  #choose(defs: readonly ColumnDef[]): readonly ColumnDef[] {
    return defs.flatMap((def) => {
      if (!def.children) return this.isShown(def) ? [def] : [];
      const children = this.#choose(def.children);
      return children.length > 0 ? [{ ...def, children }] : [];
    });
  }
}

/** A group whose columns stand at several sides has a header at each, above those that are there. */
function standingAt(
  side: Side,
  defs: readonly ColumnDef[],
  sideOf: (def: ColumnDef) => Side,
): readonly ColumnDef[] {
  return defs.flatMap((def) => {
    if (!def.children || def.pinned) return sideOf(def) === side ? [def] : [];
    const children = standingAt(side, def.children, sideOf);
    const pinned = side === "middle" ? undefined : side;
    return children.length > 0 ? [{ ...def, pinned, children }] : [];
  });
}

function placeBand(
  defs: readonly ColumnDef[],
  columnsBefore: number,
  widthOf: (def: ColumnDef) => number,
): ColumnBand {
  const headers: PlacedHeader[] = [];
  const columns: GridColumn[] = [];
  let left = 0;
  const place = (def: ColumnDef, groups: readonly string[], startsGroup: boolean) => {
    const start = left;
    const position = columnsBefore + columns.length;
    const names = [def.headerName, ...groups];
    for (const child of def.children ?? []) place(child, names, child === def.children?.[0]);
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
  for (const def of defs) place(def, [], Boolean(def.children));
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

/** What is told no more stays as it was. */
function renewDefs(defs: readonly ColumnDef[], told: readonly ColumnDef[]): readonly ColumnDef[] {
  return defs.map((def) => {
    const now = findColumn(told, def.colId) ?? def;
    const { children } = now;
    return children ? { ...now, children: renewDefs(def.children ?? children, children) } : now;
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
  const place = others.findIndex(({ colId }) => colId === neighbourId);
  return others.toSpliced(place + (isBehind ? 1 : 0), 0, moved);
}
