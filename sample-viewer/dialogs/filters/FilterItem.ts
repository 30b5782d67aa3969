import type { WidgetId } from "../../../src/embedded/host/HostApi.ts";
import { isObject, type JsonObject, toList, withoutNulls } from "../../../src/shared/core/json.ts";

/** One of the filters that the server tells of a dashboard or widget, as views know them. */
export interface FilterItem {
  readonly keyId: WidgetId;
  /** Absent where the members are those of the key itself. */
  readonly dimId?: WidgetId;
  /** The two ids in one text. Filters that belong to certain dates name these as well. */
  readonly identifier?: string;
  readonly name?: string;
  readonly members: readonly FilterMember[];
  readonly isExclude: boolean;
  /** The rules that its members have fulfilled. */
  readonly filterTreeFilter?: JsonObject | null;
  readonly [field: string]: unknown;
}

interface FilterMember {
  readonly value: string;
  readonly name: string;
}

/** Those for which members can be chosen one by one. */
export function readFilterItems(given: unknown): readonly FilterItem[] {
  return toList(given)
    .filter(isObject)
    .map((item): JsonObject => ({ members: [], ...withoutNulls(item) }))
    .filter(isFilterItem);
}

export function isFilterItem(item: JsonObject): item is FilterItem {
  return ["number", "string"].includes(typeof item.keyId) && Array.isArray(item.members);
}

/** More would hide what they belong to. */
const MOST_NAMES = 5;

export function describeItem({
  members,
  isExclude,
  filterTreeFilter,
  displayText,
}: FilterItem): string {
  if (members.length === 0) return "All";
  if (filterTreeFilter) return String(displayText);
  const shown = members.length > MOST_NAMES + 1 ? members.slice(0, MOST_NAMES) : members;
  const more = members.length - shown.length;
  const names = shown.map(({ name }) => name).join(", ") + (more > 0 ? ` and ${more} more` : "");
  return isExclude ? `All but ${names}` : names;
}

/** Those that let only some members pass, each with a text that says which. */
export function listInForce(filters: unknown): readonly (FilterItem & { displayText: string })[] {
  return readFilterItems(filters)
    .filter(({ members }) => members.length > 0)
    .map((item) => ({ ...item, displayText: `${item.name}: ${describeItem(item)}` }));
}

/** The filter that some rules stand behind, of the widget itself or of the whole dashboard. */
export function findRules<Item extends FilterItem>(
  items: readonly Item[],
  group: "widget" | "workspace",
): Item | undefined {
  return items.findLast((item) => item.group === group && item.filterTreeFilter);
}

/** As requests name what is selected. */
export function writeSelections(items: readonly FilterItem[]) {
  const keyOf = ({ identifier, keyId, dimId = -1 }: FilterItem) =>
    identifier ?? `${keyId} ${dimId}`;
  return {
    dimension: Object.fromEntries(items.map((item) => [keyOf(item), item.members])),
    isExcluded: Object.fromEntries(items.map((item) => [keyOf(item), item.isExclude])),
  };
}
