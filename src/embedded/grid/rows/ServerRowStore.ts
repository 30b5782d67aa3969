import { dayOfFigures } from "../../../shared/core/days.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { GridRecord } from "../state/swapGrid.ts";
import type { Wishes } from "../state/Wishes.ts";
import { changeRows, keyOf } from "./changeRows.ts";
import { GridLine } from "./GridLine.ts";

/** Some rows of the first level, and how many there are in all. */
export interface RowBlock {
  readonly first: number;
  readonly rows: readonly GridRecord[];
  readonly count: number;
}

/** Only what is still looked at after this is asked for. */
const LOAD_DELAY_MS = 100;

/**
 * The rows of a grid as one list: those of the first level, which may come in blocks as they are
 * looked at, and below each open one its own.
 */
export class ServerRowStore {
  readonly #wishes: Wishes;
  readonly #onLoaded: (lines: readonly GridLine[]) => void;
  #top: readonly GridLine[] = [];
  #blockSize = Number.POSITIVE_INFINITY;
  /** On which it began, or was known to be old. */
  #day = dayOfFigures();
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Members are where they were, though the server may have put them elsewhere, or left them out. */
  isHolding = false;
  /** Some of them have changed places with others, and so have those that are still to come. */
  #isReordered = false;
  /** The blocks that nobody has answered, by their first row. They wait until the user tries again. */
  failed: ReadonlySet<number> = new Set();
  /** Another list after each change. */
  lines: readonly GridLine[] = [];
  /** The lines in view. */
  seen = { first: 0, end: 0 };

  /** `onLoaded` hears of new rows. */
  constructor(wishes: Wishes, onLoaded: (lines: readonly GridLine[]) => void) {
    this.#wishes = wishes;
    this.#onLoaded = onLoaded;
    observeFields(this);
  }

  /**
   * Begins anew with these rows. Others are asked for as soon as they are looked at. Until then they stay
   * as they were, if they are known to stand in the same order.
   */
  start(
    { first, rows, count }: RowBlock,
    { blockSize = Number.POSITIVE_INFINITY, isInOrder = false } = {},
  ): void {
    this.#day = dayOfFigures();
    this.isHolding = false;
    this.#isReordered = false;
    const before = this.#top;
    const isSame = isInOrder && count === before.length;
    const open = new Map(before.flatMap((line) => (line.children ? [[line.key, line]] : [])));
    this.#blockSize = blockSize;
    this.failed = new Set();
    this.#top = Array.from({ length: count }, (_, index) => {
      const row = rows[index - first];
      const old = row ? undefined : before[index];
      if (old && isSame) {
        old.isOutdated = true;
        return old;
      }
      const line = this.#makeLine(index, row);
      const known = open.get(line.key);
      if (known) line.keepBelow(known);
      return line;
    });
    this.update();
    this.#onLoaded(this.#top.slice(first, first + rows.length));
  }

  /** Gives members their new rows where they are. Others come only once something else is shown. */
  hold({ first, rows }: Pick<RowBlock, "first" | "rows">): void {
    this.isHolding = true;
    const told = new Map(rows.map((row) => [keyOf(row), row]));
    const known = new Set(this.#top.map(({ key }) => key));
    this.#isReordered ||= rows.some(
      (row, index) => this.#top[first + index]?.row && !known.has(keyOf(row)),
    );
    for (const line of this.#top) line.hold(told.get(line.key));
    for (const line of this.#top.slice(first, first + rows.length)) line.isOutdated = false;
    this.update();
    this.#onLoaded(this.#top.filter(({ key }) => told.has(key)));
  }

  /** Some of the rows in view have not come, and won't by themselves. */
  get hasFailed(): boolean {
    const { failed, lines, seen } = this;
    const isFailed = ({ row, index }: GridLine) => !row && failed.has(this.#startOf(index));
    return failed.size > 0 && lines.slice(seen.first, seen.end).some(isFailed);
  }

  /** What comes now was worked out for other dates than what is there. */
  get isOfAnotherDay(): boolean {
    return this.#day !== dayOfFigures();
  }

  /** Tells which lines can be seen now. */
  see(first: number, end: number): void {
    this.seen = { first, end };
    if (this.#blockSize === Number.POSITIVE_INFINITY) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.#wishes.ask, LOAD_DELAY_MS);
  }

  /** Asks again for what has not come. */
  retry(): void {
    this.failed = new Set();
    void this.#wishes.ask();
  }

  /** Where rows come in blocks, all are asked for again as they are looked at. */
  outdate(): void {
    this.#day = dayOfFigures();
    if (this.#blockSize === Number.POSITIVE_INFINITY) return;
    for (const line of this.#top) line.isOutdated = true;
    this.update();
  }

  end(): void {
    clearTimeout(this.#timer);
  }

  /** The server has settled what becomes of some rows. */
  change(keys: ReadonlySet<string>, fields: JsonObject): void {
    for (const line of this.#top) {
      const { row, key, children } = line;
      if (!row || !(children || keys.has(key))) continue;
      const [changed] = changeRows([row], keys, fields);
      if (this.isHolding) line.hold(changed);
      else line.row = changed;
    }
    this.update();
  }

  /** Takes over what was done to single lines. */
  update(): void {
    const lines: GridLine[] = [];
    const add = (line: GridLine) => {
      lines.push(line);
      if (line.isOpen) line.children?.forEach(add);
    };
    this.#top.forEach(add);
    this.lines = lines;
  }

  /**
   * Adds the answer to what was asked for, or keeps in mind that none has come. With `holds`, members stay
   * where they are. Who comes next in a list can't be told any more once others have come in between: then
   * these rows wait until its user tries again, with all in their new order.
   */
  take(asked: number, block: RowBlock | undefined, holds = false): void {
    const { first, rows, count } = block ?? { first: 0, rows: [], count: this.#top.length };
    const end = asked + this.#blockSize;
    if (holds) this.hold({ first, rows });
    const before = this.#top;
    const length = holds ? before.length : count;
    this.#top = Array.from({ length }, (_, index) => {
      const line = before[index] ?? this.#makeLine(index);
      const row = rows[index - first];
      if (row && !(holds && (line.row || this.#isReordered))) return this.#renew(line, row);
      return isMissing(line) && index >= asked && index < end ? this.#makeLine(index) : line;
    });
    // What an answer leaves out would be asked for without end.
    const isComplete = this.#top.slice(asked, end).every(({ row }) => row);
    if (!isComplete) this.failed = new Set([...this.failed, asked]);
    this.update();
    this.#onLoaded(this.#top.slice(first, first + rows.length));
  }

  /**
   * The first row of a block that is to be asked for. Whoever goes on down by keys finds as many rows
   * again below those in view, and what has never come is not held up by what is only old.
   */
  findMissing(isUrgent = false): number | undefined {
    const { first, end } = this.seen;
    const near = this.lines.slice(first, end + end - first).map(({ top }) => top);
    const missing = near.filter(
      (line) => isMissing(line) && !this.failed.has(this.#startOf(line.index)),
    );
    const next = missing.find(({ row }) => !row) ?? (isUrgent ? undefined : missing[0]);
    return next && this.#startOf(next.index);
  }

  /** Whoever is about to do something to a member never finds another one in its line. */
  #renew(line: GridLine, row: GridRecord): GridLine {
    if (line.row && line.key !== keyOf(row)) return this.#makeLine(line.index, row);
    line.row = row;
    line.isOutdated = false;
    return line;
  }

  #makeLine(index: number, row?: GridRecord): GridLine {
    return new GridLine(index, row, undefined, this.#wishes);
  }

  #startOf(index: number): number {
    return Math.floor(index / this.#blockSize) * this.#blockSize;
  }
}

function isMissing({ row, isOutdated }: GridLine): boolean {
  return !row || isOutdated;
}
