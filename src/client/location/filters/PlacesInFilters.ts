import { observeFields } from "../../../shared/core/observeFields.ts";
import type { StoredLocation } from "../../connection/User.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { areFiltersReadOnly } from "../../filters/selections.ts";
import type { Locations } from "../Locations.ts";
import { areSame } from "../Place.ts";

/** The chosen places among the filters of a dashboard. Changes wait to be applied with those. */
export class PlacesInFilters {
  readonly #locations: Locations;
  readonly #before: readonly StoredLocation[];
  /** Without a way to apply filters, they can just be looked at. */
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
    return !areSame(this.#before, this.places);
  }

  change(places: readonly StoredLocation[]): void {
    this.places = places;
  }

  remove(place: StoredLocation): void {
    this.places = this.places.filter((each) => each !== place);
  }

  /** Looks for others. */
  open(): void {
    this.#locations.choose(this.places, this.change);
  }

  /** Lets the request that applies the filters be about these places, too. */
  apply(request: () => Promise<boolean>): Promise<boolean> {
    return this.isChanged ? this.#locations.tryOut(this.places, request) : request();
  }
}
