import { makeAutoObservable, observableRef } from "mobx";
import { format } from "../../../shared/text/texts.ts";
import type { App } from "../../app/App.ts";
import type { Filter } from "../../widgets/Filter.ts";
import { readChoices, toSelectionSet } from "../selectionSet.ts";
import { NewSet } from "./NewSet.ts";
import type { SavedSet } from "./readSavedSets.ts";

/** What the panel offers for saved sets. One can be chosen: to apply it, to rename it or to delete it. */
export class SavedTab {
  readonly #app: App;
  readonly #findFilters: () => readonly Filter[];
  chosen: SavedSet | undefined = undefined;
  /** What the user makes of the name of the chosen set. */
  newName: string | undefined = undefined;
  /** The question for the name of another one. */
  newSet: NewSet | undefined = undefined;

  constructor(app: App, findFilters: () => readonly Filter[]) {
    this.#app = app;
    this.#findFilters = findFilters;
    makeAutoObservable(this, { chosen: observableRef, newSet: observableRef }, { autoBind: true });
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
    const { features } = this.#app;
    const filters = this.#findFilters();
    const members = toSelectionSet(filters, features);
    // Only where filters have no keys do the dates belong to the set.
    const isKeyed = features.hasFeature("globalFilterSets");
    const selections = isKeyed ? members : { ...members, ...readChoices(filters) };
    this.newSet = new NewSet(this.#app, selections, target);
  }

  /** A second tap takes the choice back. */
  choose(set: SavedSet): void {
    const wasChosen = this.chosen === set;
    void this.rename();
    this.leave();
    if (!wasChosen) this.chosen = set;
  }

  leave(): void {
    this.chosen = undefined;
    this.newName = undefined;
  }

  /** The set keeps its name. */
  endEditing(): void {
    this.newName = undefined;
  }

  edit(newName = this.chosen?.name): void {
    this.newName = newName;
  }

  /** Whichever way the user leaves the name, what he or she has typed counts. */
  async rename(): Promise<void> {
    if (this.newName === undefined) return;
    const renaming = this.settleName();
    this.leave();
    await renaming;
  }

  /** The same with the set still chosen afterwards. False if it can't have the name. */
  async settleName(): Promise<boolean> {
    const { chosen, newName = "" } = this;
    const { saved } = this.#app.filters;
    this.newName = undefined;
    if (!chosen || newName.trim() === "" || newName === chosen.name) return true;
    const isDone = await saved.rename(chosen, newName);
    if (isDone && this.chosen === chosen) this.chosen = saved.find(newName);
    return isDone;
  }

  async delete(): Promise<void> {
    const { filters, messages, texts } = this.#app;
    const { chosen } = this;
    if (!chosen) return;
    if (!(await messages.confirm("", format(texts.CONFIRM_DELETE_NODE, chosen.name)))) return;
    this.leave();
    await filters.saved.delete(chosen);
  }
}
