import { isObject, parseJson, toList } from "../../../shared/core/json.ts";
import type { GridRecord } from "../state/swapGrid.ts";
import type { Wishes } from "../state/Wishes.ts";
import { keyOf } from "./changeRows.ts";

interface PathStep {
  readonly hostCode?: string;
  readonly description?: string;
}

/** One line of the grid: a row, or the place of one that has not come yet. */
export class GridLine {
  /** Its place among those with the same parent. */
  readonly index: number;
  readonly parent: GridLine | undefined;
  /** Nobody knows whether its row still holds. */
  isOutdated = false;
  readonly #wishes: Wishes | undefined;
  #row: GridRecord | undefined;
  #key = "";
  #children: readonly GridLine[] | undefined;

  constructor(index: number, row?: GridRecord, parent?: GridLine, wishes?: Wishes) {
    this.index = index;
    this.parent = parent;
    this.#wishes = wishes;
    this.row = row;
  }

  /** As the server has it. */
  get row(): GridRecord | undefined {
    return this.#row;
  }

  /** Reads what each change asks of all lines: rows have so many fields that to look one up takes long. */
  set row(row: GridRecord | undefined) {
    if (row === this.#row) return;
    this.#row = row;
    this.#key = keyOf(row ?? {});
    if (row?.children) this.#children = this.#makeLines(row.children, this.#children);
    // A field without a value takes them away; a row without the field says nothing of them.
    else if (!row?.expanded || "children" in row) this.#children = undefined;
  }

  /** Takes over what is told of its member, if anything is. Those below it stay where they are. */
  hold(row: GridRecord | undefined): void {
    if (row) this.row = this.#holdBelow(row);
  }

  #holdBelow(row: GridRecord): GridRecord {
    if (!row.children || !this.#children) return row;
    const told = new Map(row.children.map((each) => [keyOf(each), each]));
    const children = this.#children.map((line) => {
      const own = told.get(line.key);
      return own ? line.#holdBelow(own) : (line.row ?? {});
    });
    return { ...row, children };
  }

  get key(): string {
    return this.#key;
  }

  /**
   * Undefined until the rows below it have come. Servers leave them out when they tell the row anew: then
   * those of before stay until they come again.
   */
  get children(): readonly GridLine[] | undefined {
    return this.#children;
  }

  /** What it shows was told before the last answer, and is asked for again. */
  get isOld(): boolean {
    const { parent } = this;
    return this.isOutdated || (parent !== undefined && (parent.isOld || !parent.row?.children));
  }

  /** Keeps what stood below the line of the same member before this answer. */
  keepBelow({ children }: GridLine): void {
    if (!children || this.#children || !this.#row?.expanded) return;
    const rows = children.map(({ row = {} }) => row);
    this.#children = this.#makeLines(rows, children);
  }

  get level(): number {
    return this.parent ? this.parent.level + 1 : 1;
  }

  /** It can be opened. */
  get isGroup(): boolean {
    return this.row !== undefined && !this.row.leaf;
  }

  /** Not before the rows below it have come. */
  get isOpen(): boolean {
    return this.#children !== undefined && this.isMeantOpen;
  }

  /** The rows below it may be on their way, or have been refused. */
  get isMeantOpen(): boolean {
    return this.#wishes?.findMark(this.key, "expanded") ?? this.row?.expanded === true;
  }

  /** Undefined where there is nothing to check. */
  get isChecked(): boolean | undefined {
    const { checked } = this.row ?? {};
    return checked === undefined
      ? undefined
      : (this.#wishes?.findMark(this.key, "checked") ?? checked);
  }

  /** The one of the first level that it stands below, or itself. */
  get top(): GridLine {
    return this.parent?.top ?? this;
  }

  /** The members from the first level down to its own. */
  get pathList(): readonly PathStep[] {
    return toList<PathStep>(parseJson(this.row?.path ?? "")).filter(isObject);
  }

  /** Who has selected one of them, or is about to click it, finds it again. */
  #makeLines(rows: readonly GridRecord[], before: readonly GridLine[] = []): readonly GridLine[] {
    const known = new Map(before.map((line) => [line.key, line]));
    return rows.map((row, index) => {
      const old = known.get(keyOf(row));
      if (old?.parent === this && old.index === index) {
        old.row = row;
        return old;
      }
      const line = new GridLine(index, row, this, this.#wishes);
      if (old) line.keepBelow(old);
      return line;
    });
  }
}
