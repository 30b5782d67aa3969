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
import type { Filter, FilterMember, WholeChoice, WholeFilter } from "../widgets/Filter.ts";
import { findKey } from "./filterKey.ts";
import { type ByPart, chosenIn, listKeyed, splitChosen } from "./selections.ts";

interface KeptChoice extends WholeChoice {
  /** Key and dimension: who is left out is told by these, whatever names the members. */
  readonly keyText: string;
}

/** What is chosen in several filters, apart from any dashboard: this is what the server keeps. */
export interface SelectionSet {
  /** By the names by which the server's maps know filters. */
  readonly chosen: MapOf<KeptChoice>;
  /** Undefined where the set says nothing of them. */
  readonly date: string | undefined;
  readonly equiv: string | undefined;
}

export const EMPTY_SET: SelectionSet = { chosen: {}, date: "", equiv: "" };

/** Whom the given filters let pass. Their dates and prices are `readChoices`. */
export function toSelectionSet(filters: readonly WholeFilter[], features: Features): SelectionSet {
  const chosen = listKeyed(filters, features).map(([key, filter]): [string, KeptChoice] => [
    key,
    { ...chosenIn(filter), keyText: filter.keyText },
  ]);
  return { chosen: Object.fromEntries(chosen), date: "", equiv: "" };
}

/** The chosen dates and prices of a dashboard. */
export function readChoices(filters: readonly Filter[]): Pick<SelectionSet, "date" | "equiv"> {
  return {
    date: filters.find(({ isOfDates }) => isOfDates)?.chosen[0]?.value ?? "",
    equiv: filters.find(({ isOfPrices }) => isOfPrices)?.chosen[0]?.value ?? "",
  };
}

/** The fields by which a set is kept. Servers without keys for filters want nearly all of it in one. */
export function setFields(set: SelectionSet, features: Features): RequestFields {
  const { chosen, date, equiv } = set;
  if (features.hasFeature("globalFilterSets")) {
    const maps = writeChosen(set, { members: "filterSetSelections", isExcluded: "excludeMap" });
    return { ...maps, date, equiv };
  }
  const members = splitChosen(chosen, encode, { members: "dimension", isExcluded: undefined });
  return {
    selections: JSON.stringify({ ...members, date, equiv }),
    ...writeChosen(set, { members: undefined, isExcluded: "excludeMap" }),
    date: "",
    equiv: "",
  };
}

/** What a set lets pass, as fields of a request. */
export function writeChosen(
  { chosen }: SelectionSet,
  names: ByPart<string | undefined>,
): RequestFields {
  const byKeyText = Object.values(chosen).map((choice) => [choice.keyText, choice]);
  const { isExcluded, members } = names;
  const maps = {
    ...splitChosen(chosen, encode, { members, isExcluded: undefined }),
    ...splitChosen(Object.fromEntries(byKeyText), encode, { members: undefined, isExcluded }),
  };
  return Object.fromEntries(Object.entries(maps).map(([name, map]) => [name, JSON.stringify(map)]));
}

/** Each member is a JSON text within the JSON text for all. */
function encode({ value, name }: FilterMember): string {
  return JSON.stringify({ value, name });
}

const readNamed = readObject<FilterMember>({ name: readWord, value: readWord, selected: readFlag });
/** Sets that were kept without `globalFilterSets` can hold plain codes. */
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

/**
 * An answer about a kept set has one of two forms, or both. Undefined if it has none. Where the server
 * doesn't know filters by key and dimension, `keyTexts` has these.
 */
export function readSelectionSet(
  given: unknown,
  keyTexts: MapOf<string> = {},
): SelectionSet | undefined {
  const answer = readAnswer(given);
  if (!answer) return undefined;
  const { selections, dimensionSelections, equivSelection, dateSelection, excludeMap } = answer;
  const lists = Object.entries(dimensionSelections ?? selections?.dimension ?? {});
  const chosen = lists.map(([key, members]): [string, KeptChoice] => {
    const keyText = keyTexts[key] ?? key;
    return [key, { members, isExcluded: excludeMap?.[keyText] ?? false, isWhole: true, keyText }];
  });
  return {
    chosen: Object.fromEntries(chosen),
    date: dateSelection ?? selections?.date,
    equiv: selections ? selections.equiv : equivSelection,
  };
}

/** The first set, with what the second says of its own filters. */
export function merge(set: SelectionSet, other: SelectionSet): SelectionSet {
  const renamed = Object.keys(other.chosen).filter((key) => !Object.hasOwn(set.chosen, key));
  return { ...set, chosen: { ...without(set, renamed).chosen, ...other.chosen } };
}

export function without(set: SelectionSet, keys: readonly string[]): SelectionSet {
  const gone = keys.map((key) => findKey(set.chosen, key));
  const left = Object.entries(set.chosen).filter(([key]) => !gone.includes(key));
  return { ...set, chosen: Object.fromEntries(left) };
}
