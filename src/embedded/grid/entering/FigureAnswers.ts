import { type JsonObject, toObject, toObjects } from "../../../shared/core/json.ts";
import { tellPage } from "../../host/events.ts";
import { isSameId } from "../../host/HostApi.ts";
import { watchDashboard } from "../../host/page.ts";
import type { GridWidget } from "../GridWidget.ts";
import { hasMeasure } from "./describeFigure.ts";

/** An entered figure whose answer is expected. */
export interface AnsweredFigure {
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
  #drawn: readonly GridWidget[] = [];
  /** Grids that have missed a part of an answer. They are loaded again when all figures are answered. */
  readonly #behind = new Set<GridWidget>();
  /**
   * The measures of figures that the grids may lack. All grids with one of these measures are loaded again,
   * too.
   */
  readonly #unsure = new Set<unknown>();
  #asked = 0;
  /**
   * The number of the last figure whose answer was shown. Figures are numbered in the order in which they
   * were sent.
   */
  shown = 0;
  /** Whether the page is just processing the answer to a figure. */
  isTelling = false;

  constructor(sid: string | undefined) {
    this.#sid = sid;
  }

  /** Shows the answers in this grid until the returned function is called. */
  join(grid: GridWidget): () => void {
    this.#drawn = [...this.#drawn, grid];
    return () => {
      this.#drawn = this.#drawn.toSpliced(this.#drawn.indexOf(grid), 1);
    };
  }

  /** Call when a figure is sent. Returns a function that shows its answer. */
  expect(figure: AnsweredFigure): (answer: JsonObject) => void {
    this.#asked += 1;
    const turn = this.#asked;
    const known = new Map(this.#drawn.map((grid) => [grid, grid.sentFigures.changes]));
    return (answer) => {
      // The answer to a later figure was already shown, and may lack this one.
      if (turn < this.shown) return this.doubt(figure);
      this.shown = turn;
      this.#show(answer, figure, (grid) => known.get(grid) !== grid.sentFigures.changes);
    };
  }

  /**
   * Shows an answer in all grids, except for those that have changed since the figure was sent. These are
   * loaded again later.
   */
  #show(answer: JsonObject, figure: AnsweredFigure, hasChanged: (grid: GridWidget) => boolean) {
    const { rowKey } = figure;
    const changed = this.#drawn.filter((grid) => findGrid(answer, grid) && hasChanged(grid));
    const concerned = this.#listConcerned(figure);
    const findRow = (grid: GridWidget) => grid.findLine(rowKey)?.top.row;
    const rows = concerned.map(findRow);
    this.tell(() => tellPage("processDashboardContext", withoutGrids(answer, changed)));
    // The answer may contain no widgets at all. For an endless grid, it may contain only the rows that were
    // requested last.
    const isMissing = (grid: GridWidget, index: number) =>
      !answer.widgets || (rows[index] && rows[index] === findRow(grid));
    const missing = concerned.filter(isMissing);
    for (const grid of [...changed, ...missing]) this.#behind.add(grid);
  }

  /**
   * Returns the grids that may contain the figure. If all others were redrawn as well, the next key would
   * have to wait.
   */
  #listConcerned({ about }: AnsweredFigure): readonly GridWidget[] {
    return this.#drawn.filter((grid) => hasMeasure(grid, new Set([about.measureName])));
  }

  tell(tell: () => void): void {
    this.isTelling = true;
    tell();
    this.isTelling = false;
  }

  /** Call when the grids may lack these figures. */
  doubt(...figures: readonly AnsweredFigure[]): void {
    for (const { about } of figures) this.#unsure.add(about.measureName);
  }

  /** Forgets which grids may be outdated, so that none of them is loaded again. */
  trust(): void {
    this.#behind.clear();
    this.#unsure.clear();
  }

  /**
   * Call when a figure was saved or refused. Its cells then show the server's figure instead of the entered
   * one.
   */
  update(figure: AnsweredFigure): void {
    for (const { rows } of this.#listConcerned(figure)) rows.update();
  }

  /**
   * Call when all figures are answered, or so late that the grids no longer wait for them. Loads the grids
   * that may be outdated.
   */
  async catchUp(): Promise<void> {
    const behind = this.#drawn.filter(
      (grid) => this.#behind.has(grid) || hasMeasure(grid, this.#unsure),
    );
    this.trust();
    if (!watchDashboard(this.#sid)()) return;
    for (const grid of this.#drawn) grid.letGo();
    await Promise.all(behind.map(({ sentFigures }) => sentFigures.catchUp()));
  }
}

function findGrid(answer: JsonObject, { host }: GridWidget): unknown {
  return toObjects(answer.widgets).find(({ id }) => isSameId(id, host.widgetId))?.swapGrid;
}

/**
 * Removes what is outdated in an answer: the content of grids that have changed since, and selected members,
 * because the user may have selected another one.
 */
function withoutGrids(answer: JsonObject, changed: readonly GridWidget[]): JsonObject {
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
