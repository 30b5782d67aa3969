import { normalizeForSearch } from "../../../shared/core/normalizeForSearch.ts";
import type { Option, OptionGroup } from "./Select.tsx";

/** Caches the normalised labels. There may be thousands of options, which are all compared after each key. */
const normalizedLabels = new WeakMap<object, string>();

function normalizeLabel(option: Option<unknown>): string {
  const label = normalizedLabels.get(option) ?? normalizeForSearch(option.label ?? "");
  normalizedLabels.set(option, label);
  return label;
}

/**
 * Returns the options whose label contains the typed text, in their groups. If there are none, the typed
 * words may be anywhere in the label: "Jordan Anna" finds "Anna Jordan". Exact matches come first, because
 * Enter selects the first option. For example, "=" must come before ">=".
 */
export function findOptions<Given extends Option<unknown>>(
  options: readonly (Given | OptionGroup<Given>)[],
  typed: string,
): readonly (Given | OptionGroup<Given>)[] {
  const written = typed.trim();
  const searchedText = normalizeForSearch(written);
  if (searchedText === "") return options;
  const all = flattenOptions(options);
  const findByWords = (words: readonly string[]) =>
    new Set(all.filter((option) => words.every((word) => normalizeLabel(option).includes(word))));
  const matches = findByWords([searchedText]);
  const isFound = matches.size > 0 ? matches : findByWords(searchedText.split(" "));
  /**
   * Returns 0 if the label is exactly the typed text, and 1 if it only differs in case or accents. Normalised
   * texts alone are not enough, because "≠" becomes "=".
   */
  const distanceOf = (option: Given | undefined) => {
    if (option?.label === written) return 0;
    return option && normalizeLabel(option) === searchedText ? 1 : 2;
  };
  const found = options.flatMap((entry): (Given | OptionGroup<Given>)[] => {
    if (!("options" in entry)) return isFound.has(entry) ? [entry] : [];
    const own = entry.options.filter((option) => isFound.has(option));
    return own.length > 0 ? [{ ...entry, options: sortByDistance(own, distanceOf) }] : [];
  });
  return sortByDistance(found, (entry) =>
    distanceOf("options" in entry ? entry.options[0] : entry),
  );
}

/** Returns all options without their groups. */
export function flattenOptions<Given extends Option<unknown>>(
  options: readonly (Given | OptionGroup<Given>)[],
): readonly Given[] {
  return options.flatMap((entry) => ("options" in entry ? entry.options : [entry]));
}

/** Entries with the same distance keep their order. */
function sortByDistance<Entry>(
  entries: readonly Entry[],
  distanceOf: (entry: Entry) => number,
): readonly Entry[] {
  return [0, 1, 2].flatMap((distance) => entries.filter((entry) => distanceOf(entry) === distance));
}
