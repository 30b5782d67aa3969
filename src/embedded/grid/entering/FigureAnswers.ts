import { type JsonObject, toObject, toObjects } from "../../../shared/core/json.ts";
import { tellPage } from "../../host/events.ts";
import { isSameId } from "../../host/HostApi.ts";
import { watchDashboard } from "../../host/page.ts";
import type { GridWidget } from "../GridWidget.ts";
import { hasMeasure } from "./describeFigure.ts";

/** What an answer has to do with a figure. */
export interface AnsweredFigure {
  /** The member and the measure that it is for, as the server is told. */
  readonly about: { readonly measureName: unknown };
  /** The row that it stands in, as grids know it. */
  readonly rowKey: string;
}

/**
 * What the server tells of the figures of a dashboard, and what its grids show of that. The same figure may
 * stand in several. What was told with one figure may lack another, and servers need not tell all.
 */
export class FigureAnswers {
  readonly #sid: string | undefined;
  /** One for each time that a grid is on the page. */
  #drawn: readonly GridWidget[] = [];
  /** Those that were not told all. They ask for it once nobody waits for a figure any more. */
  readonly #behind = new Set<GridWidget>();
  /** So may be all that show one of these measures. */
  readonly #unsure = new Set<unknown>();
  #asked = 0;
  /** The last figure whose answer was shown, by its turn. */
  shown = 0;
  /** The page is just told what follows from a figure. */
  isTelling = false;

  constructor(sid: string | undefined) {
    this.#sid = sid;
  }

  /** The grid follows all figures until the returned function is called. */
  join(grid: GridWidget): () => void {
    this.#drawn = [...this.#drawn, grid];
    return () => {
      this.#drawn = this.#drawn.toSpliced(this.#drawn.indexOf(grid), 1);
    };
  }

  /** A figure is on its way. Gives what takes over the answer to it. */
  expect(figure: AnsweredFigure): (answer: JsonObject) => void {
    this.#asked += 1;
    const turn = this.#asked;
    const known = new Map(this.#drawn.map((grid) => [grid, grid.sentFigures.changes]));
    return (answer) => {
      // What was shown since may lack it.
      if (turn < this.shown) return this.doubt(figure);
      this.shown = turn;
      this.#show(answer, figure, (grid) => known.get(grid) !== grid.sentFigures.changes);
    };
  }

  /** Grids that have changed otherwise since then show it only when it comes anew. */
  #show(answer: JsonObject, figure: AnsweredFigure, hasChanged: (grid: GridWidget) => boolean) {
    const { rowKey } = figure;
    const changed = this.#drawn.filter((grid) => findGrid(answer, grid) && hasChanged(grid));
    const concerned = this.#listConcerned(figure);
    const findRow = (grid: GridWidget) => grid.findLine(rowKey)?.top.row;
    const rows = concerned.map(findRow);
    this.tell(() => tellPage("processDashboardContext", withoutGrids(answer, changed)));
    // Servers may tell nothing at all or, of a grid without end, the part that was looked at last.
    const isMissing = (grid: GridWidget, index: number) =>
      !answer.widgets || (rows[index] && rows[index] === findRow(grid));
    const missing = concerned.filter(isMissing);
    for (const grid of [...changed, ...missing]) this.#behind.add(grid);
  }

  /** The grids that may show the figure. Another drawing of all others would keep the next key waiting. */
  #listConcerned({ about }: AnsweredFigure): readonly GridWidget[] {
    return this.#drawn.filter((grid) => hasMeasure(grid, new Set([about.measureName])));
  }

  tell(tell: () => void): void {
    this.isTelling = true;
    tell();
    this.isTelling = false;
  }

  /** What is on show may lack these. */
  doubt(...figures: readonly AnsweredFigure[]): void {
    for (const { about } of figures) this.#unsure.add(about.measureName);
  }

  /** What is on show stays as it is. */
  trust(): void {
    this.#behind.clear();
    this.#unsure.clear();
  }

  /** A figure has been answered, or refused. Its cell has shown what was entered. */
  update(figure: AnsweredFigure): void {
    for (const { rows } of this.#listConcerned(figure)) rows.update();
  }

  /** All figures are settled, or so late that nobody waits for them. */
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
 * What holds of an answer where some grids have changed since it was asked for. A figure selects no member, and
 * another one may be selected by now.
 */
function withoutGrids(answer: JsonObject, changed: readonly GridWidget[]): JsonObject {
  const widgets = toObjects(answer.widgets).map(({ selectedMember: _, ...widget }) => {
    const { swapGrid, ...others }: JsonObject = widget;
    if (changed.some(({ host }) => isSameId(widget.id, host.widgetId))) return others;
    const { paging, ...grid } = toObject(swapGrid);
    // Without rows, it is the place of some that are still to come.
    return paging && !grid.records ? { ...others, swapGrid: grid } : widget;
  });
  return { ...answer, ...(answer.widgets !== undefined && { widgets }) };
}
