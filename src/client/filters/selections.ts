import { decodeJson } from "../../shared/core/json.ts";
import {
  type MapOf,
  type Reader,
  readFlag,
  readList,
  readMap,
  readObject,
  readWord,
} from "../../shared/core/readers.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { Chosen, Filter, FilterMember, WholeFilter } from "../widgets/Filter.ts";

/** Something for each part of what a filter lets pass that is sent, so that none is forgotten. */
export type ByPart<Value> = { readonly [Part in Exclude<keyof Chosen, "isWhole">]: Value };

/**
 * What several filters let pass, as servers want it: each part in a map of its own, by the name that
 * is given for it. What has none is not sent.
 */
export function splitChosen(
  chosen: MapOf<Chosen>,
  writeMember: (member: FilterMember) => unknown,
  names: ByPart<string | undefined>,
): MapOf<object> {
  const split = (write: (chosen: Chosen) => unknown) =>
    Object.fromEntries(Object.entries(chosen).map(([key, each]) => [key, write(each)]));
  const maps: ByPart<object> = {
    members: split(({ members }) => members.map(writeMember)),
    isExcluded: split(({ isExcluded }) => isExcluded),
  };
  const parts = Object.keys(maps) as (keyof typeof maps)[];
  return Object.fromEntries(
    parts.flatMap((part) => (names[part] ? [[names[part], maps[part]]] : [])),
  );
}

/**
 * What is selected in the filters of a dashboard, as each of its requests carries it. The server's
 * features tell the field's name and which of several forms the server reads.
 */
export function selectionFields(filters: readonly Filter[], features: Features): RequestFields {
  return encodeWritten(selectionText(filters, features), features);
}

/** The same before it is encoded. */
export function selectionText(filters: readonly Filter[], features: Features): string {
  return JSON.stringify(writeListed(filters.filter(isOfDashboard), features));
}

/** The same of selections that were written before. */
export function encodeSelections(selections: object, features: Features): RequestFields {
  return encodeWritten(JSON.stringify(selections), features);
}

export function encodeWritten(text: string, features: Features): RequestFields {
  return { [nameOfField(features)]: encodeURIComponent(text) };
}

/** For a request that is about all members, whatever is selected. */
export function noSelection(features: Features): RequestFields {
  return { [nameOfField(features)]: "{}" };
}

const readMember: Reader<FilterMember> = (given) => {
  const value = readWord(given);
  return value === undefined
    ? readObject<FilterMember>({ name: readWord, value: readWord, selected: readFlag })(given)
    : { value };
};
const readWritten = readObject({
  dimension: readMap(readList(readMember)),
  isExcluded: readMap(readFlag),
});

/** What `selectionFields` has written, perhaps before a reload. Nobody knows whether it was whole. */
export function readSelections(fields: RequestFields): MapOf<Omit<Chosen, "isWhole">> {
  const written = decodeJson(String(fields.workspaceFilters ?? fields.filterSelections ?? ""));
  return readListed(written);
}

/** The same of what `writeListed` has written. */
export function readListed(written: unknown): MapOf<Omit<Chosen, "isWhole">> {
  const { dimension = {}, isExcluded = {} } = readWritten(written) ?? {};
  return Object.fromEntries(
    Object.entries(dimension).map(([key, members]) => [
      key,
      { members, isExcluded: isExcluded[key] ?? false },
    ]),
  );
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

/** What is selected, for those who know nothing of the open dashboard, or only later. */
export function writeSelections(filters: readonly WholeFilter[], features: Features): object {
  return writeListed(filters, features);
}

/**
 * The same as far as the server has listed it: beside the handle it knows what is meant. A filter that
 * is missing here is taken from the dashboard; one without members lets all pass.
 */
export function writeListed(filters: readonly Filter[], features: Features): object {
  const hasCollections = features.hasFeature("privateCollections");
  const chosen = Object.fromEntries(
    listKeyed(filters, features).map(([key, filter]) => [key, chosenIn(filter)]),
  );
  const write = ({ name, value }: FilterMember) => (hasCollections ? { value, name } : value);
  return {
    ...splitChosen(chosen, write, {
      members: "dimension",
      isExcluded: features.hasFeature("globalFilterSets") ? "isExcluded" : undefined,
    }),
    date: filters.find(({ isOfDates }) => isOfDates)?.chosen[0]?.value,
    equiv: filters.find(({ isOfPrices }) => isOfPrices)?.chosen[0]?.value,
  };
}

/** The server knows who is in a collection. */
export function chosenIn<Each extends Filter>({ collection, passing }: Each): Each["passing"] {
  return collection ? { ...passing, members: [] } : passing;
}

/** The filters for members, under the names by which the server's maps know them. */
export function listKeyed<Each extends Filter>(
  filters: readonly Each[],
  features: Features,
): [string, Each][] {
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
