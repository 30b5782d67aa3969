/** The position of a cell. Counts from 0, without headers. */
export interface Place {
  readonly row: number;
  readonly column: number;
}

/** The size of the grid, and its cells for figures. */
interface Sheet {
  readonly members: number;
  /** The number of rows below the members. They don't accept figures. */
  readonly totals: number;
  readonly columns: number;
  /** The position of the column for figures. */
  readonly own: number;
  findMember(row: number): string | undefined;
}

interface Figure {
  readonly member: string;
  readonly text: string;
  readonly caret: number;
  /** Whether the figure began with a digit, and the caret has never left its end. */
  readonly isNew: boolean;
}

const ARROWS: Readonly<Record<string, readonly [down: number, right: number]>> = {
  ArrowDown: [1, 0],
  ArrowUp: [-1, 0],
  ArrowRight: [0, 1],
  ArrowLeft: [0, -1],
};

/** Predicts where each figure must be saved, like a user who knows the keys and never looks at the screen. */
export class FigurePredictor {
  readonly #sheet: Sheet;
  readonly #isTaken: (value: number) => boolean;
  /**
   * The position of the marked header or cell, or the one after the last cell. Undefined if the focus has
   * left the grid.
   */
  position: Place | undefined;
  /** Whether the user is entering figures, one after the other. */
  isUnderWay = false;
  #figure: Figure | undefined;
  /** Whether the text that the user is typing belongs to no cell. */
  #isWithoutCell = false;
  /** For each member, the last figure that was neither cancelled nor refused. */
  readonly expected: Record<string, number> = {};

  constructor(sheet: Sheet, isTaken: (value: number) => boolean) {
    this.#sheet = sheet;
    this.#isTaken = isTaken;
  }

  /** The member that the next figure belongs to. */
  get member(): string | undefined {
    const isOwn = this.position?.column === this.#sheet.own;
    return isOwn && this.position ? this.#sheet.findMember(this.position.row) : undefined;
  }

  beginsFigure(key: string): boolean {
    return /^\d$/.test(key) && !this.#figure && !this.#isWithoutCell;
  }

  click(place: Place): void {
    this.#end();
    this.#giveUp();
    this.position = place;
  }

  press(key: string, isHeld = false): void {
    // While these keys are held, the grid ignores their repeated presses.
    const isOnce = key === "Enter" || key === "Escape";
    if (!this.position || (isOnce && isHeld)) return;
    if (/^[\d.]$/.test(key)) this.#write(key);
    else if (key === "Escape" && this.#figure) this.#figure = undefined;
    else if (key === "Escape") this.#giveUp();
    else if (key === "Enter") this.#enter();
    else if (!this.#moveCaret(key)) {
      this.#end();
      this.#figure = undefined;
      this.#lead(key, this.position, isHeld);
    }
  }

  #write(character: string): void {
    const { member } = this;
    this.isUnderWay = true;
    if (this.#figure) {
      const { text, caret } = this.#figure;
      const written = text.slice(0, caret) + character + text.slice(caret);
      this.#figure = { ...this.#figure, text: written, caret: caret + 1 };
    } else if (member && !this.#isWithoutCell && character !== ".") {
      this.#figure = { member, text: character, caret: 1, isNew: true };
    } else this.#isWithoutCell = true;
  }

  #giveUp(): void {
    this.#figure = undefined;
    this.#isWithoutCell = false;
    this.isUnderWay = false;
  }

  /**
   * Ends a figure, or opens the one in the cell. All of its text is then selected, so the next digit replaces
   * it.
   */
  #enter(): void {
    const { member } = this;
    if (this.#figure) this.#end();
    else if (this.#isWithoutCell) this.#isWithoutCell = false;
    else if (member) this.#figure = { member, text: "", caret: 0, isNew: false };
  }

  get #isCell(): boolean {
    const { members, totals, columns } = this.#sheet;
    const { row, column } = this.position ?? { row: -1, column: -1 };
    return row < members + totals && column < columns;
  }

  #moveCaret(key: string): boolean {
    const side = { ArrowLeft: -1, ArrowRight: 1 }[key];
    if (!this.#figure || !side) return false;
    const { text, caret, isNew } = this.#figure;
    if (side > 0 && isNew) return false;
    const moved = Math.max(0, Math.min(caret + side, text.length));
    this.#figure = { ...this.#figure, caret: moved, isNew: false };
    return true;
  }

  /** An invalid text stays in the field, and the next figure replaces it. */
  #end(): void {
    const figure = this.#figure;
    const value = Number(figure?.text);
    this.#figure = figure && Number.isNaN(value) ? { ...figure, text: "", caret: 0 } : undefined;
    if (figure?.text && !this.#figure && this.#isTaken(value)) this.expected[figure.member] = value;
  }

  #lead(key: string, from: Place, isHeld: boolean): void {
    const wasVain = this.#isWithoutCell;
    this.#isWithoutCell = false;
    const [down, right] = ARROWS[key] ?? [];
    if (down !== undefined && right !== undefined) {
      // A held arrow stops at the last cell.
      const canLeave = this.isUnderWay && (!isHeld || !this.#isCell);
      this.position = this.#clamp({ row: from.row + down, column: from.column + right }, canLeave);
      return;
    }
    const next = this.#findNext(from, key === "Tab" ? 1 : -1);
    const isSame = next.row === from.row && next.column === from.column;
    this.position = this.isUnderWay && (!isSame || wasVain) ? next : undefined;
  }

  #clamp({ row, column }: Place, canLeave: boolean): Place {
    const { members, totals, columns } = this.#sheet;
    const room = canLeave ? 1 : 0;
    return {
      row: Math.max(-1, Math.min(row, members + totals - 1 + room)),
      column: Math.max(0, Math.min(column, columns - 1 + room)),
    };
  }

  /**
   * Returns the next cell for figures, row by row. If there is none, returns the position of a header, or the
   * one after the last row.
   */
  #findNext({ row, column }: Place, side: 1 | -1): Place {
    const { members, totals, own } = this.#sheet;
    const isInRow = (own - column) * side > 0;
    const next = isInRow ? row : row + side;
    const found = side > 0 ? Math.max(next, 0) : Math.min(next, members - 1);
    if (found >= 0 && found < members) return { row: found, column: own };
    return { row: side > 0 ? members + totals : -1, column };
  }
}
