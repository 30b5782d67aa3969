import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Filter, FilterMember } from "./Filter.ts";

const OLD_MEMBER_FILTER = "dimensionFilter";
const MEMBER_FILTERS = [OLD_MEMBER_FILTER, "filterWidget", "tempCollection", "collection"];
const DATE_FILTERS = ["dateFilter", "dateWidget"];
const PRICE_FILTERS = ["equivFilter", "equivWidget"];

/**
 * What is selected in the filters of a dashboard, as each of its requests carries it. The server's
 * features tell the field's name and which of several forms the server reads.
 */
export function selectionFields(filters: readonly Filter[], features: Features): RequestFields {
  const hasCollections = features.hasFeature("privateCollections");
  const isKeyed = features.hasFeature("globalFilterSets");
  const own = filters.filter(({ group }) => group === "" || group === "workspace");
  const memberFilters = own.filter(({ type }) =>
    isKeyed ? MEMBER_FILTERS.includes(type) : type === OLD_MEMBER_FILTER,
  );
  const keyOf = isKeyed ? keyDimensionOf : ({ id }: Filter) => String(id);
  const write = ({ name, value }: FilterMember) => (hasCollections ? { value, name } : value);
  const selections = {
    dimension: Object.fromEntries(
      memberFilters.map((filter) => [keyOf(filter), membersOf(filter).map(write)]),
    ),
    date: selectedIn(own, DATE_FILTERS),
    equiv: selectedIn(own, PRICE_FILTERS),
    ...(isKeyed && {
      isExcluded: Object.fromEntries(
        memberFilters.map((filter) => [keyOf(filter), isExcluded(filter)]),
      ),
    }),
  };
  return { [nameOfField(features)]: encodeURIComponent(JSON.stringify(selections)) };
}

/** For a request that is about all members, whatever is selected. */
export function noSelection(features: Features): RequestFields {
  return { [nameOfField(features)]: "{}" };
}

function nameOfField(features: Features): string {
  return features.hasFeature("privateCollections") ? "workspaceFilters" : "filterSelections";
}

/** The ids of what a filter is about, in one text. */
function keyDimensionOf(filter: Filter): string {
  const { collection, identifier, keyId, dimId, properties, type } = filter;
  if (type === OLD_MEMBER_FILTER) {
    const keyDim = (properties?.keyDim ?? {}) as { keyId?: number; dimensionId?: number };
    return `${keyDim.keyId} ${keyDim.dimensionId}`;
  }
  if (typeof identifier === "string") return identifier;
  const parts = collection ? [keyId, dimId, collection.id, collection.categoryId] : [keyId, dimId];
  return parts.join(" ");
}

function membersOf({ collection, members, selectedOptions, type }: Filter) {
  if (collection) return [];
  return (type === OLD_MEMBER_FILTER ? selectedOptions : members) ?? [];
}

function isExcluded({ dimFilterType, isExclude }: Filter): boolean {
  return isExclude || dimFilterType === "exclude";
}

/** The choice in the first filter of these kinds, if there is one. */
function selectedIn(filters: readonly Filter[], types: readonly string[]): string | undefined {
  const filter = filters.find(({ type }) => types.includes(type));
  if (filter?.members) return filter.members[0]?.value;
  const option = filter?.options?.find((each) => typeof each === "object" && each.selected);
  return typeof option === "object" ? (option.value ?? undefined) : option;
}
