import { observeFields } from "../../../shared/core/observeFields.ts";
import { decodeColor } from "../page/background.ts";
import type { LayoutDraft } from "./LayoutDraft.ts";

/**
 * The page on which the user selects a layout and a background colour. Its OK button applies both to the
 * draft.
 */
export class LayoutWizard {
  readonly #draft: LayoutDraft;
  layoutType: string;
  background: string;

  constructor(draft: LayoutDraft) {
    this.#draft = draft;
    this.layoutType = draft.plan.id;
    this.background = decodeColor(draft.stored.background);
    observeFields(this);
  }

  get isChanged(): boolean {
    const { plan, stored } = this.#draft;
    return this.layoutType !== plan.id || this.background !== decodeColor(stored.background);
  }

  apply(): void {
    const draft = this.#draft;
    draft.chooseType(this.layoutType);
    // If the user has not selected another colour, it stays in the format in which it was stored.
    if (this.background === decodeColor(draft.stored.background)) return;
    draft.stored = { ...draft.stored, background: this.background };
  }
}
