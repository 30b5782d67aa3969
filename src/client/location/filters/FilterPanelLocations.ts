import { observeFields } from "../../../shared/core/observeFields.ts";
import type { StoredLocation } from "../../connection/User.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { areFiltersReadOnly } from "../../filters/selections.ts";
import type { Locations } from "../Locations.ts";
import { areSameLocations } from "../MapLocation.ts";

/**
 * The selected locations in the filter panel of a dashboard. Changes are applied together with the filters.
 */
export class FilterPanelLocations {
  readonly #locations: Locations;
  readonly #initial: readonly StoredLocation[];
  /** If the filters are read-only, the locations are read-only, too. */
  readonly isReadOnly: boolean;
  selected: readonly StoredLocation[];

  constructor(locations: Locations, dashboard: Dashboard) {
    const { description, isOffline } = dashboard;
    this.#locations = locations;
    this.isReadOnly = areFiltersReadOnly(dashboard);
    this.#initial = isOffline ? (description.locationSelections ?? []) : locations.appliedLocations;
    this.selected = this.#initial;
    observeFields(this);
  }

  get isChanged(): boolean {
    return !areSameLocations(this.#initial, this.selected);
  }

  setSelected(locations: readonly StoredLocation[]): void {
    this.selected = locations;
  }

  deselect(location: StoredLocation): void {
    this.selected = this.selected.filter((each) => each !== location);
  }

  openLocationPanel(): void {
    this.#locations.openPanelWithSelection(this.selected, this.setSelected);
  }

  /**
   * Calls `request`, which applies the filters. If the user has changed the locations, the request also
   * applies them.
   */
  applyWithFilters(request: () => Promise<boolean>): Promise<boolean> {
    return this.isChanged ? this.#locations.applyAndStore(this.selected, request) : request();
  }
}
