import { callPageSafely } from "../../host/events.ts";
import { isSessionLost } from "../../host/failures.ts";
import { answerIfDashboardOpen, watchPageVisibility } from "../../host/page.ts";
import {
  buildServerAddress,
  isTemporaryFailure,
  REQUEST_TIMEOUT_MS,
  requestObject,
} from "../../host/request.ts";
import type { GridWidget } from "../GridWidget.ts";
import { FigureAnswers, type PendingFigure } from "./FigureAnswers.ts";
import type { FigureEntry } from "./FigureEntry.ts";

interface Figure extends PendingFigure {
  readonly value: number;
  /**
   * Called when the server has saved the figure. Call `showAnswer` to show the server's answer in the grids.
   */
  readonly onSaved: (showAnswer: () => void) => void;
  /** Called when the figure could not be saved. Must tell the user. */
  readonly onFailed: (failure: unknown) => void;
}

interface QueuedFigure extends Figure {
  readonly cellId: string;
  /**
   * "held": not sent yet. "sent": waiting for the answer. "late": the answer takes so long that the last
   * figure is sent without it.
   */
  state: "held" | "sent" | "late";
  readonly resolve: () => void;
}

/**
 * If an answer takes longer than this, the last figure is sent without it. On the slowest connections,
 * answers take about this long.
 */
const LATE_AFTER_MS = 10_000;
/**
 * The maximum length of all running requests with `keepalive`, in characters. These requests continue after
 * the page is closed, but browsers refuse more than 64 kB.
 */
const MAX_KEEPALIVE_LENGTH = 30_000;

const queues = new Map<string | undefined, FigureQueue>();

/** Returns the queue that all grids of a dashboard share. */
export function figureQueueOf(sid: string | undefined): FigureQueue {
  const queue = queues.get(sid) ?? new FigureQueue(sid);
  queues.set(sid, queue);
  return queue;
}

/**
 * Sends the entered figures of a dashboard. Users type faster than a slow connection delivers answers, so
 * figures don't wait for each other. Only the last one waits until all others are answered. Its answer then
 * contains the results of all figures, such as totals.
 */
export class FigureQueue {
  readonly #sid: string | undefined;
  /** The figures that are not answered yet, in the order in which they were entered. */
  #figures: readonly QueuedFigure[] = [];
  /** The entry states of all grids on the page. The user may be typing a figure in one of them. */
  #openEntries: readonly FigureEntry[] = [];
  readonly answers: FigureAnswers;

  constructor(sid: string | undefined) {
    this.#sid = sid;
    this.answers = new FigureAnswers(sid);
    watchPageVisibility({ onTurned: () => this.sendLastFigure(), onClosed: () => this.#sendAll() });
  }

  /** The answers to figures are also shown in this grid, until the returned function is called. */
  addGrid(grid: GridWidget): () => void {
    const leave = this.answers.addGrid(grid);
    return () => {
      leave();
      this.sendLastFigure();
    };
  }

  /**
   * If the page is closed while the user is typing a figure in this grid, the figure is saved. The returned
   * function ends this.
   */
  saveDraftOnPageClose(figureEntry: FigureEntry): () => void {
    this.#openEntries = [...this.#openEntries, figureEntry];
    return () => {
      this.#openEntries = this.#openEntries.toSpliced(this.#openEntries.indexOf(figureEntry), 1);
    };
  }

  get isEmpty(): boolean {
    return this.#figures.length === 0;
  }

  /**
   * Returns the figure that the user has last entered for this member and measure. Undefined if the server
   * has answered it.
   */
  findPendingValue(identity: object): number | undefined {
    const cellId = JSON.stringify(identity);
    return this.#figures.findLast((entry) => entry.cellId === cellId)?.value;
  }

  /**
   * Sends a figure. Resolves when it is answered. If it was the last one, all grids are up to date by then.
   */
  send(figure: Figure): Promise<void> {
    return new Promise((resolve) => {
      const cellId = JSON.stringify(figure.identity);
      this.#figures = [...this.#figures, { ...figure, cellId, state: "held", resolve }];
      this.#sendReadyFigures();
    });
  }

  /**
   * Sends the last figure without waiting for the answers to the others. Call when the user may leave the
   * page, or request something else, such as other dates.
   */
  sendLastFigure(): void {
    void this.#sendReadyFiguresOrReload(true);
  }

  /**
   * Sends everything before the page is closed, even figures that the user is still typing. If several
   * figures for the same cell are waiting, only the last one is sent.
   */
  #sendAll(): void {
    for (const figureEntry of this.#openEntries) figureEntry.endEntry();
    const last = new Map(this.#figures.map((entry) => [entry.cellId, entry]));
    this.#figures = this.#figures.filter(
      (entry) => entry.state !== "held" || entry === last.get(entry.cellId),
    );
    for (const entry of this.#figures) if (entry.state === "held") void this.#send(entry);
  }

  #sendReadyFigures(mustSendLast = false): void {
    for (const [index, entry] of this.#figures.entries()) {
      const isLast = index === this.#figures.length - 1 && !mustSendLast;
      const isWaiting = isLast && this.#figures.some(({ state }) => state === "sent");
      // Never send two figures for the same cell at once, because they could arrive in the wrong order.
      const isNext = this.#figures.find(({ cellId }) => cellId === entry.cellId) === entry;
      if (entry.state === "held" && isNext && !isWaiting) void this.#send(entry);
    }
  }

  async #send(entry: QueuedFigure): Promise<void> {
    entry.state = "sent";
    const timer = setTimeout(() => {
      entry.state = "late";
      void this.#sendReadyFiguresOrReload();
    }, LATE_AFTER_MS);
    // The answer to the last figure may lack the results of the others, because some servers send only what
    // this figure has changed, or refuse it. So plan to load the grids again.
    if (this.#figures.length > 1) this.answers.planReloadFor(...this.#figures);
    await this.#requestSave(entry);
    clearTimeout(timer);
    this.#figures = this.#figures.filter((other) => other !== entry);
    this.answers.redrawFigure(entry);
    await this.#sendReadyFiguresOrReload();
    entry.resolve();
  }

  async #sendReadyFiguresOrReload(mustSendLast = false): Promise<void> {
    this.#sendReadyFigures(mustSendLast);
    if (this.#figures.every(({ state }) => state === "late"))
      await this.answers.reloadOutdatedGrids();
  }

  async #requestSave(figure: Figure): Promise<void> {
    const { identity, value, onSaved, onFailed } = figure;
    const body = { ...identity, value, dashboardSid: this.#sid };
    const showAnswer = this.answers.expectAnswer(figure);
    try {
      const address = buildServerAddress("api", "userdefineddata", "updatedata");
      const signal = AbortSignal.timeout(REQUEST_TIMEOUT_MS);
      const length = this.#figures.reduce((sum, { cellId }) => sum + cellId.length, 0);
      const keepalive = length <= MAX_KEEPALIVE_LENGTH;
      const pendingAnswer = requestObject(address, { method: "POST", body, signal, keepalive });
      const answer = await answerIfDashboardOpen(pendingAnswer, this.#sid);
      if (answer) onSaved(() => showAnswer(answer));
    } catch (failure) {
      // The server may have saved the figure, and only its answer was lost. So load the grids again.
      if (isTemporaryFailure(failure)) this.answers.planReloadFor(figure);
      // The session is lost, so any further request would open the sign-in page before the user has read
      // which figures were not saved. So don't load the grids again.
      if (isSessionLost(Object(failure))) this.answers.cancelPlannedReloads();
      callPageSafely(() => onFailed(failure));
    }
  }
}
