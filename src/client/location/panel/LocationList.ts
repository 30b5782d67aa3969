import {
  compareNames,
  normalizeForSearch,
  normalizeInput,
} from "../../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readNumber } from "../../../shared/core/readers.ts";
import type { SearchSettings } from "../../../shared/ui/headers/SearchHeader.ts";
import type { StoredLocation } from "../../connection/User.ts";
import {
  areSameLocations,
  type LocationFigures,
  locationNameOf,
  type MapLocation,
} from "../MapLocation.ts";

interface Sorting {
  /** The name of the field, or undefined for the distance. */
  readonly field: string | undefined;
  readonly isDescending: boolean;
}

interface TextSearch {
  readonly text: string;
  readonly settings: SearchSettings;
}

/** Fields that only define the style of a row. */
const HIDDEN_FIELDS = ["HighlightColor", "HighlightStyle"];

/**
 * The locations that were found, and the user's selection, which may contain locations of earlier searches.
 */
export class LocationList {
  readonly #initialSelection: readonly StoredLocation[];
  locations: readonly MapLocation[] = [];
  figures: LocationFigures = {};
  selected: ReadonlyMap<string, MapLocation>;
  /**
   * The locations that were selected before the last search. They are listed first, and stay there when the
   * user deselects them.
   */
  #selectedBefore: ReadonlySet<string> = new Set();
  /** Locations further away are left out. 0 means no limit. */
  #maxDistance = 0;
  /**
   * Whether the search has failed. The list then only contains selected locations, and ignores the search
   * text.
   */
  #showsOnlySelected = false;
  sorting: Sorting;
  textSearch: TextSearch | undefined = undefined;

  constructor(
    selected: readonly StoredLocation[],
    sorting: Sorting = { field: undefined, isDescending: false },
  ) {
    this.#initialSelection = selected;
    this.sorting = sorting;
    const locations = selected.map(withoutSearchData);
    this.selected = new Map(locations.map((place) => [place.hostCode, place]));
    observeFields(this);
  }

  get isChanged(): boolean {
    return !areSameLocations(this.#initialSelection, [...this.selected.values()]);
  }

  /** Shows the locations of a new search. Selected locations stay in the list. */
  setResults(found: readonly MapLocation[], figures: LocationFigures = {}, maxDistance = 0): void {
    const codes = new Set(found.map(({ hostCode }) => hostCode));
    const missing = [...this.selected.values()].filter(({ hostCode }) => !codes.has(hostCode));
    this.#selectedBefore = new Set(this.selected.keys());
    this.#maxDistance = maxDistance;
    this.#showsOnlySelected = false;
    this.figures = figures;
    this.locations = [...found, ...missing];
    const known = this.locations.filter(({ hostCode }) => this.selected.has(hostCode));
    this.selected = new Map(known.map((place) => [place.hostCode, place]));
  }

  showOnlySelected(): void {
    this.setResults([], this.figures);
    this.#showsOnlySelected = true;
  }

  toggleSelected(location: MapLocation): void {
    const chosen = new Map(this.selected);
    if (!chosen.delete(location.hostCode)) chosen.set(location.hostCode, location);
    this.selected = chosen;
  }

  setSorting(sorting: Sorting): void {
    this.sorting = sorting;
  }

  isSelected({ hostCode }: MapLocation): boolean {
    return this.selected.has(hostCode);
  }

  findByCode(hostCode: string): MapLocation | undefined {
    return this.locations.find((place) => place.hostCode === hostCode);
  }

  /** The locations that match the distance and the search text. */
  get matchingLocations(): readonly MapLocation[] {
    const matchesSearch =
      this.textSearch && !this.#showsOnlySelected
        ? createSearchFilter(this.textSearch)
        : () => true;
    return this.locations.filter((place) => this.#isWithinDistance(place) && matchesSearch(place));
  }

  get sortedLocations(): readonly MapLocation[] {
    return this.matchingLocations.toSorted(this.#compare);
  }

  /**
   * The selected locations, sorted like the list. Complete even before the first search, when `locations` is
   * still empty.
   */
  get sortedSelection(): readonly MapLocation[] {
    const listed = this.locations.filter(this.isSelected);
    const codes = new Set(listed.map(({ hostCode }) => hostCode));
    const others = [...this.selected.values()].filter(({ hostCode }) => !codes.has(hostCode));
    return [...listed, ...others].toSorted(this.#compare);
  }

  /** The fields by which the locations can be sorted, besides their distance. */
  get sortFields(): readonly string[] {
    const names = (this.locations[0]?.fields ?? []).map(({ name }) => name);
    return [...new Set(names)].filter((name) => !HIDDEN_FIELDS.includes(name));
  }

  #isWithinDistance({ distance = 0, hostCode }: MapLocation): boolean {
    return (
      this.#maxDistance <= 0 || distance <= this.#maxDistance || this.#selectedBefore.has(hostCode)
    );
  }

  readonly #compare = (one: MapLocation, other: MapLocation): number => {
    const { field, isDescending } = this.sorting;
    const sign = isDescending ? -1 : 1;
    const isFirst = ({ hostCode }: MapLocation) => Number(this.#selectedBefore.has(hostCode));
    return (
      isFirst(other) - isFirst(one) ||
      (field ? compareValues(fieldValueOf(one, field), fieldValueOf(other, field), sign) : 0) ||
      compareValues(one.distance, other.distance, sign)
    );
  };
}

/** Returns a function that tells whether a location matches the search text. */
function createSearchFilter({ settings, text }: TextSearch): (place: MapLocation) => boolean {
  const { caseSensitive, searchType, viewBy } = settings;
  const read = caseSensitive ? normalizeInput : normalizeForSearch;
  const searchedText = read(text);
  return (place) => {
    const own = read(viewBy === "1" ? place.hostCode : locationNameOf(place));
    return searchType === "start" ? own.startsWith(searchedText) : own.includes(searchedText);
  };
}

/**
 * Removes the distance and the figures of an earlier search, because they may be outdated. The next search
 * that finds the location provides new ones.
 */
function withoutSearchData({ hostCode, latitude, longitude, name }: MapLocation): MapLocation {
  return {
    hostCode,
    ...(name !== undefined && { name }),
    ...(latitude !== undefined && { latitude }),
    ...(longitude !== undefined && { longitude }),
  };
}

type Value = string | number | undefined;

/** Returns a number even if the server has sent it as a text. Otherwise, "1000" would precede "900". */
function fieldValueOf({ fields = [] }: MapLocation, name: string): Value {
  const value = fields.find((field) => field.name === name)?.value;
  return readNumber(value) ?? value;
}

const VALUE_TYPES = ["number", "string", "undefined"];

/** Numbers come before texts, and unknown values are always last, even in descending order. */
function compareValues(one: Value, other: Value, sign: number): number {
  const kinds = VALUE_TYPES.indexOf(typeof one) - VALUE_TYPES.indexOf(typeof other);
  if (kinds !== 0 || one === undefined || other === undefined || one === other) return kinds;
  if (typeof one === "string") return sign * compareNames(one, String(other));
  return sign * (one - Number(other));
}
