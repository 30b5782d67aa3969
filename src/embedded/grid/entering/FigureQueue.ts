import { callPageSafely } from "../../host/events.ts";
import { isSessionLost } from "../../host/failures.ts";
import { answerIfDashboardOpen, watchPageVisibility } from "../../host/page.ts";
import { addressOf, isTemporary, REQUEST_TIMEOUT_MS, requestObject } from "../../host/request.ts";
import type { GridWidget } from "../GridWidget.ts";
import { FigureAnswers, type PendingFigure } from "./FigureAnswers.ts";
import type { FigureEntry } from "./FigureEntry.ts";

interface Figure extends PendingFigure {
  readonly value: number;
  /** Called when the server has saved the figure. `showAnswer` shows the server's answer in the grids. */
  readonly onSaved: (follow: () => void) => void;
  /** Must tell the user that the figure was not saved. */
  readonly onFailed: (failure: unknown) => void;
}

interface Entry extends Figure {
  readonly cell: string;
  /** "held" figures wait to be sent. "late" means that the last figure no longer waits for this answer. */
  state: "held" | "sent" | "late";
  readonly settle: () => void;
}

/**
 * After this time, the last figure no longer waits for an answer. On the slowest connections, answers take
 * about this long.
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
  const line = queues.get(sid) ?? new FigureQueue(sid);
  queues.set(sid, line);
  return line;
}

/**
 * Sends the entered figures of a dashboard. Users type faster than a slow connection delivers answers, so
 * figures don't wait for each other. Only the last one waits until all others are answered. Its answer then
 * contains the results of all figures, such as totals.
 */
export class FigureQueue {
  readonly #sid: string | undefined;
  /** The figures that are not answered yet, in the order in which they were entered. */
  #entries: readonly Entry[] = [];
  /** The entries of all grids on the page. The user may be typing a figure in one of them. */
  #watched: readonly FigureEntry[] = [];
  readonly answers: FigureAnswers;

  constructor(sid: string | undefined) {
    this.#sid = sid;
    this.answers = new FigureAnswers(sid);
    watchPageVisibility({ onTurned: () => this.sendLast(), onClosed: () => this.#sendAll() });
  }

  /** Shows the answers in this grid until the returned function is called. */
  addGrid(grid: GridWidget): () => void {
    const leave = this.answers.addGrid(grid);
    return () => {
      leave();
      this.sendLast();
    };
  }

  /**
   * When the page is closed, the figure that the user is typing in this grid is saved, too. The returned
   * function ends this.
   */
  watchEntry(entering: FigureEntry): () => void {
    this.#watched = [...this.#watched, entering];
    return () => {
      this.#watched = this.#watched.toSpliced(this.#watched.indexOf(entering), 1);
    };
  }

  get isEmpty(): boolean {
    return this.#entries.length === 0;
  }

  /**
   * Returns the last figure that the user has entered for this member and measure, if it is not answered yet.
   */
  findPending(about: object): number | undefined {
    const cell = JSON.stringify(about);
    return this.#entries.findLast((entry) => entry.cell === cell)?.value;
  }

  /** Resolves when the figure is answered. If it was the last one, all grids are up to date by then. */
  send(figure: Figure): Promise<void> {
    return new Promise((settle) => {
      const cell = JSON.stringify(figure.about);
      this.#entries = [...this.#entries, { ...figure, cell, state: "held", settle }];
      this.#sendNext();
    });
  }

  /**
   * Sends the last figure without waiting for the answers to the others. Call when the user may leave the
   * page, or request something else, such as other dates.
   */
  sendLast(): void {
    void this.#continue(true);
  }

  /**
   * Sends everything before the page is closed, even figures that the user is still typing. If several
   * figures for the same cell are waiting, only the last one is sent.
   */
  #sendAll(): void {
    for (const entering of this.#watched) entering.endEntry();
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
      // Never send two figures for the same cell at once, because they could arrive in the wrong order.
      const isNext = this.#entries.find(({ cell }) => cell === entry.cell) === entry;
      if (entry.state === "held" && isNext && !isWaiting) void this.#send(entry);
    }
  }

  async #send(entry: Entry): Promise<void> {
    entry.state = "sent";
    const timer = setTimeout(() => {
      entry.state = "late";
      void this.#continue();
    }, LATE_AFTER_MS);
    // The answer to the last figure may lack the results of the others: some servers send only what each
    // figure has changed, or refuse the last one. So plan to load the grids again.
    if (this.#entries.length > 1) this.answers.markDoubtful(...this.#entries);
    await this.#request(entry);
    clearTimeout(timer);
    this.#entries = this.#entries.filter((other) => other !== entry);
    this.answers.updateCells(entry);
    await this.#continue();
    entry.settle();
  }

  async #continue(isLeaving = false): Promise<void> {
    this.#sendNext(isLeaving);
    if (this.#entries.every(({ state }) => state === "late"))
      await this.answers.reloadOutdatedGrids();
  }

  async #request(figure: Figure): Promise<void> {
    const { about, value, onSaved, onFailed } = figure;
    const body = { ...about, value, dashboardSid: this.#sid };
    const take = this.answers.expectAnswer(figure);
    try {
      const address = addressOf("api", "userdefineddata", "updatedata");
      const signal = AbortSignal.timeout(REQUEST_TIMEOUT_MS);
      const length = this.#entries.reduce((sum, { cell }) => sum + cell.length, 0);
      const keepalive = length <= MAX_KEEPALIVE_LENGTH;
      const asked = requestObject(address, { method: "POST", body, signal, keepalive });
      const answer = await answerIfDashboardOpen(asked, this.#sid);
      if (answer) onSaved(() => take(answer));
    } catch (failure) {
      // The server may have saved the figure, and only its answer was lost. So load the grids again.
      if (isTemporary(failure)) this.answers.markDoubtful(figure);
      // Any further request would open the sign-in page before the user has read which figures are lost. So
      // don't load the grids again.
      if (isSessionLost(Object(failure))) this.answers.clearDoubts();
      callPageSafely(() => onFailed(failure));
    }
  }
}
