import type { WidgetId } from "../../../src/embedded/host/HostApi.ts";
import { isObject, type JsonObject, toList, withoutNulls } from "../../../src/shared/core/json.ts";

/** A filter of a dashboard or widget, in the format that the server and the views use. */
export interface FilterItem {
  readonly keyId: WidgetId;
  /** Missing if the members are those of the key itself. */
  readonly dimId?: WidgetId;
  /**
   * `keyId` and `dimId` in one text, such as "1 -1". If the filter applies only to some dates, the text also
   * contains their id.
   */
  readonly identifier?: string;
  readonly name?: string;
  readonly members: readonly FilterMember[];
  readonly isExclude: boolean;
  /** The rules that have selected the members. */
  readonly filterTreeFilter?: JsonObject | null;
  readonly [field: string]: unknown;
}

interface FilterMember {
  readonly value: string;
  readonly name: string;
}

/** Returns the filters whose members can be selected one by one. */
export function readFilterItems(data: unknown): readonly FilterItem[] {
  return toList(data)
    .filter(isObject)
    .map((item): JsonObject => ({ members: [], ...withoutNulls(item) }))
    .filter(isFilterItem);
}

export function isFilterItem(item: JsonObject): item is FilterItem {
  return ["number", "string"].includes(typeof item.keyId) && Array.isArray(item.members);
}

/** If there are at least two more names, the description of a filter contains only this many. */
const MAX_NAMES = 5;

export function describeMembers({
  members,
  isExclude,
  filterTreeFilter,
  displayText,
}: FilterItem): string {
  if (members.length === 0) return "All";
  if (filterTreeFilter) return String(displayText);
  const shown = members.length > MAX_NAMES + 1 ? members.slice(0, MAX_NAMES) : members;
  const more = members.length - shown.length;
  const names = shown.map(({ name }) => name).join(", ") + (more > 0 ? ` and ${more} more` : "");
  return isExclude ? `All but ${names}` : names;
}

/** Returns the filters that have members, each with a text that contains their names. */
export function listActiveFilters(
  filters: unknown,
): readonly (FilterItem & { displayText: string })[] {
  return readFilterItems(filters)
    .filter(({ members }) => members.length > 0)
    .map((item) => ({ ...item, displayText: `${item.name}: ${describeMembers(item)}` }));
}

/** Finds the filter that was made from rules, either of the widget itself or of the whole dashboard. */
export function findRuleFilter<Item extends FilterItem>(
  items: readonly Item[],
  group: "widget" | "workspace",
): Item | undefined {
  return items.findLast((item) => item.group === group && item.filterTreeFilter);
}

/** Returns the filters in the format of requests. */
export function toRequestFilters(items: readonly FilterItem[]) {
  const keyOf = ({ identifier, keyId, dimId = -1 }: FilterItem) =>
    identifier ?? `${keyId} ${dimId}`;
  return {
    dimension: Object.fromEntries(items.map((item) => [keyOf(item), item.members])),
    isExcluded: Object.fromEntries(items.map((item) => [keyOf(item), item.isExclude])),
  };
}
