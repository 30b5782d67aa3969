import type { App } from "../app/App.ts";
import { GlobalFilters } from "./global/GlobalFilters.ts";
import { SavedFilterSets } from "./saved/SavedFilterSets.ts";

/**
 * The filters that don't belong to a single dashboard: saved sets, and filters that are locked for all
 * dashboards.
 */
export class Filters {
  readonly savedSets: SavedFilterSets;
  readonly global: GlobalFilters;

  constructor(app: App) {
    this.savedSets = new SavedFilterSets(app);
    this.global = new GlobalFilters(app);
  }
}
