import { normalizeForSearch } from "../../shared/core/normalizeForSearch.ts";
import { isSameId, type WidgetId } from "../host/HostApi.ts";

/** A date, and the date with which it is compared, as the server writes them: "25 Dec 2026". */
export interface LookupEntry {
  readonly key: string;
  readonly value: string;
}

/** Defines which date each date is compared with. */
export interface AdvancedLookup {
  readonly id: WidgetId;
  readonly advancedLookupEntries?: readonly LookupEntry[] | null;
}

export function findLookupEntries(
  lookups: readonly AdvancedLookup[] | undefined,
  id: WidgetId | undefined,
): readonly LookupEntry[] {
  return lookups?.find((lookup) => isSameId(lookup.id, id))?.advancedLookupEntries ?? [];
}

/** Returns the entries that contain all words, in either of their dates. */
export function searchEntries(
  entries: readonly LookupEntry[],
  text: string,
): readonly LookupEntry[] {
  const words = normalizeForSearch(text).split(" ");
  return entries.filter(({ key, value }) => {
    const dates = normalizeForSearch(`${key} ${value}`);
    return words.every((word) => dates.includes(word));
  });
}
