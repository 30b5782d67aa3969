/** A cell, counted from the first member and the first column. */
export interface Place {
  readonly row: number;
  readonly column: number;
}

/** What there is to be filled in. */
interface Sheet {
  readonly members: number;
  /** Those below the members, where nothing can be entered. */
  readonly totals: number;
  readonly columns: number;
  /** The column for figures. */
  readonly own: number;
  findMember(row: number): string | undefined;
}

interface Figure {
  readonly member: string;
  readonly text: string;
  readonly caret: number;
  /** Its first digit has begun it, and the caret has not left its end. */
  readonly isNew: boolean;
}

const ARROWS: Readonly<Record<string, readonly [down: number, right: number]>> = {
  ArrowDown: [1, 0],
  ArrowUp: [-1, 0],
  ArrowRight: [0, 1],
  ArrowLeft: [0, -1],
};

/** What somebody has in mind who knows the keys, and looks at the paper and not at the screen. */
export class KnownKeys {
  readonly #sheet: Sheet;
  readonly #isTaken: (value: number) => boolean;
  /** In the headers, in a cell, or behind the last one. None once the keyboard is elsewhere on the page. */
  place: Place | undefined;
  /** Figures are entered, one after the other. */
  isUnderWay = false;
  #figure: Figure | undefined;
  /** What is being typed is for nobody. */
  #isVain = false;
  /** The last figure of each member, unless it was given up or refused. */
  readonly wanted: Record<string, number> = {};

  /** Of each figure, it can be told whether the server takes it. */
  constructor(sheet: Sheet, isTaken: (value: number) => boolean) {
    this.#sheet = sheet;
    this.#isTaken = isTaken;
  }

  /** Whose figure would be written now. */
  get member(): string | undefined {
    const isOwn = this.place?.column === this.#sheet.own;
    return isOwn && this.place ? this.#sheet.findMember(this.place.row) : undefined;
  }

  /** The key is the first one of a figure. */
  isBeginning(key: string): boolean {
    return /^\d$/.test(key) && !this.#figure && !this.#isVain;
  }

  click(place: Place): void {
    this.#end();
    this.#giveUp();
    this.place = place;
  }

  press(key: string, isHeld = false): void {
    // The page presses these once, however long they are held.
    const isOnce = key === "Enter" || key === "Escape";
    if (!this.place || (isOnce && isHeld)) return;
    if (/^[\d.]$/.test(key)) this.#write(key);
    else if (key === "Escape" && this.#figure) this.#figure = undefined;
    else if (key === "Escape") this.#giveUp();
    else if (key === "Enter") this.#enter();
    else if (!this.#moveCaret(key)) {
      this.#end();
      this.#figure = undefined;
      this.#lead(key, this.place, isHeld);
    }
  }

  #write(sign: string): void {
    const { member } = this;
    this.isUnderWay = true;
    if (this.#figure) {
      const { text, caret } = this.#figure;
      const written = text.slice(0, caret) + sign + text.slice(caret);
      this.#figure = { ...this.#figure, text: written, caret: caret + 1 };
    } else if (member && !this.#isVain && sign !== ".") {
      this.#figure = { member, text: sign, caret: 1, isNew: true };
    } else this.#isVain = true;
  }

  #giveUp(): void {
    this.#figure = undefined;
    this.#isVain = false;
    this.isUnderWay = false;
  }

  /** Opens a figure with all of it selected, so that the first digit takes its place. */
  #enter(): void {
    const { member } = this;
    if (this.#figure) this.#end();
    else if (this.#isVain) this.#isVain = false;
    else if (member) this.#figure = { member, text: "", caret: 0, isNew: false };
  }

  get #isCell(): boolean {
    const { members, totals, columns } = this.#sheet;
    const { row, column } = this.place ?? { row: -1, column: -1 };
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

  /** What can't be understood stays open, and the next figure takes its place. */
  #end(): void {
    const figure = this.#figure;
    const value = Number(figure?.text);
    this.#figure = figure && Number.isNaN(value) ? { ...figure, text: "", caret: 0 } : undefined;
    if (figure?.text && !this.#figure && this.#isTaken(value)) this.wanted[figure.member] = value;
  }

  #lead(key: string, from: Place, isHeld: boolean): void {
    const wasVain = this.#isVain;
    this.#isVain = false;
    const [down, right] = ARROWS[key] ?? [];
    if (down !== undefined && right !== undefined) {
      // Whoever holds an arrow down wants the last cell.
      const canLeave = this.isUnderWay && (!isHeld || !this.#isCell);
      this.place = this.#clamp({ row: from.row + down, column: from.column + right }, canLeave);
      return;
    }
    const next = this.#findNext(from, key === "Tab" ? 1 : -1);
    const isSame = next.row === from.row && next.column === from.column;
    this.place = this.isUnderWay && (!isSame || wasVain) ? next : undefined;
  }

  #clamp({ row, column }: Place, canLeave: boolean): Place {
    const { members, totals, columns } = this.#sheet;
    const room = canLeave ? 1 : 0;
    return {
      row: Math.max(-1, Math.min(row, members + totals - 1 + room)),
      column: Math.max(0, Math.min(column, columns - 1 + room)),
    };
  }

  /** The next cell for a figure, row by row; else the headers or what lies behind the last row. */
  #findNext({ row, column }: Place, side: 1 | -1): Place {
    const { members, totals, own } = this.#sheet;
    const isInRow = (own - column) * side > 0;
    const next = isInRow ? row : row + side;
    const found = side > 0 ? Math.max(next, 0) : Math.min(next, members - 1);
    if (found >= 0 && found < members) return { row: found, column: own };
    return { row: side > 0 ? members + totals : -1, column };
  }
}
