import { type JsonObject, toObject, toObjects } from "../../../shared/core/json.ts";
import { firePageEvent } from "../../host/events.ts";
import { isSameId } from "../../host/HostApi.ts";
import { makeDashboardOpenCheck } from "../../host/page.ts";
import type { GridWidget } from "../GridWidget.ts";
import { containsMeasure } from "./figureIdentity.ts";

/** An entered figure that the server has not answered yet. */
export interface PendingFigure {
  /** The member and the measure of the figure, as they are sent to the server. */
  readonly identity: { readonly measureName: unknown };
  readonly rowKey: string;
}

/**
 * Shows the answers to entered figures. Several grids of a dashboard may contain the same figure, so the
 * answer goes to all of them. It may lack other numbers that have changed, such as totals. Grids for which
 * this is possible are loaded again when all figures are answered.
 */
export class FigureAnswers {
  readonly #sid: string | undefined;
  /** The grids on the page. A grid that is on the page twice is also in this list twice. */
  #grids: readonly GridWidget[] = [];
  /**
   * Grids in which an answer could not be shown completely. They are loaded again when all figures are
   * answered.
   */
  readonly #outdatedGrids = new Set<GridWidget>();
  /**
   * The measures of figures that grids may lack. All grids with one of these measures are loaded again when
   * all figures are answered.
   */
  readonly #measuresToReload = new Set<unknown>();
  #sentCount = 0;
  /**
   * The number of the last figure whose answer was shown. Figures are numbered in the order in which they
   * were sent.
   */
  lastShownNumber = 0;
  /** True while the host page applies the answer to a figure. */
  isPageApplyingAnswer = false;

  constructor(sid: string | undefined) {
    this.#sid = sid;
  }

  /** The answers to figures are also shown in this grid, until the returned function is called. */
  addGrid(grid: GridWidget): () => void {
    this.#grids = [...this.#grids, grid];
    return () => {
      this.#grids = this.#grids.toSpliced(this.#grids.indexOf(grid), 1);
    };
  }

  /** Call when a figure is sent. Call the returned function with the answer, to show it. */
  expectAnswer(figure: PendingFigure): (answer: JsonObject) => void {
    this.#sentCount += 1;
    const figureNumber = this.#sentCount;
    const changeCounts = new Map(
      this.#grids.map((grid) => [grid, grid.sentFigures.nonFigureChangeCount]),
    );
    return (answer) => {
      // The answer to a later figure is already visible. This answer is older, so don't show it. Load the
      // grids again later.
      if (figureNumber < this.lastShownNumber) return this.planReloadFor(figure);
      this.lastShownNumber = figureNumber;
      this.#showAnswer(
        answer,
        figure,
        (grid) => changeCounts.get(grid) !== grid.sentFigures.nonFigureChangeCount,
      );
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
    const findRow = (grid: GridWidget) => grid.findLine(rowKey)?.topLevelLine.row;
    const rows = concerned.map(findRow);
    this.runPageUpdate(() =>
      firePageEvent("processDashboardContext", removeOutdatedFields(answer, changed)),
    );
    // The answer may lack the row of the figure, because some servers send no widgets at all, or only the
    // last requested rows of an endless grid. The row is then still the same object as before.
    const isMissing = (grid: GridWidget, index: number) =>
      !answer.widgets || (rows[index] && rows[index] === findRow(grid));
    const missing = concerned.filter(isMissing);
    for (const grid of [...changed, ...missing]) this.#outdatedGrids.add(grid);
  }

  /**
   * Returns the grids that may contain the figure. Callers only redraw these, because redrawing all grids
   * would delay the user's next key.
   */
  #listGridsWith({ identity }: PendingFigure): readonly GridWidget[] {
    return this.#grids.filter((grid) => containsMeasure(grid, new Set([identity.measureName])));
  }

  runPageUpdate(update: () => void): void {
    this.isPageApplyingAnswer = true;
    update();
    this.isPageApplyingAnswer = false;
  }

  /** Call when the grids may lack these figures. `reloadOutdatedGrids` then loads the grids again. */
  planReloadFor(...figures: readonly PendingFigure[]): void {
    for (const { identity } of figures) this.#measuresToReload.add(identity.measureName);
  }

  cancelPlannedReloads(): void {
    this.#outdatedGrids.clear();
    this.#measuresToReload.clear();
  }

  /**
   * Call when the server has saved or refused a figure. The cells then show what the server has sent, and no
   * longer what the user has entered.
   */
  redrawFigure(figure: PendingFigure): void {
    for (const { rows } of this.#listGridsWith(figure)) rows.rebuildLines();
  }

  /**
   * Loads the grids again that may lack entered figures. Call when all figures are answered, or when the
   * missing answers are very late.
   */
  async reloadOutdatedGrids(): Promise<void> {
    const outdated = this.#grids.filter(
      (grid) => this.#outdatedGrids.has(grid) || containsMeasure(grid, this.#measuresToReload),
    );
    this.cancelPlannedReloads();
    if (!makeDashboardOpenCheck(this.#sid)()) return;
    for (const grid of this.#grids) grid.moveRowsToServerOrder();
    await Promise.all(outdated.map(({ reloader }) => reloader.reload()));
  }
}

function findSwapGrid(answer: JsonObject, { host }: GridWidget): unknown {
  return toObjects(answer.widgets).find(({ id }) => isSameId(id, host.widgetId))?.swapGrid;
}

/**
 * Removes what is outdated in an answer: the content of grids that have changed since the request, and
 * selected members, because the user may have selected another one.
 */
function removeOutdatedFields(answer: JsonObject, changed: readonly GridWidget[]): JsonObject {
  const widgets = toObjects(answer.widgets).map(({ selectedMember: _, ...widget }) => {
    const { swapGrid, ...others }: JsonObject = widget;
    if (changed.some(({ host }) => isSameId(widget.id, host.widgetId))) return others;
    const { paging, ...grid } = toObject(swapGrid);
    // Without rows, `paging` describes a block of rows that is still loading. It must not be applied to the
    // current rows.
    return paging && !grid.records ? { ...others, swapGrid: grid } : widget;
  });
  return { ...answer, ...(answer.widgets !== undefined && { widgets }) };
}
