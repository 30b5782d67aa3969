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
import type { CompleteFilter, CompleteSelection, Filter, FilterMember } from "../widgets/Filter.ts";
import { findEquivalentKey } from "./filterKey.ts";
import {
  splitSelections,
  toKeyedFilters,
  type ValueBySelectionPart,
  withoutCollectionMembers,
} from "./selections.ts";

interface KeyedSelection extends CompleteSelection {
  /**
   * The key and dimension of the filter. In the server's map of excluded members, they always identify the
   * filter, even if the map of members uses ids.
   */
  readonly keyText: string;
}

/** The selections in several filters, independent of a dashboard. The server saves them in this form. */
export interface SelectionSet {
  /** The selection in each filter, by the key that the server uses for the filter. */
  readonly selections: MapOf<KeyedSelection>;
  /** Undefined if the set doesn't change the dates. Empty if no dates are selected. */
  readonly date: string | undefined;
  readonly equiv: string | undefined;
}

export const EMPTY_SET: SelectionSet = { selections: {}, date: "", equiv: "" };

/**
 * Returns the selected members in these filters as a set. It contains no dates and prices. For these, use
 * `readDateAndPrices`.
 */
export function toSelectionSet(
  filters: readonly CompleteFilter[],
  features: Features,
): SelectionSet {
  const chosen = toKeyedFilters(filters, features).map(
    ([key, filter]): [string, KeyedSelection] => [
      key,
      { ...withoutCollectionMembers(filter), keyText: filter.filterKey },
    ],
  );
  return { selections: Object.fromEntries(chosen), date: "", equiv: "" };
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
  const { selections, date, equiv } = set;
  if (features.hasFeature("globalFilterSets")) {
    const maps = selectionMapFields(set, {
      members: "filterSetSelections",
      isExcluded: "excludeMap",
    });
    return { ...maps, date, equiv };
  }
  const members = splitSelections(selections, encodeMember, {
    members: "dimension",
    isExcluded: undefined,
  });
  return {
    selections: JSON.stringify({ ...members, date, equiv }),
    ...selectionMapFields(set, { members: undefined, isExcluded: "excludeMap" }),
    date: "",
    equiv: "",
  };
}

/**
 * Returns the selections as request fields. `names` contains the names of the fields: one for the selected
 * members, and one for whether they are excluded.
 */
export function selectionMapFields(
  { selections }: SelectionSet,
  names: ValueBySelectionPart<string | undefined>,
): RequestFields {
  const byKeyText = Object.values(selections).map((choice) => [choice.keyText, choice]);
  const { isExcluded, members } = names;
  const maps = {
    ...splitSelections(selections, encodeMember, { members, isExcluded: undefined }),
    ...splitSelections(Object.fromEntries(byKeyText), encodeMember, {
      members: undefined,
      isExcluded,
    }),
  };
  return Object.fromEntries(Object.entries(maps).map(([name, map]) => [name, JSON.stringify(map)]));
}

/** Each member is a JSON text inside the JSON text of the whole map. */
function encodeMember({ value, name }: FilterMember): string {
  return JSON.stringify({ value, name });
}

const readNamed = readObject<FilterMember>({
  name: readTextOrNumber,
  value: readTextOrNumber,
  selected: readBoolean,
});
/** Sets that were saved without `globalFilterSets` can contain the codes of members instead of objects. */
const readMember: Reader<FilterMember> = (data) => {
  const code = readTextOrNumber(data);
  if (code === undefined) return readNamed(data);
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
  data: unknown,
  keyTexts: MapOf<string> = {},
): SelectionSet | undefined {
  const answer = readAnswer(data);
  if (!answer) return undefined;
  const { selections, dimensionSelections, equivSelection, dateSelection, excludeMap } = answer;
  const lists = Object.entries(dimensionSelections ?? selections?.dimension ?? {});
  const chosen = lists.map(([key, members]): [string, KeyedSelection] => {
    const keyText = keyTexts[key] ?? key;
    return [
      key,
      { members, isExcluded: excludeMap?.[keyText] ?? false, isComplete: true, keyText },
    ];
  });
  return {
    selections: Object.fromEntries(chosen),
    date: dateSelection ?? selections?.date,
    equiv: selections ? selections.equiv : equivSelection,
  };
}

/** Returns `set` with the filters of `other` added. If both contain a filter, the one in `other` is used. */
export function mergeSelectionSets(set: SelectionSet, other: SelectionSet): SelectionSet {
  const renamed = Object.keys(other.selections).filter(
    (key) => !Object.hasOwn(set.selections, key),
  );
  return {
    ...set,
    selections: { ...withoutFilters(set, renamed).selections, ...other.selections },
  };
}

export function withoutFilters(set: SelectionSet, keys: readonly string[]): SelectionSet {
  const gone = keys.map((key) => findEquivalentKey(set.selections, key));
  const left = Object.entries(set.selections).filter(([key]) => !gone.includes(key));
  return { ...set, selections: Object.fromEntries(left) };
}
