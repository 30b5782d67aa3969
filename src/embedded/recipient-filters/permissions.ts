import { type JsonObject, toList, toObject, withoutNulls } from "../../shared/core/json.ts";
import type { FilterItem } from "../dynamic-filters/filterItems.ts";
import { isCategoryShown, isInMode } from "../host/page.ts";

/** Where nothing is said about removing a filter, everything may be done with it. */
function permissionsOf({ permissions }: FilterItem): JsonObject {
  const given = withoutNulls(toObject(permissions));
  return "remove" in given ? given : { remove: true, edit: true };
}

/** One with members is cleared first. */
export function canClearFilterItem(item: FilterItem): boolean {
  const { collectionSubType, members } = item;
  const hasMembers = Array.isArray(members) && members.length > 0;
  return collectionSubType === "anonymous" && hasMembers && Boolean(permissionsOf(item).edit);
}

export function canRemoveFilterItem(item: FilterItem): boolean {
  const { members, groupByCollection, collectionSubType, collection } = item;
  const { remove, edit } = permissionsOf(item);
  // The strict sample server writes null for an empty list.
  const hasList = Array.isArray(members) || collectionSubType === "anonymous";
  const isEmpty = hasList && toList(members).length === 0;
  const isWhole = groupByCollection || collectionSubType === "localCollection" || collection;
  const isClearedFirst = !isEmpty && !isWhole && edit;
  if (!remove || isClearedFirst) return false;
  return !collection || isInMode("isEditing") || isCategoryShown(collection.categoryId);
}
