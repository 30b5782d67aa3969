import { type JsonObject, toObject, toObjects } from "../../../shared/core/json.ts";
import { firePageEvent } from "../../host/events.ts";
import { isSameId } from "../../host/HostApi.ts";
import { dashboardOpenCheck } from "../../host/page.ts";
import type { GridWidget } from "../GridWidget.ts";
import { hasMeasure } from "./identifyFigure.ts";

/** An entered figure whose answer is expected. */
export interface PendingFigure {
  /** The member and the measure of the figure, as they are sent to the server. */
  readonly about: { readonly measureName: unknown };
  /** The key of the row that contains the figure. */
  readonly rowKey: string;
}

/**
 * Shows the answers to entered figures in all grids of a dashboard, because several grids may contain the
 * same figure. An answer may lack other figures, and servers need not send everything that has changed.
 * Therefore, grids that may be outdated are loaded again at the end.
 */
export class FigureAnswers {
  readonly #sid: string | undefined;
  /** The grids on the page. If a grid is on the page twice, it is also in this list twice. */
  #grids: readonly GridWidget[] = [];
  /** Grids that have missed a part of an answer. They are loaded again when all figures are answered. */
  readonly #outdatedGrids = new Set<GridWidget>();
  /**
   * The measures of figures that the grids may lack. All grids with one of these measures are loaded again,
   * too.
   */
  readonly #doubtfulMeasures = new Set<unknown>();
  #sentCount = 0;
  /**
   * The number of the last figure whose answer was shown. Figures are numbered in the order in which they
   * were sent.
   */
  lastShown = 0;
  /** Whether the page is just processing the answer to a figure. */
  isUpdatingPage = false;

  constructor(sid: string | undefined) {
    this.#sid = sid;
  }

  /** Shows the answers in this grid until the returned function is called. */
  addGrid(grid: GridWidget): () => void {
    this.#grids = [...this.#grids, grid];
    return () => {
      this.#grids = this.#grids.toSpliced(this.#grids.indexOf(grid), 1);
    };
  }

  /** Call when a figure is sent. Returns a function that shows its answer. */
  expectAnswer(figure: PendingFigure): (answer: JsonObject) => void {
    this.#sentCount += 1;
    const turn = this.#sentCount;
    const known = new Map(this.#grids.map((grid) => [grid, grid.sentFigures.changeCount]));
    return (answer) => {
      // The answer to a later figure was already shown, and may lack this one.
      if (turn < this.lastShown) return this.markDoubtful(figure);
      this.lastShown = turn;
      this.#showAnswer(answer, figure, (grid) => known.get(grid) !== grid.sentFigures.changeCount);
    };
  }

  /**
   * Shows an answer in all grids, except for those that have changed since the figure was sent. These are
   * loaded again later.
   */
  #showAnswer(
    answer: JsonObject,
    figure: PendingFigure,
    hasChanged: (grid: GridWidget) => boolean,
  ) {
    const { rowKey } = figure;
    const changed = this.#grids.filter((grid) => findSwapGrid(answer, grid) && hasChanged(grid));
    const concerned = this.#listGridsWith(figure);
    const findRow = (grid: GridWidget) => grid.findLine(rowKey)?.root.row;
    const rows = concerned.map(findRow);
    this.updatePage(() =>
      firePageEvent("processDashboardContext", removeOutdated(answer, changed)),
    );
    // The answer may contain no widgets at all. For an endless grid, it may contain only the rows that were
    // requested last.
    const isMissing = (grid: GridWidget, index: number) =>
      !answer.widgets || (rows[index] && rows[index] === findRow(grid));
    const missing = concerned.filter(isMissing);
    for (const grid of [...changed, ...missing]) this.#outdatedGrids.add(grid);
  }

  /**
   * Returns the grids that may contain the figure. If all others were redrawn as well, the next key would
   * have to wait.
   */
  #listGridsWith({ about }: PendingFigure): readonly GridWidget[] {
    return this.#grids.filter((grid) => hasMeasure(grid, new Set([about.measureName])));
  }

  updatePage(tell: () => void): void {
    this.isUpdatingPage = true;
    tell();
    this.isUpdatingPage = false;
  }

  /** Call when the grids may lack these figures. */
  markDoubtful(...figures: readonly PendingFigure[]): void {
    for (const { about } of figures) this.#doubtfulMeasures.add(about.measureName);
  }

  /** Forgets which grids may be outdated, so that none of them is loaded again. */
  clearDoubts(): void {
    this.#outdatedGrids.clear();
    this.#doubtfulMeasures.clear();
  }

  /**
   * Call when a figure was saved or refused. Its cells then show the server's figure instead of the entered
   * one.
   */
  updateCells(figure: PendingFigure): void {
    for (const { rows } of this.#listGridsWith(figure)) rows.rebuildLines();
  }

  /**
   * Call when all figures are answered, or so late that the grids no longer wait for them. Loads the grids
   * that may be outdated.
   */
  async reloadOutdatedGrids(): Promise<void> {
    const behind = this.#grids.filter(
      (grid) => this.#outdatedGrids.has(grid) || hasMeasure(grid, this.#doubtfulMeasures),
    );
    this.clearDoubts();
    if (!dashboardOpenCheck(this.#sid)()) return;
    for (const grid of this.#grids) grid.releaseRows();
    await Promise.all(behind.map(({ sentFigures }) => sentFigures.reloadGrid()));
  }
}

function findSwapGrid(answer: JsonObject, { host }: GridWidget): unknown {
  return toObjects(answer.widgets).find(({ id }) => isSameId(id, host.widgetId))?.swapGrid;
}

/**
 * Removes what is outdated in an answer: the content of grids that have changed since, and selected members,
 * because the user may have selected another one.
 */
function removeOutdated(answer: JsonObject, changed: readonly GridWidget[]): JsonObject {
  const widgets = toObjects(answer.widgets).map(({ selectedMember: _, ...widget }) => {
    const { swapGrid, ...others }: JsonObject = widget;
    if (changed.some(({ host }) => isSameId(widget.id, host.widgetId))) return others;
    const { paging, ...grid } = toObject(swapGrid);
    // Without rows, `paging` describes a block of rows that is still loading. It must not be applied to the
    // present rows.
    return paging && !grid.records ? { ...others, swapGrid: grid } : widget;
  });
  return { ...answer, ...(answer.widgets !== undefined && { widgets }) };
}
