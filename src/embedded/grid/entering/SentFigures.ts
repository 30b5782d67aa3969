import { toObject } from "../../../shared/core/json.ts";
import { describeFailure } from "../../host/failures.ts";
import { getSid } from "../../host/page.ts";
import { isTemporaryFailure } from "../../host/request.ts";
import { onAnswerApplied } from "../../host/widgets.ts";
import { getDecimalSeparator } from "../../text/pageTexts.ts";
import type { GridCell } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { PendingChange } from "../state/PendingChanges.ts";
import { type FigureQueue, figureQueueOf } from "./FigureQueue.ts";
import { describeUnsavedFigure, identifyFigure } from "./identifyFigure.ts";
import { formatWithUnitOf } from "./numericEdit.ts";

/**
 * Saves the figures that the user enters in a grid, and loads the grid again if it may lack their results.
 */
export class SentFigures {
  readonly #grid: GridWidget;
  /** How often the host page has changed the grid, without the answers to figures. */
  #pageChangeCount = 0;
  /** The number of the last figure whose answer was shown before the whole grid was last requested. */
  #lastShownBeforeReload = 0;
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
  get hasPendingFigures(): boolean {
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
  get changeCountWithoutFigures(): number {
    return this.#pageChangeCount + this.#grid.pendingChanges.changeCount;
  }

  /** Like `changeCountWithoutFigures`, but also increases with each answer to a figure. */
  get changeCountWithFigures(): number {
    return this.changeCountWithoutFigures + this.#queue.answers.lastShownNumber;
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
  saveDraftOnPageClose(): () => void {
    return this.#queue.saveDraftOnPageClose(this.#grid.figureEntry);
  }

  /**
   * Call when the user has stopped entering figures. The last one is then sent without waiting for the
   * others.
   */
  sendLastFigure(): void {
    this.#queue.sendLastFigure();
  }

  /** Returns the figure that the user has entered in a cell, until the server has answered it. */
  findPendingValue(cell: GridCell): number | undefined {
    if (!this.hasPendingFigures || !this.#grid.canEdit(cell)) return undefined;
    return this.#queue.findPendingValue(identifyFigure(this.#grid, cell));
  }

  /** Sends a figure to the server. `sid` is the handle of the dashboard in which the user entered it. */
  save(cell: GridCell, value: number, sid = getSid()): Promise<void> {
    const pageChangeCount = this.#pageChangeCount;
    return figureQueueOf(sid).send({
      value,
      rowKey: cell.line.key,
      identity: identifyFigure(this.#grid, cell),
      onSaved: (showAnswer) => this.#showSavedFigure(showAnswer, cell, value, pageChangeCount),
      onFailed: (failure) => this.#reportFailure(failure, cell, value),
    });
  }

  /**
   * Shows the answer to a figure. If the answer doesn't contain the row, writes the entered figure into the
   * row until the grid is loaded again. But if the host page has changed the grid since, for example to other
   * dates, the figure doesn't belong there.
   */
  #showSavedFigure(
    showAnswer: () => void,
    { line: { key }, def }: GridCell,
    value: number,
    pageChangeCount: number,
  ) {
    const before = this.#grid.findLine(key)?.row;
    showAnswer();
    const row = this.#grid.findLine(key)?.row;
    if (!row || row !== before || pageChangeCount !== this.#pageChangeCount) return;
    const text = formatWithUnitOf(row[def.colId], value, getDecimalSeparator());
    this.#grid.updateRows(new Set([key]), { [def.colId]: text });
  }

  /**
   * Tells the user that a figure was not saved, even if they have opened another dashboard or must sign in
   * again.
   */
  #reportFailure(failure: unknown, cell: GridCell, value: number): void {
    const serverContent = cell.line.row?.[cell.def.colId];
    const text = formatWithUnitOf(serverContent, value, getDecimalSeparator());
    const outcome = describeUnsavedFigure(this.#grid, cell, text);
    const reason = isTemporaryFailure(failure) ? "" : describeFailure(failure);
    this.#grid.figureEntry.reportUnsavedFigure(`${outcome} ${reason}`.trim());
  }

  /**
   * Call when the grid has applied an answer that may be outdated. Loads the grid again if entered figures
   * may be missing.
   */
  reloadIfFiguresMissing(): void {
    if (this.#queue.answers.lastShownNumber > this.#lastShownBeforeReload) void this.reloadGrid();
  }

  /**
   * Returns the `describe` function of a request that loads the whole grid again. Each entered figure may
   * need such a request. But one answer covers all figures before it, so `describe` returns undefined for the
   * other requests.
   */
  #makeReloadRequest(): PendingChange["buildRequest"] {
    this.#wantedReloads += 1;
    const turn = this.#wantedReloads;
    return (isRepeated) => {
      const isAskedLater = isRepeated && this.#wantedReloads > this.#requestedReloads;
      if (this.#finishedReloads >= turn || isAskedLater) return undefined;
      this.#requestedReloads = this.#wantedReloads;
      return this.#grid.rowLoader.buildReloadRequest();
    };
  }

  async reloadGrid({
    buildRequest = this.#makeReloadRequest(),
    ...options
  }: Partial<
    Pick<PendingChange, "buildRequest" | "explain" | "handleFailure">
  > = {}): Promise<void> {
    const { host, rows, pendingChanges } = this.#grid;
    await pendingChanges.add({
      ...options,
      isQuiet: true,
      isReadOnly: true,
      buildRequest: (isRepeated) => {
        this.#lastShownBeforeReload = this.#queue.answers.lastShownNumber;
        return buildRequest(isRepeated);
      },
      applyAnswer: (answer) => {
        this.#finishedReloads = this.#requestedReloads;
        this.#queue.answers.runPageUpdate(() => host.updateWidget(answer));
        rows.markOutdated();
      },
    });
  }
}
