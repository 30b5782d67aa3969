import { asSearched } from "../../shared/core/fold.ts";
import { observeFields } from "../../shared/core/observeFields.ts";

/** A search field that stays closed until somebody wants it. */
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

  /** Searches for what stands in the field; an empty one closes. */
  submit(): void {
    if (this.text === "") this.close();
    else this.#search(asSearched(this.text));
  }

  /** The user turned to something else. */
  leave(): void {
    if (this.text === "") this.close();
  }
}
