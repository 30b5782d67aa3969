import { observeFields } from "../../../shared/core/observeFields.ts";
import { decodeColor } from "../page/background.ts";
import type { LayoutDraft } from "./LayoutDraft.ts";

/** The page on which the user selects a layout and a background colour. Both are applied by its OK button. */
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
    // If the user has not selected another colour, keep it in its stored format.
    if (this.background === decodeColor(draft.stored.background)) return;
    draft.stored = { ...draft.stored, background: this.background };
  }
}
