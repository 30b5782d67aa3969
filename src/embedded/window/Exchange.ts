import { makeAutoObservable } from "mobx";
import { explainFailure, redirectToLoginOnAuthError } from "../host/failures.ts";

type Work = () => Promise<unknown>;

/** What a dialog reads from the server and saves there, with one way to wait and to fail for all. */
export class Exchange {
  isLoading = false;
  /** What a dialog needs to know is there. Before that, nothing can be saved. */
  isReady: boolean;
  /** Why the last attempt has failed, for the user. */
  message: string | undefined = undefined;
  readonly #read: Work | undefined;

  /** Without `read`, all is known from the start. */
  constructor(read?: Work) {
    this.#read = read;
    this.isReady = !read;
    makeAutoObservable(this, {}, { autoBind: true });
  }

  /** The reading has failed, and can be tried again. */
  get canRetry(): boolean {
    return !this.isReady && !this.isLoading && this.message !== undefined;
  }

  async load(): Promise<void> {
    if (!this.#read || this.isReady || this.isLoading) return;
    this.isReady = await this.#attempt(this.#read);
  }

  /** Says whether it was saved. If not, the dialog stays as it is, and tells why. */
  async save(write: Work): Promise<boolean> {
    if (!this.isReady || this.isLoading) return false;
    return this.#attempt(write);
  }

  async #attempt(work: Work): Promise<boolean> {
    this.isLoading = true;
    try {
      await work();
      this.message = undefined;
      return true;
    } catch (failure) {
      redirectToLoginOnAuthError(Object(failure));
      this.message = explainFailure(failure);
      return false;
    } finally {
      this.isLoading = false;
    }
  }
}
