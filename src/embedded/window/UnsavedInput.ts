import { compareStructural } from "mobx";

/**
 * The user's unsaved input in a dialog. Changes before the first key or click don't count, because the dialog
 * itself made them.
 */
export class UnsavedInput {
  /** The current content of the dialog. Each change replaces this value and never modifies it. */
  draft: unknown;
  #saved: { readonly draft: unknown } | undefined;

  get isTrackingChanges(): boolean {
    return this.#saved !== undefined;
  }

  /** Whether there is unsaved input, which would be lost if the dialog closed. */
  get hasChanges(): boolean {
    return this.#saved !== undefined && !compareStructural(this.#saved.draft, this.draft);
  }

  /** The content of the dialog when it was last saved, or before the user entered anything. */
  get savedDraft(): unknown {
    return this.#saved?.draft;
  }

  readonly startTracking = (): void => {
    this.#saved ??= { draft: this.draft };
  };

  /** Call when this content has been saved. */
  markSaved(draft: unknown): void {
    this.#saved = { draft };
  }

  /** Call when the user's input has been discarded, or before the dialog loads again. */
  reset(): void {
    this.#saved = undefined;
  }
}
