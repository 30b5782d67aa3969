import {
  type MapOf,
  type Reader,
  readMap,
  readObject,
  readText,
} from "../../../shared/core/readers.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import { ALL_MEMBERS, type FilterMember, type FilterSelection } from "../../widgets/Filter.ts";
import { findEquivalentKey, readFilterKey } from "../filterKey.ts";
import type { SelectionSet } from "../selectionSet.ts";

/** The names that the home page shows for a locked filter. */
export interface FilterNames {
  readonly keyDimName?: string;
  readonly collectionDisplayText?: string;
}

/** A locked filter, as the home page shows it. */
export interface GlobalFilterRow {
  readonly filterId: string;
  readonly dim: string;
  /** Empty if all members are allowed. Undefined for a saved collection. */
  readonly members?: readonly FilterMember[];
  readonly collectionName?: string;
  readonly isExcluded: boolean;
}

const readNamesOfFilter = readObject<FilterNames>({
  keyDimName: readText,
  collectionDisplayText: readText,
});
const readNames: Reader<MapOf<FilterNames>> = readMap((data) => {
  const keyDimName = readText(data);
  return keyDimName === undefined ? readNamesOfFilter(data) : { keyDimName };
});
const readAnswer = readObject({
  keyDimIdToNameMap: readNames,
  keyDimIdToGlobalFilterInfoMap: readNames,
});

/**
 * Reads the names of the locked filters. Some servers send only the names of keys (strict: `replaceInfosByNames`),
 * and others also those of collections.
 */
export function readFilterNames(data: unknown): MapOf<FilterNames> {
  const { keyDimIdToNameMap, keyDimIdToGlobalFilterInfoMap } = readAnswer(data) ?? {};
  return keyDimIdToNameMap ?? keyDimIdToGlobalFilterInfoMap ?? {};
}

export function toGlobalFilterRows(
  set: SelectionSet,
  names: MapOf<FilterNames>,
  texts: Texts,
): readonly GlobalFilterRow[] {
  const rows = Object.entries(set.selections).flatMap(([key, chosen]) =>
    toMemberRows(key, chosen, names[findEquivalentKey(names, key) ?? key] ?? {}),
  );
  return [
    ...rows,
    ...toDateOrPriceRows("equiv", texts.EQUIV, set.equiv),
    ...toDateOrPriceRows("date", texts.IDS_ST_ADM_END_DATE_E, set.date),
  ];
}

/**
 * Matches the name of the key, such as "Product." in "Product.Art. No.". The other dots end abbreviations.
 */
const KEY_NAME = /^.*\.(?![\s-]|$)/;

function toMemberRows(
  key: string,
  { members, isExcluded }: FilterSelection,
  { keyDimName, collectionDisplayText }: FilterNames,
): readonly GlobalFilterRow[] {
  const dim = keyDimName ? keyDimName.replace(KEY_NAME, "") : key.replace(/^.* /, "");
  if (readFilterKey(key).collection) {
    if (!collectionDisplayText) return [];
    return [{ filterId: key, dim, collectionName: collectionDisplayText, isExcluded }];
  }
  const isAll = members.length === 1 && members[0]?.value === ALL_MEMBERS;
  return [{ filterId: key, dim, members: isAll ? [] : members, isExcluded }];
}

function toDateOrPriceRows(
  filterId: string,
  dim: string,
  value: string | undefined,
): readonly GlobalFilterRow[] {
  return value ? [{ filterId, dim, members: [{ name: value, value }], isExcluded: false }] : [];
}
