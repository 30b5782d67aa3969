import type { Member } from "../../member-picker/MemberList.ts";
import { Filter } from "../../widgets/Filter.ts";
import { toFilterMember } from "../askForMembers.ts";
import type { FilterContext } from "../FilterPanel.ts";
import type { NodeFields } from "./tree/CollectionNode.ts";

/** Members of one key or dimension that are to be kept or applied together. */
export interface ChosenMembers {
  readonly keyId: number | undefined;
  /** -1 where they are those of the key itself. */
  readonly dimId: number;
  /** What they are of. */
  readonly title: string;
  readonly members: readonly Member[];
  readonly isExclude: boolean;
}

/** A filter by members that nobody has given a name. */
export function filterOfMembers(
  chosen: ChosenMembers,
  identifier: unknown,
  context: FilterContext,
): Filter {
  const { keyId, dimId, title, members, isExclude } = chosen;
  return new Filter({
    ...describePlace(context),
    type: "tempCollection",
    keyId,
    dimId,
    identifier,
    isExclude,
    name: title,
    members: members.map(toFilterMember),
    knowsAll: true,
  });
}

/** A filter by a collection of the server, under its name and that of its category. */
export function filterOfCollection(
  node: NodeFields,
  identifier: unknown,
  context: FilterContext,
): Filter {
  const { keyId, dimId, text, keyDimText, isDynamic, isExclude, filterTreeFilter } = node;
  return new Filter({
    ...describePlace(context),
    type: "collection",
    collection: {
      id: node.engineId,
      categoryId: node.categoryId,
      keyDimension: { keyId, dimId },
    },
    keyId,
    dimId,
    identifier,
    isDynamic,
    isExclude,
    filterTreeFilter,
    name: keyDimText,
    displayText: text,
    collectionName: text,
    members: [],
    permissions: { canView: true, clearFilters: true, edit: false, remove: true },
  });
}

function describePlace({ dateSetupId, widget }: FilterContext): object {
  const group = dateSetupId === undefined ? (widget ? "widget" : "workspace") : "date";
  return { group, dateSetupId, isVisibleToAdvancedViewers: true };
}
