import type { JsonObject } from "../../../shared/core/json.ts";
import {
  readList,
  readNumber,
  readObject,
  readText,
  readWord,
} from "../../../shared/core/readers.ts";

interface GivenFilter {
  readonly name?: string;
  readonly type?: string;
  readonly displayText?: string;
  readonly members?: readonly { readonly name?: string }[];
  readonly memberCount?: number;
}

const readFilter = readObject<GivenFilter>({
  name: readText,
  type: readText,
  displayText: readText,
  members: readList(readObject({ name: readWord })),
  memberCount: readNumber,
});

/** A filter of the dates that a column is about, and whom it lets through. */
export interface DateFilter {
  readonly name: string;
  readonly pills: readonly string[];
  /** The server may name only the first of them. */
  readonly count: number;
}

/** The widget's filters of these dates; none if all are only there to be filled. */
export function readDateFilters(
  filters: readonly JsonObject[] = [],
  dateSetupId: string,
): readonly DateFilter[] {
  const own = filters
    .filter((filter) => filter.group === "date" && filter.dateSetupId === dateSetupId)
    .flatMap((filter) => readFilter(filter) ?? []);
  const isUsed = own.some(({ type, memberCount }) => type !== "tempCollection" || memberCount);
  return isUsed ? own.map(describe) : [];
}

function describe({ name = "", displayText, members = [], memberCount }: GivenFilter): DateFilter {
  if (memberCount) {
    return { name, pills: members.map((member) => member.name ?? ""), count: memberCount };
  }
  const pills = displayText ? [displayText] : [];
  return { name, pills, count: pills.length };
}
