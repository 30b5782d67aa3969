import type { App } from "../app/App.ts";
import { GlobalFilters } from "./global/GlobalFilters.ts";
import { SavedSets } from "./saved/SavedSets.ts";

/** What the user keeps of filters from one dashboard to the next. */
export class Filters {
  readonly saved: SavedSets;
  readonly global: GlobalFilters;

  constructor(app: App) {
    this.saved = new SavedSets(app);
    this.global = new GlobalFilters(app);
  }
}
