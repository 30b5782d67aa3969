import { toObject } from "../../../shared/core/json.ts";
import { describeFailure } from "../../host/failures.ts";
import { getSid } from "../../host/page.ts";
import { isPassing } from "../../host/request.ts";
import { hearApplied } from "../../host/widgets.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { Wish } from "../state/Wishes.ts";
import { describeFigure, describeUnsaved } from "./describeFigure.ts";
import { type FigureLine, lineTo } from "./FigureLine.ts";
import { writeAs } from "./numericEdit.ts";

/** The figures that were entered in a grid, and what follows there from all that were entered. */
export class SentFigures {
  readonly #grid: GridWidget;
  /** How often the page has shown something else of the grid. */
  #applied = 0;
  /** The last figure whose answer was shown before the grid was asked for as a whole. */
  #caughtUp = 0;
  /** How often the grid was to be asked for as a whole, and how many of these times an answer covers. */
  #wanted = 0;
  #asked = 0;
  #told = 0;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  get #line(): FigureLine {
    return lineTo(getSid());
  }

  /** The server has not got all of them, as far as is known. */
  get isWaiting(): boolean {
    return !this.#line.isEmpty;
  }

  /** The page is just told what follows from a figure. */
  get isTelling(): boolean {
    return this.#line.answers.isTelling;
  }

  /** How often something else has changed than figures: what was told of them before may be outdated. */
  get changes(): number {
    return this.#applied + this.#grid.wishes.changes;
  }

  /** The same with the figures whose answers were shown. */
  get news(): number {
    return this.changes + this.#line.answers.shown;
  }

  /** Follows what is entered in all grids, until the returned function is called. */
  attach(): () => void {
    const leave = this.#line.join(this.#grid);
    const endHearing = hearApplied(this.#grid.host.widgetRecord, ({ answer }) => {
      if (!this.isTelling && toObject(answer).swapGrid) this.#applied += 1;
    });
    return () => {
      endHearing();
      leave();
    };
  }

  /** Who closes the page loses no figure that is open, until the returned function is called. */
  watchEntering(): () => void {
    return this.#line.watch(this.#grid.entering);
  }

  /** No more are entered for now. */
  letGo(): void {
    this.#line.letGo();
  }

  /** What a cell shows until the server has settled it. */
  find(place: GridPlace): number | undefined {
    if (!this.isWaiting || !this.#grid.canEdit(place)) return undefined;
    return this.#line.find(describeFigure(this.#grid, place));
  }

  /** The server works out what follows from the figure. `sid` names its dashboard. */
  save(place: GridPlace, value: number, sid = getSid()): Promise<void> {
    const applied = this.#applied;
    return lineTo(sid).send({
      value,
      rowKey: place.line.key,
      about: describeFigure(this.#grid, place),
      keep: (follow) => this.#keep(follow, place, value, applied),
      explain: (failure) => this.#explain(failure, place, value),
    });
  }

  /**
   * An answer may lack the row, or be too old for a grid that was changed since. Then the row is asked for,
   * and holds until then what was entered, unless the page shows something else by now, as other dates.
   */
  #keep(follow: () => void, { line: { key }, def }: GridPlace, value: number, applied: number) {
    const before = this.#grid.findLine(key)?.row;
    follow();
    const row = this.#grid.findLine(key)?.row;
    if (!row || row !== before || applied !== this.#applied) return;
    const text = writeAs(row[def.colId], value, getDecimalSign());
    this.#grid.takeRows(new Set([key]), { [def.colId]: text });
  }

  /** Also to whoever has opened another dashboard since, or has to sign in again before anything else. */
  #explain(failure: unknown, place: GridPlace, value: number): void {
    const told = place.line.row?.[place.def.colId];
    const text = writeAs(told, value, getDecimalSign());
    const outcome = describeUnsaved(this.#grid, place, text);
    const reason = isPassing(failure) ? "" : describeFailure(failure);
    this.#grid.entering.tellLoss(`${outcome} ${reason}`.trim());
  }

  /** Rows were taken over that may be older than what is on show. News of the page come again by themselves. */
  onOutdated(): void {
    if (this.#line.answers.shown > this.#caughtUp) void this.catchUp();
  }

  /** Each figure may lead to a question, and answers take long. One tells of all figures before it. */
  #describeNews(): Wish["describe"] {
    this.#wanted += 1;
    const turn = this.#wanted;
    return (isRepeated) => {
      const isAskedLater = isRepeated && this.#wanted > this.#asked;
      if (this.#told >= turn || isAskedLater) return undefined;
      this.#asked = this.#wanted;
      return this.#grid.source.describeFigures();
    };
  }

  /** Asks once more what the server has of the grid by now. */
  async catchUp({
    describe = this.#describeNews(),
    ...options
  }: Partial<Pick<Wish, "describe" | "explain" | "refuse">> = {}): Promise<void> {
    const { host, rows, wishes } = this.#grid;
    await wishes.add({
      ...options,
      isQuiet: true,
      isReading: true,
      describe: (isRepeated) => {
        this.#caughtUp = this.#line.answers.shown;
        return describe(isRepeated);
      },
      take: (answer) => {
        this.#told = this.#asked;
        this.#line.answers.tell(() => host.updateWidget(answer));
        rows.outdate();
      },
    });
  }
}
