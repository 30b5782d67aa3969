import { normalizeInput } from "../../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import type { App } from "../../app/App.ts";
import type { FilterPanel } from "../FilterPanel.ts";
import { readDateAndPrices, type SelectionSet, toSelectionSet } from "../selectionSet.ts";
import { NewFilterSet } from "./NewFilterSet.ts";
import type { SavedFilterSet } from "./readSavedSets.ts";

/** The panel's tab for saved sets. The user can select one to apply, rename or delete it. */
export class SavedSetsTab {
  readonly #app: App;
  readonly #loadWholeFilters: FilterPanel["findWhole"];
  /** Stores the name instead of the set, because answers can replace the list of sets. Names are unique. */
  chosenName: string | undefined = undefined;
  /** What the user has typed to rename the selected set. Undefined while the name is not being edited. */
  newName: string | undefined = undefined;
  /** The card that asks for the name of a new set. */
  newSet: NewFilterSet | undefined = undefined;

  constructor(app: App, findFilters: FilterPanel["findWhole"]) {
    this.#app = app;
    this.#loadWholeFilters = findFilters;
    observeFields(this);
  }

  get chosen(): SavedFilterSet | undefined {
    const { chosenName } = this;
    return chosenName === undefined ? undefined : this.#app.filters.saved.find(chosenName);
  }

  get list(): readonly SavedFilterSet[] {
    return this.#app.filters.saved.list;
  }

  get canEdit(): boolean {
    return this.#app.features.hasFeature("updateFilterSets");
  }

  /** Opens the card that saves the selections in all filters under a new name. */
  openNewSet(target: Element): void {
    this.newSet = new NewFilterSet(this.#app, this.#loadSelections, target);
  }

  /** Selects a set, or deselects it if it is already selected. Without a set, clears the selection. */
  choose(set?: SavedFilterSet): void {
    const wasChosen = set !== undefined && set === this.chosen;
    void this.finishRenaming();
    this.chosenName = wasChosen ? undefined : set?.name;
  }

  /** Call with undefined to cancel the renaming. */
  setNewName(newName: string | undefined): void {
    this.newName = newName;
  }

  /** Renames the set if the user has typed another name. Returns false if that fails. */
  async finishRenaming(): Promise<boolean> {
    const { chosen, newName = "" } = this;
    this.newName = undefined;
    // Don't normalise an unchanged name, because this could rename the set.
    if (!chosen || newName === chosen.name) return true;
    const name = normalizeInput(newName);
    if (name.trim() === "" || name === chosen.name) return true;
    const isDone = await this.#app.filters.saved.rename(chosen, name);
    if (isDone && this.chosenName === chosen.name) this.chosenName = name;
    return isDone;
  }

  readonly #loadSelections = async (): Promise<SelectionSet | undefined> => {
    const { features } = this.#app;
    const filters = await this.#loadWholeFilters();
    if (!filters) return undefined;
    const members = toSelectionSet(filters, features);
    // Sets contain the dates and prices only on servers without `globalFilterSets`.
    const isKeyed = features.hasFeature("globalFilterSets");
    return isKeyed ? members : { ...members, ...readDateAndPrices(filters) };
  };

  async delete(): Promise<void> {
    const { filters, messages, texts } = this.#app;
    const { chosen } = this;
    if (!chosen) return;
    const question = format(texts.CONFIRM_DELETE_NODE, escapeMarkup(chosen.name));
    if (!(await messages.confirm("", question))) return;
    this.choose();
    await filters.saved.delete(chosen);
  }
}
