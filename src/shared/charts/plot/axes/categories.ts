import type { CategoryGroup, MainAxisOptions, MemberPathStep } from "../../options.ts";
import type { Range } from "../../range.ts";

/**
 * A group of neighbouring members with a common name. `min` and `max` are the indexes of the first and last
 * member.
 */
export interface MemberGroup extends Range {
  readonly name: string;
}

export interface Categories {
  readonly names: readonly string[];
  /**
   * The groups by their level. Groups in `groupLevels[0]` contain members, and those in `groupLevels[1]`
   * contain the groups of `groupLevels[0]`.
   */
  readonly groupLevels: readonly (readonly MemberGroup[])[];
}

function collectNames(
  group: CategoryGroup,
  names: string[],
  levels: MemberGroup[][],
  depth: number,
): number {
  let height = 0;
  for (const child of group.categories ?? []) {
    if (typeof child !== "object") {
      names.push(String(child));
      continue;
    }
    const min = names.length;
    const childHeight = collectNames(child, names, levels, depth + 1);
    if (names.length === min) continue;
    levels[childHeight] ??= [];
    levels[childHeight].push({ name: child.name ?? "", min, max: names.length - 1 });
    height = Math.max(height, childHeight + 1);
  }
  return height;
}

/** Returns undefined if the axis shows dates or numbers. */
export function readCategories(options: MainAxisOptions): Categories | undefined {
  const { groupedCategories, categories, type } = options;
  // On a date axis, points are at the positions of their dates, even if the options also contain names.
  if (type === "datetime") return undefined;
  if (groupedCategories) {
    const names: string[] = [];
    const groupLevels: MemberGroup[][] = [];
    collectNames(groupedCategories, names, groupLevels, 0);
    return { names, groupLevels };
  }
  // Pages outside the client may pass numbers as the names of years or stores.
  return categories && { names: categories.map(String), groupLevels: [] };
}

function hostCodeOf(step: MemberPathStep): string | undefined {
  return typeof step === "string" ? step : step.hostCode;
}

function isSelectedPath(
  path: readonly MemberPathStep[],
  selected: readonly MemberPathStep[],
): boolean {
  return (
    path.length === selected.length &&
    path.every((step, index) => hostCodeOf(step) === hostCodeOf(selected[index] ?? ""))
  );
}

/**
 * Whether a member is selected or pinned. The selected member is identified by its path or host code, or by
 * its name if there are no host codes.
 */
export function isMemberHighlighted(
  options: MainAxisOptions,
  index: number,
  name: string,
): boolean {
  const { selectedMember, selectedPath, categoryEncodedHostCodes, categoryMemberPaths } = options;
  if (options.pinnedMembers?.includes(index)) return true;
  const path = categoryMemberPaths?.[index];
  if (selectedPath?.length && path && isSelectedPath(path, selectedPath)) return true;
  if (!selectedMember || selectedMember.index === -1) return false;
  if (!categoryEncodedHostCodes) return selectedMember.name === name;
  const hostCode = categoryEncodedHostCodes[index];
  return Boolean(hostCode) && hostCode === selectedMember.encodedHostCode;
}
