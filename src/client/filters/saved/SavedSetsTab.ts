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
  readonly #loadFiltersToSave: FilterPanel["loadFiltersToSave"];
  /** Stores the name instead of the set, because answers can replace the list of sets. Names are unique. */
  selectedName: string | undefined = undefined;
  /** What the user has typed to rename the selected set. Undefined while the name is not being edited. */
  newName: string | undefined = undefined;
  /** The card that asks for the name of a new filter set. */
  newSetCard: NewFilterSet | undefined = undefined;

  constructor(app: App, loadFiltersToSave: FilterPanel["loadFiltersToSave"]) {
    this.#app = app;
    this.#loadFiltersToSave = loadFiltersToSave;
    observeFields(this);
  }

  get selectedSet(): SavedFilterSet | undefined {
    const { selectedName } = this;
    return selectedName === undefined
      ? undefined
      : this.#app.filters.savedSets.findByName(selectedName);
  }

  get savedSets(): readonly SavedFilterSet[] {
    return this.#app.filters.savedSets.list;
  }

  get canRenameAndDelete(): boolean {
    return this.#app.features.hasFeature("updateFilterSets");
  }

  /** Opens the card that saves the selections in all filters under a new name. */
  openNewSetCard(target: Element): void {
    this.newSetCard = new NewFilterSet(this.#app, this.#loadSelections, target);
  }

  /** Selects a set, or deselects it if it is already selected. Without a set, clears the selection. */
  selectOrClear(set?: SavedFilterSet): void {
    const wasChosen = set !== undefined && set === this.selectedSet;
    void this.finishRenaming();
    this.selectedName = wasChosen ? undefined : set?.name;
  }

  /** Call with undefined to cancel the renaming. */
  setNewName(newName: string | undefined): void {
    this.newName = newName;
  }

  /** Renames the set if the user has typed another name. Returns false if that fails. */
  async finishRenaming(): Promise<boolean> {
    const { selectedSet, newName = "" } = this;
    this.newName = undefined;
    // Don't normalise an unchanged name, because this could rename the set.
    if (!selectedSet || newName === selectedSet.name) return true;
    const name = normalizeInput(newName);
    if (name.trim() === "" || name === selectedSet.name) return true;
    const isDone = await this.#app.filters.savedSets.rename(selectedSet, name);
    if (isDone && this.selectedName === selectedSet.name) this.selectedName = name;
    return isDone;
  }

  readonly #loadSelections = async (): Promise<SelectionSet | undefined> => {
    const { features } = this.#app;
    const filters = await this.#loadFiltersToSave();
    if (!filters) return undefined;
    const members = toSelectionSet(filters, features);
    // On servers with `globalFilterSets`, filter sets don't contain dates and prices.
    const isKeyed = features.hasFeature("globalFilterSets");
    return isKeyed ? members : { ...members, ...readDateAndPrices(filters) };
  };

  async deleteSelectedSet(): Promise<void> {
    const { filters, messages, texts } = this.#app;
    const { selectedSet } = this;
    if (!selectedSet) return;
    const question = format(texts.CONFIRM_DELETE_NODE, escapeMarkup(selectedSet.name));
    if (!(await messages.confirm("", question))) return;
    this.selectOrClear();
    await filters.savedSets.delete(selectedSet);
  }
}
