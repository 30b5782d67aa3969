import { EventEmitter } from "../../core/EventEmitter.ts";
import { normalizeSearchInput } from "../../core/normalizeForSearch.ts";
import { observeFields } from "../../core/observeFields.ts";
import type { Texts } from "../../text/texts.ts";

export type SearchSettings = {
  /** "0" searches by member name, "1" by host code. */
  readonly viewBy: "0" | "1";
  readonly searchType: "contains" | "start";
  readonly caseSensitive: boolean;
};

type HeaderEvents = {
  searchactivated: [header: SearchHeader];
  /** A listener that returns false keeps the search open. */
  searchentered: [header: SearchHeader, text: string];
  searchcleared: [header: SearchHeader];
  searchsettingsupdated: [header: SearchHeader, settings: SearchSettings];
};

/** The state of a title that turns into a search field. */
export class SearchHeader {
  readonly events = new EventEmitter<HeaderEvents>();
  readonly #texts: () => Texts;
  title = "";
  canSearch = true;
  hasSettings = true;
  phase: "idle" | "searching" | "results" = "idle";
  searchText = "";
  /** Shown in the empty search field, for example to say what can be searched. */
  placeholder = "";
  searchSettings: SearchSettings = { viewBy: "0", searchType: "contains", caseSensitive: false };

  constructor(texts: () => Texts, title: string) {
    this.#texts = texts;
    this.title = title;
    observeFields(this);
  }

  get isFieldOpen(): boolean {
    return this.phase === "searching";
  }

  get isSearchActive(): boolean {
    return this.phase !== "idle";
  }

  /**
   * Opens the search field, or submits the search if the field is already open. With `keepsPreviousText`, the
   * field contains the previous search.
   */
  openOrSubmitSearch(keepsPreviousText = false): void {
    if (this.isFieldOpen) {
      this.searchText = normalizeSearchInput(this.searchText);
      const isAccepted = this.events.fireEvent("searchentered", this, this.searchText);
      if (isAccepted) this.#showResults();
      return;
    }
    this.searchText = keepsPreviousText ? this.title.replace(this.#titlePrefix, "") : "";
    this.phase = "searching";
    this.events.fireEvent("searchactivated", this);
  }

  /** Ends the search, and hides its results. The title stays until the caller changes it. */
  clearSearch(): void {
    this.phase = "idle";
    this.events.fireEvent("searchcleared", this);
  }

  setSearchSettings(settings: SearchSettings): void {
    this.searchSettings = settings;
    this.events.fireEvent("searchsettingsupdated", this, settings);
  }

  get #titlePrefix(): string {
    return `${this.#texts().SEARCH}: `;
  }

  #showResults(): void {
    this.title = this.#titlePrefix + this.searchText;
    this.phase = "results";
  }
}
