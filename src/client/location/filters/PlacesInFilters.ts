import { observeFields } from "../../../shared/core/observeFields.ts";
import type { StoredLocation } from "../../connection/User.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { areFiltersReadOnly } from "../../filters/selections.ts";
import type { Locations } from "../Locations.ts";
import { areSamePlaces } from "../Place.ts";

/**
 * The selected locations in the filter panel of a dashboard. Changes are applied together with the filters.
 */
export class PlacesInFilters {
  readonly #locations: Locations;
  readonly #before: readonly StoredLocation[];
  /** If the filters are read-only, the locations are read-only, too. */
  readonly isReadOnly: boolean;
  places: readonly StoredLocation[];

  constructor(locations: Locations, dashboard: Dashboard) {
    const { description, isOffline } = dashboard;
    this.#locations = locations;
    this.isReadOnly = areFiltersReadOnly(dashboard);
    this.#before = isOffline ? (description.locationSelections ?? []) : locations.applied;
    this.places = this.#before;
    observeFields(this);
  }

  get isChanged(): boolean {
    return !areSamePlaces(this.#before, this.places);
  }

  setPlaces(places: readonly StoredLocation[]): void {
    this.places = places;
  }

  remove(place: StoredLocation): void {
    this.places = this.places.filter((each) => each !== place);
  }

  /** Opens the panel in which the user selects locations. */
  open(): void {
    this.#locations.selectPlaces(this.places, this.setPlaces);
  }

  /** If the locations have changed, applies them with `request`, which applies the filters. */
  apply(request: () => Promise<boolean>): Promise<boolean> {
    return this.isChanged ? this.#locations.saveIfAccepted(this.places, request) : request();
  }
}
