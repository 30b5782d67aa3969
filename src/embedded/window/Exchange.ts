import { toObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { reportFailure, settleFailure } from "../host/failures.ts";
import { UnfinishedWork } from "./UnfinishedWork.ts";

type Work = () => Promise<unknown>;
/**
 * With a signal that tells when nobody waits for it any more. It may give an objection of the server,
 * with which the user can go on all the same.
 */
type Read = (signal: AbortSignal) => Promise<void> | Promise<string | undefined>;

/** The page's window may fade out. Clicks on it meanwhile were meant for the dialog as it was. */
const FADING_MS = 300;

/** What a dialog reads from the server and saves there, with one way to wait and to fail for all. */
export class Exchange {
  isReading = false;
  isSaving = false;
  /** What a dialog needs to know is there. Before that, nothing can be saved. */
  isReady: boolean;
  /** Why the last attempt has failed, for the user. */
  message: string | undefined = undefined;
  /** The dialog is gone, or its page is about to close it. What it has begun to save goes on. */
  hasLeft = false;
  /** From the wish to save until the dialog is closed. No view follows it. */
  isFinishing = false;
  /** What its user enters. */
  readonly work = new UnfinishedWork();
  readonly #read: Read | undefined;
  #isFinal = false;
  #finishedAt = Number.NEGATIVE_INFINITY;
  #reading = new AbortController();
  #lastRead: Promise<unknown> = Promise.resolve();
  #lastSave: Promise<unknown> = Promise.resolve();
  #lastTurn: Promise<unknown> = Promise.resolve();

  /** Without `read`, all is known from the start. */
  constructor(read?: Read) {
    this.#read = read;
    this.isReady = !read;
    observeFields(this, { isFinishing: false });
  }

  get isLoading(): boolean {
    return this.isReading || this.isSaving;
  }

  /** The reading has failed, and can be tried again. */
  get canRetry(): boolean {
    return !this.isReady && !this.isLoading && this.message !== undefined && !this.#isFinal;
  }

  /** Its user is still in the middle of it. */
  get isWorkedOn(): boolean {
    return this.work.exists && !this.hasLeft;
  }

  /** Reads for a dialog that has appeared. It calls what it gets when it goes. */
  open(): () => void {
    this.stay();
    void this.load();
    return this.close;
  }

  /** The dialog is gone. */
  close(): void {
    this.hasLeft = true;
    this.#giveUpReading();
  }

  /** The user wants to leave. A page may keep the dialog open all the same. */
  leave(close: () => void): void {
    this.hasLeft = true;
    close();
  }

  /** Where the page has kept the dialog open, its user goes on. */
  stay(): void {
    this.hasLeft = false;
  }

  /**
   * Does what a dialog is for, once, and closes it then, unless its user has left meanwhile. Says whether
   * it is done.
   */
  async finish(
    act: () => Promise<boolean>,
    close: () => void,
    click?: Pick<Event, "timeStamp">,
  ): Promise<boolean> {
    const { work } = this;
    // A busy page hears a click long after it was made.
    const now = click?.timeStamp ?? performance.now();
    const isFading = !work.exists && now - this.#finishedAt < FADING_MS;
    if (this.isFinishing || isFading) return false;
    const { draft } = work;
    this.isFinishing = true;
    this.stay();
    try {
      if (!(await act())) return false;
      if (!this.hasLeft) close();
      // The page may leave the dialog open.
      work.keep(draft);
      this.#finishedAt = performance.now();
      return true;
    } finally {
      this.isFinishing = false;
    }
  }

  load(): Promise<unknown> {
    if (!this.isReady && !this.isReading) {
      this.#lastRead = this.#follow(
        async (signal) => this.#read?.(signal),
        (objection) => {
          this.isReady = true;
          this.message = objection || undefined;
        },
      );
    }
    return this.#lastRead;
  }

  /** What there is to read is another now. A late answer to the question before changes nothing. */
  reload(): Promise<unknown> {
    this.#giveUpReading();
    this.isReady = false;
    return this.load();
  }

  /** Says whether it was saved. If not, the dialog stays as it is, and tells why. */
  async save(write: Work): Promise<boolean> {
    if (!this.isReady || this.isLoading) return false;
    const saving = this.#save(write);
    this.#lastSave = saving;
    return saving;
  }

  /** For what must not get lost. */
  saveInTurn(write: Work): Promise<boolean> {
    return this.#takeTurn(() => this.save(write));
  }

  /** For what is asked for later on. Gives nothing if that fails, or the dialog has gone meanwhile. */
  readInTurn<Answer>(read: (signal: AbortSignal) => Promise<Answer>): Promise<Answer | undefined> {
    const { signal } = this.#reading;
    const take = () => {
      this.message = undefined;
    };
    return this.#takeTurn(async () =>
      this.isReady && !signal.aborted ? this.#follow(read, take) : undefined,
    );
  }

  /** Waits for all that is under way, and reads first what could not be read before. */
  #takeTurn<Result>(act: () => Promise<Result>): Promise<Result> {
    const turn = this.#lastTurn.then(async () => {
      while (this.isLoading) await Promise.all([this.#lastRead, this.#lastSave]);
      await this.load();
      return act();
    });
    this.#lastTurn = turn;
    return turn;
  }

  /** Once it is given up, nobody hears what becomes of it. */
  async #follow<Answer>(
    read: (signal: AbortSignal) => Promise<Answer>,
    take: (answer: Answer) => void,
  ): Promise<Answer | undefined> {
    const { signal } = this.#reading;
    this.isReading = true;
    try {
      const answer = await read(signal);
      if (signal.aborted) return undefined;
      take(answer);
      return answer;
    } catch (failure) {
      if (!signal.aborted) this.#explain(failure);
      return undefined;
    } finally {
      if (!signal.aborted) this.isReading = false;
    }
  }

  #giveUpReading(): void {
    this.#reading.abort();
    this.#reading = new AbortController();
    this.isReading = false;
  }

  async #save(write: Work): Promise<boolean> {
    this.isSaving = true;
    try {
      await write();
      this.message = undefined;
      return true;
    } catch (failure) {
      if (this.hasLeft) reportFailure(failure);
      else this.#explain(failure);
      return false;
    } finally {
      this.isSaving = false;
    }
  }

  #explain(failure: unknown): void {
    this.message = settleFailure(failure);
    this.#isFinal = toObject(failure).isFinal === true;
  }
}
