import type { Company } from "../company/company.ts";
import {
  describeDimension,
  findFilterMembers,
  type WidgetFilter,
} from "../widgets/drills/selections.ts";

/** Describes a filter for a collection. Returns undefined for other filters. */
export function describeCollectionFilter(company: Company, filter: WidgetFilter) {
  const { collection, dateSetupId, dimension, isExcluded = false } = filter;
  if (!collection) return undefined;
  const { index, id, categoryId, isDynamic = false, name, category } = collection;
  const common = {
    ...describeDimension(company, dimension),
    identifier: index,
    name: dimension.name,
    title: dimension.name,
    isExclude: isExcluded,
    ...(dateSetupId && { dateSetupId }),
  };
  if (id !== undefined) {
    const { keyId, dimId = -1 } = dimension;
    return {
      ...common,
      type: "collection",
      collection: { id, categoryId, keyDimension: { keyId, dimId } },
      isDynamic,
      collectionName: name,
      displayText: `${name} [${category}]`,
      // Servers don't list the members of a saved collection.
      members: [],
      memberCount: 0,
    };
  }
  const members = findFilterMembers(filter);
  const names = members.map((member) => member.name).join(", ");
  return {
    ...common,
    type: "tempCollection",
    displayText: `${isExcluded ? "Excluded - " : ""}${dimension.name}: ${names}`,
    members: members.map((member) => ({ name: member.name, value: member.hostCode })),
  };
}
