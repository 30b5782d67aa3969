import { isObject, parseJson, toList } from "../../../shared/core/json.ts";
import type { PendingChanges } from "../state/PendingChanges.ts";
import type { ServerRow } from "../state/serverGrid.ts";
import { rowKeyOf } from "./changeRows.ts";

interface PathStep {
  readonly hostCode?: string;
  readonly description?: string;
}

/** One line of the grid. It is empty until its row has loaded. */
export class GridLine {
  /** The position among the lines with the same parent, from 0. */
  readonly index: number;
  readonly parent: GridLine | undefined;
  /** The row may have changed at the server, so it is loaded again when it is visible. */
  isOutdated = false;
  readonly #pendingChanges: PendingChanges | undefined;
  #row: ServerRow | undefined;
  #key = "";
  #children: readonly GridLine[] | undefined;

  constructor(index: number, row?: ServerRow, parent?: GridLine, pendingChanges?: PendingChanges) {
    this.index = index;
    this.parent = parent;
    this.#pendingChanges = pendingChanges;
    this.row = row;
  }

  /** The row as the server has sent it. Changes that the server has not answered yet are not included. */
  get row(): ServerRow | undefined {
    return this.#row;
  }

  /**
   * Also stores the key and the children in fields. They are needed often, and reading them from the row
   * would be slow, because rows have so many fields.
   */
  set row(row: ServerRow | undefined) {
    if (row === this.#row) return;
    this.#row = row;
    this.#key = rowKeyOf(row ?? {});
    if (row?.children) this.#children = this.#makeChildren(row.children, this.#children);
    // The rows below are gone. But an expanded row keeps them if the answer has only left out the field
    // `children`.
    else if (!row?.expanded || "children" in row) this.#children = undefined;
  }

  /** Updates this row and the rows below it, but leaves these in their order. */
  updateKeepingChildOrder(row: ServerRow | undefined): void {
    if (row) this.row = this.#keepChildOrder(row);
  }

  #keepChildOrder(row: ServerRow): ServerRow {
    if (!row.children || !this.#children) return row;
    const newRows = new Map(row.children.map((each) => [rowKeyOf(each), each]));
    const children = this.#children.map((line) => {
      const newRow = newRows.get(line.key);
      return newRow ? line.#keepChildOrder(newRow) : (line.row ?? {});
    });
    return { ...row, children };
  }

  get key(): string {
    return this.#key;
  }

  /**
   * The lines below this one. Undefined until they have loaded. If an answer leaves them out, the known ones
   * stay until they are loaded again.
   */
  get children(): readonly GridLine[] | undefined {
    return this.#children;
  }

  /** Whether the figures may be outdated. The row is then being loaded again. */
  get hasOutdatedFigures(): boolean {
    const { parent } = this;
    return (
      this.isOutdated ||
      (parent !== undefined && (parent.hasOutdatedFigures || !parent.row?.children))
    );
  }

  /**
   * If the answer has left out the rows below this expanded one, copies them from an earlier line of the same
   * member.
   */
  copyMissingChildrenFrom({ children }: GridLine): void {
    if (!children || this.#children || !this.#row?.expanded) return;
    const rows = children.map(({ row = {} }) => row);
    this.#children = this.#makeChildren(rows, children);
  }

  get level(): number {
    return this.parent ? this.parent.level + 1 : 1;
  }

  get hasChildRows(): boolean {
    return this.row !== undefined && !this.row.leaf;
  }

  /** Whether the rows below are visible. False while they are loading. */
  get isExpanded(): boolean {
    return this.#children !== undefined && this.shouldBeExpanded;
  }

  /**
   * Whether the row is expanded for the user, even if the rows below are still loading or have failed to
   * load.
   */
  get shouldBeExpanded(): boolean {
    return (
      this.#pendingChanges?.findPendingRowState(this.key, "expanded") ?? this.row?.expanded === true
    );
  }

  /** Undefined if the row has no checkbox. */
  get isChecked(): boolean | undefined {
    const { checked } = this.row ?? {};
    return checked === undefined
      ? undefined
      : (this.#pendingChanges?.findPendingRowState(this.key, "checked") ?? checked);
  }

  /** The first-level line that contains this one, or this line itself. */
  get topLevelLine(): GridLine {
    return this.parent?.topLevelLine ?? this;
  }

  /** The members from the first level down to this row. */
  get memberPath(): readonly PathStep[] {
    return toList<PathStep>(parseJson(this.row?.path ?? "")).filter(isObject);
  }

  /**
   * Creates the lines below this one. Reuses the previous line of a member whose position is unchanged,
   * because the user may have selected this line, or may be about to click on it.
   */
  #makeChildren(
    rows: readonly ServerRow[],
    previousLines: readonly GridLine[] = [],
  ): readonly GridLine[] {
    const known = new Map(previousLines.map((line) => [line.key, line]));
    return rows.map((row, index) => {
      const previousLine = known.get(rowKeyOf(row));
      if (previousLine?.parent === this && previousLine.index === index) {
        previousLine.row = row;
        return previousLine;
      }
      const line = new GridLine(index, row, this, this.#pendingChanges);
      if (previousLine) line.copyMissingChildrenFrom(previousLine);
      return line;
    });
  }
}
