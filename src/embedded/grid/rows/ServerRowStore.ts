import { makeAutoObservable, observableRef } from "mobx";
import type { GridRecord } from "../state/swapGrid.ts";
import { GridLine } from "./GridLine.ts";

/** Some rows of the first level, and how many there are in all. */
export interface RowBlock {
  readonly first: number;
  readonly rows: readonly GridRecord[];
  readonly count: number;
}

type LoadBlock = (first: number) => Promise<RowBlock | undefined>;

/** Only what is still looked at after this is asked for. */
const LOAD_DELAY_MS = 100;

/**
 * The rows of a grid as one list: those of the first level, which may come in blocks as they are
 * looked at, and below each open one its own.
 */
export class ServerRowStore {
  readonly #loadBlock: LoadBlock;
  readonly #onLoaded: (lines: readonly GridLine[]) => void;
  #top: readonly GridLine[] = [];
  #blockSize = Number.POSITIVE_INFINITY;
  #seen = { first: 0, end: 0 };
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** The blocks that nobody has answered, by their first row. They wait until the user tries again. */
  #failed: ReadonlySet<number> = new Set();
  #isLoading = false;
  #isPaused = false;
  /** Another list after each change. */
  lines: readonly GridLine[] = [];
  /** Some of the rows in view have not come, and won't by themselves. */
  hasFailed = false;

  /** `onLoaded` hears of new rows before they are shown. */
  constructor(loadBlock: LoadBlock, onLoaded: (lines: readonly GridLine[]) => void) {
    this.#loadBlock = loadBlock;
    this.#onLoaded = onLoaded;
    makeAutoObservable(this, { lines: observableRef }, { autoBind: true });
  }

  /** Begins anew with these rows. Others are asked for as soon as they are looked at. */
  start({ first, rows, count }: RowBlock, blockSize = Number.POSITIVE_INFINITY): void {
    this.#blockSize = blockSize;
    this.#failed = new Set();
    this.#top = Array.from(
      { length: count },
      (_, index) => new GridLine(index, rows[index - first]),
    );
    this.#onLoaded(this.#top.slice(first, first + rows.length));
    this.update();
  }

  /** Tells which lines can be seen now. */
  see(first: number, end: number): void {
    this.#seen = { first, end };
    this.#noticeFailure();
    if (this.#blockSize === Number.POSITIVE_INFINITY) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.#fill, LOAD_DELAY_MS);
  }

  /** Asks again for what has not come. */
  retry(): void {
    this.#failed = new Set();
    this.#noticeFailure();
    void this.#fill();
  }

  /** Rows of another order are on their way. None are asked for to stand beside those of this one. */
  pause(): void {
    this.#isPaused = true;
  }

  resume(): void {
    this.#isPaused = false;
    this.see(this.#seen.first, this.#seen.end);
  }

  end(): void {
    clearTimeout(this.#timer);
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
    this.#noticeFailure();
  }

  readonly #fill = async (): Promise<void> => {
    const first = this.#findMissing();
    if (first === undefined || this.#isLoading || this.#isPaused) return;
    this.#isLoading = true;
    const top = this.#top;
    const block = await this.#loadBlock(first);
    this.#isLoading = false;
    // Meanwhile the grid may have begun anew.
    if (top === this.#top) this.#take(first, block);
    // The user may have moved on, and the rest has waited long enough.
    void this.#fill();
  };

  #take(asked: number, block: RowBlock | undefined): void {
    const { first, rows, count } = block ?? { first: 0, rows: [], count: this.#top.length };
    if (count !== this.#top.length) {
      this.#top = Array.from(
        { length: count },
        (_, index) => this.#top[index] ?? new GridLine(index),
      );
    }
    for (const [offset, row] of rows.entries()) {
      const line = this.#top[first + offset];
      if (line) line.row = row;
    }
    this.#onLoaded(this.#top.slice(first, first + rows.length));
    // What an answer leaves out would be asked for without end.
    const isComplete = this.#top.slice(asked, asked + this.#blockSize).every(({ row }) => row);
    if (!isComplete) this.#failed = new Set([...this.#failed, asked]);
    this.update();
  }

  /** The first row of a block that is looked at and has not come. */
  #findMissing(): number | undefined {
    const { first, end } = this.#seen;
    for (const { row, index } of this.lines.slice(first, end)) {
      const start = this.#startOf(index);
      if (!row && !this.#failed.has(start)) return start;
    }
    return undefined;
  }

  #noticeFailure(): void {
    const { first, end } = this.#seen;
    this.hasFailed =
      this.#failed.size > 0 &&
      this.lines
        .slice(first, end)
        .some(({ row, index }) => !row && this.#failed.has(this.#startOf(index)));
  }

  #startOf(index: number): number {
    return Math.floor(index / this.#blockSize) * this.#blockSize;
  }
}
