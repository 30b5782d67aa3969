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

/**
 * Saves the figures that the user enters in a grid, and loads the grid again if it may lack their results.
 */
export class SentFigures {
  readonly #grid: GridWidget;
  /** How often the page has changed the grid, not counting answers to figures. */
  #applied = 0;
  /** The number of the last figure whose answer was shown before the whole grid was last requested. */
  #caughtUp = 0;
  /**
   * `#wanted` counts how often the whole grid should be loaded again. One request can cover several of these
   * times: `#asked` and `#told` are the counts that the last request and the last answer have covered.
   */
  #wanted = 0;
  #asked = 0;
  #told = 0;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  get #line(): FigureLine {
    return lineTo(getSid());
  }

  /** Whether some figures of the dashboard are not answered yet. */
  get isWaiting(): boolean {
    return !this.#line.isEmpty;
  }

  /** Whether the page is just processing the answer to a figure. */
  get isTelling(): boolean {
    return this.#line.answers.isTelling;
  }

  /**
   * How often the grid has changed for other reasons than figures. If this has increased since a figure was
   * sent, its answer may be outdated.
   */
  get changes(): number {
    return this.#applied + this.#grid.wishes.changes;
  }

  /** Like `changes`, but also increases with each answer to a figure. */
  get news(): number {
    return this.changes + this.#line.answers.shown;
  }

  /** Shows the answers to the figures of all grids until the returned function is called. */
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

  /**
   * Until the returned function is called, a figure that the user is typing is also saved when the page is
   * closed.
   */
  watchEntering(): () => void {
    return this.#line.watch(this.#grid.entering);
  }

  /**
   * Call when the user has stopped entering figures. The last one is then sent without waiting for the
   * others.
   */
  letGo(): void {
    this.#line.letGo();
  }

  /** Returns the figure that the user has entered in a cell, until the server has answered it. */
  find(place: GridPlace): number | undefined {
    if (!this.isWaiting || !this.#grid.canEdit(place)) return undefined;
    return this.#line.find(describeFigure(this.#grid, place));
  }

  /**
   * Sends a figure. The answer contains everything that it has changed. `sid` is the handle of its dashboard.
   */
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
   * Shows the answer to a figure. If the answer lacks the row, or is too old because the grid has changed
   * since, the grid is loaded again. Until then, the row shows the entered figure. But if the page has
   * changed the grid, for example to other dates, the figure doesn't belong there.
   */
  #keep(follow: () => void, { line: { key }, def }: GridPlace, value: number, applied: number) {
    const before = this.#grid.findLine(key)?.row;
    follow();
    const row = this.#grid.findLine(key)?.row;
    if (!row || row !== before || applied !== this.#applied) return;
    const text = writeAs(row[def.colId], value, getDecimalSign());
    this.#grid.takeRows(new Set([key]), { [def.colId]: text });
  }

  /**
   * Tells the user that a figure was not saved, even if they have opened another dashboard or must sign in
   * again.
   */
  #explain(failure: unknown, place: GridPlace, value: number): void {
    const told = place.line.row?.[place.def.colId];
    const text = writeAs(told, value, getDecimalSign());
    const outcome = describeUnsaved(this.#grid, place, text);
    const reason = isPassing(failure) ? "" : describeFailure(failure);
    this.#grid.entering.tellLoss(`${outcome} ${reason}`.trim());
  }

  /**
   * Call when the grid has applied an answer that may be outdated. If it may lack entered figures, loads the
   * grid again. Other updates by the page need no request, because the page repeats them.
   */
  onOutdated(): void {
    if (this.#line.answers.shown > this.#caughtUp) void this.catchUp();
  }

  /**
   * Returns the `describe` function of a request for the whole grid. Each figure may need this request, and
   * answers take long. But one answer covers all figures before it, so the other requests are left out.
   */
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

  /** Loads the grid again as the server has it now. */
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
