import { makeAutoObservable, observableRef } from "mobx";
import type { StoredLocation } from "../../connection/User.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Locations } from "../Locations.ts";
import { areSame } from "../Place.ts";

/** The chosen places among the filters of a dashboard. Changes wait to be applied with those. */
export class PlacesInFilters {
  readonly #locations: Locations;
  readonly #before: readonly StoredLocation[];
  /** A dashboard that is kept for offline use, or only tried out, can just tell of its places. */
  readonly isReadOnly: boolean;
  places: readonly StoredLocation[];

  constructor(locations: Locations, { description, editor, isOffline }: Dashboard) {
    this.#locations = locations;
    this.isReadOnly = isOffline || editor.state === "preview";
    this.#before = isOffline ? (description.locationSelections ?? []) : locations.applied;
    this.places = this.#before;
    makeAutoObservable(this, { places: observableRef }, { autoBind: true });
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
