import {
  compareNames,
  normalizeForSearch,
  normalizeInput,
} from "../../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readNumber } from "../../../shared/core/readers.ts";
import type { SearchSettings } from "../../../shared/ui/headers/SearchHeader.ts";
import type { StoredLocation } from "../../connection/User.ts";
import { areSamePlaces, type Place, type PlaceFigures, placeNameOf } from "../Place.ts";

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
export class PlaceList {
  readonly #before: readonly StoredLocation[];
  rows: readonly Place[] = [];
  figures: PlaceFigures = {};
  chosen: ReadonlyMap<string, Place>;
  /**
   * The locations that were selected before the last search. They are listed first, and stay there when the
   * user deselects them.
   */
  #selectedBefore: ReadonlySet<string> = new Set();
  /** Locations further away are left out. 0 means no limit. */
  #maxDistance = 0;
  /**
   * The search has failed, so the list contains only selected locations. The search text doesn't apply to
   * them.
   */
  #showsOnlySelected = false;
  sorting: Sorting;
  search: TextSearch | undefined = undefined;

  constructor(
    before: readonly StoredLocation[],
    sorting: Sorting = { field: undefined, isDescending: false },
  ) {
    this.#before = before;
    this.sorting = sorting;
    const places = before.map(withoutSearchData);
    this.chosen = new Map(places.map((place) => [place.hostCode, place]));
    observeFields(this);
  }

  get isChanged(): boolean {
    return !areSamePlaces(this.#before, [...this.chosen.values()]);
  }

  /** Shows the locations of a new search. Selected locations stay in the list. */
  setResults(found: readonly Place[], figures: PlaceFigures = {}, reach = 0): void {
    const codes = new Set(found.map(({ hostCode }) => hostCode));
    const missing = [...this.chosen.values()].filter(({ hostCode }) => !codes.has(hostCode));
    this.#selectedBefore = new Set(this.chosen.keys());
    this.#maxDistance = reach;
    this.#showsOnlySelected = false;
    this.figures = figures;
    this.rows = [...found, ...missing];
    const known = this.rows.filter(({ hostCode }) => this.chosen.has(hostCode));
    this.chosen = new Map(known.map((place) => [place.hostCode, place]));
  }

  showOnlySelected(): void {
    this.setResults([], this.figures);
    this.#showsOnlySelected = true;
  }

  toggle(place: Place): void {
    const chosen = new Map(this.chosen);
    if (!chosen.delete(place.hostCode)) chosen.set(place.hostCode, place);
    this.chosen = chosen;
  }

  setSorting(sorting: Sorting): void {
    this.sorting = sorting;
  }

  isChosen({ hostCode }: Place): boolean {
    return this.chosen.has(hostCode);
  }

  find(hostCode: string): Place | undefined {
    return this.rows.find((place) => place.hostCode === hostCode);
  }

  /** The locations that match the distance and the search text. */
  get matchingPlaces(): readonly Place[] {
    const isMeant =
      this.search && !this.#showsOnlySelected ? searchPlaces(this.search) : () => true;
    return this.rows.filter((place) => this.#isWithinDistance(place) && isMeant(place));
  }

  get sorted(): readonly Place[] {
    return this.matchingPlaces.toSorted(this.#compare);
  }

  /**
   * The selected locations, sorted like the list. Until the first answer, they are missing in `locations`.
   */
  get selection(): readonly Place[] {
    const listed = this.rows.filter(this.isChosen);
    const codes = new Set(listed.map(({ hostCode }) => hostCode));
    const others = [...this.chosen.values()].filter(({ hostCode }) => !codes.has(hostCode));
    return [...listed, ...others].toSorted(this.#compare);
  }

  /** The fields by which the locations can be sorted, besides their distance. */
  get sortFields(): readonly string[] {
    const names = (this.rows[0]?.fields ?? []).map(({ name }) => name);
    return [...new Set(names)].filter((name) => !HIDDEN_FIELDS.includes(name));
  }

  #isWithinDistance({ distance = 0, hostCode }: Place): boolean {
    return (
      this.#maxDistance <= 0 || distance <= this.#maxDistance || this.#selectedBefore.has(hostCode)
    );
  }

  readonly #compare = (one: Place, other: Place): number => {
    const { field, isDescending } = this.sorting;
    const sign = isDescending ? -1 : 1;
    const isFirst = ({ hostCode }: Place) => Number(this.#selectedBefore.has(hostCode));
    return (
      isFirst(other) - isFirst(one) ||
      (field ? compareValues(figureOf(one, field), figureOf(other, field), sign) : 0) ||
      compareValues(one.distance, other.distance, sign)
    );
  };
}

/** Returns a function that tells whether a location matches the search text. */
function searchPlaces({ settings, text }: TextSearch): (place: Place) => boolean {
  const { caseSensitive, searchType, viewBy } = settings;
  const read = caseSensitive ? normalizeInput : normalizeForSearch;
  const wanted = read(text);
  return (place) => {
    const own = read(viewBy === "1" ? place.hostCode : placeNameOf(place));
    return searchType === "start" ? own.startsWith(wanted) : own.includes(wanted);
  };
}

/**
 * Removes the distance and the figures of an earlier search, because they may be outdated. The next search
 * that finds the location provides new ones.
 */
function withoutSearchData({ hostCode, latitude, longitude, name }: Place): Place {
  return {
    hostCode,
    ...(name !== undefined && { name }),
    ...(latitude !== undefined && { latitude }),
    ...(longitude !== undefined && { longitude }),
  };
}

type Value = string | number | undefined;

/** Returns a number even if the server has sent it as a text. Otherwise, "1000" would precede "900". */
function figureOf({ fields = [] }: Place, name: string): Value {
  const value = fields.find((field) => field.name === name)?.value;
  return readNumber(value) ?? value;
}

const KINDS = ["number", "string", "undefined"];

/** Numbers come before texts, and unknown values are always last, even in descending order. */
function compareValues(one: Value, other: Value, sign: number): number {
  const kinds = KINDS.indexOf(typeof one) - KINDS.indexOf(typeof other);
  if (kinds !== 0 || one === undefined || other === undefined || one === other) return kinds;
  if (typeof one === "string") return sign * compareNames(one, String(other));
  return sign * (one - Number(other));
}
