import { parseUriEncodedJson } from "../../shared/core/json.ts";
import {
  type MapOf,
  type Reader,
  readBoolean,
  readList,
  readMap,
  readObject,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { CompleteFilter, Filter, FilterMember, FilterSelection } from "../widgets/Filter.ts";

/**
 * Contains a value for each part of a selection. If a new part is added, the compiler reports code that
 * forgets it.
 */
export type ValueBySelectionPart<Value> = {
  readonly [Part in Exclude<keyof FilterSelection, "isComplete">]: Value;
};

/**
 * Returns the selections as two maps, as servers expect them: one with the members of all filters, and one
 * with their `isExcluded`. `names` contains the names of these maps. A map without a name is left out.
 */
export function splitSelections(
  selections: MapOf<FilterSelection>,
  writeMember: (member: FilterMember) => unknown,
  names: ValueBySelectionPart<string | undefined>,
): MapOf<object> {
  const split = (write: (chosen: FilterSelection) => unknown) =>
    Object.fromEntries(Object.entries(selections).map(([key, each]) => [key, write(each)]));
  const maps: ValueBySelectionPart<object> = {
    members: split(({ members }) => members.map(writeMember)),
    isExcluded: split(({ isExcluded }) => isExcluded),
  };
  const parts = Object.keys(maps) as (keyof typeof maps)[];
  return Object.fromEntries(
    parts.flatMap((part) => (names[part] ? [[names[part], maps[part]]] : [])),
  );
}

/**
 * Returns the selections in a dashboard's filters as a field for requests. The name and format of the field
 * depend on the server's features.
 */
export function selectionFields(filters: readonly Filter[], features: Features): RequestFields {
  return selectionTextToFields(serializeSelections(filters, features), features);
}

/** Returns the selections in a dashboard's filters as a JSON text. */
export function serializeSelections(filters: readonly Filter[], features: Features): string {
  return JSON.stringify(partialSelectionsToJson(filters.filter(isDashboardFilter), features));
}

/** Returns the result of `selectionsToJson` as a field for requests. */
export function jsonSelectionsToFields(selections: object, features: Features): RequestFields {
  return selectionTextToFields(JSON.stringify(selections), features);
}

export function selectionTextToFields(text: string, features: Features): RequestFields {
  return { [selectionFieldName(features)]: encodeURIComponent(text) };
}

/** Returns the field for a request about all members, whatever the user has selected. */
export function createEmptySelectionFields(features: Features): RequestFields {
  return { [selectionFieldName(features)]: "{}" };
}

const readMember: Reader<FilterMember> = (data) => {
  const value = readTextOrNumber(data);
  return value === undefined
    ? readObject<FilterMember>({
        name: readTextOrNumber,
        value: readTextOrNumber,
        selected: readBoolean,
      })(data)
    : { value };
};
const readWritten = readObject({
  dimension: readMap(readList(readMember)),
  isExcluded: readMap(readBoolean),
});

/**
 * Reads what `selectionFields` has written, for example before a reload. The result doesn't say whether a
 * selection is complete.
 */
export function readSelections(fields: RequestFields): MapOf<Omit<FilterSelection, "isComplete">> {
  const written = parseUriEncodedJson(
    String(fields.workspaceFilters ?? fields.filterSelections ?? ""),
  );
  return readPartialSelections(written);
}

/** Reads what `partialSelectionsToJson` has written. */
export function readPartialSelections(
  written: unknown,
): MapOf<Omit<FilterSelection, "isComplete">> {
  const { dimension = {}, isExcluded = {} } = readWritten(written) ?? {};
  return Object.fromEntries(
    Object.entries(dimension).map(([key, members]) => [
      key,
      { members, isExcluded: isExcluded[key] ?? false },
    ]),
  );
}

export function areFiltersReadOnly({ features, isReadOnly }: Dashboard): boolean {
  // Servers with `privateCollections`, but without `globalFilterSets`, don't know the keys by which requests
  // identify filters.
  const canIdentifyFilters =
    features.hasFeature("globalFilterSets") || !features.hasFeature("privateCollections");
  return isReadOnly || !canIdentifyFilters;
}

/** Whether the filter applies to all widgets. */
export function isDashboardFilter({ group }: Filter): boolean {
  return group === "" || group === "workspace";
}

/** Whether the server stores the filter with its widget. */
export function isWidgetFilter({ group }: Filter): boolean {
  return group === "widget" || group === "date";
}

/**
 * Returns complete selections as an object for JSON. They can be stored, or sent without the dashboard's
 * handle.
 */
export function selectionsToJson(filters: readonly CompleteFilter[], features: Features): object {
  return partialSelectionsToJson(filters, features);
}

/**
 * Returns selections as an object for JSON. They may lack some members, so send them only with the
 * dashboard's handle, by which the server knows the others. If a filter is left out, the server uses its own
 * selection. An empty list of members allows all members.
 */
export function partialSelectionsToJson(filters: readonly Filter[], features: Features): object {
  const hasCollections = features.hasFeature("privateCollections");
  const chosen = Object.fromEntries(
    toKeyedFilters(filters, features).map(([key, filter]) => [
      key,
      withoutCollectionMembers(filter),
    ]),
  );
  const write = ({ name, value }: FilterMember) => (hasCollections ? { value, name } : value);
  return {
    ...splitSelections(chosen, write, {
      members: "dimension",
      isExcluded: features.hasFeature("globalFilterSets") ? "isExcluded" : undefined,
    }),
    date: filters.find(({ isDateFilter }) => isDateFilter)?.chosenMembers[0]?.value,
    equiv: filters.find(({ isPriceFilter }) => isPriceFilter)?.chosenMembers[0]?.value,
  };
}

/** Returns the selection without the members of a collection, because the server knows them. */
export function withoutCollectionMembers<Each extends Filter>({
  collection,
  selection,
}: Each): Each["selection"] {
  return collection ? { ...selection, members: [] } : selection;
}

/** Returns the filters for members, each with the key that identifies it in the server's maps. */
export function toKeyedFilters<Each extends Filter>(
  filters: readonly Each[],
  features: Features,
): [string, Each][] {
  if (!features.hasFeature("globalFilterSets")) {
    const known = filters.filter(
      ({ isMemberFilter, hasOldFormat }) => isMemberFilter && hasOldFormat,
    );
    return known.map((filter) => [String(filter.id), filter]);
  }
  const known = filters.filter(
    ({ isMemberFilter, type }) => isMemberFilter || type === "collection",
  );
  return known.map((filter) => [filter.filterKey, filter]);
}

function selectionFieldName(features: Features): string {
  return features.hasFeature("privateCollections") ? "workspaceFilters" : "filterSelections";
}
