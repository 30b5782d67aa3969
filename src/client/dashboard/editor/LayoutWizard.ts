import { observeFields } from "../../../shared/core/observeFields.ts";
import { decodeColor } from "../page/pageBackground.ts";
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
    this.background = decodeColor(draft.storedLayout.background);
    observeFields(this);
  }

  get isChanged(): boolean {
    const { plan, storedLayout } = this.#draft;
    return this.layoutType !== plan.id || this.background !== decodeColor(storedLayout.background);
  }

  applyToDraft(): void {
    const draft = this.#draft;
    draft.selectLayoutType(this.layoutType);
    // If the colour is the same as before, keep the format in which it was stored.
    if (this.background === decodeColor(draft.storedLayout.background)) return;
    draft.storedLayout = { ...draft.storedLayout, background: this.background };
  }
}
