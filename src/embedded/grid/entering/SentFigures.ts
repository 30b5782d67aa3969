import { toObject } from "../../../shared/core/json.ts";
import { getFailureMessage } from "../../host/failures.ts";
import { getSid } from "../../host/page.ts";
import { isTemporaryFailure } from "../../host/request.ts";
import { onAnswerApplied } from "../../host/widgets.ts";
import { getDecimalSeparator } from "../../text/pageTexts.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { PendingChange } from "../state/PendingChanges.ts";
import { type FigureQueue, figureQueueOf } from "./FigureQueue.ts";
import { figureIdentityOf, makeUnsavedFigureMessage } from "./figureIdentity.ts";
import { formatWithUnitOf } from "./numericEdit.ts";

/**
 * Sends the figures that the user enters in one grid to the server, and loads the grid again if it may lack
 * their results.
 */
export class SentFigures {
  readonly #grid: GridWidget;
  /** How often the host page has changed the grid. Doesn't count answers to figures. */
  #pageChangeCount = 0;
  /**
   * The number of the last figure whose answer was visible when the whole grid was last requested. If later
   * answers are visible now, the requested data may lack their figures.
   */
  #lastShownBeforeReload = 0;
  /**
   * These three fields avoid unnecessary requests, because one request can cover several reloads: how many
   * reloads were needed so far, how many of them the last request has covered, and how many the last answer.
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

  /** Whether the server has not answered some figures yet. They may be from other grids of the dashboard. */
  get hasPendingFigures(): boolean {
    return !this.#queue.isEmpty;
  }

  /** True while the host page applies the answer to a figure. */
  get isPageApplyingAnswer(): boolean {
    return this.#queue.answers.isPageApplyingAnswer;
  }

  /**
   * How often the grid has changed, without the answers to figures. If this number has increased since a
   * figure was sent, the answer to the figure may be outdated.
   */
  get nonFigureChangeCount(): number {
    return this.#pageChangeCount + this.#grid.pendingChanges.changeCount;
  }

  /** How often the grid has changed, including the answers to figures. */
  get totalChangeCount(): number {
    return this.nonFigureChangeCount + this.#queue.answers.lastShownNumber;
  }

  /**
   * Call when the grid is on the page. It then shows the answers to all figures of the dashboard, until the
   * returned function is called.
   */
  startShowingAnswers(): () => void {
    const leave = this.#queue.addGrid(this.#grid);
    const endHearing = onAnswerApplied(this.#grid.host.widgetRecord, ({ answer }) => {
      if (!this.isPageApplyingAnswer && toObject(answer).swapGrid) this.#pageChangeCount += 1;
    });
    return () => {
      endHearing();
      leave();
    };
  }

  /**
   * If the page is closed while the user is typing a figure, the figure is saved. The returned function ends
   * this.
   */
  saveDraftOnPageClose(): () => void {
    return this.#queue.saveDraftOnPageClose(this.#grid.figureEntry);
  }

  /**
   * Sends the last figure without waiting for the answers to the others. Call when the user has stopped
   * entering figures.
   */
  sendLastFigure(): void {
    this.#queue.sendLastFigure();
  }

  /** Returns the figure that the user has entered in a cell. Undefined if the server has answered it. */
  findPendingValue(cell: GridCell): number | undefined {
    if (!this.hasPendingFigures || !this.#grid.canEditCell(cell)) return undefined;
    return this.#queue.findPendingValue(figureIdentityOf(this.#grid, cell));
  }

  /**
   * Shows a figure in its cell at once, and sends it to the server. `sid` is the handle of the dashboard in
   * which the user entered it.
   */
  save(cell: GridCell, value: number, sid = getSid()): Promise<void> {
    const pageChangeCount = this.#pageChangeCount;
    return figureQueueOf(sid).send({
      value,
      rowKey: cell.line.key,
      identity: figureIdentityOf(this.#grid, cell),
      onSaved: (showAnswer) => this.#showSavedFigure(showAnswer, cell, value, pageChangeCount),
      onFailed: (failure) => this.#reportFailure(failure, cell, value),
    });
  }

  /**
   * Shows the answer to a figure. If the answer lacks the row, writes the entered figure into it, until the
   * grid is loaded again. If the host page has changed the grid since, for example to other dates, the figure
   * doesn't belong there, so it is not written.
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
    const outcome = makeUnsavedFigureMessage(this.#grid, cell, text);
    const reason = isTemporaryFailure(failure) ? "" : getFailureMessage(failure);
    this.#grid.figureEntry.reportUnsavedFigure(`${outcome} ${reason}`.trim());
  }

  /**
   * Call when the grid has shown an answer that may be older than some entered figures. Loads the grid again
   * if it may lack them.
   */
  reloadIfFiguresMissing(): void {
    if (this.#queue.answers.lastShownNumber > this.#lastShownBeforeReload) void this.reloadGrid();
  }

  /**
   * Returns the `buildRequest` function of a request that loads the grid again. If another request already
   * covers this reload, the function returns undefined.
   */
  #makeReloadRequestBuilder(): PendingChange["buildRequest"] {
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
    buildRequest = this.#makeReloadRequestBuilder(),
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
