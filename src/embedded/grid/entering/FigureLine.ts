import { type JsonObject, toObject, toObjects } from "../../../shared/core/json.ts";
import { callPage, tellPage } from "../../host/events.ts";
import { isSessionLost } from "../../host/failures.ts";
import { isSameId } from "../../host/HostApi.ts";
import { forOpenDashboard, watchDashboard, watchLeaving } from "../../host/page.ts";
import { addressOf, isPassing, LONGEST_WORK_MS, requestFields } from "../../host/request.ts";
import type { GridWidget } from "../GridWidget.ts";
import { hasMeasure } from "./describeFigure.ts";
import type { Entering } from "./Entering.ts";

/** A figure that was entered in one of the grids. */
interface Figure {
  readonly value: number;
  /** The member and the measure that it is for, as the server is told. */
  readonly about: { readonly measureName: unknown };
  /** The row that it stands in, as grids know it. */
  readonly rowKey: string;
  /** Tells its user that it is not saved. */
  readonly explain: (failure: unknown) => void;
}

interface Entry extends Figure {
  readonly cell: string;
  /** Nobody waits any longer for the answer to a late one. */
  state: "held" | "sent" | "late";
  readonly settle: () => void;
}

/** On the slowest lines, answers need about as long. */
const PATIENCE_MS = 10_000;
/** Letters of all that is on its way. Browsers let 64 kB go on without its page, and refuse the rest. */
const MOST_KEPT = 30_000;

const lines = new Map<string | undefined, FigureLine>();

/** The one that leads to the server for all grids of a dashboard. */
export function lineTo(sid: string | undefined): FigureLine {
  const line = lines.get(sid) ?? new FigureLine(sid);
  lines.set(sid, line);
  return line;
}

/**
 * The figures of a dashboard on their way to the server. People enter them faster than a slow line brings
 * answers, so none waits for the one before, and what the server tells with one may lack another. Only the
 * last one is held until all others are answered: what all widgets show then follows from each of them.
 */
export class FigureLine {
  readonly #sid: string | undefined;
  /** As they were entered, until they are answered. */
  #entries: readonly Entry[] = [];
  /** One for each time that a grid is on the page. The same figure may stand in several. */
  #drawn: readonly GridWidget[] = [];
  /** Where a figure may be open. */
  #watched: readonly Entering[] = [];
  /** Those that were not told all. They ask for it once all figures are settled. */
  readonly #behind = new Set<GridWidget>();
  /** So may be all that show one of these measures. */
  readonly #unsure = new Set<unknown>();
  #sent = 0;
  /** The last one whose answer was shown. */
  shown = 0;
  /** The page is just told what follows from a figure. */
  isTelling = false;

  constructor(sid: string | undefined) {
    this.#sid = sid;
    watchLeaving({ onTurned: () => this.#letGo(), onClosed: () => this.#sendAll() });
  }

  /** The grid follows all figures until the returned function is called. */
  join(grid: GridWidget): () => void {
    this.#drawn = [...this.#drawn, grid];
    return () => {
      this.#drawn = this.#drawn.toSpliced(this.#drawn.indexOf(grid), 1);
      this.#letGo();
    };
  }

  /** What is open there goes to the server when the page is closed, until the returned function is called. */
  watch(entering: Entering): () => void {
    this.#watched = [...this.#watched, entering];
    return () => {
      this.#watched = this.#watched.toSpliced(this.#watched.indexOf(entering), 1);
    };
  }

  get isEmpty(): boolean {
    return this.#entries.length === 0;
  }

  /** What was entered last for a member and a measure. */
  find(about: object): number | undefined {
    const cell = JSON.stringify(about);
    return this.#entries.findLast((entry) => entry.cell === cell)?.value;
  }

  /** Ends when it is settled, and all that is on show with it. */
  send(figure: Figure): Promise<void> {
    return new Promise((settle) => {
      const cell = JSON.stringify(figure.about);
      this.#entries = [...this.#entries, { ...figure, cell, state: "held", settle }];
      this.#sendNext();
    });
  }

  /** The last one is held no longer: its user may not come back. */
  #letGo(): void {
    this.#sendNext(true);
  }

  /** What is still being entered or held would go with the page. Of each cell, only the last one counts. */
  #sendAll(): void {
    for (const entering of this.#watched) entering.leave();
    const last = new Map(this.#entries.map((entry) => [entry.cell, entry]));
    this.#entries = this.#entries.filter(
      (entry) => entry.state !== "held" || entry === last.get(entry.cell),
    );
    for (const entry of this.#entries) if (entry.state === "held") void this.#send(entry);
  }

  #sendNext(isLeaving = false): void {
    for (const [index, entry] of this.#entries.entries()) {
      const isLast = index === this.#entries.length - 1 && !isLeaving;
      const isWaiting = isLast && this.#entries.some(({ state }) => state === "sent");
      // Two for one cell could reach the server in the other order.
      const isNext = this.#entries.find(({ cell }) => cell === entry.cell) === entry;
      if (entry.state === "held" && isNext && !isWaiting) void this.#send(entry);
    }
  }

  async #send(entry: Entry): Promise<void> {
    entry.state = "sent";
    const timer = setTimeout(() => {
      entry.state = "late";
      void this.#goOn();
    }, PATIENCE_MS);
    // Some servers tell only what each figure has changed, and the last one may be refused.
    if (this.#entries.length > 1) this.#doubt(...this.#entries);
    this.#sent += 1;
    await this.#ask(entry, this.#sent);
    clearTimeout(timer);
    this.#entries = this.#entries.filter((other) => other !== entry);
    // Their cells have shown what was entered.
    for (const { rows } of this.#drawn) rows.update();
    await this.#goOn();
    entry.settle();
  }

  async #goOn(): Promise<void> {
    this.#sendNext();
    if (this.#entries.every(({ state }) => state === "late")) await this.#catchUp();
  }

  async #ask(figure: Figure, turn: number): Promise<void> {
    const { about, value, explain } = figure;
    const body = { ...about, value, dashboardSid: this.#sid };
    const known = new Map(this.#drawn.map((grid) => [grid, grid.sentFigures.changes]));
    try {
      const address = addressOf("api", "userdefineddata", "updatedata");
      const signal = AbortSignal.timeout(LONGEST_WORK_MS);
      const length = this.#entries.reduce((sum, { cell }) => sum + cell.length, 0);
      const keepalive = length <= MOST_KEPT;
      const asked = requestFields(address, { method: "POST", body, signal, keepalive });
      const answer = await forOpenDashboard(asked, this.#sid);
      if (!answer) return;
      // What was shown since may lack it.
      if (turn < this.shown) return this.#doubt(figure);
      this.shown = turn;
      this.#show(answer, figure, (grid) => known.get(grid) !== grid.sentFigures.changes);
    } catch (failure) {
      // The answer alone may have been lost.
      if (isPassing(failure)) this.#doubt(figure);
      // Any question leads to the sign-in, before its user has read which figures are lost.
      if (isSessionLost(Object(failure))) this.#trust();
      callPage(() => explain(failure));
    }
  }

  /** Grids that have changed otherwise since then show it only when it comes anew. */
  #show(answer: JsonObject, figure: Figure, hasChanged: (grid: GridWidget) => boolean): void {
    const { about, rowKey } = figure;
    const changed = this.#drawn.filter((grid) => findGrid(answer, grid) && hasChanged(grid));
    const concerned = this.#drawn.filter((grid) => hasMeasure(grid, new Set([about.measureName])));
    const findRow = (grid: GridWidget) => grid.findLine(rowKey)?.top.row;
    const rows = concerned.map(findRow);
    this.tell(() => tellPage("processDashboardContext", withoutGrids(answer, changed)));
    // Servers may tell nothing at all or, of a grid without end, the part that was looked at last.
    const isMissing = (grid: GridWidget, index: number) =>
      !answer.widgets || (rows[index] && rows[index] === findRow(grid));
    const missing = concerned.filter(isMissing);
    for (const grid of [...changed, ...missing]) this.#behind.add(grid);
  }

  tell(tell: () => void): void {
    this.isTelling = true;
    tell();
    this.isTelling = false;
  }

  #doubt(...figures: readonly Figure[]): void {
    for (const { about } of figures) this.#unsure.add(about.measureName);
  }

  /** What is on show stays as it is. */
  #trust(): void {
    this.#behind.clear();
    this.#unsure.clear();
  }

  async #catchUp(): Promise<void> {
    const behind = this.#drawn.filter(
      (grid) => this.#behind.has(grid) || hasMeasure(grid, this.#unsure),
    );
    this.#trust();
    if (!watchDashboard(this.#sid)()) return;
    await Promise.all(behind.map(({ sentFigures }) => sentFigures.catchUp()));
  }
}

function findGrid(answer: JsonObject, { host }: GridWidget): unknown {
  return toObjects(answer.widgets).find(({ id }) => isSameId(id, host.widgetId))?.swapGrid;
}

/** What holds of an answer where some grids have changed since it was asked for. */
function withoutGrids(answer: JsonObject, changed: readonly GridWidget[]): JsonObject {
  const widgets = toObjects(answer.widgets).map((widget) => {
    const { swapGrid, ...others } = widget;
    if (changed.some(({ host }) => isSameId(widget.id, host.widgetId))) return others;
    const { paging, ...grid } = toObject(swapGrid);
    // Without rows, it is the place of some that are still to come.
    return paging && !grid.records ? { ...others, swapGrid: grid } : widget;
  });
  return { ...answer, ...(answer.widgets !== undefined && { widgets }) };
}
