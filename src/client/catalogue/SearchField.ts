import { normalizeSearchInput } from "../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../shared/core/observeFields.ts";

/** The state of a search field. Until the user opens it, only a button is visible. */
export class SearchField {
  readonly #search: (text: string) => void;
  isOpen = false;
  text = "";

  constructor(search: (text: string) => void) {
    this.#search = search;
    observeFields(this);
  }

  open(text = this.text): void {
    this.text = text;
    this.isOpen = true;
  }

  close(): void {
    this.isOpen = false;
    this.text = "";
  }

  setText(text: string): void {
    this.text = text;
  }

  startSearch(): void {
    if (this.text === "") this.close();
    else this.#search(normalizeSearchInput(this.text));
  }

  /** Call when the search field has lost the focus. */
  closeIfEmpty(): void {
    if (this.text === "") this.close();
  }
}
