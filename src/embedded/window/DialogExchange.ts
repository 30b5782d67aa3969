import { toObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { getMessageOrRedirect, reportFailure } from "../host/failures.ts";
import { UnsavedInput } from "./UnsavedInput.ts";

type SaveRequest = () => Promise<unknown>;
/**
 * Loads the data of a dialog. The signal aborts when the data is no longer needed. May return a message from
 * the server that doesn't prevent the user from continuing.
 */
type LoadRequest = (signal: AbortSignal) => Promise<void> | Promise<string | undefined>;

/**
 * After saving, the page's window may fade out for this time. Further clicks on the save button are then
 * ignored.
 */
const FADE_OUT_MS = 300;

/** Loads and saves the data of a dialog, with the loading state and the error messages. */
export class DialogExchange {
  isReading = false;
  isSaving = false;
  /** Whether the data of the dialog has been loaded. Nothing can be saved before that. */
  isReady: boolean;
  /** The reason for the last failure, for the user. */
  message: string | undefined = undefined;
  /** Whether the dialog is closed, or the page is about to close it. Saving continues. */
  isClosed = false;
  /**
   * True from the click on the save button until the dialog is closed. Not observable, because no view shows
   * it.
   */
  isFinishing = false;
  readonly unsavedInput = new UnsavedInput();
  readonly #loadData: LoadRequest | undefined;
  #isFinal = false;
  #finishedAt = Number.NEGATIVE_INFINITY;
  #reading = new AbortController();
  #lastRead: Promise<unknown> = Promise.resolve();
  #lastSave: Promise<unknown> = Promise.resolve();
  #lastQueued: Promise<unknown> = Promise.resolve();

  /** Without `loadData`, the dialog has nothing to load. */
  constructor(loadData?: LoadRequest) {
    this.#loadData = loadData;
    this.isReady = !loadData;
    observeFields(this, { isFinishing: false });
  }

  get isLoading(): boolean {
    return this.isReading || this.isSaving;
  }

  /** Whether loading has failed, and can be repeated. */
  get canRetry(): boolean {
    return !this.isReady && !this.isLoading && this.message !== undefined && !this.#isFinal;
  }

  /** Whether the user has unsaved input in the open dialog. */
  get hasUnsavedInput(): boolean {
    return this.unsavedInput.hasChanges && !this.isClosed;
  }

  /**
   * Call when the dialog has appeared. It starts loading, and returns the function to call when the dialog
   * disappears.
   */
  open(): () => void {
    this.reopen();
    void this.load();
    return this.close;
  }

  /** Call when the dialog has disappeared. Saving continues. */
  close(): void {
    this.isClosed = true;
    this.#abortReading();
  }

  /** Closes the dialog at the user's request. The page may still keep its window open. */
  closeDialog(close: () => void): void {
    this.isClosed = true;
    close();
  }

  /** Call when the user continues in a dialog that the page has kept open. */
  reopen(): void {
    this.isClosed = false;
  }

  /**
   * Saves, and then closes the dialog, unless the user has already left it. Ignores further calls until this
   * is done. Returns whether it was saved.
   */
  async saveAndClose(
    save: () => Promise<boolean>,
    close: () => void,
    click?: Pick<Event, "timeStamp">,
  ): Promise<boolean> {
    const { unsavedInput } = this;
    // On a busy page, the click may be handled long after it was made.
    const now = click?.timeStamp ?? performance.now();
    const isFading = !unsavedInput.hasChanges && now - this.#finishedAt < FADE_OUT_MS;
    if (this.isFinishing || isFading) return false;
    const { draft } = unsavedInput;
    this.isFinishing = true;
    this.reopen();
    try {
      if (!(await save())) return false;
      if (!this.isClosed) close();
      // The page may keep the dialog open. This content then counts as saved.
      unsavedInput.markSaved(draft);
      this.#finishedAt = performance.now();
      return true;
    } finally {
      this.isFinishing = false;
    }
  }

  load(): Promise<unknown> {
    if (!this.isReady && !this.isReading) {
      this.#lastRead = this.#runRead(
        async (signal) => this.#loadData?.(signal),
        (objection) => {
          this.isReady = true;
          this.message = objection || undefined;
        },
      );
    }
    return this.#lastRead;
  }

  /** Loads again, because the dialog now needs other data. The answer to the previous request is ignored. */
  reload(): Promise<unknown> {
    this.#abortReading();
    this.isReady = false;
    return this.load();
  }

  /** Returns whether the data was saved. If not, the dialog stays open and shows the reason. */
  async save(sendChanges: SaveRequest): Promise<boolean> {
    if (!this.isReady || this.isLoading) return false;
    const saving = this.#save(sendChanges);
    this.#lastSave = saving;
    return saving;
  }

  /**
   * Like `save`, but waits for running requests instead of returning false, so that the change isn't lost.
   */
  saveWhenReady(sendChanges: SaveRequest): Promise<boolean> {
    return this.#runWhenReady(() => this.save(sendChanges));
  }

  /**
   * Loads more data after the initial one. Returns undefined if that fails, or if the dialog has been closed.
   */
  loadMoreWhenReady<Answer>(
    read: (signal: AbortSignal) => Promise<Answer>,
  ): Promise<Answer | undefined> {
    const { signal } = this.#reading;
    const clearMessage = () => {
      this.message = undefined;
    };
    return this.#runWhenReady(async () =>
      this.isReady && !signal.aborted ? this.#runRead(read, clearMessage) : undefined,
    );
  }

  /** Waits until all other work has finished, and repeats the initial loading if it had failed. */
  #runWhenReady<Result>(act: () => Promise<Result>): Promise<Result> {
    const turn = this.#lastQueued.then(async () => {
      while (this.isLoading) await Promise.all([this.#lastRead, this.#lastSave]);
      await this.load();
      return act();
    });
    this.#lastQueued = turn;
    return turn;
  }

  /** Runs a request, and shows its failure. After an abort, its result is ignored. */
  async #runRead<Answer>(
    read: (signal: AbortSignal) => Promise<Answer>,
    applyAnswer: (answer: Answer) => void,
  ): Promise<Answer | undefined> {
    const { signal } = this.#reading;
    this.isReading = true;
    try {
      const answer = await read(signal);
      if (signal.aborted) return undefined;
      applyAnswer(answer);
      return answer;
    } catch (failure) {
      if (!signal.aborted) this.#showFailure(failure);
      return undefined;
    } finally {
      if (!signal.aborted) this.isReading = false;
    }
  }

  #abortReading(): void {
    this.#reading.abort();
    this.#reading = new AbortController();
    this.isReading = false;
  }

  async #save(sendChanges: SaveRequest): Promise<boolean> {
    this.isSaving = true;
    try {
      await sendChanges();
      this.message = undefined;
      return true;
    } catch (failure) {
      if (this.isClosed) reportFailure(failure);
      else this.#showFailure(failure);
      return false;
    } finally {
      this.isSaving = false;
    }
  }

  #showFailure(failure: unknown): void {
    this.message = getMessageOrRedirect(failure);
    this.#isFinal = toObject(failure).isFinal === true;
  }
}
