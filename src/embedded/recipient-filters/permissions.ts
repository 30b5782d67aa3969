import { type JsonObject, toList, toObject, withoutNulls } from "../../shared/core/json.ts";
import type { FilterItem } from "../dynamic-filters/filterItems.ts";
import { isCollectionCategoryShown, isPageInMode } from "../host/page.ts";

/** If the server doesn't say whether the filter can be removed, everything is allowed. */
function permissionsOf({ permissions }: FilterItem): JsonObject {
  const stated = withoutNulls(toObject(permissions));
  return "remove" in stated ? stated : { remove: true, edit: true };
}

/** A filter with members must be cleared before it can be removed. */
export function canClearFilterItem(item: FilterItem): boolean {
  const { collectionSubType, members } = item;
  const hasMembers = Array.isArray(members) && members.length > 0;
  return collectionSubType === "anonymous" && hasMembers && Boolean(permissionsOf(item).edit);
}

export function canRemoveFilterItem(item: FilterItem): boolean {
  const { members, groupByCollection, collectionSubType, collection } = item;
  const { remove, edit } = permissionsOf(item);
  // Some servers send null for an empty list. The strict sample server does so, too.
  const hasList = Array.isArray(members) || collectionSubType === "anonymous";
  const isEmpty = hasList && toList(members).length === 0;
  const isCollection = groupByCollection || collectionSubType === "localCollection" || collection;
  const isClearedFirst = !isEmpty && !isCollection && edit;
  if (!remove || isClearedFirst) return false;
  return (
    !collection || isPageInMode("isEditing") || isCollectionCategoryShown(collection.categoryId)
  );
}
