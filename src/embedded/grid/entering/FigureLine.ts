import { callPage } from "../../host/events.ts";
import { isSessionLost } from "../../host/failures.ts";
import { forOpenDashboard, watchLeaving } from "../../host/page.ts";
import { addressOf, isPassing, LONGEST_WORK_MS, requestFields } from "../../host/request.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { Entering } from "./Entering.ts";
import { type AnsweredFigure, FigureAnswers } from "./FigureAnswers.ts";

/** A figure that was entered in one of the grids. */
interface Figure extends AnsweredFigure {
  readonly value: number;
  /** The server has taken it. `follow` shows what it tells of that. */
  readonly keep: (follow: () => void) => void;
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
 * answers, so none waits for the one before. Only the last one is held until all others are answered: what
 * all widgets show then follows from each of them.
 */
export class FigureLine {
  readonly #sid: string | undefined;
  /** As they were entered, until they are answered. */
  #entries: readonly Entry[] = [];
  /** Where a figure may be open. */
  #watched: readonly Entering[] = [];
  readonly answers: FigureAnswers;

  constructor(sid: string | undefined) {
    this.#sid = sid;
    this.answers = new FigureAnswers(sid);
    watchLeaving({ onTurned: () => this.letGo(), onClosed: () => this.#sendAll() });
  }

  /** The grid follows all figures until the returned function is called. */
  join(grid: GridWidget): () => void {
    const leave = this.answers.join(grid);
    return () => {
      leave();
      this.letGo();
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

  /** The last one is held no longer: its user may not come back, or ask for other dates next. */
  letGo(): void {
    void this.#goOn(true);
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
    if (this.#entries.length > 1) this.answers.doubt(...this.#entries);
    await this.#ask(entry);
    clearTimeout(timer);
    this.#entries = this.#entries.filter((other) => other !== entry);
    this.answers.update(entry);
    await this.#goOn();
    entry.settle();
  }

  async #goOn(isLeaving = false): Promise<void> {
    this.#sendNext(isLeaving);
    if (this.#entries.every(({ state }) => state === "late")) await this.answers.catchUp();
  }

  async #ask(figure: Figure): Promise<void> {
    const { about, value, keep, explain } = figure;
    const body = { ...about, value, dashboardSid: this.#sid };
    const take = this.answers.expect(figure);
    try {
      const address = addressOf("api", "userdefineddata", "updatedata");
      const signal = AbortSignal.timeout(LONGEST_WORK_MS);
      const length = this.#entries.reduce((sum, { cell }) => sum + cell.length, 0);
      const keepalive = length <= MOST_KEPT;
      const asked = requestFields(address, { method: "POST", body, signal, keepalive });
      const answer = await forOpenDashboard(asked, this.#sid);
      if (answer) keep(() => take(answer));
    } catch (failure) {
      // The answer alone may have been lost.
      if (isPassing(failure)) this.answers.doubt(figure);
      // Any question leads to the sign-in, before its user has read which figures are lost.
      if (isSessionLost(Object(failure))) this.answers.trust();
      callPage(() => explain(failure));
    }
  }
}
