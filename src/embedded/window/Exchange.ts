import { makeAutoObservable } from "mobx";
import { toObject } from "../../shared/core/json.ts";
import { settleFailure } from "../host/failures.ts";

type Work = () => Promise<unknown>;
/** With a signal that tells when nobody waits for it any more. */
type Read = (signal: AbortSignal) => Promise<unknown>;

/** What a dialog reads from the server and saves there, with one way to wait and to fail for all. */
export class Exchange {
  isLoading = false;
  /** What a dialog needs to know is there. Before that, nothing can be saved. */
  isReady: boolean;
  /** Why the last attempt has failed, for the user. */
  message: string | undefined = undefined;
  readonly #read: Read | undefined;
  #isFinal = false;
  #reading = new AbortController();
  #underWay: Promise<unknown> = Promise.resolve();
  #lastTurn: Promise<unknown> = Promise.resolve();

  /** Without `read`, all is known from the start. */
  constructor(read?: Read) {
    this.#read = read;
    this.isReady = !read;
    makeAutoObservable(this, {}, { autoBind: true });
  }

  /** The reading has failed, and can be tried again. */
  get canRetry(): boolean {
    return !this.isReady && !this.isLoading && this.message !== undefined && !this.#isFinal;
  }

  async load(): Promise<void> {
    const read = this.#read;
    if (!read || this.isReady || this.isLoading) return;
    const { signal } = this.#reading;
    const isRead = await this.#attempt(() => read(signal), signal);
    if (!signal.aborted) this.isReady = isRead;
  }

  /** What there is to read is another now. A late answer to the question before changes nothing. */
  async reload(): Promise<void> {
    this.#reading.abort();
    this.#reading = new AbortController();
    this.isReady = false;
    this.isLoading = false;
    await this.load();
  }

  /** Says whether it was saved. If not, the dialog stays as it is, and tells why. */
  async save(write: Work): Promise<boolean> {
    if (!this.isReady || this.isLoading) return false;
    return this.#attempt(write);
  }

  /** For what must not get lost: waits its turn, and reads first what could not be read before. */
  saveInTurn(write: Work): Promise<boolean> {
    const turn = this.#lastTurn.then(async () => {
      while (this.isLoading) await this.#underWay;
      await this.load();
      return this.save(write);
    });
    this.#lastTurn = turn;
    return turn;
  }

  #attempt(work: Work, signal?: AbortSignal): Promise<boolean> {
    const attempt = this.#try(work, signal);
    this.#underWay = attempt;
    return attempt;
  }

  async #try(work: Work, signal: AbortSignal | undefined): Promise<boolean> {
    this.isLoading = true;
    try {
      await work();
      if (!signal?.aborted) this.message = undefined;
      return true;
    } catch (failure) {
      if (signal?.aborted) return false;
      this.message = settleFailure(failure);
      this.#isFinal = toObject(failure).isFinal === true;
      return false;
    } finally {
      if (!signal?.aborted) this.isLoading = false;
    }
  }
}
