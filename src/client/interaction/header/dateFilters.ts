import type { JsonObject } from "../../../shared/core/json.ts";
import {
  readBoolean,
  readList,
  readNumber,
  readObject,
  readText,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";
import { belongsToDateSetup } from "../../widgets/Filter.ts";

interface FilterData {
  readonly name?: string;
  readonly type?: string;
  readonly displayText?: string;
  readonly members?: readonly { readonly name?: string }[];
  readonly memberCount?: number;
  readonly isExclude?: boolean;
}

const readFilter = readObject<FilterData>({
  name: readText,
  type: readText,
  displayText: readText,
  members: readList(readObject({ name: readTextOrNumber })),
  memberCount: readNumber,
  isExclude: readBoolean,
});

/** A filter that only applies to the dates of one date setup. */
export interface DateFilter {
  readonly name: string;
  readonly pills: readonly string[];
  /** The number of selected members. `pills` may contain only some of their names. */
  readonly count: number;
  /** Whether the filter excludes these members. */
  readonly isExcluded: boolean;
}

/** Returns the filters of a date setup. Empty if no members are selected in any of them. */
export function readDateFilters(
  filters: readonly JsonObject[] = [],
  dateSetupId: string,
): readonly DateFilter[] {
  const filtersOfSetup = filters
    .filter((filter) => belongsToDateSetup(filter, dateSetupId))
    .flatMap((filter) => readFilter(filter) ?? []);
  const hasSelection = filtersOfSetup.some(
    ({ type, memberCount }) => type !== "tempCollection" || memberCount,
  );
  return hasSelection ? filtersOfSetup.map(toDateFilter) : [];
}

function toDateFilter(filter: FilterData): DateFilter {
  const { name = "", type, displayText, members = [], memberCount, isExclude = false } = filter;
  if (memberCount && members.length > 0) {
    const pills = members.map((each) => each.name ?? "");
    return { name, isExcluded: isExclude, pills, count: memberCount };
  }
  const pills = displayText ? [displayText] : [];
  // For a saved collection, servers send its name as `displayText`, and always a `memberCount` of 0.
  const hasSelection = pills.length > 0 && (type === "collection" || memberCount !== 0);
  return { name, isExcluded: isExclude && hasSelection, pills, count: pills.length };
}
