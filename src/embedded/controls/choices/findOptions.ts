import { fold } from "../../../shared/core/fold.ts";
import type { Option, OptionGroup } from "./Select.tsx";

/** Of each option, as there may be thousands, which are all compared at each key. */
const foldedLabels = new WeakMap<object, string>();

function foldLabel(option: Option<unknown>): string {
  const label = foldedLabels.get(option) ?? fold(option.label ?? "");
  foldedLabels.set(option, label);
  return label;
}

/**
 * The options that have what was typed in their labels, in their groups. Where none has it as it stands, each
 * word counts: "Jordan Anna" is Anna Jordan, and "sales last" stands in "Sales, last year". Values are none of
 * the user's business. Enter takes the first one, so "=" comes before ">=", and "Plan" before "Above plan".
 */
export function findOptions<Given extends Option<unknown>>(
  options: readonly (Given | OptionGroup<Given>)[],
  typed: string,
): readonly (Given | OptionGroup<Given>)[] {
  const written = typed.trim();
  const wanted = fold(written);
  if (wanted === "") return options;
  const all = listAll(options);
  const having = (words: readonly string[]) =>
    new Set(all.filter((option) => words.every((word) => foldLabel(option).includes(word))));
  const together = having([wanted]);
  const isFound = together.size > 0 ? together : having(wanted.split(" "));
  /** 0 for the very same signs: "≠" is folded to "=". */
  const distanceOf = (option: Given | undefined) => {
    if (option?.label === written) return 0;
    return option && foldLabel(option) === wanted ? 1 : 2;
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

/** Without their groups. */
export function listAll<Given extends Option<unknown>>(
  options: readonly (Given | OptionGroup<Given>)[],
): readonly Given[] {
  return options.flatMap((entry) => ("options" in entry ? entry.options : [entry]));
}

/** Those that are equally far stay in their order. */
function sortByDistance<Entry>(
  entries: readonly Entry[],
  distanceOf: (entry: Entry) => number,
): readonly Entry[] {
  return [0, 1, 2].flatMap((distance) => entries.filter((entry) => distanceOf(entry) === distance));
}
