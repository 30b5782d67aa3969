import { toObject } from "../../../shared/core/json.ts";
import { getFailureMessage } from "../../host/failures.ts";
import { getSid } from "../../host/page.ts";
import { isTemporaryFailure } from "../../host/request.ts";
import { onAnswerApplied } from "../../host/widgets.ts";
import { getDecimalSeparator } from "../../text/pageTexts.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import { canEditCell } from "./editableCells.ts";
import type { FigureAnswers } from "./FigureAnswers.ts";
import { type FigureQueue, figureQueueOf } from "./FigureQueue.ts";
import { figureIdentityOf, makeUnsavedFigureMessage } from "./figureIdentity.ts";
import { formatWithUnitOf } from "./numericEdit.ts";

/** Sends the figures that the user enters in one grid to the server. */
export class SentFigures {
  readonly #grid: GridWidget;
  /** How often the host page has changed the grid. Doesn't count answers to figures. */
  #pageChangeCount = 0;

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

  /** The answers to the figures of all grids in the dashboard. */
  get answers(): FigureAnswers {
    return this.#queue.answers;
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
    return this.nonFigureChangeCount + this.answers.lastShownNumber;
  }

  /**
   * Call when the grid is on the page. It then shows the answers to all figures of the dashboard, until the
   * returned function is called.
   */
  startShowingAnswers(): () => void {
    const leave = this.#queue.addGrid(this.#grid);
    const endHearing = onAnswerApplied(this.#grid.host.widgetRecord, ({ answer }) => {
      if (!this.answers.isPageApplyingAnswer && toObject(answer).swapGrid)
        this.#pageChangeCount += 1;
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
    if (!this.hasPendingFigures || !canEditCell(this.#grid, cell)) return undefined;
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
}
