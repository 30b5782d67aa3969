import { makeAutoObservable, observableRef } from "mobx";
import type { SavedSet } from "./readSavedSets.ts";
import type { SavedSets } from "./SavedSets.ts";

/** The list of saved sets in the panel. One can be chosen: to apply it, to rename it or to delete it. */
export class SavedTab {
  readonly saved: SavedSets;
  chosen: SavedSet | undefined = undefined;
  /** What the user makes of the name of the chosen set. */
  newName: string | undefined = undefined;

  constructor(saved: SavedSets) {
    this.saved = saved;
    makeAutoObservable(this, { saved: false, chosen: observableRef }, { autoBind: true });
  }

  /** A second tap takes the choice back. */
  choose(set: SavedSet): void {
    const wasChosen = this.chosen === set;
    this.leave();
    if (!wasChosen) this.chosen = set;
  }

  leave(): void {
    this.chosen = undefined;
    this.newName = undefined;
  }

  edit(newName = this.chosen?.name): void {
    this.newName = newName;
  }

  async rename(): Promise<void> {
    const { chosen, newName = "" } = this;
    this.leave();
    if (!chosen || newName.trim() === "" || newName === chosen.name) return;
    await this.saved.rename(chosen, newName);
  }

  async delete(): Promise<void> {
    const { chosen } = this;
    this.leave();
    if (chosen) await this.saved.delete(chosen);
  }
}
