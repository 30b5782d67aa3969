import { decodeJson, isObject } from "../../shared/core/json.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { Filter, FilterMember } from "../widgets/Filter.ts";

/**
 * What is selected in the filters of a dashboard, as each of its requests carries it. The server's
 * features tell the field's name and which of several forms the server reads.
 */
export function selectionFields(filters: readonly Filter[], features: Features): RequestFields {
  return encodeSelections(writeSelections(filters.filter(isOfDashboard), features), features);
}

/** The same of selections that were written before. */
export function encodeSelections(selections: object, features: Features): RequestFields {
  return { [nameOfField(features)]: encodeURIComponent(JSON.stringify(selections)) };
}

/** For a request that is about all members, whatever is selected. */
export function noSelection(features: Features): RequestFields {
  return { [nameOfField(features)]: "{}" };
}

/** The codes of members in what `selectionFields` has written, perhaps before a reload. */
export function codesIn(fields: RequestFields): readonly unknown[] {
  const written = fields.workspaceFilters ?? fields.filterSelections ?? "";
  const selections = decodeJson(String(written));
  const dimension = isObject(selections) && isObject(selections.dimension) && selections.dimension;
  const chosen = Object.values(dimension || {}).flat();
  return chosen.map((member) => (isObject(member) ? member.value : member));
}

/** Whether the filters of a dashboard can only be looked at. */
export function areFiltersReadOnly({ features, isReadOnly }: Dashboard): boolean {
  // Without keys for filters, nothing names those that can hold collections.
  const hasNames =
    features.hasFeature("globalFilterSets") || !features.hasFeature("privateCollections");
  return isReadOnly || !hasNames;
}

/** It holds for all widgets. */
export function isOfDashboard({ group }: Filter): boolean {
  return group === "" || group === "workspace";
}

/** The server keeps it with its widget. */
export function isOfWidget({ group }: Filter): boolean {
  return group === "widget" || group === "date";
}

/** A filter that is missing here is taken from the dashboard; one without members lets all pass. */
export function writeSelections(filters: readonly Filter[], features: Features): object {
  const hasCollections = features.hasFeature("privateCollections");
  const keyed = listKeyed(filters, features);
  const write = ({ name, value }: FilterMember) => (hasCollections ? { value, name } : value);
  const membersOf = ({ chosen, collection }: Filter) => (collection ? [] : chosen.map(write));
  return {
    dimension: Object.fromEntries(keyed.map(([key, filter]) => [key, membersOf(filter)])),
    date: filters.find(({ isOfDates }) => isOfDates)?.chosen[0]?.value,
    equiv: filters.find(({ isOfPrices }) => isOfPrices)?.chosen[0]?.value,
    ...(features.hasFeature("globalFilterSets") && {
      isExcluded: Object.fromEntries(keyed.map(([key, { isExcluded }]) => [key, isExcluded])),
    }),
  };
}

/** The filters for members, under the names by which the server's maps know them. */
export function listKeyed(filters: readonly Filter[], features: Features): [string, Filter][] {
  if (!features.hasFeature("globalFilterSets")) {
    const known = filters.filter(({ isOfMembers, isOld }) => isOfMembers && isOld);
    return known.map((filter) => [String(filter.id), filter]);
  }
  const known = filters.filter(({ isOfMembers, type }) => isOfMembers || type === "collection");
  return known.map((filter) => [filter.keyText, filter]);
}

function nameOfField(features: Features): string {
  return features.hasFeature("privateCollections") ? "workspaceFilters" : "filterSelections";
}
