import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { createRandom } from "../../../../tests/createRandom.ts";
import { hand } from "../../../../tests/hand.ts";
import { isSavedByServer, openFigureGrid } from "./figurePageFixture.ts";
import { FigurePredictor, type Place } from "./figurePredictorFixture.ts";

/** `WALKS=500 FIRST=1000` tries more lists than usual, and other ones. */
const { WALKS = "9", FIRST = "8" } = import.meta.env;
const FIGURES = 25;
/** After this time, users have seen a message. */
const SEEN_MS = 600;
/** If nothing arrives for this long, everything has loaded. */
const QUIET_MS = 400;

const GRIDS = [
  { title: "Regions with a Forecast", opened: 2 },
  { title: "Customers in Pages", neighbour: "this_8", hasTotals: false },
  { title: "Customers without End" },
  { title: "Regions with a Forecast", opened: 1, isSorted: true },
] as const;

const BACK = "{Shift>}{Tab}{/Shift}";
/** Keys between two figures. Common ones are listed several times. Some are held a little too long. */
const LEADS = [
  ...["{ArrowDown}", "{ArrowDown}", "{Enter}{ArrowDown}", "{Tab}", "{Enter}{Tab}", "{Tab}{Tab}"],
  ...["{ArrowUp}", "{Enter}{ArrowUp}", BACK, `{Enter}${BACK}`, "{Enter}", "{Enter}{Enter}"],
  ...["{ArrowRight}", "{ArrowRight}{ArrowLeft}", "{ArrowRight}{Tab}", "{ArrowLeft}{Enter}"],
  ...["{Escape}", "{Escape}{ArrowDown}", "{Enter}{Escape}{ArrowDown}", "{Enter}{Escape}{Tab}"],
  ...["{Enter>3/}", "{Enter>3/}{ArrowDown}", "{ArrowDown>3/}", "{Tab>2/}"],
];

type Page = Awaited<ReturnType<typeof openFigureGrid>>;

/** Simulates a user who types figures from paper, while answers arrive at random times. */
class RandomUser {
  readonly #choice: (limit: number) => number;
  readonly #chance: (limit: number) => number;
  readonly #page: Page;
  readonly known: FigurePredictor;
  readonly log: string[] = [];
  #turning: Promise<void> | undefined;
  /** The time of the last key, or when the focus last moved. */
  #heardAt = 0;

  constructor(seed: number, page: Page) {
    this.#choice = createRandom(seed);
    this.#chance = createRandom(-seed);
    this.#page = page;
    this.known = new FigurePredictor(page.sheet, isSavedByServer);
  }

  async typeList(): Promise<void> {
    const end = new AbortController();
    const listening = { capture: true, signal: end.signal };
    addEventListener("keydown", this.#hear, listening);
    addEventListener("focusout", this.#onFocusOut, listening);
    for (let figure = 0; figure < FIGURES; figure++) {
      if (!this.known.position || this.#choice(15) === 0) await this.#click();
      if (this.#choice(10) === 0) this.#turning = this.#scroll();
      if (this.#choice(5) === 0) await this.#closeMessages();
      await this.#type(this.#makeFigure());
      await userEvent.keyboard(this.#choose(LEADS));
    }
    await this.#click();
    end.abort();
  }

  /**
   * Returns the keys for a figure of one to four digits. Sometimes, it has decimals, or its last key is held
   * too long.
   */
  #makeFigure(): string {
    const digits = String(1 + this.#choice(10 ** (1 + this.#choice(4))));
    const point = this.#choice(5) === 0 ? this.#choice(digits.length) : digits.length;
    const decimals = digits.slice(point);
    const text = digits.slice(0, point) + (decimals && ".") + decimals;
    return this.#choice(25) === 0 ? `${text.slice(0, -1)}{${text.at(-1)}>2/}` : text;
  }

  /** Usually faster than any user can type. */
  async #type(figure: string): Promise<void> {
    const isSlow = this.#choice(12) === 0 && !figure.includes("{");
    for (const keys of isSlow ? figure : [figure]) {
      if (isSlow) await pause(40 + this.#choice(210));
      await userEvent.keyboard(keys);
    }
  }

  readonly #hear = ({ key, shiftKey, repeat }: KeyboardEvent): void => {
    if (key === "Shift") return;
    if (this.known.beginsFigure(key)) this.#look();
    const name = shiftKey ? `Shift+${key}` : key;
    const isAnswer = this.#isAnswer(key);
    this.log.push(name + (repeat ? " (held)" : "") + (isAnswer ? " (to a message)" : ""));
    if (!isAnswer) this.known.press(name, repeat);
    this.#heardAt = performance.now();
    setTimeout(this.#bring);
  };

  /**
   * Whether the key answers a message. While the user enters figures, digits and arrows don't, and Enter and
   * Tab only do if the user has seen the message.
   */
  #isAnswer(key: string): boolean {
    if (!document.querySelector("[role=alertdialog]")) return false;
    const isSeen = performance.now() - this.#heardAt > SEEN_MS;
    const isEnd = key === "Escape" || (isSeen && (key === "Enter" || key === "Tab"));
    return isEnd || !this.known.isUnderWay;
  }

  readonly #onFocusOut = (): void => {
    this.#heardAt = performance.now();
  };

  /** Logs the member that the next figure belongs to, and also the marked cell if that is a different one. */
  #look(): void {
    const { member = "nobody", position } = this.known;
    const marked = this.#page.element.querySelector("[data-current]");
    const seen = JSON.stringify(marked ? placeOf(marked) : position);
    this.log.push(`\n${member}${seen === JSON.stringify(position) ? "" : ` (marked: ${seen})`}:`);
  }

  readonly #bring = (): void => {
    const { line } = this.#page;
    for (let left = this.#chance(3); left > 0; left--) line.release(this.#chance(line.length));
  };

  async #click(): Promise<void> {
    await this.#turning;
    let cells: readonly Element[] = [];
    // A message may still appear, and cover the cells.
    while (cells.length === 0) {
      await pause(50);
      // The rows may still be loading, too.
      this.#bring();
      await this.#closeMessages();
      cells = await this.#page.findCells();
    }
    const cell = this.#choose(cells);
    this.known.click(placeOf(cell));
    this.log.push(`\nclick on ${this.known.member}`);
    await hand.click(middleOf(cell));
  }

  /** Like a mouse wheel, this continues while the next keys are pressed. */
  async #scroll(): Promise<void> {
    const [left, top] = this.#choose([
      [0, 40],
      [0, -40],
      [40, 0],
      [-40, 0],
    ] as const);
    this.log.push("(wheel)");
    for (let turn = 0; turn < 20; turn++) {
      this.#page.scroller.scrollBy(left, top);
      await pause(16);
    }
  }

  async #closeMessages(): Promise<void> {
    for (;;) {
      const button = document.querySelector("[role=alertdialog] button");
      if (!button) return;
      await hand.click(middleOf(button));
      await pause(20);
    }
  }

  /** Waits until everything has loaded. Scrolls to the top, because only visible rows are loaded again. */
  async rest(): Promise<void> {
    const { line, scroller } = this.#page;
    scroller.scrollTo({ top: 0 });
    let since = performance.now();
    do {
      line.release(this.#chance(line.length));
      await pause(0);
      if (!this.#page.isIdle) since = performance.now();
    } while (performance.now() - since < QUIET_MS);
    await this.#closeMessages();
  }

  #choose<Item>(items: readonly Item[]): Item {
    return items[this.#choice(items.length)] as Item;
  }
}

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

function middleOf(element: Element): readonly [number, number] {
  const { left, top, width, height } = element.getBoundingClientRect();
  return [left + width / 2, top + height / 2];
}

function placeOf(cell: Element): Place {
  const row = cell.closest("[aria-rowindex]")?.ariaRowIndex;
  return { row: Number(row) - 2, column: Number(cell.ariaColIndex) - 1 };
}

const walks = Array.from({ length: Number(WALKS) }, (_, index) => {
  const seed = Number(FIRST) + index;
  return { seed, grid: GRIDS[seed % GRIDS.length] ?? GRIDS[0] };
});

test.each(walks)(
  "with random keys, each figure is saved and shown in the cell that the keys lead to: $grid.title, $seed",
  async ({ seed, grid }) => {
    const page = await openFigureGrid(grid);
    const user = new RandomUser(seed, page);
    await user.typeList();
    await user.rest();
    const message = `Walk ${seed}, ${grid.title}:${user.log.join(" ")}`;
    expect(page.line.saved, message).toEqual(user.known.expected);
    expect(page.readShown(), message).toMatchObject(await page.readSaved());
  },
);
