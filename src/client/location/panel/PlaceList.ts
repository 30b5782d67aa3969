import { asMeant, compareNames, fold } from "../../../shared/core/fold.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readAmount } from "../../../shared/core/readers.ts";
import type { SearchSettings } from "../../../shared/ui/headers/SearchHeader.ts";
import type { StoredLocation } from "../../connection/User.ts";
import { areSame, nameOf, type Place, type PlaceFigures } from "../Place.ts";

interface Sorting {
  /** The name of the field; without one, the distance. */
  readonly field: string | undefined;
  readonly isDescending: boolean;
}

interface TextSearch {
  readonly text: string;
  readonly settings: SearchSettings;
}

/** They are only there for the look of a row. */
const HIDDEN_FIELDS = ["HighlightColor", "HighlightStyle"];

/** The places that were found, and those of them and of earlier searches that the user has chosen. */
export class PlaceList {
  readonly #before: readonly StoredLocation[];
  rows: readonly Place[] = [];
  figures: PlaceFigures = {};
  chosen: ReadonlyMap<string, Place>;
  /** Chosen before the present rows came. They stand first, and stay when they are unticked. */
  #first: ReadonlySet<string> = new Set();
  /** Rows further away are left out; 0 for none. */
  #reach = 0;
  /** No search has brought the rows, so none leaves any out. */
  #isOfChosen = false;
  sorting: Sorting;
  search: TextSearch | undefined = undefined;

  constructor(
    before: readonly StoredLocation[],
    sorting: Sorting = { field: undefined, isDescending: false },
  ) {
    this.#before = before;
    this.sorting = sorting;
    const places = before.map(omitFindings);
    this.chosen = new Map(places.map((place) => [place.hostCode, place]));
    observeFields(this);
  }

  get isChanged(): boolean {
    return !areSame(this.#before, [...this.chosen.values()]);
  }

  /** Takes the places of a new search. What is chosen already stays in the list. */
  fill(found: readonly Place[], figures: PlaceFigures = {}, reach = 0): void {
    const codes = new Set(found.map(({ hostCode }) => hostCode));
    const missing = [...this.chosen.values()].filter(({ hostCode }) => !codes.has(hostCode));
    this.#first = new Set(this.chosen.keys());
    this.#reach = reach;
    this.#isOfChosen = false;
    this.figures = figures;
    this.rows = [...found, ...missing];
    const known = this.rows.filter(({ hostCode }) => this.chosen.has(hostCode));
    this.chosen = new Map(known.map((place) => [place.hostCode, place]));
  }

  /** Lists what is chosen and nothing else. */
  keepChosen(): void {
    this.fill([], this.figures);
    this.#isOfChosen = true;
  }

  toggle(place: Place): void {
    const chosen = new Map(this.chosen);
    if (!chosen.delete(place.hostCode)) chosen.set(place.hostCode, place);
    this.chosen = chosen;
  }

  sort(sorting: Sorting): void {
    this.sorting = sorting;
  }

  isChosen({ hostCode }: Place): boolean {
    return this.chosen.has(hostCode);
  }

  find(hostCode: string): Place | undefined {
    return this.rows.find((place) => place.hostCode === hostCode);
  }

  /** All that pass the distance and the search. */
  get passing(): readonly Place[] {
    const isMeant = this.search && !this.#isOfChosen ? searchPlaces(this.search) : () => true;
    return this.rows.filter((place) => this.#isNear(place) && isMeant(place));
  }

  get sorted(): readonly Place[] {
    return this.passing.toSorted(this.#compare);
  }

  /** In the order in which they are listed. Until the first answer comes, none of them is. */
  get selection(): readonly Place[] {
    const listed = this.rows.filter(this.isChosen);
    const codes = new Set(listed.map(({ hostCode }) => hostCode));
    const others = [...this.chosen.values()].filter(({ hostCode }) => !codes.has(hostCode));
    return [...listed, ...others].toSorted(this.#compare);
  }

  /** What the rows can be sorted by beside their distance. */
  get sortFields(): readonly string[] {
    const names = (this.rows[0]?.fields ?? []).map(({ name }) => name);
    return [...new Set(names)].filter((name) => !HIDDEN_FIELDS.includes(name));
  }

  #isNear({ distance = 0, hostCode }: Place): boolean {
    return this.#reach <= 0 || distance <= this.#reach || this.#first.has(hostCode);
  }

  readonly #compare = (one: Place, other: Place): number => {
    const { field, isDescending } = this.sorting;
    const sign = isDescending ? -1 : 1;
    const isFirst = ({ hostCode }: Place) => Number(this.#first.has(hostCode));
    return (
      isFirst(other) - isFirst(one) ||
      (field ? compare(figureOf(one, field), figureOf(other, field), sign) : 0) ||
      compare(one.distance, other.distance, sign)
    );
  };
}

/** As the settings of the search want it. */
function searchPlaces({ settings, text }: TextSearch): (place: Place) => boolean {
  const { caseSensitive, searchType, viewBy } = settings;
  const read = caseSensitive ? asMeant : fold;
  const wanted = read(text);
  return (place) => {
    const own = read(viewBy === "1" ? place.hostCode : nameOf(place));
    return searchType === "start" ? own.startsWith(wanted) : own.includes(wanted);
  };
}

/**
 * How far a place was from somewhere else, and its figures of another day, say nothing now. They come
 * again as soon as a search finds it.
 */
function omitFindings({ hostCode, latitude, longitude, name }: Place): Place {
  return {
    hostCode,
    ...(name !== undefined && { name }),
    ...(latitude !== undefined && { latitude }),
    ...(longitude !== undefined && { longitude }),
  };
}

type Value = string | number | undefined;

/** Servers write most numbers as texts, of which "1000" would come before "900". */
function figureOf({ fields = [] }: Place, name: string): Value {
  const value = fields.find((field) => field.name === name)?.value;
  return readAmount(value) ?? value;
}

const KINDS = ["number", "string", "undefined"];

/** Numbers stand before other texts, and what is not known last, whatever the direction. */
function compare(one: Value, other: Value, sign: number): number {
  const kinds = KINDS.indexOf(typeof one) - KINDS.indexOf(typeof other);
  if (kinds !== 0 || one === undefined || other === undefined || one === other) return kinds;
  if (typeof one === "string") return sign * compareNames(one, String(other));
  return sign * (one - Number(other));
}
