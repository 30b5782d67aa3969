import { formatCollectionKey, parseCollectionKey } from "../../collections/collectionKeys.ts";
import {
  type Company,
  findDimension,
  listCollectionDimensions,
  listDimensions,
} from "../../company/company.ts";
import type { Dimension, DimensionId, Member } from "../../company/dimensions.ts";
import type { Filter } from "../../company/query.ts";
import { type Fields, toFields, toList } from "../json.ts";

/** Clients send this code if all members are selected. */
export const ALL_MEMBERS = "*****ALL MEMBERS*****";

/** A filter of a widget. With a `dateSetupId`, it applies only to these dates of the widget. */
export interface WidgetFilter extends Filter {
  readonly dateSetupId?: string;
  /**
   * Set if the user has selected a collection. Its filter exists beside an ordinary filter for the same
   * dimension.
   */
  readonly collection?: SelectedCollection;
}

/** A collection without an `id` was not saved. */
interface SelectedCollection {
  readonly index: string;
  readonly id?: number;
  readonly categoryId?: number;
  readonly isDynamic?: boolean;
  readonly name?: string;
  readonly category?: string;
}

/** Finds the dimension that a client has sent. It may be limited to the members of a collection. */
export function readDimension(company: Company, value: unknown): Dimension | undefined {
  const { collectionId, groupByCollection = collectionId } = toFields(value);
  const dimension = findNamedDimension(company, value);
  const groups = dimension && groupByCollection ? listCollectionDimensions(company, dimension) : [];
  return groups.find(({ collection }) => collection?.id === groupByCollection) ?? dimension;
}

/** Finds a dimension by its ids or, in some requests, by its name. */
function findNamedDimension(company: Company, value: unknown): Dimension | undefined {
  const { keyId, dimId, dimensionId, keyName, dimName, dimensionName } = toFields(value);
  const dimension = dimName ?? dimensionName;
  const hasIds = dimension === undefined || dimId !== undefined || dimensionId !== undefined;
  if (keyId !== undefined && hasIds) return findDimension(company, keyId, dimId ?? dimensionId);
  const name = dimension ?? keyName;
  return listDimensions(company).find((dimension) => dimension.name === name);
}

/** Returns all ids and names of a dimension, because clients may send back any of them. */
export function describeDimension(company: Company, dimension: Dimension) {
  const { keyId, dimId, name, key, collection } = dimension;
  const keyName = company.dimensions[key].name;
  return {
    keyId,
    keyName,
    keyDescription: keyName,
    ...(dimId !== undefined && { dimId, dimName: name, dimensionDescription: name }),
    displayText: collection?.name ?? name,
    ...(collection && { collectionId: collection.id }),
    byType: "keyOrDimension",
    isExpanded: false,
  };
}

/** Returns the two ids of a dimension as one text, such as "1 -1". */
export function formatDimensionIds({ keyId, dimId }: Pick<Dimension, "keyId" | "dimId">): string {
  return `${keyId} ${dimId ?? -1}`;
}

export function makeMemberFilters(
  company: Company,
  members: Readonly<Partial<Record<DimensionId, readonly string[]>>> = {},
): Filter[] {
  return Object.entries(members).flatMap(([id, hostCodes]) => {
    const dimension = Object.entries<Dimension>(company.dimensions).find(
      ([key]) => key === id,
    )?.[1];
    return dimension ? [{ dimension, hostCodes }] : [];
  });
}

/**
 * Reads the filters in a request. Each key contains the two ids of a dimension, or identifies a collection. A
 * third id means that the filter only applies to these dates of a widget. Members are codes, or objects with
 * a `value`.
 */
export function readMemberFilters(company: Company, value: unknown): WidgetFilter[] {
  const { dimension, isExcluded, collections } = toFields(value);
  const excluded = toFields(isExcluded);
  return Object.entries(toFields(dimension)).flatMap(([key, members]) => {
    const { keyId, dimId, ...more } = parseFilterKey(key, toFields(collections)[key]);
    const found = findDimension(company, keyId, dimId);
    const hostCodes = readHostCodes(members);
    if (!found || hostCodes.length === 0) return [];
    return [{ dimension: found, hostCodes, isExcluded: excluded[key] === true, ...more }];
  });
}

function parseFilterKey(key: string, collection: unknown) {
  const index = parseCollectionKey(key);
  if (index) {
    const { keyId, dimId, dateSetupId } = index;
    const own = { ...toFields(collection), index: formatCollectionKey(index) };
    return { keyId, dimId, collection: own, ...(dateSetupId && { dateSetupId }) };
  }
  const [keyId, dimId, dateSetupId] = key.split(" ");
  return { keyId: Number(keyId), dimId: Number(dimId), ...(dateSetupId && { dateSetupId }) };
}

/** Returns the codes of the selected members. Empty if all are selected. */
export function readHostCodes(value: unknown): string[] {
  const codes = toList(value).map((member) =>
    typeof member === "string" ? member : readHostCode(toFields(member)),
  );
  return codes.includes(ALL_MEMBERS) ? [] : codes.filter((code) => code !== "");
}

function readHostCode({ value, hostCode }: Fields): string {
  const code = value ?? hostCode;
  return typeof code === "string" ? code : "";
}

export function findFilterMembers({ dimension, hostCodes }: Filter): Member[] {
  const filteredCodes = new Set(hostCodes);
  return filteredCodes.size === 0
    ? []
    : dimension.members.filter(({ hostCode }) => filteredCodes.has(hostCode));
}

/** Like `findFilterMembers`, for texts. If the members no longer exist, uses their codes as names. */
export function listMembersForDisplay(filter: Filter): readonly Member[] {
  const members = findFilterMembers(filter);
  if (members.length > 0) return members;
  return filter.hostCodes.map((hostCode) => ({ hostCode, name: hostCode }));
}

const MAX_NAMES = 3;

/** Returns a short text, such as "Dublin, Cork" or "5 members". */
export function formatMemberNames(filter: Filter, nameOf = ({ name }: Member) => name): string {
  const members = listMembersForDisplay(filter);
  const text =
    members.length > MAX_NAMES
      ? `${members.length} members`
      : members.map((member) => nameOf(member)).join(", ");
  return filter.isExcluded ? `Excluded - ${text}` : text;
}

/**
 * Returns the only member that the widget shows after these steps. If there are several, the code is
 * `ALL_MEMBERS`. This is also the case after a drill into one member, because the widget then shows those
 * below it.
 */
export function findSelectedMember(steps: readonly Filter[], by?: Dimension): Member {
  const last = steps.at(-1);
  const [member, ...others] = last ? findFilterMembers(last) : [];
  if (!last || !member) return { hostCode: ALL_MEMBERS, name: "All" };
  const isSingleMember = others.length === 0 && (!by || last.dimension === by);
  return isSingleMember ? member : { hostCode: ALL_MEMBERS, name: formatMemberNames(last) };
}

/** Whether the user has selected several members of the dimension by which the widget is grouped. */
export function areSeveralMembersSelected(
  steps: readonly Filter[],
  by: Dimension | undefined,
): boolean {
  const last = steps.at(-1);
  return last !== undefined && last.dimension === by && findFilterMembers(last).length > 1;
}
