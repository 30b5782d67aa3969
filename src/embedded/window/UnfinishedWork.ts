import { compareStructural } from "mobx";

/**
 * What a user enters in a dialog. It counts from the first key or click there: before that, only the
 * dialog itself has filled it in.
 */
export class UnfinishedWork {
  /** What stands in the dialog now. It is replaced with each change, never changed itself. */
  draft: unknown;
  #start: { readonly draft: unknown } | undefined;

  get hasBegun(): boolean {
    return this.#start !== undefined;
  }

  /** It would be lost with the dialog. */
  get exists(): boolean {
    return this.#start !== undefined && !compareStructural(this.#start.draft, this.draft);
  }

  /** What stood in the dialog when it was saved last, or before anything was entered. */
  get kept(): unknown {
    return this.#start?.draft;
  }

  readonly begin = (): void => {
    this.#start ??= { draft: this.draft };
  };

  /** So much of it the server has by now. */
  keep(draft: unknown): void {
    this.#start = { draft };
  }

  /** The dialog begins anew. */
  reset(): void {
    this.#start = undefined;
  }
}
