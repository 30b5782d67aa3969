import { parseJson } from "../../shared/core/json.ts";
import {
  type MapOf,
  type Reader,
  readBoolean,
  readList,
  readMap,
  readObject,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Filter, FilterMember, WholeFilter, WholeSelection } from "../widgets/Filter.ts";
import { findFilterKey } from "./filterKey.ts";
import { type ByPart, filterEntries, selectionToSend, splitSelections } from "./selections.ts";

interface KeyedSelection extends WholeSelection {
  /**
   * The key and dimension. They always identify the filter in the map of excluded members, even if the map of
   * members uses ids.
   */
  readonly keyText: string;
}

/** The selections in several filters, independent of a dashboard. The server saves them in this form. */
export interface SelectionSet {
  /** The keys identify the filters in the server's maps. */
  readonly chosen: MapOf<KeyedSelection>;
  /** Undefined if the set doesn't change the dates. Empty if no dates are selected. */
  readonly date: string | undefined;
  readonly equiv: string | undefined;
}

export const EMPTY_SET: SelectionSet = { chosen: {}, date: "", equiv: "" };

/** Returns only selected members. For dates and prices, use `readDateAndPrices`. */
export function toSelectionSet(filters: readonly WholeFilter[], features: Features): SelectionSet {
  const chosen = filterEntries(filters, features).map(([key, filter]): [string, KeyedSelection] => [
    key,
    { ...selectionToSend(filter), keyText: filter.keyText },
  ]);
  return { chosen: Object.fromEntries(chosen), date: "", equiv: "" };
}

/** Returns the selected dates and prices. Each is empty if nothing is selected. */
export function readDateAndPrices(
  filters: readonly Filter[],
): Pick<SelectionSet, "date" | "equiv"> {
  return {
    date: filters.find(({ isDateFilter }) => isDateFilter)?.chosenMembers[0]?.value ?? "",
    equiv: filters.find(({ isPriceFilter }) => isPriceFilter)?.chosenMembers[0]?.value ?? "",
  };
}

/**
 * Returns the fields that save a set at the server. Servers without `globalFilterSets` expect almost
 * everything in one field.
 */
export function selectionSetFields(set: SelectionSet, features: Features): RequestFields {
  const { chosen, date, equiv } = set;
  if (features.hasFeature("globalFilterSets")) {
    const maps = selectionMapFields(set, {
      members: "filterSetSelections",
      isExcluded: "excludeMap",
    });
    return { ...maps, date, equiv };
  }
  const members = splitSelections(chosen, encode, { members: "dimension", isExcluded: undefined });
  return {
    selections: JSON.stringify({ ...members, date, equiv }),
    ...selectionMapFields(set, { members: undefined, isExcluded: "excludeMap" }),
    date: "",
    equiv: "",
  };
}

/** Returns the selections as fields of a request. `names` contains the name of each field. */
export function selectionMapFields(
  { chosen }: SelectionSet,
  names: ByPart<string | undefined>,
): RequestFields {
  const byKeyText = Object.values(chosen).map((choice) => [choice.keyText, choice]);
  const { isExcluded, members } = names;
  const maps = {
    ...splitSelections(chosen, encode, { members, isExcluded: undefined }),
    ...splitSelections(Object.fromEntries(byKeyText), encode, { members: undefined, isExcluded }),
  };
  return Object.fromEntries(Object.entries(maps).map(([name, map]) => [name, JSON.stringify(map)]));
}

/** Each member is a JSON text inside the JSON text of the whole map. */
function encode({ value, name }: FilterMember): string {
  return JSON.stringify({ value, name });
}

const readNamed = readObject<FilterMember>({
  name: readTextOrNumber,
  value: readTextOrNumber,
  selected: readBoolean,
});
/** Sets that were saved without `globalFilterSets` can contain the codes of members instead of objects. */
const readMember: Reader<FilterMember> = (given) => {
  const code = readTextOrNumber(given);
  if (code === undefined) return readNamed(given);
  return readNamed(parseJson(code)) ?? { name: code, value: code };
};
const readMembers = readMap(readList(readMember));
const readExcluded = readMap(readBoolean);
const readAnswer = readObject({
  selections: readObject({
    dimension: readMembers,
    equiv: readTextOrNumber,
    date: readTextOrNumber,
  }),
  dimensionSelections: readMembers,
  equivSelection: readTextOrNumber,
  dateSelection: readTextOrNumber,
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
  const chosen = lists.map(([key, members]): [string, KeyedSelection] => {
    const keyText = keyTexts[key] ?? key;
    return [key, { members, isExcluded: excludeMap?.[keyText] ?? false, isWhole: true, keyText }];
  });
  return {
    chosen: Object.fromEntries(chosen),
    date: dateSelection ?? selections?.date,
    equiv: selections ? selections.equiv : equivSelection,
  };
}

/** Returns `set` with the filters of `other` added. If both contain a filter, the one in `other` is used. */
export function mergeSelectionSets(set: SelectionSet, other: SelectionSet): SelectionSet {
  const renamed = Object.keys(other.chosen).filter((key) => !Object.hasOwn(set.chosen, key));
  return { ...set, chosen: { ...withoutFilters(set, renamed).chosen, ...other.chosen } };
}

export function withoutFilters(set: SelectionSet, keys: readonly string[]): SelectionSet {
  const gone = keys.map((key) => findFilterKey(set.chosen, key));
  const left = Object.entries(set.chosen).filter(([key]) => !gone.includes(key));
  return { ...set, chosen: Object.fromEntries(left) };
}
