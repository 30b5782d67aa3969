import { toObject } from "../../../shared/core/json.ts";
import { describeFailure } from "../../host/failures.ts";
import { getSid } from "../../host/page.ts";
import { isTemporary } from "../../host/request.ts";
import { onAnswerApplied } from "../../host/widgets.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";
import type { GridCell } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { PendingChange } from "../state/PendingChanges.ts";
import { type FigureQueue, figureQueueOf } from "./FigureQueue.ts";
import { describeUnsavedFigure, identifyFigure } from "./identifyFigure.ts";
import { formatFigureLike } from "./numericEdit.ts";

/**
 * Saves the figures that the user enters in a grid, and loads the grid again if it may lack their results.
 */
export class SentFigures {
  readonly #grid: GridWidget;
  /** How often the host page has changed the grid, without the answers to figures. */
  #pageChangeCount = 0;
  /** The number of the last figure whose answer was shown before the whole grid was last requested. */
  #shownBeforeReload = 0;
  /**
   * How many reloads of the grid were needed so far. One request can cover several of them. The next two
   * fields store which of these reloads the last request and the last answer have covered.
   */
  #wantedReloads = 0;
  #requestedReloads = 0;
  #finishedReloads = 0;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  get #queue(): FigureQueue {
    return figureQueueOf(getSid());
  }

  /** Also true if the figures were entered in another grid of the dashboard. */
  get hasUnsaved(): boolean {
    return !this.#queue.isEmpty;
  }

  /** True while the host page applies the answer to a figure. */
  get isUpdatingPage(): boolean {
    return this.#queue.answers.isUpdatingPage;
  }

  /**
   * How often the grid has changed for other reasons than figures. If this number has increased since a
   * figure was sent, the answer to the figure may be outdated.
   */
  get changeCount(): number {
    return this.#pageChangeCount + this.#grid.pendingChanges.changeCount;
  }

  /** Like `changeCountWithoutFigures`, but also increases with each answer to a figure. */
  get changeCountWithFigures(): number {
    return this.changeCount + this.#queue.answers.lastShown;
  }

  /**
   * Call when the grid is on the page. It then shows the answers to the figures of all grids, until the
   * returned function is called.
   */
  attach(): () => void {
    const leave = this.#queue.addGrid(this.#grid);
    const endHearing = onAnswerApplied(this.#grid.host.widgetRecord, ({ answer }) => {
      if (!this.isUpdatingPage && toObject(answer).swapGrid) this.#pageChangeCount += 1;
    });
    return () => {
      endHearing();
      leave();
    };
  }

  /**
   * When the page is closed, the figure that the user is typing is saved, too. The returned function ends
   * this.
   */
  watchEntry(): () => void {
    return this.#queue.watchEntry(this.#grid.figureEntry);
  }

  /**
   * Call when the user has stopped entering figures. The last one is then sent without waiting for the
   * others.
   */
  sendLast(): void {
    this.#queue.sendLast();
  }

  /** Returns the figure that the user has entered in a cell, until the server has answered it. */
  findUnsaved(place: GridCell): number | undefined {
    if (!this.hasUnsaved || !this.#grid.canEdit(place)) return undefined;
    return this.#queue.findPending(identifyFigure(this.#grid, place));
  }

  /** Sends a figure to the server. `sid` is the handle of the dashboard in which the user entered it. */
  save(place: GridCell, value: number, sid = getSid()): Promise<void> {
    const applied = this.#pageChangeCount;
    return figureQueueOf(sid).send({
      value,
      rowKey: place.line.key,
      about: identifyFigure(this.#grid, place),
      onSaved: (follow) => this.#onSaved(follow, place, value, applied),
      onFailed: (failure) => this.#reportUnsaved(failure, place, value),
    });
  }

  /**
   * Shows the answer to a figure. If the answer doesn't contain the row, writes the entered figure into the
   * row until the grid is loaded again. But if the host page has changed the grid since, for example to other
   * dates, the figure doesn't belong there.
   */
  #onSaved(follow: () => void, { line: { key }, def }: GridCell, value: number, applied: number) {
    const before = this.#grid.findLine(key)?.row;
    follow();
    const row = this.#grid.findLine(key)?.row;
    if (!row || row !== before || applied !== this.#pageChangeCount) return;
    const text = formatFigureLike(row[def.colId], value, getDecimalSign());
    this.#grid.updateRows(new Set([key]), { [def.colId]: text });
  }

  /**
   * Tells the user that a figure was not saved, even if they have opened another dashboard or must sign in
   * again.
   */
  #reportUnsaved(failure: unknown, place: GridCell, value: number): void {
    const told = place.line.row?.[place.def.colId];
    const text = formatFigureLike(told, value, getDecimalSign());
    const outcome = describeUnsavedFigure(this.#grid, place, text);
    const reason = isTemporary(failure) ? "" : describeFailure(failure);
    this.#grid.figureEntry.reportUnsaved(`${outcome} ${reason}`.trim());
  }

  /**
   * Call when the grid has applied an answer that may be outdated. Loads the grid again if entered figures
   * may be missing.
   */
  onOutdated(): void {
    if (this.#queue.answers.lastShown > this.#shownBeforeReload) void this.reloadGrid();
  }

  /**
   * Returns the `describe` function of a request that loads the whole grid again. Each entered figure may
   * need such a request. But one answer covers all figures before it, so `describe` returns undefined for the
   * other requests.
   */
  #makeReloadRequest(): PendingChange["describe"] {
    this.#wantedReloads += 1;
    const turn = this.#wantedReloads;
    return (isRepeated) => {
      const isAskedLater = isRepeated && this.#wantedReloads > this.#requestedReloads;
      if (this.#finishedReloads >= turn || isAskedLater) return undefined;
      this.#requestedReloads = this.#wantedReloads;
      return this.#grid.source.buildFiguresRequest();
    };
  }

  async reloadGrid({
    describe = this.#makeReloadRequest(),
    ...options
  }: Partial<Pick<PendingChange, "describe" | "explain" | "refuse">> = {}): Promise<void> {
    const { host, rows, pendingChanges } = this.#grid;
    await pendingChanges.add({
      ...options,
      isQuiet: true,
      isReadOnly: true,
      describe: (isRepeated) => {
        this.#shownBeforeReload = this.#queue.answers.lastShown;
        return describe(isRepeated);
      },
      take: (answer) => {
        this.#finishedReloads = this.#requestedReloads;
        this.#queue.answers.updatePage(() => host.updateWidget(answer));
        rows.markOutdated();
      },
    });
  }
}
