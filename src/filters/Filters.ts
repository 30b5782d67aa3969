import type { App } from "../app/App.ts";
import { SavedSets } from "./saved/SavedSets.ts";

/** What the user keeps of filters from one dashboard to the next. */
export class Filters {
  readonly saved: SavedSets;

  constructor(app: App) {
    this.saved = new SavedSets(app);
  }
}
