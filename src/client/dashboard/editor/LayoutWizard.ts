import { observeFields } from "../../../shared/core/observeFields.ts";
import { decodeColor } from "../page/background.ts";
import type { LayoutDraft } from "./LayoutDraft.ts";

/** The page on which layout and background colour are chosen. Both count with its OK. */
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
    // A colour that was not chosen anew stays in the form in which it is stored.
    if (this.background === decodeColor(draft.stored.background)) return;
    draft.stored = { ...draft.stored, background: this.background };
  }
}
