import { asMeant } from "../../../shared/core/fold.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import type { App } from "../../app/App.ts";
import type { FilterPanel } from "../FilterPanel.ts";
import { readChoices, type SelectionSet, toSelectionSet } from "../selectionSet.ts";
import { NewSet } from "./NewSet.ts";
import type { SavedSet } from "./readSavedSets.ts";

/** What the panel offers for saved sets. One can be chosen: to apply it, to rename it or to delete it. */
export class SavedTab {
  readonly #app: App;
  readonly #findFilters: FilterPanel["findWhole"];
  /** Each answer may list the sets anew, but two never share a name. */
  chosenName: string | undefined = undefined;
  /** What the user makes of the name of the chosen set. */
  newName: string | undefined = undefined;
  /** The question for the name of another one. */
  newSet: NewSet | undefined = undefined;

  constructor(app: App, findFilters: FilterPanel["findWhole"]) {
    this.#app = app;
    this.#findFilters = findFilters;
    observeFields(this);
  }

  get chosen(): SavedSet | undefined {
    const { chosenName } = this;
    return chosenName === undefined ? undefined : this.#app.filters.saved.find(chosenName);
  }

  get list(): readonly SavedSet[] {
    return this.#app.filters.saved.list;
  }

  /** Sets can be renamed and deleted. */
  get canEdit(): boolean {
    return this.#app.features.hasFeature("updateFilterSets");
  }

  /** Asks for a name under which to keep what is chosen in the filters. */
  keep(target: Element): void {
    this.newSet = new NewSet(this.#app, this.#findSelections, target);
  }

  /** A second tap takes the choice back, and so does whatever leads elsewhere. */
  choose(set?: SavedSet): void {
    const wasChosen = set !== undefined && set === this.chosen;
    void this.endEditing();
    this.chosenName = wasChosen ? undefined : set?.name;
  }

  /** Without a name, the set keeps the one that it has. */
  edit(newName: string | undefined): void {
    this.newName = newName;
  }

  /** Unless the user has given it up, what he or she has typed counts. False if the set can't have it. */
  async endEditing(): Promise<boolean> {
    const { chosen, newName = "" } = this;
    this.newName = undefined;
    // What nobody has changed stays as others have written it.
    if (!chosen || newName === chosen.name) return true;
    const name = asMeant(newName);
    if (name.trim() === "" || name === chosen.name) return true;
    const isDone = await this.#app.filters.saved.rename(chosen, name);
    if (isDone && this.chosenName === chosen.name) this.chosenName = name;
    return isDone;
  }

  readonly #findSelections = async (): Promise<SelectionSet | undefined> => {
    const { features } = this.#app;
    const filters = await this.#findFilters();
    if (!filters) return undefined;
    const members = toSelectionSet(filters, features);
    // Only where filters have no keys do the dates belong to the set.
    const isKeyed = features.hasFeature("globalFilterSets");
    return isKeyed ? members : { ...members, ...readChoices(filters) };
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
