import { makeAutoObservable, observableRef } from "mobx";
import type { App } from "../../app/App.ts";
import { readSavedSets, type SavedSet } from "./readSavedSets.ts";

/** The filter sets that the user has kept at the server. */
export class SavedSets {
  list: readonly SavedSet[];

  constructor(app: App) {
    this.list = readSavedSets(app.session.response?.userFilterSets) ?? [];
    makeAutoObservable(this, { list: observableRef }, { autoBind: true });
  }
}
