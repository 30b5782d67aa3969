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
  /**
   * The key and dimension. They always identify the filter in the map of excluded members, even if the map of
   * members uses ids.
   */
  readonly keyText: string;
}

/** The choices in several filters, without their dashboard. The server saves them in this form. */
export interface SelectionSet {
  /** The choices, by the keys that identify their filters in the server's maps. */
  readonly chosen: MapOf<KeptChoice>;
  /** Undefined if the set doesn't say anything about dates. Empty if no dates are chosen. */
  readonly date: string | undefined;
  readonly equiv: string | undefined;
}

export const EMPTY_SET: SelectionSet = { chosen: {}, date: "", equiv: "" };

/** Returns the chosen members. For dates and prices, use `readChoices`. */
export function toSelectionSet(filters: readonly WholeFilter[], features: Features): SelectionSet {
  const chosen = listKeyed(filters, features).map(([key, filter]): [string, KeptChoice] => [
    key,
    { ...chosenIn(filter), keyText: filter.keyText },
  ]);
  return { chosen: Object.fromEntries(chosen), date: "", equiv: "" };
}

/** Returns the chosen dates and prices. Each is empty if there is no choice. */
export function readChoices(filters: readonly Filter[]): Pick<SelectionSet, "date" | "equiv"> {
  return {
    date: filters.find(({ isOfDates }) => isOfDates)?.chosen[0]?.value ?? "",
    equiv: filters.find(({ isOfPrices }) => isOfPrices)?.chosen[0]?.value ?? "",
  };
}

/**
 * Returns the fields that save a set at the server. Servers without `globalFilterSets` expect almost
 * everything in one field.
 */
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

/** Returns the choices of a set as fields of a request. `names` contains the name of each field. */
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

/** Each member is a JSON text inside the JSON text of the whole map. */
function encode({ value, name }: FilterMember): string {
  return JSON.stringify({ value, name });
}

const readNamed = readObject<FilterMember>({ name: readWord, value: readWord, selected: readFlag });
/** Sets that were saved without `globalFilterSets` can contain the codes of members instead of objects. */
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
 * Reads a saved set in either of two formats. Returns undefined if the answer contains none. If the server
 * identifies filters by ids, `keyTexts` contains the key and dimension for each id.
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

/** Returns the first set with the filters of the second one, which replace those with the same key. */
export function merge(set: SelectionSet, other: SelectionSet): SelectionSet {
  const renamed = Object.keys(other.chosen).filter((key) => !Object.hasOwn(set.chosen, key));
  return { ...set, chosen: { ...without(set, renamed).chosen, ...other.chosen } };
}

export function without(set: SelectionSet, keys: readonly string[]): SelectionSet {
  const gone = keys.map((key) => findKey(set.chosen, key));
  const left = Object.entries(set.chosen).filter(([key]) => !gone.includes(key));
  return { ...set, chosen: Object.fromEntries(left) };
}
