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
 * The options that have what was typed in their labels, in their groups. Values are none of the user's
 * business. Enter takes the first one, so "=" comes before ">=", and "Plan" before "Above plan".
 */
export function findOptions<Given extends Option<unknown>>(
  options: readonly (Given | OptionGroup<Given>)[],
  typed: string,
): readonly (Given | OptionGroup<Given>)[] {
  const written = typed.trim();
  const wanted = fold(written);
  if (wanted === "") return options;
  const isFound = (option: Given) => foldLabel(option).includes(wanted);
  /** 0 for the very same signs: "≠" is folded to "=". */
  const distanceOf = (option: Given | undefined) => {
    if (option?.label === written) return 0;
    return option && foldLabel(option) === wanted ? 1 : 2;
  };
  const found = options.flatMap((entry): (Given | OptionGroup<Given>)[] => {
    if (!("options" in entry)) return isFound(entry) ? [entry] : [];
    const own = sortByDistance(entry.options.filter(isFound), distanceOf);
    return own.length > 0 ? [{ ...entry, options: own }] : [];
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
