import { parseJson } from "../../shared/core/json.ts";
import {
  type MapOf,
  type Reader,
  readFlag,
  readList,
  readMap,
  readObject,
  readWord,
} from "../../shared/core/readers.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Filter, FilterMember } from "../widgets/Filter.ts";
import { listKeyed } from "./selections.ts";

/** What is chosen in several filters, apart from any dashboard: this is what the server keeps. */
export interface SelectionSet {
  readonly members: MapOf<readonly FilterMember[]>;
  /** By key and dimension, even where the server knows the members by the id of their filter. */
  readonly excluded: MapOf<boolean>;
  /** Undefined where the set says nothing of them. */
  readonly date: string | undefined;
  readonly equiv: string | undefined;
}

export const EMPTY_SET: SelectionSet = { members: {}, excluded: {}, date: "", equiv: "" };

/** Whom the given filters let pass. Their dates and prices are `readChoices`. */
export function toSelectionSet(filters: readonly Filter[], features: Features): SelectionSet {
  const keyed = listKeyed(filters, features);
  return {
    members: Object.fromEntries(
      keyed.map(([key, { chosen, collection }]) => [key, collection ? [] : chosen]),
    ),
    excluded: Object.fromEntries(keyed.map(([, filter]) => [filter.keyText, filter.isExcluded])),
    date: "",
    equiv: "",
  };
}

/** The chosen dates and prices of a dashboard. */
export function readChoices(filters: readonly Filter[]): Pick<SelectionSet, "date" | "equiv"> {
  return {
    date: filters.find(({ isOfDates }) => isOfDates)?.chosen[0]?.value ?? "",
    equiv: filters.find(({ isOfPrices }) => isOfPrices)?.chosen[0]?.value ?? "",
  };
}

/** The fields by which a set is kept. Servers without keys for filters want all of it in one. */
export function setFields(set: SelectionSet, features: Features): RequestFields {
  const { date, equiv, excluded } = set;
  const excludeMap = JSON.stringify(excluded);
  if (features.hasFeature("globalFilterSets")) {
    return { filterSetSelections: writeMembers(set), excludeMap, date, equiv };
  }
  const selections = JSON.stringify({ dimension: encodeMembers(set), date, equiv });
  return { selections, excludeMap, date: "", equiv: "" };
}

export function writeMembers(set: SelectionSet): string {
  return JSON.stringify(encodeMembers(set));
}

/** Each member is a JSON text within the JSON text for all. */
function encodeMembers({ members }: SelectionSet): MapOf<readonly string[]> {
  const entries = Object.entries(members).map(([key, list]) => [
    key,
    list.map(({ value, name }) => JSON.stringify({ value, name })),
  ]);
  return Object.fromEntries(entries);
}

const readNamed = readObject<FilterMember>({ name: readWord, value: readWord, selected: readFlag });
/** Sets that older clients have kept hold plain codes. */
const readMember: Reader<FilterMember> = (given) => {
  const code = readWord(given);
  if (code === undefined) return readNamed(given);
  return readNamed(parseJson(code)) ?? { name: code, value: code };
};
const readMembers = readMap(readList(readMember));
const readExcluded = readMap(readFlag);
const readAnswer = readObject({
  selections: readObject({ dimension: readMembers, equiv: readWord, date: readWord }),
  dimensionSelections: readMembers,
  equivSelection: readWord,
  dateSelection: readWord,
  excludeMap: readExcluded,
});

/** An answer about a kept set has one of two forms, or both. Undefined if it has none. */
export const readSelectionSet: Reader<SelectionSet> = (given) => {
  const answer = readAnswer(given);
  if (!answer) return undefined;
  const { selections, dimensionSelections, equivSelection, dateSelection, excludeMap } = answer;
  return {
    members: dimensionSelections ?? selections?.dimension ?? {},
    excluded: excludeMap ?? {},
    date: dateSelection ?? selections?.date,
    equiv: selections ? selections.equiv : equivSelection,
  };
};

/** The first set, with what the second says of its own filters. */
export function merge(set: SelectionSet, other: SelectionSet): SelectionSet {
  return {
    ...set,
    members: { ...set.members, ...other.members },
    excluded: { ...set.excluded, ...other.excluded },
  };
}

export function without(set: SelectionSet, keys: readonly string[]): SelectionSet {
  const drop = <Value>(map: MapOf<Value>) =>
    Object.fromEntries(Object.entries(map).filter(([key]) => !keys.includes(key)));
  return { ...set, members: drop(set.members), excluded: drop(set.excluded) };
}
